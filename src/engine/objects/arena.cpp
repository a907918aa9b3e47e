#include "engine/objects/arena.h"

#include <cstdint>

namespace warfleet {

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

void* Arena::Allocate(size_t size, size_t alignment) {
#if defined(__has_feature)
#if __has_feature(address_sanitizer)
  // Gives each object its own block, so that the sanitizer detects writes beyond its end.
  const auto start = reinterpret_cast<uintptr_t>(AddBlock(size + alignment));
  return reinterpret_cast<void*>((start + alignment - 1) / alignment * alignment);
#endif
#endif
  const auto place = reinterpret_cast<uintptr_t>(_free);
  const size_t padding = (alignment - place % alignment) % alignment;
  if (_left < size + padding) {
    const size_t wanted = std::max(_blockSize, size + alignment);
    _free = AddBlock(wanted);
    _left = wanted;
    return Allocate(size, alignment);
  }
  std::byte* const result = _free + padding;
  _free += size + padding;
  _left -= size + padding;
  return result;
}

}  // namespace warfleet
