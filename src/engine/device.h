// The machine that the game runs on.
#pragma once

#include <string>

namespace warfleet {

struct Device {
  bool isHandheld = false;  // a phone or tablet: fingers instead of mouse and keys
  std::string language;     // of its user, as a code: "en", "de"

  static Device& Current();
};

}  // namespace warfleet
