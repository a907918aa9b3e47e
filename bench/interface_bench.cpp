// Measures a frame with a thousand visible widgets, up to the graphics driver: input, scene, layout and geometry.
#include <benchmark/benchmark.h>

#include "engine/app.h"
#include "engine/drawing/painter.h"
#include "engine/drawing/screen.h"
#include "engine/files/picture.h"
#include "engine/input/input.h"
#include "engine/objects/templates.h"
#include "engine/ui/widgets.h"

namespace warfleet {
namespace {

void ShowThousandWidgets(benchmark::State& state) {
  // The final 0 lets a driver from the environment win.
  setenv("SDL_VIDEODRIVER", "offscreen", 0);
  Application application({.width = 1920, .height = 1080, .isHidden = true});
  Textures& textures = application.GetRenderer().GetTextures();
  textures.SetSynchronous(true);
  // The scene has to be one of the current scenes, because the loop below advances and draws it
  // through them.
  Scene& scene = Scenes::Current().Make("Bench");
  SceneObject& canvas = scene.AddObject("Canvas");
  canvas.Add<ui::Canvas>();
  SceneObject& grid = canvas.AddChild("Grid");
  ui::Grid& places = grid.Add<ui::Grid>();
  // A thousand cells in 40 columns make 25 rows. 40 * 46 = 1840 and 25 * 42 = 1050, so the whole
  // grid fits on a screen of 1920 by 1080.
  places.columns = 40;
  places.cell = {46, 42};
  // Half of the widgets are buttons with a stretched background, the others are labels.
  std::vector<ui::Text*> texts;
  for (int i = 0; i < 1000; ++i) {
    if (i % 2) {
      SceneObject& button = Templates::Clone(Templates::Load("Ui/WideButton"), grid);
      ui::Rect::Of(button).SetSize({42, 38});
      ui::Rect& icon = ui::Rect::Of(button.AddChild("Icon"));
      icon.SetSize({24, 24});
      icon.GameObject().Add<ui::Image>().SetSprite(pictures::Find("i-Ship"));
    } else {
      texts.push_back(&Templates::Clone(Templates::Load("Ui/Label"), grid).Get<ui::Text>());
      texts.back()->SetText(std::to_string(i));
    }
  }
  Painter painter(nullptr, textures);
  int frame = 0;
  for (auto _ : state) {
    // Argument 0 leaves all labels as they are, 1 changes a text before each frame. The counter
    // then advances twice per pass, here and for the pointer.
    if (state.range(0))
      // Changes one label per frame.
      texts[static_cast<size_t>(frame++) % texts.size()]->SetText(std::to_string(frame));
    // The pointer moves right at a height of 500 and returns to 0 after 1899, so each pass routes
    // a new position. Input comes before the scene's frame, and drawing comes last, so that it
    // shows the state of this pass.
    Input::Current().router->Route({{PointerChange::Kind::Move, {static_cast<float>(frame++ % 1900), 500}, 0, 0, {}}});
    Scenes::Current().Frame(1.0 / 60);
    textures.BeginFrame();
    painter.Begin(1920, 1080);
    painter.isOverlay = true;
    Renderer::Overlay()(painter, Scenes::Current().All());
    painter.Flush();
  }
  state.counters["quads"] = painter.quads;
  state.counters["calls"] = painter.drawCalls;
}
BENCHMARK(ShowThousandWidgets)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace warfleet
