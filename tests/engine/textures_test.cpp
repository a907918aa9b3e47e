#include "engine/textures.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include "engine/picture.h"

namespace warfleet {
namespace {

class TexturesTest : public testing::Test {
 protected:
  const Region* Show(const char* name) {
    const Picture& picture = *pictures::Find(name);
    return textures.Find(picture, Textures::LookOf(picture, ""), picture.scales.front());
  }

  const std::unique_ptr<SDL_Surface, void (*)(SDL_Surface*)> surface{
      SDL_CreateRGBSurfaceWithFormat(0, 8, 8, 32, SDL_PIXELFORMAT_ARGB8888), SDL_FreeSurface};
  const std::unique_ptr<SDL_Renderer, void (*)(SDL_Renderer*)> renderer{SDL_CreateSoftwareRenderer(surface.get()),
                                                                        SDL_DestroyRenderer};
  Textures textures{*renderer};
};

TEST_F(TexturesTest, ANewSceneHasNoHolesButALateSparkHoldsNothingUp) {
  const auto isWhole = [&](const char* name) {
    textures.BeginFrame();
    Show(name);
    return !textures.LacksAny();
  };
  const auto waitFor = [&](const char* name) {
    for (int i = 0; i < 1000 && !isWhole(name); ++i) SDL_Delay(5);
  };
  waitFor("star");
  textures.MakeRoom();
  EXPECT_FALSE(isWhole("star"));
  EXPECT_TRUE(textures.Lacks());
  waitFor("star");
  ASSERT_TRUE(isWhole("star"));
  EXPECT_FALSE(isWhole("mark-new"));
  EXPECT_FALSE(textures.Lacks());
}

TEST_F(TexturesTest, LargePicturesTakeTurnsAndComeBackWithinTheSameFrame) {
  textures.SetWaits(true);
  textures.BeginFrame();
  ASSERT_TRUE(Show("ui-Stage1"));
  const size_t one = textures.Megabytes();
  textures.BeginFrame();
  const Region* const second = Show("ui-Stage2");
  ASSERT_TRUE(second);
  EXPECT_EQ(one, textures.Megabytes()) << "the first one made room";
  EXPECT_TRUE(Show("ui-Stage1"));
  EXPECT_TRUE(second->texture) << "it is still to be drawn";
  EXPECT_GT(textures.Megabytes(), one);
}

}  // namespace
}  // namespace warfleet
