/*
 * Chooses and plays the music of screens and battles. MusicPlayer plays one track at a time and
 * remembers which one it is. In a battle, DangerMonitor counts the dangers of both sides,
 * LevelMusicPlayer turns changes of its flag into calls to LayeredMusicPlayer, and that fades a
 * second track in or out over the first. LayeredMusicPlayer needs Initialise before Play, because
 * only then do its sources have their clips.
 */
#include "battle/scene/music.h"

#include "battle/hulls/monitors.h"
#include "core/deferrers.h"
#include "core/fetchers.h"
#include "core/sound_players.h"
#include "data/content/static_sound_keys.h"
#include "engine/objects/fields.h"
#include "engine/sound/audio.h"

namespace warfleet::battle {

static const RegisterComponents<LayeredMusicPlayer> registered;

using Tracks = data::SoundKeys::Music;

static MusicPlayer* s_current = nullptr;

// Without a current player, callers get one that makes no sound, so they needn't check for null.
// The silent sound player is declared first because the other is built from it.
MusicPlayer& MusicPlayer::Current() {
  static SilentSoundPlayer silence;
  static MusicPlayer silent(silence);
  return s_current ? *s_current : silent;
}
// Only the pointer is kept, so a player must be replaced here, or reset with null, before it is
// destroyed.
void MusicPlayer::SetCurrent(MusicPlayer* player) { s_current = player; }

void MusicPlayer::PlayScreensSceneMusic() { PlayMusic(Tracks::MainTheme, true); }
void MusicPlayer::PlayVictoryMusic() { PlayMusic(Tracks::Victory, false); }
void MusicPlayer::PlayDefeatMusic() { PlayMusic(Tracks::Defeat, false); }
void MusicPlayer::PlayTrashMusic() { PlayMusic(Tracks::TrashTalk, false); }
void MusicPlayer::PlayCutsceneMusic() { PlayMusic(Tracks::Cutscene, false); }
void MusicPlayer::PlayCreditsMusic() { PlayMusic(Tracks::Credits, false); }
void MusicPlayer::PlayAdsMusic() { PlayMusic(Tracks::Advertisements, false); }

void MusicPlayer::PlayMusic(const SoundKey& soundKeyToPlay, bool loop) {
  // A track that is asked for again runs on instead of starting over. The key isn't cleared when a
  // track ends by itself, so one without a loop plays again only after Stop or another track.
  if (_currentlyPlaying == soundKeyToPlay) return;
  // Stop clears the remembered key, so it has to come before the new one is set.
  Stop();
  _currentlyPlaying = soundKeyToPlay;
  _soundPlayer.PlaySound(soundKeyToPlay, loop);
}

void MusicPlayer::Stop() {
  _soundPlayer.Stop();
  _currentlyPlaying.reset();
}

void LayeredMusicPlayer::AddFields(Fields& fields) {
  fields.Add("primarySource", primarySource);
  fields.Add("secondarySource", secondarySource);
}

void LayeredMusicPlayer::Initialise(const SoundKeyPair& soundKeys) {
  SoundFetcher fetcher;
  primarySource->clip = fetcher.GetSoundAsync(soundKeys.PrimaryKey);
  secondarySource->clip = fetcher.GetSoundAsync(soundKeys.SecondaryKey);
  primarySource->looping = secondarySource->looping = true;
}

void LayeredMusicPlayer::Play() {
  if (primarySource->IsPlaying()) return;
  // The second track starts silently along with the first, instead of when danger begins, so that
  // both run side by side and a fade only has to change the volume.
  secondarySource->volume = 0;
  primarySource->Play();
  secondarySource->Play();
}

void LayeredMusicPlayer::Stop() {
  primarySource->Stop();
  secondarySource->Stop();
}

void LayeredMusicPlayer::FadeSecondary(float volume) {
  // Starting from the present volume avoids a jump if a fade interrupts another: a fade to 0 that
  // begins at 0.4 runs from 0.4 down.
  _volumeBeforeFade = secondarySource->volume;
  _volumeAfterFade = volume;
  _fadedFor = 0;
}

void LayeredMusicPlayer::ShowFrame(float deltaTime) {
  if (_fadedFor >= FADE_TIME_IN_S) return;
  // The cap makes the last step end exactly at the target volume, however long the frame was.
  _fadedFor = std::min(_fadedFor + deltaTime, FADE_TIME_IN_S);
  secondarySource->volume = Lerp(_volumeBeforeFade, _volumeAfterFade, _fadedFor / FADE_TIME_IN_S);
}

DangerMonitor::DangerMonitor(IDeferrer& timeScaleDeferrer, const ICruiserController& playerCruiser,
                             const ICruiserController& enemyCruiser,
                             const IHealthThresholdMonitor& playerCruiserHealthMonitor,
                             const IHealthThresholdMonitor& enemyCruiserHealthMonitor)
    : _deferrer(timeScaleDeferrer), _playerCruiser(playerCruiser), _enemyCruiser(enemyCruiser) {
  Watch(playerCruiser, playerCruiserHealthMonitor);
  Watch(enemyCruiser, enemyCruiserHealthMonitor);
}

void DangerMonitor::Watch(const ICruiserController& cruiser, const IHealthThresholdMonitor& healthMonitor) {
  Listen(cruiser.BuildingMonitor().BuildingCompleted(), [this](const BuildingCompletedEventArgs& completed) {
    const BuildingCategory category = completed.CompletedBuilding.Category();
    if (category == BuildingCategory::Offence || category == BuildingCategory::Ultra) StartForAWhile();
  });
  Listen(cruiser.UnitMonitor().UnitCompleted(), [this](const UnitCompletedEventArgs& completed) {
    if (completed.CompletedUnit.IsUltra()) StartForAWhile();
  });
  Listen(healthMonitor.DroppedBelowThreshold(), [this, &cruiser] {
    const bool isDecided = !_playerCruiser.IsAlive() || !_enemyCruiser.IsAlive();
    // Each cruiser counts once, even if its health is reported low again before it has recovered.
    if (isDecided || _cruisersInDanger.contains(&cruiser)) return;
    _cruisersInDanger.insert(&cruiser);
    Start();
  });
  Listen(healthMonitor.RoseAboveThreshold(), [this, &cruiser] {
    const bool wasInDanger = _cruisersInDanger.erase(&cruiser) > 0;
    // End may only follow a Start for the same cruiser, or it would cancel a danger that something
    // else has caused.
    if (wasInDanger) End();
  });
}

// Every call brings its own End, so overlapping dangers prolong each other. With two of them, the
// count goes 1, 2, 1, 0, and the flag is cleared only at the last step.
void DangerMonitor::StartForAWhile() {
  Start();
  _deferrer.Defer(*this, [this] { End(); }, DANGER_LIFETIME_IN_S);
}

void DangerMonitor::Start() {
  ++_activeDangerEventCount;
  _isInDanger.SetValue(true);
}

void DangerMonitor::End() {
  --_activeDangerEventCount;
  _isInDanger.SetValue(_activeDangerEventCount > 0);
}

LevelMusicPlayer::LevelMusicPlayer(LayeredMusicPlayer& musicPlayer, const DangerMonitor& dangerMonitor,
                                   const IBattleCompletionHandler& battleCompletionHandler,
                                   const ICruiser& playerCruiser, const ICruiser& enemyCruiser) {
  // The music player and the monitor are captured by reference, so both have to exist for as long
  // as this object listens.
  Listen(dangerMonitor.IsInDanger().ValueChanged(), [&musicPlayer, &dangerMonitor] {
    if (dangerMonitor.IsInDanger().Value()) {
      musicPlayer.PlaySecondary();
    } else {
      musicPlayer.StopSecondary();
    }
  });
  // The parameter pack lets one function serve all three events, whatever arguments they pass.
  const auto end = [this, &musicPlayer](const auto&...) {
    musicPlayer.Stop();
    // The first of these events ends the listening, so that later dangers no longer change the
    // music.
    StopListening();
  };
  Listen(battleCompletionHandler.BattleCompleted(), end);
  // There is no music while a cruiser sinks.
  Listen(playerCruiser.Destroyed(), end);
  Listen(enemyCruiser.Destroyed(), end);
  musicPlayer.Play();
}

}  // namespace warfleet::battle
