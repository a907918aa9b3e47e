#include "screens/settings_screen.h"

#include "core/input.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/fields.h"
#include "engine/ui/graphics.h"
#include "engine/ui/widgets.h"

namespace warfleet::screens {

static const RegisterComponents<HotkeyRow, SettingsScreenController> registered;

static KeyCode& KeyOf(data::HotkeysModel& hotkeys, const std::string& name) {
  Fields fields;
  hotkeys.AddFields(fields);
  const Field* const field = fields.Find(name);
  if (!field) throw std::invalid_argument("There is no command \"" + name + "\"");
  return *static_cast<KeyCode*>(field->value);
}

// ---------------------------------------------------------------- one key

void HotkeyRow::AddFields(Fields& fields) {
  fields.Add("name", name).Main();
  fields.Add("label", label).Child("Key/Label");
  fields.Operation("Change", [this] { Change(); });
}

void HotkeyRow::Initialise(SettingsScreenController& screen) { _screen = &screen; }

void HotkeyRow::Show() {
  _waits = false;
  const auto key = KeyOf(_screen->EditedHotkeys(), name);
  const std::string keyName = key == keys::None ? "-" : keys::NameOf(key);
  label->SetText(keyName.starts_with("Alpha") ? keyName.substr(5) : keyName);
}

void HotkeyRow::Change() {
  _waits = true;
  label->SetText("...");
}

void HotkeyRow::ShowFrame(float) {
  if (!_waits) return;
  const KeyCode key = InputWF::Instance().GetFirstKeyDown();
  if (key == keys::None) return;
  KeyOf(_screen->EditedHotkeys(), name) = key;
  Show();
  _screen->Changed();
}

// ---------------------------------------------------------------- the screen

void SettingsScreenController::AddFields(Fields& fields) {
  fields.Add("saveButton", saveButton).Child("Save");
  fields.Operation("Save", [this] { Save(); });
  fields.Operation("Cancel", [this] { Cancel(); });
  fields.Operation("ResetHotkeys", [this] { ResetHotkeys(); });
}

void SettingsScreenController::OnInitialise() {
  _editor.Initialise(GameObject(), Services().data.GetSettingsManager(), [this] { Changed(); });
  for (HotkeyRow* row : GameObject().FindAllBelow<HotkeyRow>()) row->Initialise(*this);
}

void SettingsScreenController::OnPresenting() {
  _editedHotkeys = *Services().data.GetGameModel().Hotkeys;
  ShowHotkeys();
  _editor.Reset();
}

void SettingsScreenController::ShowHotkeys() {
  for (HotkeyRow* row : GameObject().FindAllBelow<HotkeyRow>()) row->Show();
}

void SettingsScreenController::Changed() {
  saveButton->Get<ui::Button>().SetInteractable(_editor.HasChanges() || !(_editedHotkeys == *Services().data.GetGameModel().Hotkeys));
}

void SettingsScreenController::Save() {
  *Services().data.GetGameModel().Hotkeys = _editedHotkeys;
  _editor.Save();
}

void SettingsScreenController::ResetHotkeys() {
  _editedHotkeys = data::HotkeysModel::CreateDefault();
  ShowHotkeys();
  Changed();
}

}  // namespace warfleet::screens
