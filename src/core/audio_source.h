// Sound sources as the game sees them: their volume can follow the settings, and pools can reuse them.
#pragma once

#include "engine/sound/audio.h"

namespace warfleet {

// Whoever outlives the scene may still turn the volume or stop: that does nothing once the source has gone.
class IAudioSource final {
 public:
  explicit IAudioSource(AudioSource& source) : _source(source), _exists(source) {}

  bool IsPlaying() const { return _exists && _source.IsPlaying(); }
  void SetAudioClip(const AudioClip* clip) { _source.clip = clip; }
  float Volume() const { return _exists ? _source.volume : 0; }
  void SetVolume(float volume) {
    if (_exists) _source.volume = volume;
  }
  Vector2 Position() const { return _source.GameObject().WorldPosition(); }
  void SetPosition(Vector2 position) { _source.GameObject().SetWorldPosition(position); }
  bool IsActive() const { return _source.GameObject().IsActive(); }
  void SetIsActive(bool isActive) { _source.GameObject().SetActive(isActive); }
  // Placed in the world, or heard everywhere alike.
  void Play(bool isSpatial = true, bool loop = false) {
    _source.spatialBlend = isSpatial ? 1 : 0;
    _source.looping = loop;
    _source.Play();
  }
  void Stop() {
    if (_exists) _source.Stop();
  }

 private:
  AudioSource& _source;
  Ref<AudioSource> _exists;
};
using AudioSourceWF = IAudioSource;

// Silences everything at once, and lets it go on where it was.
class AudioListenerWF final {
 public:
  void Pause() { Audio::Device().SetPaused(true); }
  void Resume() { Audio::Device().SetPaused(false); }
};

}  // namespace warfleet
