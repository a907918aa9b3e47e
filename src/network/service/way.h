// A device's connection to the relay that carries its match. If the relay disappears, the device tries all processes of
// the service until it finds the one that has the match now.
#pragma once

#include "network/service/link.h"
#include "network/service/relay_stream.h"

namespace warfleet::network {

class OnlineService;
struct Allocation;

class Way {
 public:
  using Time = std::chrono::steady_clock;

  // For direct connections: when the stream ends, so does the match.
  explicit Way(std::shared_ptr<RelayStream> stream) : _stream(std::move(stream)) {}
  Way(RelayStream::Side side, OnlineService& service, const Allocation& allocation);
  ~Way() { Close(); }
  Way(const Way&) = delete;
  void Close();

  enum class News {
    None,
    Broken,  // the other players can't be reached until the relay introduces them again
    Over,
  };
  // Replaces `frames` with those that have arrived, and returns what happened to the connection after them.
  News Read(std::vector<Frame>& frames);
  void Write(Frame frame) {
    if (_stream) _stream->Write(std::move(frame));
  }
  Link::State GetState() const { return _state; }
  const std::string& Reason() const { return _reason; }

  static constexpr std::chrono::seconds LongestSearch{20};

 private:
  News End(Link::State state, std::string reason);
  News GiveUp(Time::time_point now);
  News ReadStream(std::vector<Frame>& frames, Time::time_point now);
  void LeaveSilentRelay(Time::time_point now);
  News HandleStall(Time::time_point now);
  News HandleEnd(Time::time_point now);
  Link::State StateAfter(const grpc::Status& status) const;
  bool IsDirect() const { return !_service; }  // if true, no other relay can take over
  void Leave(Time::time_point now);
  void Arrive();
  void Follow(const std::string& address);
  void Try(Time::time_point now);

  const RelayStream::Side _side = RelayStream::Side::Guest;
  OnlineService* const _service = nullptr;
  std::vector<std::string> _addresses;  // of the service's processes; the first one had the match last
  Frame::Open _open;
  std::shared_ptr<RelayStream> _stream;  // null between two attempts
  bool _wasEverAccepted = false;         // by any relay
  bool _hasMetOther = false;             // the relay has introduced the other side at least once
  size_t _tries = 0;
  std::string _triedAddress;  // the address being tried; if a relay accepts this device there, it has the match
  std::optional<Time::time_point> _searchingSince;  // for a relay; a guest's first try doesn't count as a search
  Time::time_point _lastTry, _nextTry;
  Link::State _state = Link::State::Open;
  std::string _reason;
};

}  // namespace warfleet::network
