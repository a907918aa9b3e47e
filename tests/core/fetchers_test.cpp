#include "core/fetchers.h"

#include <gtest/gtest.h>

#include "core/prefab_cache.h"
#include "core/string_tables.h"
#include "data/content/static_prefab_keys.h"
#include "engine/base/log.h"
#include "engine/files/audio_clip.h"

namespace warfleet {
namespace {

struct NoSuchComponent : Component {};

// A call that returns gives "no error", which matches none of the expected messages; an exception
// of another type passes through and fails the test.
template <class Call>
std::string ErrorOf(Call call) {
  try {
    call();
  } catch (const std::invalid_argument& error) {
    return error.what();
  }
  return "no error";
}

TEST(FetchersTest, AWrongAddressIsNamed) {
  PrefabFetcher prefabs;
  SpriteFetcher sprites;
  PvPArenaBackgroundSpriteProvider arenas(sprites);
  MaterialFetcher materials;
  const data::HullKey missing("Bathtub");
  EXPECT_EQ("Failed to retrieve prefab: Assets/Resources_moved/Prefabs/BattleScene/Hulls/Bathtub.prefab",
            ErrorOf([&] { prefabs.GetPrefabAsync<Component>(missing); }));
  // The Trident prefab is found, so this fails one step later, at the component, which no prefab
  // can hold as the type exists only here.
  EXPECT_EQ(
      "There is no NoSuchComponent on the prefab: Assets/Resources_moved/Prefabs/BattleScene/Hulls/Trident.prefab",
      ErrorOf([&] { prefabs.GetPrefabAsync<NoSuchComponent>(data::StaticPrefabKeys::Hulls::Trident); }));
  EXPECT_EQ("Failed to retrieve sprite for path: Sprites/no.png",
            ErrorOf([&] { sprites.GetSpriteAsync("Sprites/no.png"); }));
  EXPECT_EQ("Failed to retrieve sprites for path: Sprites/no.png",
            ErrorOf([&] { sprites.GetMultiSpritesAsync("Sprites/no.png"); }));
  EXPECT_EQ("Failed to retrieve material: Skybox8-Noon", ErrorOf([&] { materials.GetMaterialAsync("Skybox8-Noon"); }));
  EXPECT_EQ("Unknown map 9", ErrorOf([&] { arenas.GetSpriteAsync(9); }));
  EXPECT_EQ("Assets/Resources_moved/Sprites/Skies/Backgrounds/PvPBackgroundMercenaryOne.png", arenas.GetSpritePath(8));
}

TEST(FetchersTest, AMissingSoundIsSilent) {
  log::Recorder log;
  const AudioClip* const clip = SoundFetcher().GetSoundAsync({SoundType::Music, "whale-song"});
  EXPECT_TRUE(clip->isStandIn);
  EXPECT_TRUE(log.Lines().empty());
  EXPECT_EQ("Assets/Resources_moved/Sounds/Music/confusion-danger",
            SoundFetcher::CreateSoundPath({SoundType::Music, "confusion-danger"}));
}

}  // namespace
}  // namespace warfleet
