/*
 * Plays sounds in two ways: through a single source, where a new sound cuts off the previous one,
 * or through pooled sources placed at a position.
 */
#include "core/sound_players.h"

#include "engine/objects/scene.h"
#include "engine/sound/audio.h"

namespace warfleet {

void SingleSoundPlayer::PlaySound(const SoundKey& key, bool loop) {
  PlaySound(*_soundFetcher.GetSoundAsync(key), loop);
}

void SingleSoundPlayer::PlaySound(const AudioClip& clip, bool loop) {
  constexpr bool isSpatial = false;
  _audioSource.Stop();
  _audioSource.SetAudioClip(&clip);
  _audioSource.Play(isSpatial, loop);
}

void PrioritisedSoundPlayer::PlaySound(const PrioritisedSoundKey& key) {
  // An equal priority is blocked too: while a Normal sound plays, Normal and Low are dropped and
  // High gets through.
  if (!_enabled || IsBlocked(key)) return;
  _last = key;
  _soundPlayer.PlaySound(key.Key);
}

void AudioSourcePoolable::Activate(const AudioSourceActivationArgs& args) {
  _source.SetIsActive(true);
  _source.SetAudioClip(args.Sound);
  _source.SetPosition(args.Position);
  _source.Play();

  _scene.DeferReal(*this, args.Sound->lengthInS, [this] {
    _source.SetIsActive(false);
    // Raised last because the pool takes the item back here; switching the source off afterwards
    // could silence a sound that has just reused it.
    _deactivated.Raise();
  });
}

SoundPlayer::SoundPlayer(ISoundFetcher& soundFetcher,
                         Pool<AudioSourcePoolable, AudioSourceActivationArgs>& audioSourcePool, int maxNumOfSounds)
    : _soundFetcher(soundFetcher), _audioSourcePool(audioSourcePool) {
  _audioSourcePool.SetMaxLimit(maxNumOfSounds);
}

void SoundPlayer::PlaySound(const SoundKey& key, Vector2 position) {
  PlaySound(*_soundFetcher.GetSoundAsync(key), position);
}

void SoundPlayer::PlaySound(const AudioClip& clip, Vector2 position) {
  if (!_audioSourcePool.GetItem({&clip, position})) Audio::Device().PlayAt(clip, position, 1);
}

}  // namespace warfleet
