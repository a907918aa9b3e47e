// Sound: sources in the scene, heard from the listener, and the volume groups of the settings.
#pragma once

#include <string>

#include "engine/audio_clip.h"
#include "engine/scene_object.h"

namespace warfleet {

class AudioSource final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;  // stops
  void ShowLate(float deltaTime) override;
  ~AudioSource() override;

  // Always from the start. Without a clip it is silent, and no error.
  void Play();
  void Stop();
  bool IsPlaying() const;

  const AudioClip* clip = nullptr;
  float volume = 1;
  float spatialBlend = 0;  // 0 flat, 1 fully placed in the world
  bool looping = false;
  bool playOnAwake = false;

 private:
  int _voice = -1;
};

// The sound card. Without one everything is silent and runs on.
class Audio {
 public:
  static Audio& Device();

  // Plays once at a place, also after whoever asked has gone.
  void PlayAt(const AudioClip& clip, Vector2 position, float volume);
  // Two sources that start in the same sample.
  void PlayTogether(AudioSource& first, AudioSource& second);
  void SetPaused(bool paused);  // freezes every sound where it is
  bool IsPaused() const;
  void SetListener(Vector2 position, float viewHeight);
  void Update();  // once a frame
};

}  // namespace warfleet
