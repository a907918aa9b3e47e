#include "battle/scene/hints.h"

#include "battle/buildables/drone_stations.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/i_targeting.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/hulls/monitors.h"
#include "battle/scene/explanation_panel.h"
#include "engine/input.h"
#include "engine/preferences.h"
#include "engine/scene.h"
#include "engine/texts.h"

namespace warfleet::battle {

static constexpr const char *AIR_FACTORY_RESPONSE_HINT = "Common/Hints/AirFactoryResponse",
                            *NAVAL_FACTORY_RESPONSE_HINT = "Common/Hints/NavalFactoryResponse",
                            *OFFENSIVE_RESPONSE_HINT = "Common/Hints/OffensiveResponse",
                            *FACTORY_COMPLETED_HINT = "Common/Hints/FactoryCompleted",
                            *UNIT_CHOSEN_HINT = "Common/Hints/UnitChosen",
                            *PLAYER_DAMAGED_HINT = "Common/Hints/PlayerDamaged",
                            *CHOOSE_TARGET_HINT = "Common/Hints/ChooseTarget",
                            *MORE_BUILDERS_HINT = "Common/Hints/MoreBuilders",
                            *MEANWHILE_HINT = "Common/Hints/Meanwhile", *SHIPS_COMING_HINT = "Common/Hints/ShipsComing",
                            *AIRCRAFT_COMING_HINT = "Common/Hints/AircraftComing";

// Of what sinks the player unless he answers.
static bool IsWarning(const std::string& key) {
  return key == AIR_FACTORY_RESPONSE_HINT || key == NAVAL_FACTORY_RESPONSE_HINT || key == SHIPS_COMING_HINT ||
         key == AIRCRAFT_COMING_HINT;
}

HintDisplayer::HintDisplayer(IExplanationPanel& explanationPanel, Scene& scene, Preferences* memory)
    : _explanationPanel(explanationPanel), _scene(scene), _memory(memory) {
  Listen(explanationPanel.OkButton().Clicked(), [this] { FinishHint(); });
}

static std::string MemoryOf(const std::string& key) { return "HINT " + key; }

void HintDisplayer::ShowHint(const std::string& key) {
  const bool isWarning = IsWarning(key);
  const float readInS = isWarning ? 40 : 14;
  const std::string words = texts::Find(key);
  // Older games have remembered the words.
  if (!isWarning && _memory && (_memory->Has(MemoryOf(key)) || _memory->Has(MemoryOf(words)))) return;
  _hint = key;
  _explanationPanel.DisplayText(texts::FindFor(Input::Current().UsedMeans(), key));
  _explanationPanel.OkButton().SetEnabled(true);
  _scene.DeferReal(*this, readInS, [this, number = ++_shown] {
    if (number == _shown && _explanationPanel.IsVisible()) FinishHint();
  });
}

void HintDisplayer::HideHint(const std::string& key) {
  if (_explanationPanel.IsVisible() && _hint == key) FinishHint();
}

void HintDisplayer::FinishHint() {
  if (_memory) _memory->Set(MemoryOf(_hint), 1);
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
                         IHintDisplayer& hintDisplayer)
    : _playerCruiser(playerCruiser),
      _enemyCruiser(enemyCruiser),
      _chosenTarget(chosenTarget),
      _hintDisplayer(hintDisplayer) {
  Listen(enemyCruiser.BuildingStarted(),
         [this](const BuildingStartedEventArgs& args) { OnEnemyMove(FindMove(args.StartedBuilding)); });
  Listen(playerCruiser.BuildingStarted(), [this](const BuildingStartedEventArgs& args) {
    _hintDisplayer.HideHint(PLACE_BUILDING_HINT);
    OnOwnMove(FindMove(args.StartedBuilding));
  });
  Listen(playerCruiser.BuildingMonitor().BuildingCompleted(), [this](const BuildingCompletedEventArgs& args) {
    if (FindMove(args.CompletedBuilding) == BuildingMove::Offensive) OnArmed();
    const IFactory* const factory = dynamic_cast<const IFactory*>(&args.CompletedBuilding);
    if (!factory) return;
    _hintDisplayer.ShowHint(FACTORY_COMPLETED_HINT);
    Listen(factory->NewUnitChosen(), [this] { _hintDisplayer.ShowHint(UNIT_CHOSEN_HINT); });
  });
  Listen(playerCruiser.UnitMonitor().UnitCompleted(), [this] { OnArmed(); });
  Listen(enemyCruiser.UnitMonitor().UnitCompleted(), [this](const UnitCompletedEventArgs& args) {
    WarnOfAttack(args.CompletedUnit.GetTargetType() == TargetType::Aircraft);
  });
  Listen(chosenTarget.UserChosenTargetChanged(), [this] { _hintDisplayer.HideHint(CHOOSE_TARGET_HINT); });
  Listen(playerCruiserDamageMonitor.CruiserOrBuildingDamaged(),
         [this] { _hintDisplayer.ShowHint(PLAYER_DAMAGED_HINT); });
  Listen(playerCruiser.DroneFocuser().PlayerTriggeredRepair(),
         [this] { _hintDisplayer.HideHint(PLAYER_DAMAGED_HINT); });
  Listen(gameEnded, [this] { _hintDisplayer.HideAllHints(); });
  _hintDisplayer.ShowHint(MORE_BUILDERS_HINT);
}

void HintManager::OnEnemyMove(BuildingMove move) {
  if (move == BuildingMove::AirFactory && !HasBuilt(BuildingMove::AirDefensive))
    _hintDisplayer.ShowHint(AIR_FACTORY_RESPONSE_HINT);
  if (move == BuildingMove::NavalFactory && !HasBuilt(BuildingMove::ShipDefensive))
    _hintDisplayer.ShowHint(NAVAL_FACTORY_RESPONSE_HINT);
  if (move == BuildingMove::Offensive && !HasBuilt(BuildingMove::Shield))
    _hintDisplayer.ShowHint(OFFENSIVE_RESPONSE_HINT);
}

// Before he has built anything against them.
void HintManager::WarnOfAttack(bool byAircraft) {
  if (IsUnanswered(byAircraft ? BuildingMove::AirFactory : BuildingMove::NavalFactory))
    _hintDisplayer.ShowHint(byAircraft ? AIRCRAFT_COMING_HINT : SHIPS_COMING_HINT);
}

bool HintManager::IsUnanswered(BuildingMove factory) const {
  const std::vector<IBuilding*>& buildings = _enemyCruiser.BuildingMonitor().AliveBuildings();
  return std::ranges::find(buildings, factory, [](const IBuilding* building) { return FindMove(*building); }) !=
             buildings.end() &&
         !HasBuilt(factory == BuildingMove::AirFactory ? BuildingMove::AirDefensive : BuildingMove::ShipDefensive);
}

bool HintManager::HasBuilt(BuildingMove move) const {
  const std::vector<IBuilding*>& buildings = _playerCruiser.BuildingMonitor().AliveBuildings();
  return std::any_of(buildings.begin(), buildings.end(),
                     [&](const IBuilding* building) { return FindMove(*building) == move; });
}

// The player has found the answer. A gun keeps all builders for a while, and whoever only watches it is bored.
void HintManager::OnOwnMove(BuildingMove move) {
  if (move == BuildingMove::Offensive) {
    if (IsUnanswered(BuildingMove::NavalFactory)) {  // the turret comes first
      WarnOfAttack(false);
    } else if (IsUnanswered(BuildingMove::AirFactory)) {
      WarnOfAttack(true);
    } else {
      _hintDisplayer.ShowHint(MEANWHILE_HINT);
    }
  } else {
    _hintDisplayer.HideHint(MEANWHILE_HINT);
  }
  if (move == BuildingMove::Builders) _hintDisplayer.HideHint(MORE_BUILDERS_HINT);
  if (move == BuildingMove::AirDefensive) {
    _hintDisplayer.HideHint(AIR_FACTORY_RESPONSE_HINT);
    _hintDisplayer.HideHint(AIRCRAFT_COMING_HINT);
  }
  if (move == BuildingMove::ShipDefensive) {
    _hintDisplayer.HideHint(NAVAL_FACTORY_RESPONSE_HINT);
    _hintDisplayer.HideHint(SHIPS_COMING_HINT);
  }
  if (move == BuildingMove::Shield) _hintDisplayer.HideHint(OFFENSIVE_RESPONSE_HINT);
}

// From now on something of the player's shoots, and picks its targets itself.
void HintManager::OnArmed() {
  if (!_chosenTarget.UserChosenTarget() && !IsUnanswered(BuildingMove::NavalFactory))
    _hintDisplayer.ShowHint(CHOOSE_TARGET_HINT);
}

}  // namespace warfleet::battle
