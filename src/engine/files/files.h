// Locates and writes the game's files.
#pragma once

#include <string>

namespace warfleet::files {

std::string Assets();     // templates, scenes and string tables
std::string Content();    // pictures and sounds from the asset build
std::string SavedData();  // the player's folder; created if missing
// For tests, tools and servers, which keep their data elsewhere.
void SetSavedData(std::string folder);

// Locks the saved data, so that another running copy of the game can't overwrite it. Returns false if another copy has
// already locked it.
bool LockSavedData();

bool Exists(const std::string& path);
// Replaces a file atomically: writes a new file beside it, flushes that to disk and renames it. On failure, throws and
// leaves the old file unchanged. Other users of this machine can't read the new file.
void WriteAtomically(const std::string& path, std::string_view content);
// Renames a damaged file, so that nothing overwrites it. Returns its new path, or the old one if it can't be renamed.
std::string SetAside(const std::string& path);

}  // namespace warfleet::files
