// Controls that change the player's settings: a copy of them, until the player saves it.
#pragma once

#include "data/model/settings.h"
#include "engine/objects/scene_object.h"

namespace warfleet::ui {

class SettingsEditor;

// Ties a slider, toggle or list to one value of the settings, by the name under which that is saved:
//
//   "+Volume": { extends: "_SettingLine", "+Slider": { extends: "Ui/Slider", Setting: "_masterVolume" } }
class Setting final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(SettingsEditor& editor);
  void Show();  // the value as it stands

 private:
  std::vector<std::pair<int, int>> FindResolutions() const;
  void ShowFigure(float number) const;
  std::string name;
  std::vector<int> choices;                       // of a list: the number behind each option; none: its place
  std::vector<std::pair<int, int>> _resolutions;  // as they are listed
  bool inverted = false;                          // shown on while the value is off
  SettingsEditor* _editor = nullptr;
};

class SettingsEditor final {
 public:
  // All settings below an object.
  void Initialise(SceneObject& controls, ISettingsManager& settingsManager, std::function<void()> changed);
  void Reset();  // to what is saved
  void Show();   // what `Edited` holds
  void Save();
  bool HasChanges() const;

  data::SettingsModel& Edited() { return _edited; }
  void Changed() const {
    _edited.SetVolumes();  // they are chosen by ear
    if (_changed) _changed();
  }

 private:
  std::vector<Setting*> _controls;
  ISettingsManager* _settingsManager = nullptr;
  data::SettingsModel _edited{};
  std::function<void()> _changed;
};

}  // namespace warfleet::ui
