// Music: one track at a time in the menus, and two layers in a battle, the second of which is only heard in danger.
#pragma once

#include <set>

#include "battle/scene/i_battle_scene.h"
#include "core/sound_keys.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class AudioSource;
class IDeferrer;
class ISingleSoundPlayer;
}  // namespace warfleet

namespace warfleet::battle {

class ICruiserController;
class IHealthThresholdMonitor;

// Plays music outside battles. It outlives every scene, so a track that the next scene requests again keeps playing.
class MusicPlayer final {
 public:
  explicit MusicPlayer(ISingleSoundPlayer& soundPlayer) : _soundPlayer(soundPlayer) {}
  void PlayScreensSceneMusic();
  void PlayVictoryMusic();
  void PlayDefeatMusic();
  void PlayTrashMusic();
  void PlayCutsceneMusic();
  void PlayCreditsMusic();
  void PlayAdsMusic();
  void Stop();

  // Returns the game's music player, or a silent one if there is none because a scene was opened directly.
  static MusicPlayer& Current();
  static void SetCurrent(MusicPlayer* player);

 private:
  void PlayMusic(const SoundKey& soundKeyToPlay, bool loop);
  ISingleSoundPlayer& _soundPlayer;
  std::optional<SoundKey> _currentlyPlaying;
};

// Starts both layers together, so that they stay in sync, and fades the second one in and out. Fades run in game time.
class LayeredMusicPlayer final : public Component {
 public:
  static constexpr float FADE_TIME_IN_S = 2;

  void AddFields(Fields& fields) override;
  void Initialise(const SoundKeyPair& soundKeys);
  void Play();
  void PlaySecondary() { FadeSecondary(1); }
  void StopSecondary() { FadeSecondary(0); }
  void Stop();
  void ShowFrame(float deltaTime) override;

  AudioSource* primarySource = nullptr;
  AudioSource* secondarySource = nullptr;

 private:
  void FadeSecondary(float volume);
  float _volumeBeforeFade = 0;
  float _volumeAfterFade = 0;
  float _fadedFor = FADE_TIME_IN_S;
};

// A battle is dangerous for a while after either side has completed an offensive building or an ultra, and while a
// cruiser is close to sinking.
class DangerMonitor final : public Listener, public TaskOwner {
 public:
  static constexpr float DANGER_LIFETIME_IN_S = 60;
  DangerMonitor(IDeferrer& timeScaleDeferrer, const ICruiserController& playerCruiser,
                const ICruiserController& enemyCruiser, const IHealthThresholdMonitor& playerCruiserHealthMonitor,
                const IHealthThresholdMonitor& enemyCruiserHealthMonitor);
  const ObservableValue<bool>& IsInDanger() const { return _isInDanger; }

 private:
  void Watch(const ICruiserController& cruiser, const IHealthThresholdMonitor& healthMonitor);
  void StartForAWhile();
  void Start();
  void End();

  IDeferrer& _deferrer;
  const ICruiserController& _playerCruiser;
  const ICruiserController& _enemyCruiser;
  std::set<const ICruiserController*> _cruisersInDanger;
  int _activeDangerEventCount = 0;
  ObservableValue<bool> _isInDanger;
};

class LevelMusicPlayer final : public Listener {
 public:
  LevelMusicPlayer(LayeredMusicPlayer& musicPlayer, const DangerMonitor& dangerMonitor,
                   const IBattleCompletionHandler& battleCompletionHandler, const ICruiser& playerCruiser,
                   const ICruiser& enemyCruiser);
};

}  // namespace warfleet::battle
