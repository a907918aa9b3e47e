// Who plays sounds for the game: one after another, by priority, or at places in the world.
#pragma once

#include "core/sound_keys.h"
#include "engine/base/maths.h"

namespace warfleet {

class AudioClip;

// One source for all: a new sound ends the one before.
class ISingleSoundPlayer {
 public:
  virtual ~ISingleSoundPlayer() = default;
  virtual bool IsPlayingSound() const = 0;
  virtual void PlaySound(const SoundKey& key, bool loop = false) = 0;
  virtual void PlaySound(const AudioClip& clip, bool loop = false) = 0;
  virtual void Stop() = 0;
};

// Announcements: a more important one interrupts, a less important one is dropped while another is heard.
class IPrioritisedSoundPlayer {
 public:
  virtual ~IPrioritisedSoundPlayer() = default;
  virtual bool Enabled() const = 0;
  virtual void SetEnabled(bool enabled) = 0;
  virtual void PlaySound(const PrioritisedSoundKey& key) = 0;
  virtual bool IsDrowned(const PrioritisedSoundKey& key) const = 0;  // by another that is heard
};

// Sounds at places in the battle.
class ISoundPlayer {
 public:
  virtual ~ISoundPlayer() = default;
  virtual void PlaySound(const SoundKey& key, Vector2 position) = 0;
  virtual void PlaySound(const AudioClip& clip, Vector2 position) = 0;
};

}  // namespace warfleet
