// Memory for small things that come and go all the time: what is given back is kept for the next one of its size.
//
//   std::allocate_shared<bool>(Recycled<bool>(), true)
#pragma once

#include <cstddef>
#include <new>

namespace warfleet {

template <size_t size>
class RecycledBlocks {
 public:
  static void* Take() {
    Blocks& blocks = Own();
    if (!blocks.first) return ::operator new(BlockSize);
    Block* const block = blocks.first;
    blocks.first = block->next;
    return block;
  }
  static void GiveBack(void* memory) {
    Blocks& blocks = Own();
    if (blocks.ended) return ::operator delete(memory);
    blocks.first = new (memory) Block{blocks.first};
  }

 private:
  struct Block {
    Block* next;
  };
  static constexpr size_t BlockSize = size < sizeof(Block) ? sizeof(Block) : size;
  struct Blocks {
    Block* first = nullptr;
    bool ended = false;
    ~Blocks() {
      ended = true;
      while (Block* const block = first) {
        first = block->next;
        ::operator delete(block);
      }
    }
  };
  static Blocks& Own() {
    thread_local Blocks blocks;
    return blocks;
  }
};

template <class T>
struct Recycled {
  using value_type = T;
  Recycled() = default;
  template <class Other>
  Recycled(const Recycled<Other>&) {}

  T* allocate(size_t count) {
    if (count != 1) return static_cast<T*>(::operator new(count * sizeof(T)));
    return static_cast<T*>(RecycledBlocks<(sizeof(T) + 15) / 16 * 16>::Take());
  }
  void deallocate(T* memory, size_t count) {
    if (count != 1) return ::operator delete(memory);
    RecycledBlocks<(sizeof(T) + 15) / 16 * 16>::GiveBack(memory);
  }
  bool operator==(const Recycled&) const { return true; }
};

}  // namespace warfleet
