// Boosts: providers (hull perks, local boosters, control towers) multiply the performance of their consumers.
#pragma once

#include "core/observable.h"
#include "engine/base/event.h"

namespace warfleet::battle {

class IBoostConsumer;

class IBoostProvider {
 public:
  virtual ~IBoostProvider() = default;
  virtual float BoostMultiplier() const = 0;
  virtual void AddBoostConsumer(IBoostConsumer& consumer) = 0;
  virtual void RemoveBoostConsumer(IBoostConsumer& consumer) = 0;
};
using BoostProviders = ObservableCollection<IBoostProvider*>;

class IBoostConsumer {
 public:
  virtual ~IBoostConsumer() = default;
  virtual float CumulativeBoost() const = 0;
  virtual const Event<>& BoostChanged() const = 0;
  virtual void AddBoostProvider(IBoostProvider& provider) = 0;
  virtual void RemoveBoostProvider(IBoostProvider& provider) = 0;
};

class IBoostable {
 public:
  virtual ~IBoostable() = default;
  virtual float BoostMultiplier() const = 0;
  virtual void SetBoostMultiplier(float multiplier) = 0;
};

// Boostables that share the same lists of providers.
class IBoostableGroup {
 public:
  virtual ~IBoostableGroup() = default;
  virtual const Event<>& BoostChanged() const = 0;
  virtual void AddBoostable(IBoostable& boostable) = 0;
  virtual bool RemoveBoostable(IBoostable& boostable) = 0;
  virtual void AddBoostProvidersList(BoostProviders& providers) = 0;
  virtual void CleanUp() = 0;
};

class IBoostFactory {
 public:
  virtual ~IBoostFactory() = default;
  virtual IBoostConsumer& CreateBoostConsumer() = 0;
  virtual IBoostProvider& CreateBoostProvider(float boostMultiplier) = 0;
  virtual IBoostableGroup& CreateBoostableGroup() = 0;
  virtual IBoostable& CreateBoostable() = 0;
};

struct BuildingBuildRateBoostProviders {
  BoostProviders DefensivesProviders, OffensivesProviders, TacticalsProviders, ShieldsProviders, UltrasProviders,
      AirFactoryProviders, NavalFactoryProviders, RocketBuildingsProviders, DroneBuildingsProviders,
      AllBuildingsProviders, TacticalUltrasProviders;
};
struct UnitBuildRateBoostProviders {
  BoostProviders AircraftProviders, ShipProviders;
};

// The names by which templates refer to lists of boost providers.
enum class Boost {
  None,
  DefenseFireRate,
  OffenseFireRate,
  RocketBuildingsFireRate,
  ShieldRechargeRate,
  // Construction speed:
  Defensives,
  Offensives,
  Tacticals,
  Shields,
  Ultras,
  AirFactories,
  NavalFactories,
  RocketBuildings,
  DroneBuildings,
  AllBuildings,
  TacticalUltras,
  Aircraft,
  Ships,
};

// The boosts that apply to a whole cruiser. Hull perks are added to these lists.
struct GlobalBoostProviders {
  BoostProviders AircraftBoostProviders, DefenseFireRateBoostProviders, OffenseFireRateBoostProviders,
      TurretAccuracyBoostProviders, ShieldRechargeRateBoostProviders, RocketBuildingsFireRateBoostProviders;
  BuildingBuildRateBoostProviders BuildingBuildRate;
  UnitBuildRateBoostProviders UnitBuildRate;
  BoostProviders DummyBoostProviders;  // always empty

  BoostProviders& Of(Boost boost);
};

}  // namespace warfleet::battle
