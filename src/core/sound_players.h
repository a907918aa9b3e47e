// The players of i_sound_players.h.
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

// For whatever belongs to no game.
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
  bool IsDrowned(const PrioritisedSoundKey& key) const override {
    return IsAsImportantHeard(key) && _last->Key != key.Key;
  }

 private:
  bool IsAsImportantHeard(const PrioritisedSoundKey& key) const {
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
  bool IsDrowned(const PrioritisedSoundKey&) const override { return false; }

 private:
  bool _enabled = false;
};

struct AudioSourceActivationArgs {
  const AudioClip* Sound;
  Vector2 Position;
};

// Plays one sound at one place, then goes back to its pool, in real time.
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

// Explosions, deaths and shields. Only so many places are kept ready, fewer against the computer than between two
// players; what finds them all taken is heard all the same.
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
