// Written by `tools/arena tempo`.
#include "data/content/tempos.h"

#include <iterator>
#include <span>

namespace warfleet::data {

// Entry 0 is level 1. The number at the end of a row is the level of its last entry, so the row
// marked 10 holds levels 6 to 10, and the last row holds only level 31.
static constexpr float levels[] = {
    1.00f, 0.75f, 1.00f, 0.90f, 1.06f,  // 5
    1.15f, 0.98f, 1.19f, 0.91f, 1.17f,  // 10
    0.74f, 1.12f, 1.07f, 0.72f, 0.88f,  // 15
    0.98f, 0.82f, 0.81f, 0.75f, 0.86f,  // 20
    0.86f, 0.89f, 0.88f, 0.85f, 1.17f,  // 25
    0.80f, 0.81f, 1.02f, 1.12f, 0.87f,  // 30
    1.43f,
};

// Indexed directly by the side quest's number, so the row marked 4 holds side quests 0 to 4.
static constexpr float sideQuests[] = {
    1.05f, 1.25f, 1.23f, 0.89f, 1.05f,  // 4
    1.12f, 1.05f, 1.14f, 0.87f, 0.77f,  // 9
    0.79f, 0.91f, 0.96f, 1.22f, 0.78f,  // 14
    0.69f, 0.96f, 0.92f, 0.99f, 0.83f,  // 19
    0.83f, 0.77f, 0.89f, 1.08f,
};

float TempoOf(int number, bool isSideQuest) {
  const int row = isSideQuest ? number : number - 1;
  // Level 0 gives row -1 and level 32 gives row 31, one past the end, so both get the neutral
  // factor 1.
  if (row < 0 || row >= static_cast<int>(isSideQuest ? std::size(sideQuests) : std::size(levels))) return 1;
  return isSideQuest ? sideQuests[row] : levels[row];
}

Welcome WelcomeIn(int level, Difficulty difficulty) {
  static constexpr Welcome calm[] = {{2, 0.8f}, {1.75f, 0.9f}, {1.4f, 1}, {1.25f, 1}, {1.1f, 1}, {1.1f, 1}};
  // Whoever starts from the harbour has never chosen his sea. The third captain is in a hurry.
  static constexpr Welcome rough[] = {{1.6f, 0.9f}, {1, 1}, {1.6f, 0.9f}};
  static constexpr Welcome wild[] = {{1, 1}, {1.2f, 1}, {1, 1}, {1.3f, 1}, {1.25f, 1}};
  // Stays empty for a difficulty without a case, which then gets the default below. The tables
  // differ in length: level 4 has an entry on Harder, but on Hard it is past the end.
  std::span<const Welcome> welcomes;
  switch (difficulty) {
    case Difficulty::Easy:
    case Difficulty::Normal: welcomes = calm; break;
    case Difficulty::Hard: welcomes = rough; break;
    case Difficulty::Harder: welcomes = wild; break;
  }
  return level >= 1 && level <= static_cast<int>(welcomes.size()) ? welcomes[level - 1] : Welcome{};
}

}  // namespace warfleet::data
