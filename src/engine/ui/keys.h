// Keyboard control of menus and dialogs, which are canvases with `takesKeys` or an `escape` action. Only the frontmost
// of them gets keys such as the arrows, Tab, Return, Space and Escape. Keys can focus every element that the pointer
// can press. A frame marks the focused element until the pointer moves. The first key press only shows this frame,
// unless the key is Return or Space and the screen has a main button.
//
//   "+Battle": { extends: "Ui/GoButton", ... }        // the main button, where the focus begins on most screens
//   "+Card": { extends: "Ui/Row", KeysBegin: {} }     // the focus begins here; if several have it, at the selected one
//
// When a dialog or another screen closes, the focus returns to where it was.
#pragma once

#include "engine/objects/scene_object.h"

namespace warfleet {
class Painter;
}

namespace warfleet::ui {

// Marks where the focus begins on a new screen or dialog.
class KeysBegin final : public Component {};

namespace keys {

void Run();                               // called once per frame by the pointer router
void RemoveFocus();                       // called when the player uses the pointer instead
void SetFocusStart(SceneObject& object);  // `object` gets the focus when keys are next used, if it can be focused then
bool WereUsedLast();                      // whether the keyboard was used last, rather than the pointer
bool AreTaken();                          // whether a menu or dialog gets the keys, rather than the battle
SceneObject* Focused();
void MarkReturnTarget(const Bounds& pixels);  // marks what Return would press in the battle; lasts one frame
void DrawFrame(Painter& painter);

}  // namespace keys
}  // namespace warfleet::ui
