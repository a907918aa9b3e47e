// Keys, wheel, pointer and touches in the current frame. Screen positions are pixels from the lower left.
#pragma once

#include <string>
#include <vector>

#include "engine/base/maths.h"

namespace warfleet {

class SceneObject;

// Saved key bindings contain these numbers, so they must never change. Characters have their ASCII codes.
using KeyCode = int;
namespace keys {
enum : KeyCode {
  None = 0,
  Backspace = 8,
  Tab = 9,
  Clear = 12,
  Return = 13,
  Pause = 19,
  Escape = 27,
  Space = 32,
  Exclaim,
  DoubleQuote,
  Hash,
  Dollar,
  Percent,
  Ampersand,
  Quote,
  LeftParen,
  RightParen,
  Asterisk,
  Plus,
  Comma,
  Minus,
  Period,
  Slash,
  Alpha0 = 48,
  Alpha1,
  Alpha2,
  Alpha3,
  Alpha4,
  Alpha5,
  Alpha6,
  Alpha7,
  Alpha8,
  Alpha9,
  Semicolon = 59,
  Less = 60,
  Equals,
  Greater,
  Question,
  At,
  LeftBracket = 91,
  Backslash,
  RightBracket,
  Caret,
  Underscore,
  BackQuote,
  A = 97,
  B,
  C,
  D,
  E,
  F,
  G,
  H,
  I,
  J,
  K,
  L,
  M,
  N,
  O,
  P,
  Q,
  R,
  S,
  T,
  U,
  V,
  W,
  X,
  Y,
  Z,
  Delete = 127,
  Keypad0 = 256,
  Keypad1,
  Keypad2,
  Keypad3,
  Keypad4,
  Keypad5,
  Keypad6,
  Keypad7,
  Keypad8,
  Keypad9,
  KeypadEnter = 271,
  UpArrow = 273,
  DownArrow,
  RightArrow,
  LeftArrow,
  Insert,
  Home,
  End,
  PageUp,
  PageDown,
  F1 = 282,
  F2,
  F3,
  F4,
  F5,
  F6,
  F7,
  F8,
  F9,
  F10,
  F11,
  F12,
  F13,
  F14,
  F15,
  RightShift = 303,
  LeftShift,
};
}  // namespace keys

struct PointerEvent {
  enum class Kind { Enter, Exit, Down, Up, Click, BeginDrag, Drag, EndDrag, Drop, Wheel };
  Kind kind;
  Vector2 position;                // pixels from the lower left
  Vector2 delta;                   // since the pointer's last event; for Wheel: how far the wheel turned
  int pointer = 0;                 // 0: the mouse; 1 and up: touches
  int button = 0;                  // 0 left, 1 right, 2 middle
  SceneObject* dragged = nullptr;  // the object being dragged; also set in events for the objects under it
};

// A pointer change as the window reports it. The interface and the world turn these changes into PointerEvents.
struct PointerChange {
  enum class Kind { Move, Down, Up, Cancel, Wheel };
  enum Pointer : int { Mouse, FirstFinger };
  enum Button : int { LeftButton, RightButton, MiddleButton };
  Kind kind;
  Vector2 position;     // pixels from the lower left
  int pointer = Mouse;  // the mouse, or FirstFinger and up
  int button = LeftButton;
  Vector2 wheel;
};

// Sends each change to the element or object under the pointer; set by the interface toolkit.
class IPointerRouter {
 public:
  virtual ~IPointerRouter() = default;
  // Called once per frame before the scenes run, even without changes: objects may have moved under a resting pointer.
  virtual void Route(const std::vector<PointerChange>& changes) = 0;
};

// The kind of device that the player uses. Hints and key labels depend on it.
enum class InputDevice { Mouse, Fingers, Keys };

class Input {
 public:
  struct Touch {
    int id;
    Vector2 position;
  };

  static constexpr Vector2 OutsideWindow{-1, -1};
  Vector2 pointerPosition = OutsideWindow;  // until the pointer enters the window
  bool isPointerDown = false;
  Vector2 wheel;  // movement in this frame
  std::vector<Touch> touches;
  std::string typedText;               // in this frame, UTF-8; \b deletes a character
  std::vector<PointerChange> changes;  // in this frame, in order
  IPointerRouter* router = nullptr;
  bool hasFocus = true;
  bool isTextFieldActive = false;  // the text field receives all typed keys except Escape

  // WentDown and WasReleased are true for one frame each, even if the key was pressed and released between two frames.
  bool WentDown(KeyCode key) const;
  bool WasReleased(KeyCode key) const;
  bool IsHeld(KeyCode key) const;
  // Returns the device that the player used last.
  InputDevice LastInputDevice() const { return _lastInputDevice; }
  // Returns whether the player is doing anything.
  bool IsUsed() const { return !changes.empty() || !touches.empty() || !_down.empty() || !_held.empty(); }

  // Called by the window or a script.
  void Press(KeyCode key);
  void Release(KeyCode key);
  void Consume(KeyCode key);                // hides the key from everything else in this frame
  void ForgetHeldKeys() { _held.clear(); }  // so that a new scene doesn't see these keys released
  void Change(const PointerChange& change);
  void EndFrame();

  Input();
  static Input& Current();

 private:
  std::vector<KeyCode> _down, _released, _held;
  InputDevice _lastInputDevice;
};

}  // namespace warfleet
