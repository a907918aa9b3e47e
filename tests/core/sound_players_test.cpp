/*
 * Checks that a SoundPlayer held to ten pooled sources starts each sound it is asked for even when
 * they are all busy, by counting clip starts in the device's hook and sources in the pool's
 * factory.
 */
#include "core/sound_players.h"

#include <gtest/gtest.h>

#include "engine/objects/scene.h"

namespace warfleet {
namespace {

TEST(SoundPlayerTest, NothingIsLostWhenAllPlacesAreTaken) {
  Scene scene("Test");
  std::vector<AudioSource*> sources;
  Pool<AudioSourcePoolable, AudioSourceActivationArgs> pool([&]() -> AudioSourcePoolable& {
    sources.push_back(&scene.AddObject("Place").Add<AudioSource>());
    return scene.Make<AudioSourcePoolable>(scene.Make<IAudioSource>(*sources.back()), scene);
  });
  SoundFetcher fetcher;
  constexpr int maxNumOfSounds = 10;
  SoundPlayer player(fetcher, pool, maxNumOfSounds);
  const AudioClip bullet{.name = "Test/bullet", .lengthInS = 0.5f}, nuke{.name = "Test/nuke", .lengthInS = 5};
  std::map<const AudioClip*, int> heard;
  Audio::Device().onStart = [&](const AudioClip& clip) { ++heard[&clip]; };
  for (int i = 0; i < 12; ++i) player.PlaySound(bullet, {});
  player.PlaySound(nuke, {});
  EXPECT_EQ(12, heard[&bullet]);
  EXPECT_EQ(1, heard[&nuke]);
  // After one second the 0.5 s bullets are over, but a 5 s nuke is not.
  scene.Run(1);
  player.PlaySound(nuke, {});
  // The hook refers to the local map, and the device outlives this test.
  Audio::Device().onStart = nullptr;
  EXPECT_EQ(2, heard[&nuke]);
  EXPECT_EQ(maxNumOfSounds, std::ssize(sources));
  EXPECT_TRUE(std::ranges::any_of(sources, [](const AudioSource* source) { return source->IsPlaying(); }));
}

}  // namespace
}  // namespace warfleet
