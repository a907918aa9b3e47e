// The cruiser of one side.
#pragma once

#include "battle/buildables/i_boosts.h"
#include "battle/buildables/target.h"
#include "battle/hulls/i_cruiser.h"
#include "engine/objects/template.h"

namespace warfleet {
class ClickHandler;
class Collider;
class SpriteRenderer;
}  // namespace warfleet

namespace warfleet::battle {

class FogOfWar;
class IUIManager;
class SlotWrapperController;
enum class FogStrength;

using HullType = std::string;  // the name of the hull's key: "Trident"

// What differs by side: where the camera goes, and what follows the start of a building.
class ICruiserHelper {
 public:
  virtual ~ICruiserHelper() = default;
  virtual void FocusCameraOnCruiser() = 0;
  virtual void OnBuildingConstructionStarted(IBuilding& buildingStarted, ISlotAccessor& slotAccessor,
                                             ISlotHighlighter& slotHighlighter) = 0;
};

// Everything that a cruiser is set up with; one road for both sides.
struct CruiserArgs {
  battle::Faction Faction;
  ICruiser& EnemyCruiser;
  IUIManager& UiManager;
  IDroneManager& DroneManager;
  IDroneFocuser& DroneFocuser;
  IDroneConsumerProvider& DroneConsumerProvider;
  IFactoryProvider& FactoryProvider;
  ICruiserSpecificFactories& CruiserSpecificFactories;
  Direction FacingDirection;
  IRepairManager& RepairManager;
  battle::FogStrength FogStrength;
  ICruiserHelper& Helper;
  const ISlotFilter& HighlightableFilter;
  const IBuildProgressCalculator& BuildProgressCalculator;
  IPlayerCommands& Commands;
  IDoubleClickHandler& DoubleClickHandler;
  const ObservableValue<bool>& HasActiveDrones;
};

// What a hull does for all that is built on it, or that it builds.
struct HullPerk {
  void AddFields(Fields& fields);

  std::vector<Boost> boosts;
  float by = 1;
  bool growsOnUltraLevels = true;
  int opponentLacksItOnLevel = -1;  // where the player learns what it is about
};

class Cruiser : public Target, public virtual ICruiser {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;
  void StaticInitialise(const ILocTable& commonStrings) override;
  virtual void Initialise(const CruiserArgs& args);
  void SimulateStep(float deltaTime) override;

  TargetType GetTargetType() const override { return TargetType::Cruiser; }
  Vector2 Size() const override;
  Vector2 DroneAreaSize() const override { return _droneAreaSize; }
  Vector2 DroneAreaPosition() const override { return Position() - Vector2{0, 0.25f * Size().y}; }
  void SetColor(Colour colour) override;
  const Picture* Sprite() const override;
  // What is seen of it while it floats, whole, and the object that stands where it is drawn: its wreck is cut from
  // this.
  virtual const Picture* SeenSprite() const { return Sprite(); }
  virtual const SceneObject& SeenObject() const { return GameObject(); }
  std::string Name() const override { return _name; }
  std::string Description() const override { return _description; }
  const Event<>& Clicked() const override { return _clicked; }

  bool IsAlive() const override { return !IsDestroyed(); }
  ISlotAccessor& SlotAccessor() const override;
  ISlotHighlighter& SlotHighlighter() const override { return *_slotHighlighter; }
  ISlotNumProvider& SlotNumProvider() const override;
  IDroneManager& DroneManager() const override { return _args->DroneManager; }
  IDroneFocuser& DroneFocuser() const override { return _args->DroneFocuser; }
  ICruiserBuildingMonitor& BuildingMonitor() const override { return *_buildingMonitor; }
  ICruiserUnitMonitor& UnitMonitor() const override { return *_unitMonitor; }
  IPopulationLimitMonitor& PopulationLimitMonitor() const override { return *_populationLimitMonitor; }
  IUnitTargets& UnitTargets() const override { return *_unitTargets; }
  ITargetTracker& BlockedShipsTracker() const override { return *_blockedShipsTracker; }
  const Event<BuildingStartedEventArgs>& BuildingStarted() const override { return _buildingStarted; }
  const Event<BuildingCompletedEventArgs>& BuildingCompleted() const { return _buildingCompleted; }
  const Event<BuildingDestroyedEventArgs>& BuildingDestroyed() const { return _buildingDestroyed; }
  IBuilding& ConstructBuilding(const IBuildableWrapper<IBuilding>& buildingPrefab, ISlot& slot) override;

  const IBuildableWrapper<IBuilding>* SelectedBuildingPrefab() const override { return _selectedBuildingPrefab; }
  void SetSelectedBuildingPrefab(const IBuildableWrapper<IBuilding>* building) override {
    _selectedBuildingPrefab = building;
  }
  IDroneConsumerProvider& DroneConsumerProvider() const override { return _args->DroneConsumerProvider; }
  Direction GetDirection() const override { return _args->FacingDirection; }
  float YAdjustmentInM() const override { return yAdjustmentInM; }
  Vector2 TrashTalkScreenPosition() const override { return trashTalkScreenPosition; }
  SceneObject& Fog() const override;
  IRepairManager& RepairManager() const override { return _args->RepairManager; }
  int NumOfDrones() const override { return numOfDrones; }
  const IBuildProgressCalculator& BuildProgressCalculator() const override { return _args->BuildProgressCalculator; }
  IFactoryProvider& FactoryProvider() const override { return _args->FactoryProvider; }
  ICruiserSpecificFactories& CruiserSpecificFactories() const override { return _args->CruiserSpecificFactories; }
  IPlayerCommands& Commands() const override { return _args->Commands; }
  IBuilding& ConstructSelectedBuilding(ISlot& slot) override;
  // Before and after its construction starts, whoever decided it.
  void ApplyBuildingPlaced(IBuilding& building, ISlot& slot, int variantIndex);
  void ApplyBuildingStarted(IBuilding& building, ISlot& slot);
  void MakeInvincible() override { Tracker().SetState(HealthTrackerState::Immutable); }
  virtual void MakeDamagable() { Tracker().SetState(HealthTrackerState::Mutable); }
  void AdjustStatsByDifficulty(Difficulty) override {}
  bool IsCruiser() const override { return _isCruiser; }

  const HullType& GetHullType() const { return hullType; }
  const Template<Component>& DeathPrefab() const { return deathPrefab; }
  ICruiser& EnemyCruiser() const { return _args->EnemyCruiser; }
  IUIManager& UiManager() const { return _args->UiManager; }

 protected:
  void OnDestroyed() override;
  void ShowDestroyed() override;
  void SetIsCruiser(bool isCruiser) { _isCruiser = isCruiser; }
  const CruiserArgs& Args() const { return *_args; }
  int numOfDrones = 4;

 private:
  void ApplyBodykit(int index);
  void ApplyPerks(bool isUltra);
  void ApplyPerk(const std::vector<Boost>& boosts, float by);
  void OnSingleClick();

  std::string stringKeyBase;
  float yAdjustmentInM = 0;
  Vector2 trashTalkScreenPosition;
  HullType hullType;
  Template<Component> deathPrefab;
  std::vector<HullPerk> perks;
  std::vector<int> ultraLevels;  // of the campaign: there the opponent's copy is stronger

  std::optional<CruiserArgs> _args;
  Collider* _collider = nullptr;
  SceneObject* _ownBand = nullptr;     // its side's colour, whatever else it is painted in
  SpriteRenderer* _drawing = nullptr;  // the camera looks at a cruiser that has sunk, too
  SlotWrapperController* _slotWrapper = nullptr;
  FogOfWar* _fog = nullptr;
  ClickHandler* _clickHandler = nullptr;
  ISlotHighlighter* _slotHighlighter = nullptr;
  ICruiserBuildingMonitor* _buildingMonitor = nullptr;
  ICruiserUnitMonitor* _unitMonitor = nullptr;
  IPopulationLimitMonitor* _populationLimitMonitor = nullptr;
  IUnitTargets* _unitTargets = nullptr;
  ITargetTracker* _blockedShipsTracker = nullptr;
  const IBuildableWrapper<IBuilding>* _selectedBuildingPrefab = nullptr;
  std::string _name, _description;
  Vector2 _droneAreaSize;
  bool _isCruiser = true;

  Event<> _clicked;
  Event<BuildingStartedEventArgs> _buildingStarted;
  Event<BuildingCompletedEventArgs> _buildingCompleted;
  Event<BuildingDestroyedEventArgs> _buildingDestroyed;
};

// Where a press means the cruiser: also on what rises above the hull that shells hit.
class CruiserTouchArea final : public Component {
 public:
  void OnLoaded() override;
  bool OnPointer(const PointerEvent& event) override { return false; }  // goes on to the cruiser
};

// The trigger area before the bow in which enemy ships stop.
class EnemyShipBlockerInitialiser final : public Component {
 public:
  ITargetTracker& Initialise(IFactoryProvider& factoryProvider, ICruiserSpecificFactories& factories,
                             Faction enemyFaction);
};

}  // namespace warfleet::battle
