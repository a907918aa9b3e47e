#include "battle/scene/battle_audio.h"

#include "battle/hulls/i_cruiser.h"
#include "battle/scene/camera_calculator.h"
#include "core/audio_source.h"
#include "core/camera.h"

namespace warfleet::battle {

WindManager::WindManager(IAudioSource& audioSource, const ICamera& camera,
                         const CameraCalculatorSettings& cameraSettings)
    : _audioSource(audioSource) {
  const auto setVolume = [&audioSource, &camera, &cameraSettings] {
    const Range<float>& sizes = cameraSettings.ValidOrthographicSizes();
    const float size = Clamp(camera.OrthographicSize(), sizes.Min, sizes.Max);
    audioSource.SetVolume((size - sizes.Min) / (sizes.Max - sizes.Min));
  };
  Listen(camera.OrthographicSizeChanged(), setVolume);
  setVolume();
}

void WindManager::Play() { _audioSource.Play(false, true); }
void WindManager::Stop() { _audioSource.Stop(); }

constexpr float cruiserInDanger = 0.3f;                                // fraction of full health
constexpr float idleDronesPeriodInS = 20, announcementPeriodInS = 30;  // in real time

// Each debouncer belongs to the announcements below it.
AudioInitialiser::AudioInitialiser(const BattleAudioArgs& args)
    : _playerHealthMonitor(args.playerCruiser, cruiserInDanger),
      _enemyHealthMonitor(args.enemyCruiser, cruiserInDanger),
      _dangerMonitor(args.deferrer, args.playerCruiser, args.enemyCruiser, _playerHealthMonitor, _enemyHealthMonitor),
      _levelMusicPlayer(args.musicPlayer, _dangerMonitor, args.battleCompletionHandler, args.playerCruiser,
                        args.enemyCruiser),
      _idleDronesDebouncer(args.time.RealTimeSinceGameStartProvider(), idleDronesPeriodInS),
      _droneEventSoundPlayer(args.droneMonitor, args.droneAnnouncer, _idleDronesDebouncer),
      _damageDebouncer(args.time.RealTimeSinceGameStartProvider(), announcementPeriodInS),
      _damageMonitor(args.playerCruiser),
      _cruiserEventMonitor(_playerHealthMonitor, _damageMonitor, args.announcer, _damageDebouncer),
      _ultrasDebouncer(args.time.RealTimeSinceGameStartProvider(), announcementPeriodInS),
      _ultrasConstructionMonitor(args.enemyCruiser, args.announcer, _ultrasDebouncer, args.showUltraWarning),
      _populationDebouncer(args.time.RealTimeSinceGameStartProvider(), announcementPeriodInS),
      _populationLimitAnnouncer(args.playerCruiser.PopulationLimitMonitor(), args.announcer, _populationDebouncer,
                                &args.popLimitReachedFeedback) {}

}  // namespace warfleet::battle
