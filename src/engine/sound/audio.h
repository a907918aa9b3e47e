// Sound: sources in the scene, heard from the listener.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/files/audio_clip.h"
#include "engine/objects/scene_object.h"

namespace warfleet {

// What the player can turn louder or softer, each by itself.
enum class SoundKind { Effect, Alert, Interface, Ambient, Music };
inline const char* NamesOf(SoundKind) { return "Effect Alert Interface Ambient Music"; }

// Sounds run in real time, whatever the speed of the game. Volume, place and blend may change while one plays. Loops
// that are started in one frame begin in the same sample: of equal length, they stay together for as long as they play.
class AudioSource final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;  // stops
  void ShowLate(float deltaTime) override;

  // Always from the start. Without a clip it is silent, and no error.
  void Play();
  void Stop();
  bool IsPlaying() const { return _isPlaying; }

  const AudioClip* clip = nullptr;
  float volume = 1;  // within its kind
  SoundKind kind = SoundKind::Effect;
  float spatialBlend = 0;  // 0 flat, 1 fully placed in the world
  bool looping = false;
  bool playOnAwake = false;

 private:
  friend class Audio;
  void Begin();

  bool _isPlaying = false;
  float _remaining = 0;  // seconds
  int _voice = 0;
  int _card = 0;  // the sound card that it was given to
};

// What has become of the sounds since the device was opened.
struct AudioTally {
  int Played = 0;
  int WithoutVoice = 0;  // not heard: too many at once
  int Joined = 0;        // heard as one with an equal sound of the same moment
  int CutOff = 0;        // for a louder one
};

// The sound card. Until it is opened, and where there is none, everything runs on silently. When it is unplugged, what
// plays for long goes on with the next one.
class Audio {
 public:
  static Audio& Device();
  void Open();
  void Close();

  // Instead of a sound card: the mix is taken away piece by piece, as fast as one likes (stereo, `count` pairs).
  static constexpr int RecordingRate = 44100;
  void OpenForRecording();
  void Record(std::vector<float>& samples, int count);
  void HearOnly(SoundKind kind);  // all else plays on, unheard
  bool isElsewhere = false;       // what is played now is heard on another device
  AudioTally& Tally();
  std::function<void(const AudioClip& clip)>
      onStart;  // told of every sound, also when there is no sound card: for tools and tests

  // Plays once at a place, also after whoever asked has gone.
  void PlayAt(const AudioClip& clip, Vector2 position, float volume);
  // Sounds are decoded when they are first played, and forgotten when there is no more room. This does either earlier.
  void Load(const AudioClip& clip);
  void Release(const AudioClip& clip);  // not what is being played
  size_t BytesDecoded() const;
  // Freezes the sounds of the world where they are; interface and music go on. What would be played once meanwhile is
  // not heard at all.
  void SetPaused(bool paused);
  bool IsPaused(SoundKind kind) const { return _isPaused && IsOfWorld(kind); }
  void SetVolume(SoundKind kind, float volume) { _volumes[static_cast<int>(kind)] = volume; }
  float Volume(SoundKind kind) const { return _volumes[static_cast<int>(kind)]; }
  void SetListener(Vector2 position, float viewHeight);
  void Update();  // once a frame

 private:
  friend class AudioSource;
  static constexpr bool IsOfWorld(SoundKind kind) { return kind != SoundKind::Interface && kind != SoundKind::Music; }
  Audio();
  void Open(bool isRecorded);
  void FollowCard();
  int Start(const AudioClip& clip, AudioSource* source, Vector2 position, float volume);
  void Stop(int voice);
  void LetGo(int voice);  // plays to its end by itself

  std::unique_ptr<struct AudioState> _state;
  int _card = 0;  // counts those that were opened
  bool _isPaused = false;
  float _volumes[5] = {1, 1, 1, 1, 1};
};

}  // namespace warfleet
