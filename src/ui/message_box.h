// Messages to the player: a line that disappears by itself, or a titled page that stays.
//
//   ui::MessageBox::Tell(texts::Find("ScreensScene/TryAgain"));   // in any scene that has a MessageBox
//
// For a message that the player must be able to read after a change of scene, use ISceneNavigator::Tell.
#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>

#include "engine/objects/scene_object.h"

namespace warfleet::ui {

class ObjectView;
class Text;

class MessageBox : public Component {
 public:
  // Returns the message box of the current scene, or null.
  static MessageBox* Current();
  static void Tell(std::string_view message);  // shows the message; if a page is open, only after it has been closed

  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  // Shows the message for three seconds, or longer while the pointer is over the button. The button runs `onClick`, if
  // given, and its label is "OK" unless `closeButtonText` replaces it.
  void ShowMessage(std::string_view message, std::function<void()> onClick = nullptr,
                   std::string_view closeButtonText = {});
  void OnClick();
  void HideMessage();
  bool IsOpen() const { return panel->IsActive(); }

 protected:
  void HideUnlessPointedAt();
  void Open(std::string_view message, std::function<void()> onClick, std::string_view closeButtonText);

 private:
  SceneObject* panel = nullptr;
  Text *label = nullptr, *closeButton = nullptr;
  std::function<void()> _onClick;
};

// An item in the list on a page, with its icon.
struct MessageItem {
  const char* icon;
  std::string heading, text;
};

class MessageBoxBig final : public MessageBox {
 public:
  static MessageBoxBig* Current();

  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  // Shows a page that stays until it is closed.
  void ShowMessage(std::string_view titleText, std::string_view message, std::function<void()> onClick = nullptr,
                   std::string_view closeButtonText = {});
  // Adds a picture of the object that the open page is about.
  void ShowPicture(const SceneObject& object, std::string_view look, float height = 280);
  // Adds a list below the message of the open page.
  void ShowItems(const std::array<MessageItem, 3>& items);
  // Adds a plain button to the open page, for what only some players want. It closes the page, too.
  void ShowOtherButton(std::string_view text, std::function<void()> onClick);

 private:
  void OnOtherClick();

  Text* title = nullptr;
  SceneObject* cross = nullptr;
  ObjectView* picture = nullptr;
  SceneObject* itemList = nullptr;
  Text* otherButton = nullptr;
  std::function<void()> _onOtherClick;
};

}  // namespace warfleet::ui
