// The player's input from mouse, touch screen and keyboard, and the keys that can be bound to commands.
#pragma once

#include <span>
#include <string>

#include "engine/input/input.h"

namespace warfleet {

namespace keys {
// Returns the key's name as the settings screen shows it: "Alpha1", "UpArrow".
std::string NameOf(KeyCode key);
std::string ShortNameOf(KeyCode key);  // "1", "Up": short enough for a button
}  // namespace keys

class IInput final {
 public:
  explicit IInput(const Input& input = Input::Current()) : _input(input) {}

  // Positions are in pixels from the lower left.
  Vector2 MousePosition() const { return _input.pointerPosition; }
  Vector2 MouseScrollDelta() const { return _input.wheel; }
  int TouchCount() const { return static_cast<int>(_input.touches.size()); }
  Vector2 GetTouchPosition(int touchIndex) const { return _input.touches[touchIndex].position; }
  bool GetKeyUp(KeyCode key) const { return _input.WasReleased(key); }  // true only in the frame of the release
  bool IsHeld(KeyCode key) const { return _input.IsHeld(key); }
  InputDevice LastInputDevice() const { return _input.LastInputDevice(); }
  KeyCode GetFirstKeyDown() const;  // the first bindable key pressed in this frame; None if there is none

  // All keys that can be bound. If several are pressed in one frame, GetFirstKeyDown returns the first in this order.
  static std::span<const KeyCode> ValidHotkeys();
  static IInput& Instance();

 private:
  const Input& _input;
};
using InputWF = IInput;

class SystemInfoWF final {
 public:
  bool IsHandheld() const;
  static SystemInfoWF& Instance();
};

}  // namespace warfleet
