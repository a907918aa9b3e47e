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

// Starts the battle's music and announcements, and lives as long as the battle.
class AudioInitialiser final {
 public:
  explicit AudioInitialiser(const BattleAudioArgs& args);

 private:
  HealthThresholdMonitor _playerHealthMonitor, _enemyHealthMonitor;
  DangerMonitor _dangerMonitor;
  LevelMusicPlayer _levelMusicPlayer;
  Debouncer _idleDronesDebouncer;
  DroneEventSoundPlayer _droneEventSoundPlayer;
  Debouncer _damageDebouncer;
  CruiserDamageMonitor _damageMonitor;
  CruiserEventMonitor _cruiserEventMonitor;
  Debouncer _ultrasDebouncer;
  UltrasConstructionMonitor _ultrasConstructionMonitor;
  Debouncer _populationDebouncer;
  PopulationLimitAnnouncer _populationLimitAnnouncer;
};

}  // namespace warfleet::battle
