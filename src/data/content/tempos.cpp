// Written by `tools/arena tempo`.
#include "data/content/tempos.h"

#include <iterator>

namespace warfleet::data {

static constexpr Tempo levels[] = {
    {1.00f, 1.00f, 1.00f},
    {1.00f, 1.00f, 1.00f},
    {1.00f, 1.00f, 1.00f},
    {1.09f, 0.89f, 0.75f},
    {1.21f, 0.97f, 0.82f},  // 5
    {1.35f, 1.35f, 1.35f},
    {1.13f, 0.91f, 0.78f},
    {1.16f, 0.93f, 0.79f},
    {0.82f, 0.65f, 0.56f},
    {1.13f, 0.91f, 0.79f},  // 10
    {1.12f, 1.34f, 1.50f},
    {0.88f, 0.72f, 0.66f},
    {1.29f, 1.02f, 0.89f},
    {1.42f, 1.13f, 1.00f},
    {1.36f, 1.07f, 0.70f},  // 15
    {1.50f, 1.33f, 1.18f},
    {1.31f, 1.06f, 0.97f},
    {1.24f, 1.00f, 0.92f},
    {1.36f, 1.07f, 0.95f},
    {1.10f, 0.95f, 0.93f},  // 20
    {1.50f, 1.23f, 1.12f},
    {1.01f, 0.82f, 0.76f},
    {0.91f, 0.74f, 0.70f},
    {1.08f, 0.87f, 0.81f},
    {1.12f, 0.92f, 0.87f},  // 25
    {1.25f, 1.08f, 1.09f},
    {1.14f, 1.04f, 1.13f},
    {0.90f, 0.75f, 0.73f},
    {1.01f, 0.84f, 0.83f},
    {1.37f, 1.13f, 1.10f},  // 30
    {1.50f, 1.26f, 0.64f},
};

static constexpr Tempo sideQuests[] = {
    {1.50f, 1.50f, 1.41f},  // 0
    {1.27f, 0.99f, 0.85f},
    {1.35f, 1.06f, 0.91f},
    {1.25f, 0.99f, 0.88f},
    {1.50f, 1.50f, 1.50f},
    {1.24f, 0.97f, 0.84f},  // 5
    {1.26f, 1.03f, 0.93f},
    {1.50f, 1.28f, 1.16f},
    {1.20f, 0.96f, 0.86f},
    {0.76f, 0.63f, 0.56f},
    {0.64f, 0.53f, 0.48f},  // 10
    {1.13f, 0.89f, 0.78f},
    {1.24f, 1.02f, 0.95f},
    {0.99f, 0.83f, 0.80f},
    {0.89f, 0.74f, 0.69f},
    {0.61f, 0.55f, 0.54f},  // 15
    {1.11f, 0.87f, 0.77f},
    {1.43f, 1.23f, 1.22f},
    {1.10f, 0.98f, 0.95f},
    {1.10f, 1.12f, 1.38f},
    {1.36f, 1.36f, 1.50f},  // 20
    {1.23f, 0.99f, 0.94f},
    {1.41f, 1.16f, 1.13f},
    {0.88f, 0.73f, 0.71f},
};

Tempo TempoOf(int number, bool isSideQuest) {
  const int row = isSideQuest ? number : number - 1;
  if (row < 0 || row >= static_cast<int>(isSideQuest ? std::size(sideQuests) : std::size(levels))) return {};
  return isSideQuest ? sideQuests[row] : levels[row];
}

Welcome WelcomeIn(int level, Difficulty difficulty) {
  static constexpr Welcome welcomes[] = {{2, 0.7f}, {1.75f, 0.8f}, {1.5f, 0.9f}};
  const bool isCalm = difficulty == Difficulty::Easy || difficulty == Difficulty::Normal;
  return isCalm && level >= 1 && level <= static_cast<int>(std::size(welcomes)) ? welcomes[level - 1] : Welcome{};
}

}  // namespace warfleet::data
