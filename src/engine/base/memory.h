// The game's own memory, behind every `new`, list and text of its main thread: what is given back is kept for the next
// one of its size, and what is new comes from a large reserve. So no frame of a battle waits for the system, whatever
// it makes.
#pragma once

namespace warfleet {

// For whoever begins something long: there is more in reserve than a battle of some hours makes anew. What is not used
// costs nothing.
void FillMemoryReserve();

// Between two scenes: what the libraries have freed goes back to the system.
void GiveMemoryBack();

}  // namespace warfleet
