// Interfaces for playing sounds: one at a time, by priority, or at positions in the world.
#pragma once

#include "core/sound_keys.h"
#include "engine/base/maths.h"

namespace warfleet {

class AudioClip;

// Plays one sound at a time: a new sound stops the previous one.
class ISingleSoundPlayer {
 public:
  virtual ~ISingleSoundPlayer() = default;
  virtual bool IsPlayingSound() const = 0;
  virtual void PlaySound(const SoundKey& key, bool loop = false) = 0;
  virtual void PlaySound(const AudioClip& clip, bool loop = false) = 0;
  virtual void Stop() = 0;
};

// Plays one announcement at a time. A new one interrupts the current one if its priority is higher, and is dropped
// otherwise.
class IPrioritisedSoundPlayer {
 public:
  virtual ~IPrioritisedSoundPlayer() = default;
  virtual bool Enabled() const = 0;
  virtual void SetEnabled(bool enabled) = 0;
  virtual void PlaySound(const PrioritisedSoundKey& key) = 0;
  // Returns whether a different sound with the same or a higher priority is playing.
  virtual bool IsMasked(const PrioritisedSoundKey& key) const = 0;
};

// Plays sounds at positions in the battle.
class ISoundPlayer {
 public:
  virtual ~ISoundPlayer() = default;
  virtual void PlaySound(const SoundKey& key, Vector2 position) = 0;
  virtual void PlaySound(const AudioClip& clip, Vector2 position) = 0;
};

}  // namespace warfleet
