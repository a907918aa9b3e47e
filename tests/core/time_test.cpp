/*
 * Checks game time and what is built on it: pauses, time scales, deferred actions, debouncers,
 * timers, countdowns and pools. The tests move time by hand, through the scene or by passing
 * seconds to OnUpdate, and often look just before and just after an action is due.
 * TimeScaleDeferrer counts its delays in game seconds, so the seconds given to scene.Run have to
 * be multiplied by the time scale.
 */
#include "core/time.h"

#include <gtest/gtest.h>

#include "core/deferrers.h"
#include "core/pool.h"
#include "core/timers.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"

namespace warfleet {
namespace {

// A scene whose time moves only when the test says so.
struct TimeTest : testing::Test {
  Scene scene{"Test"};
  TimeWF time{scene.GetClock()};
  SceneObject& object = scene.AddObject("Deferrers");
  TimeScaleDeferrer& deferrer = object.Add<TimeScaleDeferrer>();
  RealTimeDeferrer& realTimeDeferrer = object.Add<RealTimeDeferrer>();
};

TEST_F(TimeTest, APauseHoldsUpGameTimeOnly) {
  bool inGameTime = false, inRealTime = false;
  deferrer.Defer(scene, [&] { inGameTime = true; }, 1);
  realTimeDeferrer.Defer(scene, [&] { inRealTime = true; }, 1);
  // Both actions are half way here. The pause leaves 0.5 s of game time to go, while the real-time
  // action is due 0.1 s into the 9.6 s run.
  scene.Run(0.5);
  time.SetTimeScale(0);
  const float before = time.TimeSinceGameStartInS();
  scene.Run(0.4);
  EXPECT_FALSE(inRealTime);
  scene.Run(9.6);
  EXPECT_TRUE(inRealTime);
  EXPECT_FALSE(inGameTime);
  EXPECT_EQ(0, time.DeltaTime());
  EXPECT_EQ(before, time.TimeSinceGameStartInS());
  EXPECT_EQ(0, scene.GetClock().StepLength());
  time.SetTimeScale(1);
  scene.Run(0.4);
  EXPECT_FALSE(inGameTime);
  scene.Run(0.2);
  EXPECT_TRUE(inGameTime);
}

TEST_F(TimeTest, DelaysFollowTheTimeScale) {
  for (const float scale : {0.5f, 4.0f}) {
    time.SetTimeScale(scale);
    EXPECT_FLOAT_EQ(0.02f * scale, scene.GetClock().StepLength());
    bool done = false;
    deferrer.Defer(scene, [&] { done = true; }, 2);
    // At scale 0.5 the delay of 2 takes 4 s of running, checked at 3.9 and 4.1; at scale 4 it
    // takes 0.5 s, checked at 0.4 and 0.6.
    scene.Run(2 / scale - 0.1);
    EXPECT_FALSE(done) << scale;
    scene.Run(0.2);
    EXPECT_TRUE(done) << scale;
  }
  // The clock still has scale 4 and a step of 0.08 from the loop; a new TimeWF must bring back
  // 0.02, not scale from 0.08.
  TimeWF nextBattle(scene.GetClock());
  nextBattle.SetTimeScale(1);
  EXPECT_EQ(0.02f, scene.GetClock().StepLength());
}

// Defers with a delay of 0 from within a frame: the action still has to wait for a later frame.
struct DefersInFrame final : Component {
  void ShowFrame(float) override {
    ++frame;
    if (frame == 1) Find().Defer(*this, [this] { ranInFrame = frame; }, 0);
  }
  TimeScaleDeferrer& Find() { return GameObject().Get<TimeScaleDeferrer>(); }
  int frame = 0;
  int ranInFrame = 0;
};

TEST_F(TimeTest, ADelayOfNothingWaitsForTheNextFrame) {
  DefersInFrame& defers = object.Add<DefersInFrame>();
  scene.Frame(0.01);
  EXPECT_EQ(0, defers.ranInFrame);
  scene.Frame(0.01);
  // Had the action run before ShowFrame counted up in the second frame, this would be 1.
  EXPECT_EQ(2, defers.ranInFrame);
}

TEST_F(TimeTest, WhatWasDeferredLapsesWithItsDeferrerAndItsOwner) {
  int done = 0;
  SceneObject& other = scene.AddObject("Owner");
  DefersInFrame& owner = other.Add<DefersInFrame>();
  other.SetActive(false);
  deferrer.Defer(owner, [&] { ++done; }, 1);
  // Ends what the owner has deferred so far, not its later requests: the last one below still
  // runs.
  owner.EndLife();
  scene.Run(2);
  EXPECT_EQ(0, done);
  deferrer.Defer(scene, [&] { ++done; }, 1);
  deferrer.Defer(owner, [&] { ++done; }, 1);
  // Switching the deferrer's object off drops both waiting actions, whoever owns them.
  object.SetActive(false);
  object.SetActive(true);
  scene.Run(2);
  EXPECT_EQ(0, done);
  deferrer.Defer(owner, [&] { ++done; }, 1);
  scene.Run(2);
  EXPECT_EQ(1, done);
}

TEST_F(TimeTest, DebouncersKeepTheFirstOrTheLastRequest) {
  std::vector<double> first, last;
  Debouncer debouncer(time.TimeSinceGameStartProvider(), 0.5f);
  DeferredDebouncer deferredDebouncer(deferrer, 0.25f);
  for (int tenths = 0; tenths <= 20; ++tenths) {
    const double now = tenths / 10.0;
    if (tenths == 0 || tenths == 2 || tenths == 6 || tenths == 10 || tenths == 12) {
      debouncer.Debounce([&] { first.push_back(now); });
    }
    // The action runs in a later pass of the loop, so it needs its own copy of now. Each request
    // restarts the 0.25 s.
    if (tenths <= 2) deferredDebouncer.Debounce([&, now] { last.push_back(now); });
    scene.Run(0.1, 0.05);
    if (tenths == 3) EXPECT_TRUE(last.empty());
  }
  // 0.2 comes too soon after 0.0, and 1.0 too soon after 0.6. Refused requests don't restart the
  // 0.5 s, or 0.6 would be refused too, being 0.4 after 0.2.
  EXPECT_EQ((std::vector{0.0, 0.6, 1.2}), first);
  EXPECT_EQ((std::vector{0.2}), last);
}

TEST_F(TimeTest, ADebouncerOnGameTimeLetsOneRequestThroughInAPause) {
  int done = 0;
  Debouncer debouncer(time.TimeSinceGameStartProvider(), 0.5f);
  scene.Run(5);
  time.SetTimeScale(0);
  for (int i = 0; i < 3; ++i) {
    debouncer.Debounce([&] { ++done; });
    scene.Run(1);
  }
  EXPECT_EQ(1, done);
}

TEST(TimerTest, ReportsWholeSeconds) {
  Timer timer;
  std::vector<int> seconds;
  const Subscription heard =
      timer.OnSecondPassed().Subscribe([&](const TimerEventArgs& args) { seconds.push_back(args.SecondsElapsed); });
  timer.OnUpdate(3);
  timer.Start();
  // Reaches 2.0 and so reports 1 and 2; the next step jumps to 4.5 and reports 4 alone, leaving
  // out 3.
  for (int i = 0; i < 5; ++i) timer.OnUpdate(0.4f);
  timer.OnUpdate(2.5f);
  EXPECT_EQ((std::vector{1, 2, 4}), seconds);
}

TEST(CountdownTest, EndsOnceAndMayBeStartedAnewFromItsEnd) {
  Countdown countdown;
  std::vector<int> seconds;
  int ends = 0;
  const Subscription heard = countdown.OnSecondPassed().Subscribe(
      [&](const CountdownEventArgs& args) { seconds.push_back(args.SecondsRemaining); });
  countdown.Start(3, [&] {
    ++ends;
    // The run that is ending must not undo this new start. It takes two more updates, and the last
    // four find nothing running.
    countdown.Start(2, [&] { ++ends; });
  });
  for (int i = 0; i < 9; ++i) countdown.OnUpdate(1);
  EXPECT_EQ((std::vector{2, 1, 0, 1, 0}), seconds);
  EXPECT_EQ(2, ends);
  countdown.Start(1, [&] { ++ends; });
  countdown.Cancel();
  countdown.OnUpdate(5);
  EXPECT_EQ(2, ends);
}

struct Spark final : IPoolable<int>, TaskOwner {
  const Event<>& Deactivated() const override { return deactivated; }
  void Activate(const int& activationArgs) override { args = activationArgs; }
  void Activate(const int& activationArgs, char) { args = activationArgs; }
  Event<> deactivated;
  int args = 0;
};

struct PoolTest : TimeTest {
  std::vector<Spark*> made;
  Pool<Spark, int> pool{[this]() -> Spark& { return *made.emplace_back(&scene.Make<Spark>()); }};
};

TEST_F(PoolTest, TheLastItemReturnedIsTheFirstReused) {
  Spark* const x = pool.GetItem(1);
  Spark* const y = pool.GetItem(2);
  x->deactivated.Raise();
  y->deactivated.Raise();
  EXPECT_EQ(y, pool.GetItem(3));
  EXPECT_EQ(3, y->args);
  EXPECT_EQ(x, pool.GetItem(4));
  EXPECT_EQ(2u, made.size());
}

TEST_F(PoolTest, OnlyItemsWithoutASideAreLimited) {
  pool.AddCapacity(-1);
  pool.AddCapacity(1);
  pool.SetMaxLimit(2);
  Spark* const first = pool.GetItem(1);
  EXPECT_TRUE(pool.GetItem(2));
  EXPECT_FALSE(pool.GetItem(3));
  pool.GetItem(4, 'b');
  // One made by AddCapacity(1), one for GetItem(2) and one for the request with a side, which may
  // pass the limit of 2.
  EXPECT_EQ(3u, made.size());
  first->deactivated.Raise();
  EXPECT_EQ(first, pool.GetItem(5));
}

TEST_F(PoolTest, AReturnedItemsDeferredActionsNeverRun) {
  time.SetTimeScale(4);
  bool reached = false;
  Spark* const spark = pool.GetItem(1);
  deferrer.Defer(*spark, [&] { reached = true; }, 1);
  spark->deactivated.Raise();
  // Puts the same Spark back into use; four game seconds then pass, well over the delay of 1.
  pool.GetItem(2);
  scene.Run(1);
  EXPECT_FALSE(reached);
}

}  // namespace
}  // namespace warfleet
