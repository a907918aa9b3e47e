// The cruiser of one side in a battle.
#pragma once

#include "battle/buildables/i_boosts.h"
#include "battle/buildables/target.h"
#include "battle/hulls/i_cruiser.h"
#include "engine/objects/template.h"

namespace warfleet {
class ClickHandler;
class Collider;
class Outline;
class SpriteRenderer;
}  // namespace warfleet

namespace warfleet::battle {

class FogOfWar;
class IUIManager;
class SlotWrapperController;
enum class FogStrength;

using HullType = std::string;  // the name of the hull's key, such as "Trident"

// Behaviour that differs between the player's own cruiser and the enemy's.
class ICruiserHelper {
 public:
  virtual ~ICruiserHelper() = default;
  virtual void FocusCameraOnCruiser() = 0;
  virtual void OnBuildingConstructionStarted(IBuilding& buildingStarted, ISlotAccessor& slotAccessor,
                                             ISlotHighlighter& slotHighlighter) = 0;
};

// Everything that a cruiser needs, whichever side it is on.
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

// A boost that a hull gives to its buildings or units.
struct HullPerk {
  void AddFields(Fields& fields);

  std::vector<Boost> boosts;
  float by = 1;
  bool growsOnUltraLevels = true;
  // On this campaign level, which introduces what the perk boosts, the AI's hull lacks the perk. -1: no such level.
  int opponentLacksItOnLevel = -1;
};

// Returns the height of the lowest deck slot (higher ones are on towers), or nothing if the hull has no deck slots.
std::optional<float> FindDeckHeight(const Picture& hull);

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
  // Return the picture of the intact ship, from which the pieces of the wreck are cut, and the object that shows this
  // picture. For a boss, both belong to the great ship.
  virtual const Picture* VisibleSprite() const { return Sprite(); }
  virtual const SceneObject& VisibleObject() const { return GameObject(); }
  std::string Name() const override { return _name; }
  std::string Description() const override { return _description; }
  const Event<>& Clicked() const override { return _clicked; }
  // Returns whether a click has just missed a slot for the chosen building, and therefore wasn't meant for anything
  // else. A finger presses the slot even so, unless a building is nearer.
  bool PassToSlot(const PointerEvent& click) const;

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
  // Call the first function before construction starts and the second one afterwards, also on a guest's device.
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
  void SetUpHealth(float multiplier, bool isUltra);
  void SetUpParts();
  void ApplyBodykit(int index);
  void ApplyPerks(bool isUltra);
  void ApplyTempo();
  void ApplyPerk(const std::vector<Boost>& boosts, float factor);
  Slot* FindMissedSlot(Vector2 click) const;
  bool IsNearerToBuilding(Vector2 click, const Slot& missed) const;
  void OnSingleClick();

  std::string stringKeyBase;
  float yAdjustmentInM = 0;
  Vector2 trashTalkScreenPosition;
  HullType hullType;
  Template<Component> deathPrefab;
  std::vector<HullPerk> perks;
  std::vector<int> ultraLevels;  // campaign levels on which the AI's cruiser is stronger

  std::optional<CruiserArgs> _args;
  Collider* _collider = nullptr;
  SceneObject* _sideColourBand = nullptr;  // shows the side's colour when a bodykit hides it on the hull
  Outline* _outline = nullptr;
  SpriteRenderer* _drawing = nullptr;  // cached, because the camera still needs it after the cruiser has sunk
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

// The area in which a click selects the cruiser. It also covers what rises above the cruiser's collider, which ends at
// the deck.
class CruiserTouchArea final : public Component {
 public:
  void OnLoaded() override;
  bool OnPointer(const PointerEvent& event) override { return false; }  // passes events on to the cruiser
};

// The trigger area in front of the bow in which enemy ships stop.
class EnemyShipBlockerInitialiser final : public Component {
 public:
  ITargetTracker& Initialise(IFactoryProvider& factoryProvider, ICruiserSpecificFactories& factories,
                             Faction enemyFaction);
};

}  // namespace warfleet::battle
