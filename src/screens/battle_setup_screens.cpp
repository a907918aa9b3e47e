/*
 * Turns the player's choices on two set-up screens into saved state and leads on to the battle.
 * The difficulty screen writes one setting and enters the campaign. The skirmish screen fills its
 * lists from the last saved skirmish, previews both cruisers when a list changes, and writes a new
 * SkirmishModel on Battle as well as on Cancel. Positions in the lists carry the meaning: where
 * "Random" comes first, options are shifted by one against the data behind them, and filling,
 * HullAt and SaveSkirmishSettings must agree on this.
 */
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

// Stores the difficulty in the settings, where FillDifficulties finds it as the default as long as
// no skirmish has been saved.
void ChooseDifficultyScreenController::ChooseDifficulty(Difficulty difficulty) {
  ISettingsManager& settings = Services().data.GetSettingsManager();
  settings.SetAIDifficulty(difficulty);
  settings.Save();
  Services().application.Mode = GameMode::Campaign;
  God().GoToTrashScreen(1);
}

void SkirmishScreenController::AddFields(Fields& fields) {
  fields.Add("difficultyDropdown", difficultyDropdown).Child("Choices/Difficulty/Choice");
  fields.Add("strategyDropdown", strategyDropdown).Child("Choices/Strategy/Choice");
  fields.Add("playerCruiserDropdown", playerCruiserDropdown).Child("Choices/PlayerCruiser/Choice");
  fields.Add("aiCruiserDropdown", aiCruiserDropdown).Child("Choices/AICruiser/Choice");
  fields.Add("playerCruiser", playerCruiser).Child("PlayerView");
  fields.Add("aiCruiser", aiCruiser).Child("AIView");
  fields.Operation("Battle", [this] { Battle(); });
  fields.Operation("Cancel", [this] { Cancel(); });
}

// Returns the cruiser of the template itself. The previews show this object without cloning it.
static const battle::Cruiser& HullOf(const data::HullKey& key) {
  return Templates::Load("BattleScene/Hulls/" + key.PrefabName()).Get<battle::Cruiser>();
}

// The options in the lists of difficulties and strategies, in this order.
constexpr Difficulty Difficulties[] = {Difficulty::Normal, Difficulty::Hard, Difficulty::Harder};
// Entry i is option i + 1 in its list, because "Random" comes first. The list and the random
// choice both go by this array, so a new entry here reaches both.
constexpr data::StrategyType Strategies[] = {data::StrategyType::Balanced, data::StrategyType::Rush,
                                             data::StrategyType::Boom};

void SkirmishScreenController::OnInitialise() {
  Listen(playerCruiserDropdown->Changed(), [this] { ShowPlayerCruiser(); });
  Listen(aiCruiserDropdown->Changed(), [this] { ShowAICruiser(); });
}

// Restores the last choices, and adds hulls won since then. All lists except the difficulties begin with "Random".
void SkirmishScreenController::OnPresenting() {
  FillDifficulties();
  FillStrategies();

  const auto& saved = Services().data.GetGameModel().Skirmish;
  // A random choice is saved together with the hull that it produced. The flag makes the list
  // return to "Random" instead of revealing that hull.
  const bool wasOwnHullChosen = saved && !saved->WasRandomPlayerCruiser;
  const bool wasEnemyHullChosen = saved && !saved->WasRandomAICruiser;
  FillHulls(*playerCruiserDropdown, wasOwnHullChosen ? &saved->PlayerCruiser : nullptr);
  FillHulls(*aiCruiserDropdown, wasEnemyHullChosen ? &saved->AICruiser : nullptr);
  // Draws both previews directly, so they don't depend on whether selecting an option above
  // reports a change.
  ShowPlayerCruiser();
  ShowAICruiser();
}

void SkirmishScreenController::FillDifficulties() {
  const auto& saved = Services().data.GetGameModel().Skirmish;
  const Difficulty chosen = saved ? saved->Difficulty : Services().data.GetSettingsManager().AIDifficulty();
  std::vector<std::string> names;
  // If the stored difficulty isn't among the options, the first one stays selected.
  int selected = 0;
  for (const Difficulty difficulty : Difficulties) {
    // The size before adding a name is the position that the name will get: for Hard, one name is
    // in the list, so 1 is selected.
    if (difficulty == chosen) selected = static_cast<int>(names.size());
    names.push_back(Services().commonStrings.GetString("Enums/Difficulty/" + NameOf(difficulty)));
  }
  difficultyDropdown->SetOptions(std::move(names));
  difficultyDropdown->Select(selected);
}

void SkirmishScreenController::FillStrategies() {
  const auto& saved = Services().data.GetGameModel().Skirmish;
  const bool wasChosen = saved && !saved->WasRandomStrategy;
  // "Random" takes position 0. A saved Rush is therefore selected as 2, and SaveSkirmishSettings
  // turns this back into index 1.
  std::vector<std::string> names{Services().screensStrings.GetString("UI/SkirmishScreen/RandomDropdownEntry")};
  int selected = 0;
  for (const data::StrategyType strategy : Strategies) {
    if (wasChosen && strategy == saved->AIStrategy) selected = static_cast<int>(names.size());
    names.push_back(Services().commonStrings.GetString("Enums/StrategyType/" + NameOf(strategy)));
  }
  strategyDropdown->SetOptions(std::move(names));
  strategyDropdown->Select(selected);
}

// Returns the hull of an option in the lists of cruisers, or null for "Random".
const data::HullKey* SkirmishScreenController::HullAt(int option) const {
  // Option 3 is the hull at index 2. The pointer leads into the list of unlocked hulls, so callers
  // use it right away and don't keep it.
  return option == 0 ? nullptr : &Services().data.GetGameModel().UnlockedHulls()[option - 1];
}

// Shows a hull in one of the places for cruisers or, if it is null, the shape of an unknown cruiser.
static void ShowHull(const SceneObject& place, const data::HullKey* hull, const std::string& look) {
  SceneObject& ship = place.Child("Ship");
  // Exactly one of the two children is visible. For an unknown cruiser, the hidden view keeps
  // whatever it showed before.
  ship.SetActive(hull != nullptr);
  place.Child("Unknown").SetActive(hull == nullptr);
  if (!hull) return;

  auto& view = ship.Get<ui::ObjectView>();
  view.shows = &HullOf(*hull).GameObject();
  view.look = look;
}

void SkirmishScreenController::FillHulls(ui::Dropdown& list, const data::HullKey* chosen) {
  std::vector<std::string> names{Services().screensStrings.GetString("UI/SkirmishScreen/RandomDropdownEntry")};
  // Stays at "Random" if no hull was chosen, or if the chosen one isn't among the unlocked hulls.
  int selected = 0;
  for (const data::HullKey& hull : Services().data.GetGameModel().UnlockedHulls()) {
    if (chosen && hull == *chosen) selected = static_cast<int>(names.size());
    names.push_back(Services().commonStrings.GetString("Cruisers/" + hull.PrefabName() + "Name"));
  }

  // The index counts the "Random" row, too, for which HullAt returns null and the row shows the
  // unknown shape. Rows have the "player" look in both lists; the large previews use the player's
  // paint or the "opponent" look.
  list.dressRow = [this](SceneObject& row, int index) { ShowHull(row.Child("Picture"), HullAt(index), "player"); };
  list.SetOptions(std::move(names));
  list.Select(selected);
}

// Returns the look of the player's own hull, which wears the selected paint if that fits.
static std::string OwnLook(const data::HullKey& hull, const data::Loadout& loadout) {
  const battle::Bodykit* const paint = battle::FindBodykit(loadout.SelectedBodykit);
  // A paint is made for one type of cruiser. Without a paint, or with one for another type, the
  // hull gets the plain "player" look.
  const bool fits = paint && paint->cruiserType == hull.PrefabName();
  return fits ? paint->look : "player";
}

void SkirmishScreenController::ShowPlayerCruiser() {
  const data::HullKey* const hull = HullAt(playerCruiserDropdown->Selected());
  // For "Random" the hull is null, and ShowHull returns before it uses the look.
  ShowHull(*playerCruiser, hull, hull ? OwnLook(*hull, *Services().data.GetGameModel().PlayerLoadout) : "");
}

void SkirmishScreenController::ShowAICruiser() {
  ShowHull(*aiCruiser, HullAt(aiCruiserDropdown->Selected()), "opponent");
}

// Draws again on each call while "Random" is selected, so call it once per list and keep the
// result. The draws for the two sides are independent and may give the same hull.
data::HullKey SkirmishScreenController::GetSelectedCruiser(const ui::Dropdown& list) const {
  const data::HullKey* const chosen = HullAt(list.Selected());
  return chosen ? *chosen : Random::Shared().Item(Services().data.GetGameModel().UnlockedHulls());
}

// Makes all random choices now, so that a retry of the battle has the same cruisers.
void SkirmishScreenController::SaveSkirmishSettings() {
  constexpr int lastBackground = 31;
  constexpr int numOfStrategies = std::size(Strategies);
  data::SkirmishModel skirmish;
  // Drawn anew with each save, also when the player cancels.
  skirmish.BackgroundLevelNum = Random::Shared().Int(1, lastBackground);
  skirmish.WasRandomPlayerCruiser = playerCruiserDropdown->Selected() == 0;
  skirmish.PlayerCruiser = GetSelectedCruiser(*playerCruiserDropdown);
  skirmish.WasRandomAICruiser = aiCruiserDropdown->Selected() == 0;
  skirmish.AICruiser = GetSelectedCruiser(*aiCruiserDropdown);

  skirmish.WasRandomStrategy = strategyDropdown->Selected() == 0;
  // A random choice gives an index of 0, 1 or 2. A chosen option from 1 to 3 is lowered by one, to
  // leave out "Random".
  const int strategy =
      skirmish.WasRandomStrategy ? Random::Shared().Below(numOfStrategies) : strategyDropdown->Selected() - 1;
  skirmish.AIStrategy = Strategies[strategy];
  // Needs no shift, because this list has no "Random" entry.
  skirmish.Difficulty = Difficulties[difficultyDropdown->Selected()];

  Services().data.GetGameModel().Skirmish = skirmish;
  Services().data.SaveGame();
}

void SkirmishScreenController::Battle() {
  Leave([this] {
    Services().application.Mode = GameMode::Skirmish;
    // Must come before loading, so that the battle scene finds the new choices in the game model.
    SaveSkirmishSettings();
    God().LoadBattleScene();
  });
}

void SkirmishScreenController::Cancel() {
  // Cancelling keeps the choices for the next visit. The game mode stays as it was, because only
  // Battle changes it.
  SaveSkirmishSettings();
  God().GoBack();
}

}  // namespace warfleet::screens
