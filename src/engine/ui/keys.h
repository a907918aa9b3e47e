// Arrow keys, Tab, Return, Space and Escape in menus and dialogs: canvases that say `takesKeys` or name an `escape`.
// Only the one in front hears them. They reach whatever the pointer would: a frame shows where they are, until the
// pointer moves. The first key only shows it, unless it is Return and a button matters more than all others.
//
//   "+Battle": { extends: "Ui/GoButton", ... }        // on most screens they begin at the one button that matters
//   "+Card": { extends: "Ui/Row", KeysBegin: {} }     // or here; of several at the selected one
//
// They go on where the player was before a dialog or another screen came.
#pragma once

#include "engine/objects/scene_object.h"

namespace warfleet {
class Painter;
}

namespace warfleet::ui {

// On a new screen or dialog the keys are here first.
class KeysBegin final : public Component {};

namespace keys {

void Run();                         // once a frame, by the pointer router
void Forget();                      // the pointer has moved
void BeginAt(SceneObject& object);  // the next time they are needed, if the object can be reached by then
bool Lead();                        // they were used last, not the pointer
bool AreTaken();                    // something in front hears them, not the battle
SceneObject* Focused();
void PointAt(const Bounds& pixels);  // what Return would press in the battle, for this frame
void DrawFrame(Painter& painter);

}  // namespace keys
}  // namespace warfleet::ui
