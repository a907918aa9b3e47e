/*
 * Decides which advice the player sees during a battle and how long it stays. The manager turns
 * events of both cruisers into moves, checks which buildings each side has, and asks a displayer
 * to show, hide or withdraw a hint by its key. The displayer has one hint on screen at a time: a
 * new one replaces it, unless the new one must wait for the details to close. Waiting hints return
 * in order, and a hint that is finished or followed is stored as read if there are preferences.
 */
#include "battle/scene/hints.h"

#include "battle/buildables/drone_stations.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/combat/i_targeting.h"
#include "battle/hulls/monitors.h"
#include "battle/scene/explanation_panel.h"
#include "engine/files/preferences.h"
#include "engine/input/input.h"
#include "engine/objects/scene.h"
#include "engine/ui/texts.h"

namespace warfleet::battle {

// These keys find the texts and also form the preference keys, so after renaming one, players who
// read the hint under its old key would see it again.
static constexpr const char *OFFENSIVE_RESPONSE_HINT = "Common/Hints/OffensiveResponse",
                            *FACTORY_COMPLETED_HINT = "Common/Hints/FactoryCompleted",
                            *UNIT_CHOSEN_HINT = "Common/Hints/UnitChosen",
                            *PLAYER_DAMAGED_HINT = "Common/Hints/PlayerDamaged",
                            *CHOOSE_TARGET_HINT = "Common/Hints/ChooseTarget",
                            *MORE_BUILDERS_HINT = "Common/Hints/MoreBuilders",
                            *MEANWHILE_HINT = "Common/Hints/Meanwhile";

// A kind of attack that the player has to answer to survive.
struct Attack {
  BuildingMove factory, answer;
  const char *factoryHint, *unitHint;  // shown when the enemy starts the factory, and when the factory has built a unit
};
static constexpr Attack SHIPS{BuildingMove::NavalFactory, BuildingMove::ShipDefensive,
                              "Common/Hints/NavalFactoryResponse", "Common/Hints/ShipsComing"},
    AIRCRAFT{BuildingMove::AirFactory, BuildingMove::AirDefensive, "Common/Hints/AirFactoryResponse",
             "Common/Hints/AircraftComing"};

static bool IsWarning(const std::string& key) {
  return key == SHIPS.factoryHint || key == SHIPS.unitHint || key == AIRCRAFT.factoryHint || key == AIRCRAFT.unitHint;
}

// Returns whether a hint can wait until the player has closed the details. Those that say what to build can't.
static bool GivesWayToDetails(const std::string& key) {
  return key == UNIT_CHOSEN_HINT || key == CHOOSE_TARGET_HINT || key == MEANWHILE_HINT || key == CALL_BUILDERS_HINT;
}

HintDisplayer::HintDisplayer(IExplanationPanel& explanationPanel, const ObservableValue<ITarget*>& describedItem,
                             Scene& scene, Preferences* readHints)
    : _explanationPanel(explanationPanel), _describedItem(describedItem), _scene(scene), _readHints(readHints) {
  Listen(explanationPanel.OkButton().Clicked(), [this] { FinishHint(); });
  Listen(describedItem.ValueChanged(), [this] {
    if (_describedItem.Value()) {
      MakeWayForDetails();
    } else {
      ShowWaitingHintSoon();
    }
  });
}

static std::string PreferenceKeyOf(const std::string& key) { return "HINT " + key; }

// For the key Common/Hints/Meanwhile, looks for "HINT Common/Hints/Meanwhile" and then for "HINT "
// followed by the text itself.
bool HintDisplayer::WasRead(const std::string& key) const {
  if (!_readHints) return false;
  const std::string words = texts::Find(key);  // older versions stored the hint's text instead of its key
  return _readHints->Has(PreferenceKeyOf(key)) || _readHints->Has(PreferenceKeyOf(words));
}

void HintDisplayer::ShowHint(const std::string& key) {
  const bool isWarning = IsWarning(key);
  if (!isWarning && WasRead(key)) return;
  const WaitingHint hint{.key = key, .secondsToRead = isWarning ? 40.0f : 14.0f};
  const bool mustWait = _describedItem.Value() && GivesWayToDetails(key);
  if (mustWait) {
    _waitingHints.push_back(hint);
  } else {
    Show(hint);
  }
}

// Replaces whatever is on display without storing it as read. The entry in _shown lets a later
// HideHint still do that.
void HintDisplayer::Show(const WaitingHint& hint) {
  _hint = hint.key;
  _shown.insert(hint.key);
  _explanationPanel.DisplayText(texts::FindFor(Input::Current().LastInputDevice(), hint.key));
  _explanationPanel.OkButton().SetEnabled(true);

  // Shown at 100 s for 14 s, a hint ends at 114. If a warning replaces it at 110, _endsAt becomes
  // 150, so the first task finds at 114 that nothing is due and leaves the warning alone.
  _endsAt = _scene.GetClock().UnscaledTime() + hint.secondsToRead;
  _scene.DeferReal(*this, hint.secondsToRead, [this] {
    const bool isDue = _scene.GetClock().UnscaledTime() >= _endsAt;  // otherwise, another hint has replaced this one
    if (isDue && _explanationPanel.IsVisible()) FinishHint();
  });
}

// The hint returns for the rest of its time, unless the player has had enough time to read it.
void HintDisplayer::MakeWayForDetails() {
  constexpr float leastInS = 4;
  if (!_explanationPanel.IsVisible() || !GivesWayToDetails(_hint)) return;
  const float secondsLeft = static_cast<float>(_endsAt - _scene.GetClock().UnscaledTime());
  // A 14 s hint interrupted after 9 s has 5 s left and returns for those. Interrupted after 11 s,
  // it has 3 s left and counts as read.
  if (secondsLeft < leastInS) return FinishHint();
  // Goes behind the hints that already wait. _hint keeps the key, so following the advice in the
  // meantime still finishes the hint.
  _waitingHints.push_back({.key = _hint, .secondsToRead = secondsLeft});
  _explanationPanel.SetIsVisible(false);
}

// Details often close only for a moment, as when the pointer moves from card to card.
void HintDisplayer::ShowWaitingHintSoon() {
  constexpr float delayInS = 1;
  if (!_waitingHints.empty()) _scene.DeferReal(*this, delayInS, [this] { ShowWaitingHint(); });
}

void HintDisplayer::ShowWaitingHint() {
  // During the delay, the player may have selected an item again or another hint may have
  // appeared. The waiting hint then stays in the queue until the details close or the visible hint
  // ends.
  if (_waitingHints.empty() || _describedItem.Value() || _explanationPanel.IsVisible()) return;
  // A copy, because erase destroys the element before Show uses it.
  const WaitingHint next = _waitingHints.front();
  _waitingHints.erase(_waitingHints.begin());
  Show(next);
}

void HintDisplayer::RemoveWaitingHint(const std::string& key) {
  std::erase_if(_waitingHints, [&key](const WaitingHint& hint) { return hint.key == key; });
}

// The hint leaves the queue first, or FinishHint would schedule it again. A hint that never
// appeared isn't stored as read, so a later battle can still show it.
void HintDisplayer::HideHint(const std::string& key) {
  RemoveWaitingHint(key);
  if (_shown.contains(key)) Remember(key);
  if (_hint == key) FinishHint();
}

// Unlike HideHint, stores nothing, so the hint stays unread.
void HintDisplayer::Withdraw(const std::string& key) {
  RemoveWaitingHint(key);
  if (!_explanationPanel.IsVisible() || _hint != key) return;
  _explanationPanel.SetIsVisible(false);
  ShowWaitingHintSoon();
}

void HintDisplayer::Remember(const std::string& key) {
  if (_readHints) _readHints->Set(PreferenceKeyOf(key), 1);
}

void HintDisplayer::FinishHint() {
  Remember(_hint);
  _hint.clear();
  _explanationPanel.SetIsVisible(false);
  ShowWaitingHintSoon();
}

void HintDisplayer::HideAllHints() {
  // With an empty queue, a ShowWaitingHint that is still pending returns without showing anything.
  _waitingHints.clear();
  _explanationPanel.SetIsVisible(false);
}

// The order matters: factories and drone stations are recognised by their type before category and
// slot are considered. A building of the Offence category is Offensive whatever its slot's
// function, while a defence needs the function AntiAir or AntiShip to count as an answer. What
// fits nothing is None, which triggers no enemy warning.
BuildingMove FindMove(const IBuilding& building) {
  if (dynamic_cast<const AirFactory*>(&building)) return BuildingMove::AirFactory;
  if (dynamic_cast<const NavalFactory*>(&building)) return BuildingMove::NavalFactory;
  if (dynamic_cast<const DroneStation*>(&building)) return BuildingMove::Builders;
  if (building.Category() == BuildingCategory::Offence) return BuildingMove::Offensive;

  const bool isDefence = building.Category() == BuildingCategory::Defence;
  const BuildingFunction function = building.GetSlotSpecification().Function;
  if (isDefence && function == BuildingFunction::AntiAir) return BuildingMove::AirDefensive;
  if (isDefence && function == BuildingFunction::AntiShip) return BuildingMove::ShipDefensive;
  if (!isDefence && function == BuildingFunction::Shield) return BuildingMove::Shield;
  return BuildingMove::None;
}

// Takes buildings from AliveBuildings whatever their state, so a turret under construction already
// counts as an answer, and one that has left the list no longer does.
static bool HasBuilt(const ICruiser& cruiser, BuildingMove move) {
  return std::ranges::any_of(cruiser.BuildingMonitor().AliveBuildings(),
                             [&](const IBuilding* building) { return FindMove(*building) == move; });
}

// Sends its requests without tracking repeats. NonRepeatingHintDisplayer, for one, passes a key on
// only once until it is withdrawn.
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
  Listen(enemyCruiser.UnitMonitor().UnitCompleted(),
         [this](const UnitCompletedEventArgs& args) { OnEnemyUnitCompleted(args.CompletedUnit); });

  Listen(playerCruiser.BuildingStarted(), [this](const BuildingStartedEventArgs& args) {
    _hintDisplayer.HideHint(PLACE_BUILDING_HINT);
    OnOwnMove(FindMove(args.StartedBuilding));
  });
  Listen(playerCruiser.BuildingMonitor().BuildingCompleted(),
         [this](const BuildingCompletedEventArgs& args) { OnOwnBuildingCompleted(args.CompletedBuilding); });
  Listen(playerCruiser.UnitMonitor().UnitCompleted(), [this] { OnArmed(); });
  Listen(chosenTarget.UserChosenTargetChanged(), [this] { _hintDisplayer.HideHint(CHOOSE_TARGET_HINT); });

  Listen(playerCruiserDamageMonitor.CruiserOrBuildingDamaged(),
         [this] { _hintDisplayer.ShowHint(PLAYER_DAMAGED_HINT); });
  Listen(playerCruiser.DroneFocuser().PlayerTriggeredRepair(),
         [this] { _hintDisplayer.HideHint(PLAYER_DAMAGED_HINT); });

  Listen(gameEnded, [this] {
    StopListening();  // the winner's factories still complete units for a moment, which need no hints
    // Comes after StopListening, so no later event can bring a hint back.
    _hintDisplayer.HideAllHints();
  });
  _hintDisplayer.ShowHint(MORE_BUILDERS_HINT);
}

void HintManager::OnOwnBuildingCompleted(const IBuilding& building) {
  if (FindMove(building) == BuildingMove::Offensive) OnArmed();

  const IFactory* const factory = dynamic_cast<const IFactory*>(&building);
  if (!factory) return;
  _hintDisplayer.ShowHint(FACTORY_COMPLETED_HINT);
  // If an item is selected when the unit is chosen, the second hint waits until the details close.
  Listen(factory->NewUnitChosen(), [this] {
    _hintDisplayer.HideHint(FACTORY_COMPLETED_HINT);
    _hintDisplayer.ShowHint(UNIT_CHOSEN_HINT);
  });
  Listen(factory->Destroyed(), [this] { _hintDisplayer.Withdraw(FACTORY_COMPLETED_HINT); });  // may be shown again
}

void HintManager::OnEnemyUnitCompleted(const IUnit& unit) {
  // Any unit that isn't an aircraft counts as part of the ship attack.
  const Attack& attack = unit.GetTargetType() == TargetType::Aircraft ? AIRCRAFT : SHIPS;
  // Stays silent if the enemy's factory is gone, because IsUnanswered needs to find it among the
  // enemy's buildings.
  if (IsUnanswered(attack)) _hintDisplayer.ShowHint(attack.unitHint);
}

void HintManager::OnEnemyMove(BuildingMove move) {
  for (const Attack& attack : {SHIPS, AIRCRAFT}) {
    // The move itself proves that the enemy has the factory, so only the player's side is checked
    // here, not IsUnanswered.
    if (move == attack.factory && !HasBuilt(_playerCruiser, attack.answer)) _hintDisplayer.ShowHint(attack.factoryHint);
  }
  if (move == BuildingMove::Offensive && !HasBuilt(_playerCruiser, BuildingMove::Shield))
    _hintDisplayer.ShowHint(OFFENSIVE_RESPONSE_HINT);
}

bool HintManager::IsUnanswered(const Attack& attack) const {
  return HasBuilt(_enemyCruiser, attack.factory) && !HasBuilt(_playerCruiser, attack.answer);
}

// Hides the hints that the player has followed. After a new gun, shows the next hint instead.
void HintManager::OnOwnMove(BuildingMove move) {
  const auto hideWarningsOf = [this](const Attack& attack) {
    _hintDisplayer.HideHint(attack.factoryHint);
    _hintDisplayer.HideHint(attack.unitHint);
  };
  // Returns before the code below, which would otherwise hide the MEANWHILE_HINT that this may
  // just have shown.
  if (move == BuildingMove::Offensive) return _hintDisplayer.ShowHint(FindHintAfterGun());

  _hintDisplayer.HideHint(MEANWHILE_HINT);  // it advised the player to build something else first
  switch (move) {
    case BuildingMove::Builders: _hintDisplayer.HideHint(MORE_BUILDERS_HINT); break;
    case BuildingMove::ShipDefensive: hideWarningsOf(SHIPS); break;
    case BuildingMove::AirDefensive: hideWarningsOf(AIRCRAFT); break;
    case BuildingMove::Shield: _hintDisplayer.HideHint(OFFENSIVE_RESPONSE_HINT); break;
    default: break;
  }
}

// A gun keeps all builders busy for a while, so after ordering one, the player learns how to build something else
// first.
const char* HintManager::FindHintAfterGun() const {
  if (IsUnanswered(SHIPS)) return SHIPS.unitHint;  // a missing turret is more urgent
  if (IsUnanswered(AIRCRAFT)) return AIRCRAFT.unitHint;
  return MEANWHILE_HINT;
}

// Once the player has a weapon, explains how to choose its target. Without a chosen target, weapons pick their own.
void HintManager::OnArmed() {
  // Runs after each completed unit and gun. An unanswered ship attack holds the hint back, but an
  // unanswered air attack doesn't.
  if (!_chosenTarget.UserChosenTarget() && !IsUnanswered(SHIPS)) _hintDisplayer.ShowHint(CHOOSE_TARGET_HINT);
}

}  // namespace warfleet::battle
