// Written by `tools/arena tempo`.
#include "data/content/tempos.h"

#include <iterator>

namespace warfleet::data {

static constexpr Tempo levels[] = {
    {1.00f, 1.00f, 1.00f},
    {1.00f, 1.00f, 1.00f},
    {1.00f, 1.00f, 0.90f},
    {1.10f, 0.89f, 0.75f},
    {1.18f, 0.95f, 0.81f},  // 5
    {2.21f, 1.78f, 1.51f},
    {1.13f, 0.92f, 0.79f},
    {1.18f, 0.94f, 0.81f},
    {0.85f, 0.68f, 0.58f},
    {1.11f, 0.88f, 0.77f},  // 10
    {1.02f, 1.19f, 1.52f},
    {0.85f, 0.70f, 0.64f},
    {1.29f, 1.03f, 0.90f},
    {1.46f, 1.16f, 1.02f},
    {1.32f, 1.00f, 0.76f},  // 15
    {1.73f, 1.37f, 1.22f},
    {1.28f, 1.04f, 0.96f},
    {1.24f, 1.01f, 0.92f},
    {1.33f, 1.03f, 0.91f},
    {1.13f, 0.98f, 0.97f},  // 20
    {1.57f, 1.26f, 1.16f},
    {0.99f, 0.81f, 0.75f},
    {0.87f, 0.70f, 0.66f},
    {1.08f, 0.86f, 0.80f},
    {1.10f, 0.90f, 0.87f},  // 25
    {1.24f, 1.05f, 1.05f},
    {1.18f, 1.07f, 1.16f},
    {0.90f, 0.75f, 0.75f},
    {0.99f, 0.82f, 0.81f},
    {1.36f, 1.13f, 1.11f},  // 30
    {1.71f, 1.20f, 0.67f},
};

static constexpr Tempo sideQuests[] = {
    {2.00f, 1.63f, 1.47f},  // 0
    {1.24f, 0.97f, 0.83f},
    {1.29f, 1.03f, 0.90f},
    {1.25f, 1.02f, 0.92f},
    {1.74f, 1.49f, 1.44f},
    {1.26f, 1.00f, 0.88f},  // 5
    {1.26f, 1.02f, 0.92f},
    {1.54f, 1.26f, 1.17f},
    {1.17f, 0.94f, 0.84f},
    {0.78f, 0.64f, 0.56f},
    {0.65f, 0.53f, 0.48f},  // 10
    {1.12f, 0.89f, 0.78f},
    {1.24f, 1.02f, 0.94f},
    {0.93f, 0.76f, 0.72f},
    {0.86f, 0.72f, 0.68f},
    {0.68f, 0.59f, 0.56f},  // 15
    {1.11f, 0.87f, 0.77f},
    {1.42f, 1.23f, 1.23f},
    {1.32f, 1.13f, 1.12f},
    {1.21f, 1.14f, 1.27f},
    {1.22f, 1.21f, 1.48f},  // 20
    {1.21f, 0.98f, 0.92f},
    {1.48f, 1.22f, 1.17f},
    {0.89f, 0.74f, 0.72f},
};

Tempo TempoOf(int number, bool isSideQuest) {
  const int row = isSideQuest ? number : number - 1;
  if (row < 0 || row >= static_cast<int>(isSideQuest ? std::size(sideQuests) : std::size(levels))) return {};
  return isSideQuest ? sideQuests[row] : levels[row];
}

}  // namespace warfleet::data
