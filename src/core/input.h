// What the player does with pointer, wheel, fingers and keys, and which keys can be given a meaning.
#pragma once

#include <span>
#include <string>

#include "engine/input/input.h"

namespace warfleet {

namespace keys {
// "Alpha1", "UpArrow": as the player sees it beside a binding.
std::string NameOf(KeyCode key);
std::string ShortNameOf(KeyCode key);  // "1": on a button
}  // namespace keys

class IInput final {
 public:
  explicit IInput(const Input& input = Input::Current()) : _input(input) {}

  // Pixels from the lower left.
  Vector2 MousePosition() const { return _input.pointerPosition; }
  Vector2 MouseScrollDelta() const { return _input.wheel; }
  int TouchCount() const { return static_cast<int>(_input.touches.size()); }
  Vector2 GetTouchPosition(int touchIndex) const { return _input.touches[touchIndex].position; }
  bool GetKeyUp(KeyCode key) const { return _input.WasReleased(key); }  // in the frame of its release only
  bool IsHeld(KeyCode key) const { return _input.IsHeld(key); }
  Means UsedMeans() const { return _input.UsedMeans(); }
  KeyCode GetFirstKeyDown() const;  // that went down in this frame and can be bound; 0 for none

  // All that a player may bind. When several go down together, the first in this list counts.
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
