// Written by `tools/arena tempo`.
#include "data/content/tempos.h"

#include <iterator>
#include <span>

namespace warfleet::data {

static constexpr Tempo levels[] = {
    {0.75f, 0.75f, 0.75f}, {0.75f, 0.75f, 0.75f}, {0.75f, 1.00f, 1.00f},
    {1.00f, 1.00f, 0.97f}, {1.15f, 1.14f, 1.00f},  // 5
    {1.15f, 1.15f, 1.08f}, {1.49f, 1.14f, 1.00f}, {1.57f, 1.19f, 1.05f},
    {1.08f, 0.81f, 0.75f}, {1.60f, 1.24f, 1.08f},  // 10
    {1.10f, 0.82f, 0.76f}, {1.46f, 1.09f, 0.99f}, {1.24f, 0.92f, 0.88f},
    {0.88f, 0.75f, 0.75f}, {1.24f, 0.89f, 0.75f},  // 15
    {1.25f, 0.91f, 0.89f}, {1.06f, 0.77f, 0.75f}, {1.05f, 0.76f, 0.75f},
    {0.91f, 0.75f, 0.75f}, {1.36f, 0.99f, 0.90f},  // 20
    {1.28f, 0.93f, 0.87f}, {1.31f, 0.96f, 0.87f}, {1.33f, 0.98f, 0.89f},
    {1.56f, 1.14f, 1.03f}, {1.28f, 0.94f, 0.91f},  // 25
    {1.16f, 0.85f, 0.78f}, {1.16f, 0.85f, 0.79f}, {1.60f, 1.18f, 1.16f},
    {1.51f, 1.11f, 1.02f}, {1.21f, 0.89f, 0.81f},  // 30
    {1.60f, 1.27f, 1.10f},
};

static constexpr Tempo sideQuests[] = {
    {1.60f, 1.12f, 0.90f},  // 0
    {1.60f, 1.12f, 0.93f}, {1.60f, 1.19f, 1.07f}, {1.47f, 1.03f, 0.81f},
    {1.51f, 1.06f, 0.85f}, {1.60f, 1.13f, 0.99f},  // 5
    {1.60f, 1.13f, 0.94f}, {1.60f, 1.22f, 1.12f}, {1.33f, 0.94f, 0.77f},
    {0.98f, 0.75f, 0.75f}, {1.25f, 0.93f, 0.82f},  // 10
    {1.35f, 0.97f, 0.91f}, {1.36f, 0.98f, 0.85f}, {1.60f, 1.15f, 1.11f},
    {1.42f, 1.02f, 0.92f}, {1.13f, 0.87f, 0.79f},  // 15
    {1.19f, 0.86f, 0.77f}, {1.36f, 0.98f, 0.86f}, {1.25f, 0.91f, 0.79f},
    {1.29f, 0.94f, 0.83f}, {1.23f, 0.89f, 0.78f},  // 20
    {1.32f, 0.96f, 0.83f}, {1.24f, 0.91f, 0.79f}, {1.42f, 1.04f, 0.91f},
};

Tempo TempoOf(int number, bool isSideQuest) {
  const int row = isSideQuest ? number : number - 1;
  if (row < 0 || row >= static_cast<int>(isSideQuest ? std::size(sideQuests) : std::size(levels))) return {};
  return isSideQuest ? sideQuests[row] : levels[row];
}

Welcome WelcomeIn(int level, Difficulty difficulty) {
  static constexpr Welcome calm[] = {{2, 0.8f}, {1.75f, 0.9f}, {1.4f, 1}, {1.25f, 1}, {1.1f, 1}, {1.1f, 1}};
  // Whoever starts from the harbour has never chosen his sea. The third captain is in a hurry.
  static constexpr Welcome rough[] = {{1.6f, 0.9f}, {1, 1}, {1.6f, 0.9f}};
  static constexpr Welcome wild[] = {{1, 1}, {1.4f, 1}, {1, 1}, {1.2f, 1}};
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
