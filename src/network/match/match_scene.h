// The battle scene of a match, on a player's device. Sets up the battle from the match's record, shows it, and applies
// the result to the player's rating and money.
#pragma once

#include "battle/scene/destruction_statistics.h"
#include "battle/scene/i_battle_scene.h"
#include "data/model/application_model.h"
#include "engine/base/task.h"
#include "network/match/match.h"
#include "network/match/match_record.h"

namespace warfleet {
template <class TPoolable, class TArgs>
class Pool;
}  // namespace warfleet
namespace warfleet::battle {
struct BuildableActivationArgs;
class BattleView;
class Cruiser;
class IBuildable;
class Unit;
class UnitPoolProvider;
}  // namespace warfleet::battle

namespace warfleet::network {

class HecklePanel;
class MatchTunnel;

// Statistics of both players: what each has destroyed, counted where the battle is simulated, and what each has built,
// counted on every device.
class MatchScore final : public battle::IBattleScore, public Listener {
 public:
  MatchScore(battle::DestructionStatistics& left, Difficulty difficulty);
  void AddDeadBuildable(battle::Faction side, battle::TargetType type, int value) override;
  void AddPlayedTime(battle::TargetType type, float seconds) override;
  static void SetPlayedTime(float seconds) {  // in the statistics of the last battle
    battle::DestructionStatistics::Last().Set(battle::TargetType::PlayedTime, 0, 0, seconds);
  }
  const battle::DestructionStatistics& Of(battle::Faction side) const {
    return side == battle::Faction::Blues ? _left : _right;
  }
  void Watch(battle::Battle& battle);
  // Returns an upper limit for the value that a side can have lost, based on everything it has started to build.
  int64_t MaxWorthOf(battle::Faction side) const { return _fleets[static_cast<int>(side)].maxWorth; }
  // Sinks the cruiser of a player who has left. The opponent gets credit for everything that this player had completed,
  // even if it was destroyed earlier.
  void SinkAbandoned(battle::Cruiser& cruiser);

 private:
  struct Fleet {
    void Start(const battle::IBuildable& begun);
    void Complete(const battle::IBuildable& finished);
    std::vector<std::pair<battle::TargetType, int>> completed;  // type and worth of each
    int64_t maxWorth = 0;                                       // see MaxWorthOf()
  };
  void CreditAbandoned(const battle::Cruiser& cruiser);  // gives the opponent credit for the whole fleet
  void EndCount(battle::Faction loser) { AddDeadBuildable(loser, battle::TargetType::Cruiser, 0); }
  std::vector<battle::DestructionStatistics*> LedgersOfLosses(battle::Faction loser);
  battle::DestructionStatistics& _left;
  battle::DestructionStatistics _right;
  Fleet _fleets[2];
};

// Records the result of a match for the local player, only once, and opens the next scene.
class MatchCompletionHandler final : public battle::IBattleCompletionHandler, public TaskOwner {
 public:
  MatchCompletionHandler(data::ApplicationModel& application, MatchRecord record, battle::Faction side,
                         const Match& match);

  const Event<>& BattleCompleted() const override { return _battleCompleted; }
  void Decide(bool wasVictory, int64_t destructionScore, const data::Downfall& downfall) override;
  void CompleteBattle(bool wasVictory, bool retryLevel) override { CompleteBattle(wasVictory, retryLevel, 0); }
  void CompleteBattle(bool wasVictory, bool retryLevel, int64_t destructionScore) override;
  bool IsDecided() const override { return _wasVictory.has_value(); }
  void Begin();  // from now on, leaving the match in any way lowers the rating
  enum class Fault { Unknown, Servers, DeviceAsleep };
  void CutOff(Fault fault);  // called when the connection is lost and this player hasn't won
  void PayArena();           // pays the entry fee, or as much as the player has
  void Quit();               // called when the program ends, which counts as leaving the battle
  void SettleOnceDecided();  // called when the player's statistics are complete, to pay the reward

 private:
  data::ApplicationModel& _application;
  const MatchRecord _record;
  const battle::Faction _side;
  const Match& _match;
  std::optional<bool> _wasVictory;
  bool _wasCutOff = false;
  Fault _fault = Fault::Unknown;
  float Notoriety() const;
  bool Counts(bool hasFled) const;
  void ChangeRating(bool wasVictory);
  data::ApplicationModel::MatchReward Outcome() const;
  void Settle();
  float RatingAfter(float rating, bool wasVictory) const;
  std::optional<float> PointsAfter(bool wasVictory) const;  // leaderboard points; empty if the match can't change them
  bool _hasPaidArena = false;
  int _paidCoins = 0, _paidCredits = 0;
  bool _hasStatistics = false;
  bool _isSettled = false, _isCompleted = false;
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
  void PrepareApplication(data::ApplicationModel& application);
  void BeginMatch(data::ApplicationModel& application);
  void OpenTunnel();
  void ListenToMatch();
  void OnToldOpponentLeft();
  void ShowBattle(data::DataProvider& data);
  Task<> ApplyEconomy();
  void OnMatchEnded(const MatchEnd& end);
  void OnEndedBeforeBattle(const MatchEnd& end);
  void OnEndedInBattle(MatchEnd::Cause cause);
  void CutOff(MatchEnd::Cause cause);
  void CallOff();  // the opponent left before the battle began; the search goes on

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
// A unit that is reused from its pool keeps its number, so that the number means the same unit on both devices.
using NetworkObjectPool = battle::UnitPoolProvider;
using PooledPrefabInstanceHandler = Pool<battle::Unit, battle::BuildableActivationArgs>;  // for units of one kind

}  // namespace warfleet::network
