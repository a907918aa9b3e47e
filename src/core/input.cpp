#include "core/input.h"

#include "engine/device.h"

namespace warfleet {

std::span<const KeyCode> InputWF::ValidHotkeys() {
  static const std::vector<KeyCode> hotkeys = [] {
    using namespace keys;
    static constexpr std::pair<KeyCode, KeyCode> runs[] = {
        {A, Z},       {UpArrow, PageDown}, {Backspace, Tab},          {Clear, Return}, {Pause, Pause},     {Space, Slash},
        {Semicolon, At}, {LeftBracket, BackQuote}, {F1, F15}, {Alpha0, Alpha9}, {Keypad0, Keypad9},
    };
    std::vector<KeyCode> listed;
    for (const auto& [first, last] : runs) {
      for (KeyCode key = first; key <= last; ++key) listed.push_back(key);
    }
    return listed;
  }();
  return hotkeys;
}

KeyCode InputWF::GetFirstKeyDown() const {
  for (const KeyCode key : ValidHotkeys()) {
    if (_input.WentDown(key)) return key;
  }
  return keys::None;
}

IInput& InputWF::Instance() {
  static InputWF instance;
  return instance;
}

bool SystemInfoWF::IsHandheld() const { return Device::Current().isHandheld; }

ISystemInfo& SystemInfoWF::Instance() {
  static SystemInfoWF instance;
  return instance;
}

}  // namespace warfleet
