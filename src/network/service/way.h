// A device's way to its relay. When the relay has gone, its match is looked for at all processes of the service, until
// one has it.
#pragma once

#include "network/service/link.h"
#include "network/service/relay_stream.h"

namespace warfleet::network {

class OnlineService;
struct Allocation;

class Way {
 public:
  using Time = std::chrono::steady_clock;

  // Between two devices and nobody else: when it ends, so does the match.
  explicit Way(std::shared_ptr<RelayStream> stream) : _stream(std::move(stream)) {}
  Way(RelayStream::Side side, OnlineService& service, const Allocation& allocation);
  ~Way() { Close(); }
  Way(const Way&) = delete;
  void Close();

  enum class News {
    None,
    Broken,  // nobody is there until he is introduced again
    Over,
  };
  // What has arrived since the last time, before those news.
  News Read(std::vector<Frame>& frames);
  void Write(Frame frame) {
    if (_stream) _stream->Write(std::move(frame));
  }
  Link::State GetState() const { return _state; }
  const std::string& Reason() const { return _reason; }

  static constexpr std::chrono::seconds LongestSearch{20};

 private:
  News End(Link::State state, std::string reason);
  void Leave(Time::time_point now);
  void Arrive();
  void Follow(const std::string& address);
  void Try(Time::time_point now);

  const RelayStream::Side _side = RelayStream::Side::Guest;
  OnlineService* const _service = nullptr;
  std::vector<std::string> _addresses;  // the first one is where the match was last known to be
  Frame::Open _open;
  std::shared_ptr<RelayStream> _stream;  // none between two attempts
  bool _wasIn = false;                   // the relay has let this device in
  bool _hasMet = false;                  // the other side knows it
  size_t _tries = 0;
  std::string _tried;  // whoever answers there has the match
  std::optional<Time::time_point> _brokenSince;
  Time::time_point _lastTry, _nextTry;
  Link::State _state = Link::State::Open;
  std::string _reason;
};

}  // namespace warfleet::network
