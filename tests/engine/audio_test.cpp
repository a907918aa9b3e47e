/*
 * Checks how sources and the audio device play, mix and drop sounds. The first tests need only the
 * scene's time: a source counts as playing until the length of its clip has passed. Most later
 * ones open the device for recording, and Hear then advances the scene, updates the device and
 * records the mix frame by frame, so that loudness can be compared in numbers. The device is
 * shared by the tests, so a test that opens it closes it at its end, and one that pauses it
 * resumes it.
 */
#include "engine/sound/audio.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "engine/base/log.h"
#include "engine/files/document.h"
#include "engine/files/files.h"
#include "engine/objects/scene.h"

namespace warfleet {
namespace {

class AudioTest : public testing::Test {
 protected:
  AudioTest() {
    const AudioClip* const half = &_half;
    source.clip = half;
  }
  // The tests count by this half second: after 0.4 s the sound still plays, after 0.6 s it is
  // over. It is declared before `scene` and so outlives the sources that point to it.
  const AudioClip _half{.name = "Test/half", .lengthInS = 0.5f};
  Scene scene{"Test"};
  // Refers to an object that `scene` owns, so it has to be declared after `scene`: members are
  // initialised in the order of their declaration.
  AudioSource& source = scene.AddObject("Horn").Add<AudioSource>();
};

TEST_F(AudioTest, PlaysForItsRealLengthWithoutASoundCard) {
  // The game's time stands still, yet the sound must run out, since its length counts in real
  // time.
  scene.GetClock().SetTimeScale(0);
  source.Play();
  EXPECT_TRUE(source.IsPlaying());
  scene.Run(0.4);
  EXPECT_TRUE(source.IsPlaying());
  // Without this restart the sound would be over at 0.5 s. With it, it still plays 0.8 s after the
  // first Play and ends before 1 s.
  source.Play();
  scene.Run(0.4);
  EXPECT_TRUE(source.IsPlaying());  // from the start again
  scene.Run(0.2);
  EXPECT_FALSE(source.IsPlaying());

  // A loop goes on after four times the length of its clip. Hiding its object ends it, and Play on
  // a hidden object starts nothing.
  source.looping = true;
  source.Play();
  scene.Run(2);
  EXPECT_TRUE(source.IsPlaying());
  source.GameObject().SetActive(false);
  EXPECT_FALSE(source.IsPlaying());
  source.Play();
  EXPECT_FALSE(source.IsPlaying());

  source.GameObject().SetActive(true);
  source.clip = nullptr;
  source.Play();
  EXPECT_FALSE(source.IsPlaying());
}

TEST_F(AudioTest, APauseFreezesEverySound) {
  source.Play();
  // The second that passes in the pause must not count, or the half-second clip would be over
  // before the pause ends.
  Audio::Device().SetPaused(true);
  scene.Run(1);
  EXPECT_TRUE(source.IsPlaying());
  Audio::Device().SetPaused(false);
  scene.Run(0.6);
  EXPECT_FALSE(source.IsPlaying());
}

TEST_F(AudioTest, AMissingSoundIsSilentAndReportedOnce) {
  log::Recorder recorder;
  source.clip = clips::Find("Assets/Resources_moved/Sounds/Firing/no-such-gun");
  EXPECT_TRUE(source.clip->isStandIn);
  EXPECT_EQ(source.clip, clips::Find("Firing/no-such-gun"));
  EXPECT_FALSE(clips::Exists("Firing/no-such-gun"));
  EXPECT_EQ(1u, recorder.Lines().size());
  source.Play();
  EXPECT_FALSE(source.IsPlaying());
}

// Plays many more sounds than there are voices, of a clip without a file, on OpenAL's null device.
TEST_F(AudioTest, RunsOnWithTooManySounds) {
  ::setenv("ALSOFT_DRIVERS", "null", 1);
  log::Recorder recorder;
  Audio& audio = Audio::Device();
  audio.Open();
  std::vector<AudioSource*> sources;
  // Makes 400 sounds: 200 sources and a one-off sound beside each. Every fiftieth source loops,
  // beginning with the first.
  for (int i = 0; i < 200; ++i) {
    sources.push_back(&scene.AddObject("Gun").Add<AudioSource>());
    sources.back()->clip = &_half;
    sources.back()->GameObject().at = {static_cast<float>(20 * i), 0};
    sources.back()->looping = i % 50 == 0;
    sources.back()->Play();
    audio.PlayAt(_half, {static_cast<float>(20 * i), 20}, 1);
  }
  for (int i = 0; i < 20; ++i) {
    scene.Frame(1.0 / 60);
    audio.Update();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  // Takes away a looping source while it plays, so that the updates below have to cope with its
  // absence.
  sources[0]->GameObject().Remove();
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
  do {  // files load in the background, which can take long on a busy machine
    audio.Update();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  } while (!recorder.Has("Test/half") && std::chrono::steady_clock::now() < end);
  audio.Close();
  // The scene has advanced by only 20 frames, about 0.33 s, however long the wait for the file
  // took. So this half-second sound, which doesn't loop, can't be over yet.
  EXPECT_TRUE(sources[1]->IsPlaying());
  EXPECT_TRUE(recorder.Has("Test/half"));
}

TEST_F(AudioTest, ASoundIsForgottenOnDemandUnlessItPlays) {
  Audio& audio = Audio::Device();
  audio.OpenForRecording();
  const AudioClip& clip = *clips::Find("Impacts/Splash");
  audio.Load(clip);
  audio.Update();
  const size_t bytes = audio.BytesDecoded();
  EXPECT_GT(bytes, 0u);
  source.clip = &clip;
  source.Play();
  // A playing source keeps the samples of its clip in memory, so this Release changes nothing. The
  // second one, after Stop and ten updates, brings the count down to zero.
  audio.Release(clip);
  EXPECT_EQ(bytes, audio.BytesDecoded());
  source.Stop();
  for (int i = 0; i < 10; ++i) audio.Update();  // it fades out
  audio.Release(clip);
  EXPECT_EQ(0u, audio.BytesDecoded());
  audio.Close();
}

// Returns the loudness of the next `seconds` of the mix, and expects no step between two samples that would be heard as
// a click.
float Hear(Scene& scene, double seconds, float highestStep = 1) {
  std::vector<float> samples;
  for (double time = 0; time < seconds; time += 1.0 / 60) {
    scene.Frame(1.0 / 60);
    Audio::Device().Update();
    Audio::Device().Record(samples, Audio::RecordingRate / 60);
  }
  double power = 0;
  // Left and right alternate in the mix, so a sample's predecessor in the same channel is two
  // places back. The first two samples have none and are skipped.
  for (size_t i = 2; i < samples.size(); ++i) {
    power += samples[i] * samples[i];
    EXPECT_LT(std::abs(samples[i] - samples[i - 2]), highestStep);
  }
  // The root mean square is proportional to the amplitude, so the quotient of two readings is the
  // factor between two volumes.
  return static_cast<float>(std::sqrt(power / static_cast<double>(samples.size())));
}

TEST_F(AudioTest, WhatPlaysForLongGoesOnWithAnotherSoundCard) {
  Audio& audio = Audio::Device();
  source.looping = true;
  for (const char* const name : {"Engines/Frigate", "Music/zarro-base"}) {  // music is read while it plays
    audio.OpenForRecording();
    source.clip = clips::Find(name);
    source.Play();
    const float before = Hear(scene, 1);
    // Closing and opening again acts out the change of sound card. The source is not started a
    // second time: the reopened device has to pick it up by itself.
    audio.Close();
    scene.Run(0.1);
    audio.OpenForRecording();
    const float after = Hear(scene, 1);
    EXPECT_NEAR(before, after, before / 4) << name;
    // Two silent readings would also be equal, so the sound must be heard at all.
    EXPECT_GT(before, 0) << name;
    source.Stop();
    audio.Close();
  }
}

// The file ends where its first samples should begin, as after an interrupted download.
TEST_F(AudioTest, ALoopWithoutSamplesDoesNotStopTheGame) {
  std::string sound = ReadWholeFile(files::Content() + "/sounds/Engines/Frigate.ogg");
  constexpr std::string_view lastHeader = "\5vorbis", page = "OggS";
  // The third header of a Vorbis stream begins with the byte 5 and the word "vorbis", and an Ogg
  // page begins with "OggS". The file is cut right after the first "OggS" behind that header, so
  // the next page breaks off after four bytes.
  sound.resize(sound.find(page, sound.find(lastHeader)) + page.size());
  files::WriteAtomically(files::SavedData() + "/cut.ogg", sound);
  // The clip's name is a path relative to the sounds folder, so it has to lead from there to the
  // saved data.
  const std::filesystem::path folder = std::filesystem::relative(files::SavedData(), files::Content() + "/sounds");
  const AudioClip cut{.name = folder / "cut", .lengthInS = 60};

  Audio& audio = Audio::Device();
  audio.OpenForRecording();
  source.clip = &cut;
  source.looping = true;
  source.Play();
  // The loop finds nothing to repeat. If it went on looking for samples, the test would never get
  // past this line.
  EXPECT_EQ(0, Hear(scene, 0.2));
  audio.Close();
}

TEST_F(AudioTest, EverythingElseIsSofterWhileAWordIsSpoken) {
  Audio& audio = Audio::Device();
  audio.OpenForRecording();
  // Keeps the radio itself out of the mix, so that the readings measure the music alone.
  audio.HearOnly(SoundKind::Music);
  source.kind = SoundKind::Music;
  source.clip = clips::Find("Engines/Frigate");
  source.looping = true;
  source.volume = 0.3f;
  source.Play();
  // Hear also serves to let time pass: the readings that are thrown away give a volume time to
  // settle before the one that counts.
  Hear(scene, 0.2);
  const float alone = Hear(scene, 1);
  auto& radio = scene.AddObject("Radio").Add<AudioSource>();
  radio.kind = SoundKind::Alert;
  radio.clip = clips::Find("Events/drones-all-focused");
  radio.Play();
  Hear(scene, 0.2);
  EXPECT_NEAR(0.4f, Hear(scene, 1) / alone, 0.1f);
  Hear(scene, 1.5);
  EXPECT_NEAR(1, Hear(scene, 1) / alone, 0.1f);
  radio.Play();
  Hear(scene, 0.3);
  // The pause comes 0.3 s into the spoken word, while the music is still lowered.
  audio.SetPaused(true);
  Hear(scene, 0.6);
  EXPECT_NEAR(1, Hear(scene, 1) / alone, 0.1f)
      << "the music should return to its full volume in a pause, where the player may want to adjust it";
  audio.SetPaused(false);
  audio.Close();
}

TEST_F(AudioTest, GunsMakeWayForTheNuke) {
  Audio& audio = Audio::Device();
  audio.OpenForRecording();
  audio.HearOnly(SoundKind::Ambient);
  source.clip = clips::Find("Engines/Frigate");
  source.kind = SoundKind::Ambient;
  source.looping = true;
  source.volume = 0.3f;
  source.Play();
  Hear(scene, 0.2);
  const float alone = Hear(scene, 1);
  // A common shot leaves the engine's volume as it is, while the nuke lowers it to about 0.4. As
  // only ambient sounds are heard, neither blast adds to the readings.
  audio.PlayAt(*clips::Find("Firing/artillery"), {}, 1);
  EXPECT_NEAR(1, Hear(scene, 1) / alone, 0.1f);
  audio.PlayAt(*clips::Find("Impacts/Nuke"), {}, 1);
  Hear(scene, 0.2);
  EXPECT_NEAR(0.4f, Hear(scene, 1) / alone, 0.1f);
  source.Stop();
  audio.Close();
}

TEST_F(AudioTest, EqualSoundsAtTheSameTimeAndPlaceAreJoined) {
  Audio& audio = Audio::Device();
  audio.OpenForRecording();
  const AudioClip& shot = *clips::Find("Firing/big-cannon");
  constexpr float quiet = 0.1f;
  audio.PlayAt(shot, {}, quiet);
  const float alone = Hear(scene, 0.5);
  // After three seconds the first shot no longer counts as simultaneous, so the four joined sounds
  // below come from the salvo alone.
  Hear(scene, 3);
  // Of five shots within four units, the first gets a voice and the others join it. The result is
  // louder than one shot but far from five times as loud.
  for (int i = 0; i < 5; ++i) audio.PlayAt(shot, {static_cast<float>(i), 0}, quiet);
  const float salvo = Hear(scene, 0.5);
  EXPECT_EQ(4, audio.Tally().Joined);
  EXPECT_GT(salvo, 1.1f * alone);
  EXPECT_LT(salvo, 2.5f * alone);
  audio.PlayAt(shot, {}, quiet);        // later
  audio.PlayAt(shot, {100, 0}, quiet);  // elsewhere
  EXPECT_EQ(4, audio.Tally().Joined);
  audio.Close();
}

TEST_F(AudioTest, WhatMakesWayForLouderSoundsDoesNotClick) {
  Audio& audio = Audio::Device();
  audio.OpenForRecording();
  const AudioClip& hum = *clips::Find("Engines/SiegeDestroyer");
  // The hums lie 20 units apart so that they aren't joined, and there are more of them than
  // voices. The louder newcomer below then takes the voice of one of them, which is the single
  // CutOff.
  for (int i = 0; i < 150; ++i) audio.PlayAt(hum, {static_cast<float>(20 * i), 0}, 0.01f);
  Hear(scene, 0.2);
  audio.PlayAt(hum, {}, 0.02f);
  // Allows steps of 0.05 only, instead of 1, because a voice that breaks off abruptly shows as a
  // jump between samples.
  Hear(scene, 0.3, 0.05f);
  EXPECT_EQ(1, audio.Tally().CutOff);
  EXPECT_EQ(6, audio.Tally().WithoutVoice);
  audio.Close();
}

}  // namespace
}  // namespace warfleet
