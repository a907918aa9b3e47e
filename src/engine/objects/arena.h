// Memory for everything that a scene creates. It is all freed together, so removed objects stay readable until then.
#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <utility>
#include <vector>

namespace warfleet {

class Arena {
 public:
  // Allocates memory in blocks of this size.
  explicit Arena(size_t blockSize = 256 * 1024) : _blockSize(blockSize) {}
  Arena(const Arena&) = delete;
  ~Arena() { Clear(); }

  template <class T, class... Arguments>
  T& Make(Arguments&&... arguments) {
    _bytesAllocated += sizeof(T);
    T* const made = new (Allocate(sizeof(T), alignof(T))) T(std::forward<Arguments>(arguments)...);
    if constexpr (!std::is_trivially_destructible_v<T>) {
      _last = new (Allocate(sizeof(Made), alignof(Made)))
          Made{made, [](void* object) { static_cast<T*>(object)->~T(); }, _last};
    }
    return *made;
  }
  // Destroys everything, the newest first.
  void Clear();
  size_t BytesAllocated() const { return _bytesAllocated; }

 private:
  struct Made {
    void* object;
    void (*end)(void*);
    Made* before;
  };
  void* Allocate(size_t size, size_t alignment);
  std::byte* AddBlock(size_t size);

  const size_t _blockSize;
  Made* _last = nullptr;
  std::vector<void*> _blocks;
  std::byte* _free = nullptr;
  size_t _left = 0;
  size_t _bytesAllocated = 0;
};

}  // namespace warfleet
