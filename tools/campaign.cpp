// Plays the whole campaign without a window. Prints how soon each opponent sinks an idle player, and which plans beat
// that opponent.
//
//   build/dev/campaign [PROCESSES ["level 01"]] | sort
//
// Fails if an idle player survives for ten minutes, or if no plan wins a battle on Normal.
#include <cstdio>

#include "battle/ai/ai_manager.h"
#include "battle/battle.h"
#include "battle/buildables/build_speed.h"
#include "battle/factories.h"
#include "core/random_generator.h"
#include "data/content/static_data.h"
#include "data/content/tempos.h"
#include "data/model/game_model.h"
#include "engine/base/random.h"
#include "engine/objects/scene.h"
#include "many_battles.h"
#include "sandbox/scripted_battle.h"

using namespace warfleet;
using namespace warfleet::battle;

// Built on the first call and kept until the program ends, so references into it, such as the one
// Hull returns, stay valid.
static const data::StaticData& Content() {
  static const data::StaticData content;
  return content;
}

// Levels count from 1 and side quests from 0, so the number means nothing without isQuest.
struct Opponent {
  int number;
  bool isQuest;

  int ReachedLevel() const {
    // The clamp keeps side quests within the campaign's 31 levels: a requirement of 0 is played as
    // level 1.
    return isQuest ? std::clamp(Content().SideQuests()[number].UnlockRequirementLevel, 1, 31) : number;
  }
  std::string Name() const {
    // The zero pads numbers to two digits, so that sorted output follows their order. The name
    // given on the command line must include it, as in "level 01".
    return (isQuest ? "quest " : "level ") + std::string(number < 10 ? "0" : "") + std::to_string(number);
  }
  const data::HullKey& Hull() const {
    return isQuest ? Content().SideQuests()[number].Hull : Content().Levels()[number - 1].Hull;
  }
};

// Lists the hulls in the order in which they are unlocked and counts back from the end. With five
// hulls, older = 1 picks index 3, and older = 7 stops at index 0. At least one hull must be
// unlocked by the given level, since the size is unsigned and would wrap around at zero.
static data::HullKey NewestHull(int level, int older) {
  std::vector<data::HullKey> hulls;
  for (int reached = 1; reached <= level; ++reached) {
    for (const data::HullKey& key : Content().GetHullsUnlockedInLevel(reached)) hulls.push_back(key);
  }
  return hulls[hulls.size() - 1 - std::min<size_t>(older, hulls.size() - 1)];
}

// If neither flag is set, time ran out. Both are set if both sides sink within the same step.
struct Outcome {
  int seconds;
  bool isWon, isLost;
};

// Plays one battle. The player follows the plan, or does nothing if there is none.
static Outcome Play(const Opponent& opponent, Difficulty difficulty, const data::IStrategyFactory* plan, int olderHull,
                    int longestInS) {
  const int reached = opponent.ReachedLevel();
  BattleRules rules;
  rules.mode = opponent.isQuest ? GameMode::SideQuest : GameMode::Campaign;
  rules.level = reached;
  rules.sideQuest = opponent.isQuest ? opponent.number : -1;
  rules.difficulty = difficulty;
  rules.Of(Faction::Blues).hull = NewestHull(reached, olderHull);
  rules.Of(Faction::Reds).hull = opponent.Hull();
  rules.Of(Faction::Reds).buildSpeedMultiplier =
      BuildSpeedCalculator::FindIncrementalAICruiserBuildSpeed(difficulty, opponent.number, opponent.isQuest);
  rules.Of(Faction::Reds).tempo = data::TempoOf(opponent.number, opponent.isQuest);
  Scene scene("Campaign");
  // The seed depends on the hull alone, so the three plans meet the same seed with the same hull.
  Battle battle(scene, BattleSetup{.rules = rules, .seed = static_cast<uint64_t>(olderHull + 1)});
  if (!battle.Theirs().IsCruiser()) battle.Theirs().AdjustStatsByDifficulty(difficulty);
  // Both sides share these unlocks, so the player's plan can't use more than the reached level
  // offers. LevelInfo receives them by reference, so they stay in this scope until the battle is
  // over.
  const std::unique_ptr<data::GameModel> unlocks = sandbox::MakeGameModelAtLevel(reached);
  const auto add = [&](Cruiser& own, Cruiser& enemy, const data::IStrategyFactory& strategies, Difficulty skill) {
    const auto& info = scene.Make<LevelInfo>(own, enemy, *unlocks, battle.Factories().PrefabFactory());
    AIManager(battle.Factories(), Content(), strategies).CreateAI(info, skill);
  };
  add(battle.Theirs(), battle.Mine(),
      data::DefaultStrategyFactory(Content().Strategies(), Content().SideQuestStrategies(), opponent.number,
                                   opponent.isQuest),
      difficulty);
  // The plan is played with the skill of Harder, whatever the opponent's difficulty. Without a
  // plan, nobody commands the player's cruiser, which makes the player idle.
  if (plan) add(battle.Mine(), battle.Theirs(), *plan, Difficulty::Harder);
  int seconds = 0;
  // The battle is checked only after each whole step, so a cruiser that sinks after 12.3 s is
  // reported with 13.
  while (seconds < longestInS && !battle.Mine().IsDestroyed() && !battle.Theirs().IsDestroyed()) {
    scene.Run(1);
    ++seconds;
  }
  return {seconds, battle.Theirs().IsDestroyed(), battle.Mine().IsDestroyed()};
}

// Returns how soon the opponent sinks an idle player on each difficulty. Clears `isSound` if it ever fails to.
static std::string TryIdlePlayer(const Opponent& opponent, bool& isSound) {
  constexpr int tenMinutes = 600;
  std::string times;
  for (const Difficulty difficulty : {Difficulty::Easy, Difficulty::Normal, Difficulty::Hard, Difficulty::Harder}) {
    const Outcome outcome = Play(opponent, difficulty, nullptr, 0, tenMinutes);
    // One survival on any difficulty clears the flag for good, but the remaining difficulties are
    // still played, so the printed line has all four results.
    isSound &= outcome.isLost;
    times += outcome.isLost ? " " + std::to_string(outcome.seconds) : " NEVER";
  }
  return times;
}

// Returns which plans beat the opponent on Normal, and how soon.
static std::string TryPlans(const Opponent& opponent) {
  constexpr int quarterOfAnHour = 900;
  static constexpr std::pair<data::StrategyType, const char*> plans[] = {{data::StrategyType::Balanced, "Balanced"},
                                                                         {data::StrategyType::Boom, "Boom"},
                                                                         {data::StrategyType::Rush, "Rush"}};
  std::string wins;
  // One generator serves all plans, so changing their order or number may change what the later
  // ones do.
  Random random(1);
  RandomGenerator generator(random);
  // Three hulls with three plans make up to nine battles of at most 900 s. If fewer than three
  // hulls are unlocked, NewestHull repeats the oldest, though with a different seed.
  for (int olderHull = 0; olderHull < 3; ++olderHull) {
    for (const auto& [type, name] : plans) {
      const data::SkirmishStrategyFactory plan(type, true, generator);
      const Outcome outcome = Play(opponent, Difficulty::Normal, &plan, olderHull, quarterOfAnHour);
      if (outcome.isWon) wins += " " + std::string(name) + " (" + std::to_string(outcome.seconds) + " s)";
    }
  }
  return wins;
}

// Plays all battles against one opponent and prints a single line. It passes only if the idle
// player sank on all four difficulties and at least one plan won.
static bool Try(const Opponent& opponent) {
  bool isSound = true;
  const std::string times = TryIdlePlayer(opponent, isSound);
  const std::string wins = TryPlans(opponent);
  std::printf("%s  sinks an idle player after%s s; on Normal it is beaten by%s\n", opponent.Name().c_str(),
              times.c_str(), wins.empty() ? " NO PLAN" : wins.c_str());
  // Output to a pipe, such as the one to sort, is buffered in blocks. Flushing hands over the line
  // as soon as it is complete.
  std::fflush(stdout);
  return isSound && !wins.empty();
}

int main(int argc, char** argv) {
  // Text that isn't a number is read as 0 and raised to one process.
  const int processes = argc > 1 ? std::max(1, std::atoi(argv[1])) : 4;
  std::vector<Opponent> opponents;
  for (int level = 1; level <= 31; ++level) opponents.push_back({level, false});
  for (int quest = 0; quest < static_cast<int>(Content().SideQuests().size()); ++quest)
    opponents.push_back({quest, true});
  if (argc > 2) std::erase_if(opponents, [&](const Opponent& opponent) { return opponent.Name() != argv[2]; });
  // Starts as a failure, so an opponent passes only once Try has said so.
  struct Verdict {
    bool isSound = false;
  };
  const std::vector<Verdict> verdicts = InProcesses<Verdict>(
      opponents.size(), processes, [&](size_t i, Verdict& verdict) { verdict.isSound = Try(opponents[i]); });
  // A single failed opponent is enough for exit code 1.
  return std::ranges::all_of(verdicts, &Verdict::isSound) ? 0 : 1;
}
