// The settings and keys. What is changed here is a copy, until the player saves it.
#pragma once

#include "data/model/hotkeys_model.h"
#include "screens/screen_controller.h"
#include "ui/settings_editor.h"

namespace warfleet::ui {
class ButtonLook;
class Text;
}  // namespace warfleet::ui

namespace warfleet::screens {

class SettingsScreenController;

// Shows a key and changes it: that of one command, or of the same button in all build menus.
class HotkeyRow final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(SettingsScreenController& screen);
  void Show();
  void SetKey(KeyCode key);

 private:
  std::vector<std::string> names;
  ui::Text* label = nullptr;
  ui::ButtonLook* look = nullptr;
  SettingsScreenController* _screen = nullptr;
};

class SettingsScreenController final : public ScreenController {
 public:
  void AddFields(Fields& fields) override;
  void OnPresenting() override;
  void OnDismissing() override;
  void ShowFrame(float deltaTime) override;
  void Cancel() override;  // asks before changes are lost
  void Save();
  void ResetHotkeys();
  void DeleteCloudData();  // asks first

  void Changed();
  void TakeKeysFor(HotkeyRow* row);  // null: none any more
  bool IsListening(const HotkeyRow& row) const { return _listening == &row; }
  data::HotkeysModel& EditedHotkeys() { return _editedHotkeys; }

 protected:
  void OnInitialise() override;

 private:
  bool HasChanges() const;
  void ShowHotkeys();
  void ShowPlayerID();
  Task<> CopyID();
  Task<> DeleteAccount();

  SceneObject *saveButton = nullptr, *keysTab = nullptr;
  SceneObject *playerID = nullptr, *copied = nullptr, *deleteCloudData = nullptr;
  ui::Text* answer = nullptr;
  HotkeyRow* _listening = nullptr;
  bool _isJustChosen = false, _takesOne = false;
  ui::SettingsEditor _editor;
  data::HotkeysModel _editedHotkeys;
};

}  // namespace warfleet::screens
