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

static Field FieldOf(data::SettingsModel& settings, const std::string& name) {
  Fields fields;
  settings.AddFields(fields);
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

void Setting::Initialise(SettingsEditor& editor) {
  _editor = &editor;
  const auto set = [this](float number) {
    SetNumber(FieldOf(_editor->Edited(), name), number);
    _editor->Changed();
  };
  if (const auto* const slider = GameObject().Find<Slider>()) {
    Listen(slider->Changed(), [this, set](float number) {
      set(number);
      ShowNumber(number);
    });
  }
  if (const auto* const toggle = GameObject().Find<Toggle>())
    Listen(toggle->Changed(), [this, set](bool isOn) { set(isOn != inverted); });
  if (const auto* const list = GameObject().Find<Dropdown>()) {
    Listen(list->Changed(), [this, set](int index) {
      if (name == "_language") {
        _editor->Edited().Language = Locales::Available()[index].name;
        _editor->Changed();
      } else if (name == "_resolutionWidth") {
        const auto [width, height] = _resolutions.at(index);
        _editor->Edited().ResolutionWidth = width;
        _editor->Edited().ResolutionHeight = height;
        _editor->Changed();
      } else {
        set(static_cast<float>(choices.empty() ? index : choices[index]));
      }
    });
  }
}

// Returns the common resolutions that fit the display, the display's own resolution, and the one that is currently set.
std::vector<std::pair<int, int>> Setting::FindResolutions() const {
  std::pair<int, int> own;
  Screen::DisplaySize(own.first, own.second);
  const data::SettingsModel& edited = _editor->Edited();
  std::set<std::pair<int, int>> all{own};
  for (const std::pair<int, int> usual :
       {std::pair{1280, 720}, {1366, 768}, {1600, 900}, {1920, 1080}, {2560, 1440}, {3840, 2160}}) {
    if (usual.first <= own.first && usual.second <= own.second) all.insert(usual);
  }
  if (edited.ResolutionWidth > 0) all.emplace(edited.ResolutionWidth, edited.ResolutionHeight);
  return {all.begin(), all.end()};
}

// Shows the number beside a slider: "7", or "50%".
void Setting::ShowNumber(float number) const {
  SceneObject* const figure = GameObject().Parent()->FindChild("Figure");
  if (!figure) return;
  figure->SetActive(true);
  const bool isPercentage = FieldOf(_editor->Edited(), name).kind->type == Kind::Type::Float;
  figure->Get<Text>().SetText(std::to_string(std::lrint(isPercentage ? number * 100 : number)) +
                              (isPercentage ? "%" : ""));
}

void Setting::Show() {
  if (name == "_resolutionWidth") {
    _resolutions = FindResolutions();
    std::vector<std::string> names;
    for (const auto& [width, height] : _resolutions)
      names.push_back(std::to_string(width) + "x" + std::to_string(height));
    const std::pair chosen{_editor->Edited().ResolutionWidth, _editor->Edited().ResolutionHeight};
    auto& list = GameObject().Get<Dropdown>();
    const auto place = std::find(_resolutions.begin(), _resolutions.end(), chosen) - _resolutions.begin();
    list.SetOptions(names);
    list.Select(static_cast<int>(place));
    return;
  }
  if (name == "_language") {
    const std::vector<Locale>& locales = Locales::Available();
    std::vector<std::string> names;
    for (const Locale& locale : locales) names.push_back(locale.nativeName);
    const std::string& saved = _editor->Edited().Language;
    const std::string& language = saved.empty() ? Locales::Selected().name : saved;
    const auto chosen =
        std::find_if(locales.begin(), locales.end(), [&](const Locale& locale) { return locale.name == language; });
    auto& list = GameObject().Get<Dropdown>();
    list.SetOptions(names);
    list.Select(chosen == locales.end() ? 0 : static_cast<int>(chosen - locales.begin()));
    return;
  }
  const float number = NumberOf(FieldOf(_editor->Edited(), name));
  if (auto* const slider = GameObject().Find<Slider>()) {
    slider->SetValue(number);
    ShowNumber(number);
  }
  if (auto* const toggle = GameObject().Find<Toggle>()) toggle->SetOn((number != 0) != inverted);
  if (auto* const list = GameObject().Find<Dropdown>()) {
    const auto found = std::find(choices.begin(), choices.end(), std::lround(number));
    list->Select(choices.empty()          ? static_cast<int>(number)
                 : found == choices.end() ? 0
                                          : static_cast<int>(found - choices.begin()));
  }
}

// ---------------------------------------------------------------- all settings

void SettingsEditor::Initialise(SceneObject& controls, ISettingsManager& settingsManager,
                                std::function<void()> changed) {
  _settingsManager = &settingsManager;
  _changed = std::move(changed);
  _controls = controls.FindAllBelow<Setting>();
  for (Setting* control : _controls) control->Initialise(*this);
}

void SettingsEditor::Reset() {
  _edited = _settingsManager->Values();
  Show();
}

void SettingsEditor::Show() {
  for (Setting* control : _controls) control->Show();
  Changed();
}

bool SettingsEditor::HasChanges() const {
  data::SettingsModel edited = _edited, saved = _settingsManager->Values();
  Fields ours, theirs;
  edited.AddFields(ours);
  saved.AddFields(theirs);
  const auto effectiveLanguage = [](const std::string& language) {
    return language.empty() ? Locales::Selected().name : language;
  };
  bool differs = effectiveLanguage(edited.Language) != effectiveLanguage(saved.Language);
  for (size_t i = 0; i < ours.All().size(); ++i) {
    if (ours.All()[i].kind->type != Kind::Type::Text) differs |= NumberOf(ours.All()[i]) != NumberOf(theirs.All()[i]);
  }
  return differs;
}

void SettingsEditor::Save() {
  _settingsManager->SetValues(_edited);
  _settingsManager->Save();
  Changed();
}

}  // namespace warfleet::ui
