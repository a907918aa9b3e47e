/*
 * Connects controls to the fields of an edited copy of the settings, which it finds by their saved
 * names. Reset fills the copy from the settings manager, and Show passes its values to the
 * controls. In the other direction, a control's change goes through Set or SetOption into the
 * copy, and then Changed applies the volumes and tells the owner. Save hands the copy to the
 * manager. SettingsEditor::Initialise must run before all of this, since it supplies the manager
 * and the list of controls.
 */
#include "ui/settings_editor.h"

#include <set>

#include "core/string_tables.h"
#include "engine/drawing/screen.h"
#include "engine/objects/fields.h"
#include "engine/ui/graphics.h"
#include "engine/ui/lists.h"
#include "engine/ui/widgets.h"

namespace warfleet::ui {

static const RegisterComponents<Setting> registered;

// The settings whose options depend on the device or the game's translations.
constexpr std::string_view LanguageSetting = "_language", ResolutionSetting = "_resolutionWidth";

// The returned Field points into `settings`, so writing through it changes that model, which must
// outlive it. A misspelt name throws when its control is first shown or used.
static Field FieldOf(data::SettingsModel& settings, const std::string& name) {
  Fields fields;
  settings.AddFields(fields);
  const Field* const field = fields.Find(name);
  if (!field) throw std::invalid_argument("There is no setting \"" + name + "\"");
  return *field;
}

void Setting::AddFields(Fields& fields) {
  fields.Add("name", name).Main();
  fields.Add("choices", choices);
  fields.Add("inverted", inverted);
}

// Brings every numeric kind to a float, so that one path serves all controls; a bool becomes 0 or
// 1. Text has no number and must not be passed.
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
    // Rounding matters, because a slider may deliver 2.9999 for 3, which a plain cast would turn
    // into 2.
    field.kind->setNumber(field.value, std::lround(number));
  }
}

void Setting::Initialise(SettingsEditor& editor) {
  _editor = &editor;
  if (const auto* const slider = GameObject().Find<Slider>()) {
    Listen(slider->Changed(), [this](float number) {
      Set(number);
      ShowNumber(number);
    });
  }
  // For an inverted toggle, switching it on stores 0 and switching it off stores 1. Show applies
  // the same rule in reverse.
  if (const auto* const toggle = GameObject().Find<Toggle>())
    Listen(toggle->Changed(), [this](bool isOn) { Set(isOn != inverted); });
  if (const auto* const list = GameObject().Find<Dropdown>())
    Listen(list->Changed(), [this](int index) { SetOption(index); });
}

void Setting::Set(float number) const {
  SetNumber(FieldOf(_editor->Edited(), name), number);
  _editor->Changed();
}

// Sets the value that belongs to an option of the list.
void Setting::SetOption(int index) const {
  if (name == LanguageSetting) {
    // The index is valid because ShowLanguages lists the locales in this same order.
    _editor->Edited().Language = Locales::Available()[index].name;
  } else if (name == ResolutionSetting) {
    const auto [width, height] = _resolutions.at(index);
    _editor->Edited().ResolutionWidth = width;
    _editor->Edited().ResolutionHeight = height;
  } else {
    // With the choices 30, 60 and 120, index 1 stores 60; without choices it stores 1.
    const int number = choices.empty() ? index : choices[index];
    SetNumber(FieldOf(_editor->Edited(), name), static_cast<float>(number));
  }
  _editor->Changed();
}

// Returns the common resolutions that fit the display, the display's own resolution, and the one that is currently set.
std::vector<std::pair<int, int>> Setting::FindResolutions() const {
  int displayWidth = 0;
  int displayHeight = 0;
  Screen::DisplaySize(displayWidth, displayHeight);
  // The set sorts by width, then height, and drops duplicates. A display of 1920x1080 gives four
  // entries from 1280x720 up to its own size, which appears once.
  std::set<std::pair<int, int>> all{{displayWidth, displayHeight}};
  for (const auto& [width, height] :
       {std::pair{1280, 720}, {1366, 768}, {1600, 900}, {1920, 1080}, {2560, 1440}, {3840, 2160}}) {
    if (width <= displayWidth && height <= displayHeight) all.emplace(width, height);
  }
  const data::SettingsModel& edited = _editor->Edited();
  // A width of 0 means that no resolution has been set. One that is larger than the display is
  // still listed, so that the list can show the current value.
  if (edited.ResolutionWidth > 0) all.emplace(edited.ResolutionWidth, edited.ResolutionHeight);
  return {all.begin(), all.end()};
}

// Shows the number beside a slider: "7", or "50%".
void Setting::ShowNumber(float number) const {
  SceneObject* const figure = GameObject().Parent()->FindChild("Figure");
  if (!figure) return;
  figure->SetActive(true);
  // The kind of the field decides, not the slider: a float is taken as a fraction, so 0.5 is shown
  // as 50%.
  const bool isPercentage = FieldOf(_editor->Edited(), name).kind->type == Kind::Type::Float;
  const std::string text =
      isPercentage ? std::to_string(std::lrint(number * 100)) + "%" : std::to_string(std::lrint(number));
  figure->Get<Text>().SetText(text);
}

void Setting::ShowResolutions() {
  // This must be filled before SetOptions, because a change reported from there reaches SetOption,
  // which looks up its index here.
  _resolutions = FindResolutions();
  std::vector<std::string> names;
  for (const auto& [width, height] : _resolutions)
    names.push_back(std::to_string(width) + "x" + std::to_string(height));
  // Copied, and looked up in the list, before SetOptions can overwrite the edited resolution.
  // Select then returns to the right entry.
  const std::pair edited{_editor->Edited().ResolutionWidth, _editor->Edited().ResolutionHeight};
  const auto chosen = std::ranges::find(_resolutions, edited);

  auto& list = GameObject().Get<Dropdown>();
  list.SetOptions(names);  // changes the edited resolution if the list has become shorter than the old selection
  if (chosen != _resolutions.end()) list.Select(static_cast<int>(chosen - _resolutions.begin()));
}

void Setting::ShowLanguages() {
  const std::vector<Locale>& locales = Locales::Available();
  std::vector<std::string> names;
  for (const Locale& locale : locales) names.push_back(locale.nativeName);
  const std::string& saved = _editor->Edited().Language;
  // An empty name means that the player hasn't chosen a language, so the one in use is shown. A
  // name that is no longer available selects the first entry.
  const std::string& language = saved.empty() ? Locales::Selected().name : saved;
  const auto chosen = std::ranges::find(locales, language, &Locale::name);

  auto& list = GameObject().Get<Dropdown>();
  list.SetOptions(names);
  list.Select(chosen == locales.end() ? 0 : static_cast<int>(chosen - locales.begin()));
}

// Returns the index of the option with this value, or 0 if there is none.
static int OptionOf(const std::vector<int>& choices, float number) {
  // The reverse of SetOption. With the choices 30, 60 and 120, the value 60 gives 1, and 75 gives
  // 0 because it isn't among them.
  if (choices.empty()) return static_cast<int>(number);
  const auto found = std::find(choices.begin(), choices.end(), std::lround(number));
  return found == choices.end() ? 0 : static_cast<int>(found - choices.begin());
}

void Setting::Show() {
  // These two build their own options and must return before NumberOf, which can't read the text
  // of the language.
  if (name == ResolutionSetting) return ShowResolutions();
  if (name == LanguageSetting) return ShowLanguages();
  const float number = NumberOf(FieldOf(_editor->Edited(), name));
  // Each setting has a slider, a toggle or a list.
  if (auto* const slider = GameObject().Find<Slider>()) {
    slider->SetValue(number);
    ShowNumber(number);
  }
  const bool isOn = inverted ? number == 0 : number != 0;
  if (auto* const toggle = GameObject().Find<Toggle>()) toggle->SetOn(isOn);
  if (auto* const list = GameObject().Find<Dropdown>()) list->Select(OptionOf(choices, number));
}

void SettingsEditor::Initialise(SceneObject& controls, ISettingsManager& settingsManager,
                                std::function<void()> changed) {
  _settingsManager = &settingsManager;
  _changed = std::move(changed);
  // The controls are collected once, so a Setting that is added later isn't connected. The
  // controls and the manager are kept as pointers and must outlive their use here.
  _controls = controls.FindAllBelow<Setting>();
  for (Setting* control : _controls) control->Initialise(*this);
}

void SettingsEditor::Reset() {
  _edited = _settingsManager->Values();
  // Show ends with Changed, so volumes that the player has tried out go back to the saved ones as
  // well.
  Show();
}

void SettingsEditor::Show() {
  for (Setting* control : _controls) control->Show();
  // Called even if no control has reported a change, so that the owner always hears of the new
  // values.
  Changed();
}

// Returns the values of all settings but the language. Takes a copy, because a Field can also change the value.
static std::vector<float> NumbersOf(data::SettingsModel settings) {
  Fields fields;
  settings.AddFields(fields);
  std::vector<float> numbers;
  for (const Field& field : fields.All()) {
    // Text is left out because it has no number; HasChanges compares the language by itself.
    if (field.kind->type != Kind::Type::Text) numbers.push_back(NumberOf(field));
  }
  return numbers;
}

bool SettingsEditor::HasChanges() const {
  const data::SettingsModel& saved = _settingsManager->Values();
  // An empty language equals the name of the selected locale. Otherwise, merely showing the list,
  // which can write that name into the copy, would count as a change.
  const auto effectiveLanguage = [](const std::string& language) {
    return language.empty() ? Locales::Selected().name : language;
  };
  return effectiveLanguage(_edited.Language) != effectiveLanguage(saved.Language) ||
         NumbersOf(_edited) != NumbersOf(saved);
}

void SettingsEditor::Save() {
  _settingsManager->SetValues(_edited);
  _settingsManager->Save();
  // Comes last, so that an owner who calls HasChanges in response compares with the values just
  // saved.
  Changed();
}

}  // namespace warfleet::ui
