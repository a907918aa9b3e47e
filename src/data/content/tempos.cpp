// Written by `tools/arena tempo`.
#include "data/content/tempos.h"

#include <iterator>
#include <span>

namespace warfleet::data {

static constexpr Tempo levels[] = {
    {0.75f, 1.00f, 1.00f}, {0.75f, 0.68f, 0.65f}, {0.75f, 1.00f, 1.00f},
    {1.00f, 1.00f, 0.88f}, {1.15f, 1.07f, 0.91f},  // 5
    {1.15f, 1.15f, 1.11f}, {1.39f, 1.05f, 0.90f}, {1.59f, 1.19f, 1.02f},
    {1.12f, 0.84f, 0.72f}, {1.60f, 1.31f, 1.13f},  // 10
    {1.10f, 0.82f, 0.74f}, {1.37f, 1.01f, 0.92f}, {1.22f, 0.90f, 0.87f},
    {0.86f, 0.65f, 0.65f}, {1.08f, 0.78f, 0.65f},  // 15
    {1.22f, 0.89f, 0.91f}, {1.01f, 0.73f, 0.65f}, {0.97f, 0.70f, 0.65f},
    {0.86f, 0.65f, 0.65f}, {1.34f, 0.97f, 0.87f},  // 20
    {1.10f, 0.80f, 0.75f}, {1.29f, 0.94f, 0.86f}, {1.22f, 0.89f, 0.83f},
    {1.60f, 1.17f, 1.04f}, {1.43f, 1.05f, 1.01f},  // 25
    {1.17f, 0.86f, 0.78f}, {1.07f, 0.79f, 0.71f}, {1.60f, 1.18f, 1.10f},
    {1.57f, 1.16f, 1.05f}, {1.11f, 0.82f, 0.74f},  // 30
    {1.60f, 1.19f, 1.02f},
};

static constexpr Tempo sideQuests[] = {
    {1.60f, 1.12f, 0.88f},  // 0
    {1.60f, 1.12f, 0.92f}, {1.60f, 1.19f, 1.11f}, {1.40f, 0.99f, 0.78f},
    {1.42f, 1.00f, 0.79f}, {1.60f, 1.13f, 0.92f},  // 5
    {1.60f, 1.13f, 0.92f}, {1.60f, 1.26f, 1.12f}, {1.36f, 0.97f, 0.78f},
    {1.02f, 0.76f, 0.66f}, {1.19f, 0.89f, 0.79f},  // 10
    {1.42f, 1.02f, 0.94f}, {1.37f, 0.98f, 0.84f}, {1.60f, 1.15f, 1.08f},
    {1.40f, 1.01f, 0.89f}, {1.15f, 0.88f, 0.80f},  // 15
    {1.25f, 0.91f, 0.79f}, {1.26f, 0.91f, 0.79f}, {1.27f, 0.92f, 0.81f},
    {1.11f, 0.81f, 0.72f}, {1.12f, 0.82f, 0.72f},  // 20
    {1.20f, 0.87f, 0.75f}, {1.27f, 0.93f, 0.81f}, {1.40f, 1.02f, 0.90f},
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
  static constexpr Welcome wild[] = {{1, 1}, {1.2f, 1}, {1, 1}, {1.1f, 1}};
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
