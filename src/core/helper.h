// Small helpers that are used throughout the game.
#pragma once

#include <algorithm>
#include <array>

#include "engine/base/maths.h"

namespace warfleet {

// Implemented by classes that must unsubscribe or release something before their scene destroys them.
class IManagedDisposable {
 public:
  virtual ~IManagedDisposable() = default;
  virtual void DisposeManagedState() = 0;
};

class DummyManagedDisposable final : public IManagedDisposable {
 public:
  void DisposeManagedState() override {}
};

// The first level of each of the campaign's eight stages, counted from 0.
struct LevelStages {
  static constexpr int STAGE_1 = 0, STAGE_2 = 3, STAGE_3 = 7, STAGE_4 = 10, STAGE_5 = 15, STAGE_6 = 18, STAGE_7 = 22,
                       STAGE_8 = 26;
  static constexpr std::array STAGE_STARTS{STAGE_1, STAGE_2, STAGE_3, STAGE_4, STAGE_5, STAGE_6, STAGE_7, STAGE_8};

  // Unlike the constants above, `levelNum` counts from 1.
  static constexpr bool IsFirstOfStage(int levelNum) {
    return std::find(STAGE_STARTS.begin(), STAGE_STARTS.end(), levelNum - 1) != STAGE_STARTS.end();
  }
};

struct Helper {
  // Rounds towards 0, or away from it with `roundUp`: half of 7 is 3 or 4, half of -7 is -3 or -4.
  static constexpr int Half(int number, bool roundUp) { return number / 2 + (roundUp ? number % 2 : 0); }
};

}  // namespace warfleet
