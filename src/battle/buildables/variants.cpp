#include "battle/buildables/variants.h"

namespace warfleet::battle {

static std::vector<Variant>& Variants() {
  static std::vector<Variant> variants;
  return variants;
}

const Variant* FindVariant(int index) {
  return index >= 0 && index < static_cast<int>(Variants().size()) ? &Variants()[index] : nullptr;
}

void SetVariants(std::vector<Variant> variants) { Variants() = std::move(variants); }

}  // namespace warfleet::battle
