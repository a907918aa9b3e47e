/*
 * Ties the members of the saved records to the names under which a stream stores them. Each
 * AddFields hands its members to a Fields object, and the same list serves saving and loading. A
 * member can be renamed freely, but after a change to a quoted name, the value in an existing save
 * would be skipped and the member would keep its default.
 */
#include "data/model/records.h"

#include <fmt/format.h>

#include "engine/base/enums.h"
#include "engine/objects/fields.h"

namespace warfleet::data {

// The order differs from the declaration, which doesn't matter for reading, because fields are
// found by name.
void CaptainData::AddFields(Fields& fields) {
  fields.Add("captainCost", captainCost);
  fields.Add("nameStringKeyBase", nameStringKeyBase);
  fields.Add("isOwned", isOwned);
  fields.Add("index", index);
  fields.Add("descriptionKeyBase", descriptionKeyBase);
}

void HeckleData::AddFields(Fields& fields) {
  fields.Add("heckleCost", heckleCost);
  fields.Add("stringKeyBase", stringKeyBase);
  fields.Add("isOwned", isOwned);
  fields.Add("index", index);
}

void BodykitData::AddFields(Fields& fields) {
  fields.Add("bodykitCost", bodykitCost);
  fields.Add("nameStringKeyBase", nameStringKeyBase);
  fields.Add("isOwned", isOwned);
  fields.Add("index", index);
  fields.Add("descriptionKeyBase", descriptionKeyBase);
}

void VariantData::AddFields(Fields& fields) {
  fields.Add("variantCoins", variantCoins);
  fields.Add("variantCredits", variantCredits);
  fields.Add("variantPrefabName", variantPrefabName);
  fields.Add("variantNameStringKeyBase", variantNameStringKeyBase);
  fields.Add("variantDescriptionStringKeyBase", variantDescriptionStringKeyBase);
  fields.Add("isOwned", isOwned);
  fields.Add("index", index);
}

void Arena::AddFields(Fields& fields) {
  fields.Add("id", id);
  fields.Add("costcoins", costcoins);
  fields.Add("costcredits", costcredits);
  fields.Add("prizecoins", prizecoins);
  fields.Add("prizecredits", prizecredits);
  fields.Add("prizenukes", prizenukes);
  fields.Add("consolationcredits", consolationcredits);
  fields.Add("consolationnukes", consolationnukes);
}

// The stored names differ from the members in underscore and case, so neither can be derived from
// the other by copying.
void BattleResult::AddFields(Fields& fields) {
  fields.Add("_levelNum", LevelNum);
  fields.Add("_wasVictory", WasVictory);
}

void CompletedLevel::AddFields(Fields& fields) {
  fields.Add("_levelNum", LevelNum);
  fields.Add("_hardestDifficulty", HardestDifficulty);
}

void CoinBattleModel::AddFields(Fields& fields) {
  fields.Add("_difficulty", Difficulty);
  fields.Add("_playerCruiser", PlayerCruiser);
}

void SkirmishModel::AddFields(Fields& fields) {
  fields.Add("_difficulty", Difficulty);
  fields.Add("_wasRandomPlayerCruiser", WasRandomPlayerCruiser);
  fields.Add("_playerCruiser", PlayerCruiser);
  fields.Add("_wasRandomAICruiser", WasRandomAICruiser);
  fields.Add("_aiCruiser", AICruiser);
  fields.Add("_wasRandomStrategy", WasRandomStrategy);
  fields.Add("_aiStrategy", AIStrategy);
  fields.Add("_backgroundLevelNum", BackgroundLevelNum);
}

// Replaces the easiest difficulty, which skirmishes no longer offer.
void SkirmishModel::OnDeserializedMethod() {
  // A stream without "_difficulty" leaves the default, Easy, which also becomes Normal here. A new
  // SkirmishModel that was never read keeps Easy. The enum needs its namespace, because the member
  // of the same name hides it.
  if (Difficulty == warfleet::Difficulty::Easy) Difficulty = warfleet::Difficulty::Normal;
}

// Leaves out the three WasRandom flags, so records that compare as unequal can give the same text.
std::string SkirmishModel::ToString() const {
  return fmt::format("{}Difficulty: {}  PlayerCruiser: {}  AICruiser: {}  AIStrategy: {}  BackrgoundLevelNum: {}",
                     SavedName, NameOf(Difficulty), PlayerCruiser.ToString(), AICruiser.ToString(), NameOf(AIStrategy),
                     BackgroundLevelNum);
}

}  // namespace warfleet::data
