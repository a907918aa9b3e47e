// Sound sources in the scene, and the sound card that plays them as heard at the listener's position.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/files/audio_clip.h"
#include "engine/objects/scene_object.h"

namespace warfleet {

// The player sets the volume of each kind separately.
enum class SoundKind { Effect, Alert, Interface, Ambient, Music };

// Plays a sound in real time, whatever the speed of the game. Volume, position and blend may change while it plays.
// Loops that start in the same frame begin at the same sample, so loops of equal length stay in sync.
class AudioSource final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;  // stops the sound
  void ShowLate(float deltaTime) override;

  // Always starts from the beginning. A missing clip is silent, not an error.
  void Play();
  void Stop();
  bool IsPlaying() const { return _isPlaying; }

  const AudioClip* clip = nullptr;
  float volume = 1;  // multiplied by the volume of its kind
  SoundKind kind = SoundKind::Effect;
  float spatialBlend = 0;  // 0: equally loud everywhere, 1: depends fully on the position in the world
  bool looping = false;
  bool playOnAwake = false;

 private:
  friend class Audio;
  void Begin();

  bool _isPlaying = false;
  float _remaining = 0;  // seconds
  int _voice = 0;
  int _cardNumber = 0;  // number of the sound card that plays it; see Audio::_cardNumber
};

// Counts what has happened to sounds since the sound card was opened.
struct AudioTally {
  int Played = 0;
  int WithoutVoice = 0;  // not heard: too many sounds at once
  int Joined = 0;        // merged with the same sound, which began nearby at the same moment
  int CutOff = 0;        // stopped early to make room for a louder one
};

// The sound card. Without one, the game is silent. If it is unplugged, loops and long sounds restart on the next one.
class Audio {
 public:
  static Audio& Device();
  void Open();
  void Close();

  // Records the mix instead of playing it, as fast as the caller wants. Record appends `count` stereo pairs of samples.
  static constexpr int RecordingRate = 44100;
  void OpenForRecording();
  void Record(std::vector<float>& samples, int count);
  void HearOnly(SoundKind kind);  // mutes the other kinds, which keep playing
  bool dropsNewSounds = false;    // while true, new sounds are dropped; used while another player's device is simulated
  AudioTally& Tally();
  // Called for every sound that starts, even without a sound card; for tools and tests.
  std::function<void(const AudioClip& clip)> onStart;

  // Plays a sound once at a position. The sound continues even if its caller is removed.
  void PlayAt(const AudioClip& clip, Vector2 position, float volume);
  // Sounds are decoded when first played, and freed when memory runs short. Load and Release do this earlier.
  void Load(const AudioClip& clip);
  void Release(const AudioClip& clip);  // does nothing while the sound plays
  size_t BytesDecoded() const;
  // Pauses all sounds except for music and the interface. One-shot sounds that would start in the meantime are dropped.
  void SetPaused(bool paused);
  bool IsPaused(SoundKind kind) const { return _isPaused && IsInWorld(kind); }
  void SetVolume(SoundKind kind, float volume) { _volumes[static_cast<int>(kind)] = volume; }
  float Volume(SoundKind kind) const { return _volumes[static_cast<int>(kind)]; }
  void SetListener(Vector2 position, float viewHeight);
  void Update();  // once a frame

 private:
  friend class AudioSource;
  static constexpr bool IsInWorld(SoundKind kind) { return kind != SoundKind::Interface && kind != SoundKind::Music; }
  Audio();
  void Open(bool isRecorded);
  void CheckDevice();
  void ReconnectDevice();
  int Start(const AudioClip& clip, AudioSource* source, Vector2 position, float volume);
  void Stop(int voice);
  void Detach(int voice);  // separates a voice from its source, so that the sound plays to its end

  std::unique_ptr<struct AudioState> _state;
  int _cardNumber = 0;  // number of the current card, counted from the first one opened
  bool _isPaused = false;
  float _volumes[5] = {1, 1, 1, 1, 1};
};

}  // namespace warfleet
