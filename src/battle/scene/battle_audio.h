// The sounds of the battle as a whole: wind, music and announcements.
#pragma once

#include "battle/hulls/monitors.h"
#include "battle/hulls/visible_drones.h"
#include "battle/scene/music.h"
#include "core/deferrers.h"

namespace warfleet {
class IAudioSource;
class ICamera;
}  // namespace warfleet

namespace warfleet::battle {

class CameraCalculatorSettings;

// Plays the sound of the wind, which gets louder as the view widens.
class WindManager final : public IWindManager, public Listener {
 public:
  WindManager(IAudioSource& audioSource, const ICamera& camera, const CameraCalculatorSettings& cameraSettings);
  void Play() override;
  void Stop() override;
  void DisposeManagedState() override { StopListening(); }

 private:
  IAudioSource& _audioSource;
};

struct BattleAudioArgs {
  LayeredMusicPlayer& musicPlayer;
  ICruiser& playerCruiser;
  ICruiser& enemyCruiser;
  IDeferrer& deferrer;  // runs in game time
  ITime& time;
  const IBattleCompletionHandler& battleCompletionHandler;
  IPrioritisedSoundPlayer& announcer;
  IPrioritisedSoundPlayer& droneAnnouncer;  // silent in the tutorial
  const IDroneManagerMonitor& droneMonitor;
  SceneObject& popLimitReachedFeedback;  // shown while the player's fleet is full
  std::function<void()> showUltraWarning;
};

// Starts the music and announcements of a battle, and exists until its end. Each member may use those above it.
class AudioInitialiser final {
 public:
  explicit AudioInitialiser(const BattleAudioArgs& args) : _args(args) {}

 private:
  static constexpr float cruiserInDanger = 0.3f;                                // fraction of full health
  static constexpr float idleDronesPeriodInS = 20, announcementPeriodInS = 30;  // in real time
  const BattleAudioArgs _args;
  const ITimeSinceGameStartProvider& _realTime = _args.time.RealTimeSinceGameStartProvider();

  HealthThresholdMonitor _playerHealthMonitor{_args.playerCruiser, cruiserInDanger};
  HealthThresholdMonitor _enemyHealthMonitor{_args.enemyCruiser, cruiserInDanger};
  DangerMonitor _dangerMonitor{_args.deferrer, _args.playerCruiser, _args.enemyCruiser, _playerHealthMonitor,
                               _enemyHealthMonitor};
  LevelMusicPlayer _levelMusicPlayer{_args.musicPlayer, _dangerMonitor, _args.battleCompletionHandler,
                                     _args.playerCruiser, _args.enemyCruiser};

  Debouncer _idleDronesDebouncer{_realTime, idleDronesPeriodInS};
  DroneEventSoundPlayer _droneEventSoundPlayer{_args.droneMonitor, _args.droneAnnouncer, _idleDronesDebouncer};

  Debouncer _damageDebouncer{_realTime, announcementPeriodInS};
  CruiserDamageMonitor _damageMonitor{_args.playerCruiser};
  CruiserEventMonitor _cruiserEventMonitor{_playerHealthMonitor, _damageMonitor, _args.announcer, _damageDebouncer};

  Debouncer _ultrasDebouncer{_realTime, announcementPeriodInS};
  UltrasConstructionMonitor _ultrasConstructionMonitor{_args.enemyCruiser, _args.announcer, _ultrasDebouncer,
                                                       _args.showUltraWarning};

  Debouncer _populationDebouncer{_realTime, announcementPeriodInS};
  PopulationLimitAnnouncer _populationLimitAnnouncer{_args.playerCruiser.PopulationLimitMonitor(), _args.announcer,
                                                     _populationDebouncer, &_args.popLimitReachedFeedback};
};

}  // namespace warfleet::battle
