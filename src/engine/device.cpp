/*
 * Detects the platform and the user's language on the first call; later calls return the same
 * modifiable instance.
 */
#include "engine/device.h"

#include <cstdlib>

namespace warfleet {

Device& Device::Current() {
  static Device device = [] {
    Device found;
#ifdef __ANDROID__
    found.isHandheld = true;
#endif
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
      const char* const value = std::getenv(variable);
      if (!value || !*value) continue;
      found.language = std::string(value).substr(0, 2);
      break;
    }
    // "POSIX" and "C.UTF-8" arrive here cut to "PO" and "C.", which name no language.
    if (found.language.empty() || found.language == "C" || found.language == "C." || found.language == "PO") found.language = "en";
    return found;
  }();
  return device;
}

}  // namespace warfleet
