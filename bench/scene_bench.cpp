/*
 * Measures three costs of scene objects: a frame that updates many small components, the cloning
 * of a tree of objects, and the loading of templates. The first two build their objects in code,
 * while the last one works on the game's assets.
 */
#include <benchmark/benchmark.h>

#include "engine/drawing/sprites.h"
#include "engine/files/files.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"

namespace warfleet {
namespace {

class Ticker final : public Component {
 public:
  void SimulateFrame(float deltaTime) override { time += deltaTime; }
  float time = 0;
};

void FrameOf5000Components(benchmark::State& state) {
  Scene scene("Bench");
  for (int i = 0; i < 1000; ++i) {
    SceneObject& object = scene.AddObject("Object");
    for (int j = 0; j < 5; ++j) object.Add<Ticker>();
  }
  for (auto _ : state) scene.Frame(1.0 / 60);
}
BENCHMARK(FrameOf5000Components)->Unit(benchmark::kMicrosecond);

void CloneOf30Objects(benchmark::State& state) {
  Scene templates("Templates", nullptr, Scene::Use::Templates);
  SceneObject& ship = templates.AddObject("Ship");
  for (int i = 0; i < 29; ++i) {
    // Every third part hangs on the ship itself, and the next two on that part. This makes ten
    // branches and, with the ship, 30 objects on three levels.
    SceneObject& part = (i % 3 ? *ship.Children().back() : ship).AddChild("Part");
    part.Add<SpriteRenderer>();
    part.Add<Ticker>();
  }
  auto scene = std::make_unique<Scene>("Bench");
  int clones = 0;
  for (auto _ : state) {
    Templates::Clone(ship, *scene);
    // Starts an empty scene after 500 clones, or 15,000 objects, so that memory stays bounded. The
    // replacement isn't timed.
    if (++clones % 500) continue;
    state.PauseTiming();
    scene = std::make_unique<Scene>("Bench");
    state.ResumeTiming();
  }
}
BENCHMARK(CloneOf30Objects)->Unit(benchmark::kMicrosecond);

void LoadAllTemplates(benchmark::State& state) {
  for (auto _ : state) {
    Templates::Reset(files::Assets());
    for (const std::string& name : Templates::AllNames()) {
      // Skips names whose last part begins with an underscore. Without a slash, rfind() + 1 wraps
      // to 0 and the whole name is checked.
      if (name.substr(name.rfind('/') + 1)[0] != '_') benchmark::DoNotOptimize(Templates::Load(name));
    }
  }
  state.counters["templates"] = static_cast<double>(Templates::AllNames().size());
}
BENCHMARK(LoadAllTemplates)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace warfleet
