// The paint that a hull can wear.
#pragma once

#include <string>

#include "battle/hulls/cruiser.h"
#include "core/prefab.h"

namespace warfleet::battle {

// A bodykit's template. Its picture is that of the hull, in the look that bears the bodykit's name.
class Bodykit final : public warfleet::Prefab {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;

  HullType cruiserType;  // the only hull that it fits
  const Picture* bodykitImage = nullptr;
  std::string look;
  std::string nameKey;  // in the "Common" texts
  std::string descriptionKey;
};

// None for an index that does not exist.
const Bodykit* FindBodykit(int index);

}  // namespace warfleet::battle
