// Memory for what comes and goes all the time: what is given back is kept for the next one of its size.
//
//   std::allocate_shared<bool>(Recycled<bool>(), true)
//   RecycledVector<Subscription>     a list that is made anew in every life of its owner
//   Recycling(lambda)                for a std::function: whatever the lambda holds
#pragma once

#include <bit>
#include <cstddef>
#include <new>
#include <utility>
#include <vector>

namespace warfleet {

class RecycledMemory {
 public:
  static void* Take(size_t size) {
#if defined(__has_feature)
#if __has_feature(address_sanitizer)
    return ::operator new(size);  // so that it sees whoever uses what has been given back
#endif
#endif
    if (size > Largest) return ::operator new(size);
    const size_t kind = KindOf(size);
    Block*& first = Own().first[kind];
    if (!first) Refill(kind);
    return std::exchange(first, first->next);
  }
  static void GiveBack(void* memory, size_t size) {
#if defined(__has_feature)
#if __has_feature(address_sanitizer)
    return ::operator delete(memory);
#endif
#endif
    Blocks& blocks = Own();
    if (size > Largest || blocks.ended) return ::operator delete(memory);
    Block*& first = blocks.first[KindOf(size)];
    first = new (memory) Block{first};
  }

 private:
  // Small ones are multiples of the grain, larger ones powers of two.
  static constexpr size_t Grain = 16, Small = 256, Largest = 32 * 1024;
  static constexpr size_t SmallKinds = Small / Grain + 1;
  static constexpr size_t KindOf(size_t size) {
    return size <= Small ? (size + Grain - 1) / Grain : SmallKinds + std::bit_width(size - 1) - std::bit_width(Small);
  }
  static constexpr size_t SizeOf(size_t kind) {
    if (kind >= SmallKinds) return Small << (kind - SmallKinds + 1);
    return kind == 0 ? Grain : kind * Grain;
  }

  struct Block {
    Block* next;
  };
  struct Blocks {
    Block* first[SmallKinds + std::bit_width(Largest / Small)] = {};
    size_t made[SmallKinds + std::bit_width(Largest / Small)] = {};
    bool ended = false;
    ~Blocks() {
      ended = true;
      for (Block*& kind : first) {
        while (Block* const block = kind) {
          kind = block->next;
          ::operator delete(block);
        }
      }
    }
  };
  // The more there are already, the more at once: so this becomes ever rarer.
  static void Refill(size_t kind);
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
    static_assert(alignof(T) <= alignof(std::max_align_t));
    return static_cast<T*>(RecycledMemory::Take(count * sizeof(T)));
  }
  void deallocate(T* memory, size_t count) { RecycledMemory::GiveBack(memory, count * sizeof(T)); }
  bool operator==(const Recycled&) const { return true; }
};

template <class T>
using RecycledVector = std::vector<T, Recycled<T>>;

template <class Function>
struct Recycling : Function {
  explicit Recycling(Function function) : Function(std::move(function)) {}
  static void* operator new(size_t size) { return RecycledMemory::Take(size); }
  static void operator delete(void* memory, size_t size) { RecycledMemory::GiveBack(memory, size); }
};

}  // namespace warfleet
