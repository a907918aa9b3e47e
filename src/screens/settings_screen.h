// The settings and keys. What is changed here is a copy, until the player saves it.
#pragma once

#include "data/model/hotkeys_model.h"
#include "screens/screen_controller.h"
#include "ui/settings_editor.h"

namespace warfleet::ui {
class Text;
}

namespace warfleet::screens {

class SettingsScreenController;

// Shows the key of one command, and takes the next one pressed.
class HotkeyRow final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(SettingsScreenController& screen);
  void Show();
  void Change();  // the player pressed it, and is about to press a key
  void ShowFrame(float deltaTime) override;

 private:
  std::string name;
  ui::Text* label = nullptr;
  bool _waits = false;
  SettingsScreenController* _screen = nullptr;
};

class SettingsScreenController final : public ScreenController {
 public:
  void AddFields(Fields& fields) override;
  void OnPresenting() override;
  void Cancel() override { God().GoToHomeScreen(); }
  void Save();
  void ResetHotkeys();

  void Changed();
  data::HotkeysModel& EditedHotkeys() { return _editedHotkeys; }

 protected:
  void OnInitialise() override;

 private:
  void ShowHotkeys();

  SceneObject* saveButton = nullptr;
  ui::SettingsEditor _editor;
  data::HotkeysModel _editedHotkeys;
};

}  // namespace warfleet::screens
