#include "engine/base/memory.h"

#include <malloc.h>

#include <atomic>
#include <bit>
#include <cstdlib>
#include <new>

void warfleet::TrimMemory() {
#ifdef __GLIBC__
  malloc_trim(0);
#endif
}

#if defined(__SANITIZE_ADDRESS__) || (defined(__has_feature) && __has_feature(address_sanitizer))

void warfleet::FillMemoryReserve() {}  // the sanitizer needs its own allocator to detect the use of freed memory

#else

namespace {

// The header of each allocation, which lies directly before the memory.
struct alignas(std::max_align_t) Piece {
  size_t kind;
  Piece* next;  // in the free list
};

// Small sizes are rounded up to a multiple of `Grain`, larger ones to one of four sizes per power of two.
constexpr size_t Grain = 16;
constexpr size_t Small = 256;
constexpr size_t Largest = 1 << 20;
constexpr size_t SmallKinds = Small / Grain + 1;
constexpr size_t SmallPower = std::bit_width(Small) - 1;  // Small = 2 to the power of this
constexpr size_t KindOf(size_t size) {
  if (size <= Small) return (size + Grain - 1) / Grain;
  const size_t power = std::bit_width(size - 1) - 1;
  const size_t quarter = ((size - 1) >> (power - 2)) % 4;
  return SmallKinds + 4 * (power - SmallPower) + quarter;
}
constexpr size_t SizeOf(size_t kind) {
  if (kind < SmallKinds) return kind * Grain;
  const size_t power = SmallPower + (kind - SmallKinds) / 4;
  const size_t quarter = (kind - SmallKinds) % 4;
  return (5 + quarter) << (power - 2);
}
constexpr size_t Kinds = KindOf(Largest) + 1;
constexpr size_t SystemKind = Kinds;
static_assert(SizeOf(KindOf(257)) == 320 && SizeOf(KindOf(321)) == 384 && SizeOf(KindOf(Largest)) == Largest);

constexpr size_t BlockSize = 64 << 20;

constinit Piece* s_free[Kinds] = {};
constinit std::byte* s_block = nullptr;  // the unused rest of the current block
constinit size_t s_bytesLeft = 0;
constinit std::byte* s_nextBlock = nullptr;            // the reserve, allocated in advance
constinit std::atomic<Piece*> s_fromOthers = nullptr;  // freed by other threads
constinit thread_local bool s_isMainThread = false;
[[maybe_unused]] const bool s_hasBegun = s_isMainThread = true;  // globals are initialised on the main thread
#ifdef __GLIBC__
// Returns large allocations, such as a picture that is being read, to the system as soon as they are freed. By default,
// the C library would soon begin to keep them, and lose tens of megabytes to fragmentation after a few battles.
[[maybe_unused]] const int s_returnsLarge = mallopt(M_MMAP_THRESHOLD, 1 << 19);
#endif

void* TakeFromSystem(size_t size) {
  void* const memory = std::malloc(size);
  if (!memory) throw std::bad_alloc();
  return memory;
}

void AddToFreeLists(Piece* piece) {
  while (piece) {
    Piece* const next = piece->next;
    piece->next = std::exchange(s_free[piece->kind], piece);
    piece = next;
  }
}

// Passes a piece to the main thread, the only one that uses the free lists.
void ReturnToMainThread(Piece* piece) {
  piece->next = s_fromOthers.load(std::memory_order_relaxed);
  // A failed exchange updates `next` to the current head of the list.
  while (!s_fromOthers.compare_exchange_weak(piece->next, piece, std::memory_order_release)) {
  }
}

Piece* CutFromBlock(size_t kind) {
  const size_t size = sizeof(Piece) + SizeOf(kind);
  if (s_bytesLeft < size) {  // gives up the rest of the old block
    warfleet::FillMemoryReserve();
    s_block = std::exchange(s_nextBlock, nullptr);
    s_bytesLeft = BlockSize;
  }
  std::byte* const place = s_block;
  s_block += size;
  s_bytesLeft -= size;
  return new (place) Piece{kind, nullptr};
}

// Called when the free list for this size is empty.
Piece* Make(size_t kind) {
  if (!s_fromOthers.load(std::memory_order_relaxed)) return CutFromBlock(kind);
  AddToFreeLists(s_fromOthers.exchange(nullptr, std::memory_order_acquire));
  Piece* const piece = s_free[kind];
  if (!piece) return CutFromBlock(kind);
  s_free[kind] = piece->next;
  return piece;
}

}  // namespace

void warfleet::FillMemoryReserve() {
  if (s_isMainThread && !s_nextBlock) s_nextBlock = static_cast<std::byte*>(TakeFromSystem(BlockSize));
}

void* operator new(size_t size) {
  if (!s_isMainThread || size > Largest) {  // only the main thread may use the free lists, which have no lock
    Piece* const piece = new (TakeFromSystem(sizeof(Piece) + size)) Piece{SystemKind, nullptr};
    return piece + 1;
  }
  const size_t kind = KindOf(size);
  Piece* piece = s_free[kind];
  if (piece) {
    s_free[kind] = piece->next;
  } else {
    piece = Make(kind);
  }
  return piece + 1;
}

void operator delete(void* memory) noexcept {
  if (!memory) return;
  Piece* const piece = static_cast<Piece*>(memory) - 1;
  if (piece->kind == SystemKind) {
    std::free(piece);
  } else if (s_isMainThread) {
    piece->next = std::exchange(s_free[piece->kind], piece);
  } else {
    ReturnToMainThread(piece);
  }
}
void operator delete(void* memory, size_t) noexcept { operator delete(memory); }

#endif
