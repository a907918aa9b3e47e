/*
 * Rates how dangerous the player's factories and buildings are and reports when the rating
 * changes. The monitors watch buildings from the moment they are started, add up drones or build
 * progress, and let a ThreatEvaluator turn the sum into a level. BaseThreatMonitor stores the
 * level and raises the event. Factory threats also pass through a DelayedThreatMonitor, which
 * holds back changes that don't last, while rocket and stealth threats are reported directly.
 */
#include "battle/ai/threats.h"

#include "battle/buildables/turrets/turret_buildings.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/factories.h"
#include "battle/hulls/fog.h"
#include "core/deferrers.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

// The limit itself counts as High. With a limit of 6, a value of 0 gives None, 5 gives Low and 6
// gives High.
ThreatLevel ThreatEvaluator::FindThreatLevel(float value) const {
  if (value <= 0) return ThreatLevel::None;
  return value >= valueRequiredForHighThreatLevel ? ThreatLevel::High : ThreatLevel::Low;
}

void BaseThreatMonitor::SetCurrentThreatLevel(ThreatLevel threatLevel) {
  if (threatLevel == _currentThreatLevel) return;
  // Must be set before the event, because listeners read CurrentThreatLevel() while handling it.
  _currentThreatLevel = threatLevel;
  _threatLevelChanged.Raise();
}

FactoryThreatMonitor::FactoryThreatMonitor(ICruiserController& enemyCruiser, ThreatEvaluator threatEvaluator,
                                           UnitCategory threatCategory)
    : _threatEvaluator(threatEvaluator) {
  Listen(enemyCruiser.BuildingStarted(), [this, threatCategory](const BuildingStartedEventArgs& args) {
    IFactory* const factory = dynamic_cast<IFactory*>(&args.StartedBuilding);
    if (factory && factory->GetUnitCategory() == threatCategory) Watch(*factory);
  });
}

void FactoryThreatMonitor::Watch(IFactory& factory) {
  // The subscriptions are stored with the factory they belong to, so erasing the entry in
  // StopWatching removes them too.
  _factories.push_back({.factory = &factory,
                        .droneNumChanged = factory.DroneNumChanged().Subscribe([this] { EvaluateThreatLevel(); }),
                        .destroyed = factory.Destroyed().Subscribe([this, &factory] { StopWatching(factory); })});
  // The factory may already have drones, and no event would report those.
  EvaluateThreatLevel();
}

void FactoryThreatMonitor::StopWatching(const IFactory& factory) {
  std::erase_if(_factories, [&](const WatchedFactory& watched) { return watched.factory == &factory; });
  // The drones of the destroyed factory no longer count, so the level can fall here.
  EvaluateThreatLevel();
}

// Adds up all watched factories, so two with 3 drones each are as threatening as one with 6.
void FactoryThreatMonitor::EvaluateThreatLevel() {
  int numOfDrones = 0;
  for (const WatchedFactory& watched : _factories) numOfDrones += watched.factory->NumOfDrones();
  SetCurrentThreatLevel(_threatEvaluator.FindThreatLevel(static_cast<float>(numOfDrones)));
}

BuildingThreatMonitor::BuildingThreatMonitor(ICruiserController& enemyCruiser, ThreatEvaluator threatEvaluator,
                                             bool (*isThreat)(const IBuilding&))
    : _threatEvaluator(threatEvaluator) {
  Listen(enemyCruiser.BuildingStarted(), [this, isThreat](const BuildingStartedEventArgs& args) {
    if (isThreat(args.StartedBuilding)) Watch(args.StartedBuilding);
  });
}

// Doesn't evaluate the level yet: a building that has just been started triggers that when it is
// half built, completed or destroyed.
void BuildingThreatMonitor::Watch(IBuilding& building) {
  _buildings.push_back({.building = &building,
                        .progress = building.BuildableProgress().Subscribe([this, &building] { OnProgress(building); }),
                        .completed = building.CompletedBuildable().Subscribe([this] { EvaluateThreatLevel(); }),
                        .destroyed = building.Destroyed().Subscribe([this, &building] { StopWatching(building); })});
}

void BuildingThreatMonitor::StopWatching(const IBuilding& building) {
  std::erase_if(_buildings, [&](const WatchedBuilding& watched) { return watched.building == &building; });
  EvaluateThreatLevel();
}

// Progress is reported in every frame, so this stops listening as soon as the building is half built.
void BuildingThreatMonitor::OnProgress(const IBuilding& building) {
  constexpr float buildProgressConsideredThreat = 0.5f;
  if (building.BuildProgress() < buildProgressConsideredThreat) return;
  // Finds the entry by its building, because entries move within the vector as others are added or
  // erased. Only the progress subscription ends; completion and destruction are still reported.
  for (WatchedBuilding& watched : _buildings) {
    if (watched.building == &building) watched.progress.End();
  }
  EvaluateThreatLevel();
}

void BuildingThreatMonitor::EvaluateThreatLevel() {
  float progress = 0;
  // Buildings that are less than half built count as well once something triggers the sum. If a
  // destroyed building leaves another at 0.2, the level becomes Low with a limit of 0.5.
  for (const WatchedBuilding& watched : _buildings) progress += watched.building->BuildProgress();
  SetCurrentThreatLevel(_threatEvaluator.FindThreatLevel(progress));
}

// Adopts a level only if no newer change has come during the delay. If the core turns High at 10 s
// and Low at 11 s, with a delay of more than a second, the High is dropped and Low is adopted when
// its own delay ends.
DelayedThreatMonitor::DelayedThreatMonitor(const IThreatMonitor& core, const Clock& clock, IDeferrer& deferrer,
                                           float delayInS) {
  Listen(core.ThreatLevelChanged(), [this, &core, &clock, &deferrer, delayInS] {
    // The time tells apart two changes to the same level. For High, Low, High in quick succession,
    // the first High doesn't match the last one, so the delay counts from the last change.
    const ThreatChangeSnapshot snapshot{core.CurrentThreatLevel(), clock.Time()};
    _lastThreatChange = snapshot;
    const auto adoptIfUnchanged = [this, snapshot] {
      if (snapshot == _lastThreatChange) SetCurrentThreatLevel(snapshot.threatLevel);
    };
    deferrer.Defer(*this, adoptIfUnchanged, delayInS);
  });
}

IThreatMonitor& ThreatMonitorFactory::CreateFactoryThreatMonitor(UnitCategory threatCategory) const {
  constexpr ThreatEvaluator highThreatDroneNum{6};
  Scene& scene = _factoryProvider.Context().scene;
  // The scene makes both monitors. The delayed one listens to the core and reads its level at each
  // change, so the core must exist as long as it does.
  const auto& core = scene.Make<FactoryThreatMonitor>(_playerCruiser, highThreatDroneNum, threatCategory);
  return scene.Make<DelayedThreatMonitor>(core, scene.GetClock(), _factoryProvider.DeferrerProvider().Deferrer());
}

IThreatMonitor& ThreatMonitorFactory::CreateAirThreatMonitor() const {
  return CreateFactoryThreatMonitor(UnitCategory::Aircraft);
}
IThreatMonitor& ThreatMonitorFactory::CreateNavalThreatMonitor() const {
  return CreateFactoryThreatMonitor(UnitCategory::Naval);
}

// Equal to buildProgressConsideredThreat, so a single building makes the threat High as soon as it
// is half built.
constexpr ThreatEvaluator HighThreatBuildProgress{0.5f};

IThreatMonitor& ThreatMonitorFactory::CreateRocketThreatMonitor() const {
  return _factoryProvider.Context().scene.Make<BuildingThreatMonitor>(
      _playerCruiser, HighThreatBuildProgress, [](const IBuilding& building) {
        const auto* const turret = dynamic_cast<const TurretController*>(&building);
        return turret && turret->IsRocketThreat();
      });
}

IThreatMonitor& ThreatMonitorFactory::CreateStealthThreatMonitor() const {
  return _factoryProvider.Context().scene.Make<BuildingThreatMonitor>(
      _playerCruiser, HighThreatBuildProgress,
      [](const IBuilding& building) { return dynamic_cast<const IStealthGenerator*>(&building) != nullptr; });
}

}  // namespace warfleet::battle
