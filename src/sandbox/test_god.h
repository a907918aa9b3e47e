// The controllers of developers' scenes. Each scene shows one thing at work, out of any battle: its file places the
// real objects, its controller sets them up with the shared helper. Run one with `tools/stage ShipVsTurret --seconds
// 20`.
#pragma once

#include "battle/buildables/buildable.h"
#include "battle/factories.h"
#include "battle/scene/i_camera.h"
#include "engine/base/log.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "sandbox/find_all.h"
#include "sandbox/helper.h"
#include "sandbox/test_targets.h"

namespace warfleet::sandbox {

// Whatever fights in the scene sleeps until it has been set up; when that fails it sleeps on, and the log says why.
class TestGodBase : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;

 protected:
  virtual std::vector<SceneObject*> GetGameObjects() const;
  virtual void Setup(Helper& helper) {}
  template <class T>
  std::vector<T*> All() const {
    return FindAll<T>(GetScene());
  }
  template <class T>
  T& First() const {
    return FindFirst<T>(GetScene());
  }
  // Starts all that the scene file has placed, as in every battle: who looks left is of the right side. A Fate beside
  // one, or an Apart above several, says what is different there.
  void StartAll(Helper& helper) const;
  // A copy of a button template, which says and does this.
  void AddButton(SceneObject& parent, std::string_view prefab, const std::string& label, std::function<void()> action);
  // Half a second from now, then again and again, until the action says false.
  void Repeat(float intervalInS, std::function<bool()> action);

  Helper::Settings settings;

 private:
  static void SetActiveness(const std::vector<SceneObject*>& objects, bool isActive);
};

// What lies ahead of one building or unit that a scene places, other than being built at once and left alone. It stands
// beside its wrapper.
class Fate final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Begin(Helper& helper, battle::Buildable& buildable, const BuildableInitialisationArgs& args);

 private:
  void OnCompleted();
  void AwaitSuccession(Helper& helper, battle::Buildable& buildable, const BuildableInitialisationArgs& args);

  float startsAfterS = 0;
  float healthProportion = 1;             // that it is left with once it is complete
  float endsAfterS = 0;                   // from then on; 0: it lives on
  Template<battle::Buildable> successor;  // built in its place when it has fallen, again and again
  battle::Buildable* _buildable = nullptr;
};

// Whoever stands below it has the sea for himself and his enemy: they see nobody else, and nobody sees them.
class Apart final : public Component {
 public:
  const Helper::Sides& SidesIn(const Helper& helper);

 private:
  const Helper::Sides* _sides = nullptr;
};

// For the many scenes where it is enough that everything placed gets to work.
class BothSidesTestGod final : public TestGodBase {
 public:
  void AddFields(Fields& fields) override;

 protected:
  void Setup(Helper& helper) override { StartAll(helper); }
};

// Wheel, swipes and the edges of the screen move the view, as in a battle. It begins above the left cruiser's place.
// The scene extends "_Navigation".
class NavigationTestGod : public TestGodBase {
 protected:
  void Setup(Helper& helper) override;
  static battle::CameraComponents InitialiseCamera(Helper& helper, const battle::ICruiser& playerCruiser,
                                                   const battle::ICruiser& enemyCruiser);
};

// Steps through the views of a scene: the first, then one after the other.
class CameraCarousel {
 public:
  void Add(Camera* camera);
  void ToggleCamera();

 private:
  std::vector<Camera*> _cameras;
  size_t _next = 0;
  CameraSwitcher _switcher;
};

// Buttons of a scene step through its cameras.
class CameraToggle final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;

 private:
  std::vector<Camera*> cameras;
  CameraCarousel _carousel;
};

// One copy of what a scene shows several times, with a camera of its own.
class ITestScenario {
 public:
  virtual ~ITestScenario() = default;
  virtual warfleet::Camera& Camera() const = 0;
};

template <class TTest>
class MultiCameraTestGod : public TestGodBase {
 public:
  void AddFields(Fields& fields) override {
    TestGodBase::AddFields(fields);
    fields.Add("overviewCamera", overviewCamera);
    fields.Operation("ToggleCamera", [this] { _cameras.ToggleCamera(); });
  }

 protected:
  virtual void InitialiseScenario(TTest& scenario, Helper& helper) = 0;
  virtual float OrderBy(const TTest& scenario) const { return scenario.GameObject().WorldPosition().x; }

  void Setup(Helper& helper) override {
    std::vector<TTest*> scenarios = All<TTest>();
    std::stable_sort(scenarios.begin(), scenarios.end(),
                     [this](const TTest* a, const TTest* b) { return OrderBy(*a) < OrderBy(*b); });
    _cameras.Add(overviewCamera);
    for (TTest* scenario : scenarios) {
      InitialiseScenario(*scenario, helper);
      _cameras.Add(&scenario->Camera());
    }
    _cameras.ToggleCamera();
  }

 private:
  Camera* overviewCamera = nullptr;
  CameraCarousel _cameras;
};

}  // namespace warfleet::sandbox
