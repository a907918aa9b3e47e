// Reads the positions of harbours and side quests from the drawing of a sea chart.
#pragma once

#include <map>
#include <vector>

#include "engine/base/maths.h"

namespace warfleet {
class Picture;
}
namespace warfleet::data {
class LockedInformation;
}

namespace warfleet::screens {

struct SeaChart {
  static std::vector<SeaChart> All(const data::LockedInformation& locked);  // in the order of the campaign

  const Picture& picture;
  std::map<int, Vector2> harbours;                  // by level
  std::vector<std::pair<int, Vector2>> sideQuests;  // by ID
};

constexpr int NoHarbour = 0;
// Returns the level whose harbour is nearest to a side quest, or NoHarbour if it is on the last chart, which has none.
int HarbourNear(int sideQuestID, const data::LockedInformation& locked);

}  // namespace warfleet::screens
