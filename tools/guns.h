// Finds guns that a hull or a protective building makes useless.
#pragma once

namespace warfleet {

// Prints the table of `tools/arena guns`. Returns false if a gun has no effect somewhere.
bool ShowGuns(int processes);

}  // namespace warfleet
