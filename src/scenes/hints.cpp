/*
 * Builds the localised hint texts and picks one at random per request. The two static functions
 * fill the lists of HintProviders once, and CompositeHintProvider then decides at each call which
 * list to draw from. Nothing here remembers earlier picks, so repeats are possible.
 */
#include "scenes/hints.h"

#include "core/i_loc_table.h"
#include "core/random_generator.h"
#include "data/model/game_model.h"
#include "engine/ui/texts.h"

namespace warfleet::scenes {

// Needs at least one hint: an empty list would make the upper bound -1.
std::string HintProvider::GetHint() { return _hints[_random.Range(0, static_cast<int>(_hints.size()) - 1)]; }

static std::vector<std::string> BasicTexts(const ILocTable& strings) {
  // The last hint embeds the button's own label, so both keys must be in the same table.
  return {strings.GetString("Hints/Factories"),
          strings.GetString("Hints/BuilderAutomaticRepair"),
          strings.GetString("Hints/DifficultyIsChangeable"),
          strings.GetString("Hints/HowToChangeCruiser"),
          strings.GetString("Hints/CheckEnemyCruiser"),
          texts::Fill(strings.GetString("Hints/BuildingsAreDeletable"),
                      {strings.GetString("UI/Informator/DemolishButton")})};
}

static std::vector<std::string> AdvancedTexts(const ILocTable& strings, bool isHandheld) {
  std::vector<std::string> hints{strings.GetString("Hints/CruisersAreUnique"),
                                 strings.GetString("Hints/ConstructBuildingsSequentially"),
                                 strings.GetString("Hints/PauseUnitProduction")};
  // Handheld devices get five advanced hints, others six.
  if (!isHandheld) hints.push_back(strings.GetString("Hints/Hotkeys"));
  hints.push_back(
      texts::Fill(strings.GetString("Hints/TargetButton"), {strings.GetString("UI/Informator/TargetButton")}));
  hints.push_back(texts::Fill(strings.GetString("Hints/BuildersButton"), {strings.GetString("Common/Builders")}));
  return hints;
}

HintProviders::HintProviders(IRandomGenerator& random, const ILocTable& commonStrings, bool isHandheld)
    : BasicHints(BasicTexts(commonStrings), random), AdvancedHints(AdvancedTexts(commonStrings, isHandheld), random) {}

std::string CompositeHintProvider::GetHint() {
  constexpr int advancedHintLevelRequirement = 9;
  // Strictly greater: 9 completed levels still give basic hints, 10 are the first to allow
  // advanced ones. Below that, no random value is drawn.
  const bool isAdvanced = _gameModel.NumOfLevelsCompleted() > advancedHintLevelRequirement && _random.NextBool();
  return (isAdvanced ? _advancedHints : _basicHints).GetHint();
}

}  // namespace warfleet::scenes
