/*
 * Adds new blocks to a thread's empty list, from which Take then removes one.
 */
#include "engine/recycled.h"

namespace warfleet {

void RecycledMemory::Refill(size_t kind) {
  Blocks& blocks = Own();
  // With 8 made, adds 3; after the thread's cleanup, just the one needed.
  for (size_t count = blocks.ended ? 1 : 1 + blocks.made[kind] / 4; count > 0; --count) {
    blocks.first[kind] = new (::operator new(SizeOf(kind))) Block{blocks.first[kind]};
    ++blocks.made[kind];
  }
}

}  // namespace warfleet
