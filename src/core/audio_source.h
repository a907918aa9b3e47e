// Sound sources behind an interface, so that their volume can follow the settings and pools can reuse them.
#pragma once

#include "engine/audio.h"

namespace warfleet {

class IAudioSource {
 public:
  virtual ~IAudioSource() = default;
  virtual bool IsPlaying() const = 0;
  virtual void SetAudioClip(const AudioClip* clip) = 0;
  virtual float Volume() const = 0;
  virtual void SetVolume(float volume) = 0;
  virtual Vector2 Position() const = 0;
  virtual void SetPosition(Vector2 position) = 0;
  virtual bool IsActive() const = 0;
  virtual void SetIsActive(bool isActive) = 0;
  // Placed in the world, or heard everywhere alike.
  virtual void Play(bool isSpatial = true, bool loop = false) = 0;
  virtual void Stop() = 0;
};

// Whoever outlives the scene may still turn the volume or stop: that does nothing once the source has gone.
class AudioSourceWF final : public IAudioSource {
 public:
  explicit AudioSourceWF(AudioSource& source) : _source(source), _exists(source) {}

  bool IsPlaying() const override { return _exists && _source.IsPlaying(); }
  void SetAudioClip(const AudioClip* clip) override { _source.clip = clip; }
  float Volume() const override { return _exists ? _source.volume : 0; }
  void SetVolume(float volume) override {
    if (_exists) _source.volume = volume;
  }
  Vector2 Position() const override { return _source.GameObject().WorldPosition(); }
  void SetPosition(Vector2 position) override { _source.GameObject().SetWorldPosition(position); }
  bool IsActive() const override { return _source.GameObject().IsActive(); }
  void SetIsActive(bool isActive) override { _source.GameObject().SetActive(isActive); }
  void Play(bool isSpatial, bool loop) override {
    _source.spatialBlend = isSpatial ? 1 : 0;
    _source.looping = loop;
    _source.Play();
  }
  void Stop() override {
    if (_exists) _source.Stop();
  }

 private:
  AudioSource& _source;
  Ref<AudioSource> _exists;
};

// Silences everything at once, and lets it go on where it was.
class IAudioListener {
 public:
  virtual ~IAudioListener() = default;
  virtual void Pause() = 0;
  virtual void Resume() = 0;
};

class AudioListenerWF final : public IAudioListener {
 public:
  void Pause() override { Audio::Device().SetPaused(true); }
  void Resume() override { Audio::Device().SetPaused(false); }
};

}  // namespace warfleet
