// Finds guns that a hull or a protective building makes useless.
#pragma once

namespace warfleet {

// Prints the table of tools/arena guns. False when a gun somewhere does nothing.
bool ShowGuns(int processes);

}  // namespace warfleet
