// Places at this process's relay, and where else there are some. Who may take part in a match stands in the records
// from the beginning, so that whoever carries it may end at any moment: the match goes on where its players come
// together again.
#pragma once

#include "online/desk.h"
#include "online/relay.h"

namespace warfleet::online {

// Whoever has left a lobby in which its host still waits has no right to come to his match any more.
void Uninvite(const Records::Session& session, const std::string& player, const Lobby& lobby);

class AllocationsService final : public Allocations::CallbackService, public IGuestList {
 public:
  explicit AllocationsService(Desk& desk) : _desk(desk) {}
  grpc::ServerUnaryReactor* ListRegions(grpc::CallbackServerContext* context, const Nothing*,
                                        Regions* regions) override;
  grpc::ServerUnaryReactor* Echo(grpc::CallbackServerContext* context, const Nothing*, Nothing*) override {
    return _desk.AnswerNow(context, [] {});
  }
  grpc::ServerUnaryReactor* Create(grpc::CallbackServerContext* context, const AllocationRequest* request,
                                   Allocation* allocation) override;
  grpc::ServerUnaryReactor* Join(grpc::CallbackServerContext* context, const AllocationRequest* request,
                                 Allocation* allocation) override;

  Entry Find(const Frame::Open& who, const std::string& from) override;
  bool HasMoved(const std::string& allocationId) override;
  void Remove(const std::string& allocationId) override;
  void Count(const std::string& allocationId, const std::string& host, const std::string& guest) override;

  void SetAddress(std::string address) { _address = std::move(address); }  // before the first call
  void Refuse() { _isClosing = true; }                                     // no new matches
  void Keep(const std::vector<std::string>& matches);  // those that go on, and that this process is there

 private:
  Desk& _desk;
  std::string _address;
  const std::string _process = RandomId();
  std::atomic<bool> _isClosing = false;
};

}  // namespace warfleet::online
