// What the player does with pointer, wheel, fingers and keys, and which keys can be given a meaning.
#pragma once

#include <span>
#include <string>

#include "engine/input.h"

namespace warfleet {

// Key codes are saved with the player's key bindings, so their numbers never change.
namespace keys {
enum : KeyCode {
  None = 0, Backspace = 8, Tab = 9, Clear = 12, Return = 13, Pause = 19, Escape = 27, Space = 32, Exclaim, DoubleQuote, Hash,
  Dollar, Percent, Ampersand, Quote, LeftParen, RightParen, Asterisk, Plus, Comma, Minus, Period, Slash,
  Alpha0 = 48, Alpha1, Alpha2, Alpha3, Alpha4, Alpha5, Alpha6, Alpha7, Alpha8, Alpha9,
  Semicolon = 59, Less = 60, Equals, Greater, Question, At, LeftBracket = 91, Backslash, RightBracket, Caret, Underscore, BackQuote,
  A = 97, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z, Delete = 127,
  Keypad0 = 256, Keypad1, Keypad2, Keypad3, Keypad4, Keypad5, Keypad6, Keypad7, Keypad8, Keypad9,
  UpArrow = 273, DownArrow, RightArrow, LeftArrow, Insert, Home, End, PageUp, PageDown,
  F1 = 282, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12, F13, F14, F15,
};
// "Alpha1", "UpArrow": as the player sees it beside a binding.
std::string NameOf(KeyCode key);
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
  KeyCode GetFirstKeyDown() const;  // that went down in this frame and can be bound; 0 for none

  // All that a player may bind. When several go down together, the first in this list counts.
  static std::span<const KeyCode> ValidHotkeys();
  static IInput& Instance();

 private:
  const Input& _input;
};
using InputWF = IInput;

class ISystemInfo {
 public:
  virtual ~ISystemInfo() = default;
  virtual bool IsHandheld() const = 0;
};

class SystemInfoWF final : public ISystemInfo {
 public:
  bool IsHandheld() const override;
  static ISystemInfo& Instance();
};

}  // namespace warfleet
