/*
 * Turns the named points of chart pictures into harbours and side quests, and finds the harbour
 * closest to a quest. SeaChart::All reads the numbered pictures and HarbourNear calls it afresh
 * for each search, so no list of charts is kept here between calls.
 */
#include "screens/sea_chart.h"

#include "data/content/loot.h"
#include "data/content/static_data.h"
#include "engine/files/picture.h"

namespace warfleet::screens {

// Returns the level in the name of a point such as "level-12".
static int LevelIn(const std::string& name) { return std::atoi(name.c_str() + name.find('-') + 1); }

static SeaChart Read(const Picture& picture, const data::LockedInformation& locked) {
  SeaChart chart{picture, {}, {}};
  std::vector<Vector2> islands;
  for (const auto& [name, at] : picture.points) {
    if (name.starts_with("level-")) chart.harbours[LevelIn(name)] = at;
    if (name.starts_with("quest-")) islands.push_back(at);
  }
  if (chart.harbours.empty()) return chart;

  // Each side quest gets the next free island on the chart of its level.
  const int firstLevel = chart.harbours.begin()->first;
  const int lastLevel = chart.harbours.rbegin()->first;
  for (int id = 0; id < data::StaticData::NUM_OF_SIDEQUESTS; ++id) {
    // The count of quests placed so far is also the index of the next free island, so a quest of
    // another chart uses up none. After islands 0 and 1, the next match gets island 2.
    const size_t nextIsland = chart.sideQuests.size();
    if (nextIsland == islands.size()) break;
    const int level = locked.LevelOfSideQuest(id);
    if (level >= firstLevel && level <= lastLevel) chart.sideQuests.emplace_back(id, islands[nextIsland]);
  }
  return chart;
}

std::vector<SeaChart> SeaChart::All(const data::LockedInformation& locked) {
  std::vector<SeaChart> charts;
  // Numbers start at 1 and the first missing picture ends the loop, so the numbering must have no
  // gaps.
  for (int i = 1; pictures::Exists("ui-Chart" + std::to_string(i)); ++i) {
    SeaChart chart = Read(*pictures::Find("ui-Chart" + std::to_string(i)), locked);
    if (!chart.harbours.empty()) charts.push_back(std::move(chart));
  }
  return charts;
}

int HarbourNear(int sideQuestID, const data::LockedInformation& locked) {
  for (const SeaChart& chart : SeaChart::All(locked)) {
    const auto quest = std::ranges::find(chart.sideQuests, sideQuestID, &std::pair<int, Vector2>::first);
    if (quest == chart.sideQuests.end()) continue;
    const auto distance = [&](const auto& harbour) { return Distance(harbour.second, quest->second); };
    // There is a minimum to dereference, because All leaves out charts without harbours. At equal
    // distances the lowest level wins, as the map is sorted.
    return std::ranges::min_element(chart.harbours, {}, distance)->first;
  }
  return NoHarbour;
}

}  // namespace warfleet::screens
