// The settings and keys. What is changed here is a copy, until the player saves it.
#pragma once

#include "data/model/hotkeys_model.h"
#include "data/model/settings.h"
#include "screens/screen_controller.h"

namespace warfleet::ui {
class Text;
}

namespace warfleet::screens {

class SettingsScreenController;

// Ties a slider, toggle or list to one value of the settings, by the name under which that is saved:
//
//   "+Volume": { extends: "_SettingLine", "+Slider": { extends: "Ui/Slider", Setting: "_masterVolume" } }
class Setting final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(SettingsScreenController& screen);
  void Show();  // the value as it stands

 private:
  std::string name;
  std::vector<int> choices;  // of a list: the number behind each option; none: its place
  bool inverted = false;     // shown on while the value is off
  SettingsScreenController* _screen = nullptr;
};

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
  data::SettingsModel& Edited() { return _edited; }
  data::HotkeysModel& EditedHotkeys() { return _editedHotkeys; }

 protected:
  void OnInitialise() override;

 private:
  void ShowAll();

  SceneObject* saveButton = nullptr;
  data::SettingsModel _edited{};
  data::HotkeysModel _editedHotkeys;
};

}  // namespace warfleet::screens
