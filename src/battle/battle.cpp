/*
 * Builds a playable battle inside a scene, in steps that depend on each other. The services come
 * first, because creating the cruisers needs the factory provider. Both cruisers are then created
 * before either is initialised, since each is initialised with the other as its enemy. The rules
 * are copied into the context, and later steps read and change that copy, not the setup. Optional
 * parts of the setup that are null or empty are replaced by dummies or defaults, so the later
 * steps need no separate path for a battle without a user interface.
 */
#include "battle/battle.h"

#include "battle/assembly.h"
#include "battle/buildables/build_speed.h"
#include "battle/combat/i_targeting.h"
#include "battle/hulls/cruiser_deaths.h"
#include "battle/hulls/slots.h"
#include "battle/i_ui_manager.h"
#include "battle/player_commands.h"
#include "battle/prefab_factory.h"
#include "core/string_tables.h"
#include "data/content/static_prefab_keys.h"
#include "engine/base/memory.h"
#include "engine/base/random.h"
#include "engine/files/audio_clip.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

namespace {

// Takes the place of a score that the setup leaves out, because the context holds a reference and
// can't be null.
class NoScore final : public IBattleScore {
 public:
  void AddDeadBuildable(Faction, TargetType, int) override {}
  void AddPlayedTime(TargetType, float) override {}
};

// How one side's player gives orders.
struct Orders {
  // The helper goes into the side's commands and the tracker into its cruiser, so both must come
  // from the same call.
  UserChosenTarget target;
  IPlayerCommands& commands;
};

}  // namespace

constexpr Faction BothSides[] = {Faction::Blues, Faction::Reds};

static PrefabFactory& MakePrefabFactory(Scene& scene, bool preloadsAssets) {
  const ILocTable& commonStrings = LocTableFactory::Instance().LoadTable(LocTableFactory::TableName::COMMON);
  auto& prefabFactory = scene.Make<PrefabFactory>(scene, scene.Make<PrefabFetcher>(), commonStrings);
  if (preloadsAssets) {
    prefabFactory.PrefabCache().Fill(data::StaticPrefabKeys::AllBattleKeys());
    clips::FindAll();
  }
  return prefabFactory;
}

// Returns the objects that carry out a side's orders. Choosing a target is only shown and heard if the side is the
// local player's.
static Orders MakeOrders(Battle& battle, const BattleSetup& setup, Faction side) {
  Scene& scene = battle.Context().scene;
  ISoundFactoryProvider& sound = battle.Factories().Sound();
  Cruiser& cruiser = battle.Of(side);
  const bool isMine = side == setup.localSide;

  const UserChosenTarget target =
      isMine ? MakeUserChosenTarget(scene, sound.PrioritisedSoundPlayer(), setup.targetIndicator)
             : MakeUserChosenTarget(scene, sound.DummySoundPlayer());
  // A guest's own commands go to the host.
  if (isMine && setup.makeCommands) return {target, setup.makeCommands(cruiser, target.helper)};
  // The other side gets local commands even if makeCommands is set, because that replaces only the
  // local player's.
  return {target, scene.Make<PlayerCommands>(cruiser, target.helper)};
}

// The random generator is created in the initialiser list because MakeServices dereferences it for
// the context.
Battle::Battle(Scene& scene, const BattleSetup& setup) : _random(std::make_unique<Random>(setup.seed)) {
  FillMemoryReserve();  // so that no frame of the battle has to wait for memory
  IUIManager& uiManager = setup.uiManager ? *setup.uiManager : scene.Make<DummyUIManager>();
  const ISlotFilter& slotFilter = setup.highlightableFilter ? *setup.highlightableFilter : scene.Make<FreeSlotFilter>();
  MakeServices(scene, setup, uiManager);  // sets _context and _factoryProvider

  CruiserFactory cruiserFactory(*_factoryProvider, uiManager, slotFilter);
  for (const Faction side : BothSides) {
    _cruisers[static_cast<int>(side)] = &cruiserFactory.CreateCruiser(_context->rules.Of(side).hull, side);
  }
  // Needs both cruisers to tell which hull is a boss, and runs before the initialisation so that
  // everything set up there finds the shortened lists.
  BanNukesAgainstBosses();
  InitialiseCruisers(cruiserFactory, setup);
  scene.Make<CruiserDeathManager>(Of(Faction::Blues), Of(Faction::Reds), _context->rules);
}

void Battle::MakeServices(Scene& scene, const BattleSetup& setup, IUIManager& uiManager) {
  IBattleScore& score = setup.score ? *setup.score : scene.Make<NoScore>();
  _context.reset(new BattleContext{scene, setup.rules, LocalSide(setup.localSide), *_random, score});
  PrefabFactory& prefabFactory = MakePrefabFactory(scene, setup.preloadsAssets);
  // MakeOrders and MakeCamera reach the services through Factories(), so this must be set before
  // the cruisers are initialised.
  _factoryProvider = &scene.Make<FactoryProvider>(*_context, prefabFactory, setup.settingsManager);
  _factoryProvider->Initialise(uiManager);
}

// Nukes must not decide the fight against a boss.
void Battle::BanNukesAgainstBosses() {
  // The ban hits the boss's opponent: if only Reds has a boss hull, Blues loses the launcher and
  // Reds keeps its list. A list without a launcher stays as it is.
  for (const Faction side : BothSides) {
    const bool isEnemyBoss = !Of(Opposite(side)).IsCruiser();
    if (isEnemyBoss) std::erase(_context->rules.Of(side).buildings, data::StaticPrefabKeys::Buildings::NukeLauncher);
  }
}

static ICameraFocuser& MakeCamera(Battle& battle, const BattleSetup& setup) {
  if (!setup.makeCamera) return battle.Context().scene.Make<DummyCameraFocuser>();
  return setup.makeCamera(battle.Mine(), battle.Theirs(), battle.Factories());
}

// Both cruisers must exist, because the camera and each side's orders refer to them.
void Battle::InitialiseCruisers(CruiserFactory& cruiserFactory, const BattleSetup& setup) {
  ICameraFocuser& camera = MakeCamera(*this, setup);
  // Both sides' orders are made before the first cruiser is initialised, because Blues also needs
  // the double click handler, which uses Reds' commands if Reds is local.
  const std::map<Faction, Orders> orders{{Faction::Blues, MakeOrders(*this, setup, Faction::Blues)},
                                         {Faction::Reds, MakeOrders(*this, setup, Faction::Reds)}};
  const Orders& myOrders = orders.at(setup.localSide);
  // This is the address of the helper itself, not of the map entry, so it stays valid when the
  // local map is gone.
  _userChosenTargetHelper = &myOrders.target.helper;
  // Both cruisers get the same handler, because only the local player clicks.
  IDoubleClickHandler& doubleClickHandler = _context->scene.Make<DoubleClickHandler>(myOrders.commands);

  for (const Faction side : BothSides) {
    const Orders& sideOrders = orders.at(side);
    // MakeBuildSpeed also fills _buildSpeeds, so BuildSpeedOf works only after this has run for
    // the side.
    const CruiserParts parts{.BuildProgressCalculator = MakeBuildSpeed(side),
                             .UserChosenTargetTracker = sideOrders.target.tracker,
                             .Commands = sideOrders.commands,
                             .DoubleClickHandler = doubleClickHandler,
                             .Helper = cruiserFactory.MakeHelper(side, camera)};
    // When Blues is initialised, Reds exists but isn't initialised yet.
    cruiserFactory.InitialiseCruiser(Of(side), Of(Opposite(side)), side, parts);
  }
}

static LinearCalculator& MakeSpeed(Scene& scene, float multiplier) { return scene.Make<LinearCalculator>(multiplier); }

// The asymptotic calculator sits where other modes have their usual speed. No speed is selected
// here.
static CompositeCalculator& MakeTutorialSpeeds(Scene& scene) {
  constexpr float normal = 3, veryFast = 50;
  const auto& neverFinishes = scene.Make<AsymptoticCalculator>();
  return scene.Make<CompositeCalculator>(neverFinishes, MakeSpeed(scene, normal), MakeSpeed(scene, veryFast));
}

// The cheat speeds don't scale with the usual one: at a usual multiplier of 2 they are 25 and 250
// times as high.
static CompositeCalculator& MakeUsualSpeeds(Scene& scene, float usual) {
  constexpr float fast = 50, veryFast = 500;  // for cheats
  auto& speeds =
      scene.Make<CompositeCalculator>(MakeSpeed(scene, usual), MakeSpeed(scene, fast), MakeSpeed(scene, veryFast));
  speeds.SetBuildSpeed(UsualSpeedOutsideTutorial);  // selects the first of the three speeds
  return speeds;
}

// Both the tutorial and cheats can switch between three speeds. The tutorial ignores turbo mode.
const IBuildProgressCalculator& Battle::MakeBuildSpeed(Faction side) {
  const BattleRules& rules = _context->rules;
  const float usual = rules.isTurbo ? BuildSpeedCalculator::TurboBuildSpeed : rules.Of(side).buildSpeedMultiplier;
  const bool isTutorial = rules.mode == GameMode::Tutorial;
  CompositeCalculator& speeds =
      isTutorial ? MakeTutorialSpeeds(_context->scene) : MakeUsualSpeeds(_context->scene, usual);
  // The cruiser reads the same object that BuildSpeedOf returns, so switching the speed there
  // affects the running battle.
  _buildSpeeds[static_cast<int>(side)] = &speeds;
  return speeds;
}

// Defined here because unique_ptr needs the complete Random type to delete it.
Battle::~Battle() = default;

}  // namespace warfleet::battle
