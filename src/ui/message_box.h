// What the game has to tell the player: one line that goes by itself, or a page with a title that stays.
//
//   ui::MessageBox::Tell(texts::Find("ScreensScene/TryAgain"));   // wherever there is a box
//
// What must still be read when the scene changes is told through ISceneNavigator::Tell.
#pragma once

#include <functional>
#include <string_view>

#include "engine/objects/scene_object.h"

namespace warfleet::ui {

class ObjectView;
class Text;

class MessageBox : public Component {
 public:
  // That of the scene on show; none where there is none.
  static MessageBox* Current();
  static void Tell(std::string_view message);  // when an open page has been read

  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  // Gone three seconds later, or when the pointer has left its button. The button runs the action, if there is one, and
  // says "OK" unless it is given other words.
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

class MessageBoxBig final : public MessageBox {
 public:
  static MessageBoxBig* Current();

  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  // Stays until it is closed.
  void ShowMessage(std::string_view titleText, std::string_view message, std::function<void()> onClick = nullptr,
                   std::string_view closeButtonText = {});
  // Of the page that is open: what it speaks of.
  void ShowPicture(const SceneObject& object, std::string_view look);

 private:
  Text* title = nullptr;
  ObjectView* picture = nullptr;
};

}  // namespace warfleet::ui
