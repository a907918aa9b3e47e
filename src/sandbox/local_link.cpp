/*
 * Passes messages between two ends in one process, with simulated latency. Both ends share one
 * LocalWay, which holds the clock, a queue for each receiver and the closed state. Send() stamps a
 * message with the time it is due, and Receive() hands it over once Advance() has moved the clock
 * that far.
 */
#include "sandbox/local_link.h"

namespace warfleet::sandbox {

class LocalWay::End final : public Link {
 public:
  End(std::shared_ptr<LocalWay> way, int side) : _way(std::move(way)), _side(side) {}
  ~End() override { Close("gone"); }

  void Send(std::string_view message) override {
    if (_way->_isClosed) return;
    std::string text = _way->TakeSpareBuffer();
    text.assign(message);
    const int receiver = 1 - _side;
    const bool isToGuest = receiver == 1;
    if (_way->damage) _way->damage(text, isToGuest);
    _way->_messages[receiver].push_back({_way->_time + _way->delayInS, std::move(text)});
  }

  // Closing does not empty the queues, so messages already sent can still be received.
  bool Receive(std::string& message) override {
    std::vector<Message>& messages = _way->_messages[_side];
    const bool isHeldBack = _way->isStalled || _way->attempt > 0;
    // Only the front message is checked, which keeps the order even if delayInS is lowered in
    // between.
    if (isHeldBack || messages.empty() || messages.front().due > _way->_time) return false;
    std::swap(message, messages.front().text);
    // After the swap this is the caller's old buffer, kept for a later Send().
    _way->_spare.push_back(std::move(messages.front().text));
    messages.erase(messages.begin());
    return true;
  }

  void Close(std::string_view reason) override {
    if (_way->_isClosed) return;
    _way->_isClosed = true;
    _isCloser = true;
    _way->_reason = reason;
  }

  State GetState() const override {
    if (_way->isGivenUp) return State::Left;
    if (!_way->_isClosed) return State::Open;
    if (_isCloser) return State::Closed;
    // During a stall the other end does not notice the closure yet.
    return _way->isStalled ? State::Open : State::Left;
  }
  int Attempt() const override {
    const bool isGuest = _side == 1;
    return isGuest && _way->onlyHostNotices ? 0 : _way->attempt;
  }
  const std::string& Reason() const override { return _way->_reason; }

 private:
  const std::shared_ptr<LocalWay> _way;
  const int _side;
  bool _isCloser = false;
};

std::string LocalWay::TakeSpareBuffer() {
  if (_spare.empty()) return {};
  std::string buffer = std::move(_spare.back());
  _spare.pop_back();
  return buffer;
}

std::pair<std::unique_ptr<Link>, std::unique_ptr<Link>> LocalWay::Connect(const std::shared_ptr<LocalWay>& way) {
  return {std::make_unique<End>(way, 0), std::make_unique<End>(way, 1)};
}

}  // namespace warfleet::sandbox
