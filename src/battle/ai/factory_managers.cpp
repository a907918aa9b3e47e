/*
 * Picks units by the number of drones and the threat levels, and keeps factories building them. A
 * chooser works out its choice when it is created and again at each event it listens to, stores it
 * and reports a change. FactoryManager reads the stored choice whenever a factory needs a unit,
 * and the change event lets it restart factories that had nothing to build. FactoryManagerFactory
 * collects the prefabs, then makes the chooser before the manager, because the manager keeps a
 * reference to it.
 */
#include "battle/ai/factory_managers.h"

#include "battle/buildables/units/unit_factories.h"
#include "battle/factories.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/game_model.h"
#include "engine/base/random.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

using UnitTemplate = IBuildableWrapper<IUnit>;

// Stores the new choice before raising the event, because FactoryManager calls ChosenUnit() again
// while handling it. Null is a valid choice and is reported like any other change.
void UnitChooser::SetChosenUnit(const UnitTemplate* unit) {
  if (unit == _chosenUnit) return;
  _chosenUnit = unit;
  _chosenUnitChanged.Raise();
}

MostExpensiveUnitChooser::MostExpensiveUnitChooser(std::vector<const UnitTemplate*> units, IDroneManager& droneManager)
    : _units(std::move(units)), _droneManager(droneManager) {
  Listen(droneManager.DroneNumChanged(), [this] { ChooseUnit(); });
  ChooseUnit();
}

// Keeps the best affordable unit found so far. With 6 drones and units that require 2, 6 and 8, it
// skips the 8 and picks the 6. If the list is empty or nothing is affordable, the choice becomes
// null.
void MostExpensiveUnitChooser::ChooseUnit() {
  const UnitTemplate* mostExpensive = nullptr;
  for (const UnitTemplate* unit : _units) {
    const int numOfDrones = unit->Buildable().NumOfDronesRequired();
    if (numOfDrones > _droneManager.NumOfDrones()) continue;
    // The comparison must stay strict: with >=, the last of several equally expensive units would
    // win.
    if (!mostExpensive || numOfDrones > mostExpensive->Buildable().NumOfDronesRequired()) mostExpensive = unit;
  }
  SetChosenUnit(mostExpensive);
}

AircraftUnitChooser::AircraftUnitChooser(const AircraftChoice& planes, IDroneManager& droneManager,
                                         const IThreatMonitor& airThreatMonitor,
                                         const IThreatMonitor& navalThreatMonitor, ThreatLevel threatLevelThreshold,
                                         Random& random)
    : _planes(planes),
      _droneManager(droneManager),
      _airThreatMonitor(airThreatMonitor),
      _navalThreatMonitor(navalThreatMonitor),
      _threatLevelThreshold(threatLevelThreshold),
      _random(random) {
  // Each of these events makes a new choice, with a new random roll if neither threat is high.
  // Between events the choice stands, so a factory that finishes several units in that time
  // repeats the same aircraft.
  Listen(droneManager.DroneNumChanged(), [this] { ChooseUnit(); });
  Listen(airThreatMonitor.ThreatLevelChanged(), [this] { ChooseUnit(); });
  Listen(navalThreatMonitor.ThreatLevelChanged(), [this] { ChooseUnit(); });
  ChooseUnit();
}

// Falls back in two steps. With 4 drones, a desired plane that requires 6 and a defaultPlane that
// requires 4, the default is chosen; with 3 drones, the choice is null.
void AircraftUnitChooser::ChooseUnit() {
  const UnitTemplate& desired = ChooseDesiredUnit();
  if (CanAffordUnit(desired)) {
    // This is the address of the prefab, not of a field in _planes. Fields that share a prefab
    // count as the same choice, so switching between them raises no event.
    SetChosenUnit(&desired);
  } else if (CanAffordUnit(_planes.defaultPlane)) {
    SetChosenUnit(&_planes.defaultPlane);
  } else {
    SetChosenUnit(nullptr);
  }
}

const UnitTemplate& AircraftUnitChooser::ChooseDesiredUnit() const {
  const bool isAirThreatHigh = _airThreatMonitor.CurrentThreatLevel() >= _threatLevelThreshold;
  const bool isNavalThreatHigh = _navalThreatMonitor.CurrentThreatLevel() >= _threatLevelThreshold;
  if (isAirThreatHigh && isNavalThreatHigh) return _random.Bool() ? _planes.antiAirPlane : _planes.antiNavalPlane;
  if (isAirThreatHigh) return _planes.antiAirPlane;
  if (isNavalThreatHigh) return _planes.antiNavalPlane;

  constexpr int lategamePlanes = 13, bombers = 6, gunships = 1;  // how many of 20 aircraft, on average
  // The limits are cumulative, so the checks must keep this order: 0 to 12 gives lategamePlane, 13
  // to 18 stratBomber and 19 broadswordGunship.
  const int roll = _random.Below(lategamePlanes + bombers + gunships);
  if (roll < lategamePlanes) return _planes.lategamePlane;
  if (roll < lategamePlanes + bombers) return _planes.stratBomber;
  return _planes.broadswordGunship;
}

bool AircraftUnitChooser::CanAffordUnit(const UnitTemplate& unit) const {
  return _droneManager.NumOfDrones() >= unit.Buildable().NumOfDronesRequired();
}

FactoryManager::FactoryManager(UnitCategory factoryUnitCategory, ICruiserController& friendlyCruiser,
                               const IUnitChooser& unitChooser)
    : _unitChooser(unitChooser) {
  // A factory joins when its construction starts, so it is already known when it completes. For a
  // building that isn't a factory the cast gives null, and it is ignored.
  Listen(friendlyCruiser.BuildingStarted(), [this, factoryUnitCategory](const BuildingStartedEventArgs& args) {
    IFactory* const factory = dynamic_cast<IFactory*>(&args.StartedBuilding);
    if (factory && factory->GetUnitCategory() == factoryUnitCategory) Manage(*factory);
  });
  Listen(unitChooser.ChosenUnitChanged(), [this] { StartIdleFactories(); });
}

void FactoryManager::Manage(IFactory& factory) {
  _factories.push_back(&factory);
  Listen(factory.CompletedBuildable(), [this, &factory] { StartBuildingUnit(factory); });
  Listen(factory.UnitCompleted(), [this, &factory] { StartBuildingUnit(factory); });
  Listen(factory.Destroyed(), [this, &factory] { std::erase(_factories, &factory); });
}

void FactoryManager::StartIdleFactories() {
  // Loops over a copy, so that a factory leaving _factories during these calls can't invalidate
  // the iteration.
  for (IFactory* factory : std::vector(_factories)) {
    // Factories still under construction are on the list too, so the state must be checked. A
    // factory that is busy with a unit keeps it and gets the new choice after UnitCompleted.
    const bool isIdle = factory->GetBuildableState() == BuildableState::Completed && !factory->UnitWrapper();
    if (isIdle) StartBuildingUnit(*factory);
  }
}

void FactoryManager::StartBuildingUnit(IFactory& factory) {
  if (const UnitTemplate* const unit = _unitChooser.ChosenUnit()) {
    factory.StartBuildingUnit(*unit);
  } else {
    // Nothing is affordable now. Once the chooser reports a unit, StartIdleFactories can start
    // this factory again, provided that it holds no unit by then.
    factory.StopBuildingUnit();
  }
}

FactoryManager& FactoryManagerFactory::CreateNavalFactoryManager(ICruiserController& aiCruiser) const {
  Scene& scene = factoryProvider.Context().scene;
  std::vector<const UnitTemplate*> ships;
  // The list is fixed here, so ships unlocked after this call don't become choices.
  for (const data::UnitKey& key : gameModel.GetUnlockedUnits(UnitCategory::Naval)) {
    ships.push_back(&factoryProvider.PrefabFactory().GetUnitWrapperPrefab(key));
  }
  const IUnitChooser& chooser = scene.Make<MostExpensiveUnitChooser>(std::move(ships), aiCruiser.DroneManager());
  return scene.Make<FactoryManager>(UnitCategory::Naval, aiCruiser, chooser);
}

static const UnitTemplate& UnitIfUnlocked(const FactoryManagerFactory& factory, const data::UnitKey& key,
                                          const UnitTemplate& otherwise) {
  return factory.gameModel.IsUnitUnlocked(key) ? factory.factoryProvider.PrefabFactory().GetUnitWrapperPrefab(key)
                                               : otherwise;
}

// Fills every field, using fallbacks for what is locked, so the chooser needs no checks.
// lategamePlane must be found first, because two other fields fall back to it. With 25 levels
// completed and both Zedovavudo and StratBomber locked, every random roll gives SteamCopter; with
// 24, every one gives Bomber.
AircraftChoice FactoryManagerFactory::FindAircraft() const {
  using Units = data::StaticPrefabKeys::Units;
  constexpr int levelsBeforeSteamCopter = 25;  // the computer gets it earlier than the player
  IPrefabFactory& prefabs = factoryProvider.PrefabFactory();
  const UnitTemplate& defaultPlane = prefabs.GetUnitWrapperPrefab(Units::Bomber);
  const bool hasSteamCopter = gameModel.NumOfLevelsCompleted() >= levelsBeforeSteamCopter;
  const UnitTemplate& lategamePlane = hasSteamCopter ? prefabs.GetUnitWrapperPrefab(Units::SteamCopter) : defaultPlane;
  return {.defaultPlane = defaultPlane,
          .lategamePlane = lategamePlane,
          .antiAirPlane = UnitIfUnlocked(*this, Units::Fighter, defaultPlane),
          .antiNavalPlane = UnitIfUnlocked(*this, Units::Gunship, defaultPlane),
          .broadswordGunship = UnitIfUnlocked(*this, Units::Zedovavudo, lategamePlane),
          .stratBomber = UnitIfUnlocked(*this, Units::StratBomber, lategamePlane)};
}

FactoryManager& FactoryManagerFactory::CreateAirfactoryManager(ICruiserController& aiCruiser,
                                                               const ThreatMonitorFactory& threatMonitorFactory) const {
  const AircraftChoice planes = FindAircraft();
  const IThreatMonitor& airThreatMonitor = threatMonitorFactory.CreateAirThreatMonitor();
  const IThreatMonitor& navalThreatMonitor = threatMonitorFactory.CreateNavalThreatMonitor();
  BattleContext& context = factoryProvider.Context();
  // With High as the threshold, a Low threat doesn't affect the choice of aircraft.
  const IUnitChooser& chooser = context.scene.Make<AircraftUnitChooser>(
      planes, aiCruiser.DroneManager(), airThreatMonitor, navalThreatMonitor, ThreatLevel::High, context.random);
  return context.scene.Make<FactoryManager>(UnitCategory::Aircraft, aiCruiser, chooser);
}

}  // namespace warfleet::battle
