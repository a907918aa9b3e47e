// Short advice during the first battles: what to begin with, what answers the enemy's move, and what a factory or a
// damaged hull needs. Each is given once a battle, and never again when the player has read or followed it, except for
// warnings: whoever lost the last battle to boats hears of them again.
#pragma once

#include <set>
#include <string>

#include "engine/base/event.h"
#include "engine/base/task.h"

namespace warfleet {
class Preferences;
class Scene;
}  // namespace warfleet

namespace warfleet::battle {

class IBuilding;
class ICruiser;
class ICruiserController;
class ICruiserDamageMonitor;
class IExplanationPanel;
class IUserChosenTargetHelper;

// How to place what was chosen in the build menu.
constexpr const char* PLACE_BUILDING_HINT = "Tutorial/Steps/Touchdrag";
// What to do for whatever was ordered and is not begun.
constexpr const char* CALL_BUILDERS_HINT = "Common/Hints/CallBuilders";

class IHintDisplayer {
 public:
  virtual ~IHintDisplayer() = default;
  virtual void ShowHint(const std::string& key) = 0;  // its words stand in the texts
  virtual void HideHint(const std::string& key) = 0;  // followed, if it was the last one
  virtual void Lapse(const std::string& key) = 0;     // it is no longer so, and may be said again when it is
  virtual void HideAllHints() = 0;
};

class HintDisplayer final : public IHintDisplayer, public Listener, public TaskOwner {
 public:
  // What was read is remembered there, if anywhere.
  HintDisplayer(IExplanationPanel& explanationPanel, Scene& scene, Preferences* memory);
  void ShowHint(const std::string& key) override;
  void HideHint(const std::string& key) override;
  void Lapse(const std::string& key) override;
  void HideAllHints() override;

 private:
  void FinishHint();
  IExplanationPanel& _explanationPanel;
  Scene& _scene;
  Preferences* _memory;
  std::string _hint;  // the last one's key
  int _shown = 0;     // so many so far
};

class NonRepeatingHintDisplayer final : public IHintDisplayer {
 public:
  explicit NonRepeatingHintDisplayer(IHintDisplayer& coreDisplayer) : _coreDisplayer(coreDisplayer) {}
  void ShowHint(const std::string& key) override {
    if (_hints.insert(key).second) _coreDisplayer.ShowHint(key);
  }
  void HideHint(const std::string& key) override { _coreDisplayer.HideHint(key); }
  void Lapse(const std::string& key) override {
    if (_hints.erase(key) > 0) _coreDisplayer.Lapse(key);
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
  void OnOwnMove(BuildingMove move);
  void OnArmed();
  bool IsUnanswered(const Attack& attack) const;
  ICruiser &_playerCruiser, &_enemyCruiser;
  const IUserChosenTargetHelper& _chosenTarget;
  IHintDisplayer& _hintDisplayer;
};

}  // namespace warfleet::battle
