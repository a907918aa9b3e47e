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
  static int64_t CalculateLevelXP(int rank);             // the score at which it ends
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

// Scores in thousands of the smallest unit that there is a word for: "1.23 billion".
std::string FormatNumber(int64_t value);
inline std::string FormatBill(int64_t value) { return "$" + FormatNumber(value); }

}  // namespace warfleet::ui
