#include "battle/scene/hints.h"

#include "battle/buildables/drone_stations.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/i_targeting.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/hulls/monitors.h"
#include "battle/scene/explanation_panel.h"
#include "core/i_loc_table.h"
#include "core/string_tables.h"
#include "engine/preferences.h"
#include "engine/scene.h"

namespace warfleet::battle {

static constexpr const char *AIR_FACTORY_RESPONSE_HINT = "Hints/AirFactoryResponse",
                            *NAVAL_FACTORY_RESPONSE_HINT = "Hints/NavalFactoryResponse",
                            *OFFENSIVE_RESPONSE_HINT = "Hints/OffensiveResponse",
                            *FACTORY_COMPLETED_HINT = "Hints/FactoryCompleted", *UNIT_CHOSEN_HINT = "Hints/UnitChosen",
                            *PLAYER_DAMAGED_HINT = "Hints/PlayerDamaged", *CHOOSE_TARGET_HINT = "Hints/ChooseTarget",
                            *MORE_BUILDERS_HINT = "Hints/MoreBuilders", *MEANWHILE_HINT = "Hints/Meanwhile";

HintDisplayer::HintDisplayer(IExplanationPanel& explanationPanel, Scene& scene, Preferences* memory)
    : _explanationPanel(explanationPanel), _scene(scene), _memory(memory) {
  Listen(explanationPanel.OkButton().Clicked(), [this] { FinishHint(); });
}

static std::string MemoryOf(const std::string& hint) { return "HINT " + hint; }

void HintDisplayer::ShowHint(const std::string& hint) {
  constexpr float readInS = 14;
  if (_memory && _memory->Has(MemoryOf(hint))) return;
  _explanationPanel.DisplayText(hint);
  _explanationPanel.OkButton().SetEnabled(true);
  _scene.DeferReal(*this, readInS, [this, number = ++_shown] {
    if (number == _shown && _explanationPanel.IsVisible()) FinishHint();
  });
}

void HintDisplayer::HideHint(const std::string& hint) {
  if (_explanationPanel.IsVisible() && _explanationPanel.Text() == hint) FinishHint();
}

void HintDisplayer::FinishHint() {
  if (_memory) _memory->Set(MemoryOf(_explanationPanel.Text()), 1);
  HideAllHints();
}

void HintDisplayer::HideAllHints() { _explanationPanel.SetIsVisible(false); }

BuildingMove FindMove(const IBuilding& building) {
  if (dynamic_cast<const AirFactory*>(&building)) return BuildingMove::AirFactory;
  if (dynamic_cast<const NavalFactory*>(&building)) return BuildingMove::NavalFactory;
  if (dynamic_cast<const DroneStation*>(&building)) return BuildingMove::Builders;
  const BuildingFunction function = building.GetSlotSpecification().Function;
  switch (building.Category()) {
    case BuildingCategory::Offence: return BuildingMove::Offensive;
    case BuildingCategory::Defence:
      if (function == BuildingFunction::AntiAir) return BuildingMove::AirDefensive;
      return function == BuildingFunction::AntiShip ? BuildingMove::ShipDefensive : BuildingMove::None;
    default: return function == BuildingFunction::Shield ? BuildingMove::Shield : BuildingMove::None;
  }
}

HintManager::HintManager(ICruiser& playerCruiser, ICruiser& enemyCruiser,
                         const ICruiserDamageMonitor& playerCruiserDamageMonitor,
                         const IUserChosenTargetHelper& chosenTarget, const Event<>& gameEnded,
                         IHintDisplayer& hintDisplayer, const ILocTable& commonStrings)
    : _playerCruiser(playerCruiser),
      _chosenTarget(chosenTarget),
      _hintDisplayer(hintDisplayer),
      _commonStrings(commonStrings) {
  Listen(enemyCruiser.BuildingStarted(),
         [this](const BuildingStartedEventArgs& args) { OnEnemyMove(FindMove(args.StartedBuilding)); });
  Listen(playerCruiser.BuildingStarted(), [this](const BuildingStartedEventArgs& args) {
    _hintDisplayer.HideHint(
        LocTableFactory::Instance().LoadTable(LocTableFactory::TableName::TUTORIAL).GetString("Steps/Touchdrag"));
    OnOwnMove(FindMove(args.StartedBuilding));
  });
  Listen(playerCruiser.BuildingMonitor().BuildingCompleted(), [this](const BuildingCompletedEventArgs& args) {
    if (FindMove(args.CompletedBuilding) == BuildingMove::Offensive) OnArmed();
    const IFactory* const factory = dynamic_cast<const IFactory*>(&args.CompletedBuilding);
    if (!factory) return;
    Show(FACTORY_COMPLETED_HINT);
    Listen(factory->NewUnitChosen(), [this] { Show(UNIT_CHOSEN_HINT); });
  });
  Listen(playerCruiser.UnitMonitor().UnitCompleted(), [this] { OnArmed(); });
  Listen(chosenTarget.UserChosenTargetChanged(), [this] { Hide(CHOOSE_TARGET_HINT); });
  Listen(playerCruiserDamageMonitor.CruiserOrBuildingDamaged(), [this] { Show(PLAYER_DAMAGED_HINT); });
  Listen(playerCruiser.DroneFocuser().PlayerTriggeredRepair(), [this] { Hide(PLAYER_DAMAGED_HINT); });
  Listen(gameEnded, [this] { _hintDisplayer.HideAllHints(); });
  Show(MORE_BUILDERS_HINT);
}

void HintManager::OnEnemyMove(BuildingMove move) {
  if (move == BuildingMove::AirFactory && !HasBuilt(BuildingMove::AirDefensive)) Show(AIR_FACTORY_RESPONSE_HINT);
  if (move == BuildingMove::NavalFactory && !HasBuilt(BuildingMove::ShipDefensive)) Show(NAVAL_FACTORY_RESPONSE_HINT);
  if (move == BuildingMove::Offensive && !HasBuilt(BuildingMove::Shield)) Show(OFFENSIVE_RESPONSE_HINT);
}

bool HintManager::HasBuilt(BuildingMove move) const {
  const std::vector<IBuilding*>& buildings = _playerCruiser.BuildingMonitor().AliveBuildings();
  return std::any_of(buildings.begin(), buildings.end(),
                     [&](const IBuilding* building) { return FindMove(*building) == move; });
}

// The player has found the answer. A gun keeps all builders for a while, and whoever only watches it is bored.
void HintManager::OnOwnMove(BuildingMove move) {
  if (move == BuildingMove::Offensive) {
    Show(MEANWHILE_HINT);
  } else {
    Hide(MEANWHILE_HINT);
  }
  if (move == BuildingMove::Builders) Hide(MORE_BUILDERS_HINT);
  if (move == BuildingMove::AirDefensive) Hide(AIR_FACTORY_RESPONSE_HINT);
  if (move == BuildingMove::ShipDefensive) Hide(NAVAL_FACTORY_RESPONSE_HINT);
  if (move == BuildingMove::Shield) Hide(OFFENSIVE_RESPONSE_HINT);
}

// From now on something of the player's shoots, and picks its targets itself.
void HintManager::OnArmed() {
  if (!_chosenTarget.UserChosenTarget()) Show(CHOOSE_TARGET_HINT);
}

void HintManager::Show(const char* key) { _hintDisplayer.ShowHint(_commonStrings.GetString(key)); }
void HintManager::Hide(const char* key) { _hintDisplayer.HideHint(_commonStrings.GetString(key)); }

}  // namespace warfleet::battle
