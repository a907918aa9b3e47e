// Written by `tools/arena tempo`.
#include "data/content/tempos.h"

#include <iterator>

namespace warfleet::data {

static constexpr Tempo levels[] = {
    {1.00f, 1.00f, 1.00f},
    {1.00f, 1.00f, 1.00f},
    {1.00f, 1.00f, 0.84f},
    {1.06f, 0.91f, 0.75f},
    {1.13f, 0.83f, 0.68f},  // 5
    {1.83f, 2.08f, 1.40f},
    {1.04f, 1.00f, 0.70f},
    {1.17f, 0.96f, 0.81f},
    {0.86f, 0.63f, 0.62f},
    {1.10f, 0.88f, 0.85f},  // 10
    {0.97f, 0.85f, 0.97f},
    {0.85f, 0.60f, 0.70f},
    {1.33f, 0.94f, 1.00f},
    {1.51f, 1.10f, 1.01f},
    {1.27f, 1.01f, 0.82f},  // 15
    {1.63f, 1.28f, 1.31f},
    {1.46f, 1.12f, 0.91f},
    {1.34f, 1.14f, 0.88f},
    {1.44f, 1.11f, 0.95f},
    {1.30f, 1.11f, 0.92f},  // 20
    {1.36f, 1.39f, 1.18f},
    {0.99f, 0.67f, 0.73f},
    {0.76f, 0.69f, 0.72f},
    {1.10f, 0.82f, 0.81f},
    {1.09f, 0.97f, 0.84f},  // 25
    {1.30f, 1.10f, 1.03f},
    {1.07f, 1.13f, 1.01f},
    {1.29f, 0.86f, 0.79f},
    {0.87f, 0.96f, 0.96f},
    {1.43f, 1.15f, 1.26f},  // 30
    {1.56f, 1.16f, 0.78f},
};

static constexpr Tempo sideQuests[] = {
    {1.69f, 1.35f, 1.23f},  // 0
    {1.38f, 1.04f, 0.85f},
    {1.28f, 0.99f, 0.89f},
    {1.43f, 0.97f, 0.90f},
    {1.59f, 1.25f, 1.41f},
    {1.41f, 1.15f, 1.08f},  // 5
    {1.11f, 1.03f, 1.06f},
    {1.40f, 1.33f, 1.24f},
    {1.06f, 0.97f, 1.03f},
    {0.79f, 0.68f, 0.64f},
    {0.70f, 0.57f, 0.52f},  // 10
    {1.07f, 0.90f, 0.77f},
    {1.37f, 1.05f, 0.97f},
    {1.22f, 0.92f, 0.64f},
    {0.90f, 0.86f, 0.76f},
    {0.66f, 0.43f, 0.58f},  // 15
    {1.19f, 0.87f, 0.76f},
    {1.16f, 1.11f, 1.26f},
    {1.29f, 1.01f, 1.22f},
    {1.04f, 1.09f, 1.38f},
    {1.25f, 1.29f, 1.37f},  // 20
    {1.23f, 0.98f, 1.05f},
    {1.89f, 1.19f, 1.25f},
    {0.75f, 0.68f, 0.59f},
};

Tempo TempoOf(int number, bool isSideQuest) {
  const int row = isSideQuest ? number : number - 1;
  if (row < 0 || row >= static_cast<int>(isSideQuest ? std::size(sideQuests) : std::size(levels))) return {};
  return isSideQuest ? sideQuests[row] : levels[row];
}

}  // namespace warfleet::data
