// Bodykits: paint schemes for hulls.
#pragma once

#include <string>

#include "battle/hulls/cruiser.h"
#include "core/prefab.h"

namespace warfleet::battle {

// A bodykit's template. It shows the hull's picture in the look that is named after the bodykit.
class Bodykit final : public warfleet::Prefab {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;

  HullType cruiserType;  // the only hull that it fits
  const Picture* bodykitImage = nullptr;
  std::string look;
  std::string nameKey;  // key in the "Common" string table
  std::string descriptionKey;
};

// Returns null if there is no bodykit with this index.
const Bodykit* FindBodykit(int index);

}  // namespace warfleet::battle
