#include "engine/audio.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <thread>

#include "engine/log.h"
#include "engine/scene.h"

namespace warfleet {
namespace {

class AudioTest : public testing::Test {
 protected:
  AudioTest() {
    const AudioClip* const half = &_half;
    source.clip = half;
  }
  const AudioClip _half{.name = "Test/half", .lengthInS = 0.5f};
  Scene scene{"Test"};
  AudioSource& source = scene.AddObject("Horn").Add<AudioSource>();
};

TEST_F(AudioTest, PlaysForItsRealLengthWithoutASoundCard) {
  scene.GetClock().SetTimeScale(0);
  source.Play();
  EXPECT_TRUE(source.IsPlaying());
  scene.Run(0.4);
  EXPECT_TRUE(source.IsPlaying());
  source.Play();
  scene.Run(0.4);
  EXPECT_TRUE(source.IsPlaying());  // from the start again
  scene.Run(0.2);
  EXPECT_FALSE(source.IsPlaying());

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
  Audio::Device().SetPaused(true);
  scene.Run(1);
  EXPECT_TRUE(source.IsPlaying());
  Audio::Device().SetPaused(false);
  scene.Run(0.6);
  EXPECT_FALSE(source.IsPlaying());
}

TEST_F(AudioTest, AMissingSoundIsSilentAndToldOnce) {
  log::Recorder recorder;
  source.clip = clips::Find("Assets/Resources_moved/Sounds/Firing/no-such-gun");
  EXPECT_TRUE(source.clip->isStandIn);
  EXPECT_EQ(source.clip, clips::Find("Firing/no-such-gun"));
  EXPECT_FALSE(clips::Exists("Firing/no-such-gun"));
  EXPECT_EQ(1u, recorder.Lines().size());
  source.Play();
  EXPECT_FALSE(source.IsPlaying());
}

// Many more sounds than there are voices, some of them without a file, with the device that is heard by nobody.
TEST_F(AudioTest, RunsOnWithTooManySounds) {
  ::setenv("ALSOFT_DRIVERS", "null", 1);
  log::Recorder recorder;
  Audio& audio = Audio::Device();
  audio.Open();
  std::vector<AudioSource*> sources;
  for (int i = 0; i < 200; ++i) {
    sources.push_back(&scene.AddObject("Gun").Add<AudioSource>());
    sources.back()->clip = &_half;
    sources.back()->looping = i % 50 == 0;
    sources.back()->Play();
    audio.PlayAt(_half, {static_cast<float>(i), 0}, 1);
  }
  for (int i = 0; i < 20; ++i) {
    scene.Frame(1.0 / 60);
    audio.Update();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  sources[0]->GameObject().Remove();
  audio.Update();
  audio.Close();
  EXPECT_TRUE(sources[1]->IsPlaying());
  EXPECT_TRUE(recorder.Has("Test/half"));
}

}  // namespace
}  // namespace warfleet
