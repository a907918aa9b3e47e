/*
 * Runs a composite highlighter from a template in a scene of its own and measures on the screen
 * where its arrow, frame and mask end up. The tests pass a centre and a size to Highlight, and run
 * the scene first where they need the picture after it has moved. The window size comes from the
 * global Screen::Current(), which the first test changes for each window. The fixture's destructor
 * resets it, so that a later test in the same process doesn't inherit the last window.
 */
#include "tutorial/highlighters.h"

#include <gtest/gtest.h>

#include "core/camera.h"
#include "engine/drawing/screen.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "engine/ui/graphics.h"

namespace warfleet::tutorial {
namespace {

class HighlightersTest : public testing::Test {
 protected:
  HighlightersTest() {
    Templates::Fill(scene, "Test/CompositeHighlighter");
    scene.FindObject("TestGod")->Remove();
    highlighter =
        &scene.FindFirst<HighlighterInitialiser>()->CreateHighlighter(scene.Make<CameraWF>(*Camera::Main(scene)));
  }
  ~HighlightersTest() override { Screen::Current() = {}; }

  // The middle value is the corner with the smallest coordinates: centre (300, 300) and size (100,
  // 100) give (250, 250).
  static HighlightArgs Around(Vector2 centre, Vector2 size) { return {centre, centre - size * 0.5f, size}; }

  Scene scene{"Highlighters"};
  ICoreHighlighter* highlighter = nullptr;
};

TEST_F(HighlightersTest, FrameAndArrowStayOnTheScreenBesideWhatTheyShow) {
  const Vector2 size{160, 120}, border{16, 16};
  for (const Vector2 window : {Vector2{1920, 1080}, Vector2{1024, 768}, Vector2{2400, 1080}}) {
    Screen::Current() = {.width = static_cast<int>(window.x), .height = static_cast<int>(window.y)};
    scene.Run(0.02);
    for (const float across : {0.0f, 0.1f, 0.5f, 0.9f, 1.0f}) {
      for (const float up : {0.0f, 0.3f, 0.5f, 1.0f}) {
        // Maps 0 to 1 onto the centres at which the object just fits the window. At width 1920 and
        // object width 160, x runs from 80 to 1840, so the extremes touch the edges without
        // crossing them.
        const Vector2 centre{size.x / 2 + across * (window.x - size.x), size.y / 2 + up * (window.y - size.y)};
        SCOPED_TRACE(testing::Message() << window.x << "x" << window.y << " at " << centre.x << ", " << centre.y);
        const HighlightArgs args = Around(centre, size);
        highlighter->Highlight(args);
        scene.Run(1);
        SceneObject& arrow = scene.FindFirst<ArrowHighlighter>()->GameObject();
        ASSERT_TRUE(arrow.IsActiveInScene());
        const Bounds picture = ui::Rect::Of(arrow.Child("Picture")).ScreenBox(),
                     point = ui::Rect::Of(arrow).ScreenBox();
        // Shrunk by 16 on each side, to 128 by 88, so the arrow may reach slightly over the
        // object's margin but not cover its inside.
        const Bounds object = Bounds::Around(centre, size - border * 2);
        EXPECT_FALSE(object.Contains(point.Centre()) || object.Contains(picture.Centre()));
        const Bounds screen{{-1, -1}, window + Vector2{1, 1}};
        EXPECT_TRUE(screen.Contains(picture.min) && screen.Contains(picture.max));
        // Starts as a single point and grows with each image's box. If the frame reached 90 to the
        // left but 94 to the right, its middle would be 2 off and the check below would fail.
        Bounds frame = Bounds::Around(centre, {});
        for (const ui::Image* part : scene.FindFirst<FourSquareHighlighter>()->GameObject().FindAllBelow<ui::Image>()) {
          const Bounds box = part->GetRect().ScreenBox();
          EXPECT_TRUE(screen.Contains(box.min) && screen.Contains(box.max)) << part->GameObject().Parent()->name;
          frame.Include(box.min);
          frame.Include(box.max);
        }
        EXPECT_LT(Distance(frame.Centre(), centre), 2) << "the frame should be even";
        // Clamping the arrow's centre to the frame yields the frame's nearest point; for a centre
        // inside the frame the distance is 0.
        const Vector2 nearest{Clamp(point.Centre().x, frame.min.x, frame.max.x),
                              Clamp(point.Centre().y, frame.min.y, frame.max.y)};
        EXPECT_LT(Distance(point.Centre(), nearest), 20) << "the arrow should point at the frame from close by";
      }
    }
  }
}

TEST_F(HighlightersTest, WhatIsLitCanBePressedBeforeTheLightArrives) {
  highlighter->Highlight(Around({300, 300}, {100, 100}));
  const ui::Mask& mask = *scene.FindFirst<ui::Mask>();
  scene.Run(1);
  highlighter->Highlight(Around({1500, 800}, {100, 100}));
  scene.Run(0.02);
  // The new place lets presses through after 0.02 seconds, while (900, 550), halfway between the
  // two places, still blocks them. The opening must therefore jump and not travel with the light.
  EXPECT_FALSE(mask.IsHit(mask.GetRect().FromScreen({1500, 800})));
  EXPECT_TRUE(mask.IsHit(mask.GetRect().FromScreen({900, 550})));
}

TEST_F(HighlightersTest, LargeThingsNeedNoArrow) {
  highlighter->Highlight(Around({300, 300}, {100, 100}));
  const SceneObject& arrow = scene.FindFirst<ArrowHighlighter>()->GameObject();
  EXPECT_TRUE(arrow.IsActive());
  // No frame runs between Highlight and the check, so Highlight itself has to switch the arrow
  // off.
  highlighter->Highlight(Around({900, 500}, {800, 400}));
  EXPECT_FALSE(arrow.IsActive());
}

}  // namespace
}  // namespace warfleet::tutorial
