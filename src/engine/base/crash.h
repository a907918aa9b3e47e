// What a crash leaves behind, so that developers can find its cause.
#pragma once

#include <string>

namespace warfleet {

// From now on, a crash writes its reason and the call stack to the console and to the log file before the program ends.
// docs/architecture.md says how to turn the addresses into lines. Signals that already have a handler, such as a
// sanitizer's, keep it.
void TraceCrashes();

// Returns the ID that the linker gave this build. The file with the build's symbols has the same ID.
std::string BuildId();

}  // namespace warfleet
