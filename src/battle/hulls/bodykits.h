// The paint and badges that a hull can wear.
#pragma once

#include <string>
#include <vector>

#include "battle/hulls/cruiser.h"

namespace warfleet::battle {

struct Bodykit {
  HullType cruiserType = HullType::None;  // the only hull that it fits
  const Picture* bodykitImage = nullptr;
  std::string look;            // of the hull's own drawing
  std::string nameKey;         // in the "Common" texts
  std::string descriptionKey;
};

const Bodykit* FindBodykit(int index);
// Told once by whoever knows the player's catalogue, before the first battle.
void SetBodykits(std::vector<Bodykit> bodykits);

}  // namespace warfleet::battle
