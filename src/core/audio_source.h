// Wraps audio sources for the game, and pauses all sounds of a battle.
#pragma once

#include "engine/sound/audio.h"

namespace warfleet {

// IsPlaying, Stop, Volume and SetVolume stay safe after the source has been removed, because some callers outlive the
// scene.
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
  // A spatial sound comes from its position in the world; any other is equally loud everywhere.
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

// Pauses all sounds except those of the interface and the music, and resumes them where they stopped.
class AudioListenerWF final {
 public:
  void Pause() { Audio::Device().SetPaused(true); }
  void Resume() { Audio::Device().SetPaused(false); }
};

}  // namespace warfleet
