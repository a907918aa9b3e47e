// The battle of two players, on either device: sets it up from what both know, shows it, and settles what its end is
// worth.
#pragma once

#include "battle/scene/destruction_statistics.h"
#include "battle/scene/i_battle_scene.h"
#include "engine/base/task.h"
#include "network/match/match.h"
#include "network/match/match_record.h"

namespace warfleet {
class ISceneNavigator;
template <class TPoolable, class TArgs>
class Pool;
}  // namespace warfleet
namespace warfleet::battle {
struct BuildableActivationArgs;
class BattleView;
class Cruiser;
class Hud;
class Unit;
class UnitPoolProvider;
}  // namespace warfleet::battle
namespace warfleet::data {
class ApplicationModel;
}

namespace warfleet::network {

class HecklePanel;
class MatchTunnel;

// Both players' ledgers: what each has destroyed, kept by whoever plays the battle, and what each has built, as every
// device sees it.
class MatchScore final : public battle::IBattleScore, public Listener {
 public:
  MatchScore(battle::DestructionStatistics& left, Difficulty difficulty);
  void AddDeadBuildable(battle::Faction side, battle::TargetType type, int value) override;
  void AddPlayedTime(battle::TargetType type, float seconds) override;
  const battle::DestructionStatistics& Of(battle::Faction side) const {
    return side == battle::Faction::Blues ? _left : _right;
  }
  void Watch(battle::Battle& battle);
  // More than all that a side has begun to build nobody can have destroyed.
  int64_t MostWorthOf(battle::Faction side) const { return _fleets[static_cast<int>(side)].most; }
  // A cruiser without its captain goes down, and his opponent is credited with all that he had completed, lost since or
  // not.
  void SinkAbandoned(battle::Cruiser& cruiser);

 private:
  struct Fleet {
    std::vector<std::pair<battle::TargetType, int>> completed;  // with what each is worth
    int64_t most = 0;
  };
  battle::DestructionStatistics& _left;
  battle::DestructionStatistics _right;
  Fleet _fleets[2];
};

// Writes down what a match has brought this device's player, once, and leads on.
class MatchCompletionHandler final : public battle::IBattleCompletionHandler, public TaskOwner {
 public:
  MatchCompletionHandler(data::ApplicationModel& application, MatchRecord record, battle::Faction side,
                         const Match& match);

  const Event<>& BattleCompleted() const override { return _battleCompleted; }
  void Decide(bool wasVictory, int64_t destructionScore, const data::Downfall& downfall) override;
  void CompleteBattle(bool wasVictory, bool retryLevel) override;
  void CompleteBattle(bool wasVictory, bool retryLevel, int64_t destructionScore) override;
  bool IsDecided() const override { return _wasVictory.has_value(); }
  void Begin();  // from now on leaving costs something, however it is done
  enum class Fault { Unknown, Servers, Own };
  void CutOff(Fault fault);  // the connection is lost, and this player has not won
  void PayArena();           // its entry, or what there is
  void Quit();               // the program ends in mid-battle: that is leaving it
  void HasStatistics();      // what this player has destroyed is known: the reward can be paid

 private:
  data::ApplicationModel& _application;
  const MatchRecord _record;
  const battle::Faction _side;
  const Match& _match;
  std::optional<bool> _wasVictory;
  bool _wasCutOff = false;
  Fault _fault = Fault::Unknown;
  void Settle();
  float Changed(float rating, bool wasVictory) const;
  std::optional<float> PointsAfter(bool wasVictory) const;  // on the leaderboard, when the match counts there
  bool _hasPaidArena = false;
  int _paidCoins = 0, _paidCredits = 0;
  bool _hasStatistics = false;
  bool _isSettled = false;
  bool _isCompleted = false;
  int64_t _notorietyBefore = 0;
  Event<> _battleCompleted;
};

class PvPBattleSceneGod final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override { Open(); }
  void OnRemoved() override;
  void OnQuit() override;

 private:
  Task<> Open();
  Task<> SetUp();
  Task<> ApplyEconomy();
  void OnMatchEnded(const MatchEnd& end);
  void CallOff();  // the opponent has gone before it began: the search for another one goes on

  battle::BattleView* _view = nullptr;
  Match* _match = nullptr;
  HecklePanel* _heckles = nullptr;
  std::optional<MatchRecord> _record;
  std::unique_ptr<MatchScore> _score;
  std::unique_ptr<MatchCompletionHandler> _completion;
  MatchTunnel* _tunnel = nullptr;
  bool _isCalledOff = false;
};

using MultiplayBattleSceneGod = PvPBattleSceneGod;
// A unit that has come back from its pool is the same one on both devices.
using NetworkObjectPool = battle::UnitPoolProvider;
using PooledPrefabInstanceHandler = Pool<battle::Unit, battle::BuildableActivationArgs>;  // of one kind

}  // namespace warfleet::network
