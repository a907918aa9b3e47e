/*
 * Builds the shared services of a battle and then those of each cruiser. The order is fixed: the
 * IFactoryProvider constructor makes what needs only the scene and context, Initialise adds the
 * drone monitor, pools and sound players, and only then can a CruiserSpecificFactories be
 * constructed, as it reads a sound player and the drone pool at once.
 */
#include "battle/factory_provider.h"

#include "battle/assembly.h"
#include "battle/buildables/aircraft/aircraft_provider.h"
#include "battle/buildables/boosts.h"
#include "battle/combat/target_chain.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/hulls/visible_drones.h"
#include "battle/updaters.h"
#include "core/deferrers.h"
#include "core/sound_players.h"
#include "data/content/static_prefab_keys.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

IFactoryProvider::IFactoryProvider(BattleContext& context, IPrefabFactory& prefabFactory,
                                   ISettingsManager* settingsManager)
    : _context(context), _prefabFactory(prefabFactory), _settingsManager(settingsManager) {
  Scene& scene = context.scene;
  // One scene object carries the services that are components: both deferrers and the updater
  // provider. The others are made through the scene or by helper functions.
  SceneObject& services = scene.AddObject("BattleServices");
  _targets = &scene.Make<TargetFactoriesProvider>(scene);
  _targetPositionPredictorFactory = MakeTargetPositionPredictorFactory(scene);
  _movementControllerFactory = MakeMovementControllerFactory(scene);
  _flightPointsProviderFactory = MakeFlightPointsProviderFactory(context);
  _boostFactory = &scene.Make<battle::BoostFactory>(scene);
  _deferrerProvider =
      &scene.Make<warfleet::DeferrerProvider>(services.Add<TimeScaleDeferrer>(), services.Add<RealTimeDeferrer>());
  _updaterProvider = &services.Add<battle::UpdaterProvider>();
  // Must follow the updater provider, whose per-frame updater it is given.
  _airspace = MakeAirspace(scene, _updaterProvider->PerFrameUpdater());
}

// Puts an AudioSource on a scene object of its own and returns it behind the IAudioSource
// interface, which the players work with.
static IAudioSource& MakeAudioSource(Scene& scene, const char* name, SoundKind kind) {
  AudioSource& source = scene.AddObject(name).Add<AudioSource>();
  source.kind = kind;
  return scene.Make<AudioSourceWF>(source);
}

// The pool gets a function that makes one source at a time. It holds references to scene and
// prefabFactory, so both must live as long as the pool.
static Pool<AudioSourcePoolable, AudioSourceActivationArgs>& MakeAudioSourcePool(Scene& scene,
                                                                                 IPrefabFactory& prefabFactory) {
  return scene.Make<Pool<AudioSourcePoolable, AudioSourceActivationArgs>>(
      [&scene, &prefabFactory]() -> AudioSourcePoolable& {
        // The template must have an AudioSource component, since Get looks for one on the new
        // object.
        AudioSource& source = prefabFactory.Create(data::StaticPrefabKeys::AudioSource).Get<AudioSource>();
        return scene.Make<AudioSourcePoolable>(scene.Make<AudioSourceWF>(source), scene);
      });
}

void IFactoryProvider::Initialise(IUIManager& uiManager) {
  // The monitor and the drone pool must share this one factory, so that the monitor is attached to
  // the factory that the pool's drones come from.
  auto& droneFactory = _context.scene.Make<DroneFactory>(_prefabFactory);
  _droneMonitor = &_context.scene.Make<battle::DroneMonitor>(droneFactory);
  // The sound players are still null at this point, so the code that makes the pools mustn't call
  // their getters.
  _pools.Initialise(*this, uiManager, droneFactory);
  _sound.Initialise(_context, _prefabFactory);
}

void IPoolProviders::Initialise(IFactoryProvider& factoryProvider, IUIManager& uiManager, DroneFactory& droneFactory) {
  Scene& scene = factoryProvider.Context().scene;
  _explosionPoolProvider = MakeExplosionPoolProvider(scene, factoryProvider.PrefabFactory());
  _shipDeathPoolProvider = MakeShipDeathPoolProvider(scene, factoryProvider.PrefabFactory());
  // This pool and the unit pool get the whole provider, while the two above need only the prefab
  // factory.
  _projectilePoolProvider = MakeProjectilePoolProvider(scene, factoryProvider);
  _unitPoolProvider = MakeUnitPoolProvider(scene, uiManager, factoryProvider);
  _dronePool = &scene.Make<Pool<DroneController, DroneActivationArgs>>(droneFactory);
}

void ISoundFactoryProvider::Initialise(const BattleContext& context, IPrefabFactory& prefabFactory) {
  Scene& scene = context.scene;
  // All players except the dummy share this fetcher.
  auto& soundFetcher = scene.Make<warfleet::SoundFetcher>();

  // The same limit sizes the pool and is passed to the player. If it is 10, the pool gets a
  // capacity of 10 before the first sound is played.
  const int maxSoundsAtOnce = context.rules.combat.maxSoundsAtOnce;
  auto& audioSourcePool = MakeAudioSourcePool(scene, prefabFactory);
  audioSourcePool.AddCapacity(maxSoundsAtOnce);
  _soundPlayer = &scene.Make<warfleet::SoundPlayer>(soundFetcher, audioSourcePool, maxSoundsAtOnce);

  // Interface sounds and alerts get separate sources, so each single-sound player has one to
  // itself.
  IAudioSource& uiSource = MakeAudioSource(scene, "UISoundsAudioSource", SoundKind::Interface);
  _uiSoundPlayer = &scene.Make<SingleSoundPlayer>(soundFetcher, uiSource);
  _dummySoundPlayer = &scene.Make<warfleet::DummySoundPlayer>();

  IAudioSource& alertSource = MakeAudioSource(scene, "PrioritisedSoundPlayerAudioSource", SoundKind::Alert);
  _prioritisedSoundPlayer =
      &scene.Make<warfleet::PrioritisedSoundPlayer>(scene.Make<SingleSoundPlayer>(soundFetcher, alertSource));
}

// The player is chosen once, in the initialiser list, by whether the faction belongs to the local
// side. Sound() must be initialised before this runs.
CruiserSpecificFactories::CruiserSpecificFactories(IFactoryProvider& factoryProvider, ICruiser& parentCruiser,
                                                   ICruiser& enemyCruiser,
                                                   IRankedTargetTracker& userChosenTargetTracker, Faction faction)
    : _buildableEffectsSoundPlayer(factoryProvider.Context().localSide.IsMine(faction)
                                       ? factoryProvider.Sound().PrioritisedSoundPlayer()
                                       : factoryProvider.Sound().DummySoundPlayer()) {
  const BattleContext& context = factoryProvider.Context();
  Scene& scene = context.scene;
  const bool isTutorial = context.rules.mode == GameMode::Tutorial;
  // The cruiser's own position comes first and the enemy's second. Swapping them would still
  // compile but would reverse the two sides.
  _aircraftProvider = &scene.Make<battle::AircraftProvider>(parentCruiser.Position(), enemyCruiser.Position(),
                                                            context.random, isTutorial);
  // Combines the shared boost factory with this cruiser's own boost providers.
  _turretStatsFactory = MakeTurretStatsFactory(scene, factoryProvider.BoostFactory(), _globalBoostProviders);
  _targets = &scene.Make<CruiserTargetFactoriesProvider>(factoryProvider, parentCruiser, enemyCruiser,
                                                         userChosenTargetTracker);
  // Both cruisers use the same drone pool, so the faction is passed along to tell their drones
  // apart.
  _droneFeedbackFactory =
      &scene.Make<battle::DroneFeedbackFactory>(factoryProvider.PoolProviders().DronePool(), faction, scene);
}

}  // namespace warfleet::battle
