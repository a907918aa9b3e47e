/*
 * Checks when a scene calls its components, and what becomes of their waits, deferred actions and
 * event handlers when an owner or a subscription ends. The components here write what happens to
 * them into a text, which is compared after time has been moved on by Frame or Run. Tasks run up
 * to their first wait within the call that starts them, and go on from there when the scene's time
 * or a Completion allows it. Other tests cover the places of mirrored objects and references that
 * outlive a scene.
 */
#include "engine/objects/scene.h"

#include <gtest/gtest.h>

#include "engine/base/log.h"
#include "engine/objects/component_type.h"

namespace warfleet {
namespace {

// Records its callbacks in their order.
class Diary final : public Component {
 public:
  void OnCreated() override { Write("created"); }
  void OnSwitchedOn() override { Write("on"); }
  void OnStart() override { Write("start"); }
  // Only counted, so that the text doesn't depend on how many steps fall into a frame.
  void SimulateStep(float) override { ++steps; }
  void ShowFrame(float) override { Write("frame"); }
  void OnSwitchedOff() override { Write("off"); }
  void OnRemoved() override { Write("removed"); }

  void Write(const char* word) { text += (text.empty() ? "" : " ") + std::string(word); }
  std::string text;
  int steps = 0;
};

// The callbacks of a component's life aren't part of this mask, only those for steps and frames.
static_assert(detail::CallbacksOf<Diary>() == (CallsSimulateStep | CallsShowFrame));

// Below an inactive parent not even OnCreated is called. Activating the parent calls OnCreated and
// OnSwitchedOn at once, while OnStart waits for the next frame.
TEST(SceneTest, CallsBackInTheOrderOfALife) {
  Scene scene("Test");
  SceneObject& parent = scene.AddObject("Parent");
  parent.SetActive(false);
  Diary& diary = parent.AddChild("Child").Add<Diary>();
  scene.Frame(0.02);
  EXPECT_EQ("", diary.text);
  parent.SetActive(true);
  EXPECT_EQ("created on", diary.text);
  scene.Frame(0.02);
  parent.SetActive(false);
  // Switching on a second time repeats neither "created" nor "start".
  parent.SetActive(true);
  scene.Frame(0.02);
  parent.Remove();
  // The component counts as removed at once; the list of roots is checked only after a further
  // frame.
  EXPECT_TRUE(diary.IsRemoved());
  scene.Frame(0.02);
  EXPECT_EQ("created on start frame off on frame off removed", diary.text);
  EXPECT_TRUE(scene.Roots().empty());
}

// The time scale changes the length of a step, not the number of steps in a real second: at 4
// there are still 50, each 4 * 0.02 = 0.08 long. The tolerances allow for a step more or less at
// the edges of a run.
TEST(SceneTest, StepsKeepTheirRealRateAndStandStillAtScaleZero) {
  Scene scene("Test");
  Diary& diary = scene.AddObject("Object").Add<Diary>();
  scene.Run(1);
  EXPECT_NEAR(50, diary.steps, 1);
  scene.GetClock().SetTimeScale(0);
  scene.Run(1);
  EXPECT_NEAR(50, diary.steps, 1);
  scene.GetClock().SetTimeScale(4);
  scene.Run(1);
  EXPECT_NEAR(100, diary.steps, 2);
  EXPECT_FLOAT_EQ(0.08f, scene.GetClock().StepLength());
}

// Counts its frames, and goes to sleep after the third.
class Dozer final : public Component {
 public:
  void ShowFrame(float) override {
    // Falls asleep within its own frame callback, and only at exactly 3, so that after waking it
    // goes on counting without sleeping again.
    if (++frames == 3) Sleep();
  }
  void Rouse() { Wake(); }
  int frames = 0;
};

TEST(SceneTest, ASleepingComponentGetsFramesAgainOnceItIsWoken) {
  Scene scene("Test");
  Dozer& dozer = scene.AddObject("Object").Add<Dozer>();
  for (int frame = 0; frame < 10; ++frame) scene.Frame(0.02);
  EXPECT_EQ(3, dozer.frames);
  dozer.GameObject().SetActive(false);
  dozer.GameObject().SetActive(true);
  scene.Frame(0.02);
  EXPECT_EQ(3, dozer.frames);  // switching it off and on doesn't wake it
  dozer.GameObject().SetActive(false);
  // Woken while it is switched off: it gets no frame yet, but the waking must not be lost. Its
  // next four frames make 3 + 4 = 7.
  dozer.Rouse();
  scene.Frame(0.02);
  EXPECT_EQ(3, dozer.frames);
  dozer.GameObject().SetActive(true);
  for (int frame = 0; frame < 4; ++frame) scene.Frame(0.02);
  EXPECT_EQ(7, dozer.frames);
}

// Below a mirrored parent, x counts to the left: 10 from a parent at 35 is 35 - 10 = 25, while y
// stays as it is.
TEST(SceneTest, PlacesAreMirroredExactly) {
  Scene scene("Test");
  SceneObject& cruiser = scene.AddObject("Cruiser");
  cruiser.at = {35, 0};
  cruiser.mirrored = true;
  SceneObject& turret = cruiser.AddChild("Turret");
  turret.at = {10, 2};
  turret.turn = 30;
  EXPECT_EQ((Vector2{25, 2}), turret.WorldPosition());
  EXPECT_TRUE(turret.IsMirrored());
  // The rotation still reads 30, because mirroring is told apart from it; only the direction shows
  // both, as its x is negative.
  EXPECT_FLOAT_EQ(30, turret.WorldRotation());
  const Vector2 right = turret.Right();
  EXPECT_NEAR(-std::cos(ToRadians(30)), right.x, 1e-5f);
  EXPECT_NEAR(0.5f, right.y, 1e-5f);
  // Setting goes the opposite way: world 20 is 35 - 20 = 15 below the mirrored parent.
  turret.SetWorldPosition({20, 5});
  EXPECT_NEAR(15, turret.at.x, 1e-5f);
  // The turret must look unmirrored in the world although its parent is mirrored, so its own
  // mirroring has to cancel the parent's.
  turret.SetWorldRotation(false, 10);
  EXPECT_FALSE(turret.IsMirrored());
  EXPECT_NEAR(10, turret.WorldRotation(), 1e-4f);
}

// Its tasks leave a letter or a number in `done` at every stage, which shows how far they came.
class Worker final : public Component {
 public:
  Task<> Work() {
    done += "a";
    co_await GetScene().Seconds(*this, 1);
    done += "b";
    const int answer = co_await Ask();
    done += std::to_string(answer);
  }
  // Awaited by Work, so that an answer has to pass through a nested task: 41 in `question` arrives
  // there as 42.
  Task<int> Ask() {
    const int first = co_await question;
    co_return first + 1;
  }
  // Fails after half a second, while Work is still in its wait of one second.
  Task<> Fail() {
    co_await GetScene().Seconds(*this, 0.5f);
    throw std::runtime_error("the pump is broken");
  }
  // WhenAll passes on an error only once the other tasks have ended too, so `done` gets Work's
  // letters before the error's text.
  Task<> Both() {
    std::vector<Task<>> tasks;
    tasks.push_back(Fail());
    tasks.push_back(Work());
    try {
      co_await WhenAll(*this, std::move(tasks));
    } catch (const std::runtime_error& error) {
      done += error.what();
    }
  }
  Completion<int> question;
  std::string done;
};

TEST(TaskTest, GoesOnWhenReadyAndEndsWithItsOwner) {
  Scene scene("Test");
  Worker& worker = scene.AddObject("Worker").Add<Worker>();
  // The returned task is dropped, yet the work goes on: its life hangs on the worker, not on the
  // caller.
  worker.Work();
  EXPECT_EQ("a", worker.done);
  scene.Run(1.1);
  EXPECT_EQ("ab", worker.done);
  // Set resumes the waiting task before it returns, so no frame is needed in between.
  worker.question.Set(41);
  EXPECT_EQ("ab42", worker.done);

  worker.Work();  // the question is answered by now, but the worker is switched off during its first wait
  scene.Run(0.5);
  worker.GameObject().SetActive(false);
  // Switching on again doesn't bring back the wait that switching off has ended.
  worker.GameObject().SetActive(true);
  scene.Run(2);
  EXPECT_EQ("ab42a", worker.done);

  Worker& pooled = scene.AddObject("Pooled").Add<Worker>();
  pooled.Work();
  scene.Run(1.1);
  // Ends the life without removing the object. The task is waiting for the question by now, and
  // the later answer must not resume it.
  pooled.EndLife();
  pooled.question.Set(1);
  EXPECT_EQ("ab", pooled.done);
}

TEST(TaskTest, ErrorsReachTheAwaitingTaskOrElseTheLog) {
  log::Recorder recorder;
  Scene scene("Test");
  Worker& worker = scene.AddObject("Worker").Add<Worker>();
  worker.question.Set(1);
  worker.Both();
  scene.Run(2);
  EXPECT_EQ("ab2the pump is broken", worker.done);
  // An error that an awaiting task has caught isn't logged.
  EXPECT_TRUE(recorder.Lines().empty());
  // Nobody awaits this one, so its error goes to the log.
  worker.Fail();
  scene.Run(1);
  EXPECT_TRUE(recorder.Has("the pump is broken"));
}

// Actions run by their due time, and those due together in the order in which they were deferred,
// hence "b" before "c". The "!" deferred by "a" with no delay still comes before both.
TEST(SceneTest, DeferredActionsLapseWithTheLifeOfTheirOwner) {
  Scene scene("Test");
  Diary& owner = scene.AddObject("Object").Add<Diary>();
  std::string order;
  scene.Defer(owner, 0.1f, [&] { order += "b"; });
  scene.Defer(owner, 0.05f, [&] {
    order += "a";
    scene.Defer(owner, 0, [&] { order += "!"; });
  });
  scene.Defer(owner, 0.1f, [&] { order += "c"; });
  scene.Run(0.2);
  EXPECT_EQ("a!bc", order);
  scene.Defer(owner, 0.1f, [&] { order += "never"; });
  owner.EndLife();
  scene.Run(0.2);
  EXPECT_EQ("a!bc", order);
}

TEST(EventTest, HandlersMayComeAndGoDuringARaise) {
  Event<int> event;
  std::string heard;
  // Declared before the handler that captures them, which ends one and starts the other while the
  // event is being raised.
  Subscription second, late;
  const Subscription first = event.Subscribe([&](int number) {
    heard += std::to_string(number);
    second.End();
    if (!late.IsLive()) late = event.Subscribe([&] { heard += "late"; });
  });
  second = event.Subscribe([&] { heard += "second"; });
  event.Raise(1);
  // The second handler was ended before its turn and isn't called. The late one joined during this
  // raise and is first called in the next.
  EXPECT_EQ("1", heard);
  event.Raise(2);
  EXPECT_EQ("12late", heard);
}

// The outer raise calls the first handler, which raises again; that inner call ends the event.
// These are the two calls, and neither raise may go on to the second handler.
TEST(EventTest, MayEndWhileAHandlerRaisesItAgain) {
  Event<int> event;
  int calls = 0;
  const Subscription first = event.Subscribe([&](int depth) {
    ++calls;
    depth == 0 ? event.Raise(1) : event.End();
  });
  const Subscription second = event.Subscribe([&] { ++calls; });
  event.Raise(0);
  EXPECT_EQ(2, calls) << "the event had ended before the second handler's turn";
}

// A destroyed object never raises its event again, so the event must release a handler as soon as its subscription
// ends.
TEST(EventTest, ReleasesHandlersWhoseSubscriptionHasEnded) {
  Event<> destroyed;
  const auto held = std::make_shared<int>();
  Subscription late, last;
  // Subscribes during the raise, so the event has to take in a new handler and release an ended
  // one in the same raise.
  const Subscription first = destroyed.Subscribe([&] { late = destroyed.Subscribe([] {}); });
  // The handler holds a copy of `held` and ends its own subscription while it runs. A count of 1
  // afterwards shows that the event has let go of that copy without another raise.
  last = destroyed.Subscribe([&last, held] { last.End(); });
  destroyed.Raise();
  EXPECT_EQ(1, held.use_count());
}

// The reference is declared outside the scene's block, so it is read after its target has been
// destroyed with the scene.
TEST(RefTest, ReadsAsNothingOnceRemoved) {
  Ref<Diary> ref;
  {
    Scene scene("Test");
    Diary& diary = scene.AddObject("Object").Add<Diary>();
    ref = diary;
    EXPECT_EQ(&diary, ref.Get());
  }
  EXPECT_EQ(nullptr, ref.Get());
}

}  // namespace
}  // namespace warfleet
