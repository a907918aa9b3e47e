// The machine that the game runs on.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace warfleet {

struct Device {
  static const char* const applicationVersion;

  bool isHandheld = false;          // phone or tablet, played by touch
  bool isMouseFinger = false;       // the mouse acts as a finger (WARFLEET_HANDHELD=1), to test touch on a desktop
  std::string language;             // code of the system's language, such as "en" or "de"
  int processors = 0;               // logical cores; 0 if unknown
  int processorFrequencyInMHz = 0;  // maximum frequency; 0 if unknown

  static Device& Current();

  // Returns the value of a command line option ("-AuthProfile Ann" or "--authprofile Ann"): empty if the option has no
  // value, nullopt if it is missing.
  static std::optional<std::string> Argument(std::string_view name);

  // Opens a web page in the browser. Returns false if that fails or the address isn't http:// or https://.
  static bool OpenAddress(const std::string& address);
  // Starts or stops text input. While it is active, devices without a keyboard show one on the screen.
  static void SetTextInputActive(bool isActive);
  static void CopyText(const std::string& text);  // copies the text to the clipboard
  static bool IsCursorVisible();
  static void SetCursorVisible(bool isVisible);
};

}  // namespace warfleet
