#include "screens/battle_setup_screens.h"

#include "battle/hulls/bodykits.h"
#include "battle/hulls/cruiser.h"
#include "core/i_loc_table.h"
#include "data/content/strategies.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "data/model/loadout.h"
#include "engine/base/enums.h"
#include "engine/base/random.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/graphics.h"
#include "engine/ui/lists.h"

namespace warfleet::screens {

static const RegisterComponents<ChooseDifficultyScreenController, SkirmishScreenController> registered;

void ChooseDifficultyScreenController::AddFields(Fields& fields) {
  fields.Operation("ChooseNormal", [this] { ChooseDifficulty(Difficulty::Normal); });
  fields.Operation("ChooseHard", [this] { ChooseDifficulty(Difficulty::Hard); });
  fields.Operation("ChooseHarder", [this] { ChooseDifficulty(Difficulty::Harder); });
  fields.Operation("Cancel", [this] { Cancel(); });
}

void ChooseDifficultyScreenController::ChooseDifficulty(Difficulty difficulty) {
  ISettingsManager& settings = Services().data.GetSettingsManager();
  settings.SetAIDifficulty(difficulty);
  settings.Save();
  Services().application.Mode = GameMode::Campaign;
  God().GoToTrashScreen(1);
}

// ---------------------------------------------------------------- skirmish

void SkirmishScreenController::AddFields(Fields& fields) {
  fields.Add("difficultyDropdown", difficultyDropdown).Child("Panel/Difficulty/Choice");
  fields.Add("strategyDropdown", strategyDropdown).Child("Panel/Strategy/Choice");
  fields.Add("playerCruiserDropdown", playerCruiserDropdown).Child("Panel/PlayerCruiser/Choice");
  fields.Add("aiCruiserDropdown", aiCruiserDropdown).Child("Panel/AICruiser/Choice");
  fields.Add("playerCruiser", playerCruiser).Child("PlayerView");
  fields.Add("aiCruiser", aiCruiser).Child("AIView");
  fields.Operation("Battle", [this] { Battle(); });
  fields.Operation("Cancel", [this] { Cancel(); });
}

static const battle::Cruiser& HullOf(const data::HullKey& key) {
  return Templates::Load("BattleScene/Hulls/" + key.PrefabName()).Get<battle::Cruiser>();
}

constexpr data::StrategyType Strategies[] = {data::StrategyType::Balanced, data::StrategyType::Rush,
                                             data::StrategyType::Boom};

void SkirmishScreenController::OnInitialise() {
  Listen(playerCruiserDropdown->Changed(), [this] { ShowHull(*playerCruiser, *playerCruiserDropdown); });
  Listen(aiCruiserDropdown->Changed(), [this] { ShowHull(*aiCruiser, *aiCruiserDropdown); });
}

// Restores the last choices, and adds hulls won since then. All lists except the difficulties begin with "Random".
void SkirmishScreenController::OnPresenting() {
  const auto& saved = Services().data.GetGameModel().Skirmish;
  const ILocTable& common = Services().commonStrings;
  const Difficulty difficulty = saved ? saved->Difficulty : Services().data.GetSettingsManager().AIDifficulty();
  difficultyDropdown->SetOptions({common.GetString("Enums/Difficulty/Normal"),
                                  common.GetString("Enums/Difficulty/Hard"),
                                  common.GetString("Enums/Difficulty/Harder")});
  difficultyDropdown->Select(std::max(0, static_cast<int>(difficulty) - 1));

  std::vector<std::string> strategies{Services().screensStrings.GetString("UI/SkirmishScreen/RandomDropdownEntry")};
  for (const data::StrategyType strategy : Strategies)
    strategies.push_back(common.GetString("Enums/StrategyType/" + NameOf(strategy)));
  strategyDropdown->SetOptions(std::move(strategies));
  strategyDropdown->Select(saved && !saved->WasRandomStrategy ? static_cast<int>(saved->AIStrategy) + 1 : 0);

  FillHulls(*playerCruiserDropdown, !saved || saved->WasRandomPlayerCruiser,
            saved ? saved->PlayerCruiser : data::HullKey());
  FillHulls(*aiCruiserDropdown, !saved || saved->WasRandomAICruiser, saved ? saved->AICruiser : data::HullKey());
  ShowHull(*playerCruiser, *playerCruiserDropdown);
  ShowHull(*aiCruiser, *aiCruiserDropdown);
}

void SkirmishScreenController::FillHulls(ui::Dropdown& list, bool wasRandom, const data::HullKey& chosen) {
  std::vector<std::string> names{Services().screensStrings.GetString("UI/SkirmishScreen/RandomDropdownEntry")};
  int selected = 0;
  for (const data::HullKey& hull : Services().data.GetGameModel().UnlockedHulls()) {
    if (!wasRandom && hull == chosen) selected = static_cast<int>(names.size());
    names.push_back(Services().commonStrings.GetString("Cruisers/" + hull.PrefabName() + "Name"));
  }
  list.dressRow = [this](SceneObject& row, int index) {
    if (index > 0)
      row.Child("Picture").Get<ui::ObjectView>().shows =
          &HullOf(Services().data.GetGameModel().UnlockedHulls()[index - 1]).GameObject();
  };
  list.SetOptions(std::move(names));
  list.Select(selected);
}

void SkirmishScreenController::ShowHull(ui::ObjectView& view, const ui::Dropdown& list) const {
  const int index = list.Selected() - 1;
  const std::vector<data::HullKey>& hulls = Services().data.GetGameModel().UnlockedHulls();
  const data::HullKey& hull = hulls[std::max(0, index)];
  view.shows = &HullOf(hull).GameObject();
  view.look = "opponent";
  if (&view == playerCruiser) {
    const battle::Bodykit* const paint =
        battle::FindBodykit(Services().data.GetGameModel().PlayerLoadout->SelectedBodykit);
    view.look = paint && paint->cruiserType == hull.PrefabName() ? paint->look : "player";
  }
  if (index < 0) view.look = "blueprint";  // a random cruiser stays secret
}

data::HullKey SkirmishScreenController::GetSelectedCruiser(const ui::Dropdown& list) const {
  const std::vector<data::HullKey>& hulls = Services().data.GetGameModel().UnlockedHulls();
  const int index = list.Selected() - 1;
  return index < 0 ? Random::Shared().Item(hulls) : hulls[index];
}

// Makes all random choices now, so that a retry of the battle has the same cruisers.
void SkirmishScreenController::SaveSkirmishSettings() {
  constexpr int lastBackground = 31;
  data::GameModel& game = Services().data.GetGameModel();
  data::SkirmishModel skirmish;
  skirmish.BackgroundLevelNum = Random::Shared().Int(1, lastBackground);
  skirmish.WasRandomPlayerCruiser = playerCruiserDropdown->Selected() == 0;
  skirmish.PlayerCruiser = GetSelectedCruiser(*playerCruiserDropdown);
  skirmish.WasRandomAICruiser = aiCruiserDropdown->Selected() == 0;
  skirmish.AICruiser = GetSelectedCruiser(*aiCruiserDropdown);
  skirmish.WasRandomStrategy = strategyDropdown->Selected() == 0;
  skirmish.AIStrategy =
      skirmish.WasRandomStrategy ? Strategies[Random::Shared().Below(3)] : Strategies[strategyDropdown->Selected() - 1];
  skirmish.Difficulty = static_cast<Difficulty>(difficultyDropdown->Selected() + 1);
  game.Skirmish = skirmish;
  Services().data.SaveGame();
}

void SkirmishScreenController::Battle() {
  Leave([this] {
    Services().application.Mode = GameMode::Skirmish;
    SaveSkirmishSettings();
    God().LoadBattleScene();
  });
}

void SkirmishScreenController::Cancel() {
  SaveSkirmishSettings();
  God().GoBack();
}

}  // namespace warfleet::screens
