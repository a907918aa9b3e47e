// Keys, wheel, pointer and touches as of this frame. Screen positions are pixels from the lower left.
#pragma once

#include <string>
#include <vector>

#include "engine/base/maths.h"

namespace warfleet {

class Component;
class SceneObject;

// Key codes are saved with the player's key bindings, so their numbers never change: small letters and digits by their
// character, then the others.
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
  Vector2 delta;                   // since the last event of this pointer; of the wheel: its turn
  int pointer = 0;                 // 0 the mouse, 1 and up the touches
  int button = 0;                  // 0 left, 1 right, 2 middle
  SceneObject* dragged = nullptr;  // what is being dragged, also for those it passes over
};

// What happened to a pointer, as the window tells it. Interface and world make their PointerEvents of it.
struct PointerChange {
  enum class Kind { Move, Down, Up, Cancel, Wheel };
  Kind kind;
  Vector2 position;  // pixels from the lower left
  int pointer = 0;   // 0 the mouse, 1 and up the touches
  int button = 0;
  Vector2 wheel;
};

// Sends each change to the element or object under the pointer; set by the interface toolkit.
class IPointerRouter {
 public:
  virtual ~IPointerRouter() = default;
  // Once a frame, before the scenes run, also when nothing has changed: what lies below a resting pointer may have.
  virtual void Route(const std::vector<PointerChange>& changes) = 0;
};

// What the player plays with: words and marks go by it.
enum class Means { Mouse, Fingers, Keys };
inline const char* NamesOf(Means) { return "Mouse Fingers Keys"; }

class Input {
 public:
  struct Touch {
    int id;
    Vector2 position;
  };

  Vector2 pointerPosition{-1, -1};  // outside, until it comes into the window
  bool isPointerDown = false;
  Vector2 wheel;  // of this frame; 0 without movement
  std::vector<Touch> touches;
  std::string typedText;               // of this frame, UTF-8; \b takes a character away
  std::vector<PointerChange> changes;  // of this frame, in order
  IPointerRouter* router = nullptr;
  bool hasFocus = true;
  bool isTextFieldActive = false;  // typed keys belong to it, all but Escape

  // Each true in one frame, also when both happened between two frames.
  bool WentDown(KeyCode key) const;
  bool WasReleased(KeyCode key) const;
  bool IsHeld(KeyCode key) const;
  // What was used last.
  Means UsedMeans() const { return _usedMeans; }
  // Whether the player does anything at all.
  bool IsUsed() const { return !changes.empty() || !touches.empty() || !_down.empty() || !_held.empty(); }

  // From the window, or from a script.
  void Press(KeyCode key);
  void Release(KeyCode key);
  void UseUp(KeyCode key);                  // nobody else hears of it in this frame
  void ForgetHeldKeys() { _held.clear(); }  // a new scene does not hear them released
  void Change(const PointerChange& change);
  void EndFrame();

  Input();
  static Input& Current();

 private:
  std::vector<KeyCode> _down, _released, _held;
  Means _usedMeans;
};

}  // namespace warfleet
