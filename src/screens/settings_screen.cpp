#include "screens/settings_screen.h"

#include "core/input.h"
#include "core/string_tables.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/fields.h"
#include "engine/screen.h"
#include "engine/ui/graphics.h"
#include "engine/ui/lists.h"
#include "engine/ui/widgets.h"

namespace warfleet::screens {

static const RegisterComponents<Setting, HotkeyRow, SettingsScreenController> registered;

template <class Record>
static Field FieldOf(Record& record, const std::string& name) {
  Fields fields;
  record.AddFields(fields);
  const Field* const field = fields.Find(name);
  if (!field) throw std::invalid_argument("There is no setting \"" + name + "\"");
  return *field;
}

// ---------------------------------------------------------------- one setting

void Setting::AddFields(Fields& fields) {
  fields.Add("name", name).Main();
  fields.Add("choices", choices);
  fields.Add("inverted", inverted);
}

static float NumberOf(const Field& field) {
  if (field.kind->type == Kind::Type::Float) return *static_cast<float*>(field.value);
  if (field.kind->type == Kind::Type::Bool) return *static_cast<bool*>(field.value);
  return static_cast<float>(field.kind->number(field.value));
}

static void SetNumber(const Field& field, float number) {
  if (field.kind->type == Kind::Type::Float) {
    *static_cast<float*>(field.value) = number;
  } else if (field.kind->type == Kind::Type::Bool) {
    *static_cast<bool*>(field.value) = number != 0;
  } else {
    field.kind->setNumber(field.value, std::lround(number));
  }
}

void Setting::Initialise(SettingsScreenController& screen) {
  _screen = &screen;
  const auto set = [this](float number) {
    SetNumber(FieldOf(_screen->Edited(), name), number);
    _screen->Changed();
  };
  if (const auto* const slider = GameObject().Find<ui::Slider>()) Listen(slider->Changed(), set);
  if (const auto* const toggle = GameObject().Find<ui::Toggle>()) Listen(toggle->Changed(), [this, set](bool isOn) { set(isOn != inverted); });
  if (const auto* const list = GameObject().Find<ui::Dropdown>()) {
    Listen(list->Changed(), [this, set](int index) {
      if (name == "_language") {
        _screen->Edited().Language = Locales::Available()[index].name;
        _screen->Changed();
      } else {
        set(static_cast<float>(choices.empty() ? index : choices[index]));
      }
    });
  }
}

void Setting::Show() {
  if (name == "_language") {
    const std::vector<Locale>& locales = Locales::Available();
    std::vector<std::string> names;
    for (const Locale& locale : locales) names.push_back(locale.displayName.substr(0, locale.displayName.find(" (")));
    const auto chosen = std::find_if(locales.begin(), locales.end(), [this](const Locale& locale) { return locale.name == _screen->Edited().Language; });
    auto& list = GameObject().Get<ui::Dropdown>();
    list.SetOptions(names);
    list.Select(chosen == locales.end() ? 0 : static_cast<int>(chosen - locales.begin()));
    return;
  }
  const float number = NumberOf(FieldOf(_screen->Edited(), name));
  if (auto* const slider = GameObject().Find<ui::Slider>()) slider->SetValue(number);
  if (auto* const toggle = GameObject().Find<ui::Toggle>()) toggle->SetOn((number != 0) != inverted);
  if (auto* const list = GameObject().Find<ui::Dropdown>()) {
    const auto found = std::find(choices.begin(), choices.end(), std::lround(number));
    list->Select(choices.empty() ? static_cast<int>(number) : found == choices.end() ? 0 : static_cast<int>(found - choices.begin()));
  }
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
  const auto key = static_cast<KeyCode>(NumberOf(FieldOf(_screen->EditedHotkeys(), name)));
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
  SetNumber(FieldOf(_screen->EditedHotkeys(), name), static_cast<float>(key));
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
  for (Setting* setting : GameObject().FindAllBelow<Setting>()) setting->Initialise(*this);
  for (HotkeyRow* row : GameObject().FindAllBelow<HotkeyRow>()) row->Initialise(*this);
}

void SettingsScreenController::OnPresenting() {
  _edited = Services().data.GetSettingsManager().Values();
  _editedHotkeys = *Services().data.GetGameModel().Hotkeys;
  ShowAll();
}

void SettingsScreenController::ShowAll() {
  for (Setting* setting : GameObject().FindAllBelow<Setting>()) setting->Show();
  for (HotkeyRow* row : GameObject().FindAllBelow<HotkeyRow>()) row->Show();
  Changed();
}

void SettingsScreenController::Changed() {
  const data::SettingsModel& saved = Services().data.GetSettingsManager().Values();
  Fields edited, kept;
  _edited.AddFields(edited);
  const_cast<data::SettingsModel&>(saved).AddFields(kept);
  bool differs = !(_editedHotkeys == *Services().data.GetGameModel().Hotkeys) || _edited.Language != saved.Language;
  for (size_t i = 0; i < edited.All().size(); ++i) {
    const Field& field = edited.All()[i];
    if (field.kind->type != Kind::Type::Text) differs |= NumberOf(field) != NumberOf(kept.All()[i]);
  }
  saveButton->Get<ui::Button>().SetInteractable(differs);
}

void SettingsScreenController::Save() {
  ISettingsManager& settings = Services().data.GetSettingsManager();
  const bool changesScreen = _edited.FullScreen != settings.FullScreen();
  settings.SetValues(_edited);
  *Services().data.GetGameModel().Hotkeys = _editedHotkeys;
  settings.Save();
  if (changesScreen) _edited.FullScreen ? Screen::SetFullScreen() : Screen::SetWindowed(1280, 720);
  Changed();
}

void SettingsScreenController::ResetHotkeys() {
  _editedHotkeys = data::HotkeysModel::CreateDefault();
  ShowAll();
}

}  // namespace warfleet::screens
