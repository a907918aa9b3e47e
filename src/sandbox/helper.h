// Sets up the buildings, units, barrels and cruisers in a developers' scene, and provides what they would otherwise get
// from a battle: services, unlimited drones and two stub cruisers.
#pragma once

#include "battle/buildables/target.h"
#include "battle/buildables/turrets/barrels.h"
#include "battle/buildables/units/unit.h"
#include "battle/factories.h"
#include "battle/hulls/monitors.h"
#include "engine/base/random.h"

namespace warfleet::battle {
class Building;
class IUserChosenTargetManager;
}  // namespace warfleet::battle

namespace warfleet::sandbox {

// Gives every consumer the full number of drones, regardless of how many the others use.
class StubDrones final : public battle::IDroneConsumerProvider, public battle::IDroneConsumer {
 public:
  explicit StubDrones(int numOfDrones) : _numOfDrones(numOfDrones) {}
  battle::IDroneConsumer& RequestDroneConsumer(int numOfDronesRequired) override {
    _numOfDronesRequired = numOfDronesRequired;
    return *this;
  }
  void ActivateDroneConsumer(battle::IDroneConsumer&) override {}
  void ReleaseDroneConsumer(battle::IDroneConsumer&) override {}

  int NumOfDrones() const override { return _numOfDrones; }
  void SetNumOfDrones(int numOfDrones) override { _numOfDrones = numOfDrones; }
  int NumOfDronesRequired() const override { return _numOfDronesRequired; }
  int NumOfSpareDrones() const override { return _numOfDrones - _numOfDronesRequired; }
  battle::DroneConsumerState State() const override { return battle::DroneConsumerState::Active; }
  const Event<battle::DroneNumChangedEventArgs>& DroneNumChanged() const override { return _droneNumChanged; }
  const Event<battle::DroneStateChangedEventArgs>& DroneStateChanged() const override { return _droneStateChanged; }

 private:
  int _numOfDrones;
  int _numOfDronesRequired = 0;
  Event<battle::DroneNumChangedEventArgs> _droneNumChanged;
  Event<battle::DroneStateChangedEventArgs> _droneStateChanged;
};

// Stands in for a side's cruiser. It keeps track of the side's buildings and units, so that the other side can target
// them. A scene may add the stub to an object with a collider that can be hit ("TestCruiser"). Without a collider, the
// stub counts as destroyed, so nothing targets it.
class StubCruiser final : public battle::Target, public virtual battle::ICruiser {
 public:
  struct Services {
    battle::IFactoryProvider& factoryProvider;
    battle::IDroneConsumerProvider& drones;
    const battle::IBuildProgressCalculator& buildProgressCalculator;
  };
  void Initialise(const Services& services, battle::Faction faction, const ILocTable& commonStrings);
  // Makes enemy ships stop in front of the bow, if the stub's object has a ship blocker.
  void StopShips(battle::ICruiserSpecificFactories& factories);
  // Registers a building or unit that was set up for this side.
  void Add(battle::IBuilding& building) { _buildingStarted.Raise({building}); }
  void Add(battle::IUnit& unit) { _unitMonitor->WatchUnit(unit); }

  battle::TargetType GetTargetType() const override { return battle::TargetType::Cruiser; }
  Vector2 Size() const override;
  bool IsDestroyed() const override { return !_body || Target::IsDestroyed(); }
  bool IsAlive() const override { return true; }
  battle::Direction GetDirection() const override {
    return GetFaction() == battle::Faction::Blues ? battle::Direction::Right : battle::Direction::Left;
  }
  bool IsCruiser() const override { return true; }
  int NumOfDrones() const override { return 0; }
  float YAdjustmentInM() const override { return 0; }
  Vector2 TrashTalkScreenPosition() const override { return {}; }
  battle::IDroneConsumerProvider& DroneConsumerProvider() const override { return _services->drones; }
  const battle::IBuildProgressCalculator& BuildProgressCalculator() const override {
    return _services->buildProgressCalculator;
  }
  battle::IFactoryProvider& FactoryProvider() const override { return _services->factoryProvider; }
  battle::IDroneManager& DroneManager() const override { return *_droneManager; }
  battle::IDroneFocuser& DroneFocuser() const override { return *_droneFocuser; }
  battle::ICruiserBuildingMonitor& BuildingMonitor() const override { return *_buildingMonitor; }
  battle::ICruiserUnitMonitor& UnitMonitor() const override { return *_unitMonitor; }
  battle::IPopulationLimitMonitor& PopulationLimitMonitor() const override { return *_populationLimitMonitor; }
  battle::IUnitTargets& UnitTargets() const override { return *_unitTargets; }
  battle::ITargetTracker& BlockedShipsTracker() const override { return *_blockedShipsTracker; }
  const Event<battle::BuildingStartedEventArgs>& BuildingStarted() const override { return _buildingStarted; }
  const Event<>& Clicked() const override { return _clicked; }
  const Picture* Sprite() const override { return nullptr; }
  std::string Name() const override { return GameObject().name; }
  std::string Description() const override { return {}; }
  void MakeInvincible() override {}
  void AdjustStatsByDifficulty(Difficulty) override {}
  const battle::IBuildableWrapper<battle::IBuilding>* SelectedBuildingPrefab() const override { return nullptr; }
  void SetSelectedBuildingPrefab(const battle::IBuildableWrapper<battle::IBuilding>*) override {}

  // A stub has neither slots nor crew, so all of these throw.
  battle::ISlotAccessor& SlotAccessor() const override { Refuse(); }
  battle::ISlotHighlighter& SlotHighlighter() const override { Refuse(); }
  battle::ISlotNumProvider& SlotNumProvider() const override { Refuse(); }
  battle::IRepairManager& RepairManager() const override { Refuse(); }
  battle::ICruiserSpecificFactories& CruiserSpecificFactories() const override { Refuse(); }
  battle::IPlayerCommands& Commands() const override { Refuse(); }
  SceneObject& Fog() const override { Refuse(); }
  battle::IBuilding& ConstructBuilding(const battle::IBuildableWrapper<battle::IBuilding>&, battle::ISlot&) override {
    Refuse();
  }
  battle::IBuilding& ConstructSelectedBuilding(battle::ISlot&) override { Refuse(); }

 private:
  [[noreturn]] static void Refuse() { throw std::logic_error("This cruiser is only a stub, without slots or crew"); }

  Collider* _body = nullptr;
  std::optional<Services> _services;
  battle::IDroneManager* _droneManager = nullptr;  // counts the drones of drone stations; no consumer depends on it
  battle::IDroneFocuser* _droneFocuser = nullptr;
  battle::CruiserBuildingMonitor* _buildingMonitor = nullptr;
  battle::CruiserUnitMonitor* _unitMonitor = nullptr;
  battle::IPopulationLimitMonitor* _populationLimitMonitor = nullptr;
  battle::IUnitTargets* _unitTargets = nullptr;
  battle::ITargetTracker* _blockedShipsTracker = nullptr;
  Event<battle::BuildingStartedEventArgs> _buildingStarted;
  Event<> _clicked;
};

// The arguments that initialise a building or unit without a battle.
struct BuildableInitialisationArgs {
  StubCruiser& ParentCruiser;
  StubCruiser& EnemyCruiser;
  battle::IFactoryProvider& FactoryProvider;
  battle::ICruiserSpecificFactories& CruiserSpecificFactories;
  battle::IUserChosenTargetManager& UserChosenTargetManager;  // the target that this side's player has chosen
};

class Helper final {
 public:
  static constexpr int DEFAULT_NUM_OF_DRONES = 10;
  struct Settings {
    float buildSpeedMultiplier = 500;
    int numOfDrones = DEFAULT_NUM_OF_DRONES;
    float cruisersAtX = 35;  // distance of the stub cruisers from the centre; aircraft patrol between them
  };
  Helper(Scene& scene, const Settings& settings);

  Scene& GetScene() const { return _scene; }
  const ILocTable& CommonStrings() const { return _commonStrings; }
  battle::IFactoryProvider& FactoryProvider() const { return *_factoryProvider; }
  battle::IPrefabFactory& PrefabFactory() const { return _factoryProvider->PrefabFactory(); }
  battle::IUIManager& UIManager() const { return _uiManager; }
  battle::BattleContext& Context() const { return *_context; }

  // Returns the arguments shared by everything on one side, so that both sides can target each other.
  const BuildableInitialisationArgs& ArgsOf(battle::Faction faction) const { return *_args[static_cast<int>(faction)]; }
  // Arguments for a separate pair of stub cruisers. Objects that are initialised with them see only each other.
  struct Sides {
    BuildableInitialisationArgs blues, reds;
    const BuildableInitialisationArgs& Of(battle::Faction faction) const {
      return faction == battle::Faction::Blues ? blues : reds;
    }
  };
  Sides CreateSides(Vector2 bluesAt, Vector2 redsAt) const { return CreateSides(bluesAt, redsAt, _settings); }
  Sides CreateSides(Vector2 bluesAt, Vector2 redsAt, const Settings& settings) const;

  // Returns the side of a placed object. As in every battle, objects that face left belong to the right side.
  static battle::Faction SideOf(const battle::Buildable& buildable);
  // Initialises a building that a scene file has placed. Its construction begins with StartConstruction().
  void InitialiseBuilding(battle::Building& building, const BuildableInitialisationArgs& args) const;
  void InitialiseBuilding(battle::Building& building, battle::Faction faction) const {
    InitialiseBuilding(building, ArgsOf(faction));
  }
  void Initialise(battle::Buildable& buildable, const BuildableInitialisationArgs& args) const;
  // Initialises the buildable and starts its construction. At the default speed it is complete in the next frame.
  void Start(battle::Buildable& buildable, const BuildableInitialisationArgs& args) const;
  void Start(battle::Buildable& buildable, battle::Faction faction) const { Start(buildable, ArgsOf(faction)); }

  // Sets up a real cruiser of the scene, with unlimited drones and a stub cruiser as its enemy.
  void SetupCruiser(battle::Cruiser& cruiser, battle::Faction faction = battle::Faction::Reds) const;

  // Settings of a barrel without a building. By default, the barrel aims straight at the target's centre, and its shots
  // hit nothing.
  struct BarrelParts {
    battle::Faction faction = battle::Faction::Blues;
    battle::ITargetFilter* targetFilter = nullptr;
    battle::IAngleCalculator* angleCalculator = nullptr;
    battle::IRotationMovementController* rotationMovementController = nullptr;
  };
  void InitialiseBarrel(battle::BarrelController& barrel, BarrelParts parts) const;

 private:
  void InitialiseUnit(battle::Unit& unit, const BuildableInitialisationArgs& args) const;
  StubCruiser& FindOrCreateCruiser(battle::Faction faction) const;
  StubCruiser& CreateCruiser(battle::Faction faction, Vector2 position, const Settings& settings) const;
  void SetupCruiser(StubCruiser& cruiser, battle::Faction faction, const Settings& settings) const;
  Sides ConnectSides(StubCruiser& blues, StubCruiser& reds) const;
  battle::ICruiserSpecificFactories& CreateFactories(battle::ICruiser& parent, battle::ICruiser& enemy,
                                                     battle::Faction faction,
                                                     battle::IUserChosenTargetManager& userChosenTargetManager) const;

  Scene& _scene;
  const Settings _settings;
  const ILocTable& _commonStrings;
  battle::IUIManager& _uiManager;
  Random _random{1};
  std::unique_ptr<battle::BattleContext> _context;
  battle::IFactoryProvider* _factoryProvider = nullptr;
  const battle::IBuildProgressCalculator* _buildProgressCalculator = nullptr;
  const BuildableInitialisationArgs* _args[2] = {};
};

}  // namespace warfleet::sandbox
