// Finds out what each building and unit is best for.
#pragma once

#include <cstdint>

namespace warfleet {

// Prints the table of `tools/arena uses`.
void ShowUses(int rounds, uint64_t seed, int processes);

}  // namespace warfleet
