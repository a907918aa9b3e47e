// Moves, scales and fades something to where it shall be, within some seconds of real time: quick at first, then
// gently.
//
//   ui::ScaleTo(GameObject(), {1, 1}, 0.3f);
//   co_await ui::MoveTo(GameObject(), {0, 0}, 0.3f);   // its Rect's offset: 0 is its own place
//
// A new one of the same kind takes over from the one under way, whose awaiter goes on. All end with their object.
#pragma once

#include "engine/base/task.h"
#include "engine/objects/scene_object.h"

namespace warfleet::ui {

Completion<> ScaleTo(SceneObject& object, Vector2 scale, float seconds);
Completion<> MoveTo(SceneObject& object, Vector2 offset, float seconds);
Completion<> FadeTo(SceneObject& object, float alpha, float seconds);  // of its CanvasGroup

}  // namespace warfleet::ui
