#include "battle/buildables/units/unit_factories.h"

#include "battle/buildables/units/unit.h"
#include "battle/buildables/variants.h"
#include "battle/combat/i_targeting.h"
#include "battle/factories.h"
#include "battle/hulls/monitors.h"
#include "battle/i_ui_manager.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"

namespace warfleet::battle {

static const RegisterComponents<AirFactory, NavalFactory> registered;

void Factory::AddFields(Fields& fields) {
  Building::AddFields(fields);
  fields.Add("selectedSound", selectedSound);
  fields.Add("unitSelectedSound", unitSelectedSound);
}

IUnit* Factory::UnitUnderConstruction() const { return _unitUnderConstruction; }

void Factory::ChooseUnit(const IBuildableWrapper<IUnit>* unit) {
  if (unit == _unitWrapper || GetBuildableState() != BuildableState::Completed) return;
  if (_unitWrapper) {
    CleanUpDroneConsumer();
    DestroyUnitUnderConstruction();
    _isUnitPaused.SetValue(false);
    _unitPool = nullptr;
  }
  _unitWrapper = unit;
  if (!unit) return;

  // What a player's variants need holds for the computer's units, too.
  const BattleRules& rules = FactoryProvider().Context().rules;
  const SideSetup& own = rules.Of(GetFaction());
  const Variant* const variant =
      ChosenVariant(own.isPerson ? own : rules.Of(Opposite(GetFaction())), unit->Buildable());
  SetupDroneConsumer(DronesFor(unit->Buildable(), variant), false);
  EnsureHighestPriority();
  _unitPool =
      &FactoryProvider().PoolProviders().UnitPoolProvider().GetPool(*unit, ChosenVariantIndex(own, unit->Buildable()));
  ApplyChosenUnit(unit);
}

void Factory::ApplyChosenUnit(const IBuildableWrapper<IUnit>* unit) {
  _unitWrapper = unit;
  _timeWhenUnitWasChosen = GetScene().GetClock().Time();
  _unitsLostInARow = 0;
  if (unit) _newUnitChosen.Raise();
}

IDroneConsumer& Factory::RequestDroneConsumer(int) {
  if (!DroneConsumer()) throw std::logic_error("This factory has no drones for a unit");
  return *DroneConsumer();
}

void Factory::EnsureHighestPriority() {
  if (DroneConsumer()->State() == DroneConsumerState::Idle) {
    ParentCruiser().DroneFocuser().ToggleDroneConsumerFocus(*DroneConsumer(), false);
  }
}

void Factory::PauseBuildingUnit() {
  if (_unitWrapper) ApplyIsUnitPaused(true);
}

void Factory::ResumeBuildingUnit() {
  if (!_isUnitPaused.Value()) return;
  ApplyIsUnitPaused(false);
  EnsureHighestPriority();
}

void Factory::ToggleDroneConsumerFocus() {
  ApplyIsUnitPaused(false);
  Building::ToggleDroneConsumerFocus();
}

// Drones that build no unit are free for others.
void Factory::ApplyIsUnitPaused(bool isPaused) {
  if (IDroneConsumer* const consumer = DroneConsumer()) {
    IDroneConsumerProvider& provider = ParentCruiser().DroneConsumerProvider();
    isPaused ? provider.ReleaseDroneConsumer(*consumer) : provider.ActivateDroneConsumer(*consumer);
  }
  _isUnitPaused.SetValue(isPaused);
}

void Factory::OnUpdate(float deltaTime) {
  Building::OnUpdate(deltaTime);
  if (!_unitWrapper || _isUnitPaused.Value() || _unitUnderConstruction) return;
  if (CanSpawnUnit(_unitWrapper->Buildable())) StartUnit();
}

// After a unit, a factory takes a short breath, unless another kind has just been chosen. Its place must be free, and
// the cruiser's population below the limit.
bool Factory::CanSpawnUnit(const IUnit& unit) {
  constexpr double minBuildBreakInS = 0.5;
  const double now = GetScene().GetClock().Time();
  if (now - _timeWhenUnitWasChosen >= minBuildBreakInS && now - _timeWhenFactoryWasClear <= minBuildBreakInS)
    return false;
  return ParentCruiser().UnitMonitor().AliveUnits().size() < POPULATION_LIMIT && IsSpaceFree(unit);
}

// A ship that lies there, since it reaches the enemy already, goes on for the next one. The sky is wide: there, only
// the aircraft that it has just launched must have left.
bool Factory::IsSpaceFree(const IUnit& unit) {
  constexpr float spawnRadiusMultiplier = 1.2f;
  static std::vector<Collider*> inTheWay;  // its memory is kept
  GetScene().GetPhysics().FindInCircle(FindSpawnPosition(unit), spawnRadiusMultiplier * unit.Size().x, UnitLayerMask(),
                                       inTheWay);
  bool isFree = true;
  for (const Collider* collider : inTheWay) {
    Unit* const other = dynamic_cast<Unit*>(TargetOf(*collider));
    if (!other || other->GetTargetType() != unit.GetTargetType() ||
        other->GetBuildableState() != BuildableState::Completed)
      continue;
    if (unit.GetTargetType() == TargetType::Aircraft && other->Life() != _lastLaunched.lock()) continue;
    isFree = false;
    if (IShip* const ship = dynamic_cast<IShip*>(other)) ship->GiveWay();
  }
  return isFree;
}

LaunchTrouble Factory::GetLaunchTrouble() const {
  constexpr int noAccident = 2;
  constexpr double silentAfterS = 6;
  constexpr double patienceInS = 30;  // an Archon is out of the next one's way after 28.5, all others sooner
  if (!_unitWrapper || _isUnitPaused.Value()) return LaunchTrouble::None;
  const double now = GetScene().GetClock().Time();
  // Later the gun is silent, or busy elsewhere.
  const bool isUnderFire = _unitsLostInARow >= noAccident && now - _timeWhenFactoryWasClear < silentAfterS;
  if (isUnderFire) return LaunchTrouble::UnderFire;
  const bool isFleetFull = ParentCruiser().UnitMonitor().AliveUnits().size() >= POPULATION_LIMIT;
  const double since = std::max(_timeWhenFactoryWasClear, _timeWhenUnitWasChosen);
  const bool waits = !_unitUnderConstruction && !isFleetFull && now - since > patienceInS;
  return waits ? LaunchTrouble::NoRoom : LaunchTrouble::None;
}

void Factory::StartUnit() {
  const int variant = ChosenVariantIndex(FactoryProvider().Context().rules.Of(GetFaction()), _unitWrapper->Buildable());
  Unit* const unit = _unitPool->GetItem({ParentCruiser(), EnemyCruiser(), CruiserSpecificFactories(), variant});
  if (!unit) return;
  unit->SetPosition(FindSpawnPosition(*unit));
  ApplyUnitUnderConstruction(*unit);
  unit->StartConstruction();
}

void Factory::ApplyUnitUnderConstruction(Unit& unit) {
  _unitUnderConstruction = &unit;
  unit.SetDroneConsumerProvider(*this);
  _unitConstructionStarted = unit.StartedConstruction().Subscribe([this, &unit] { _unitStarted.Raise({unit}); });
  _unitBuilt = unit.CompletedBuildable().Subscribe([this, &unit] {
    _unitsLostInARow = 0;
    _lastLaunched = unit.Life();
    _unitCompleted.Raise({unit});
    CleanUpUnitUnderConstruction();
  });
  _unitDestroyed = unit.Destroyed().Subscribe([this] {
    ++_unitsLostInARow;
    CleanUpUnitUnderConstruction();
    _unitUnderConstructionDestroyed.Raise();
  });
  unit.AddBuildRateBoostProviders(ParentSlot().BoostProviders());
  RaiseFactChanged(Fact::UnitUnderConstruction);
}

void Factory::CleanUpUnitUnderConstruction() {
  _unitConstructionStarted.End();
  _unitBuilt.End();
  _unitDestroyed.End();
  _unitUnderConstruction = nullptr;
  _timeWhenFactoryWasClear = GetScene().GetClock().Time();
}

void Factory::DestroyUnitUnderConstruction() {
  Unit* const unit = _unitUnderConstruction;
  if (unit && !unit->IsDestroyed() && unit->GetBuildableState() != BuildableState::Completed) unit->Destroy();
}

void Factory::OnDestroyed() {
  Building::OnDestroyed();
  DestroyUnitUnderConstruction();
}

void Factory::EndEvents() {
  Building::EndEvents();
  _unitStarted.End();
  _unitCompleted.End();
  _newUnitChosen.End();
  _unitUnderConstructionDestroyed.End();
}

void Factory::OnSingleClick() {
  Building::OnSingleClick();
  if (FactoryProvider().Context().localSide.IsMine(*this)) UIManager().ShowFactoryUnits(*this);
}

uint32_t AirFactory::UnitLayerMask() const { return MaskOf(Layer::Aircraft); }
Vector2 AirFactory::FindSpawnPosition(const IUnit& unit) const {
  return Position() + GameObject().Up() * (0.7f * Size().y + 0.5f * unit.Size().y);
}

uint32_t NavalFactory::UnitLayerMask() const { return MaskOf(Layer::Ships); }
// Bows are of different heights, the sea is not.
Vector2 NavalFactory::FindSpawnPosition(const IUnit& unit) const {
  const Vector2 ahead = Position() + GameObject().Right() * (0.6f * Size().x + 0.5f * unit.Size().x);
  return {ahead.x, WaterLine + unit.YSpawnOffset()};
}
}  // namespace warfleet::battle
