#include "engine/objects/arena.h"

namespace warfleet {

#if defined(__has_feature) && __has_feature(address_sanitizer)
constexpr bool HasSanitizer = true;
#else
constexpr bool HasSanitizer = false;
#endif

void Arena::Clear() {
  while (_last) {
    const Made made = *_last;
    _last = made.before;
    made.end(made.object);
  }
  for (void* const block : _blocks) ::operator delete(block);
  _blocks.clear();
  _left = 0;
  _bytesAllocated = 0;
}

std::byte* Arena::AddBlock(size_t size) {
  _blocks.push_back(::operator new(size));
  return static_cast<std::byte*>(_blocks.back());
}

// With the address sanitizer, each object gets its own block, so that writes beyond its end are detected.
void* Arena::Allocate(size_t size, size_t alignment) {
  const auto findPlace = [&] {  // returns null if the block is too full
    void* start = _free;
    return std::align(alignment, size, start, _left);  // also takes the gap before the aligned address from `_left`
  };
  void* place = HasSanitizer ? nullptr : findPlace();
  if (!place) {
    const size_t sizeNeeded = size + alignment;
    const size_t blockSize = HasSanitizer ? sizeNeeded : std::max(sizeNeeded, _blockSize);
    _free = AddBlock(blockSize);  // may throw, so `_left` is set afterwards
    _left = blockSize;
    place = findPlace();
  }
  _free = static_cast<std::byte*>(place) + size;
  _left -= size;
  return place;
}

}  // namespace warfleet
