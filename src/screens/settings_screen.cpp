/*
 * Lets the player change hotkeys and other settings on working copies. Presenting the screen
 * copies the model's hotkeys into _editedHotkeys, which the rows read and write by field name,
 * while _editor looks after the other settings. ListenForKeys picks at most one row, ShowFrame
 * passes pressed keys to it, and Changed enables the save button while there is something to save.
 * Saving, resetting and dismissing first stop the listening, because it sets a flag on the shared
 * input. Deleting the cloud data is separate from these edits and takes effect without the save
 * button.
 */
#include "screens/settings_screen.h"

#include "core/i_loc_table.h"
#include "core/input.h"
#include "core/services.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/base/device.h"
#include "engine/base/log.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/graphics.h"
#include "engine/ui/keys.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"
#include "ui/message_box.h"

namespace warfleet::screens {

static const RegisterComponents<HotkeyRow, SettingsScreenController> registered;

// Finds a key by the name under which the model registers it, so that rows need no code for each
// command. SetKey writes through the returned reference. The cast doesn't check the type, so the
// name must belong to a KeyCode field.
static KeyCode& KeyOf(data::HotkeysModel& hotkeys, const std::string& name) {
  Fields fields;
  hotkeys.AddFields(fields);
  const Field* const field = fields.Find(name);
  if (!field) throw std::invalid_argument("There is no command \"" + name + "\"");
  return *static_cast<KeyCode*>(field->value);
}

void HotkeyRow::AddFields(Fields& fields) {
  fields.Add("names", names).Main();
  fields.Add("label", label).Child("Key/Label");
  fields.Add("look", look).Child("Key");
  // Selecting the listening row again passes null, which ends the listening. Selecting another row
  // moves the listening there.
  fields.Operation("Change", [this] { _screen->ListenForKeys(_screen->IsListening(*this) ? nullptr : this); });
}

void HotkeyRow::Initialise(SettingsScreenController& screen) { _screen = &screen; }

void HotkeyRow::Show() {
  constexpr std::string_view digitPrefix = "Alpha";  // as in "Alpha1", the key 1 above the letters
  // SetKey gives all names of the row the same key, so the first one can stand for the row. The
  // list of names must not be empty.
  const KeyCode key = KeyOf(_screen->EditedHotkeys(), names.front());
  std::string keyName = key == keys::None ? texts::Find("ScreensScene/UI/SettingsScreen/NoKey") : keys::NameOf(key);
  if (keyName.starts_with(digitPrefix)) keyName.erase(0, digitPrefix.size());
  label->SetText(keyName);
  look->SetSelected(_screen->IsListening(*this));
}

void HotkeyRow::SetKey(KeyCode key) {
  for (const std::string& name : names) KeyOf(_screen->EditedHotkeys(), name) = key;
  Show();
}

void SettingsScreenController::AddFields(Fields& fields) {
  fields.Add("saveButton", saveButton).Child("Save");
  fields.Add("keysTab", keysTab).Child("Tabs/Keys");
  fields.Add("playerID", playerID).Child("Pages/Language/Rows/Account/ID");
  fields.Add("copied", copied).Child("Pages/Language/Rows/Account/ID/Copy/Copied");
  fields.Add("deleteCloudData", deleteCloudData).Child("Pages/Language/Rows/Account/Delete");
  fields.Add("answer", answer).Child("Pages/Language/Rows/Account/Answer");
  fields.Operation("Save", [this] { Save(); });
  fields.Operation("CopyID", [this] { CopyID(); });
  fields.Operation("DeleteCloudData", [this] { DeleteCloudData(); });
  fields.Operation("Cancel", [this] {
    // While a row is listening, Cancel does no more than stop it. Stopping it beforehand makes
    // this button go on to leave the screen.
    StopListening();
    Cancel();
  });
  fields.Operation("ResetHotkeys", [this] { ResetHotkeys(); });
}

void SettingsScreenController::OnInitialise() {
  _editor.Initialise(GameObject(), Services().data.GetSettingsManager(), [this] { Changed(); });
  for (HotkeyRow* row : GameObject().FindAllBelow<HotkeyRow>()) row->Initialise(*this);
}

void SettingsScreenController::OnPresenting() {
  keysTab->SetActive(!SystemInfoWF::Instance().IsHandheld());
  ShowPlayerID();
  // The copy has to be made before the rows are shown, because HotkeyRow::Show reads its key from
  // the copy.
  _editedHotkeys = *Services().data.GetGameModel().Hotkeys;
  ShowHotkeys();
  _editor.Reset();
}

void SettingsScreenController::OnDismissing() {
  StopListening();
  _editor.Reset();
}

// Assigns pressed keys to this row until the player selects the row again. Until then, keys don't reach the rest of the
// interface. A player who uses the keyboard couldn't leave the row, so it then stops listening after one key.
void SettingsScreenController::ListenForKeys(HotkeyRow* row) {
  // The new row is stored before either row is redrawn, because Show asks IsListening how the row
  // should look.
  HotkeyRow* const before = std::exchange(_listeningRow, row);
  _isJustChosen = true;
  _takesOnlyOneKey = ui::keys::WereUsedLast();
  Input::Current().isTextFieldActive = row != nullptr;
  if (before) before->Show();
  if (row) row->Show();
}

void SettingsScreenController::ShowFrame(float) {
  if (!_listeningRow) return;
  if (_isJustChosen) {  // the current key press selected the row
    _isJustChosen = false;
    return;
  }
  // A row can be hidden while it listens. Without this check it would go on taking keys that the
  // player no longer sees it receive.
  if (!_listeningRow->GameObject().IsActiveInScene()) return StopListening();

  const KeyCode key = InputWF::Instance().GetFirstKeyDown();
  if (key == keys::None) return;
  _listeningRow->SetKey(key);
  Changed();
  if (_takesOnlyOneKey) StopListening();
}

// Takes back one thing per call: it ends the listening, or leaves at once if nothing has changed,
// or asks whether to save.
void SettingsScreenController::Cancel() {
  if (_listeningRow) return StopListening();
  if (!HasChanges()) return God().GoBack();
  const auto find = [this](const char* key) { return Services().screensStrings.GetString(key); };
  const auto leave = [this] { God().GoBack(); };
  const auto saveAndLeave = [this] {
    Save();
    God().GoBack();
  };
  ui::MessageBoxBig& box = *ui::MessageBoxBig::Current();
  box.ShowMessage(find("UI/SettingsScreen/LeaveUnsaved"), find("UI/SettingsScreen/LeaveUnsavedCosts"), saveAndLeave,
                  find("UI/SettingsScreen/Save"));
  box.ShowOtherButton(find("UI/SettingsScreen/Leave"), leave);
}

void SettingsScreenController::ShowHotkeys() {
  for (HotkeyRow* row : GameObject().FindAllBelow<HotkeyRow>()) row->Show();
}

// Compares values instead of noting edits, so a hotkey that is changed and then set back counts as
// unchanged.
bool SettingsScreenController::HasChanges() const {
  return _editor.HasChanges() || _editedHotkeys != *Services().data.GetGameModel().Hotkeys;
}

void SettingsScreenController::Changed() { saveButton->Get<ui::Button>().SetInteractable(HasChanges()); }

void SettingsScreenController::Save() {
  StopListening();
  *Services().data.GetGameModel().Hotkeys = _editedHotkeys;
  _editor.Save();
}

void SettingsScreenController::ResetHotkeys() {
  StopListening();
  const KeyCode pause = _editedHotkeys.PauseSpeed;  // this hotkey has no row, so it isn't reset either
  _editedHotkeys = data::HotkeysModel::CreateDefault();
  _editedHotkeys.PauseSpeed = pause;
  ShowHotkeys();
  Changed();
}

// The ID needs an account and cloud saves that are switched on, but the button for deletion needs
// just the account. That button is updated before ShowAnswer is called, which reads its state to
// decide whether the row takes up space.
void SettingsScreenController::ShowPlayerID() {
  const std::string id = warfleet::Services::Current().authentication->PlayerId();
  playerID->SetActive(!id.empty() && !Services().data.GetSettingsManager().CloudSaveDisabled());
  playerID->Child("Text").Get<ui::Text>().SetText("ID: " + id);
  deleteCloudData->SetActive(!id.empty());
  ShowAnswer("");
  copied->SetActive(false);
}

// Shows what became of the account, in the row of its buttons. Without an account or an answer, the row takes no space.
void SettingsScreenController::ShowAnswer(const std::string& text) {
  answer->SetText(text);
  answer->GameObject().Parent()->SetActive(deleteCloudData->IsActive() || !text.empty());
}

Task<> SettingsScreenController::CopyID() {
  constexpr float seconds = 0.8f;
  Device::CopyText(warfleet::Services::Current().authentication->PlayerId());
  copied->SetActive(true);
  co_await GetScene().RealSeconds(*this, seconds);
  copied->SetActive(false);
}

void SettingsScreenController::DeleteCloudData() {
  const auto find = [this](const char* key) { return Services().screensStrings.GetString(key); };
  ui::MessageBoxBig::Current()->ShowMessage(
      find("UI/SettingsScreen/DeleteCloudData"), find("UI/SettingsScreen/DeleteCloudDataQuestion"),
      [this] { DeleteAccount(); }, find("UI/SettingsScreen/Delete"));
}

Task<> SettingsScreenController::DeleteAccount() {
  auto& button = deleteCloudData->Get<ui::Button>();
  // Stays disabled while the request is running, so that the player can't start a second one.
  button.SetInteractable(false);

  const char* outcome = "UI/SettingsScreen/CloudDataDeleted";
  try {
    // A failure throws, which skips the lines below and leaves cloud saves as they were.
    co_await Services().application.Online().DeleteAccount();
    Services().data.GetSettingsManager().SetCloudSaveDisabled(true);
    Services().data.GetSettingsManager().Save();
    _editor.Edited().CloudSaveDisabled = true;  // also in the copy with the player's unsaved changes
    _editor.Show();
    ShowPlayerID();
  } catch (const std::exception& exception) {
    log::Exception(exception, "The cloud data could not be deleted");
    outcome = "TryAgain";
  }

  button.SetInteractable(true);
  // Comes last, because ShowPlayerID clears the answer.
  ShowAnswer(Services().screensStrings.GetString(outcome));
}

}  // namespace warfleet::screens
