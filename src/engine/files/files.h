// Where the game's own files lie: what is written by hand (assets/) and what the build makes (build/content/).
#pragma once

#include <string>

namespace warfleet::files {

std::string Assets();     // templates, scenes, texts
std::string Content();    // built pictures and sounds
std::string SavedData();  // of this player; created when missing
// Tests and tools may point elsewhere.
void SetSavedData(std::string folder);

// For as long as the program runs. False when another one has it: two would overwrite each other's games.
bool LockSavedData();

bool Exists(const std::string& path);
// Writes a whole file beside the old one, flushes it and puts it in its place; throws and keeps the old one otherwise.
// Others on this machine can't read it.
void WriteWhole(const std::string& path, std::string_view content);
// Gives a damaged file a name under which nothing will overwrite it, and says which.
std::string SetAside(const std::string& path);

}  // namespace warfleet::files
