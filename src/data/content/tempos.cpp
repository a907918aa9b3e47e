// Written by `tools/arena tempo`.
#include "data/content/tempos.h"

#include <iterator>

namespace warfleet::data {

static constexpr Tempo levels[] = {
    {1.00f, 1.00f, 1.00f}, {1.00f, 1.00f, 1.00f}, {1.00f, 1.00f, 0.94f},
    {0.89f, 0.72f, 0.61f}, {1.00f, 0.89f, 0.78f},  // 5
    {1.00f, 1.00f, 1.00f}, {1.00f, 0.95f, 0.83f}, {1.00f, 0.95f, 0.82f},
    {0.80f, 0.67f, 0.61f}, {1.00f, 0.87f, 0.75f},  // 10
    {1.00f, 1.00f, 1.00f}, {0.88f, 0.75f, 0.70f}, {1.34f, 1.08f, 0.97f},
    {1.31f, 1.03f, 0.90f}, {1.50f, 1.19f, 0.90f},  // 15
    {1.50f, 1.50f, 1.50f}, {1.15f, 0.91f, 0.81f}, {1.11f, 0.87f, 0.77f},
    {1.12f, 0.89f, 0.80f}, {0.98f, 0.83f, 0.80f},  // 20
    {1.42f, 1.14f, 1.04f}, {1.17f, 0.95f, 0.88f}, {0.84f, 0.70f, 0.66f},
    {1.09f, 0.88f, 0.82f}, {1.33f, 1.07f, 1.00f},  // 25
    {1.03f, 0.88f, 0.88f}, {1.06f, 0.90f, 0.90f}, {0.89f, 0.74f, 0.72f},
    {1.00f, 0.84f, 0.84f}, {1.15f, 0.98f, 1.00f},  // 30
    {1.50f, 1.50f, 0.79f},
};

static constexpr Tempo sideQuests[] = {
    {1.46f, 1.21f, 1.12f},  // 0
    {1.25f, 0.96f, 0.81f}, {1.12f, 0.88f, 0.75f}, {1.08f, 0.87f, 0.79f},
    {1.50f, 1.26f, 1.18f}, {1.28f, 1.00f, 0.86f},  // 5
    {1.20f, 0.93f, 0.81f}, {1.31f, 1.04f, 0.92f}, {1.10f, 0.87f, 0.77f},
    {0.84f, 0.68f, 0.59f}, {0.88f, 0.70f, 0.62f},  // 10
    {1.21f, 0.96f, 0.84f}, {1.21f, 1.09f, 1.10f}, {0.99f, 0.80f, 0.74f},
    {0.97f, 0.77f, 0.69f}, {0.78f, 0.68f, 0.65f},  // 15
    {1.13f, 0.90f, 0.81f}, {1.25f, 1.05f, 1.01f}, {1.15f, 1.05f, 1.00f},
    {1.14f, 0.95f, 0.92f}, {1.18f, 0.99f, 0.97f},  // 20
    {0.93f, 0.76f, 0.71f}, {1.21f, 1.01f, 0.98f}, {0.71f, 0.60f, 0.59f},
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
