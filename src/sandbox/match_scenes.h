// A match that plays itself, seen as one of its two players sees it.
#pragma once

#include "battle/battle.h"
#include "engine/objects/scene.h"
#include "network/match/match.h"

namespace warfleet::battle {
class BattleView;
}

namespace warfleet::sandbox {

class LocalWay;

// Two persons who may build everything.
battle::BattleRules RulesOfMatch(const data::HullKey& left, const data::HullKey& right);

// Paints a side's cruiser, and gives it a variant of all that has any.
void DressUp(battle::SideSetup& side);

// Orders one thing after the other for a side, everything that there is, and makes room for the next.
class MatchPlayer {
 public:
  MatchPlayer(battle::Battle& battle, battle::Faction side, size_t first = 0)
      : _battle(battle), _side(side), _next(first), _nextUnits{first, first} {}
  void Play();

 private:
  battle::Battle& _battle;
  battle::Faction _side;
  size_t _next;
  size_t _nextUnits[2];
};

// Plays for both sides on the host's device: equal matches can then be looked at from either side.
class BothPlayers final : public Component {
 public:
  void Begin(battle::Battle& battle);
  void SimulateFrame(float deltaTime) override;

 private:
  std::vector<MatchPlayer> _players;
  float _timeUntilNext = 0;
};

// One player's view of a match, in a scene of its own.
network::Match& ShowMatch(battle::BattleView& view, std::unique_ptr<Link> link, network::Match::Role role,
                          const battle::BattleRules& rules, int level);

// The other device is a scene that nobody sees.
class MatchOnThisDevice final : public Component {
 public:
  MatchOnThisDevice();
  ~MatchOnThisDevice() override;
  void AddFields(Fields& fields) override;
  void OnStart() override;
  void ShowFrame(float deltaTime) override;

  bool isGuest = false;
  bool isAgainstComputer = false;  // whoever looks on plays his side himself
  std::string leftHull = "Longbow", rightHull = "Rockjaw";
  int level = 1;  // whose coast and sky it has
  float buildSpeed = 10;

 private:
  battle::BattleView* _view = nullptr;
  std::shared_ptr<LocalWay> _way;
  std::unique_ptr<Scene> _otherDevice;
};

}  // namespace warfleet::sandbox
