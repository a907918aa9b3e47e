// Scenes that compare units and buildings by cost: groups or factories fight each other, and plates show how much each
// side has lost.
#include <fmt/format.h>

#include <set>

#include "battle/buildables/units/unit_factories.h"
#include "core/timers.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/templates.h"
#include "sandbox/test_god.h"

namespace warfleet::sandbox {

using namespace battle;

namespace {

// The cast drops the fraction, and losses are multiplied only afterwards: a cost of 12.8 counts as
// 12, so three losses show as 36.
int CostOf(const IBuildable& buildable) { return static_cast<int>(buildable.CostInDroneS()); }

// Places a raft below a building, because there is no hull to carry it.
void PutOnRaft(const Buildable& building) {
  SceneObject& raft = Templates::Clone(Templates::Load("Sandbox/Raft"), building.GetScene());
  raft.at = building.Position();
}

// Clones and starts several units or buildings in a row that leads away from the enemy.
std::vector<Buildable*> SpawnRow(const Helper& helper, const BuildableInitialisationArgs& args, SceneObject& prefab,
                                 int count, Vector2 at, float spacing) {
  // A cruiser that looks left has its enemy on the left, so its row grows to the right, and the
  // other way round. The first member stands exactly at the given position, and a count of 0 gives
  // an empty row.
  const bool looksLeft = args.ParentCruiser.GetDirection() == Direction::Left;
  const float awayFromEnemy = looksLeft ? 1 : -1;
  std::vector<Buildable*> row;
  for (int i = 0; i < count; ++i) {
    SceneObject& object = Templates::Clone(prefab, helper.GetScene());
    object.mirrored = looksLeft;
    Buildable& member = object.GetBelow<Buildable>();
    helper.Start(member, args);
    object.SetWorldPosition(at);
    // The raft copies the building's position, so this has to follow SetWorldPosition.
    if (member.GetTargetType() == TargetType::Buildings) PutOnRaft(member);
    // The step depends on the width of the member just placed, but counts narrow ones as 1 wide.
    // With a spacing of 1.2, a width of 5 moves the next member by 6, and a width of 0.5 moves it
    // by 1.2.
    at.x += awayFromEnemy * spacing * std::max(1.0f, member.Size().x);
    row.push_back(&member);
  }
  return row;
}

// Two groups fight until one is destroyed. The survivors are then destroyed as well.
class BalancingTest final : public Component, public ITestScenario {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("left", _left).Optional();
    fields.Add("right", _right).Optional();
    fields.Add("numOfLeft", numOfLeft).Within(1, 50);
    fields.Add("numOfRight", numOfRight).Within(1, 50);
    fields.Add("offsetInM", offsetInM).Within(1, 100);
    fields.Add("spacingMultiplier", spacingMultiplier).Within(0.1, 20);
    fields.Add("altitude", altitude);
    fields.Add("kamikazeSignal", _kamikazeSignal).Optional();
    fields.Add("startsAfterS", startsAfterS).Within(0, 60);
    fields.Add("camera", _camera).Child("Camera");
    fields.Add("heading", _heading).Child("Heading");
    fields.Add("plate", _plate).Child("Plate");
    fields.Add("clock", _clock).Child("Clock");
  }
  warfleet::Camera& Camera() const override { return *_camera; }

  // Only the heading is set at once; the fight is set up after the delay. The helper is captured
  // by reference, so it must outlive that delay.
  void Initialise(Helper& helper) {
    _heading->text = fmt::format("{}: {} vs {}: {}", _left.root->name, numOfLeft, _right.root->name, numOfRight);
    GetScene().Defer(*this, startsAfterS, [this, &helper] { Begin(helper); });
  }

 private:
  struct Group {
    std::vector<Buildable*> alive;
    int lost = 0, costOfOne = 0;
    std::string State() const { return fmt::format("{} left, lost {}", alive.size(), lost * costOfOne); }
  };

  static constexpr Vector2 ToCruiser{35, 0};  // from the centre of the test

  void Begin(Helper& helper) {
    const Vector2 centre = GameObject().WorldPosition();
    // The scene holds the sides, because they are used beyond this call: units are started with
    // references to them.
    const Helper::Sides& sides =
        GetScene().Make<Helper::Sides>(helper.CreateSides(centre - ToCruiser, centre + ToCruiser));
    // Both groups must be filled before the plate is written and before the kamikaze signal looks
    // up its target in the right group.
    Spawn(helper, sides.blues, *_left.root, numOfLeft);
    Spawn(helper, sides.reds, *_right.root, numOfRight);
    ShowLosses();
    _clock->Initialise("Time Elapsed: ", "s");
    _clock->Begin();
    if (_kamikazeSignal.root) BuildKamikazeSignal(helper);
  }

  void Spawn(Helper& helper, const BuildableInitialisationArgs& args, SceneObject& prefab, int count) {
    const Faction faction = args.ParentCruiser.GetFaction();
    // Blues start left of the centre and the others right of it. With the default of 15 the first
    // members are 30 apart, and the rows grow outwards from there.
    const float x = faction == Faction::Blues ? -offsetInM : offsetInM;
    const Vector2 offset{x, HeightOf(prefab.GetBelow<Buildable>().GetTargetType())};
    Group& group = _groups[static_cast<int>(faction)];
    group.alive = SpawnRow(helper, args, prefab, count, GameObject().WorldPosition() + offset, spacingMultiplier);
    // One member stands for the whole group, since all are clones of the same prefab. front()
    // needs at least one member, which the lower limit of 1 on the count fields provides.
    group.costOfOne = CostOf(*group.alive.front());
    for (Buildable* member : group.alive) Listen(member->Destroyed(), [this, &group, member] { Lose(group, *member); });
  }

  // Returns a height relative to the test object. Everything that is neither a ship nor an
  // aircraft stands at 0.
  float HeightOf(TargetType type) const {
    if (type == TargetType::Ships) return WaterLine;
    return type == TargetType::Aircraft ? altitude : 0;
  }

  // Builds a kamikaze signal whose enemy cruiser is at the position of the right group's last building, so that all
  // aircraft dive into that building.
  void BuildKamikazeSignal(Helper& helper) {
    constexpr float delayInS = 1;
    // Read once, before the delay, so the target stays at this point even if the building is
    // destroyed in the meantime. back() is the member farthest from the centre and requires a
    // group that isn't empty.
    const Vector2 target = _groups[1].alive.back()->Position();
    const Helper::Sides& sides =
        GetScene().Make<Helper::Sides>(helper.CreateSides(GameObject().WorldPosition() - ToCruiser, target));
    GetScene().Defer(*this, delayInS, [this, &helper, &sides] {
      // The signal stands level with the test object, at the x where the left row begins. The
      // spacing of 1 has no effect on a row of one.
      SpawnRow(helper, sides.blues, *_kamikazeSignal.root, 1, GameObject().WorldPosition() - Vector2{offsetInM, 0}, 1);
    });
  }

  // The member leaves the list even after the end, but then no longer counts as a loss. For
  // example, losing one of three units that cost 100 each shows "2 left, lost 100".
  void Lose(Group& group, Buildable& member) {
    std::erase(group.alive, &member);
    if (_isScenarioOver) return;
    ++group.lost;
    ShowLosses();
    if (group.alive.empty()) End();
  }

  void End() {
    // Set first, because destroying the survivors below calls Lose again, which would otherwise
    // count them and end the test a second time.
    _isScenarioOver = true;
    _clock->Stop();
    log::Message(fmt::format("{} ends after {:.0f} s: {}", _heading->text, GetScene().GetClock().Time(), _plate->text));
    for (const Group& group : _groups) {
      for (Buildable* survivor : std::vector(group.alive)) survivor->Destroy();  // a copy: Destroy() changes the list
    }
  }

  void ShowLosses() { _plate->text = _groups[0].State() + "   :   " + _groups[1].State(); }

  Template<Buildable> _left, _right, _kamikazeSignal;
  int numOfLeft = 1, numOfRight = 1;
  float offsetInM = 15, spacingMultiplier = 1.2f, altitude = 10;
  float startsAfterS = 0;
  warfleet::Camera* _camera = nullptr;
  WorldText *_heading = nullptr, *_plate = nullptr;
  TimerController* _clock = nullptr;
  // Indexed by the value of the faction: 0 is the left group and 1 the right one. Listeners keep
  // references to the elements, so they must stay in place.
  Group _groups[2];
  bool _isScenarioOver = false;
};

// A factory that keeps building one kind of unit fights a factory that builds another kind, or two rows of defences.
// The test ends when a factory or the last defence is destroyed.
class ProductionTest final : public Component, public ITestScenario {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("left", _left.unit).Optional();
    fields.Add("right", _right.unit).Optional();
    fields.Add("basicDefence", _basicDefence).Optional();
    fields.Add("advancedDefence", _advancedDefence).Optional();
    fields.Add("numOfBasicDefences", numOfBasicDefences).Within(0, 20);
    fields.Add("numOfAdvancedDefences", numOfAdvancedDefences).Within(0, 20);
    fields.Add("numOfDrones", numOfDrones).Within(1, 100);
    fields.Add("offsetInM", offsetInM).Within(1, 100);
    fields.Add("camera", _camera).Child("Camera");
    fields.Add("heading", _heading).Child("Heading");
    fields.Add("leftPlate", _left.plate).Child("LeftPlate");
    fields.Add("rightPlate", _right.plate).Child("RightPlate");
  }
  warfleet::Camera& Camera() const override { return *_camera; }

  // The presence of a right unit selects the kind of test. The left prefab is prepared first,
  // because placing its factory reads the unit's category and cost from the prefab.
  void Initialise(Helper& helper) {
    const Vector2 centre = GameObject().WorldPosition();
    const Helper::Sides& sides = GetScene().Make<Helper::Sides>(
        helper.CreateSides(centre - Vector2{offsetInM, 0}, centre + Vector2{offsetInM, 0},
                           {.buildSpeedMultiplier = 2, .numOfDrones = numOfDrones}));
    Prepare(_left, helper);
    const bool hasTwoFactories = _right.unit.root;
    if (hasTwoFactories) {
      PlaceBothFactories(helper, sides);
    } else {
      PlaceFactoryAgainstDefences(helper, sides);
    }
    ShowKills(_left, _right);
    ShowKills(_right, _left);
  }

 private:
  // One side of the test. Its plate shows what it has destroyed, so the text comes from the other
  // side's losses. A right side made of defences has neither a unit nor a factory.
  struct Side {
    Template<IUnit> unit;  // built by the side's factory
    WorldText* plate = nullptr;
    Factory* factory = nullptr;
    std::vector<IUnit*> alive;
    int lost = 0;
    const IBuildableWrapper<IUnit>& Wrapper() const { return unit.root->Get<IBuildableWrapper<IUnit>>(); }
  };

  static void Prepare(const Side& side, const Helper& helper) {
    side.unit.root->Get<IPrefab>().StaticInitialise(helper.CommonStrings());
  }

  // Places the factory and subscribes to its events, but leaves StartConstruction to the caller,
  // so that the defences can be completed first. The listeners keep a reference to the side, which
  // must therefore be a member of the test.
  Factory& PlaceFactory(Side& side, Side& enemy, Helper& helper, const BuildableInitialisationArgs& args) {
    const bool isNaval = side.Wrapper().Buildable().Category() == UnitCategory::Naval;
    SceneObject& object = Templates::Clone(Templates::Load(isNaval ? "NavalFactory" : "AirFactory"), GetScene());
    object.mirrored = args.ParentCruiser.GetDirection() == Direction::Left;
    object.SetWorldPosition(args.ParentCruiser.Position());
    side.factory = &object.GetBelow<Factory>();
    helper.Initialise(*side.factory, args);
    PutOnRaft(*side.factory);
    WatchFactory(side, FindWaitInS(side, enemy));  // the side with the cheaper unit starts later
    return *side.factory;
  }

  void WatchFactory(Side& side, float waitInS) {
    // Completion of the factory starts the wait, and the wait starts production. Each finished
    // unit is then handed to Watch.
    Listen(side.factory->CompletedBuildable(), [this, &side, waitInS] {
      GetScene().Defer(*this, waitInS, [&side] { side.factory->StartBuildingUnit(side.Wrapper()); });
    });
    Listen(side.factory->UnitCompleted(),
           [this, &side](const UnitCompletedEventArgs& completed) { Watch(completed.CompletedUnit, side); });
    Listen(side.factory->Destroyed(), [this] { End(); });
  }

  // Returns how long the side with the cheaper unit waits before it begins to build.
  float FindWaitInS(const Side& side, const Side& enemy) const {
    if (!enemy.unit.root) return 0;
    // If the enemy's unit costs 100, this side's 60 and there are 4 drones, this side waits 40 / 4
    // * 0.5 = 5 s. For the other side the difference is negative, so it waits 0 s.
    const float extraCost = enemy.Wrapper().Buildable().CostInDroneS() - side.Wrapper().Buildable().CostInDroneS();
    return std::max(0.0f, extraCost) / static_cast<float>(numOfDrones) * 0.5f;
  }

  void PlaceBothFactories(Helper& helper, const Helper::Sides& sides) {
    // Must come before the first PlaceFactory, which already compares the costs of both units.
    Prepare(_right, helper);
    _heading->text = fmt::format("Drones: {}  {} vs {}", numOfDrones, _left.unit.root->name, _right.unit.root->name);
    PlaceFactory(_left, /*enemy=*/_right, helper, sides.blues).StartConstruction();
    PlaceFactory(_right, /*enemy=*/_left, helper, sides.reds).StartConstruction();
  }

  void PlaceFactoryAgainstDefences(Helper& helper, const Helper::Sides& sides) {
    Factory& factory = PlaceFactory(_left, _right, helper, sides.blues);
    // All defences are spawned before any is watched, so _defences.size() is the final number when
    // completions are compared with it.
    _defences = SpawnDefences(helper, sides.reds);
    int cost = 0;
    for (Buildable* defence : _defences) {
      cost += CostOf(*defence);
      WatchDefence(*defence, factory);
    }
    _heading->text = fmt::format("Drones: {}  AA: {}  SS: {}", numOfDrones, numOfBasicDefences, numOfAdvancedDefences);
    // This text stays for the whole test, because ShowKills skips the left plate if the right side
    // has no unit.
    _left.plate->text = fmt::format("Building cost (drone seconds): {}", cost);
  }

  // The factory only starts once all defences are complete.
  void WatchDefence(Buildable& defence, Factory& factory) {
    Listen(defence.CompletedBuildable(), [this, &factory] {
      ++_numOfCompletedDefences;
      // The comparison is for equality, so only the completion of the last defence starts the
      // factory.
      if (_numOfCompletedDefences == _defences.size()) factory.StartConstruction();
    });
    Listen(defence.Destroyed(), [this] {
      if (std::ranges::all_of(_defences, &Buildable::IsDestroyed)) End();
    });
  }

  std::vector<Buildable*> SpawnDefences(Helper& helper, const BuildableInitialisationArgs& reds) const {
    constexpr float spacing = 4;
    constexpr Vector2 gap{3, 0};  // to the right, away from the enemy
    const Vector2 start = reds.ParentCruiser.Position();
    std::vector<Buildable*> all = SpawnRow(helper, reds, *_basicDefence.root, numOfBasicDefences, start, spacing);
    // The advanced row continues after the basic one. With members 1 wide and a start at x = 16,
    // two basic defences stand at 16 and 20, and the first advanced one at 23. Without basic
    // defences it stands at 19.
    const Vector2 end = all.empty() ? start : all.back()->Position();
    const std::vector<Buildable*> advanced =
        SpawnRow(helper, reds, *_advancedDefence.root, numOfAdvancedDefences, end + gap, spacing);
    all.insert(all.end(), advanced.begin(), advanced.end());
    return all;
  }

  // Units are pooled: the same object may be reused later, even by the other side if both build the same kind. So this
  // subscribes to each object only once.
  void Watch(IUnit& unit, Side& side) {
    // Done on every completion, also for a reused object, because Lose removed it from its list
    // when it was last destroyed.
    side.alive.push_back(&unit);
    const bool isNew = _known.insert(&unit).second;
    // The listener doesn't capture the side, since a reused unit may belong to the other one by
    // then. Lose finds the current side from the lists.
    if (isNew) Listen(unit.Destroyed(), [this, &unit] { Lose(unit); });
  }

  void Lose(IUnit& unit) {
    const bool wasLeft = std::erase(_left.alive, &unit) > 0;
    const bool wasRight = !wasLeft && std::erase(_right.alive, &unit) > 0;
    // The lists are updated before this check, so units destroyed by End still leave them without
    // being counted. A unit in neither list is ignored.
    if (_isOver || (!wasLeft && !wasRight)) return;
    Side& loser = wasLeft ? _left : _right;
    ++loser.lost;
    ShowKills(_left, _right);
    ShowKills(_right, _left);
  }

  // Multiplies the enemy's losses by the cost of its unit: three lost units at 40 show as a kill
  // cost of 120.
  static void ShowKills(const Side& side, const Side& enemy) {
    if (!enemy.unit.root) return;
    side.plate->text =
        fmt::format("Kill count: {}   Kill cost: {}", enemy.lost, enemy.lost * CostOf(enemy.Wrapper().Buildable()));
  }

  void End() {
    // Several events can lead here, such as the loss of the second factory after the first. Only
    // the first one counts.
    if (_isOver) return;
    _isOver = true;
    // Logged before the units are destroyed, so the plates hold the result of the fight itself.
    log::Message(fmt::format("{} ends after {:.0f} s. {}   {}", _heading->text, GetScene().GetClock().Time(),
                             _left.plate->text, _right.plate->text));
    for (const Side* side : {&_left, &_right}) {
      // Production stops before the units are destroyed. The factory is null for a side of
      // defences, and one that is already destroyed is left alone.
      if (side->factory && !side->factory->IsDestroyed()) side->factory->StopBuildingUnit();
      for (IUnit* unit : std::vector(side->alive)) unit->Destroy();  // a copy, because destroyed units leave the list
    }
  }

  Side _left, _right;
  Template<Buildable> _basicDefence, _advancedDefence;
  int numOfBasicDefences = 2, numOfAdvancedDefences = 1, numOfDrones = 4;
  float offsetInM = 16;
  warfleet::Camera* _camera = nullptr;
  WorldText* _heading = nullptr;
  std::vector<Buildable*> _defences;
  size_t _numOfCompletedDefences = 0;
  // Objects stay in this set after they are destroyed, which is how Watch recognises a reused one.
  std::set<const IUnit*> _known;
  bool _isOver = false;
};

// Passes the test god's setup on to the scenario, so that both tests share it; each only needs an
// Initialise that takes the helper.
template <class TTest>
class BalancingGod : public MultiCameraTestGod<TTest> {
 protected:
  void InitialiseScenario(TTest& scenario, Helper& helper) override { scenario.Initialise(helper); }
};
class BalancingTestGod final : public BalancingGod<BalancingTest> {};
class ProductionTestGod final : public BalancingGod<ProductionTest> {};

const RegisterComponents<BalancingTest, BalancingTestGod, ProductionTest, ProductionTestGod> registered;

}  // namespace

}  // namespace warfleet::sandbox
