// Scenes for listening to music, sound effects and wind, separately or together. Panels with buttons control them.
#include <fmt/format.h>

#include "battle/scene/battle_audio.h"
#include "core/audio_source.h"
#include "data/content/static_sound_keys.h"
#include "engine/sound/audio.h"
#include "engine/ui/graphics.h"
#include "sandbox/test_god.h"

namespace warfleet::sandbox {

using namespace battle;

namespace {

// Steps through the songs of the battles. Buttons start and stop the additional layer that plays in moments of danger.
class MusicController final : public Component {
 public:
  void AddFields(Fields& fields) override {
    // The upper limit follows the list: with eight songs, the last valid index is 7.
    fields.Add("startingIndex", startingIndex).Within(0, static_cast<double>(Songs().size() - 1));
    fields.Add("playsAtOnce", playsAtOnce);
    fields.Add("title", title).Child("Title");
    fields.Add("musicPlayer", musicPlayer).Child("Music");
    fields.Operation("PlayBackground", [this] { musicPlayer->Play(); });
    fields.Operation("PlayDanger", [this] { musicPlayer->PlaySecondary(); });
    fields.Operation("StopDanger", [this] { musicPlayer->StopSecondary(); });
    fields.Operation("Stop", [this] { musicPlayer->Stop(); });
    // Stops the current song before the player is initialised with another. The new song stays
    // silent until PlayBackground is pressed.
    fields.Operation("Next", [this] {
      musicPlayer->Stop();
      Choose((_index + 1) % Songs().size());
    });
  }
  void OnStart() override {
    Choose(static_cast<size_t>(startingIndex));
    if (playsAtOnce) musicPlayer->Play();
  }

 private:
  // The list is built on the first call and then shared. AddFields already needs its size, before
  // any song has been chosen.
  static const std::vector<SoundKeyPair>& Songs() {
    using Songs = data::SoundKeys::Music::Background;
    static const std::vector<SoundKeyPair> songs{Songs::Zarro,      Songs::Confusion, Songs::Experimental,
                                                 Songs::Juggernaut, Songs::Nothing,   Songs::Sleeper,
                                                 Songs::Againagain, Songs::Fortress};
    return songs;
  }
  // Expects an index below the number of songs and doesn't wrap it. The range of startingIndex and
  // the modulo in "Next" take care of that.
  void Choose(size_t index) {
    _index = index;
    title->SetText(fmt::format("Song: {}  ({}/{})", Songs()[index].ToString(), index, Songs().size()));
    musicPlayer->Initialise(Songs()[index]);
  }

  int startingIndex = 3;
  bool playsAtOnce = false;
  ui::Text* title = nullptr;
  LayeredMusicPlayer* musicPlayer = nullptr;
  size_t _index = 0;
};

// Plays a group of sound effects: one of them once or repeatedly, or all in turn.
class SoundGroupController final : public Component {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("sounds", sounds);
    // The limit of 100 doesn't depend on how many sounds there are, because Choose wraps the
    // index: with 3 sounds, 7 selects index 1.
    fields.Add("startingSoundIndex", startingSoundIndex).Within(0, 100);
    fields.Add("playLocation", playLocation).Optional();
    fields.Add("title", title).Child("Title");
    fields.Add("soundName", soundName).Child("SoundName");
    fields.Add("location", location).Child("PlayLocation");
    fields.Add("repeatText", repeatText).Child("Buttons/Repeat/Label");
    fields.Add("playAllText", playAllText).Child("Buttons/PlayAll/Label");
    fields.Add("source", source).Child(".");
    fields.Operation("PlayOnce", [this] { PlayOnce(); });
    fields.Operation("NextSound", [this] { Choose(_index + 1); });
    fields.Operation("ToggleRepeat", [this] { Toggle(Run::Repeat); });
    fields.Operation("TogglePlayAll", [this] { Toggle(Run::All); });
  }
  void OnStart() override {
    title->SetText(GameObject().name);
    location->SetText(playLocation ? "Location: " + playLocation->name : "(not spatial)");
    Choose(static_cast<size_t>(startingSoundIndex));
    // The mode is already None here, so this starts nothing and only gives both buttons their
    // initial labels.
    Toggle(Run::None);
  }

 private:
  enum class Run { None, Repeat, All };

  // Accepts an index past the end, so callers can simply pass _index + 1: with four sounds, 4
  // becomes 0 and the text shows "1/4". The list must not be empty, or the modulo would divide by
  // zero.
  void Choose(size_t index) {
    _index = index % sounds.size();
    soundName->SetText(fmt::format("{} ({}/{})", sounds[_index]->name, _index + 1, sounds.size()));
  }
  // With a location, the audio device plays the sound at that place and the object's own source
  // isn't used. Without one, the source gets the current clip each time, since Choose only changes
  // the index.
  void PlayOnce() {
    if (playLocation) return Audio::Device().PlayAt(*sounds[_index], playLocation->WorldPosition(), 1);
    source->clip = sounds[_index];
    source->Play();
  }
  // Pressing the same button again stops the playback; the other button switches to its own mode.
  void Toggle(Run run) {
    _run = run == _run ? Run::None : run;
    repeatText->SetText(_run == Run::Repeat ? "Stop" : "Play loop");
    playAllText->SetText(_run == Run::All ? "Stop" : "Play all");
    // Makes any loop that is still waiting out of date. Without a new number, switching from
    // Repeat to All during a wait would leave the old loop running beside the new one, because
    // _run isn't None in either mode.
    ++_runs;
    if (_run != Run::None) Play(_runs);
  }
  // Loops until Toggle has raised _runs above the number this loop was started with. That is
  // checked only after the wait, so pressing "Stop" doesn't cut off the current sound but prevents
  // the next one.
  Task<> Play(int run) {
    constexpr float pauseInS = 0.5f;
    for (;;) {
      PlayOnce();
      // Waits for the length of the clip plus the pause, so a clip of 2 s is repeated every 2.5 s.
      co_await GetScene().RealSeconds(*this, sounds[_index]->lengthInS + pauseInS);
      if (run != _runs) co_return;
      // Choose wraps round, so "Play all" begins again after the last sound and goes on until it
      // is stopped. In Repeat mode the index stays, but NextSound can still change what the loop
      // plays next.
      if (_run == Run::All) Choose(_index + 1);
    }
  }

  std::vector<const AudioClip*> sounds;
  int startingSoundIndex = 0;
  SceneObject* playLocation = nullptr;  // null: the sound comes from no particular place
  ui::Text *title = nullptr, *soundName = nullptr, *location = nullptr, *repeatText = nullptr, *playAllText = nullptr;
  AudioSource* source = nullptr;
  size_t _index = 0;
  Run _run = Run::None;
  // Number of the latest call of Toggle. A loop may continue only while its own number equals this
  // one.
  int _runs = 0;
};

// Shows how much memory a piece of music uses.
class ReleaseAudioClipTestGod final : public Component {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("clip", clip);
    fields.Add("memory", memory);
    fields.Operation("LoadClip", [this] { Audio::Device().Load(*clip); });
    fields.Operation("ReleaseClip", [this] { Audio::Device().Release(*clip); });
  }
  void OnStart() override { Audio::Device().Load(*clip); }
  // Refreshes the text on every frame, so that the effect of loading and releasing can be seen.
  // The figure is the device's total, not the size of this clip alone; 3145728 bytes are shown as
  // 3.0 MB.
  void ShowFrame(float) override {
    constexpr double bytesInMB = 1 << 20;
    memory->SetText(
        fmt::format("Decoded sounds: {:.1f} MB", static_cast<double>(Audio::Device().BytesDecoded()) / bytesInMB));
  }

 private:
  const AudioClip* clip = nullptr;
  ui::Text* memory = nullptr;
};

// Plays the wind, which gets louder when more of the sea is in view.
class SoundBalancingTestGod final : public NavigationTestGod {
 public:
  void AddFields(Fields& fields) override {
    NavigationTestGod::AddFields(fields);
    fields.Add("wind", wind);
    fields.Operation("StartWind", [this] { _windManager->Play(); });
    fields.Operation("StopWind", [this] { _windManager->Stop(); });
  }

 protected:
  // Creates the camera itself, from both cruisers, because the wind manager needs the main camera
  // and its settings. The buttons use _windManager without a check, so they work only after this
  // has run.
  void Setup(Helper& helper) override {
    const CameraComponents camera = InitialiseCamera(helper, helper.ArgsOf(Faction::Blues).ParentCruiser,
                                                     helper.ArgsOf(Faction::Reds).ParentCruiser);
    _windManager =
        &GetScene().Make<WindManager>(GetScene().Make<AudioSourceWF>(*wind), camera.MainCamera, camera.Settings);
  }

 private:
  AudioSource* wind = nullptr;
  WindManager* _windManager = nullptr;
};

const RegisterComponents<MusicController, SoundGroupController, ReleaseAudioClipTestGod, SoundBalancingTestGod>
    registered;

}  // namespace

}  // namespace warfleet::sandbox
