// Keys, wheel, pointer and touches as of this frame. Screen positions are pixels from the lower left.
#pragma once

#include <string>
#include <vector>

#include "engine/maths.h"

namespace warfleet {

class Component;
class SceneObject;

// The numbers are those that key bindings are saved with: small letters and digits by their character, then the others.
using KeyCode = int;

struct PointerEvent {
  enum class Kind { Enter, Exit, Down, Up, Click, BeginDrag, Drag, EndDrag, Drop, Wheel };
  Kind kind;
  Vector2 position;             // pixels from the lower left
  Vector2 delta;                // since the last event of this pointer; of the wheel: its turn
  int pointer = 0;              // 0 the mouse, 1 and up the touches
  int button = 0;               // 0 left, 1 right, 2 middle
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

class Input {
 public:
  struct Touch {
    int id;
    Vector2 position;
  };

  Vector2 pointerPosition{-1, -1};  // outside, until it comes into the window
  bool isPointerDown = false;
  Vector2 wheel;                    // of this frame; 0 without movement
  std::vector<Touch> touches;
  std::string typedText;            // of this frame, UTF-8
  std::vector<PointerChange> changes;  // of this frame, in order
  IPointerRouter* router = nullptr;
  bool hasFocus = true;
  bool isTextFieldActive = false;   // typed keys belong to it, all but Escape

  // Each true in one frame, also when both happened between two frames.
  bool WentDown(KeyCode key) const;
  bool WasReleased(KeyCode key) const;
  bool IsHeld(KeyCode key) const;

  // From the window, or from a script.
  void Press(KeyCode key);
  void Release(KeyCode key);
  void Change(const PointerChange& change);
  void EndFrame();

  static Input& Current();

 private:
  std::vector<KeyCode> _down, _released, _held;
};

}  // namespace warfleet
