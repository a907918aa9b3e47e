// The allocator for every `new` on the main thread. Freed memory is reused for the next allocation of the same size,
// and new memory comes from a large reserve, so that no frame of a battle has to wait for the operating system.
#pragma once

namespace warfleet {

// Call this before a long phase such as a battle: a full reserve lasts for hours, and costs nothing until it is used.
void FillMemoryReserve();

// Returns free memory on the C library's heap to the operating system. Called between scenes.
void TrimMemory();

}  // namespace warfleet
