// Simulates a network connection with latency between two devices in the same process. Used by developers' scenes and
// tests.
#pragma once

#include <memory>
#include <vector>

#include "network/service/link.h"

namespace warfleet::sandbox {

class LocalWay {
 public:
  float delayInS = 0.08f;
  bool isStalled = false;  // messages are held back, and all arrive when the stall ends
  bool isGivenUp = false;  // each side sees the connection as closed by the other side
  // Number of the current attempt to reconnect, or 0. An attempt holds back messages, and both sides see it.
  int attempt = 0;
  bool onlyHostNotices = false;                                      // only the host sees the attempt to reconnect
  std::function<void(std::string& message, bool isToGuest)> damage;  // changes messages in transit

  // Returns the host's end and the guest's end of the connection. Either may outlive the other.
  static std::pair<std::unique_ptr<Link>, std::unique_ptr<Link>> Connect(const std::shared_ptr<LocalWay>& way);
  void Advance(double seconds) { _time += seconds; }

 private:
  class End;
  struct Message {
    double due;
    std::string text;
  };
  std::string TakeSpareBuffer();  // empty if there is none
  double _time = 0;
  std::vector<Message> _messages[2];  // to the host, to the guest
  std::vector<std::string> _spare;    // buffers of delivered messages, which are reused
  bool _isClosed = false;
  std::string _reason;
};

}  // namespace warfleet::sandbox
