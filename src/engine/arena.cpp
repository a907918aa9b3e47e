/*
 * Hands out memory from large blocks by moving a pointer forward, so single objects are not freed.
 * Clear ends all objects, newest first, and then releases the blocks together.
 */
#include "engine/arena.h"

#include <cstdint>

namespace warfleet {

void Arena::Clear() {
  while (!_made.empty()) {
    // Taken off the list before it is ended, so the loop also copes with a list that changes
    // during the call.
    const Made made = _made.back();
    _made.pop_back();
    made.end(made.object);
  }
  _blocks.clear();
  _left = 0;
  _bytesMade = 0;
}

void* Arena::Allocate(size_t size, size_t alignment) {
#if defined(__has_feature)
#if __has_feature(address_sanitizer)
  // A block for each object, so that the sanitizer sees whoever writes beyond it.
  _blocks.push_back(std::unique_ptr<std::byte[]>(new std::byte[size + alignment]));
  const auto start = reinterpret_cast<uintptr_t>(_blocks.back().get());
  return reinterpret_cast<void*>((start + alignment - 1) / alignment * alignment);
#endif
#endif
  const auto place = reinterpret_cast<uintptr_t>(_free);
  // For alignment 8, an address with remainder 5 gets 3 bytes of padding, and one with remainder 0
  // gets none.
  const size_t padding = (alignment - place % alignment) % alignment;
  if (_left < size + padding) {
    // Padding is always less than the alignment, so the repeated call is sure to fit. The rest of
    // the previous block stays unused.
    const size_t wanted = std::max(_blockSize, size + alignment);
    _blocks.push_back(std::unique_ptr<std::byte[]>(new std::byte[wanted]));
    _free = _blocks.back().get();
    _left = wanted;
    return Allocate(size, alignment);
  }
  std::byte* const result = _free + padding;
  _free += size + padding;
  _left -= size + padding;
  return result;
}

}  // namespace warfleet
