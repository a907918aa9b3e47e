/*
 * Runs a battle in which both sides build by themselves, either from a list of names or through
 * the game's AI. OnStart turns the fields into rules, creates the battle and passes both factions
 * to AddPlayer, which creates an AI or stores the side in _sides. SimulateFrame serves the stored
 * sides at intervals: it compares their lists with what stands on the cruiser, starts at most one
 * building per side, and gives work to factories without a unit. No plan is kept between rounds,
 * so losses are noticed and replaced. The battle must exist before a side is added.
 */
#include "sandbox/scripted_battle.h"

#include "battle/ai/ai_manager.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/factories.h"
#include "core/i_prefab_key.h"
#include "core/i_sound_players.h"
#include "data/content/static_data.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/game_model.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet::sandbox {

using namespace battle;

static const RegisterComponents<ScriptedBattle> registered;

// Defined here, where Battle and GameModel are complete types, as the pointers that own them need
// that to delete them.
ScriptedBattle::ScriptedBattle() = default;
ScriptedBattle::~ScriptedBattle() = default;

void ScriptedBattle::AddFields(Fields& fields) {
  fields.Add("playerHull", playerHull);
  fields.Add("opponentHull", opponentHull);
  fields.Add("playerBuildings", playerBuildings);
  fields.Add("opponentBuildings", opponentBuildings);
  fields.Add("playerShip", playerShip);
  fields.Add("playerAircraft", playerAircraft);
  fields.Add("opponentShip", opponentShip);
  fields.Add("opponentAircraft", opponentAircraft);
  fields.Add("playerAI", playerAI);
  fields.Add("opponentAI", opponentAI);
  fields.Add("difficulty", difficulty);
  fields.Add("buildSpeed", buildSpeed).Within(0.1, 100);
  // Zero means no limit: SimulateFrame compares the time just with values above zero.
  fields.Add("buildsForS", buildsForS).Within(0, 1000);
  fields.Add("seed", seed);
  fields.Add("isRich", isRich);
  fields.Add("isEndless", isEndless);
  fields.Add("reports", reports);
}

// Returns a reference into the given list, so the list has to outlive the result. An unknown name
// throws instead of yielding null, and does so when the name is first needed, not when the battle
// starts.
template <class Keys>
static const IPrefabKey& KeyOf(const Keys& keys, const std::string& name) {
  for (const auto& key : keys) {
    if (key.PrefabName() == name) return key;
  }
  throw std::invalid_argument("There is no building or unit \"" + name + "\"");
}

static const IPrefabKey& BuildingKeyOf(const std::string& name) {
  // Static, so that the list is built once and the returned reference stays valid.
  static const std::vector<data::BuildingKey> keys = data::StaticPrefabKeys::Buildings::AllKeys();
  return KeyOf(keys, name);
}

static const IPrefabKey& UnitKeyOf(const std::string& name) {
  static const std::vector<data::UnitKey> keys = data::StaticPrefabKeys::Units::AllKeys();
  return KeyOf(keys, name);
}

void ScriptedBattle::OnStart() {
  BattleRules rules;
  rules.isRich = isRich;
  rules.Of(Faction::Blues).buildSpeedMultiplier = buildSpeed;
  rules.Of(Faction::Reds).buildSpeedMultiplier = buildSpeed;
  rules.Of(Faction::Blues).hull = data::HullKey(playerHull);
  rules.Of(Faction::Reds).hull = data::HullKey(opponentHull);

  constexpr int numOfSeeds = 1 << 30;
  // A seed other than 0 is used as it is, so that the same battle can be set up again; 0 draws one
  // from 0 to 1073741823.
  const int chosenSeed = seed ? seed : Random::Shared().Below(numOfSeeds);
  const BattleSetup setup{.rules = rules, .seed = static_cast<uint64_t>(chosenSeed)};
  _battle = std::make_unique<Battle>(GetScene(), setup);
  _battle->Factories().Sound().PrioritisedSoundPlayer().SetEnabled(reports);
  for (const Faction faction : {Faction::Blues, Faction::Reds}) {
    Cruiser& cruiser = _battle->Of(faction);
    if (isEndless) cruiser.MakeInvincible();
    // Captures the cruiser itself, not the loop's variable, which is a reference and ends with
    // each pass.
    Listen(cruiser.Destroyed(), [this, &cruiser] { OnCruiserDestroyed(cruiser); });
  }

  AddPlayer({Faction::Blues, playerBuildings, playerShip, playerAircraft}, playerAI);
  AddPlayer({Faction::Reds, opponentBuildings, opponentShip, opponentAircraft}, opponentAI);
}

// A level of 0 or less means that the side follows its lists. With an AI, the lists of buildings
// and the names of units are ignored.
void ScriptedBattle::AddPlayer(const Side& side, int levelOfAI) {
  if (levelOfAI > 0) {
    AddAI(side.faction, levelOfAI);
  } else {
    _sides.push_back(side);
  }
}

void ScriptedBattle::OnCruiserDestroyed(const Cruiser& cruiser) {
  const long seconds = std::lround(GetScene().GetClock().Time());
  log::Message(cruiser.Name() + " sinks after " + std::to_string(seconds) + " s");
  // Goes through a copy, because destroying a building can change the list of those alive during
  // the loop.
  for (IBuilding* building : std::vector(cruiser.BuildingMonitor().AliveBuildings())) building->Destroy();
}

static const data::StaticData& Content() {
  static const data::StaticData content;
  return content;
}

// Builds the progress of a player who has just reached a level. For level 3, the buildings and
// units of levels 1, 2 and 3 are unlocked, but only 1 and 2 count as completed. Level 0 unlocks
// nothing.
std::unique_ptr<data::GameModel> MakeGameModelAtLevel(int level) {
  auto game = std::make_unique<data::GameModel>();
  for (int reached = 1; reached <= level; ++reached) {
    for (const data::BuildingKey& key : Content().GetBuildingsUnlockedInLevel(reached)) game->AddUnlockedBuilding(key);
    for (const data::UnitKey& key : Content().GetUnitsUnlockedInLevel(reached)) game->AddUnlockedUnit(key);
    if (reached < level) game->AddCompletedLevel({reached, Difficulty::Normal});
  }
  return game;
}

void ScriptedBattle::AddAI(Faction faction, int level) {
  // _gameModels owns the model, because the level info made below refers to it after this method
  // has returned.
  const data::GameModel& game = *_gameModels.emplace_back(MakeGameModelAtLevel(level));
  const data::DefaultStrategyFactory strategies(Content().Strategies(), Content().SideQuestStrategies(), level,
                                                /*isSideQuest=*/false);
  Cruiser& cruiser = _battle->Of(faction);
  const auto& levelInfo =
      GetScene().Make<LevelInfo>(cruiser, _battle->Of(Opposite(faction)), game, _battle->Factories().PrefabFactory());
  AIManager(_battle->Factories(), Content(), strategies).CreateAI(levelInfo, difficulty);
  // Highlights are only for players who choose a slot by hand.
  Listen(cruiser.BuildingStarted(), [&cruiser] { cruiser.SlotHighlighter().UnhighlightSlots(); });
}

void ScriptedBattle::SimulateFrame(float deltaTime) {
  constexpr float interval = 0.5f;
  _timeUntilNext -= deltaTime;
  // The timer is set anew rather than added to, so a frame of 2 s leads to one round, not four.
  if (_timeUntilNext > 0 || IsOver()) return;
  // Ends the building of the scripted sides. An AI isn't stopped by this.
  if (buildsForS > 0 && GetScene().GetClock().Time() > buildsForS) return;
  _timeUntilNext = interval;
  for (const Side& side : _sides) {
    BuildNext(side);
    StartFactories(side);
  }
}

// Returns the names of the buildings to construct, most urgent first: first the missing buildings in the order of the
// list, then the whole list in reverse order, to fill the remaining slots.
std::vector<std::string> ScriptedBattle::BuildingsByPriority(const Side& side) {
  std::vector<std::string> standing, wanted;
  for (const IBuilding* building : _battle->Of(side.faction).BuildingMonitor().AliveBuildings()) {
    standing.push_back(building->PrefabName());
  }
  // Counts duplicates properly, since each standing building is struck off once it is matched.
  // With the list A, B, A, C and one A standing, B, A and C are missing; the reversed list C, A,
  // B, A follows them.
  for (const std::string& name : side.buildings) {
    const auto found = std::ranges::find(standing, name);
    if (found == standing.end()) {
      wanted.push_back(name);
    } else {
      standing.erase(found);
    }
  }
  wanted.insert(wanted.end(), side.buildings.rbegin(), side.buildings.rend());
  return wanted;
}

// Sends all drones to a building if none is working there.
static void CallDrones(const Cruiser& cruiser, const IBuilding& building) {
  IDroneConsumer* const consumer = building.DroneConsumer();
  const bool isIdle = consumer && consumer->State() == DroneConsumerState::Idle;
  // This is a toggle, so it is kept for idle buildings: repeated every round, it could take the
  // drones away again.
  if (isIdle) cruiser.DroneManager().ToggleDroneConsumerFocus(*consumer);
}

// Calls drones to the building under construction, or starts the next one for which there are enough drones.
void ScriptedBattle::BuildNext(const Side& side) {
  const Cruiser& cruiser = _battle->Of(side.faction);
  // One unfinished building holds back all new ones, so a side works on one at a time.
  for (const IBuilding* building : cruiser.BuildingMonitor().AliveBuildings()) {
    const bool isUnfinished = building->GetBuildableState() != BuildableState::Completed;
    if (isUnfinished) return CallDrones(cruiser, *building);
  }
  StartNextBuilding(side);
}

void ScriptedBattle::StartNextBuilding(const Side& side) {
  Cruiser& cruiser = _battle->Of(side.faction);
  for (const std::string& name : BuildingsByPriority(side)) {
    const auto& prefab = _battle->Factories().PrefabFactory().GetBuildingWrapperPrefab(BuildingKeyOf(name));
    const SlotSpecification& slot = prefab.Buildable().GetSlotSpecification();
    // Also makes sure that there is a free slot to dereference below.
    if (!cruiser.SlotAccessor().IsSlotAvailable(slot)) continue;
    // Goes on to less urgent buildings instead of waiting, so a cheaper one can be built first. If
    // nothing fits, the next round tries again.
    if (!cruiser.DroneManager().CanSupportDroneConsumer(prefab.Buildable().NumOfDronesRequired())) continue;
    cruiser.ConstructBuilding(prefab, *cruiser.SlotAccessor().GetFreeSlot(slot));
    cruiser.SlotHighlighter().UnhighlightSlots();  // highlights are for players who choose a slot by hand
    return;
  }
}

void ScriptedBattle::StartFactories(const Side& side) {
  for (IBuilding* building : _battle->Of(side.faction).BuildingMonitor().AliveBuildings()) {
    IFactory* const factory = dynamic_cast<IFactory*>(building);
    // Skips buildings that aren't factories, where the cast gives null, and factories that are
    // unfinished or already have a unit to build.
    if (!factory || factory->GetBuildableState() != BuildableState::Completed || factory->UnitWrapper()) continue;
    // Every category but the naval one gets the aircraft. An empty name leaves the factory without
    // work, and also keeps UnitKeyOf from throwing.
    const std::string& unit = factory->GetUnitCategory() == UnitCategory::Naval ? side.ship : side.aircraft;
    if (!unit.empty())
      factory->StartBuildingUnit(_battle->Factories().PrefabFactory().GetUnitWrapperPrefab(UnitKeyOf(unit)));
  }
}

}  // namespace warfleet::sandbox
