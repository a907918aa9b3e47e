// The settings and hotkeys. The player edits a copy, which replaces the originals when the player saves.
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

// Shows and changes one hotkey: for a command, or for the button at one position in every category of the build menu.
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
  void Cancel() override;  // asks first if there are unsaved changes
  void Save();
  void ResetHotkeys();
  void DeleteCloudData();  // asks for confirmation first

  void Changed();
  void ListenForKeys(HotkeyRow* row);
  void StopListening() { ListenForKeys(nullptr); }
  bool IsListening(const HotkeyRow& row) const { return _listeningRow == &row; }
  data::HotkeysModel& EditedHotkeys() { return _editedHotkeys; }

 protected:
  void OnInitialise() override;

 private:
  bool HasChanges() const;
  void ShowHotkeys();
  void ShowPlayerID();
  void ShowAnswer(const std::string& text);
  Task<> CopyID();
  Task<> DeleteAccount();

  SceneObject *saveButton = nullptr, *keysTab = nullptr;
  SceneObject *playerID = nullptr, *copied = nullptr, *deleteCloudData = nullptr;
  ui::Text* answer = nullptr;
  HotkeyRow* _listeningRow = nullptr;
  bool _isJustChosen = false, _takesOnlyOneKey = false;
  ui::SettingsEditor _editor;
  data::HotkeysModel _editedHotkeys;
};

}  // namespace warfleet::screens
