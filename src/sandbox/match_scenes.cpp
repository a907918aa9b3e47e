/*
 * Plays a match between two devices inside one process. OnStart joins two network links over a
 * local way, begins one match in the view's scene and the other in a scene of its own, and then
 * lets an automatic player act on the host's battle, whichever device is drawn. After that,
 * ShowFrame has to step the second scene and the way in each frame, or the two matches would stop
 * hearing from each other. MatchPlayer keeps its place in the lists of buildings and units between
 * turns, so each turn continues where the last one ended.
 */
#include "sandbox/match_scenes.h"

#include "battle/ai/ai_manager.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/buildables/variants.h"
#include "battle/factories.h"
#include "battle/hulls/bodykits.h"
#include "battle/scene/battle_scene_helpers.h"
#include "battle/scene/battle_view.h"
#include "battle/scene/destruction_statistics.h"
#include "battle/scene/game_end.h"
#include "core/fetchers.h"
#include "core/i_scene_navigator.h"
#include "core/string_tables.h"
#include "core/time.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/base/random.h"
#include "engine/objects/fields.h"
#include "engine/sound/audio.h"
#include "sandbox/local_link.h"

namespace warfleet::sandbox {

using namespace battle;
using network::Match;

static const RegisterComponents<BothPlayers, MatchOnThisDevice> registered;

BattleRules RulesOfMatch(const data::HullKey& left, const data::HullKey& right) {
  BattleRules rules{.combat = CombatRules::ForMatch()};
  for (SideSetup& side : rules.sides) {
    side.isPerson = true;
    side.buildings = data::StaticPrefabKeys::Buildings::AllKeys();
    side.units = data::StaticPrefabKeys::Units::AllKeys();
    // MatchPlayer takes its orders from this list, so a unit left in it would sooner or later be
    // built.
    std::erase(side.units, data::StaticPrefabKeys::Units::TestAircraft);
  }
  rules.sides[0].hull = left;
  rules.sides[1].hull = right;
  return rules;
}

// Chooses the last of the bodykits for the side's hull.
static void ChooseBodykit(SideSetup& side) {
  const int numOfBodykits = static_cast<int>(data::StaticPrefabKeys::BodyKits::AllKeys().size());
  for (int index = 0; index < numOfBodykits; ++index) {
    const bool isForThisHull = FindBodykit(index)->cruiserType == side.hull.PrefabName();
    // The loop goes on after a match, so a later bodykit replaces an earlier one. If none is for
    // this hull, the side keeps the bodykit it had.
    if (isForThisHull) side.bodykit = index;
  }
}

// Reads the side's hull, buildings and units, so these must be set before the call. Names without
// variants get no entry in the map.
void DressUp(SideSetup& side) {
  const auto choose = [&side](const std::string& name) {
    const std::vector<int> variants = FindVariantsOf(name);
    if (!variants.empty()) side.variants[name] = variants.front();
  };
  for (const data::BuildingKey& key : side.buildings) choose(key.PrefabName());
  for (const data::UnitKey& key : side.units) choose(key.PrefabName());
  ChooseBodykit(side);
}

// Takes one turn. Buildings are visited in the order of the list, and the first unfinished one
// ends the turn. A finished factory before it still gets its order, but one after it has to wait.
// A new building is ordered only when nothing is unfinished, which includes a cruiser without
// buildings.
void MatchPlayer::Play() {
  Cruiser& cruiser = _battle.Of(_side);
  if (!cruiser.IsAlive()) return;
  const std::vector<IBuilding*> buildings = cruiser.BuildingMonitor().AliveBuildings();  // orders may change the list
  for (IBuilding* building : buildings) {
    const bool isFinished = building->GetBuildableState() == BuildableState::Completed;
    if (!isFinished) return CallBuilders(*building);  // the buildings after it wait until it is finished
    auto* const factory = dynamic_cast<IFactory*>(building);
    if (factory && !factory->UnitUnderConstruction()) StartNextUnit(*factory);
  }
  ConstructNextBuilding(cruiser);
}

// The order is a toggle and this is called again at each turn while the building is unfinished.
// Asking for zero drones first keeps a later turn from undoing the order.
void MatchPlayer::CallBuilders(IBuilding& building) {
  const IDroneConsumer* const consumer = building.DroneConsumer();
  if (consumer && consumer->NumOfDrones() == 0) _battle.CommandsOf(_side).ToggleDroneFocus(building);
}

// Naval units have their own counter, and the other categories share the first one. The loop skips
// units of other categories, so the side's list must hold at least one unit that this factory can
// make, or the loop wouldn't end.
void MatchPlayer::StartNextUnit(IFactory& factory) {
  const std::vector<data::UnitKey>& units = _battle.Context().rules.Of(_side).units;
  const UnitCategory category = factory.GetUnitCategory();
  size_t& next = _nextUnits[category == UnitCategory::Naval];
  while (units[next % units.size()].GetUnitCategory() != category) ++next;
  const auto& unit = _battle.Factories().PrefabFactory().GetUnitWrapperPrefab(units[next % units.size()]);
  // The counter moves on only if the order was accepted. A refused unit is tried again at the next
  // turn.
  const bool isStarted = _battle.CommandsOf(_side).StartUnit(factory, unit);
  if (isStarted) ++next;
}

// Has three outcomes: skip a building that has no slot on this hull, construct it on the first
// free slot, or demolish something to make room. Only the first two advance the counter, so after
// a demolition the same building is up again.
void MatchPlayer::ConstructNextBuilding(const Cruiser& cruiser) {
  IPlayerCommands& commands = _battle.CommandsOf(_side);
  const std::vector<data::BuildingKey>& buildings = _battle.Context().rules.Of(_side).buildings;
  const auto& building =
      _battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(buildings[_next % buildings.size()]);
  const std::vector<ISlot*>& slots = cruiser.SlotAccessor().GetSlots(building.Buildable().GetSlotSpecification());
  const auto freeSlot = std::ranges::find_if(slots, &ISlot::IsFree);
  if (slots.empty()) {  // the hull can't carry this building
    ++_next;
  } else if (freeSlot != slots.end()) {
    commands.Construct(**freeSlot, building);
    ++_next;
  } else {  // makes room now, and constructs the building next time
    // No slot is free here, so the chosen one holds a building. The counter picks the slot: with 4
    // slots and a counter of 17, it is slot 1. As the counter grows, the choice moves on to other
    // slots.
    const ISlot& slotToClear = *slots[_next % slots.size()];
    commands.Demolish(*slotToClear.Building().Value());
  }
}

MatchOnThisDevice::MatchOnThisDevice() = default;
MatchOnThisDevice::~MatchOnThisDevice() = default;

// OnStart reads these values once, so changing them later doesn't affect a match that is running.
void MatchOnThisDevice::AddFields(Fields& fields) {
  fields.Add("isGuest", isGuest);
  fields.Add("isAgainstComputer", isAgainstComputer);
  fields.Add("leftHull", leftHull);
  fields.Add("rightHull", rightHull);
  fields.Add("level", level).Within(1, 31);
  fields.Add("buildSpeed", buildSpeed).Within(0.1, 100);
  fields.Add("view", _view).Child(".");
}

// Returns the coast, the sky and the captain of a level.
static BattlePlace PlaceOfLevel(int level, data::ApplicationModel& application, Scene& scene) {
  // The helper is created from the application model, so the level must be selected there first.
  // The selection stays in the model afterwards.
  application.SetSelectedLevel(level);
  const ILocTable& storyStrings = LocTableFactory::Instance().LoadTable(LocTableFactory::TableName::STORY);
  return CreateHelper(application, scene.Make<PrefabFetcher>(), storyStrings)->GetPlace();
}

// The view is prepared before the match begins, and shows the battle only afterwards, because the
// battle is taken from the match. The returned match belongs to the view's scene.
Match& ShowMatch(BattleView& view, std::unique_ptr<Link> link, Match::Role role, const BattleRules& rules, int level) {
  Scene& scene = view.GetScene();
  data::ApplicationModel& application = data::ApplicationModelProvider::ApplicationModel();
  data::DataProvider& data = application.GetDataProvider();
  const BattlePlace place = PlaceOfLevel(level, application, scene);

  BattleSetup setup{.rules = rules,
                    .localSide = role == Match::Role::Guest ? Faction::Reds : Faction::Blues,
                    .score = &DestructionStatistics::Last()};
  view.Prepare(setup, data.GetSettingsManager());
  Match& match = scene.AddObject("Match").Add<Match>();
  match.Begin(std::move(link), role, setup);

  auto& completion = scene.Make<BattleCompletionHandler>(application, ISceneNavigator::Current(),
                                                         scene.Make<TimeWF>(scene.GetClock()));
  // The view gets a dummy as its artificial intelligence. A real computer opponent is attached
  // separately, to the host's battle, which may be on the other device.
  view.Show(match.GetBattle(), {.place = place,
                                .data = data,
                                .completion = completion,
                                .ai = scene.Make<DummyArtificialIntelligence>(),
                                .statistics = DestructionStatistics::Last()});
  return match;
}

// Lets the computer play the opponent's side on the host's device, so that a match can be played alone.
static void LetComputerPlay(Battle& battle, Faction side) {
  constexpr int firstLevel = 20, lastLevel = 31;  // the computer opponents of earlier levels are too weak
  const data::DataProvider& data = data::ApplicationModelProvider::ApplicationModel().GetDataProvider();
  const data::StaticData& content = data.GetStaticData();
  IFactoryProvider& factories = battle.Factories();
  const int level = Random::Shared().Int(firstLevel, lastLevel);
  const data::DefaultStrategyFactory strategies(content.PvPStrategies(), content.SideQuestStrategies(), level,
                                                /*isSideQuest=*/false);
  // The computer's own cruiser comes first, and the cruiser it fights comes second.
  const auto& levelInfo = battle.Context().scene.Make<LevelInfo>(battle.Of(side), battle.Of(Opposite(side)),
                                                                 data.GetGameModel(), factories.PrefabFactory());
  AIManager(factories, content, strategies).CreateAI(levelInfo, Difficulty::Harder);
}

// Keeps the sounds of the other device from being heard on this one.
struct Silence {
  // The end of the scope sets the flag to false, not to its former value, so two of these must not
  // overlap.
  Silence() { Audio::Device().dropsNewSounds = true; }
  ~Silence() { Audio::Device().dropsNewSounds = false; }
};

void MatchOnThisDevice::OnStart() {
  BattleRules rules = RulesOfMatch(data::HullKey(leftHull), data::HullKey(rightHull));
  rules.isRich = true;
  for (SideSetup& side : rules.sides) side.buildSpeedMultiplier = buildSpeed;

  Match& host = BeginOnBothDevices(rules);
  // The host plays Blues and the guest plays Reds, so the opponent of a local guest is Blues.
  const Faction opponent = isGuest ? Faction::Blues : Faction::Reds;
  if (isAgainstComputer) {
    LetComputerPlay(host.GetBattle(), opponent);
  } else {
    // Added to the host's match object, so the players' turns advance with the host's scene, even
    // when that is the scene that isn't drawn.
    host.GameObject().Add<BothPlayers>().Begin(host.GetBattle());
  }
}

// Returns the host's match.
Match& MatchOnThisDevice::BeginOnBothDevices(const BattleRules& rules) {
  // Kept as a member because ShowFrame has to advance it for as long as the match runs.
  _way = std::make_shared<LocalWay>();
  auto [hostLink, guestLink] = LocalWay::Connect(_way);
  if (isGuest) {  // the player of this device is the guest, otherwise the host
    Match& host = BeginOnOtherDevice(std::move(hostLink), Match::Role::Host, rules);
    ShowMatch(*_view, std::move(guestLink), Match::Role::Guest, rules, level);
    return host;
  }
  BeginOnOtherDevice(std::move(guestLink), Match::Role::Guest, rules);
  return ShowMatch(*_view, std::move(hostLink), Match::Role::Host, rules, level);
}

Match& MatchOnThisDevice::BeginOnOtherDevice(std::unique_ptr<Link> link, Match::Role role, const BattleRules& rules) {
  // Lasts until the function returns, so it also covers sounds that start while the match begins.
  const Silence silence;
  _otherDevice = std::make_unique<Scene>("Other device");
  Match& match = _otherDevice->AddObject("Match").Add<Match>();
  match.Begin(std::move(link), role, {.rules = rules});
  return match;
}

// Both the other device and the way advance by unscaled time, so the time scale of this scene
// doesn't slow or speed them up. The inner block ends the silence before this device's own sounds
// are affected.
void MatchOnThisDevice::ShowFrame(float) {
  const float seconds = GetScene().GetClock().UnscaledDeltaTime();
  {
    const Silence silence;
    _otherDevice->Frame(seconds);
  }
  _way->Advance(seconds);
}

// Reds starts 17 places further on, so that the sides go through the lists out of step. With 10
// buildings, for example, Blues begins at index 0 and Reds at index 7.
void BothPlayers::Begin(Battle& battle) {
  _players.emplace_back(battle, Faction::Blues);
  _players.emplace_back(battle, Faction::Reds, 17);
}

void BothPlayers::SimulateFrame(float deltaTime) {
  constexpr float interval = 0.5f;
  _timeUntilNext -= deltaTime;
  if (_timeUntilNext > 0) return;
  // Adding the interval keeps the overshoot: with 0.1 s left and a frame of 0.15 s, the next turn
  // is due in 0.45 s. The first call plays at once. After a very long frame, the missed turns
  // follow one per call.
  _timeUntilNext += interval;
  for (MatchPlayer& player : _players) player.Play();
}

}  // namespace warfleet::sandbox
