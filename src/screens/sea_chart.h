// What a drawn sea chart says: where its harbours lie, and which side quest has which of its islands.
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
  std::vector<std::pair<int, Vector2>> sideQuests;  // by number
};

// The level whose harbour a side quest lies nearest to; 0 when it is on the last chart, far from all of them.
int HarbourNear(int sideQuestID, const data::LockedInformation& locked);

}  // namespace warfleet::screens
