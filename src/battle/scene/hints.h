// Gives short advice during the first battles: what to begin with, how to answer the enemy's moves, and what a factory
// or a damaged hull needs. Each hint is shown once per battle, and never again after the player has read or followed
// it. Warnings are an exception: a player who lost the last battle to boats needs them again.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "core/observable.h"
#include "engine/base/task.h"

namespace warfleet {
class Preferences;
class Scene;
}  // namespace warfleet

namespace warfleet::battle {

class IBuilding;
class ICruiser;
class ICruiserDamageMonitor;
class IExplanationPanel;
class ITarget;
class IUnit;
class IUserChosenTargetHelper;

// Explains how to place a building that was chosen in the build menu.
constexpr const char* PLACE_BUILDING_HINT = "Tutorial/Steps/Touchdrag";
// Explains how to get builders for something that was ordered but hasn't been started yet.
constexpr const char* CALL_BUILDERS_HINT = "Common/Hints/CallBuilders";

class IHintDisplayer {
 public:
  virtual ~IHintDisplayer() = default;
  virtual void ShowHint(const std::string& key) = 0;  // key of the hint's text
  virtual void HideHint(const std::string& key) = 0;  // the player followed the hint, even if another one replaced it
  virtual void Withdraw(const std::string& key) = 0;  // the hint no longer applies, but may be shown again later
  virtual void HideAllHints() = 0;
};

// Hints that aren't urgent wait while an item is selected, because hint and details together would cover half of the
// battle, and because a hint could move the slots while the player is building.
class HintDisplayer final : public IHintDisplayer, public Listener, public TaskOwner {
 public:
  // `describedItem` is the selected one, or null. `readHints` stores across battles which hints the player has read.
  // Null: nothing is stored.
  HintDisplayer(IExplanationPanel& explanationPanel, const ObservableValue<ITarget*>& describedItem, Scene& scene,
                Preferences* readHints);
  void ShowHint(const std::string& key) override;
  void HideHint(const std::string& key) override;
  void Withdraw(const std::string& key) override;
  void HideAllHints() override;

 private:
  struct WaitingHint {
    std::string key;
    float secondsToRead;
  };
  bool WasRead(const std::string& key) const;
  void Show(const WaitingHint& hint);
  void Remember(const std::string& key);
  void FinishHint();
  void MakeWayForDetails();
  void ShowWaitingHintSoon();
  void ShowWaitingHint();
  void RemoveWaitingHint(const std::string& key);
  IExplanationPanel& _explanationPanel;
  const ObservableValue<ITarget*>& _describedItem;
  Scene& _scene;
  Preferences* _readHints;
  std::string _hint;  // key of the last hint that was shown
  std::set<std::string> _shown;
  double _endsAt = 0;  // when it disappears by itself, in unscaled time
  std::vector<WaitingHint> _waitingHints;
};

class NonRepeatingHintDisplayer final : public IHintDisplayer {
 public:
  explicit NonRepeatingHintDisplayer(IHintDisplayer& coreDisplayer) : _coreDisplayer(coreDisplayer) {}
  void ShowHint(const std::string& key) override {
    if (_hints.insert(key).second) _coreDisplayer.ShowHint(key);
  }
  void HideHint(const std::string& key) override { _coreDisplayer.HideHint(key); }
  void Withdraw(const std::string& key) override {
    if (_hints.erase(key) > 0) _coreDisplayer.Withdraw(key);
  }
  void HideAllHints() override { _coreDisplayer.HideAllHints(); }

 private:
  IHintDisplayer& _coreDisplayer;
  std::set<std::string> _hints;
};

// What a cruiser's new building means for the battle.
enum class BuildingMove { None, AirFactory, NavalFactory, Builders, Offensive, AirDefensive, ShipDefensive, Shield };
BuildingMove FindMove(const IBuilding& building);

struct Attack;

class HintManager final : public Listener {
 public:
  HintManager(ICruiser& playerCruiser, ICruiser& enemyCruiser, const ICruiserDamageMonitor& playerCruiserDamageMonitor,
              const IUserChosenTargetHelper& chosenTarget, const Event<>& gameEnded, IHintDisplayer& hintDisplayer);

 private:
  void OnEnemyMove(BuildingMove move);
  void OnEnemyUnitCompleted(const IUnit& unit);
  void OnOwnMove(BuildingMove move);
  void OnOwnBuildingCompleted(const IBuilding& building);
  const char* FindHintAfterGun() const;
  void OnArmed();
  bool IsUnanswered(const Attack& attack) const;
  ICruiser &_playerCruiser, &_enemyCruiser;
  const IUserChosenTargetHelper& _chosenTarget;
  IHintDisplayer& _hintDisplayer;
};

}  // namespace warfleet::battle
