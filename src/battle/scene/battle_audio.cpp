/*
 * Ties the volume of the wind to the camera's orthographic size, by listening for changes of that
 * size.
 */
#include "battle/scene/battle_audio.h"

#include "battle/scene/camera_calculator.h"
#include "core/audio_source.h"
#include "core/camera.h"

namespace warfleet::battle {

WindManager::WindManager(IAudioSource& audioSource, const ICamera& camera,
                         const CameraCalculatorSettings& cameraSettings)
    : _audioSource(audioSource) {
  const auto setVolume = [&audioSource, &camera, &cameraSettings] {
    const Range<float>& sizes = cameraSettings.ValidOrthographicSizes();
    // Clamping keeps the volume between 0 and 1. With valid sizes from 5 to 35, a size of 20 gives
    // 15 / 30 = 0.5.
    const float size = Clamp(camera.OrthographicSize(), sizes.Min, sizes.Max);
    audioSource.SetVolume((size - sizes.Min) / (sizes.Max - sizes.Min));
  };
  Listen(camera.OrthographicSizeChanged(), setVolume);
  // Sets the first volume, because the event only reports later changes.
  setVolume();
}

void WindManager::Play() { _audioSource.Play(false, true); }
void WindManager::Stop() { _audioSource.Stop(); }

}  // namespace warfleet::battle
