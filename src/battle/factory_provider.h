// Joins the services of a battle.
#pragma once

#include "battle/factories.h"
#include "core/fetchers.h"
#include "engine/scene_object.h"

namespace warfleet::battle {

class DroneFactory;
class IRankedTargetTracker;

class FactoryProvider final : public IFactoryProvider, public IPoolProviders, public ISoundFactoryProvider {
 public:
  FactoryProvider(BattleContext& context, IPrefabFactory& prefabFactory, ISettingsManager* settingsManager = nullptr);
  // The pools of units need the interface; nothing else is asked for before.
  void Initialise(IUIManager& uiManager);

  BattleContext& Context() const override { return _context; }
  IBoostFactory& BoostFactory() const override { return *_boostFactory; }
  IDeferrerProvider& DeferrerProvider() const override { return *_deferrerProvider; }
  IDroneMonitor& DroneMonitor() const override { return *_droneMonitor; }
  IFlightPointsProviderFactory& FlightPointsProviderFactory() const override { return *_flightPointsProviderFactory; }
  IMovementControllerFactory& MovementControllerFactory() const override { return *_movementControllerFactory; }
  IPoolProviders& PoolProviders() const override { return const_cast<FactoryProvider&>(*this); }
  IPrefabFactory& PrefabFactory() const override { return _prefabFactory; }
  ISoundFactoryProvider& Sound() const override { return const_cast<FactoryProvider&>(*this); }
  ITargetPositionPredictorFactory& TargetPositionPredictorFactory() const override { return *_targetPositionPredictorFactory; }
  ITargetFactoriesProvider& Targets() const override { return *_targets; }
  IUpdaterProvider& UpdaterProvider() const override { return *_updaterProvider; }
  ISettingsManager& SettingsManager() const override { return *_settingsManager; }

  battle::ExplosionPoolProvider& ExplosionPoolProvider() const override { return *_explosionPoolProvider; }
  battle::ShipDeathPoolProvider& ShipDeathPoolProvider() const override { return *_shipDeathPoolProvider; }
  battle::ProjectilePoolProvider& ProjectilePoolProvider() const override { return *_projectilePoolProvider; }
  battle::UnitPoolProvider& UnitPoolProvider() const override { return *_unitPoolProvider; }
  Pool<DroneController, DroneActivationArgs>& DronePool() const override { return *_dronePool; }

  ISoundFetcher& SoundFetcher() const override { return const_cast<warfleet::SoundFetcher&>(_soundFetcher); }
  ISoundPlayer& SoundPlayer() const override { return *_soundPlayer; }
  IPrioritisedSoundPlayer& PrioritisedSoundPlayer() const override { return *_prioritisedSoundPlayer; }
  IPrioritisedSoundPlayer& DummySoundPlayer() const override { return *_dummySoundPlayer; }
  ISingleSoundPlayer& UISoundPlayer() const override { return *_uiSoundPlayer; }

 private:
  BattleContext& _context;
  IPrefabFactory& _prefabFactory;
  ISettingsManager* _settingsManager;
  warfleet::SoundFetcher _soundFetcher;

  ITargetFactoriesProvider* _targets;
  ITargetPositionPredictorFactory* _targetPositionPredictorFactory;
  IMovementControllerFactory* _movementControllerFactory;
  IFlightPointsProviderFactory* _flightPointsProviderFactory;
  IBoostFactory* _boostFactory;
  IDeferrerProvider* _deferrerProvider;
  IUpdaterProvider* _updaterProvider;

  IDroneMonitor* _droneMonitor = nullptr;
  battle::ExplosionPoolProvider* _explosionPoolProvider = nullptr;
  battle::ShipDeathPoolProvider* _shipDeathPoolProvider = nullptr;
  battle::ProjectilePoolProvider* _projectilePoolProvider = nullptr;
  battle::UnitPoolProvider* _unitPoolProvider = nullptr;
  Pool<DroneController, DroneActivationArgs>* _dronePool = nullptr;
  ISoundPlayer* _soundPlayer = nullptr;
  IPrioritisedSoundPlayer* _prioritisedSoundPlayer = nullptr;
  IPrioritisedSoundPlayer* _dummySoundPlayer = nullptr;
  ISingleSoundPlayer* _uiSoundPlayer = nullptr;
};

class CruiserSpecificFactories final : public ICruiserSpecificFactories {
 public:
  CruiserSpecificFactories(IFactoryProvider& factoryProvider, ICruiser& parentCruiser, ICruiser& enemyCruiser,
                           IRankedTargetTracker& userChosenTargetTracker, Faction faction);
  battle::AircraftProvider& AircraftProvider() const override { return *_aircraftProvider; }
  IPrioritisedSoundPlayer& BuildableEffectsSoundPlayer() const override { return _buildableEffectsSoundPlayer; }
  IDroneFeedbackFactory& DroneFeedbackFactory() const override { return *_droneFeedbackFactory; }
  battle::GlobalBoostProviders& GlobalBoostProviders() const override { return _globalBoostProviders; }
  ITurretStatsFactory& TurretStatsFactory() const override { return *_turretStatsFactory; }
  ICruiserTargetFactoriesProvider& Targets() const override { return *_targets; }

 private:
  battle::AircraftProvider* _aircraftProvider;
  mutable battle::GlobalBoostProviders _globalBoostProviders;
  ITurretStatsFactory* _turretStatsFactory;
  IPrioritisedSoundPlayer& _buildableEffectsSoundPlayer;
  ICruiserTargetFactoriesProvider* _targets;
  IDroneFeedbackFactory* _droneFeedbackFactory;
};

}  // namespace warfleet::battle
