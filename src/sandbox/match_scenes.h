// A match that plays itself, shown from one player's point of view.
#pragma once

#include "battle/battle.h"
#include "engine/objects/scene.h"
#include "network/match/match.h"

namespace warfleet::battle {
class BattleView;
}

namespace warfleet::sandbox {

class LocalWay;

// Returns the rules for two human players who may build everything.
battle::BattleRules RulesOfMatch(const data::HullKey& left, const data::HullKey& right);

// Gives a side's cruiser a bodykit, and gives a variant to each building and unit that has variants.
void DressUp(battle::SideSetup& side);

// Orders every kind of building and unit in turn for one side, and demolishes old buildings to make room.
class MatchPlayer {
 public:
  MatchPlayer(battle::Battle& battle, battle::Faction side, size_t first = 0)
      : _battle(battle), _side(side), _next(first), _nextUnits{first, first} {}
  void Play();

 private:
  void CallBuilders(battle::IBuilding& building);
  void StartNextUnit(battle::IFactory& factory);
  void ConstructNextBuilding(const battle::Cruiser& cruiser);

  battle::Battle& _battle;
  battle::Faction _side;
  size_t _next;
  size_t _nextUnits[2];
};

// Plays for both sides on the host's device, so that the same match can be watched from either side.
class BothPlayers final : public Component {
 public:
  void Begin(battle::Battle& battle);
  void SimulateFrame(float deltaTime) override;

 private:
  std::vector<MatchPlayer> _players;
  float _timeUntilNext = 0;
};

// Begins a match, and shows it in the view's scene from the point of view of the player with this role.
network::Match& ShowMatch(battle::BattleView& view, std::unique_ptr<Link> link, network::Match::Role role,
                          const battle::BattleRules& rules, int level);

// Plays a match between this device and a simulated second device, which is a scene that isn't drawn.
class MatchOnThisDevice final : public Component {
 public:
  MatchOnThisDevice();
  ~MatchOnThisDevice() override;
  void AddFields(Fields& fields) override;
  void OnStart() override;
  void ShowFrame(float deltaTime) override;

  bool isGuest = false;
  bool isAgainstComputer = false;  // the local player plays against the computer; false: both sides are automatic
  std::string leftHull = "Longbow", rightHull = "Rockjaw";
  int level = 1;  // campaign level whose coast and sky are shown
  float buildSpeed = 10;

 private:
  network::Match& BeginOnBothDevices(const battle::BattleRules& rules);
  network::Match& BeginOnOtherDevice(std::unique_ptr<Link> link, network::Match::Role role,
                                     const battle::BattleRules& rules);
  battle::BattleView* _view = nullptr;
  std::shared_ptr<LocalWay> _way;
  std::unique_ptr<Scene> _otherDevice;
};

}  // namespace warfleet::sandbox
