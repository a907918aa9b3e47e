// Implementations of i_sound_players.h.
#pragma once

#include "core/audio_source.h"
#include "core/fetchers.h"
#include "core/i_sound_players.h"
#include "core/pool.h"

namespace warfleet {

class SingleSoundPlayer final : public ISingleSoundPlayer {
 public:
  SingleSoundPlayer(ISoundFetcher& soundFetcher, IAudioSource& audioSource)
      : _soundFetcher(soundFetcher), _audioSource(audioSource) {}
  bool IsPlayingSound() const override { return _audioSource.IsPlaying(); }
  void PlaySound(const SoundKey& key, bool loop = false) override;
  void PlaySound(const AudioClip& clip, bool loop = false) override;
  void Stop() override { _audioSource.Stop(); }

 private:
  ISoundFetcher& _soundFetcher;
  IAudioSource& _audioSource;
};

// Plays nothing. For test scenes, and for the time before the game has set up its sound.
class SilentSoundPlayer final : public ISingleSoundPlayer {
 public:
  bool IsPlayingSound() const override { return false; }
  void PlaySound(const SoundKey&, bool) override {}
  void PlaySound(const AudioClip&, bool) override {}
  void Stop() override {}
};

class PrioritisedSoundPlayer final : public IPrioritisedSoundPlayer {
 public:
  explicit PrioritisedSoundPlayer(ISingleSoundPlayer& soundPlayer) : _soundPlayer(soundPlayer) {}
  bool Enabled() const override { return _enabled; }
  void SetEnabled(bool enabled) override { _enabled = enabled; }
  void PlaySound(const PrioritisedSoundKey& key) override;
  bool IsMasked(const PrioritisedSoundKey& key) const override { return IsBlocked(key) && _last->Key != key.Key; }

 private:
  bool IsBlocked(const PrioritisedSoundKey& key) const {
    return _last && _soundPlayer.IsPlayingSound() && _last->Priority >= key.Priority;
  }
  ISingleSoundPlayer& _soundPlayer;
  bool _enabled = true;
  std::optional<PrioritisedSoundKey> _last;
};

class DummySoundPlayer final : public IPrioritisedSoundPlayer {
 public:
  bool Enabled() const override { return _enabled; }
  void SetEnabled(bool enabled) override { _enabled = enabled; }
  void PlaySound(const PrioritisedSoundKey&) override {}
  bool IsMasked(const PrioritisedSoundKey&) const override { return false; }

 private:
  bool _enabled = false;
};

struct AudioSourceActivationArgs {
  const AudioClip* Sound;
  Vector2 Position;
};

// Plays one sound at one position, then returns to its pool. The length of the sound is measured in real time.
class AudioSourcePoolable final : public IPoolable<AudioSourceActivationArgs>, public TaskOwner {
 public:
  AudioSourcePoolable(IAudioSource& source, Scene& scene) : _source(source), _scene(scene) {
    _source.SetIsActive(false);
  }
  void Activate(const AudioSourceActivationArgs& args) override;
  const Event<>& Deactivated() const override { return _deactivated; }

 private:
  IAudioSource& _source;
  Scene& _scene;
  Event<> _deactivated;
};

// Plays the sounds of explosions, destroyed buildables and shields. The pool holds at most `maxNumOfSounds` sources;
// any further sounds play without a pooled source. The limit is lower against the computer than in a match.
class SoundPlayer final : public ISoundPlayer {
 public:
  SoundPlayer(ISoundFetcher& soundFetcher, Pool<AudioSourcePoolable, AudioSourceActivationArgs>& audioSourcePool,
              int maxNumOfSounds = 10);
  void PlaySound(const SoundKey& key, Vector2 position) override;
  void PlaySound(const AudioClip& clip, Vector2 position) override;

 private:
  ISoundFetcher& _soundFetcher;
  Pool<AudioSourcePoolable, AudioSourceActivationArgs>& _audioSourcePool;
};

}  // namespace warfleet
