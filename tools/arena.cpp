// Plays battles between computer opponents, without a window, and prints tables of who wins them, for balancing the
// game. See tools/arena for usage.
#include <cctype>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <numeric>
#include <random>
#include <span>

#include "battle/buildables/build_speed.h"
#include "core/i_prefab_key.h"
#include "data/content/static_data.h"
#include "data/content/static_prefab_keys.h"
#include "data/content/tempos.h"
#include "engine/base/enums.h"
#include "guns.h"
#include "knobs.h"
#include "many_battles.h"
#include "one_battle.h"
#include "person.h"
#include "plan_words.h"
#include "uses.h"

using namespace warfleet;
using namespace warfleet::battle;
using Buildings = data::StaticPrefabKeys::Buildings;
using Entry = data::BuildOrderEntry;

// ---------------------------------------------------------------- many battles

static int s_processes = 4;
static uint64_t s_seed = 1;

// Appends one line per battle to a file, for analyses that the tables below don't cover.
static void WriteDown(const char* file, const std::vector<Match>& matches, const std::vector<Result>& results) {
  FILE* const out = std::fopen(file, "a");
  if (!out) throw std::runtime_error(std::string("Can't write ") + file);
  for (size_t i = 0; i < matches.size(); ++i) {
    for (const Side* side : {&matches[i].left, &matches[i].right}) {
      std::fprintf(out, "%s\t%s\t%d\t%s\t%s\t", side->hull.c_str(), side->plan.name.c_str(), side->level,
                   side->only.c_str(), side->unit.c_str());
    }
    std::fprintf(out, "%d\t%.0f\t%.3f\t%.3f\t%llx\n", results[i].winner, results[i].seconds, results[i].lead,
                 results[i].suffered, static_cast<unsigned long long>(results[i].raised));
  }
  std::fclose(out);
}

static uint64_t SeedOf(size_t match) { return s_seed * 100000 + match; }

// Prints the commands that replay the battles without a winner.
static void ListEndless(const std::vector<Match>& matches, const std::vector<Result>& results) {
  for (size_t i = 0; i < results.size(); ++i) {
    if (results[i].winner != Result::Nobody) continue;
    const Side& left = matches[i].left;
    const Side& right = matches[i].right;
    std::printf("arena watch %s %s %s %s %d %llu\n", left.hull.c_str(), left.plan.name.c_str(), right.hull.c_str(),
                right.plan.name.c_str(), left.level, static_cast<unsigned long long>(SeedOf(i)));
  }
}

// Plays all matches in several processes. A battle that crashes counts as not played.
static std::vector<Result> PlayAll(const std::vector<Match>& matches) {
  const auto play = [&](size_t match, Result& result) {
    static std::vector<Knob> knobs = ReadKnobs();  // one copy per process
    const uint64_t raised = std::mt19937_64(SeedOf(match))();
    Turn(knobs, raised);
    result = Play(matches[match], SeedOf(match));
    result.raised = raised;
  };
  const std::vector<Result> results = InProcesses<Result>(matches.size(), s_processes, play);
  if (std::getenv("ENDLESS")) ListEndless(matches, results);
  if (const char* const file = std::getenv("RESULTS")) WriteDown(file, matches, results);
  return results;
}

struct Tally {
  int played = 0, won = 0, drawn = 0, missing = 0;
  double seconds = 0;
  void Add(const Result& result, bool left) {
    if (result.winner == Result::NotPlayed) {
      ++missing;
      return;
    }
    ++played;
    won += result.Won(left);
    drawn += result.winner == Result::Nobody;
    seconds += result.seconds;
  }
  double Share() const { return played ? 100 * (won + 0.5 * drawn) / played : 0; }  // a draw is half a win
  double Endless() const { return played ? 100.0 * drawn / played : 0; }
  double Minutes() const { return played ? seconds / played / 60 : 0; }
};

// Prints how long the battles lasted and how they developed.
static void ShowCourse(const char* title, const std::vector<Result>& results) {
  std::vector<float> lengths;
  Tally left;
  int behind = 0, comebacks = 0, missing = 0;
  double dull = 0;
  for (const Result& result : results) {
    if (result.winner == Result::NotPlayed) {
      ++missing;
      continue;
    }
    left.Add(result, true);
    lengths.push_back(result.seconds / 60);
    dull += result.dullest;
    if (result.winner == Result::Nobody || std::abs(result.lead) < 0.02f) continue;
    ++behind;
    comebacks += result.Won(result.lead < 0);
  }
  if (lengths.empty()) return;

  std::sort(lengths.begin(), lengths.end());
  const auto percentile = [&](double share) {
    return lengths[static_cast<size_t>(share * static_cast<double>(lengths.size() - 1))];
  };
  std::printf(
      "%s: %zu battles, left side wins %.0f %%, unfinished after 15 min %.1f %%,\n"
      "  minutes %.1f / %.1f / %.1f (10th, 50th and 90th percentile),\n"
      "  won by the side that was behind at half time %.0f %%, longest time without events %.0f s on average%s\n",
      title, lengths.size(), left.Share(), 100.0 * left.drawn / left.played, percentile(0.1), percentile(0.5),
      percentile(0.9), behind ? 100.0 * comebacks / behind : 0.0, dull / static_cast<double>(lengths.size()),
      missing ? (", CRASHED " + std::to_string(missing)).c_str() : "");
}

// ---------------------------------------------------------------- plans

using Type = data::OffensiveType;
static constexpr data::OffensiveRequest High(Type type) { return {type, data::OffensiveFocus::High}; }

// Adds two of these buildings to a build order: early on, or later if they are ultras.
static void AddPair(const data::BuildingKey& key, data::BuildOrder& order) {
  const int place = key.GetBuildingCategory() == BuildingCategory::Ultra ? 12 : 3;
  const Entry extra{Entry::Kind::Building, &key};
  order.insert(order.begin() + place, {extra, extra});
}

static Plan MakePlan(const std::string& opening, const std::string& attack) {
  using Orders = data::StaticBuildOrders::Adaptive;
  const std::map<std::string, data::BuildOrder> openings{
      {"Rush", Orders::Rush()}, {"Balanced", Orders::Balanced()}, {"Boom", Orders::Boom()}};
  const std::map<std::string, std::vector<data::OffensiveRequest>> attacks{
      {"Ships", {High(Type::Naval), {Type::Buildings}}},
      {"Aircraft", {High(Type::Air), {Type::Buildings}}},
      {"Guns", {High(Type::Buildings)}},
      {"Ultras", {High(Type::Ultras), {Type::Buildings}}},
      {"Mixed", {{Type::Naval}, {Type::Air}, {Type::Buildings}}},
      {"ShipsAndUltra", {High(Type::Naval), High(Type::Ultras)}}};

  // "Ships+CIWS" builds two CIWS early on.
  const std::vector<std::string> words = Split(attack, '+');
  Plan plan{opening + " " + attack, openings.at(opening), attacks.at(words[0])};
  const data::BuildingKey* const extra = words.size() > 1 ? Find(Content().BuildingKeys(), words[1]) : nullptr;
  if (extra) AddPair(*extra, plan.opening);
  return plan;
}

// This plan needs orders only for the first twenty seconds, so it must not be enough to win the campaign.
static Plan OnlyBombers() {
  using Kind = Entry::Kind;
  const Entry bay{Kind::Building, &Buildings::DroneStation}, airFactory{Kind::Building, &Buildings::AirFactory},
      antiAir{Kind::Building, &Buildings::AntiAirTurret};
  return {"Bombers", {bay, airFactory, bay, airFactory, antiAir, antiAir}, {}};
}

static const char* const s_openings[] = {"Rush", "Balanced", "Boom"};
static const char* const s_attacks[] = {"Ships", "Aircraft", "Guns", "Ultras"};

// ---------------------------------------------------------------- tables

static std::vector<std::string> PlayableHulls() {
  std::vector<std::string> names;
  for (const data::HullKey& key : Content().HullKeys()) {
    if (key.PrefabName() != "FortressPrime") names.push_back(key.PrefabName());
  }
  return names;
}

// Plays every hull against every other one, on both sides, with the unlocks of an early, a middle and a late level.
static std::vector<Result> Hulls(int rounds) {
  constexpr int levels[] = {5, 15, 31};
  const std::vector<std::string> names = PlayableHulls();
  std::vector<Match> matches;
  for (int round = 0; round < rounds; ++round) {
    for (const std::string& left : names) {
      for (const std::string& right : names) {
        if (left == right) continue;
        const Plan plan = MakePlan(s_openings[(matches.size() / 3 + round) % 3], "Mixed");
        for (int stage = 0; stage < 3; ++stage) {
          const int level = levels[stage];
          matches.push_back(
              {.left = {left, plan, level}, .right = {right, plan, level}, .level = level, .group = stage});
        }
      }
    }
  }
  const std::vector<Result> results = PlayAll(matches);

  std::printf("\n1. Hulls: share of wins in %% (early, middle, late, all), minutes\n");
  for (const std::string& name : names) {
    Tally stage[3], all;
    for (size_t i = 0; i < matches.size(); ++i) {
      const bool isLeft = matches[i].left.hull == name;
      if (!isLeft && matches[i].right.hull != name) continue;
      stage[matches[i].group].Add(results[i], isLeft);
      all.Add(results[i], isLeft);
    }
    std::printf("%-12s %4.0f %4.0f %4.0f  %4.0f   %4.1f\n", name.c_str(), stage[0].Share(), stage[1].Share(),
                stage[2].Share(), all.Share(), all.Minutes());
  }
  return results;
}

// Returns the hull for a battle. Both sides use the same one, because hulls differ in their slots. All hulls take
// turns.
static const std::string& HullOf(size_t battle) {
  static const std::vector<std::string> hulls = PlayableHulls();
  return hulls[battle * 7 % hulls.size()];
}

// The results of one plan, building or unit against each of the attacks.
struct Row {
  Tally against[std::size(s_attacks)], all;

  static void ShowHeader() {
    std::printf("%-18s", "");
    for (const char* attack : s_attacks) std::printf(" %8s", attack);
    std::printf("      all   min  endless\n");
  }
  void Show(const std::string& name) const {
    std::printf("%-18s", name.c_str());
    for (const Tally& tally : against) std::printf(" %8.0f", tally.Share());
    std::printf(" %8.0f  %4.1f %7.0f%%\n", all.Share(), all.Minutes(), all.Endless());
  }
};

// Plays every plan against every other one. Rounds alternate between half of the unlocks and all of them.
static std::vector<Result> Plans(int rounds) {
  std::vector<Plan> plans;
  for (const char* opening : s_openings) {
    for (const char* attack : s_attacks) {
      const bool isAffordable = std::strcmp(opening, "Rush") != 0 || std::strcmp(attack, "Ultras") != 0;
      if (isAffordable) plans.push_back(MakePlan(opening, attack));
    }
  }
  std::vector<Match> matches;
  for (int round = 0; round < rounds; ++round) {
    const int level = round % 2 == 0 ? 15 : allUnlocked;
    for (size_t left = 0; left < plans.size(); ++left) {
      for (size_t right = 0; right < plans.size(); ++right) {
        if (left == right) continue;
        const std::string& hull = HullOf(matches.size());
        matches.push_back({.left = {hull, plans[left], level},
                           .right = {hull, plans[right], level},
                           .group = static_cast<int>(left * 100 + right)});
      }
    }
  }
  const std::vector<Result> results = PlayAll(matches);

  std::printf("\n2a. Plans: share of wins in %% against each attack, against all, minutes\n");
  Row::ShowHeader();
  for (size_t plan = 0; plan < plans.size(); ++plan) {
    Row row;
    for (size_t i = 0; i < matches.size(); ++i) {
      const size_t left = matches[i].group / 100, right = matches[i].group % 100;
      if (left != plan && right != plan) continue;
      const bool isLeft = left == plan;
      const std::string& other = plans[isLeft ? right : left].name;
      for (size_t attack = 0; attack < std::size(s_attacks); ++attack) {
        if (other.ends_with(s_attacks[attack])) row.against[attack].Add(results[i], isLeft);
      }
      row.all.Add(results[i], isLeft);
    }
    row.Show(plans[plan].name);
  }
  return results;
}

static bool IsWeapon(const data::BuildingKey& key) {
  if (key.GetBuildingCategory() == BuildingCategory::Offence) return true;
  if (key.GetBuildingCategory() != BuildingCategory::Ultra) return false;
  constexpr const char* harmlessUltras[] = {"GlobeShield", "KamikazeSignal", "Ultralisk", "UltraCIWS"};
  return std::ranges::find(harmlessUltras, key.PrefabName()) == std::end(harmlessUltras);
}

// Returns a side that makes good use of this building.
static Side UserOf(const data::BuildingKey& key) {
  if (!IsWeapon(key)) {
    Side side{.plan = MakePlan("Balanced", "Ships")};
    AddPair(key, side.plan.opening);
    return side;
  }
  const bool isUltra = key.GetBuildingCategory() == BuildingCategory::Ultra;
  return {.plan = MakePlan("Balanced", isUltra ? "ShipsAndUltra" : "Ships"), .only = key.PrefabName()};
}

// Measures how valuable each building and unit is. The tested side builds ships and a gun, while its opponent attacks
// with each kind of weapon in turn. If a weapon is tested, the side may build no other weapon of the same category. Of
// any other building, the side builds two early on.
static std::vector<Result> Buildables(int rounds) {
  std::vector<Match> matches;
  std::vector<std::string> names;
  const auto add = [&](const std::string& name, Side side) {
    for (int round = 0; round < rounds; ++round) {
      for (int attack = 0; attack < 4; ++attack) {
        side.hull = HullOf(matches.size());
        const Side other{side.hull, MakePlan("Balanced", s_attacks[attack])};
        const bool isLeft = (round + attack) % 2 == 0;
        matches.push_back({.left = isLeft ? side : other,
                           .right = isLeft ? other : side,
                           .group = static_cast<int>(names.size() * 10 + attack * 2 + isLeft)});
      }
    }
    names.push_back(name);
  };
  add("(ships and a gun)", {.plan = MakePlan("Balanced", "Ships")});
  static const std::vector<data::BuildingKey> keys = Buildings::AllKeys();
  for (const data::BuildingKey& key : keys) {
    if (key.GetBuildingCategory() != BuildingCategory::Factory) add(key.PrefabName(), UserOf(key));
  }
  for (const data::UnitKey& key : Content().UnitKeys()) {
    const bool isShip = key.GetUnitCategory() == UnitCategory::Naval;
    add(key.PrefabName(), {.plan = MakePlan("Balanced", isShip ? "Ships" : "Aircraft"), .unit = key.PrefabName()});
  }
  const std::vector<Result> results = PlayAll(matches);

  std::printf("\n2b. Buildings and units: share of wins in %% of the side that uses them, by the opponent's attack\n");
  Row::ShowHeader();
  for (size_t name = 0; name < names.size(); ++name) {
    Row row;
    for (size_t i = 0; i < matches.size(); ++i) {
      if (matches[i].group / 10 != static_cast<int>(name)) continue;
      const int attack = matches[i].group % 10 / 2;
      const bool isLeft = matches[i].group % 2;
      row.against[attack].Add(results[i], isLeft);
      row.all.Add(results[i], isLeft);
    }
    row.Show(names[name]);
  }
  return results;
}

constexpr int s_levels = 31;

// Returns the level that must be won to unlock a side quest. If other quests must be completed first, their levels
// count, too.
static int LevelThatOpens(int quest) {
  int level = 1;
  for (; quest >= 0; quest = Content().SideQuests()[quest].RequiredSideQuestID)
    level = std::max(level, std::min(Content().SideQuests()[quest].UnlockRequirementLevel, s_levels));
  return level;
}

// Returns the favourite hull if it is unlocked at this level. Otherwise, returns the newest hull of the campaign, or
// the one that is `older` steps before it.
static std::string HullFor(int level, int older, const std::string& favourite) {
  std::vector<std::string> hulls;
  for (int reached = 1; reached <= level; ++reached) {
    for (const data::HullKey& key : Content().GetHullsUnlockedInLevel(reached)) hulls.push_back(key.PrefabName());
  }
  if (std::ranges::find(hulls, favourite) != hulls.end()) return favourite;
  for (int quest = 0; quest < data::StaticData::NUM_OF_SIDEQUESTS; ++quest) {
    if (LevelThatOpens(quest) >= level) continue;
    for (const data::HullKey& key : Content().GetHullsUnlockedInSideQuest(quest)) {
      if (key.PrefabName() == favourite) return favourite;
    }
  }
  return hulls[hulls.size() - 1 - std::min<size_t>(older, hulls.size() - 1)];
}

// Returns a battle against the opponent of a level or side quest. The player has one of the newest hulls and everything
// that the campaign has unlocked so far.
static Match CampaignMatch(int number, bool isQuest, Difficulty difficulty, const Plan& plan, int olderHull = 0,
                           const PersonsPlan* person = nullptr) {
  const int reached = isQuest ? LevelThatOpens(number) : number;
  const data::ILevelStrategies& strategies = isQuest ? Content().SideQuestStrategies() : Content().Strategies();
  const data::Strategy strategy = strategies.GetAdaptiveStrategy(number);
  const data::HullKey& hull = isQuest ? Content().SideQuests()[number].Hull : Content().Levels()[number - 1].Hull;
  return {
      .left = {HullFor(reached, olderHull, person ? person->hull : ""), person ? Plan{person->name} : plan, reached},
      .right = {.hull = hull.PrefabName(),
                .plan = {"Its own", strategy.BaseStrategy->BuildOrder(), strategy.Offensives},
                .level = reached,
                .buildSpeed = BuildSpeedCalculator::FindIncrementalAICruiserBuildSpeed(difficulty, number, isQuest),
                .tempo = data::TempoOf(number, isQuest)},
      .isEven = false,
      .level = isQuest ? reached : number,
      .quest = isQuest ? number : -1,
      .difficulty = difficulty,
      .person = person};
}

static std::vector<Plan> SensiblePlans() {
  return {MakePlan("Balanced", "Guns"), MakePlan("Balanced", "Mixed"), MakePlan("Boom", "Guns"),
          MakePlan("Balanced", "Ships")};
}

static std::string NameOfBattle(int i) {
  return i < s_levels ? "level " + std::to_string(i + 1) : "quest " + std::to_string(i - s_levels);
}

// Returns all levels and side quests, or only those that the environment variable ONLY lists.
static std::vector<int> BattlesOfCampaign() {
  std::vector<int> battles(s_levels + data::StaticData::NUM_OF_SIDEQUESTS);
  std::iota(battles.begin(), battles.end(), 0);
  if (const char* const only = std::getenv("ONLY")) {
    const std::vector<std::string> names = Split(only, ',');
    std::erase_if(battles, [&](int i) { return std::ranges::find(names, NameOfBattle(i)) == names.end(); });
  }
  return battles;
}

// Returns a battle against the opponent with this index in the list of all levels and side quests.
static Match MatchAgainst(int opponent, Difficulty difficulty, const Plan& plan, int olderHull,
                          const PersonsPlan* person = nullptr) {
  const bool isQuest = opponent >= s_levels;
  const int number = isQuest ? opponent - s_levels : opponent + 1;
  return CampaignMatch(number, isQuest, difficulty, plan, olderHull, person);
}

// Plays the campaign with each plan in turn, and alternates between the three newest hulls.
static std::vector<Result> Campaign(int rounds, const std::vector<Difficulty>& difficulties,
                                    const std::vector<Plan>& plans) {
  const std::vector<int> battles = BattlesOfCampaign();
  const auto groupOf = [](size_t difficulty, int battle) { return static_cast<int>(difficulty) * 100 + battle; };
  std::vector<Match> matches;
  for (int round = 0; round < rounds; ++round) {
    for (size_t difficulty = 0; difficulty < difficulties.size(); ++difficulty) {
      for (const int battle : battles) {
        Match& match = matches.emplace_back(
            MatchAgainst(battle, difficulties[difficulty], plans[round % plans.size()], round % 3));
        match.group = groupOf(difficulty, battle);
        if (plans.size() == 1) match.left.unit = "Bomber";
      }
    }
  }
  const std::vector<Result> results = PlayAll(matches);

  std::printf("\n3. Campaign: the player's share of wins in %%, and minutes, on");
  for (const Difficulty difficulty : difficulties) std::printf(" %s", std::string(NameOf(difficulty)).c_str());
  std::printf("\n");
  for (size_t row = 0; row < battles.size(); ++row) {
    std::printf("%-8s %-13s", NameOfBattle(battles[row]).c_str(), matches[row].right.hull.c_str());
    for (size_t difficulty = 0; difficulty < difficulties.size(); ++difficulty) {
      Tally tally;
      for (size_t i = 0; i < matches.size(); ++i) {
        if (matches[i].group == groupOf(difficulty, battles[row])) tally.Add(results[i], true);
      }
      std::printf("  %4.0f %4.1f", tally.Share(), tally.Minutes());
    }
    std::printf("\n");
  }
  return results;
}

// Reads the file that the environment variable PERSONS names, or else the usual one.
static std::vector<PersonsPlan> ReadPersons() {
  const char* const file = std::getenv("PERSONS");
  return ReadPersonsPlans(file ? file : "tools/persons.txt");
}

constexpr Difficulty s_personsDifficulties[] = {Difficulty::Normal, Difficulty::Hard, Difficulty::Harder};

static std::vector<Match> MatchesOfPersons(const std::vector<PersonsPlan>& plans, int rounds) {
  const char* const only = std::getenv("ONLY");
  const std::vector<std::string> names = Split(only ? only : "", ',');
  std::vector<Match> matches;
  for (int round = 0; round < rounds; ++round) {
    for (size_t plan = 0; plan < plans.size(); ++plan) {
      for (const Difficulty difficulty : s_personsDifficulties) {
        for (int level = 1; level <= s_levels; ++level) {
          if (only && std::ranges::find(names, "level " + std::to_string(level)) == names.end()) continue;
          Match& match = matches.emplace_back(CampaignMatch(level, false, difficulty, {}, round % 3, &plans[plan]));
          match.group = static_cast<int>(plan);
          match.headStart = data::HeadStartIn(level, difficulty);
        }
      }
    }
  }
  return matches;
}

static void ShowByPlan(const std::vector<PersonsPlan>& plans, const std::vector<Match>& matches,
                       const std::vector<Result>& results) {
  constexpr int firstLevel = 10;  // by then the buildings of the plans are unlocked
  std::printf("\n5. One plan for all levels: wins on 20 ordinary levels from %d on, on Normal and Harder;\n",
              firstLevel);
  std::printf(
      "   victories that cost a tenth of the health or more, in %%; longest time without an order, in s; minutes\n");
  const auto isCounted = [](const Match& match) {
    const bool isBoss = match.level == 15 || match.level == s_levels;
    return match.level >= firstLevel && !isBoss && match.difficulty != Difficulty::Hard;
  };
  const auto show = [&](const char* name, const auto& isMeant) {
    double won[2] = {}, played[2] = {};  // on Normal and Harder
    double fights = 0, pause = 0, seconds = 0;
    for (size_t i = 0; i < matches.size(); ++i) {
      if (!isMeant(matches[i]) || !isCounted(matches[i])) continue;
      const int harder = matches[i].difficulty == Difficulty::Harder;
      ++played[harder];
      if (!results[i].Won(true)) continue;
      ++won[harder];
      fights += results[i].suffered >= 0.1f;
      pause += results[i].longestPause;
      seconds += results[i].seconds;
    }
    const double all = std::max(1.0, won[0] + won[1]);
    std::printf("%-10s %5.1f %5.1f %6.0f %6.0f %6.1f\n", name, 20 * won[0] / std::max(1.0, played[0]),
                20 * won[1] / std::max(1.0, played[1]), 100 * fights / all, pause / all, seconds / all / 60);
  };
  for (size_t plan = 0; plan < plans.size(); ++plan)
    show(plans[plan].name.c_str(), [&](const Match& match) { return match.group == static_cast<int>(plan); });
  show("all", [](const Match&) { return true; });
}

static void ShowByLevel(const std::vector<Match>& matches, const std::vector<Result>& results) {
  std::printf(
      "   by level: player's wins, close battles (winner down to half) and the winner's lowest health, in %%;\n"
      "   minutes; initials of the plans that won\n");
  for (const Difficulty difficulty : s_personsDifficulties) {
    for (int level = 1; level <= s_levels; ++level) {
      Tally tally;
      std::string winners;
      float close = 0, lowest = 0;
      for (size_t i = 0; i < matches.size(); ++i) {
        if (matches[i].level != level || matches[i].difficulty != difficulty) continue;
        tally.Add(results[i], true);
        close += results[i].WinnersLowest() <= 0.5f;
        lowest += results[i].WinnersLowest();
        if (results[i].Won(true)) winners += matches[i].person->name[0];
      }
      if (tally.played == 0) continue;
      std::printf("%-6s %2d %4.0f %4.0f %4.0f  %4.1f min  %s\n", std::string(NameOf(difficulty)).c_str(), level,
                  tally.Share(), 100 * close / tally.played, 100 * lowest / tally.played, tally.Minutes(),
                  winners.c_str());
    }
  }
}

// Simulates players who stick to one plan. No plan should win the whole campaign, and a victory should cost some
// health.
static std::vector<Result> Persons(int rounds) {
  const std::vector<PersonsPlan> plans = ReadPersons();
  const std::vector<Match> matches = MatchesOfPersons(plans, rounds);
  const std::vector<Result> results = PlayAll(matches);
  ShowByPlan(plans, matches, results);
  ShowByLevel(matches, results);
  return results;
}

// Returns the percentage of battles that the player should win on Hard, which falls from level to level. On Normal and
// Harder, the percentage follows from the build speed of all opponents there.
static double WantedShare(int reached) {
  constexpr double first = 80, last = 35;
  return first + (last - first) * (reached - 1.0) / (s_levels - 1);
}

// Estimates how fast an opponent should build. The player's chance of winning falls with the logarithm of the
// opponent's speed, along a logistic curve of unknown height and slope. All difficulties share the curve, because they
// differ only in speed. The current table serves as a weak prior.
class OpponentsCurve final {
 public:
  void Believe(double speed, double wantedShare) {
    ++_beliefs;
    _middle += (std::log(speed) - _middle) / _beliefs;
    _usualHeight += (LogOdds(wantedShare) - _usualHeight) / _beliefs;
  }
  void Add(double speed, double won) { _battles.push_back({std::log(speed), won}); }

  void Fit() {
    // The prior's slope and standard deviations.
    constexpr double heightDeviation = 1.5, usualSlope = 4, slopeDeviation = 1.5;
    _height = _usualHeight, _slope = usualSlope;
    for (int step = 0; step < 40; ++step) {  // damped Newton steps
      double hh = 1 / (heightDeviation * heightDeviation), ss = 1 / (slopeDeviation * slopeDeviation), hs = 0;
      double byHeight = (_usualHeight - _height) * hh, bySlope = (usualSlope - _slope) * ss;
      for (const auto& [speed, won] : _battles) {
        const double x = speed - _middle, chance = 1 / (1 + std::exp(_slope * x - _height)),
                     weight = chance * (1 - chance);
        byHeight += won - chance;
        bySlope -= (won - chance) * x;
        hh += weight;
        ss += weight * x * x;
        hs -= weight * x;
      }
      const double determinant = hh * ss - hs * hs;
      _height += 0.7 * (ss * byHeight - hs * bySlope) / determinant;
      _slope += 0.7 * (hh * bySlope - hs * byHeight) / determinant;
    }
  }
  double SpeedFor(double wantedShare) const {
    constexpr double flattest = 1.5;
    return std::exp(_middle + (_height - LogOdds(wantedShare)) / std::max(flattest, _slope));
  }

 private:
  static double LogOdds(double share) { return std::log(share / (100 - share)); }
  int _beliefs = 0;
  double _middle = 0, _usualHeight = 0, _height = 0, _slope = 0;
  std::vector<std::pair<double, double>> _battles;
};

// Writes the rows of a table: five numbers each, and the number of the last one.
static void WriteRows(std::ostream& out, std::span<const float> tempos, int firstNumber) {
  constexpr size_t columns = 5;
  for (size_t i = 0; i < tempos.size(); ++i) {
    const size_t column = i % columns;
    char text[40];
    std::snprintf(text, sizeof text, "%s%.2ff,", column == 0 ? "    " : " ", tempos[i]);
    out << text;
    if (column == columns - 1) out << "  // " << i + firstNumber << "\n";
  }
  if (tempos.size() % columns != 0) out << "\n";
}

// Writes the new tempos into the tables in the source code.
static void WriteTempos(std::span<const float> tempos) {
  const std::string file = "src/data/content/tempos.cpp";
  std::ifstream in(file);
  std::vector<std::string> lines;
  for (std::string line; std::getline(in, line);) {
    const bool isRow = line.starts_with("    ") && std::isdigit(line[4]);
    if (!isRow) lines.push_back(line);
  }

  std::ofstream out(file);
  for (const std::string& line : lines) {
    out << line << "\n";
    if (line.find("float levels[]") != line.npos) WriteRows(out, tempos.first(s_levels), 1);
    if (line.find("float sideQuests[]") != line.npos) WriteRows(out, tempos.subspan(s_levels), 0);
  }
  if (!out) throw std::runtime_error("Can't write " + file);
}

// Finds the tempo of each opponent of the campaign.
class TempoSearch final {
 public:
  TempoSearch() {
    for (int opponent = 0; opponent < s_levels + data::StaticData::NUM_OF_SIDEQUESTS; ++opponent) {
      const Match match = MatchOf(opponent, Difficulty::Hard, 0);
      _tempos.push_back(match.right.tempo);
      _curves.emplace_back().Believe(match.right.buildSpeed * match.right.tempo, WantedShare(match.left.level));
    }
  }

  std::vector<Match> MakeMatches(int round) const {
    std::vector<Match> matches;
    for (size_t battle = 0; battle < 2 * _plans.size(); ++battle) {
      // Tries tempos on both sides of the current one, to learn the slope.
      const bool isFaster = (battle / _plans.size() + battle + round) % 2 == 0;
      const float change = isFaster ? 1.15f : 1 / 1.15f;
      for (const int opponent : _opponents) {
        for (const Difficulty difficulty : {Difficulty::Normal, Difficulty::Hard, Difficulty::Harder}) {
          Match match = MatchOf(opponent, difficulty, battle);
          // Bosses are only played on Hard, because the difficulty changes more than their speed.
          if (match.right.hull.ends_with("Boss") && difficulty != Difficulty::Hard) continue;
          match.right.tempo = _tempos[opponent] * change;
          match.group = opponent;
          matches.push_back(std::move(match));
        }
      }
    }
    return matches;
  }

  void Learn(const std::vector<Match>& matches, const std::vector<Result>& results) {
    for (size_t i = 0; i < matches.size(); ++i) {
      if (results[i].winner == Result::NotPlayed) continue;
      double won = 0;
      if (results[i].winner == Result::Left) won = 1;
      if (results[i].winner == Result::Nobody) won = 0.5;
      _curves[matches[i].group].Add(matches[i].right.buildSpeed * matches[i].right.tempo, won);
    }
    for (OpponentsCurve& curve : _curves) curve.Fit();
  }

  // Returns by how much the tempos have changed on average, as a fraction.
  double Adjust() {
    double moved = 0;
    for (const int opponent : _opponents) {
      const Match match = MatchOf(opponent, Difficulty::Hard, 0);
      const double speed = _curves[opponent].SpeedFor(WantedShare(match.left.level));
      const double found = std::clamp(speed / match.right.buildSpeed, Slowest, FastestFor(opponent));
      moved += std::abs(std::log(found / _tempos[opponent])) / static_cast<double>(_opponents.size());
      _tempos[opponent] = static_cast<float>(std::round(100 * found) / 100);
    }
    return moved;
  }

  const std::vector<float>& Tempos() const { return _tempos; }

 private:
  static constexpr double Slowest = 0.65, Fastest = 1.6;  // tempo is a captain's trait, not a second difficulty

  static double FastestFor(int opponent) {
    constexpr int lastUnhurriedLevel = 4;  // players are still learning
    constexpr int lastCalmLevel = 6;       // players get used to pressure
    if (opponent < lastUnhurriedLevel) return 1;
    return opponent < lastCalmLevel ? 1.15 : Fastest;
  }

  Match MatchOf(int opponent, Difficulty difficulty, size_t battle) const {
    return MatchAgainst(opponent, difficulty, {}, static_cast<int>(battle % 3), &_plans[battle % _plans.size()]);
  }

  const std::vector<PersonsPlan> _plans = ReadPersonsPlans("tools/persons.txt");
  const std::vector<int> _opponents = BattlesOfCampaign();
  // Of all opponents, including those that aren't played.
  std::vector<float> _tempos;
  std::vector<OpponentsCurve> _curves;
};

// Lets simulated persons with different plans play each battle of the campaign many times per round, and adjusts the
// opponent's tempo until they win as often as they should.
static void FindTempos(int rounds) {
  TempoSearch search;
  for (int round = 0; round < rounds; ++round, ++s_seed) {
    const std::vector<Match> matches = search.MakeMatches(round);
    search.Learn(matches, PlayAll(matches));
    const double moved = search.Adjust();
    WriteTempos(search.Tempos());
    std::printf("Round %d: tempos moved by %.0f %% on average\n", round + 1, 100 * moved);
  }
}

// Plays the battles that a file lists, one per line, `rounds` times. A line describes the left side and then the right
// side: hull, plan, level, only building of its category, and only unit. They are separated by tabs, as in the file
// that RESULTS names.
static std::vector<Result> Listed(const std::string& file, int rounds) {
  std::vector<Match> once, matches;
  std::ifstream in(file);
  if (!in) throw std::runtime_error("There is no " + file);
  const auto side = [](const std::vector<std::string>& words, size_t first) {
    const std::vector<std::string> plan = Split(words.at(first + 1), ' ');
    return Side{.hull = words.at(first),
                .plan = MakePlan(plan.at(0), plan.at(1)),
                .level = std::stoi(words.at(first + 2)),
                .only = words.at(first + 3),
                .unit = words.at(first + 4)};
  };
  for (std::string line; std::getline(in, line);) {
    const std::vector<std::string> words = Split(line + "\t.", '\t');
    once.push_back({.left = side(words, 0), .right = side(words, 5)});
  }
  for (int round = 0; round < rounds; ++round) matches.insert(matches.end(), once.begin(), once.end());
  return PlayAll(matches);
}

// Returns the word at this index, or else the usual one.
static std::string WordAt(const std::vector<std::string>& words, size_t index, const char* usual) {
  return index < words.size() ? words[index] : usual;
}

static const PersonsPlan& FindPerson(const std::string& name) {
  static const std::vector<PersonsPlan> plans = ReadPersons();
  const auto plan = std::ranges::find(plans, name, &PersonsPlan::name);
  if (plan == plans.end()) throw std::runtime_error("There is no plan " + name);
  return *plan;
}

// Reads words such as "level 20 2 Mixed" or "quest 3 1 person Guns".
static Match ReadCampaignMatch(const std::vector<std::string>& words) {
  const int number = std::stoi(WordAt(words, 1, "1"));
  const bool isQuest = words[0] == "quest";
  const Difficulty difficulty = static_cast<Difficulty>(std::stoi(WordAt(words, 2, "1")));
  const std::string attack = WordAt(words, 3, "Mixed");
  Match match;
  if (attack == "person") {
    match = CampaignMatch(number, isQuest, difficulty, {}, 0, &FindPerson(WordAt(words, 4, "")));
    if (!isQuest) match.headStart = data::HeadStartIn(match.level, difficulty);
  } else if (attack == "Bombers") {
    match = CampaignMatch(number, isQuest, difficulty, OnlyBombers());
    match.left.unit = "Bomber";
  } else {
    match = CampaignMatch(number, isQuest, difficulty, MakePlan("Balanced", attack));
  }
  if (const char* const hull = std::getenv("HULL")) match.left.hull = hull;
  return match;
}

// Reads words such as "Trident Rush Guns Raptor Boom Ships 15".
static Match ReadDuel(const std::vector<std::string>& words) {
  const int level = std::stoi(WordAt(words, 6, "100"));
  const auto side = [&](size_t first) {
    const Plan plan = MakePlan(WordAt(words, first + 1, "Balanced"), WordAt(words, first + 2, "Mixed"));
    return Side{WordAt(words, first, "Trident"), plan, level};
  };
  return {.left = side(0), .right = side(3)};
}

// Plays one battle and prints its course.
static void Watch(const std::vector<std::string>& words) {
  const std::string first = WordAt(words, 0, "");
  const bool isOfCampaign = first == "level" || first == "quest";
  const Match match = isOfCampaign ? ReadCampaignMatch(words) : ReadDuel(words);
  size_t next = 7;  // index of the first word after those of the match
  if (isOfCampaign) next = match.person ? 5 : 4;
  const int seed = std::stoi(WordAt(words, next, "1"));
  const float showEvery = std::stof(WordAt(words, next + 1, "30"));

  std::vector<Knob> knobs = ReadKnobs();
  Turn(knobs, ~0ull);
  const Result result = Play(match, seed, showEvery);
  const char* outcome = "Nobody wins";
  if (result.winner == Result::Left) outcome = "Left wins";
  if (result.winner == Result::Right) outcome = "Right wins";
  std::printf("%s after %.0f s; lowest health of the left cruiser %.0f %%; longest pause %.0f s\n", outcome,
              result.seconds, 100 * result.lowest[0], match.person ? result.longestPause : result.dullest);
}

// Plays the battles of one table, or of all tables, and prints how they went.
static void ShowTables(const std::string& what, int rounds) {
  const bool all = what == "all";
  std::vector<std::pair<const char*, std::vector<Result>>> played;
  if (all || what == "hulls") played.push_back({"Hulls", Hulls(rounds)});
  if (all || what == "plans") played.push_back({"Plans", Plans(2 * rounds)});
  if (all || what == "buildables") played.push_back({"Buildables", Buildables(4 * rounds)});
  if (all || what == "campaign")
    played.push_back({"Campaign", Campaign(12 * rounds, {Difficulty::Normal, Difficulty::Hard, Difficulty::Harder},
                                           SensiblePlans())});
  if (what == "normal")
    played.push_back({"Campaign on Normal", Campaign(12 * rounds, {Difficulty::Normal}, SensiblePlans())});
  if (all || what == "person") played.push_back({"One plan for all levels", Persons(rounds)});
  if (all || what == "bombers")
    played.push_back(
        {"Bombers and nothing else", Campaign(3 * rounds, {Difficulty::Normal, Difficulty::Hard}, {OnlyBombers()})});

  std::printf("\n4. Course of the battles\n");
  for (const auto& [title, results] : played) ShowCourse(title, results);
}

int main(int count, char** arguments) {
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  const std::vector<std::string> words(arguments + 1, arguments + count);
  const std::string what = WordAt(words, 0, "all");
  if (what == "watch") {
    Watch({words.begin() + 1, words.end()});
    return 0;
  }

  const bool isListed = what == "list" && words.size() > 1;
  const size_t next = isListed ? 2 : 1;  // "list" is followed by the name of a file
  const char* const usualRounds = what == "tempo" ? "2" : "1";
  const int rounds = std::atoi(WordAt(words, next, usualRounds).c_str());
  s_seed = std::strtoull(WordAt(words, next + 1, "1").c_str(), nullptr, 10);
  if (const char* const processes = std::getenv("PROCESSES")) s_processes = std::atoi(processes);

  if (what == "guns") return ShowGuns(s_processes) ? 0 : 1;
  if (what == "tempo") {
    FindTempos(rounds);
  } else if (what == "uses") {
    ShowUses(rounds, s_seed, s_processes);
  } else if (isListed) {
    const std::vector<Result> results = Listed(words[1], rounds);
    std::printf("\n4. Course of the battles\n");
    ShowCourse("Listed", results);
  } else {
    ShowTables(what, rounds);
  }
}
