// Written by `tools/arena tempo`.
#include "data/content/tempos.h"

#include <iterator>

namespace warfleet::data {

static constexpr Tempo levels[] = {
    {1.00f, 1.00f, 1.00f},
    {1.00f, 1.00f, 1.00f},
    {1.00f, 1.00f, 1.00f},
    {1.19f, 0.99f, 0.79f},
    {1.30f, 1.02f, 0.86f},  // 5
    {1.90f, 1.80f, 1.50f},
    {1.15f, 0.91f, 0.78f},
    {1.30f, 0.97f, 0.78f},
    {0.73f, 0.58f, 0.49f},
    {1.22f, 0.94f, 0.79f},  // 10
    {1.25f, 1.48f, 1.50f},
    {0.83f, 0.69f, 0.62f},
    {1.30f, 1.02f, 0.89f},
    {1.34f, 1.03f, 0.87f},
    {1.39f, 0.99f, 0.82f},  // 15
    {1.60f, 1.24f, 1.12f},
    {1.23f, 0.98f, 0.85f},
    {1.17f, 0.86f, 0.79f},
    {1.20f, 0.92f, 0.78f},
    {0.98f, 0.85f, 0.93f},  // 20
    {1.50f, 1.18f, 1.02f},
    {1.01f, 0.80f, 0.73f},
    {0.90f, 0.73f, 0.68f},
    {1.10f, 0.86f, 0.77f},
    {1.11f, 0.91f, 0.92f},  // 25
    {1.19f, 1.05f, 1.10f},
    {1.31f, 1.23f, 1.38f},
    {0.85f, 0.70f, 0.67f},
    {1.00f, 0.77f, 0.76f},
    {1.42f, 1.16f, 1.12f},  // 30
    {2.10f, 1.41f, 0.64f},
};

static constexpr Tempo sideQuests[] = {
    {1.50f, 1.41f, 1.29f},  // 0
    {1.22f, 0.94f, 0.80f},
    {1.19f, 0.93f, 0.79f},
    {1.50f, 1.22f, 1.11f},
    {1.50f, 1.40f, 1.42f},
    {1.21f, 0.93f, 0.79f},  // 5
    {1.17f, 0.98f, 0.86f},
    {1.50f, 1.30f, 1.23f},
    {1.31f, 1.04f, 0.94f},
    {0.76f, 0.61f, 0.52f},
    {0.81f, 0.64f, 0.55f},  // 10
    {1.08f, 0.84f, 0.72f},
    {1.29f, 1.05f, 0.96f},
    {0.89f, 0.73f, 0.68f},
    {0.96f, 0.77f, 0.69f},
    {0.57f, 0.51f, 0.49f},  // 15
    {1.14f, 0.89f, 0.79f},
    {1.50f, 1.29f, 1.27f},
    {1.25f, 1.12f, 1.08f},
    {1.37f, 1.28f, 1.40f},
    {1.47f, 1.38f, 1.50f},  // 20
    {1.18f, 0.94f, 0.87f},
    {1.47f, 1.20f, 1.14f},
    {0.85f, 0.71f, 0.70f},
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
