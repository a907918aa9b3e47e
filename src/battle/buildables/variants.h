// The variants that a battle knows: what they change, and how they are called.
#pragma once

#include <string>

#include "core/stat_variant.h"

namespace warfleet {
class Picture;
}

namespace warfleet::battle {

struct Variant {
  StatVariant stats;
  const Picture* icon = nullptr;
  std::string nameKey;         // in the "Common" texts
  std::string descriptionKey;
};

// None for an index that does not exist.
const Variant* FindVariant(int index);
// Told once by whoever knows the player's catalogue, before the first battle.
void SetVariants(std::vector<Variant> variants);

}  // namespace warfleet::battle
