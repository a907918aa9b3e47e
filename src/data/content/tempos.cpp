// Written by `tools/arena tempo`.
#include "data/content/tempos.h"

#include <iterator>

namespace warfleet::data {

static constexpr Tempo levels[] = {
    {0.75f, 0.75f, 0.75f}, {1.00f, 1.00f, 0.97f}, {0.75f, 0.75f, 0.75f},
    {1.00f, 0.94f, 0.81f}, {0.79f, 0.75f, 0.75f},  // 5
    {0.99f, 0.82f, 0.75f}, {1.00f, 0.98f, 0.85f}, {1.00f, 0.86f, 0.78f},
    {1.00f, 0.91f, 0.81f}, {0.91f, 0.77f, 0.75f},  // 10
    {1.00f, 1.00f, 0.92f}, {1.35f, 1.32f, 1.23f}, {0.75f, 0.75f, 0.84f},
    {0.97f, 0.85f, 0.82f}, {0.97f, 0.75f, 0.75f},  // 15
    {1.01f, 0.97f, 1.06f}, {1.01f, 0.84f, 0.79f}, {0.97f, 0.80f, 0.75f},
    {0.75f, 0.75f, 0.75f}, {0.96f, 0.80f, 0.77f},  // 20
    {0.94f, 0.78f, 0.75f}, {1.18f, 0.94f, 0.86f}, {0.95f, 0.77f, 0.75f},
    {1.00f, 0.80f, 0.75f}, {1.35f, 1.12f, 1.06f},  // 25
    {0.82f, 0.75f, 0.75f}, {0.88f, 0.75f, 0.75f}, {0.98f, 0.80f, 0.77f},
    {1.26f, 1.05f, 1.04f}, {1.06f, 0.88f, 0.86f},  // 30
    {1.29f, 0.97f, 0.84f},
};

static constexpr Tempo sideQuests[] = {
    {1.20f, 0.96f, 0.85f},  // 0
    {1.35f, 1.30f, 1.12f}, {1.29f, 1.06f, 0.96f}, {1.11f, 0.89f, 0.79f},
    {1.30f, 1.03f, 0.90f}, {1.24f, 0.99f, 0.89f},  // 5
    {0.99f, 0.81f, 0.75f}, {1.25f, 1.01f, 0.91f}, {0.97f, 0.80f, 0.75f},
    {1.04f, 0.86f, 0.77f}, {0.97f, 0.82f, 0.76f},  // 10
    {1.27f, 1.01f, 0.88f}, {1.29f, 1.03f, 0.92f}, {1.14f, 0.91f, 0.84f},
    {0.89f, 0.75f, 0.75f}, {0.79f, 0.75f, 0.75f},  // 15
    {0.99f, 0.80f, 0.75f}, {1.12f, 0.91f, 0.86f}, {1.06f, 0.85f, 0.79f},
    {0.96f, 0.79f, 0.75f}, {0.99f, 0.82f, 0.79f},  // 20
    {0.75f, 0.75f, 0.75f}, {1.06f, 0.89f, 0.88f}, {0.97f, 0.80f, 0.79f},
};

Tempo TempoOf(int number, bool isSideQuest) {
  const int row = isSideQuest ? number : number - 1;
  if (row < 0 || row >= static_cast<int>(isSideQuest ? std::size(sideQuests) : std::size(levels))) return {};
  return isSideQuest ? sideQuests[row] : levels[row];
}

Welcome WelcomeIn(int level, Difficulty difficulty) {
  static constexpr Welcome welcomes[] = {{2, 0.8f}, {1.75f, 0.9f}, {1.4f, 1}};
  const bool isCalm = difficulty == Difficulty::Easy || difficulty == Difficulty::Normal;
  return isCalm && level >= 1 && level <= static_cast<int>(std::size(welcomes)) ? welcomes[level - 1] : Welcome{};
}

}  // namespace warfleet::data
