// Controls that edit a copy of the player's settings. Saving replaces the settings with this copy.
#pragma once

#include "data/model/settings.h"
#include "engine/objects/scene_object.h"

namespace warfleet::ui {

class SettingsEditor;

// Binds a slider, toggle or list to one setting, by the name under which that setting is saved:
//
//   "+Volume": { extends: "_SettingLine", "+Slider": { extends: "Ui/Slider", Setting: "_masterVolume" } }
class Setting final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(SettingsEditor& editor);
  void Show();  // shows the value from the edited copy

 private:
  void Set(float number) const;
  void SetOption(int index) const;
  std::vector<std::pair<int, int>> FindResolutions() const;
  void ShowNumber(float number) const;
  void ShowResolutions();
  void ShowLanguages();
  std::string name;
  std::vector<int> choices;                       // for a drop-down list: the value of each option; empty: its index
  std::vector<std::pair<int, int>> _resolutions;  // width and height of each option in the drop-down list
  bool inverted = false;                          // the toggle is on while the value is false
  SettingsEditor* _editor = nullptr;
};

class SettingsEditor final {
 public:
  // Connects every Setting below `controls`.
  void Initialise(SceneObject& controls, ISettingsManager& settingsManager, std::function<void()> changed);
  void Reset();  // returns to the saved settings
  void Show();   // shows the values of `Edited`
  void Save();
  bool HasChanges() const;

  data::SettingsModel& Edited() { return _edited; }
  void Changed() const {
    _edited.SetVolumes();  // before saving, because players choose the volumes by ear
    if (_changed) _changed();
  }

 private:
  std::vector<Setting*> _controls;
  ISettingsManager* _settingsManager = nullptr;
  data::SettingsModel _edited{};
  std::function<void()> _changed;
};

}  // namespace warfleet::ui
