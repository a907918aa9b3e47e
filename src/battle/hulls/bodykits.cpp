#include "battle/hulls/bodykits.h"

namespace warfleet::battle {

static std::vector<Bodykit>& Bodykits() {
  static std::vector<Bodykit> bodykits;
  return bodykits;
}

const Bodykit* FindBodykit(int index) {
  return index >= 0 && index < static_cast<int>(Bodykits().size()) ? &Bodykits()[index] : nullptr;
}

void SetBodykits(std::vector<Bodykit> bodykits) { Bodykits() = std::move(bodykits); }

}  // namespace warfleet::battle
