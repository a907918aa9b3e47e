// The services that battle objects share: one set a battle, one set a cruiser.
#pragma once

#include "battle/battle_context.h"
#include "battle/buildables/i_boosts.h"

namespace warfleet {
class AudioClip;
class CaptainExo;
class IDebouncer;
class IDeferrer;
class IDeferrerProvider;
class ISettingsManager;
class ISingleSoundPlayer;
class ISoundFetcher;
class ISoundPlayer;
class IPrioritisedSoundPlayer;
template <class TPoolable, class TArgs>
class Pool;
}  // namespace warfleet

namespace warfleet::battle {

class AircraftProvider;
class Bodykit;
class DroneController;
class Cruiser;
class ExplosionPoolProvider;
class ICruiserTargetFactoriesProvider;
class IDroneFeedbackFactory;
class IDroneMonitor;
class IExplosion;
class IFlightPointsProviderFactory;
class IMovementControllerFactory;
class IShipDeath;
class ITargetFactoriesProvider;
class ITargetPositionPredictorFactory;
class ITurretStatsFactory;
class IUIManager;
class IUpdaterProvider;
class ProjectilePoolProvider;
class ShipDeathPoolProvider;
class UnitPoolProvider;
class VariantPrefab;
struct DroneActivationArgs;

// Makes every object of a battle, always for an owner, at once, and sets it up exactly once.
class IPrefabFactory {
 public:
  virtual ~IPrefabFactory() = default;
  virtual const IBuildableWrapper<IBuilding>& GetBuildingWrapperPrefab(const IPrefabKey& key) = 0;
  virtual IBuilding& CreateBuilding(const IBuildableWrapper<IBuilding>& wrapper, IUIManager& uiManager, IFactoryProvider& factoryProvider) = 0;
  virtual const IBuildableWrapper<IUnit>& GetUnitWrapperPrefab(const IPrefabKey& key) = 0;
  virtual IUnit& CreateUnit(const IBuildableWrapper<IUnit>& wrapper, IUIManager& uiManager, IFactoryProvider& factoryProvider) = 0;
  virtual const Cruiser& GetCruiserPrefab(const IPrefabKey& key) = 0;
  virtual Cruiser& CreateCruiser(const Cruiser& prefab) = 0;
  // Others are made from their template alone: explosions, ship deaths, projectiles, drones. The caller initialises them.
  virtual SceneObject& Create(const IPrefabKey& key) = 0;
  virtual SceneObject& Prefab(const IPrefabKey& key) = 0;  // the shared template, to be read only

  const CaptainExo& GetCaptainExo(const IPrefabKey& captainKey);
  const Bodykit& GetBodykit(const IPrefabKey& bodykitKey);
  const VariantPrefab& GetVariant(const IPrefabKey& variantKey);
};

class IPoolProviders {
 public:
  virtual ~IPoolProviders() = default;
  virtual battle::ExplosionPoolProvider& ExplosionPoolProvider() const = 0;
  virtual battle::ShipDeathPoolProvider& ShipDeathPoolProvider() const = 0;
  virtual battle::ProjectilePoolProvider& ProjectilePoolProvider() const = 0;
  virtual battle::UnitPoolProvider& UnitPoolProvider() const = 0;
  virtual Pool<DroneController, DroneActivationArgs>& DronePool() const = 0;
};

class ISoundFactoryProvider {
 public:
  virtual ~ISoundFactoryProvider() = default;
  virtual ISoundFetcher& SoundFetcher() const = 0;
  virtual ISoundPlayer& SoundPlayer() const = 0;
  virtual IPrioritisedSoundPlayer& PrioritisedSoundPlayer() const = 0;
  virtual IPrioritisedSoundPlayer& DummySoundPlayer() const = 0;
  virtual ISingleSoundPlayer& UISoundPlayer() const = 0;
};

// One for the whole battle; both cruisers see the same.
class IFactoryProvider {
 public:
  virtual ~IFactoryProvider() = default;
  virtual BattleContext& Context() const = 0;
  virtual IBoostFactory& BoostFactory() const = 0;
  virtual IDeferrerProvider& DeferrerProvider() const = 0;
  virtual IDroneMonitor& DroneMonitor() const = 0;
  virtual IFlightPointsProviderFactory& FlightPointsProviderFactory() const = 0;
  virtual IMovementControllerFactory& MovementControllerFactory() const = 0;
  virtual IPoolProviders& PoolProviders() const = 0;
  virtual IPrefabFactory& PrefabFactory() const = 0;
  virtual ISoundFactoryProvider& Sound() const = 0;
  virtual ITargetPositionPredictorFactory& TargetPositionPredictorFactory() const = 0;
  virtual ITargetFactoriesProvider& Targets() const = 0;
  virtual IUpdaterProvider& UpdaterProvider() const = 0;
  virtual ISettingsManager& SettingsManager() const = 0;
};

// One for each cruiser, handed to all that it builds.
class ICruiserSpecificFactories {
 public:
  virtual ~ICruiserSpecificFactories() = default;
  virtual battle::AircraftProvider& AircraftProvider() const = 0;
  virtual IPrioritisedSoundPlayer& BuildableEffectsSoundPlayer() const = 0;  // silent for the opponent
  virtual IDroneFeedbackFactory& DroneFeedbackFactory() const = 0;
  virtual battle::GlobalBoostProviders& GlobalBoostProviders() const = 0;
  virtual ITurretStatsFactory& TurretStatsFactory() const = 0;
  virtual ICruiserTargetFactoriesProvider& Targets() const = 0;
};

}  // namespace warfleet::battle
