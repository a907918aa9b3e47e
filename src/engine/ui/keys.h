// Arrow keys, Tab, Return and Escape in dialogs: canvases that say `takesKeys` or name an `escape`. Only the one in front
// hears them. The element that the keys have reached looks as if the pointer were on it, until the pointer moves.
#pragma once

#include "engine/scene_object.h"

namespace warfleet::ui::keys {

void Run();       // once a frame, by the pointer router
void Forget();    // the pointer has moved
SceneObject* Focused();

}  // namespace warfleet::ui::keys
