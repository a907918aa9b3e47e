/*
 * Builds one random scene of sprites and particles, then measures how long a painter needs to walk
 * its root objects and flush the result. Scene, pictures and textures are prepared once, and each
 * pass repeats the same draw. The benchmark's argument is the scale in pixels per metre, so the
 * same objects are measured at two zoom levels.
 */
#include <SDL.h>
#include <benchmark/benchmark.h>

#include "engine/app.h"
#include "engine/base/random.h"
#include "engine/drawing/painter.h"
#include "engine/drawing/particles.h"
#include "engine/drawing/sprites.h"
#include "engine/files/picture.h"
#include "engine/objects/scene.h"

namespace warfleet {
namespace {

// Draws 3,000 sprites with sixty different pictures in random order, and 2,000 particles, without the cost of the
// graphics driver. Either all of them are in view, or one in a hundred.
void Draw3000SpritesAnd2000Particles(benchmark::State& state) {
  // The final 0 keeps a driver that is already set in the environment.
  SDL_setenv("SDL_VIDEODRIVER", "offscreen", 0);
  Application application({.title = "Bench", .width = 1920, .height = 1080, .isHidden = true});
  Textures& textures = application.GetRenderer().GetTextures();
  textures.SetSynchronous(true);
  Scene scene("Bench");
  // The fixed seed gives each run the same scene, so that results can be compared.
  Random random(3);
  std::vector<const Picture*> all;
  for (const Picture* picture : pictures::All()) {
    const bool isOfBattle =
        picture->name.starts_with("bld-") || picture->name.starts_with("air-") || picture->name.starts_with("ship-");
    if (isOfBattle && all.size() < 60) all.push_back(picture);
  }
  for (int i = 0; i < 300; ++i) {
    SceneObject& group = scene.AddObject("Group");
    if (i % 2) group.Add<PaintBelow>().paint.look = "opponent";
    group.at = {random.Uniform(-48, 48), random.Uniform(-18, 18)};
    for (int k = 0; k < 10; ++k) {
      SceneObject& object = group.AddChild("Sprite");
      object.at = {random.Uniform(-2, 2), random.Uniform(-2, 2)};
      object.turn = random.Uniform(0, 360);
      if (!all.empty()) object.Add<SpriteRenderer>().sprite = random.Item(all);
    }
  }
  for (int i = 0; i < 20; ++i) {
    SceneObject& source = scene.AddObject("Smoke");
    source.at = {random.Uniform(-48, 48), random.Uniform(-18, 18)};
    ParticleSystem& particles = source.Add<ParticleSystem>();
    particles.texture = pictures::Find("puff");
    particles.burstCount = 100;
    particles.startLifetime = {1000, 1000};
    particles.Play();
  }
  Painter painter(nullptr, textures);
  textures.BeginFrame();
  const float scale = static_cast<float>(state.range(0));
  const auto draw = [&] {
    painter.Begin(1920, 1080);
    // Puts the origin in the middle of the screen, with y pointing up. At 19 pixels per metre,
    // 1920 pixels show 101 m, from -50.5 to 50.5, so sprites at up to 48 + 2 m are in view. At
    // 190, only about 10 m remain.
    painter.state.frame = painter.state.world = {scale, 0, 0, -scale, 960, 540};
    for (const SceneObject* root : scene.Roots()) painter.Branch(*root);
    painter.Flush();
  };
  // Draws once before the timing starts, to keep first-time work out of the result.
  draw();
  for (auto _ : state) draw();
  state.counters["calls"] = painter.drawCalls;
  state.counters["quads"] = painter.quads;
}
BENCHMARK(Draw3000SpritesAnd2000Particles)->Arg(19)->Arg(190)->ArgName("pixelsPerMetre")->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace warfleet
