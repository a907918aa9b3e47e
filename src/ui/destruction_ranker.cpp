/*
 * Turns a destruction score into a rank, shows the rank's picture and name, and shortens large
 * numbers for display. A rank is an index into one shared list, and its limits come from a
 * quadratic formula. DisplayRank passes the result of CalculateRank to Show, which looks up both
 * parts of the badge.
 */
#include "ui/destruction_ranker.h"

#include "data/content/static_prefab_keys.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"

namespace warfleet::ui {

static const RegisterComponents<DestructionRanker> registered;

static const std::vector<data::RankData>& AllRanks() {
  static const std::vector<data::RankData> ranks = data::StaticPrefabKeys::Ranks::AllRanks();
  return ranks;
}

int DestructionRanker::NumOfRanks() { return static_cast<int>(AllRanks().size()); }
// Ranks 0, 1, 2 and 3 end at 2500, 5000, 12500 and 25000. Widening the first factor makes the
// whole product 64-bit.
int64_t DestructionRanker::CalculateLevelXP(int rank) { return int64_t{rank} * rank * 2500 + 2500; }

// A score equal to a limit already earns the next rank. 6000 passes 2500 and 5000 but not 12500,
// so it gives rank 2. The last rank has no upper limit.
int DestructionRanker::CalculateRank(int64_t score) {
  int rank = 0;
  while (rank < NumOfRanks() - 1 && score >= CalculateLevelXP(rank)) ++rank;
  return rank;
}

int64_t DestructionRanker::CalculateXpToNextLevel(int64_t score) {
  const int rank = CalculateRank(score);
  // For 6000 this is 12500 - 6000 = 6500.
  return rank < NumOfRanks() - 1 ? CalculateLevelXP(rank) - score : 0;
}

// The at() call throws if the rank is outside the list.
std::string DestructionRanker::NameOf(int rank) { return texts::Find("Common/" + AllRanks().at(rank).RankNameKeyBase); }
const Picture* DestructionRanker::ImageOf(int rank) { return pictures::Find("rank-" + AllRanks().at(rank).RankImage); }

void DestructionRanker::AddFields(Fields& fields) {
  fields.Add("rankImage", rankImage).Child("RankImage");
  fields.Add("rankNameText", rankNameText).Child("RankNameText");
}

void DestructionRanker::Show(int rank) {
  rankImage->SetSprite(ImageOf(rank));
  rankNameText->SetText(NameOf(rank));
}

// Replaces all digits but the first three by zeros: 1239 becomes 1230.
static int64_t KeepThreeDigits(int64_t number) {
  int64_t valueOfThirdDigit = 1;
  while (number / valueOfThirdDigit >= 1000) valueOfThirdDigit *= 10;
  // Integer division cuts off instead of rounding: 999999 becomes 999000, so FormatNumber shows
  // 999 billion, never 1000.
  return number / valueOfThirdDigit * valueOfThirdDigit;
}

std::string FormatNumber(int64_t millions) {
  if (millions < 1) return "0";

  static constexpr const char* unitNames[] = {"Million", "Billion", "Trillion", "Quadrillion"};
  int64_t millionsPerUnit = 1;
  size_t unit = 0;
  // Stops at the last unit, so larger numbers simply get more digits there.
  while (millions / millionsPerUnit >= 1000 && unit + 1 < std::size(unitNames)) {
    millionsPerUnit *= 1000;
    ++unit;
  }
  const double shown = static_cast<double>(KeepThreeDigits(millions)) / static_cast<double>(millionsPerUnit);
  return texts::Number(shown, 2) + " " + texts::Find(std::string("Common/") + unitNames[unit]);
}

}  // namespace warfleet::ui
