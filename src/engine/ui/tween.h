// Moves or scales an object in real time. The movement slows down towards its end.
//
//   ui::ScaleTo(GameObject(), {1, 1}, 0.3f);
//   co_await ui::MoveTo(GameObject(), {0, 0}, 0.3f);   // relative to the object's place in the layout
//
// A new tween replaces a running one of the same kind on the same object; the old one then counts as completed. When
// the object is removed, its tweens end, and so do the tasks that await them.
#pragma once

#include "engine/base/task.h"
#include "engine/objects/scene_object.h"

namespace warfleet::ui {

Completion<> ScaleTo(SceneObject& object, Vector2 scale, float seconds);
Completion<> MoveTo(SceneObject& object, Vector2 offset, float seconds);

}  // namespace warfleet::ui
