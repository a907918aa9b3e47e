/*
 * Checks how buttons sound, act and get enabled or hidden, and how a panel slides, in a small
 * scene built in code. Make puts a button below the canvas, Tell hands a pointer event straight to
 * one component, and Player records the sounds. The button tests check effects that must show at
 * once, without a frame being run; only the panel test lets time pass.
 */
#include "ui/buttons.h"

#include <gtest/gtest.h>

#include "core/commands.h"
#include "core/i_sound_players.h"
#include "core/sound_keys.h"
#include "core/time.h"
#include "engine/input/input.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"
#include "engine/ui/widgets.h"
#include "ui/panels.h"

namespace warfleet::ui {
namespace {

using Kind = PointerEvent::Kind;

// Appends a space after each sound's name, so comparing with "chunky-click " also proves that the
// sound was played exactly once. Clips passed directly leave no trace.
struct Player final : ISingleSoundPlayer {
  bool IsPlayingSound() const override { return false; }
  void PlaySound(const SoundKey& key, bool) override { played += key.Name() + " "; }
  void PlaySound(const AudioClip&, bool) override {}
  void Stop() override {}
  std::string played;
};

class ButtonsTest : public testing::Test {
 protected:
  template <class T>
  T& Make() {
    SceneObject& object = canvas.AddChild("Button");
    // Added before T, so that the button finds the group it fades on its own object.
    object.Add<CanvasGroup>();
    return object.Add<T>();
  }
  // Skips the search for what lies under the pointer: position and the other details stay empty,
  // and other components of the same object hear nothing.
  static void Tell(Component& component, Kind kind) { component.OnPointer({kind, {}, {}, 0, 0, nullptr}); }

  Scene scene{"Buttons"};
  SceneObject& canvas = scene.AddObject("Canvas");
  Player player;
};

TEST_F(ButtonsTest, FadesSoundsAndActs) {
  CanvasGroupButtonChunky& button = Make<CanvasGroupButtonChunky>();
  int actions = 0, changes = 0;
  button.Initialise(player, [&] { ++actions; });
  const Subscription changed = button.EnabledChange().Subscribe([&] { ++changes; });
  Tell(button, Kind::Click);
  EXPECT_EQ("chunky-click ", player.played);
  EXPECT_EQ(1, actions);
  button.SetEnabled(false);
  // The second call leaves the button as disabled as before, yet the expected count of 2 includes
  // it.
  button.SetEnabled(false);
  EXPECT_EQ(2, changes);
  EXPECT_FALSE(button.IsActiveAndEnabled());
  EXPECT_FLOAT_EQ(0.4f, button.GameObject().Get<CanvasGroup>().alpha);
}

TEST_F(ButtonsTest, ForgetsThePointerWhenItsPanelIsDismissed) {
  struct Parent final : IDismissableEmitter {
    const Event<>& Dismissed() const override { return dismissed; }
    Event<> dismissed;
  } parent;
  CanvasGroupButton& button = Make<CanvasGroupButton>();
  ButtonLook& look = button.GameObject().Add<ButtonLook>();
  button.Initialise(player, nullptr, &parent);
  Tell(look, Kind::Down);
  // The look and the button are separate components, so each has to be told. No Up follows: only
  // the parent's dismissal can end the pressed state.
  Tell(button, Kind::Down);
  ASSERT_TRUE(look.IsPressed());
  parent.dismissed.Raise();
  EXPECT_FALSE(look.IsPressed());
}

TEST_F(ButtonsTest, ACommandThatCannotBeExecutedHidesItsButton) {
  bool can = false;
  Command command([] {}, [&] { return can; });
  ButtonController& button = Make<ButtonController>();
  button.Initialise(player, command);
  EXPECT_FALSE(button.GameObject().IsActive());
  can = true;
  // Changing the variable alone tells nobody; the button asks the command again when this event is
  // raised.
  command.EmitCanExecuteChanged();
  EXPECT_TRUE(button.GameObject().IsActive());
}

TEST_F(ButtonsTest, AreOnlyEnabledWhileTheirFilterPermitsIt) {
  BroadcastingFilter filter(false);
  CanvasGroupButton& button = Make<CanvasGroupButton>();
  button.Initialise(player, nullptr);
  // Applies the filter's present value on creation, which disables the button before any change is
  // raised.
  const FilterToggler toggler(filter, {&button});
  EXPECT_FALSE(button.IsActiveAndEnabled());
  filter.SetIsMatch(true);
  EXPECT_TRUE(button.IsActiveAndEnabled());
}

TEST_F(ButtonsTest, APanelSlidesWhileTheBattleStandsStill) {
  SlidingPanel& panel = canvas.AddChild("Panel").Add<SlidingPanel>();
  panel.Initialise();
  // With the clock's scale at 0, the panel can only move if it measures unscaled time.
  scene.GetClock().SetTimeScale(0);
  scene.Run(0.2);
  EXPECT_EQ(PanelState::Hidden, panel.State().Value());
  panel.Show();
  EXPECT_EQ(PanelState::Sliding, panel.State().Value());
  scene.Run(0.5);
  EXPECT_EQ(PanelState::Shown, panel.State().Value());
  EXPECT_NEAR(500, Rect::Of(panel.GameObject()).Offset().y, 2);
  panel.Hide();
  // The half second that was enough for showing must leave the panel still on its way here.
  scene.Run(0.5);
  EXPECT_EQ(PanelState::Sliding, panel.State().Value());  // hiding takes longer than showing
  scene.Run(2);
  EXPECT_EQ(PanelState::Hidden, panel.State().Value());
}

}  // namespace
}  // namespace warfleet::ui
