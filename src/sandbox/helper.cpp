/*
 * Gives a test scene what buildings, units, barrels and cruisers need to run without a whole
 * battle. The constructor creates the shared factories, then one stub cruiser for each side, and
 * connects the two as enemies. The resulting arguments are kept per faction, and the later calls
 * pass them to the objects that a scene wants to prepare. Most helper objects are made in the
 * scene, so that references to them outlast the call that creates them. Parts that a test doesn't
 * care about are filled by the small classes below, which do nothing.
 */
#include "sandbox/helper.h"

#include "battle/assembly.h"
#include "battle/buildables/build_speed.h"
#include "battle/buildables/building.h"
#include "battle/combat/finders.h"
#include "battle/combat/trackers.h"
#include "battle/combat/user_target.h"
#include "battle/factory_provider.h"
#include "battle/hulls/cruiser.h"
#include "battle/hulls/drones.h"
#include "battle/hulls/fog.h"
#include "battle/hulls/slots.h"
#include "battle/hulls/visible_drones.h"
#include "battle/i_ui_manager.h"
#include "battle/player_commands.h"
#include "battle/prefab_factory.h"
#include "battle/updaters.h"
#include "core/string_tables.h"
#include "engine/drawing/sprites.h"
#include "engine/files/audio_clip.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"
#include "sandbox/find_all.h"
#include "sandbox/test_targets.h"

namespace warfleet::sandbox {

using namespace battle;

namespace {

// Lets a TargetTracker be built where nothing is searched for. StubCruiser uses it until StopShips
// provides a real tracker.
class NoTargetFinder final : public TargetFinder {
 public:
  void DisposeManagedState() override {}
};

// Discards all results, since a test scene has no score to show at its end.
class NoScore final : public IBattleScore {
 public:
  void AddDeadBuildable(Faction, TargetType, int) override {}
  void AddPlayedTime(TargetType, float) override {}
};

class NoDoubleClickHandler final : public IDoubleClickHandler {
 public:
  void OnDoubleClick(ITarget&) override {}
};

class NoCruiserHelper final : public ICruiserHelper {
 public:
  void FocusCameraOnCruiser() override {}
  void OnBuildingConstructionStarted(IBuilding&, ISlotAccessor&, ISlotHighlighter&) override {}
};

// Repairs nothing and uses no drones. It must still return a consumer by reference, so it hands
// out the same one for every repairable object. It doesn't own that consumer, which has to outlive
// it.
class NoRepairManager final : public IRepairManager {
 public:
  explicit NoRepairManager(IDroneConsumer& consumer) : _consumer(consumer) {}
  void Repair(float) override {}
  IDroneConsumer& GetDroneConsumer(const IRepairable&) const override { return _consumer; }
  int NumOfDrones() const override { return 0; }
  void RemoveCruiser() override {}
  void DisposeManagedState() override {}

 private:
  IDroneConsumer& _consumer;
};

}  // namespace

// Lets a scene file place a StubCruiser itself, which FindOrCreateCruiser then picks up.
static const RegisterComponents<StubCruiser> registered;

// Prepares everything that doesn't depend on the enemy. The order follows the dependencies: the
// unit monitor is built on the building monitor, and both the population limit and the unit
// targets are built on the unit monitor. The part that needs the other side follows in StopShips.
void StubCruiser::Initialise(const Services& services, battle::Faction faction, const ILocTable& commonStrings) {
  // Kept because StopShips needs the factory provider later.
  _services.emplace(services);
  StaticInitialise(commonStrings);
  SetFaction(faction);
  // Stays null for a stub without a collider. Size handles that case.
  _body = GameObject().Find<Collider>();
  Scene& scene = GetScene();
  _droneManager = &scene.Make<battle::DroneManager>();
  _droneFocuser = &scene.Make<SilentDroneFocuser>(*_droneManager);
  _buildingMonitor = &scene.Make<CruiserBuildingMonitor>(*this);
  _unitMonitor = &scene.Make<CruiserUnitMonitor>(*_buildingMonitor);
  _populationLimitMonitor = &scene.Make<battle::PopulationLimitMonitor>(*_unitMonitor);
  _unitTargets = &scene.Make<battle::UnitTargets>(*_unitMonitor);
  _blockedShipsTracker = &scene.Make<TargetTracker>(scene.Make<NoTargetFinder>());
}

// Replaces the empty tracker with one that follows enemy ships near this cruiser. This is a step
// of its own because the factories need both cruisers, which must already be initialised. A stub
// without a blocker keeps the empty tracker.
void StubCruiser::StopShips(ICruiserSpecificFactories& factories) {
  if (auto* const blocker = GameObject().FindBelow<EnemyShipBlockerInitialiser>()) {
    _blockedShipsTracker = &blocker->Initialise(_services->factoryProvider, factories, Opposite(GetFaction()));
  }
}

// Stubs made by CreateCruiser get no collider, so they report a fixed size of 5 by 2.
Vector2 StubCruiser::Size() const { return _body ? _body->WorldBounds().Size() : Vector2{5, 2}; }

Helper::Helper(Scene& scene, const Settings& settings)
    : _scene(scene),
      _settings(settings),
      _commonStrings(LocTableFactory::Instance().LoadTable(LocTableFactory::TableName::COMMON)),
      _uiManager(scene.Make<DummyUIManager>()) {
  _context =
      std::make_unique<BattleContext>(scene, BattleRules{}, LocalSide(Faction::Blues), _random, scene.Make<NoScore>());
  auto& prefabFactory = scene.Make<battle::PrefabFactory>(scene, scene.Make<PrefabFetcher>(), _commonStrings);
  auto& factoryProvider = scene.Make<battle::FactoryProvider>(*_context, prefabFactory);
  factoryProvider.Initialise(_uiManager);
  // Set before the cruisers are created, because SetupCruiser dereferences it.
  _factoryProvider = &factoryProvider;
  _buildProgressCalculator = &scene.Make<LinearCalculator>(settings.buildSpeedMultiplier);

  StubCruiser& blues = FindOrCreateCruiser(Faction::Blues);
  StubCruiser& reds = FindOrCreateCruiser(Faction::Reds);
  // Stored in the scene, since _args only keeps pointers to its two halves.
  const Sides& both = scene.Make<Sides>(ConnectSides(blues, reds));
  _args[static_cast<int>(Faction::Blues)] = &both.blues;
  _args[static_cast<int>(Faction::Reds)] = &both.reds;
}

// Returns the stub that the scene file has placed for this side. Most scenes have none, so this creates one.
StubCruiser& Helper::FindOrCreateCruiser(Faction faction) const {
  // Blues stand on the left, and Reds on the right facing left. A placed stub therefore shows its
  // side by being mirrored, and the first one that fits is used.
  const bool isOnRight = faction == Faction::Reds;
  for (StubCruiser* placed : FindAll<StubCruiser>(_scene)) {
    if (placed->GameObject().IsMirrored() != isOnRight) continue;
    SetupCruiser(*placed, faction, _settings);
    placed->GameObject().Get<PaintBelow>().paint.look = LookOf(faction);
    return *placed;
  }
  // The two sides stand at equal distances from the centre. With cruisersAtX at 20, Blues are at
  // -20 and Reds at 20.
  const float x = isOnRight ? _settings.cruisersAtX : -_settings.cruisersAtX;
  return CreateCruiser(faction, {x, 0}, _settings);
}

StubCruiser& Helper::CreateCruiser(Faction faction, Vector2 position, const Settings& settings) const {
  SceneObject& object = _scene.AddObject(std::string("StubCruiser") + LookOf(faction));
  object.at = position;
  auto& cruiser = object.Add<StubCruiser>();
  SetupCruiser(cruiser, faction, settings);
  return cruiser;
}

// Each stub gets its own drones and its own build speed. They come from the settings passed in,
// which can differ from the helper's own, so a scene can give extra cruisers other values.
void Helper::SetupCruiser(StubCruiser& cruiser, Faction faction, const Settings& settings) const {
  const StubCruiser::Services services{*_factoryProvider, _scene.Make<StubDrones>(settings.numOfDrones),
                                       _scene.Make<LinearCalculator>(settings.buildSpeedMultiplier)};
  cruiser.Initialise(services, faction, _commonStrings);
}

ICruiserSpecificFactories& Helper::CreateFactories(ICruiser& parent, ICruiser& enemy, Faction faction,
                                                   IUserChosenTargetManager& userChosenTargetManager) const {
  return _scene.Make<battle::CruiserSpecificFactories>(*_factoryProvider, parent, enemy, userChosenTargetManager,
                                                       faction);
}

// Creates a further pair of cruisers besides the two from the constructor. The pair isn't stored
// in _args, so the caller has to pass the returned arguments on.
Helper::Sides Helper::CreateSides(Vector2 bluesAt, Vector2 redsAt, const Settings& settings) const {
  return ConnectSides(CreateCruiser(Faction::Blues, bluesAt, settings), CreateCruiser(Faction::Reds, redsAt, settings));
}

// Both cruisers must be initialised before this, because StopShips uses their services. Each side
// gets its own chosen target and its own factories, so one side's choices don't affect the other.
Helper::Sides Helper::ConnectSides(StubCruiser& blues, StubCruiser& reds) const {
  const auto argsOf = [this](StubCruiser& parent, StubCruiser& enemy) -> BuildableInitialisationArgs {
    auto& chosenTarget = _scene.Make<UserChosenTargetManager>();
    ICruiserSpecificFactories& factories = CreateFactories(parent, enemy, parent.GetFaction(), chosenTarget);
    parent.StopShips(factories);
    return {parent, enemy, *_factoryProvider, factories, chosenTarget};
  };
  // Each cruiser appears once as the parent and once as the enemy.
  return {argsOf(blues, reds), argsOf(reds, blues)};
}

// Reads the side from the root object above the buildable: mirrored means Reds. Ask before
// InitialiseUnit, which clears the root's mirrored flag, so that a unit of Reds could no longer be
// told from one of Blues.
Faction Helper::SideOf(const Buildable& buildable) {
  return buildable.GameObject().Parent()->IsMirrored() ? Faction::Reds : Faction::Blues;
}

// Takes a building through the steps that it would pass in a battle: static parts, services,
// activation with a slot, and entry in its cruiser. The order matters, since each step relies on
// the one before. Construction doesn't start here.
void Helper::InitialiseBuilding(Building& building, const BuildableInitialisationArgs& args) const {
  SceneObject& root = *building.GameObject().Parent();
  root.Get<IPrefab>().StaticInitialise(_commonStrings);
  building.Initialise(_uiManager, args.FactoryProvider);
  // A slot without a hull, so the building has no neighbours.
  auto& slot = _scene.AddObject("StubSlot").Add<Slot>();
  const BuildableActivationArgs sides{args.ParentCruiser, args.EnemyCruiser, args.CruiserSpecificFactories};
  building.Activate({sides, slot, _scene.Make<NoDoubleClickHandler>()});
  // Comes last, so the cruiser and its monitors only see a building that is fully activated.
  args.ParentCruiser.Add(building);
}

// Follows the same steps as InitialiseBuilding, but a unit needs no slot and no handler for double
// clicks.
void Helper::InitialiseUnit(Unit& unit, const BuildableInitialisationArgs& args) const {
  SceneObject& root = *unit.GameObject().Parent();
  root.Get<IPrefab>().StaticInitialise(_commonStrings);
  unit.Initialise(_uiManager, args.FactoryProvider);
  root.mirrored = false;  // units set their own direction
  unit.Activate({args.ParentCruiser, args.EnemyCruiser, args.CruiserSpecificFactories});
  args.ParentCruiser.Add(unit);
}

// Anything that isn't a building must be a unit. The second cast works on a reference, so another
// kind of buildable throws std::bad_cast instead of passing on a null pointer.
void Helper::Initialise(Buildable& buildable, const BuildableInitialisationArgs& args) const {
  if (Building* const building = dynamic_cast<Building*>(&buildable)) {
    InitialiseBuilding(*building, args);
  } else {
    InitialiseUnit(dynamic_cast<Unit&>(buildable), args);
  }
}

// Separate from Initialise, so that a scene can also have a building that stays unbuilt. Listeners
// for the completion should be attached before this call.
void Helper::Start(Buildable& buildable, const BuildableInitialisationArgs& args) const {
  Initialise(buildable, args);
  buildable.StartConstruction();
}

// Prepares a real cruiser, whose enemy is the stub of the other side. If a scene sets up two real
// cruisers, each still has a stub as its enemy, not the other one.
void Helper::SetupCruiser(Cruiser& cruiser, Faction faction) const {
  StubCruiser& enemy = ArgsOf(Opposite(faction)).ParentCruiser;
  cruiser.StaticInitialise(_commonStrings);
  cruiser.GameObject().Get<PaintBelow>().paint.look = LookOf(faction);
  // The same object provides drones for construction and for the repair manager.
  auto& stubDrones = _scene.Make<StubDrones>(_settings.numOfDrones);
  auto& droneManager = _scene.Make<DroneManager>();  // only counts the drones of drone stations, which nothing uses
  // The cruiser's commands need a real helper, although nobody chooses a target here.
  auto& targetHelper = MakeUserChosenTarget(_scene, _factoryProvider->Sound().DummySoundPlayer()).helper;
  cruiser.Initialise({
      .Faction = faction,
      .EnemyCruiser = enemy,
      .UiManager = _uiManager,
      .DroneManager = droneManager,
      .DroneFocuser = _scene.Make<SilentDroneFocuser>(droneManager),
      .DroneConsumerProvider = stubDrones,
      .FactoryProvider = *_factoryProvider,
      .CruiserSpecificFactories = CreateFactories(cruiser, enemy, faction, _scene.Make<DummyUserChosenTargetManager>()),
      .FacingDirection = cruiser.GameObject().IsMirrored() ? Direction::Left : Direction::Right,
      .RepairManager = _scene.Make<NoRepairManager>(stubDrones),
      .FogStrength = FogStrength::Weak,
      .Helper = _scene.Make<NoCruiserHelper>(),
      .HighlightableFilter = _scene.Make<FreeSlotFilter>(),
      .BuildProgressCalculator = *_buildProgressCalculator,
      .Commands = _scene.Make<PlayerCommands>(cruiser, targetHelper),
      .DoubleClickHandler = _scene.Make<NoDoubleClickHandler>(),
      .HasActiveDrones = _factoryProvider->DroneMonitor().HasActiveDrones(faction),
  });
}

// Takes the parts by value, so the missing ones can be filled in without changing the caller's
// copy. A caller passes only what its scene is about, such as an angle calculator for artillery.
void Helper::InitialiseBarrel(BarrelController& barrel, BarrelParts parts) const {
  const BuildableInitialisationArgs& args = ArgsOf(parts.faction);
  BoostProviders& noBoosts = args.CruiserSpecificFactories.GlobalBoostProviders().DummyBoostProviders;

  // Each missing part gets a simple default.
  if (!parts.targetFilter)
    parts.targetFilter = &_factoryProvider->Targets().CreateDummyTargetFilter(/*isMatchResult=*/false);
  if (!parts.angleCalculator) parts.angleCalculator = &_scene.Make<AngleCalculator>();
  if (!parts.rotationMovementController) {
    // Reads the barrel's turret stats, so the caller must have run the barrel's StaticInitialise
    // before.
    const float turningSpeed = barrel.GetTurretStats().TurretRotateSpeedInDegrees();
    auto& movements = _factoryProvider->MovementControllerFactory();
    parts.rotationMovementController = &movements.CreateRotationMovementController(turningSpeed, barrel.GameObject());
  }

  // Static, so that these two outlive the call. All barrels share them.
  static const DummyPositionFinder aimsAtCentre;
  static DummyAccuracyAdjuster neverMisses;
  // The barrel has no building, so a plain target with the barrel's faction and position serves as
  // its parent. One empty set of boosts is used for both the local and the global boosts, which
  // leaves the fire rate as the stats give it.
  barrel.Initialise({
      .Updater = _factoryProvider->UpdaterProvider().PerFrameUpdater(),
      .TargetFilter = *parts.targetFilter,
      .TargetPositionPredictor = _factoryProvider->TargetPositionPredictorFactory().CreateDummyPredictor(),
      .AngleCalculator = *parts.angleCalculator,
      .AttackablePositionFinder = aimsAtCentre,
      .AccuracyAdjuster = neverMisses,
      .RotationMovementController = *parts.rotationMovementController,
      .MinRangeInM = {},
      .AngleLimiter = AngleLimiter::Dummy(),
      .FactoryProvider = *_factoryProvider,
      .CruiserSpecificFactories = args.CruiserSpecificFactories,
      .Parent = _scene.Make<NonMonoBehaviourTarget>(parts.faction, barrel.GameObject().WorldPosition()),
      .LocalBoostProviders = noBoosts,
      .GlobalFireRateBoostProviders = noBoosts,
      .EnemyCruiser = args.EnemyCruiser,
      .FiringSound = clips::Find("Firing/big-cannon"),
  });
}

}  // namespace warfleet::sandbox
