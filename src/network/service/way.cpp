#include "network/service/way.h"

#include "network/service/online_service.h"

namespace warfleet::network {

Way::Way(RelayStream::Side side, OnlineService& service, const Allocation& allocation)
    : _side(side), _service(&service), _addresses{allocation.Address} {
  for (const std::string& other : allocation.Others) _addresses.push_back(other);
  _open.set_allocation_id(allocation.AllocationId);
  _open.set_key(allocation.Key);
  if (side == RelayStream::Side::Guest) _open.set_place(allocation.ConnectionData);
  _stream = RelayStream::Open(side, service.ChannelTo(allocation.Address), _open);
  // A host's first try is already part of a search, which may take LongestSearch. Guests have a shorter timeout.
  if (side == RelayStream::Side::Host) _searchingSince = _lastTry = Time::now();
}

void Way::Close() {
  if (_stream) _stream->Close();
  if (_state == Link::State::Open) End(Link::State::Closed, "");
}

// Returns the link's new state after the other end has closed its stream. A relay refuses a device if its match has
// ended, usually because the other player has left. But a device that a relay had accepted before has only come back
// too late, so its link counts as lost.
Link::State Way::StateAfter(const grpc::Status& status) const {
  const bool isRefused = status.error_code() == grpc::StatusCode::PERMISSION_DENIED;
  const bool returnsTooLate = _wasEverAccepted && !IsDirect();
  return isRefused && !returnsTooLate ? Link::State::Left : Link::State::Lost;
}

static std::string ReasonOf(const grpc::Status& status) {
  return status.ok() ? "The relay has closed the match." : status.error_message();
}

Way::News Way::Read(std::vector<Frame>& frames) {
  frames.clear();
  if (_state != Link::State::Open) return News::Over;
  const Time::time_point now = Time::now();
  if (_searchingSince && now - *_searchingSince > LongestSearch) return GiveUp(now);
  if (_stream) return ReadStream(frames, now);
  if (now >= _nextTry) Try(now);
  return News::None;
}

Way::News Way::GiveUp(Time::time_point now) {
  if (_stream) Leave(now);  // otherwise the stream would keep its place at the relay
  return End(_wasEverAccepted ? Link::State::Lost : Link::State::Closed, _reason);
}

// When both sides are there, the relay sends each of them an opening frame.
static bool IntroducesOther(const std::vector<Frame>& frames) {
  return std::any_of(frames.begin(), frames.end(), [](const Frame& frame) { return frame.has_open(); });
}

Way::News Way::ReadStream(std::vector<Frame>& frames, Time::time_point now) {
  const bool isOpen = _stream->Read(frames);
  if (_stream->IsAccepted()) Arrive();
  if (IntroducesOther(frames)) _hasMetOther = true;
  if (!isOpen) return HandleEnd(now);
  if (_stream->HasStoppedReading()) return HandleStall(now);
  if (_searchingSince) LeaveSilentRelay(now);
  return News::None;
}

void Way::LeaveSilentRelay(Time::time_point now) {
  constexpr std::chrono::seconds tryTimeout{3};
  if (now - _lastTry <= tryTimeout) return;
  _reason = "The service does not answer.";
  Leave(now);
}

// Called when the stream can't receive anything any more, but hasn't ended.
Way::News Way::HandleStall(Time::time_point now) {
  if (IsDirect()) {
    _stream->Cancel();  // ends the stream, and the match with it
    return News::None;
  }
  _stream.reset();  // without cancelling it, which would look as if the player had left; the relay drops it later
  _nextTry = now;
  _searchingSince = now;
  return News::Broken;
}

// Returns whether the relay has closed the match or refuses this device, so that reconnecting is no use.
static bool IsFinal(const grpc::Status& status) {
  return status.ok() || status.error_code() == grpc::StatusCode::PERMISSION_DENIED ||
         status.error_code() == grpc::StatusCode::RESOURCE_EXHAUSTED;
}

Way::News Way::HandleEnd(Time::time_point now) {
  const grpc::Status status = _stream->Status();
  if (IsDirect() || IsFinal(status)) return End(StateAfter(status), ReasonOf(status));
  const bool hasMatchMoved = status.error_code() == grpc::StatusCode::FAILED_PRECONDITION;
  if (hasMatchMoved) Follow(status.error_details());

  _reason = ReasonOf(status);
  Leave(now);
  const bool wasOnlyTrying = _searchingSince.has_value();
  if (wasOnlyTrying) return News::None;  // the search goes on
  _searchingSince = now;
  return News::Broken;
}

Way::News Way::End(Link::State state, std::string reason) {
  _state = state;
  _reason = std::move(reason);
  return News::Over;
}

void Way::Leave(Time::time_point now) {
  constexpr std::chrono::milliseconds pause{250};
  _stream->Cancel();
  _stream.reset();
  _nextTry = now + pause;
}

void Way::Arrive() {
  _searchingSince.reset();
  _wasEverAccepted = true;
  _tries = 0;
  if (!_triedAddress.empty()) Follow(std::exchange(_triedAddress, {}));
}

void Way::Follow(const std::string& address) {
  if (address == _addresses.front()) return;  // the host hasn't moved the match yet, so keep trying all addresses
  std::erase(_addresses, address);
  _addresses.insert(_addresses.begin(), address);
  _tries = 0;
}

void Way::Try(Time::time_point now) {
  _triedAddress = _addresses[_tries++ % _addresses.size()];
  const std::shared_ptr<grpc::Channel> channel = _service->ChannelTo(_triedAddress);
  grpc::experimental::ChannelResetConnectionBackoff(channel.get());
  _open.set_returns(_hasMetOther || _side == RelayStream::Side::Host);
  _open.set_gone(_addresses.front());
  _stream = RelayStream::Open(_side, channel, _open);
  _lastTry = now;
}

}  // namespace warfleet::network
