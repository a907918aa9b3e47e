// The screens for setting up a battle: one for the difficulty of the first battle, and one for skirmishes.
#pragma once

#include "data/content/game_kinds.h"
#include "data/content/prefab_keys.h"
#include "screens/screen_controller.h"

namespace warfleet::ui {
class Dropdown;
}  // namespace warfleet::ui

namespace warfleet::screens {

class ChooseDifficultyScreenController final : public ScreenController {
 public:
  void AddFields(Fields& fields) override;
  void Cancel() override { God().GoToHomeScreen(); }
  void ChooseDifficulty(Difficulty difficulty);
};

class SkirmishScreenController final : public ScreenController {
 public:
  void AddFields(Fields& fields) override;
  void OnPresenting() override;
  void Cancel() override;
  void Battle();
  void SaveSkirmishSettings();

 protected:
  void OnInitialise() override;

 private:
  void FillDifficulties();
  void FillStrategies();
  void FillHulls(ui::Dropdown& list, const data::HullKey* chosen);  // null: random
  const data::HullKey* HullAt(int option) const;
  void ShowPlayerCruiser();
  void ShowAICruiser();
  data::HullKey GetSelectedCruiser(const ui::Dropdown& list) const;

  ui::Dropdown *difficultyDropdown = nullptr, *strategyDropdown = nullptr;
  ui::Dropdown *playerCruiserDropdown = nullptr, *aiCruiserDropdown = nullptr;
  SceneObject *playerCruiser = nullptr, *aiCruiser = nullptr;
};

}  // namespace warfleet::screens
