// The machine that the game runs on.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace warfleet {

struct Device {
  static const char* const applicationVersion;

  bool isHandheld = false;          // a phone or tablet: fingers instead of mouse and keys
  bool isMouseFinger = false;       // to try a phone's game on a desk, WARFLEET_HANDHELD=1 makes it one
  std::string language;             // of its user, as a code: "en", "de"
  int processors = 0;               // cores; 0 when unknown
  int processorFrequencyInMHz = 0;  // at its fastest; 0 when unknown

  static Device& Current();

  // What follows that word on the command line ("-AuthProfile Ann", or "--authprofile Ann"): empty when nothing does,
  // none when it wasn't said.
  static std::optional<std::string> Argument(std::string_view name);

  // In the browser: only what begins with https:// or http://. False when that fails.
  static bool OpenAddress(const std::string& address);
  static void TakeText(
      bool takes);  // letters as they are written, with a keyboard on the screen where there is no other
  static void CopyText(const std::string& text);  // to the clipboard
  static bool IsCursorVisible();
  static void SetCursorVisible(bool isVisible);
};

}  // namespace warfleet
