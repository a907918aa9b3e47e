// Sends pointer events to interface elements, objects in the world and the background. They all receive these events
// through Component::OnPointer; see PointerEvent in engine/input/input.h.
//
// The pointer hits a single object: the frontmost element that takes the pointer, else the frontmost collider whose own
// object handles pointer events, else the PointerBackground. If the object doesn't take an event, its parent gets it.
// - Enter and Exit follow the pointer, even during a drag. Then `dragged` is the object that is being dragged.
// - Up goes to the components that received the Down, even if the pointer has left their object, or the object has been
//   deactivated or removed.
// - Click follows the Up if the pointer is still on the pressed object, unless another object has taken a drag.
// - A drag begins after the pointer has moved a few pixels. If neither the object under the pointer nor its parents
//   take the BeginDrag, the background gets it, so that the player can start to swipe the view on a ship. The
//   background gets no drags that begin on a pressed button or in a dialog. A dialog is a canvas that takes keys, or
//   has a curtain that covers everything behind it.
// - Drop goes to the object under the pointer when a drag ends, before the dragged object gets the EndDrag.
// - A finger that narrowly misses a small button still presses it.
// - A finger that rests on the world while another one swipes belongs to a pinch, and clicks nothing.
// - The second press of a double click hits the same object as the first, even if the view has moved in between.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "engine/input/input.h"
#include "engine/objects/scene_object.h"

namespace warfleet::ui {

class Canvas;

// Receives the events that no other object took: clicks on empty space, drags, the wheel. If there are several
// backgrounds, the newest is asked first.
class PointerBackground final : public Component {
 public:
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
};

// An object in the world that can invite the player to press it, such as a free slot while a building is being placed.
// While it does, the pointer hits it before any other object there.
class IPointerOffer {
 public:
  virtual ~IPointerOffer() = default;
  virtual bool IsOffered() const = 0;
};

// Presses and clicks an object as the player would, even if it is hidden or out of reach.
void Click(SceneObject& object);

// Returns whether `object` is `above` itself or one of its descendants.
bool IsWithin(const SceneObject* object, const SceneObject* above);

// Returns the frontmost element of this canvas at a position, even if another canvas covers it.
SceneObject* HitOn(const Canvas& canvas, Vector2 position);

class PointerRouter final : public IPointerRouter {
 public:
  void Route(const std::vector<PointerChange>& changes) override;
  // Returns the object that the pointer would hit at this position, or null if there is only the background.
  SceneObject* Hit(Vector2 position) const;
  // Prevents the current press of this pointer from becoming a click.
  void CancelClick(int pointer);
  // For this many seconds, a press near this position hits the object, even if a panel has opened over it.
  void AwaitSecondClick(SceneObject& object, Vector2 position, double seconds);
  static PointerRouter& Instance();

 private:
  struct Press {
    bool isDown = false;
    int button = 0;
    Vector2 start;
    Ref<SceneObject> hit;               // the object under the pointer
    Ref<SceneObject> takenBy;           // the object that took the Down, such as a button
    std::vector<Component*> receivers;  // the components of `takenBy`, which must also get the Up
    std::shared_ptr<bool> sceneLives;   // false once the scene of `receivers` has ended
    bool isOnInterface = false;
    bool isOnBackground = false;
    bool isDragging = false;  // the pointer has moved beyond the threshold
    bool mayBecomeClick = false;
    bool isSecondClick = false;  // the second press of a double click
    bool AllowsSwipe() const;
    SceneObject* FindClicked(SceneObject* released) const;
  };
  struct Pointer {
    Vector2 position;
    std::vector<Ref<SceneObject>> entered;  // the objects that received Enter, innermost first
    Press press;
    Ref<SceneObject> dragged;
    Vector2 aimOffset;  // from a touch to the small button that the finger has just missed
    bool isSeen = false;
  };
  struct Target {
    SceneObject* object = nullptr;  // null if there is only the background, or nothing that can be reached
    bool isOnInterface = false;
    bool IsBackground() const { return !object && !isOnInterface; }
  };
  struct SecondClick {
    Ref<SceneObject> object;
    Vector2 position;
    double until = 0;
  };

  void Apply(PointerChange change);
  void Aim(int id, Pointer& pointer, Vector2 touch);
  void Move(int id, Pointer& pointer, Vector2 position);
  void BeginDrag(int id, Pointer& pointer);
  void CancelClicksInWorld();
  void Down(int id, Pointer& pointer, const PointerChange& change);
  void SendPress(const PointerEvent& down, Press& press);
  void Drop(int id, Pointer& pointer, SceneObject* target);
  void Up(int id, Pointer& pointer, const PointerChange& change);
  void SendClick(const PointerEvent& click, const Press& press, const Target& target);
  void Wheel(int id, Pointer& pointer, const PointerChange& change);
  void SendRelease(int id, Pointer& pointer);
  void Release(int id, Pointer& pointer);
  void Hover(int id, Pointer& pointer, bool isResting = false);
  static Target FindTarget(Vector2 position);
  SceneObject* FindDoubleClicked(int id, Vector2 position) const;
  void Leave(int id, Pointer& pointer, const SceneObject* hit);
  PointerEvent Make(PointerEvent::Kind kind, int id, const Pointer& pointer, Vector2 delta = {}) const;

  std::map<int, Pointer> _pointers;
  SecondClick _awaitedClick;
};

}  // namespace warfleet::ui
