#include "core/sound_players.h"

#include <gtest/gtest.h>

#include "engine/scene.h"

namespace warfleet {
namespace {

TEST(SoundPlayerTest, AGreatExplosionIsNeverLostAmongBullets) {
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
  const auto heard = [&](const AudioClip& clip) {
    return std::ranges::count_if(
        sources, [&](const AudioSource* source) { return source->IsPlaying() && source->clip == &clip; });
  };
  for (int i = 0; i < 12; ++i) player.PlaySound(bullet, {});
  EXPECT_EQ(maxNumOfSounds, heard(bullet));
  player.PlaySound(nuke, {});
  EXPECT_EQ(1, heard(nuke));
  EXPECT_EQ(maxNumOfSounds - 1, heard(bullet));
  scene.Run(1);
  EXPECT_EQ(1, heard(nuke));
  EXPECT_EQ(0, heard(bullet));
  player.PlaySound(bullet, {});
  EXPECT_EQ(1, heard(bullet));
}

}  // namespace
}  // namespace warfleet
