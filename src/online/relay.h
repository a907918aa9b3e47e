// Carries frames between a host and his guests, who often can't reach each other. The online service runs one for all matches;
// a host's game can run one for itself.
#pragma once

#include <chrono>
#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "online/online.grpc.pb.h"

namespace warfleet::online {

class RelayService final : public Relay::CallbackService {
 public:
  RelayService();
  ~RelayService() override;  // after its server has ended

  struct Rights {
    std::string hostKey;
    std::string guestKey;
    int guests = 1;
  };
  // The match ends when its host does not come within a minute, and when he leaves.
  void Expect(const std::string& allocationId, Rights rights);
  std::vector<std::string> Matches() const;
  int Links() const;

  grpc::ServerBidiReactor<Frame, Frame>* Carry(grpc::CallbackServerContext* context) override;

  static constexpr size_t longestFrame = 256 * 1024;

 private:
  using Clock = std::chrono::steady_clock;
  struct Match;
  class Link;
  void Watch();

  mutable std::mutex _mutex;
  std::map<std::string, std::shared_ptr<Match>> _matches;
  std::map<Link*, Clock::time_point> _silent;  // those who have not said yet who they are
  int _links = 0;
  bool _ends = false;
  std::condition_variable _ending;
  std::thread _watch;
};

}  // namespace warfleet::online
