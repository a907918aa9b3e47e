// Services that battle objects share: one set per battle, and one per cruiser.
#pragma once

#include "battle/battle_context.h"
#include "battle/buildables/i_boosts.h"

namespace warfleet {
// Declarations are enough here, because this header uses these types only through pointers and
// references. Code that calls their members must include the full definitions.
class CaptainExo;
class IDeferrerProvider;
class ISettingsManager;
class ISingleSoundPlayer;
class ISoundPlayer;
class IPrioritisedSoundPlayer;
template <class TPoolable, class TArgs>
class Pool;
}  // namespace warfleet

namespace warfleet::battle {

class AircraftProvider;
class Airspace;
class Bodykit;
class DroneController;
class DroneFactory;
class Cruiser;
class CruiserTargetFactoriesProvider;
class ExplosionPoolProvider;
class IDroneFeedbackFactory;
class IDroneMonitor;
class IFlightPointsProviderFactory;
class IMovementControllerFactory;
class ITargetPositionPredictorFactory;
class ITurretStatsFactory;
class IUIManager;
class IUpdaterProvider;
class ProjectilePoolProvider;
class ShipDeathPoolProvider;
class TargetFactoriesProvider;
class UnitPoolProvider;
class VariantPrefab;
struct DroneActivationArgs;

// Holds references, so a handler that wants to keep either object must store its own pointer and
// mind its lifetime. Only Object may be changed; Prefab is const.
struct ObjectMadeEventArgs {
  SceneObject& Object;
  const SceneObject& Prefab;
};

// Creates the objects of a battle. Buildings and units are returned initialised.
class IPrefabFactory {
 public:
  virtual ~IPrefabFactory() = default;
  // Creation takes two steps: get the wrapper by key, then pass it to CreateBuilding. The wrapper
  // is const, so one lookup can serve many buildings.
  virtual const IBuildableWrapper<IBuilding>& GetBuildingWrapperPrefab(const IPrefabKey& key) = 0;
  virtual IBuilding& CreateBuilding(const IBuildableWrapper<IBuilding>& wrapper, IUIManager& uiManager,
                                    IFactoryProvider& factoryProvider) = 0;
  virtual const IBuildableWrapper<IUnit>& GetUnitWrapperPrefab(const IPrefabKey& key) = 0;
  virtual IUnit& CreateUnit(const IBuildableWrapper<IUnit>& wrapper, IUIManager& uiManager,
                            IFactoryProvider& factoryProvider) = 0;
  virtual const Cruiser& GetCruiserPrefab(const IPrefabKey& key) = 0;
  virtual Cruiser& CreateCruiser(const Cruiser& prefab) = 0;
  // Creates anything else (explosions, ship deaths, projectiles, drones) from its template. The caller must initialise
  // it.
  virtual SceneObject& Create(const IPrefabKey& key) = 0;
  virtual SceneObject& Prefab(const IPrefabKey& key) = 0;  // the shared template; don't change it
  // Raised when a new object is set up, before the caller gets it.
  virtual const Event<ObjectMadeEventArgs>& ObjectMade() const = 0;

  // Not virtual, unlike the functions above, so all implementations of the factory share the same
  // lookups.
  const CaptainExo& GetCaptainExo(const IPrefabKey& captainKey);
  const Bodykit& GetBodykit(const IPrefabKey& bodykitKey);
  const VariantPrefab& GetVariant(const IPrefabKey& variantKey);
};

// Groups the pools that both cruisers draw from. IFactoryProvider holds it by value and fills it
// in its own Initialise; until then the getters would dereference null pointers.
class IPoolProviders {
 public:
  // Receives the whole factoryProvider because the projectile and unit pools are made with it, so
  // the services from that object's constructor must exist by now.
  void Initialise(IFactoryProvider& factoryProvider, IUIManager& uiManager, DroneFactory& droneFactory);
  // The return type is qualified because the getter has the same name as the class and hides it in
  // this scope.
  battle::ExplosionPoolProvider& ExplosionPoolProvider() const { return *_explosionPoolProvider; }
  battle::ShipDeathPoolProvider& ShipDeathPoolProvider() const { return *_shipDeathPoolProvider; }
  battle::ProjectilePoolProvider& ProjectilePoolProvider() const { return *_projectilePoolProvider; }
  battle::UnitPoolProvider& UnitPoolProvider() const { return *_unitPoolProvider; }
  Pool<DroneController, DroneActivationArgs>& DronePool() const { return *_dronePool; }

 private:
  // Null until Initialise. Nothing here deletes the pools.
  battle::ExplosionPoolProvider* _explosionPoolProvider = nullptr;
  battle::ShipDeathPoolProvider* _shipDeathPoolProvider = nullptr;
  battle::ProjectilePoolProvider* _projectilePoolProvider = nullptr;
  battle::UnitPoolProvider* _unitPoolProvider = nullptr;
  Pool<DroneController, DroneActivationArgs>* _dronePool = nullptr;
};

// Holds the sound players of the battle. As with the pools, its getters may be used only after
// Initialise.
class ISoundFactoryProvider {
 public:
  // Needs the prefab factory because the audio sources in the pool are created from a template.
  void Initialise(const BattleContext& context, IPrefabFactory& prefabFactory);
  ISoundPlayer& SoundPlayer() const { return *_soundPlayer; }
  IPrioritisedSoundPlayer& PrioritisedSoundPlayer() const { return *_prioritisedSoundPlayer; }
  // Has the same interface as the prioritised player, so a caller can be given either one and
  // needs no check of its own.
  IPrioritisedSoundPlayer& DummySoundPlayer() const { return *_dummySoundPlayer; }
  ISingleSoundPlayer& UISoundPlayer() const { return *_uiSoundPlayer; }

 private:
  ISoundPlayer* _soundPlayer = nullptr;
  IPrioritisedSoundPlayer* _prioritisedSoundPlayer = nullptr;
  IPrioritisedSoundPlayer* _dummySoundPlayer = nullptr;
  ISingleSoundPlayer* _uiSoundPlayer = nullptr;
};

// The services that both cruisers share. There is one instance per battle.
class IFactoryProvider final {
 public:
  // Makes every service except the drone monitor, the pools and the sound players. Context and
  // prefabFactory are kept by reference and must outlive this object.
  IFactoryProvider(BattleContext& context, IPrefabFactory& prefabFactory, ISettingsManager* settingsManager = nullptr);
  // Creates the pools and the sound players. Must be called before any of them is used. Some pools need the user
  // interface.
  void Initialise(IUIManager& uiManager);

  battle::Airspace& Airspace() const { return *_airspace; }
  BattleContext& Context() const { return _context; }
  IBoostFactory& BoostFactory() const { return *_boostFactory; }
  IDeferrerProvider& DeferrerProvider() const { return *_deferrerProvider; }
  // Valid only after Initialise, unlike the services around it that the constructor makes.
  IDroneMonitor& DroneMonitor() const { return *_droneMonitor; }
  IFlightPointsProviderFactory& FlightPointsProviderFactory() const { return *_flightPointsProviderFactory; }
  IMovementControllerFactory& MovementControllerFactory() const { return *_movementControllerFactory; }
  IPoolProviders& PoolProviders() const { return _pools; }
  IPrefabFactory& PrefabFactory() const { return _prefabFactory; }
  ISoundFactoryProvider& Sound() const { return _sound; }
  ITargetPositionPredictorFactory& TargetPositionPredictorFactory() const { return *_targetPositionPredictorFactory; }
  TargetFactoriesProvider& Targets() const { return *_targets; }
  IUpdaterProvider& UpdaterProvider() const { return *_updaterProvider; }
  // Call this only if a settings manager was passed to the constructor, where the default is null.
  ISettingsManager& SettingsManager() const { return *_settingsManager; }

 private:
  BattleContext& _context;
  IPrefabFactory& _prefabFactory;
  ISettingsManager* _settingsManager;
  // This pointer and those down to _airspace have no initial value, so the constructor must set
  // each of them. A new service added here needs its line there too.
  TargetFactoriesProvider* _targets;
  ITargetPositionPredictorFactory* _targetPositionPredictorFactory;
  IMovementControllerFactory* _movementControllerFactory;
  IFlightPointsProviderFactory* _flightPointsProviderFactory;
  IBoostFactory* _boostFactory;
  IDeferrerProvider* _deferrerProvider;
  IUpdaterProvider* _updaterProvider;
  battle::Airspace* _airspace;
  // Null at first because it is made in Initialise, together with the drone factory it depends on.
  IDroneMonitor* _droneMonitor = nullptr;
  // Mutable because the const getters return non-const references to these two members. The
  // pointers above don't need it, as const doesn't extend to what they point to.
  mutable IPoolProviders _pools;
  mutable ISoundFactoryProvider _sound;
};
using FactoryProvider = IFactoryProvider;

// The services that a cruiser passes to everything it builds. There is one instance per cruiser.
class ICruiserSpecificFactories {
 public:
  virtual ~ICruiserSpecificFactories() = default;
  // Pure virtual throughout, so code that builds for a cruiser depends on this interface and not
  // on how the services are made.
  virtual battle::AircraftProvider& AircraftProvider() const = 0;
  virtual IPrioritisedSoundPlayer& BuildableEffectsSoundPlayer() const = 0;  // silent for the opponent's cruiser
  virtual IDroneFeedbackFactory& DroneFeedbackFactory() const = 0;
  // Kept per cruiser, so the boosts of one side stay apart from those of the other.
  virtual battle::GlobalBoostProviders& GlobalBoostProviders() const = 0;
  virtual ITurretStatsFactory& TurretStatsFactory() const = 0;
  // Differs from IFactoryProvider::Targets, which both cruisers share: this one is built with a
  // cruiser, its enemy and the tracker of the user's chosen target.
  virtual CruiserTargetFactoriesProvider& Targets() const = 0;
};

}  // namespace warfleet::battle
