// Base classes for the controllers of developers' scenes. Each scene shows one feature outside a battle: the scene file
// places the real game objects, and the controller sets them up with the shared helper.
// Run a scene with `tools/stage ShipVsTurret --seconds 20`.
#pragma once

#include "battle/buildables/buildable.h"
#include "battle/scene/i_camera.h"
#include "engine/base/log.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "sandbox/find_all.h"
#include "sandbox/helper.h"
#include "sandbox/test_targets.h"

namespace warfleet::sandbox {

// Keeps the scene's battle objects inactive until they have been set up. If the setup fails, they stay inactive and the
// error is logged.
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
  // Starts every building and unit that the scene file has placed. As in every battle, objects that face left belong to
  // the right side. The components Fate and Apart change how objects are started.
  void StartAll(Helper& helper) const;
  // Clones a button template into the parent, and gives the button its label and action.
  void AddButton(SceneObject& parent, std::string_view prefab, const std::string& label, std::function<void()> action);
  // Runs the action after half a second, and then at each interval.
  Task<> Repeat(float intervalInS, std::function<void()> action);

  Helper::Settings settings;

 private:
  static void SetActiveness(const std::vector<SceneObject*>& objects, bool isActive);
};

// Schedules when a building or unit is constructed, damaged, destroyed and replaced. Without this component,
// construction begins immediately and nothing else happens. Must be on the same object as the wrapper component.
class Fate final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Begin(Helper& helper, battle::Buildable& buildable, const BuildableInitialisationArgs& args);

 private:
  void OnCompleted();
  void ReplaceWhenDestroyed(Helper& helper, battle::Buildable& buildable, const BuildableInitialisationArgs& args);

  float startsAfterS = 0;
  float healthProportion = 1;             // applied when construction is complete
  float endsAfterS = 0;                   // time from completion to scheduled destruction; 0: none
  Template<battle::Buildable> successor;  // replaces the object whenever it is destroyed
  battle::Buildable* _buildable = nullptr;
};

// Isolates the buildings and units below it: both sides see each other, but nothing else in the scene.
class Apart final : public Component {
 public:
  const Helper::Sides& SidesIn(const Helper& helper);

 private:
  const Helper::Sides* _sides = nullptr;
};

// Starts everything that the scene file has placed. Most scenes need no more than that.
class BothSidesTestGod final : public TestGodBase {
 public:
  void AddFields(Fields& fields) override;

 protected:
  void Setup(Helper& helper) override { StartAll(helper); }
};

// Lets the mouse wheel, swipes and the edges of the screen move the camera, as in a battle. The camera starts at the
// left cruiser. The scene file must extend "_Navigation".
class NavigationTestGod : public TestGodBase {
 protected:
  void Setup(Helper& helper) override;
  static battle::CameraComponents InitialiseCamera(Helper& helper, const battle::ICruiser& playerCruiser,
                                                   const battle::ICruiser& enemyCruiser);
};

// Cycles through the cameras of a scene.
class CameraCarousel {
 public:
  void Add(Camera* camera);
  void ShowNext();

 private:
  std::vector<Camera*> _cameras;
  size_t _next = 0;
  CameraSwitcher _switcher;
};

// Lets a scene's buttons cycle through its cameras.
class CameraToggle final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;

 private:
  std::vector<Camera*> cameras;
  CameraCarousel _carousel;
};

// One of several similar set-ups in a scene, each with its own camera.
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
    fields.Operation("ToggleCamera", [this] { _cameras.ShowNext(); });
  }

 protected:
  virtual void InitialiseScenario(TTest& scenario, Helper& helper) = 0;
  virtual float OrderBy(const TTest& scenario) const { return scenario.GameObject().WorldPosition().x; }

  void Setup(Helper& helper) override {
    std::vector<TTest*> scenarios = All<TTest>();
    std::ranges::stable_sort(scenarios, {}, [this](const TTest* scenario) { return OrderBy(*scenario); });
    _cameras.Add(overviewCamera);
    for (TTest* scenario : scenarios) {
      InitialiseScenario(*scenario, helper);
      _cameras.Add(&scenario->Camera());
    }
    _cameras.ShowNext();  // begins with the overview
  }

 private:
  Camera* overviewCamera = nullptr;
  CameraCarousel _cameras;
};

}  // namespace warfleet::sandbox
