// The computer opponent: what it decides, and whether it can fight.
#include <gtest/gtest.h>

#include "battle/ai/ai_manager.h"
#include "battle/ai/tasks.h"
#include "battle/ai/threats.h"
#include "battle/buildables/units/unit_factories.h"
#include "core/deferrers.h"
#include "core/random_generator.h"
#include "data/content/static_data.h"
#include "data/model/game_model.h"
#include "engine/base/log.h"
#include "sandbox/scripted_battle.h"
#include "test_battle.h"

namespace warfleet::battle {
namespace {

using Buildings = data::StaticPrefabKeys::Buildings;
using Units = data::StaticPrefabKeys::Units;

// The content is built on the first call and then shared by the tests. It lives until the program
// ends, so factories and strategies may keep references to it.
const data::StaticData& Content() {
  static const data::StaticData content;
  return content;
}

// Campaign levels count from 1 and side quests from 0, and `number` is passed on as it is. The
// callers below therefore use StrategyOf(1) for the first level but StrategyOf(0, true) for the
// first side quest.
data::DefaultStrategyFactory StrategyOf(int number, bool isSideQuest = false) {
  return {Content().Strategies(), Content().SideQuestStrategies(), number, isSideQuest};
}

// The computer plays the opponent, and the test controls the player's cruiser.
struct Fight : TestBattle {
  // The order of initialisation matters. The base class sets up the battle and both cruisers, then
  // the members follow in the order of their declaration, each using earlier ones. LevelInfo takes
  // the computer's own cruiser first and its enemy second, so passing `*opponent` first makes the
  // AI build for the opponent. `hull` is the opponent's hull. The AIManager is a temporary, so the
  // AI that `ai` refers to has to outlive it.
  Fight(const data::IStrategyFactory& strategies, Difficulty difficulty, int reachedLevel,
        const data::HullKey& hull = data::StaticPrefabKeys::Hulls::Bullshark)
      : TestBattle({}, data::StaticPrefabKeys::Hulls::Longbow, hull),
        gameModel(sandbox::MakeGameModelAtLevel(reachedLevel)),
        levelInfo(*opponent, *player, *gameModel, battle->Factories().PrefabFactory()),
        ai(AIManager(battle->Factories(), Content(), strategies).CreateAI(levelInfo, difficulty)) {}

  // Compares prefab names and does not look at the state of construction, so a building that has
  // only been started counts too. Tests that need a finished one check GetBuildableState()
  // themselves.
  int Count(const data::BuildingKey& key) const {
    const std::vector<IBuilding*>& buildings = opponent->BuildingMonitor().AliveBuildings();
    return static_cast<int>(std::count_if(buildings.begin(), buildings.end(), [&](const IBuilding* building) {
      return building->PrefabName() == key.PrefabName();
    }));
  }
  // Returns how many seconds it takes to sink the idle player; gives up after 660.
  int SecondsToVictory() {
    // The battle advances in steps of one second, so a player who sinks within the first step
    // yields 1. If the player survives, the result is 660, which is above the limit of 600 that
    // the caller sets, so giving up counts as a failure there.
    int seconds = 0;
    while (seconds < 660 && !player->IsDestroyed()) {
      Run(1);
      ++seconds;
    }
    return seconds;
  }

  // Declared before the members below, so that it already exists while the AI is being created.
  log::Recorder log;
  std::unique_ptr<data::GameModel> gameModel;
  // Has to stay between `gameModel`, which it is built from, and `ai`, which is created from it.
  LevelInfo levelInfo;
  IArtificialIntelligence& ai;
};

// Every line above the plain message level becomes a failure of its own. ADD_FAILURE does not stop
// the test, so a single run shows all complaints.
void ExpectNoComplaints(const log::Recorder& log) {
  for (const log::Line& line : log.Lines()) {
    if (line.level != log::Level::Message) ADD_FAILURE() << line.text;
  }
}

TEST(TaskConsumerTest, TurnsToWhatIsMoreImportantAndThenToTheOldest) {
  // Start() leaves a trace in a string that all the fakes share, so the order of the starts can be
  // compared as one word. The test itself decides when a task is finished, by raising `completed`.
  struct FakeTask final : ITask {
    FakeTask(std::string& started, char name, bool canStart = true)
        : started(started), name(name), canStart(canStart) {}
    const Event<>& Completed() const override { return completed; }
    // The name is added even if the start fails. That is why d appears in the final "acedb"
    // although it never runs.
    bool Start() override {
      started += name;
      return canStart;
    }
    std::string& started;
    const char name;
    const bool canStart;
    Event<> completed;
  };
  std::string started;
  FakeTask a(started, 'a'), b(started, 'b'), c(started, 'c'), d(started, 'd', false), e(started, 'e');
  DummyConstantDeferrer atOnce;
  PrioritisedTask lowA(TaskPriority::Low, a, atOnce), lowB(TaskPriority::Low, b, atOnce),
      normalC(TaskPriority::Normal, c, atOnce), normalD(TaskPriority::Normal, d, atOnce),
      highE(TaskPriority::High, e, atOnce);
  TaskList tasks;
  int timesEmpty = 0;
  // The bool adds 1 when the list has just become empty and 0 when it has just stopped being so.
  // The first Add therefore does not count, and the expected total is 1.
  const Subscription emptied = tasks.IsEmptyChanged().Subscribe([&] { timesEmpty += tasks.IsEmpty(); });
  // The consumer has to exist before the tasks are added, because the test checks how it reacts to
  // each new one.
  TaskConsumer consumer(tasks);
  // The tasks arrive from least to most important. First a starts, c displaces it and e displaces
  // c, while b and d have to wait because an older task of the same priority is already there.
  // This gives "ace".
  for (PrioritisedTask* task : {&lowA, &lowB, &normalC, &normalD, &highE}) tasks.Add(*task);
  EXPECT_EQ("ace", started);
  a.completed.Raise();  // finishes in the background, while more important tasks remain
  e.completed.Raise();
  // c becomes current again but is not started a second time: the string at the end still holds a
  // single c.
  EXPECT_EQ(&normalC, consumer.CurrentTask());
  c.completed.Raise();  // then d fails to start, a is already completed, and b is next
  EXPECT_EQ("acedb", started);
  b.completed.Raise();
  EXPECT_EQ(nullptr, consumer.CurrentTask());
  EXPECT_EQ(1, timesEmpty);
}

TEST(DelayedThreatMonitorTest, ReportsOnlyThreatsThatLast) {
  // The using declaration makes the setter of the base class public, so the test can play the
  // source of the threat.
  struct FakeMonitor final : BaseThreatMonitor {
    using BaseThreatMonitor::SetCurrentThreatLevel;
  };
  constexpr ThreatLevel none = ThreatLevel::None, low = ThreatLevel::Low, high = ThreatLevel::High;
  struct Case {
    std::vector<std::pair<double, ThreatLevel>> changes;  // seconds since the last change, and the new level
    std::vector<ThreatLevel> heard;
  };
  // In the first case the threat is gone after 2 s, so nothing is heard. In the second, low lasts
  // 1 s and only high is reported. In the third, each level outlasts the delay, so all three are
  // heard. In the last, the level changes three times at the same moment and is reported once.
  for (const auto& [changes, heard] :
       {Case{{{0, high}, {2, none}}, {}}, Case{{{0, low}, {1, high}}, {high}},
        Case{{{0, low}, {6, high}, {6, none}}, {low, high, none}}, Case{{{0, low}, {0, none}, {0, low}}, {low}}}) {
    Scene scene("Threats");
    FakeMonitor core;
    DelayedThreatMonitor monitor(core, scene.GetClock(), scene.AddObject("Deferrer").Add<TimeScaleDeferrer>());
    std::vector<ThreatLevel> levels;
    const Subscription changed =
        monitor.ThreatLevelChanged().Subscribe([&] { levels.push_back(monitor.CurrentThreatLevel()); });
    for (const auto& [after, level] : changes) {
      // Changes with no time between them must reach the monitor without any step of the scene in
      // between.
      if (after > 0) scene.Run(after);
      core.SetCurrentThreatLevel(level);
    }
    scene.Run(4.9);
    // 4.9 s after the last change, everything but the final level has been reported.
    // `!heard.empty()` counts as 1, so the third case expects 3 - 1 = 2 levels, while the first
    // expects 0 - 0 = 0. The next 0.2 s take the time past 5 s, and the last level must then
    // arrive. Together the two steps pin the delay between 4.9 and 5.1 s.
    EXPECT_EQ(heard.size() - !heard.empty(), levels.size());
    scene.Run(0.2);
    EXPECT_EQ(heard, levels);
  }
}

TEST(SlotAssignerTest, GivesUrgentRequestsTheRest) {
  using enum data::OffensiveFocus;
  constexpr data::OffensiveType Guns = data::OffensiveType::Buildings, Ultras = data::OffensiveType::Ultras;
  // Takes the requests by value, so each call works on fresh copies and `mixed` can be used again.
  // The pointers stay valid because the vector does not grow after they have been taken.
  const auto assign = [](std::vector<data::OffensiveRequest> requests, int numOfSlots) {
    std::vector<data::OffensiveRequest*> pointers;
    for (data::OffensiveRequest& request : requests) pointers.push_back(&request);
    SlotAssigner::AssignSlots(pointers, numOfSlots);
    std::vector<int> slots;
    for (const data::OffensiveRequest& request : requests) slots.push_back(request.NumOfSlotsToUse);
    return slots;
  };
  const std::vector<data::OffensiveRequest> mixed{{Guns, High}, {Ultras, Low}, {Guns, Low}, {Ultras, High}};
  // Each of the four requests gets one slot, and the fifth slot goes to the first urgent request.
  // With three slots, the two urgent requests are served first and the first of the others takes
  // what is left. A negative number of slots gives nobody anything.
  EXPECT_EQ((std::vector{2, 1, 1, 1}), assign(mixed, 5));
  EXPECT_EQ((std::vector{1, 1, 0, 1}), assign(mixed, 3));
  EXPECT_EQ((std::vector{0, 0, 0, 0}), assign(mixed, -1));
  // Requests of low focus get at most one slot each, so three of the five slots stay free here.
  EXPECT_EQ((std::vector{1, 1}), assign({{Ultras, Low}, {Guns, Low}}, 5));
}

TEST(OpponentTest, BuildsWhatThePlayerHasUnlockedAndDronesSufficeFor) {
  Fight fight(StrategyOf(1), Difficulty::Normal, 1);
  EXPECT_TRUE(fight.levelInfo.CanConstructBuilding(Buildings::DroneStation));
  EXPECT_FALSE(fight.levelInfo.CanConstructBuilding(Buildings::Railgun));
  // Unlocking a building is not enough, as its drones must be affordable too. The launcher is
  // refused until the cruiser has 100 drones, which shows that the number of drones was the
  // obstacle.
  fight.gameModel->AddUnlockedBuilding(Buildings::NukeLauncher);
  EXPECT_FALSE(fight.levelInfo.CanConstructBuilding(Buildings::NukeLauncher));
  fight.opponent->DroneManager().SetNumOfDrones(100);
  EXPECT_TRUE(fight.levelInfo.CanConstructBuilding(Buildings::NukeLauncher));
  EXPECT_TRUE(fight.opponent->BuildingMonitor().AliveBuildings().empty());
  // The checks after 1.4 s and after 1.6 s enclose the moment at which the first building is
  // started. Count() includes unfinished buildings, so the station need not be complete.
  fight.Run(1.4);
  EXPECT_TRUE(fight.opponent->BuildingMonitor().AliveBuildings().empty())
      << "the computer should wait a moment before its first building";
  fight.Run(0.2);
  EXPECT_EQ(1, fight.Count(Buildings::DroneStation));
}

TEST(OpponentTest, DefendsItselfAgainstWhatItSeesComing) {
  struct Case {
    const data::BuildingKey& threat;
    const data::BuildingKey& defence;
    // The unit that the threatening factory should produce. It stays null where the building
    // itself is what the computer has to answer, and then no production is started.
    const data::UnitKey* unit = nullptr;
  };
  for (const auto& [threat, defence, unit] :
       {Case{Buildings::AirFactory, Buildings::AntiAirTurret, &Units::Bomber},
        Case{Buildings::NavalFactory, Buildings::AntiShipTurret, &Units::AttackBoat},
        Case{Buildings::RocketLauncher, Buildings::TeslaCoil},
        Case{Buildings::StealthGenerator, Buildings::SpySatelliteLauncher}}) {
    Fight fight(StrategyOf(17), Difficulty::Normal, 31);
    // The player must not sink within the 40 s, or there would be no battle left to observe.
    fight.player->MakeInvincible();
    IBuilding& building = fight.Build(threat);
    if (unit)
      dynamic_cast<IFactory&>(building).StartBuildingUnit(
          fight.battle->Factories().PrefabFactory().GetUnitWrapperPrefab(*unit));
    fight.Run(40);
    // One building is the least that counts as an answer. More than two would mean that the
    // computer overreacts to a single threat.
    EXPECT_GE(fight.Count(defence), 1) << threat.PrefabName();
    EXPECT_LE(fight.Count(defence), 2) << threat.PrefabName();
  }
}

TEST(OpponentTest, SendsTheAircraftThatHelp) {
  for (const auto& [unit, answer] :
       {std::pair{&Units::Bomber, &Units::Fighter}, std::pair{&Units::Frigate, &Units::Gunship}}) {
    Fight fight(StrategyOf(11), Difficulty::Normal, 31);  // it begins with an air factory
    fight.player->MakeInvincible();
    fight.Produce(*unit);
    std::string built;
    // Each start overwrites `built`, so after 40 s it holds the latest unit. The test therefore
    // fails if the right aircraft is followed by a wrong one.
    const Subscription started = fight.opponent->UnitMonitor().UnitStarted().Subscribe(
        [&](const UnitStartedEventArgs& args) { built = args.StartedUnit.PrefabName(); });
    fight.Run(40);
    EXPECT_EQ(answer->PrefabName(), built);
  }
}

TEST(OpponentTest, ReplacesWhatItLosesDroneStationsFirst) {
  Fight fight(StrategyOf(17), Difficulty::Normal, 31);
  fight.Run(75);
  const int numOfBuildings = static_cast<int>(fight.opponent->BuildingMonitor().AliveBuildings().size());
  const int numOfStations = fight.Count(Buildings::DroneStation),
            numOfShields = fight.Count(Buildings::ShieldGenerator);
  // Without at least two stations and one shield there would be no order of replacement to check,
  // so the test stops here.
  ASSERT_GE(numOfStations, 2);
  ASSERT_GE(numOfShields, 1);
  for (const data::BuildingKey* key : {&Buildings::ShieldGenerator, &Buildings::DroneStation}) {
    // Iterates over a copy, because destroying a building changes the list of those alive.
    for (IBuilding* building : std::vector(fight.opponent->BuildingMonitor().AliveBuildings())) {
      if (building->PrefabName() == key->PrefabName()) building->Destroy();
    }
  }
  std::vector<std::string> started;
  // Subscribed after the destruction, so `started` lists what the computer builds from then on and
  // none of its original buildings.
  const Subscription watch = fight.opponent->BuildingStarted().Subscribe(
      [&](const BuildingStartedEventArgs& args) { started.push_back(args.StartedBuilding.PrefabName()); });
  fight.Run(240);
  // Drone stations come first, except that one shield may have been ordered before the stations were lost.
  ASSERT_GE(static_cast<int>(started.size()), numOfStations + 1);
  // Looks at one start more than there were stations, which leaves room for the early shield at
  // any place. With two stations lost, exactly two of the first three starts must be stations.
  EXPECT_EQ(numOfStations,
            std::count(started.begin(), started.begin() + numOfStations + 1, Buildings::DroneStation.PrefabName()));
  EXPECT_GE(fight.Count(Buildings::ShieldGenerator), numOfShields);
  EXPECT_GE(static_cast<int>(fight.opponent->BuildingMonitor().AliveBuildings().size()), numOfBuildings);

  fight.ai.DisposeManagedState();
  // Gives anything that was already under way time to start before `before` is recorded. After
  // that, the loss of a building would tempt a running AI to replace it.
  fight.Run(2);
  const size_t before = started.size();
  fight.opponent->BuildingMonitor().AliveBuildings().front()->Destroy();
  fight.Run(10);
  EXPECT_EQ(before, started.size()) << "an AI that was disposed of must not build anything";
}

// The opponent's first ships soon crowd the sea. The factory then has to release its drones.
TEST(OpponentTest, NeverLeavesABuildingWithoutDrones) {
  Fight fight(StrategyOf(3), Difficulty::Normal, 3);
  fight.player->MakeInvincible();
  fight.Run(360);
  EXPECT_GE(fight.Count(Buildings::DroneStation), 2);
  // A building that was started but got no drones would still be in this list, in another state
  // than Completed.
  for (const IBuilding* building : fight.opponent->BuildingMonitor().AliveBuildings()) {
    EXPECT_EQ(BuildableState::Completed, building->GetBuildableState()) << building->PrefabName();
  }
}

TEST(OpponentTest, DefendsItselfWhileItsFirstShipsAreStillBuilt) {
  Fight fight(StrategyOf(16), Difficulty::Normal, 16);
  fight.player->MakeInvincible();
  // Fighters call for anti-air turrets. The turret has to be finished after 45 s and not just
  // started, so the ships in the factory must not keep all the drones to themselves.
  fight.Produce(Units::Fighter);
  fight.Run(45);
  const auto& buildings = fight.opponent->BuildingMonitor().AliveBuildings();
  EXPECT_TRUE(std::any_of(buildings.begin(), buildings.end(), [](const IBuilding* building) {
    return building->PrefabName() == Buildings::AntiAirTurret.PrefabName() &&
           building->GetBuildableState() == BuildableState::Completed;
  }));
}

// The computer may also stand in for a player, whose idle drones repair the hull.
TEST(OpponentTest, BuildsAlthoughTheHullIsDamaged) {
  TestBattle battle;
  battle.player->TakeDamage(0.9f * battle.player->MaxHealth(), nullptr);
  battle.Run(1);  // now all drones repair
  const std::unique_ptr<data::GameModel> gameModel = sandbox::MakeGameModelAtLevel(5);
  // The cruisers are swapped compared with Fight: the player's comes first, so the AI builds for
  // the player.
  const LevelInfo levelInfo(*battle.player, *battle.opponent, *gameModel, battle.battle->Factories().PrefabFactory());
  const data::DefaultStrategyFactory strategies = StrategyOf(5);
  AIManager(battle.battle->Factories(), Content(), strategies).CreateAI(levelInfo, Difficulty::Normal);
  // The count must be taken before the AI has had time to build. A finished station shows up as
  // additional drones, so the test need not look for the building itself.
  const int before = battle.player->DroneManager().NumOfDrones();
  battle.Run(30);
  EXPECT_GT(battle.player->DroneManager().NumOfDrones(), before) << "a drone station should have been built";
}

TEST(OpponentTest, SinksAPlayerWhoDoesNothing) {
  // Each call creates its own Fight, so neither damage nor log lines carry over from one opponent
  // to the next.
  const auto fight = [](const data::IStrategyFactory& strategies, Difficulty difficulty, int reachedLevel,
                        const data::HullKey& hull, const std::string& name) {
    Fight fight(strategies, difficulty, reachedLevel, hull);
    EXPECT_LE(fight.SecondsToVictory(), 600) << name;
    ExpectNoComplaints(fight.log);
  };
  for (const int level : {1, 3, 7, 15, 16, 25, 31}) {  // build/dev/campaign plays them all
    for (const Difficulty difficulty : {Difficulty::Easy, Difficulty::Hard}) {
      // Level numbers start at 1 but the array starts at 0, so level 1 has its hull at index 0.
      // The side quests below use their number directly as the index.
      fight(StrategyOf(level), difficulty, level, Content().Levels()[level - 1].Hull, "level " + std::to_string(level));
    }
  }
  for (const int quest : {0, 10, 23}) {
    const data::SideQuestData& sideQuest = Content().SideQuests()[quest];
    fight(StrategyOf(quest, true), Difficulty::Normal, sideQuest.UnlockRequirementLevel, sideQuest.Hull,
          "side quest " + std::to_string(quest));
  }
  Random random;
  RandomGenerator generator(random);
  for (const data::StrategyType style :
       {data::StrategyType::Balanced, data::StrategyType::Rush, data::StrategyType::Boom}) {
    fight(data::SkirmishStrategyFactory(style, true, generator), Difficulty::Harder, 31,
          data::StaticPrefabKeys::Hulls::Rockjaw, "skirmish " + std::to_string(static_cast<int>(style)));
  }
}

TEST(OpponentTest, FightsAnotherOneToTheEnd) {
  constexpr int maxSeconds = 1800;  // these hulls are hard to sink
  for (const Difficulty difficulty : {Difficulty::Easy, Difficulty::Normal, Difficulty::Hard, Difficulty::Harder}) {
    // Created before the scene, so it also records complaints from setting up the battle, and it
    // is destroyed after the scene.
    log::Recorder log;
    Scene scene("Opponents");
    sandbox::ScriptedBattle& script = scene.AddObject("Battle").Add<sandbox::ScriptedBattle>();
    // The settings are filled in after the component has been added but before the scene runs for
    // the first time.
    script.playerHull = "Megalodon";
    script.opponentHull = "Eagle";
    script.playerAI = 17;
    script.opponentAI = 22;
    script.buildSpeed = 2;
    script.difficulty = difficulty;
    int seconds = 0;
    // At least one second passes before IsOver() is asked, so the script has had a chance to start
    // the battle.
    do {
      scene.Run(1);
    } while (++seconds < maxSeconds && !script.IsOver());
    EXPECT_TRUE(script.IsOver()) << static_cast<int>(difficulty);
    // The battle goes on for a moment after its end, so that complaints from the aftermath are
    // recorded too.
    scene.Run(5);
    ExpectNoComplaints(log);
  }
}

}  // namespace
}  // namespace warfleet::battle
