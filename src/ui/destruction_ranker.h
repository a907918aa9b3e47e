// The ranks that a player's lifetime destruction score earns, and a badge that shows one.
#pragma once

#include <string>

#include "engine/objects/scene_object.h"

namespace warfleet {
class Picture;
}

namespace warfleet::ui {

class Image;
class Text;

class DestructionRanker final : public Component {
 public:
  static int NumOfRanks();
  static int CalculateRank(int64_t score);
  static int64_t CalculateLevelXP(int rank);             // the score at which the rank after this one begins
  static int64_t CalculateXpToNextLevel(int64_t score);  // 0 for the highest rank
  static std::string NameOf(int rank);
  static const Picture* ImageOf(int rank);

  void AddFields(Fields& fields) override;
  void DisplayRank(int64_t score) { Show(CalculateRank(score)); }
  void Show(int rank);

 private:
  Image* rankImage = nullptr;
  Text* rankNameText = nullptr;
};

// Formats a number of millions briefly: 1239 becomes "1.23 billion".
std::string FormatNumber(int64_t millions);
inline std::string FormatCost(int64_t millions) { return "$" + FormatNumber(millions); }

}  // namespace warfleet::ui
