/*
 * Runs a developers' scene from OnStart: the battle objects are switched off, Setup wires them to
 * a helper, and they are switched on again once that has succeeded. StartAll, which a Setup can
 * call, passes each buildable to the helper directly or through a Fate, which schedules its
 * construction, damage, destruction and replacement. An Apart above a buildable swaps the helper's
 * common sides for a pair of its own. The cameras work independently of this: a carousel collects
 * them disabled and enables one at a time.
 */
#include "sandbox/test_god.h"

#include "battle/buildables/building.h"
#include "battle/combat/beams.h"
#include "battle/scene/camera.h"
#include "core/prefab.h"
#include "data/model/settings.h"
#include "engine/drawing/camera.h"
#include "engine/objects/templates.h"
#include "engine/ui/graphics.h"
#include "engine/ui/widgets.h"

namespace warfleet::sandbox {

using namespace battle;

namespace {

// Shows a lightning bolt at regular intervals.
class TeslaLightningTestGod final : public Component {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("lightningEmitter", _lightningEmitter);
    fields.Add("strikesTo", _strikesTo);
    fields.Add("fireIntervalInS", fireIntervalInS).Within(0.05, 60);
  }
  void OnStart() override { Fire(); }

 private:
  void Fire() {
    _lightningEmitter->ShowBolt(_strikesTo->WorldPosition());
    // Each shot schedules the next one, so a changed interval takes effect after the shot that is
    // already pending.
    GetScene().Defer(*this, fireIntervalInS, [this] { Fire(); });
  }
  LightningEmitter* _lightningEmitter = nullptr;
  SceneObject* _strikesTo = nullptr;
  float fireIntervalInS = 1;
};

// The settings of a new player, which are never saved.
class TestSettingsManager final : public ISettingsManager {
 public:
  TestSettingsManager() : ISettingsManager(_settings) {}
  void Save() override {}

 private:
  data::SettingsModel _settings;
};

const RegisterComponents<BothSidesTestGod, Apart, Fate, CameraToggle, TeslaLightningTestGod> registered;

// Searches depth-first and stops at the first match on each branch, so a barrel below a prefab
// isn't listed separately. Inactive objects are skipped with everything below them, so that
// SetActiveness doesn't later switch on what the scene file had left off.
void FindFighters(SceneObject& object, std::vector<SceneObject*>& found) {
  if (!object.IsActive()) return;
  if (object.Find<IPrefab>() || object.Find<BarrelController>()) {
    found.push_back(&object);
    return;
  }
  for (SceneObject* child : object.Children()) FindFighters(*child, found);
}

}  // namespace

void TestGodBase::AddFields(Fields& fields) {
  fields.Add("buildSpeedMultiplier", settings.buildSpeedMultiplier).Within(0.01, 1e4);
  fields.Add("numOfDrones", settings.numOfDrones).Within(1, 1000);
  fields.Add("cruisersAtX", settings.cruisersAtX).Within(1, 1000);
}

void TestGodBase::OnStart() {
  try {
    // The list must be taken before anything is switched off, because the search skips inactive
    // objects. The same list then serves to switch them on again.
    const std::vector<SceneObject*> objects = GetGameObjects();
    SetActiveness(objects, false);
    // The scene makes the helper, because callbacks such as those of Fate and Repeat still refer
    // to it after Setup has returned.
    Setup(GetScene().Make<Helper>(GetScene(), settings));
    SetActiveness(objects, true);
  } catch (const std::exception& exception) {
    log::Exception(exception, GetScene().name);
  }
}

std::vector<SceneObject*> TestGodBase::GetGameObjects() const {
  std::vector<SceneObject*> found;
  for (SceneObject* root : GetScene().Roots()) FindFighters(*root, found);
  return found;
}

void TestGodBase::SetActiveness(const std::vector<SceneObject*>& objects, bool isActive) {
  for (SceneObject* object : objects) object->SetActive(isActive);
}

void TestGodBase::StartAll(Helper& helper) const {
  for (Buildable* buildable : All<Buildable>()) {
    const Faction side = Helper::SideOf(*buildable);
    Apart* const ownSides = buildable->GameObject().FindAbove<Apart>();  // objects in an Apart have their own cruisers
    const BuildableInitialisationArgs& args = ownSides ? ownSides->SidesIn(helper).Of(side) : helper.ArgsOf(side);

    // The buildable is one level below its wrapper, and Fate is on the wrapper's object, hence the
    // look at the parent.
    if (Fate* const fate = buildable->GameObject().Parent()->Find<Fate>()) {
      fate->Begin(helper, *buildable, args);  // decides when construction starts
    } else {
      helper.Start(*buildable, args);
    }
  }
}

// Creates the sides on the first call and returns the same pair afterwards, so that all buildables
// below this object meet the same two cruisers. An Apart at x = 200 gets them at x = 150 and x =
// 250.
const Helper::Sides& Apart::SidesIn(const Helper& helper) {
  if (_sides) return *_sides;
  constexpr Vector2 toCruiser{50, 0};
  const Vector2 centre = GameObject().WorldPosition();
  _sides = &GetScene().Make<Helper::Sides>(helper.CreateSides(centre - toCruiser, centre + toCruiser));
  return *_sides;
}

void BothSidesTestGod::AddFields(Fields& fields) {
  TestGodBase::AddFields(fields);
  fields.Operation("DestroyBuildings", [this] {
    for (Building* building : All<Building>()) building->Destroy();
  });
}

void Fate::AddFields(Fields& fields) {
  fields.Add("startsAfterS", startsAfterS).Within(0, 60);
  fields.Add("healthProportion", healthProportion).Within(0.001, 1);
  fields.Add("endsAfterS", endsAfterS).Within(0, 60);
  fields.Add("successor", successor).Optional();
  fields.Operation("End", [this] { _buildable->Destroy(); });
}

// Attaches the listeners before the buildable is initialised, so that neither its completion nor
// its destruction can be missed.
void Fate::Begin(Helper& helper, Buildable& buildable, const BuildableInitialisationArgs& args) {
  _buildable = &buildable;
  if (successor) ReplaceWhenDestroyed(helper, buildable, args);
  Listen(buildable.CompletedBuildable(), [this] { OnCompleted(); });
  helper.Initialise(buildable, args);
  GetScene().Defer(GetScene(), startsAfterS, [&buildable] { buildable.StartConstruction(); });
}

// The listener copies args, because it runs long after the caller's reference may have ended.
// Successors go straight to Helper::Start, so the delay, the health and the scheduled end apply to
// the first object only.
void Fate::ReplaceWhenDestroyed(Helper& helper, Buildable& buildable, const BuildableInitialisationArgs& args) {
  Listen(buildable.Destroyed(), [this, &helper, args] {
    SceneObject& object = Templates::Clone(*successor.root, GetScene());
    object.at = GameObject().at;
    object.mirrored = GameObject().mirrored;
    Buildable& next = object.GetBelow<Buildable>();
    helper.Start(next, args);
    ReplaceWhenDestroyed(helper, next, args);  // the successor is replaced in the same way
  });
}

void Fate::OnCompleted() {
  // With a healthProportion of 0.25 and a maximum health of 400, the damage is 0.75 * 400 = 300.
  if (healthProportion < 1) _buildable->TakeDamage((1 - healthProportion) * _buildable->MaxHealth(), nullptr);
  if (endsAfterS > 0) GetScene().Defer(GetScene(), endsAfterS, [this] { _buildable->Destroy(); });
}

// Prepares only the camera. A derived scene that also places buildables has to call StartAll
// itself.
void NavigationTestGod::Setup(Helper& helper) {
  InitialiseCamera(helper, helper.ArgsOf(Faction::Blues).ParentCruiser, helper.ArgsOf(Faction::Reds).ParentCruiser);
}

CameraComponents NavigationTestGod::InitialiseCamera(Helper& helper, const ICruiser& playerCruiser,
                                                     const ICruiser& enemyCruiser) {
  Scene& scene = helper.GetScene();
  return FindFirst<CameraInitialiser>(scene).Initialise(scene.Make<TestSettingsManager>(), playerCruiser, enemyCruiser,
                                                        scene.Make<NavigationPermitters>(),
                                                        helper.FactoryProvider().UpdaterProvider());
}

void TestGodBase::AddButton(SceneObject& parent, std::string_view prefab, const std::string& label,
                            std::function<void()> action) {
  // The prefab needs a button on its root and a child called "Label" with a text.
  SceneObject& button = Templates::Clone(Templates::Load(prefab), parent);
  button.Child("Label").Get<ui::Text>().SetText(label);
  Listen(button.Get<ui::Button>().Clicked(), std::move(action));
}

// The interval is copied when the coroutine starts, so later changes to the caller's field have no
// effect on a running repetition.
Task<> TestGodBase::Repeat(float intervalInS, std::function<void()> action) {
  constexpr float untilFirstInS = 0.5f;
  co_await GetScene().Seconds(*this, untilFirstInS);
  while (true) {
    action();
    co_await GetScene().Seconds(*this, intervalInS);
  }
}

void CameraToggle::AddFields(Fields& fields) {
  fields.Add("cameras", cameras);
  fields.Operation("ToggleCamera", [this] { _carousel.ShowNext(); });
}

void CameraToggle::OnStart() {
  for (Camera* camera : cameras) _carousel.Add(camera);
  _carousel.ShowNext();
}

// Null cameras are left out. The others are disabled here, so that after the first ShowNext just
// one camera of the carousel is enabled.
void CameraCarousel::Add(Camera* camera) {
  if (!camera) return;
  camera->SetEnabled(false);
  _cameras.push_back(camera);
}

void CameraCarousel::ShowNext() {
  if (_cameras.empty()) return;
  _switcher.SetActiveCamera(_cameras[_next]);
  // _next is the camera to show at the next call, not the current one. Three cameras give 0, 1, 2,
  // 0; the check for an empty list also prevents a modulo by zero.
  _next = (_next + 1) % _cameras.size();
}

}  // namespace warfleet::sandbox
