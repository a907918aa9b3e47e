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

void Factory::AbandonUnit() {
  CleanUpDroneConsumer();
  DestroyUnitUnderConstruction();
  _isUnitPaused.SetValue(false);
  _unitPool = nullptr;
}

void Factory::ChooseUnit(const IBuildableWrapper<IUnit>* unit) {
  if (unit == _unitWrapper || GetBuildableState() != BuildableState::Completed) return;
  if (_unitWrapper) AbandonUnit();
  _unitWrapper = unit;  // must be set before SetupDroneConsumer raises events
  if (!unit) return;    // the factory has been told to stop

  constexpr bool showsDrones = false;  // the drones appear at the unit instead
  SetupDroneConsumer(FindNumOfDronesFor(unit->Buildable()), showsDrones);
  EnsureHighestPriority();

  const SideSetup& side = FactoryProvider().Context().rules.Of(GetFaction());
  UnitPoolProvider& pools = FactoryProvider().PoolProviders().UnitPoolProvider();
  _unitPool = &pools.GetPool(*unit, ChosenVariantIndex(side, unit->Buildable()));
  ApplyChosenUnit(unit);
}

// The player's variant of a unit also decides how many drones the AI needs for it.
int Factory::FindNumOfDronesFor(const IUnit& unit) const {
  const BattleRules& rules = FactoryProvider().Context().rules;
  const SideSetup& mySide = rules.Of(GetFaction());
  const SideSetup& playerSide = mySide.isPerson ? mySide : rules.Of(Opposite(GetFaction()));
  return DronesFor(unit, ChosenVariant(playerSide, unit));
}

void Factory::ApplyChosenUnit(const IBuildableWrapper<IUnit>* unit) {
  _unitWrapper = unit;
  _timeWhenUnitWasChosen = GetScene().GetClock().Time();
  _unitsLostInARow = 0;
  if (unit) _newUnitChosen.Raise();
}

IDroneConsumer& Factory::RequestDroneConsumer(int) {
  if (!DroneConsumer()) throw std::logic_error("This factory has no drone consumer for a unit");
  return *DroneConsumer();
}

void Factory::EnsureHighestPriority() {
  if (DroneConsumer()->State() == DroneConsumerState::Idle) {
    ParentCruiser().DroneFocuser().ToggleDroneConsumerFocus(*DroneConsumer(), /*isTriggeredByPlayer=*/false);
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

// While paused, the factory's drones are free for other work.
void Factory::ApplyIsUnitPaused(bool isPaused) {
  if (IDroneConsumer* const consumer = DroneConsumer()) {
    IDroneConsumerProvider& provider = ParentCruiser().DroneConsumerProvider();
    if (isPaused) {
      provider.ReleaseDroneConsumer(*consumer);
    } else {
      provider.ActivateDroneConsumer(*consumer);
    }
  }
  _isUnitPaused.SetValue(isPaused);
}

void Factory::OnUpdate(float deltaTime) {
  Building::OnUpdate(deltaTime);
  if (!_unitWrapper || _isUnitPaused.Value() || _unitUnderConstruction) return;
  if (IsResting() || IsFleetFull()) return;
  const bool isSpaceFree = ClearSpace(_unitWrapper->Buildable());
  if (isSpaceFree) StartUnit();
}

// A factory rests briefly after each unit, unless another kind has just been chosen.
bool Factory::IsResting() const {
  constexpr double minBuildBreakInS = 0.5;
  const double now = GetScene().GetClock().Time();
  const bool wasJustChosen = now - _timeWhenUnitWasChosen < minBuildBreakInS;
  return !wasJustChosen && now - _timeWhenLastUnitLeft <= minBuildBreakInS;
}

bool Factory::IsFleetFull() const { return ParentCruiser().UnitMonitor().AliveUnits().size() >= POPULATION_LIMIT; }

// Asks ships at the launch position to move on, and returns whether the position is free.
bool Factory::ClearSpace(const IUnit& unit) {
  constexpr float spawnRadiusMultiplier = 1.2f;
  const float radius = spawnRadiusMultiplier * unit.Size().x;
  static std::vector<Collider*> colliders;  // static to avoid allocations
  GetScene().GetPhysics().FindInCircle(FindSpawnPosition(unit), radius, UnitLayerMask(), colliders);

  bool isFree = true;
  for (const Collider* collider : colliders) {
    Unit* const other = dynamic_cast<Unit*>(TargetOf(*collider));
    if (!other || !IsInTheWay(*other, unit)) continue;
    isFree = false;
    if (IShip* const ship = dynamic_cast<IShip*>(other)) ship->GiveWay();
  }
  return isFree;
}

// Aircraft have more room than ships: only the one that was launched last must have left. It is recognised by its life,
// because it may have returned to its pool and been reused.
bool Factory::IsInTheWay(const Unit& other, const IUnit& unit) const {
  if (other.GetTargetType() != unit.GetTargetType()) return false;
  if (other.GetBuildableState() != BuildableState::Completed) return false;
  const bool isAircraft = unit.GetTargetType() == TargetType::Aircraft;
  return !isAircraft || other.Life() == _lastLaunched.lock();
}

LaunchTrouble Factory::GetLaunchTrouble() const {
  if (!_unitWrapper || _isUnitPaused.Value()) return LaunchTrouble::None;
  if (IsUnderFire()) return LaunchTrouble::UnderFire;
  return HasNoRoom() ? LaunchTrouble::NoRoom : LaunchTrouble::None;
}

bool Factory::IsUnderFire() const {
  constexpr int minLosses = 2;
  constexpr double attackEndsAfterS = 6;  // the attacker is then assumed to have stopped or to be busy elsewhere
  const double sinceLastUnitInS = GetScene().GetClock().Time() - _timeWhenLastUnitLeft;
  return _unitsLostInARow >= minLosses && sinceLastUnitInS < attackEndsAfterS;
}

// Returns how long a ship takes at most to make room for another one of its size, unless something stops it.
static double FindTimeToMakeRoom(const IUnit& ship) {
  constexpr float lengthsToSail = 2.5f;
  return lengthsToSail * ship.Size().x / ship.MaxVelocityInMPerS();
}

// Returns how long the factory's next unit may have to wait until there is room. Ships queue behind the slowest one.
double Factory::FindPatience() const {
  constexpr double patienceWithAircraftInS = 30;
  const IUnit& next = _unitWrapper->Buildable();
  if (next.GetTargetType() == TargetType::Aircraft) return patienceWithAircraftInS;
  double longest = FindTimeToMakeRoom(next);
  for (const IUnit* unit : ParentCruiser().UnitMonitor().AliveUnits()) {
    if (unit->GetTargetType() == next.GetTargetType()) longest = std::max(longest, FindTimeToMakeRoom(*unit));
  }
  return longest;
}

// Construction only starts where there is room, so a factory that waits for longer than that has none.
bool Factory::HasNoRoom() const {
  if (_unitUnderConstruction || IsFleetFull()) return false;
  const double waitingSince = std::max(_timeWhenLastUnitLeft, _timeWhenUnitWasChosen);
  return GetScene().GetClock().Time() - waitingSince > FindPatience();
}

void Factory::StartUnit() {
  const SideSetup& side = FactoryProvider().Context().rules.Of(GetFaction());
  const int variant = ChosenVariantIndex(side, _unitWrapper->Buildable());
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
  _timeWhenLastUnitLeft = GetScene().GetClock().Time();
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
// Launches ships at the waterline, because the bows of hulls differ in height.
Vector2 NavalFactory::FindSpawnPosition(const IUnit& unit) const {
  const Vector2 ahead = Position() + GameObject().Right() * (0.6f * Size().x + 0.5f * unit.Size().x);
  return {ahead.x, WaterLine + unit.YSpawnOffset()};
}
}  // namespace warfleet::battle
