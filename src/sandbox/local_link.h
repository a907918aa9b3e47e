// Two devices within one program: what one sends reaches the other after a while. For developers and tests.
#pragma once

#include <memory>
#include <vector>

#include "network/service/link.h"

namespace warfleet::sandbox {

class LocalWay {
 public:
  float delayInS = 0.08f;
  bool isStalled = false;   // nothing arrives; it is kept, and comes all at once
  bool isGivenUp = false;   // each side believes that the other one has closed it
  int attempt = 0;          // to mend it; like a stall, but both sides know
  bool isHostsOwn = false;  // then only he knows
  std::function<void(std::string& message, bool isToGuest)> damage;  // done to each message on its way

  // Host and guest; each may live longer than the other.
  static std::pair<std::unique_ptr<Link>, std::unique_ptr<Link>> Connect(const std::shared_ptr<LocalWay>& way);
  void Advance(double seconds) { _time += seconds; }

 private:
  class End;
  struct Message {
    double due;
    std::string text;
  };
  double _time = 0;
  std::vector<Message> _messages[2];  // to the host, to the guest
  std::vector<std::string> _spare;    // memory of messages that have arrived
  bool _isClosed = false;
  std::string _reason;
};

}  // namespace warfleet::sandbox
