/*
 * Follows a cruiser's buildings, units and health through events and turns them into lists, states
 * and announcements. The cruiser's own event feeds the building monitor, whose completed factories
 * feed the unit monitor, which in turn feeds the population limit and the target lists. A monitor
 * updates its own data before it raises an event, so listeners see the new state. The listeners
 * hold references to the objects passed to the constructors, which must therefore live as long as
 * the listening goes on.
 */
#include "battle/hulls/monitors.h"

#include "battle/buildables/units/unit_factories.h"
#include "battle/factories.h"
#include "core/deferrers.h"
#include "core/i_sound_players.h"
#include "data/content/prioritised_sound_keys.h"
#include "engine/objects/fields.h"
#include "engine/sound/audio.h"

namespace warfleet::battle {

static const RegisterComponents<UnitReadySignalInitialiser> registered;

using Events = data::PrioritisedSoundKeys::Events;

CruiserBuildingMonitor::CruiserBuildingMonitor(ICruiserController& cruiser) {
  Listen(cruiser.BuildingStarted(), [this](const BuildingStartedEventArgs& args) { Watch(args.StartedBuilding); });
}

// A building is never used again, so its subscriptions may last as long as the cruiser.
void CruiserBuildingMonitor::Watch(IBuilding& building) {
  _aliveBuildings.push_back(&building);
  Listen(building.CompletedBuildable(), [this, &building] { _buildingCompleted.Raise({building}); });
  Listen(building.Destroyed(), [this, &building] {
    // The building leaves the list before listeners hear of it, and a repeated signal finds
    // nothing to erase and so raises nothing.
    if (std::erase(_aliveBuildings, &building) > 0) _buildingDestroyed.Raise({building});
  });
  // Raised last, so the building is already in the list and its completion and destruction are
  // already being watched.
  _buildingStarted.Raise({building});
}

CruiserUnitMonitor::CruiserUnitMonitor(ICruiserBuildingMonitor& buildingMonitor) {
  Listen(buildingMonitor.BuildingCompleted(), [this](const BuildingCompletedEventArgs& args) {
    // Other buildings give null here and are skipped. A factory is watched only from its
    // completion on.
    if (IFactory* const factory = dynamic_cast<IFactory*>(&args.CompletedBuilding)) WatchFactory(*factory);
  });
}

void CruiserUnitMonitor::WatchFactory(IFactory& factory) {
  Listen(factory.UnitStarted(), [this](const UnitStartedEventArgs& args) { WatchUnit(args.StartedUnit); });
  Listen(factory.UnitCompleted(), [this](const UnitCompletedEventArgs& args) { _unitCompleted.Raise(args); });
}

// Call this once for each time that a unit enters play. A second call in between would list the
// unit twice.
void CruiserUnitMonitor::WatchUnit(IUnit& unit) {
  _aliveUnits.push_back(&unit);
  // Destruction and deactivation both end in Forget. The subscriptions are kept for each unit, not
  // for the life of the monitor, so that they can be dropped when the unit leaves play.
  _watched.push_back({&unit, unit.Destroyed().Subscribe([this, &unit] { Forget(unit); }),
                      unit.Deactivated().Subscribe([this, &unit] { Forget(unit); })});
  _unitStarted.Raise({unit});
}

void CruiserUnitMonitor::Forget(IUnit& unit) {
  const auto found = std::find(_aliveUnits.begin(), _aliveUnits.end(), &unit);
  // A unit may be both destroyed and deactivated. The second signal ends here, so the loss is
  // reported once.
  if (found == _aliveUnits.end()) return;
  // Both vectors grow and shrink together, so the unit's index also finds its subscriptions. The
  // index must be taken before either of them is changed.
  const auto index = found - _aliveUnits.begin();
  _watched.erase(_watched.begin() + index);
  _aliveUnits.erase(found);
  _unitDestroyed.Raise({unit});
}

PopulationLimitMonitor::PopulationLimitMonitor(ICruiserUnitMonitor& unitMonitor) {
  const auto update = [this, &unitMonitor] {
    // The size includes units still under construction, but it is checked only when a unit is
    // completed or lost. With 29 finished units, starting a thirtieth changes nothing yet; its
    // completion makes this true, and the next loss makes it false again.
    _isReached.SetValue(static_cast<int>(unitMonitor.AliveUnits().size()) >= POPULATION_LIMIT);
  };
  Listen(unitMonitor.UnitCompleted(), update);
  Listen(unitMonitor.UnitDestroyed(), update);
}

UnitTargets::UnitTargets(ICruiserUnitMonitor& unitMonitor) {
  Listen(unitMonitor.UnitStarted(), [this](const UnitStartedEventArgs& args) {
    ITarget* const target = &args.StartedUnit;
    const TargetType type = target->GetTargetType();
    if (type == TargetType::Ships) _ships.push_back(target);
    if (type == TargetType::Aircraft) _aircraft.push_back(target);
    // Units of other types are in none of the lists.
    if (type == TargetType::Ships || type == TargetType::Aircraft) _shipsAndAircraft.push_back(target);
  });
  Listen(unitMonitor.UnitDestroyed(), [this](const UnitDestroyedEventArgs& args) {
    ITarget* const target = &args.DestroyedUnit;
    // Erasing a target from a list that doesn't hold it has no effect, so the type needn't be
    // asked again.
    for (std::vector<ITarget*>* targets : {&_ships, &_aircraft, &_shipsAndAircraft}) std::erase(*targets, target);
  });
}

PopulationLimitAnnouncer::PopulationLimitAnnouncer(IPopulationLimitMonitor& monitor,
                                                   IPrioritisedSoundPlayer& soundPlayer, IDebouncer& debouncer,
                                                   SceneObject* feedback) {
  Listen(monitor.IsPopulationLimitReached().ValueChanged(), [&monitor, &soundPlayer, &debouncer, feedback] {
    const bool isReached = monitor.IsPopulationLimitReached().Value();
    // Only reaching the limit is announced, while the feedback below follows the value both ways.
    // The feedback is optional and may be null.
    if (isReached) debouncer.Debounce([&soundPlayer] { soundPlayer.PlaySound(Events::PopulationLimitReached); });
    if (feedback) feedback->SetActive(isReached);
  });
}

UltrasConstructionMonitor::UltrasConstructionMonitor(ICruiserController& cruiser, IPrioritisedSoundPlayer& soundPlayer,
                                                     IDebouncer& debouncer, const std::function<void()>& show) {
  // Copies show, because the listeners run long after the constructor's parameter is gone.
  // Buildings and units share this lambda and its debouncer, so the sound and the message are held
  // back together.
  const auto warn = [&soundPlayer, &debouncer, show] {
    debouncer.Debounce([&soundPlayer, show] {
      soundPlayer.PlaySound(Events::EnemyStartedUltra);
      show();
    });
  };
  Listen(cruiser.BuildingMonitor().BuildingStarted(), [warn](const BuildingStartedEventArgs& args) {
    if (args.StartedBuilding.Category() == BuildingCategory::Ultra) warn();
  });
  Listen(cruiser.UnitMonitor().UnitStarted(), [warn](const UnitStartedEventArgs& args) {
    if (args.StartedUnit.IsUltra()) warn();
  });
}

void UnitReadySignalInitialiser::AddFields(Fields& fields) {
  fields.Add("navalAudioSource", _navalAudioSource).Child("NavalAudioSource");
  fields.Add("aircraftAudioSource", _aircraftAudioSource).Child("AircraftAudioSource");
}

void UnitReadySignalInitialiser::Initialise(ICruiser& parentCruiser) {
  // Returns before it subscribes, so the other side's cruiser makes no sound here.
  if (!parentCruiser.FactoryProvider().Context().localSide.IsMine(parentCruiser)) return;
  Listen(parentCruiser.UnitMonitor().UnitCompleted(), [this](const UnitCompletedEventArgs& args) {
    const TargetType type = args.CompletedUnit.GetTargetType();
    if (type == TargetType::Ships) _navalAudioSource->Play();
    if (type == TargetType::Aircraft) _aircraftAudioSource->Play();
  });
}

HealthStateMonitor::HealthStateMonitor(IDamagable& damagable) {
  Listen(damagable.HealthChanged(),
         [this, &damagable] { SetHealthState(FindHealthState(damagable.Health() / damagable.MaxHealth())); });
  Listen(damagable.Destroyed(), [this] {
    // Needed because FindHealthState gives SeverelyDamaged even for a proportion of 0. Listening
    // then stops, so a later change of health can't replace NoHealth.
    SetHealthState(battle::HealthState::NoHealth);
    StopListening();
  });
}

HealthState HealthStateMonitor::FindHealthState(float proportion) {
  // Each threshold belongs to the better state: 0.67 is SlightlyDamaged, 0.5 is Damaged and 0.2 is
  // SeverelyDamaged. Only a proportion of 1 or more is FullHealth.
  constexpr float damagedThreshold = 0.67f, severelyDamagedThreshold = 0.33f;
  if (proportion >= 1) return battle::HealthState::FullHealth;
  if (proportion >= damagedThreshold) return battle::HealthState::SlightlyDamaged;
  return proportion >= severelyDamagedThreshold ? battle::HealthState::Damaged : battle::HealthState::SeverelyDamaged;
}

void HealthStateMonitor::SetHealthState(battle::HealthState state) {
  // Health changes within one state, say from 0.6 to 0.5, raise nothing.
  if (state == _healthState) return;
  _healthState = state;
  _healthStateChanged.Raise();
}

// The threshold is worked out once, so the maximum health should be final by now. With a maximum
// of 1000 and a proportion of 0.25 it is 250, and a health of exactly 250 still counts as above.
// Events are raised only on a crossing, not on each hit below the threshold.
HealthThresholdMonitor::HealthThresholdMonitor(IDamagable& damagable, float thresholdProportion)
    : _threshold(damagable.MaxHealth() * thresholdProportion) {
  Listen(damagable.HealthChanged(), [this, &damagable] {
    const bool isAbove = damagable.Health() >= _threshold;
    if (_wasAboveThreshold && !isAbove) _droppedBelowThreshold.Raise();
    if (!_wasAboveThreshold && isAbove) _roseAboveThreshold.Raise();
    _wasAboveThreshold = damagable.Health() >= _threshold;  // a listener may have changed the health
  });
}

CruiserDamageMonitor::CruiserDamageMonitor(ICruiser& cruiser) {
  Listen(cruiser.Damaged(), [this] { _damaged.Raise(); });
  Listen(cruiser.BuildingMonitor().BuildingStarted(), [this](const BuildingStartedEventArgs& args) {
    // Each building is added as it starts, so damage during construction counts too. All of it
    // ends in the one event, which doesn't tell what was hit.
    Listen(args.StartedBuilding.Damaged(), [this] { _damaged.Raise(); });
  });
}

CruiserEventMonitor::CruiserEventMonitor(IHealthThresholdMonitor& healthThresholdMonitor,
                                         ICruiserDamageMonitor& damageMonitor, IPrioritisedSoundPlayer& soundPlayer,
                                         IDebouncer& damagedDebouncer)
    : _soundPlayer(soundPlayer), _damagedDebouncer(damagedDebouncer) {
  Listen(healthThresholdMonitor.DroppedBelowThreshold(), [this] {
    // The warning stays due until it has been played or the health has risen above the threshold
    // again.
    _isWarningDue = true;
    WarnIfDue();
  });
  Listen(healthThresholdMonitor.RoseAboveThreshold(), [this] { _isWarningDue = false; });
  Listen(damageMonitor.CruiserOrBuildingDamaged(), [this] { OnDamaged(); });
}

// If another announcement would drown out the warning, the warning waits for the next hit.
void CruiserEventMonitor::WarnIfDue() {
  if (!_isWarningDue || _soundPlayer.IsMasked(Events::Cruiser::SignificantlyDamaged)) return;
  _soundPlayer.PlaySound(Events::Cruiser::SignificantlyDamaged);
  _isWarningDue = false;
}

void CruiserEventMonitor::OnDamaged() {
  // The more serious warning goes first, so the check below already takes into account that it may
  // be playing.
  WarnIfDue();
  // A masked hit returns before it reaches the debouncer, so only hits that could be announced are
  // passed to it.
  if (_soundPlayer.IsMasked(Events::Cruiser::UnderAttack)) return;
  _damagedDebouncer.Debounce([this] { _soundPlayer.PlaySound(Events::Cruiser::UnderAttack); });
}

}  // namespace warfleet::battle
