// Tells elements of the interface, things in the world and the background what the pointer does to them. All hear it
// through Component::OnPointer; see PointerEvent in engine/input/input.h.
//
// One thing is hit: the foremost element that takes the pointer, else the foremost collider whose own object hears the
// pointer, else the PointerBackground. An event that it does not take goes on to its parent.
// - Enter and Exit follow the pointer, also while something is dragged; then `dragged` says what.
// - Up goes to whoever took the Down, wherever the pointer is by then and whatever has become of the element.
// - Click comes after the Up when the pointer is still on what was pressed, and no drag began that something else took.
// - A drag begins after a few pixels. When neither the thing under it nor its parents take BeginDrag, it goes to the
//   background, so swiping the view may begin on a ship; but not while a button is held, and not from a dialog: a
//   canvas that takes keys or has a curtain before all that lies behind it.
// - Drop comes to what lies under the pointer when a drag ends, before the EndDrag.
// - A finger that misses a small button by a little means that button.
// - The second half of a double click means what the first one hit, though the view has moved meanwhile.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "engine/input/input.h"
#include "engine/objects/scene_object.h"

namespace warfleet::ui {

class Canvas;
class Rect;

// Hears whatever nothing else took: clicks beside everything, drags, the wheel. Several are asked in turn, the last
// first.
class PointerBackground final : public Component {
 public:
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
};

// What the player is offered to press, on a thing in the world: it comes before all that stands around it.
class IPointerOffer {
 public:
  virtual ~IPointerOffer() = default;
  virtual bool IsOffered() const = 0;
};

// A press and click as if the player had done it, also of what is hidden or out of reach.
void Click(SceneObject& object);

// It is that object, or somewhere below it.
bool IsWithin(const SceneObject* object, const SceneObject* above);

// The foremost element of a canvas at that point, whatever lies over it elsewhere.
SceneObject* HitOn(const Canvas& canvas, Vector2 position);

class PointerRouter final : public IPointerRouter {
 public:
  void Route(const std::vector<PointerChange>& changes) override;
  // What the pointer would hit there; nothing when only the background is left.
  SceneObject* Hit(Vector2 position) const;
  // What that pointer holds is not clicked when it lets go.
  void ForgoClick(int pointer);
  // Whoever presses there again within that time means this object, even if a panel has opened over it.
  void AwaitSecondClick(SceneObject& object, Vector2 position, double seconds);
  static PointerRouter& Instance();

 private:
  struct Press {
    bool isDown = false;
    int button = 0;
    Vector2 start;
    Ref<SceneObject> hit;              // what lay under it
    std::vector<Component*> held;      // who took the Down, or were on its object
    std::shared_ptr<bool> sceneLives;  // of those
    Ref<SceneObject> holder;
    bool isOnInterface = false;
    bool isOnBackground = false;
    bool isDragging = false;  // the threshold has been passed
    bool isClick = false;     // as long as it may still become one
    bool isSecond = false;    // of a double click
  };
  struct Pointer {
    Vector2 position;
    std::vector<Ref<SceneObject>> entered;  // the innermost first
    Press press;
    Ref<SceneObject> dragged;
    Vector2 aim;  // from where a finger touches to what it means
    bool isSeen = false;
  };
  struct SecondClick {
    Ref<SceneObject> object;
    Vector2 position;
    double until = 0;
  };

  void Move(int id, Pointer& pointer, Vector2 position);
  void Down(int id, Pointer& pointer, const PointerChange& change);
  void Up(int id, Pointer& pointer, const PointerChange& change);
  void Release(int id, Pointer& pointer);
  void Hover(int id, Pointer& pointer, bool entersNothing = false);
  SceneObject* FindAwaited(int id, Vector2 position) const;
  void Leave(int id, Pointer& pointer, const SceneObject* hit);
  PointerEvent Make(PointerEvent::Kind kind, int id, const Pointer& pointer, Vector2 delta = {}) const;

  std::map<int, Pointer> _pointers;
  SecondClick _awaited;
};

}  // namespace warfleet::ui
