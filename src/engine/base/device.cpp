/*
 * Answers questions about the machine and the command line, mostly through SDL, environment
 * variables and Linux's /proc and /sys. The facts in Current are gathered once, on its first call,
 * whereas Argument reads the command line anew each time.
 */
#include "engine/base/device.h"

#include <SDL.h>

#include <cstdlib>
#include <fstream>
#include <thread>

namespace warfleet {

const char* const Device::applicationVersion = WARFLEET_VERSION;  // from CMakeLists.txt

static std::string LanguageOfUser() {
  // The first variable that isn't empty decides, in the order of precedence that POSIX gives them.
  for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
    const char* const value = std::getenv(variable);
    if (!value || !*value) continue;
    // "de_DE.UTF-8" becomes "de", and "C.UTF-8" becomes "C", which counts as English below.
    const std::string language = std::string(value).substr(0, std::string_view(value).find_first_of("_.@"));
    return language == "C" || language == "POSIX" ? "en" : language;
  }
  return "en";
}

Device& Device::Current() {
  static Device device = [] {
    Device found;
#ifdef __ANDROID__
    found.isHandheld = true;
#else
    found.isMouseFinger = std::getenv("WARFLEET_HANDHELD") != nullptr;  // to test touch on a desktop
    found.isHandheld = found.isMouseFinger;
#endif
    found.language = LanguageOfUser();
    found.processors = static_cast<int>(std::thread::hardware_concurrency());
    long frequencyInKHz = 0;
    // If the file can't be read, the frequency stays 0, which means unknown. Otherwise 2400000 kHz
    // becomes 2400 MHz.
    std::ifstream("/sys/devices/system/cpu/cpu0/cpufreq/cpuinfo_max_freq") >> frequencyInKHz;
    found.processorFrequencyInMHz = static_cast<int>(frequencyInKHz / 1000);
    return found;
  }();
  return device;
}

bool Device::OpenAddress(const std::string& address) {
  if (!address.starts_with("https://") && !address.starts_with("http://")) return false;
  return SDL_OpenURL(address.c_str()) == 0;
}

void Device::SetTextInputActive(bool isActive) {
  if (isActive) {
    SDL_StartTextInput();
  } else {
    SDL_StopTextInput();
  }
}
void Device::CopyText(const std::string& text) { SDL_SetClipboardText(text.c_str()); }
bool Device::IsCursorVisible() { return SDL_ShowCursor(SDL_QUERY) == SDL_ENABLE; }
void Device::SetCursorVisible(bool isVisible) { SDL_ShowCursor(isVisible ? SDL_ENABLE : SDL_DISABLE); }

std::optional<std::string> Device::Argument(std::string_view name) {
  // Takes unsigned characters because std::tolower is undefined for negative values other than
  // EOF.
  const auto isSameLetter = [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); };
  // Linux separates the arguments in this file by zero bytes, so main needn't pass them on.
  std::ifstream arguments("/proc/self/cmdline");
  for (std::string argument; std::getline(arguments, argument, '\0');) {
    std::string_view option = argument;
    if (option.starts_with("--")) option.remove_prefix(1);  // `name` is given with a single dash
    if (!std::ranges::equal(option, name, isSameLetter)) continue;

    std::string next;
    std::getline(arguments, next, '\0');  // leaves it empty after the last argument
    // A following word with a dash is taken as the next option, so a negative number can't be a
    // value.
    return next.starts_with('-') ? "" : next;
  }
  return std::nullopt;
}

}  // namespace warfleet
