#include "engine/drawing/textures.h"

#include <SDL.h>
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <fstream>

#include "engine/drawing/painter.h"
#include "engine/files/files.h"
#include "engine/files/picture.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/widgets.h"

// Replaces the SDL function to simulate a graphics card that refuses large textures.
static int s_maxPixels = 1 << 30;
extern "C" SDL_Texture* SDL_CreateTexture(SDL_Renderer* renderer, Uint32 format, int access, int width, int height) {
  static const auto make = reinterpret_cast<decltype(&SDL_CreateTexture)>(dlsym(RTLD_NEXT, "SDL_CreateTexture"));
  return width * height > s_maxPixels ? nullptr : make(renderer, format, access, width, height);
}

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

TEST_F(TexturesTest, ANewSceneWaitsForItsPicturesButNotForLaterOnes) {
  const auto isWhole = [&](const char* name) {
    textures.BeginFrame();
    Show(name);
    return !textures.HasAnyGaps();
  };
  const auto waitFor = [&](const char* name) {
    for (int i = 0; i < 1000 && !isWhole(name); ++i) SDL_Delay(5);
  };
  waitFor("star");
  textures.BeginScene();
  EXPECT_FALSE(isWhole("star"));
  EXPECT_TRUE(textures.HasNoticeableGaps());
  waitFor("star");
  ASSERT_TRUE(isWhole("star"));
  EXPECT_FALSE(isWhole("mark-new"));
  EXPECT_FALSE(textures.HasNoticeableGaps());
}

TEST_F(TexturesTest, AButtonHasAPlateWhileItsNextOneIsRead) {
  Scene scene{"Buttons"};
  SceneObject& canvas = scene.AddObject("Canvas");
  canvas.Add<ui::Canvas>();
  SceneObject& button = Templates::Clone(Templates::Load("Ui/Button"), canvas);
  Painter painter(renderer.get(), textures);
  const auto showsAPlate = [&] {
    textures.BeginFrame();
    painter.Begin(1920, 1080);
    button.Get<ui::Image>().Draw(painter);
    painter.DropTriangles();
    return std::exchange(painter.quads, 0) > 0;
  };
  for (int i = 0; i < 1000 && !showsAPlate(); ++i) SDL_Delay(5);
  button.Get<ui::ButtonLook>().SetInteractable(false);
  EXPECT_TRUE(showsAPlate());
}

TEST_F(TexturesTest, LargePicturesTakeTurnsAndComeBackWithinTheSameFrame) {
  textures.SetSynchronous(true);
  textures.BeginFrame();
  ASSERT_TRUE(Show("ui-Stage1"));
  const size_t one = textures.Megabytes();
  textures.BeginFrame();
  const Region* const second = Show("ui-Stage2");
  ASSERT_TRUE(second);
  EXPECT_EQ(one, textures.Megabytes()) << "the first picture should have made room for the second";
  EXPECT_TRUE(Show("ui-Stage1"));
  EXPECT_TRUE(second->texture) << "the second picture should stay loaded until this frame is drawn";
  EXPECT_GT(textures.Megabytes(), one);
}

TEST_F(TexturesTest, WhatTheGraphicsCardRefusesIsShownSmallerOrNotAtAll) {
  textures.SetSynchronous(true);
  s_maxPixels = 0;
  textures.BeginFrame();
  EXPECT_FALSE(Show("ui-Stage1"));
  EXPECT_FALSE(Show("star"));
  s_maxPixels = 1'000'000;
  textures.BeginScene();  // refused pictures are tried again at a change of scene
  textures.BeginFrame();
  EXPECT_TRUE(Show("star")) << "should fit on a smaller atlas page";
  const Region* const smaller = Show("ui-Stage1");
  ASSERT_TRUE(smaller);
  int width = 0;
  SDL_QueryTexture(smaller->texture, nullptr, nullptr, &width, nullptr);
  EXPECT_EQ(960, width);
  s_maxPixels = 1 << 30;
}

// Converting a picture to a film's brightness and colour planes and back must hardly change its colours.
TEST(PictureFileTest, AFilmHasThePicturesColours) {
  const std::string path = files::Content() + "/pictures/ui-Stage1@0.png";
  PictureFile same(path), again(path);
  const YuvPicture yuv = YuvPicture::Of(same);
  ASSERT_EQ(1920, yuv.width);
  std::vector<uint32_t> row(static_cast<size_t>(yuv.width));
  double difference = 0;
  for (int y = 0; y < yuv.height; ++y) {
    ASSERT_TRUE(again.Read(row.data()));
    for (int x = 0; x < yuv.width; ++x) {
      const size_t spot = static_cast<size_t>(y / 2 * ((yuv.width + 1) / 2) + x / 2);
      const double light = yuv.light[static_cast<size_t>(y * yuv.width + x)], blue = yuv.blue[spot] - 128.0,
                   red = yuv.red[spot] - 128.0;
      const uint32_t pixel = row[static_cast<size_t>(x)];
      difference += std::abs(light + 1.402 * red - (pixel & 255)) +
                    std::abs(light - 0.344 * blue - 0.714 * red - (pixel >> 8 & 255)) +
                    std::abs(light + 1.772 * blue - (pixel >> 16 & 255));
    }
  }
  EXPECT_LT(difference / 3 / yuv.width / yuv.height, 1.5);
}

TEST(PictureFileTest, ADamagedFileIsNoPicture) {
  std::ifstream original(files::Content() + "/pictures/ui-Stage1@0.png", std::ios::binary);
  const std::string whole(std::istreambuf_iterator<char>(original), {});
  const std::string path = files::SavedData() + "/damaged.png";
  std::string bent = whole;
  bent[whole.size() / 2] ^= 0x55;
  constexpr char millionTimesMillion[] = "IHDR\0\x0f\x42\x40\0\x0f\x42\x40\x08\x02\0\0\0\xd3\x0f\xaf\x2a";
  std::string boastful = whole;
  boastful.replace(12, sizeof(millionTimesMillion) - 1, millionTimesMillion, sizeof(millionTimesMillion) - 1);
  for (const std::string& damaged : {std::string(), std::string("no picture"), whole.substr(0, 20),
                                     whole.substr(0, whole.size() / 2), bent, boastful}) {
    files::WriteAtomically(path, damaged);
    PictureFile file(path);
    EXPECT_TRUE(file.Width() == 0 || YuvPicture::Of(file).IsEmpty()) << damaged.size();
  }
  EXPECT_EQ(0, PictureFile(path + "-missing").Width());
}

}  // namespace
}  // namespace warfleet
