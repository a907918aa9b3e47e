// State shared by all scenes: the player's data and the current battle.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "data/content/game_kinds.h"
#include "data/model/online_start.h"
#include "engine/base/maths.h"

namespace warfleet::data {

class DataProvider;

// Explains why the player lost a battle.
struct Downfall {
  static constexpr const char* Fled = "Flight";  // the `kind` if the player left the battle

  std::string kind;  // selects the advice to show, such as "Aircraft" or "Destroyers"; empty if the battle wasn't lost
  std::string by;    // name of the enemy that did the most damage
  std::string late;  // name of an unfinished building that was still waiting for builders; empty: none
};

// A cruiser with its completed buildings, as needed to draw them. Stores template names, and positions relative to the
// cruiser.
struct FittedOutCruiser {
  std::string Hull, Look;
  std::string Fleet = "player";  // look of everything except the hull
  std::vector<std::pair<std::string, Vector2>> Buildings;
};

class ApplicationModel {
 public:
  explicit ApplicationModel(std::shared_ptr<data::DataProvider> dataProvider)
      : _dataProvider(std::move(dataProvider)) {}

  data::DataProvider& GetDataProvider() const { return *_dataProvider; }
  OnlineStart& Online() { return _online; }

  // Stored in the saved game: the setters save immediately.
  int SelectedLevel() const;
  void SetSelectedLevel(int level);
  int SelectedPvPLevel() const;
  void SetSelectedPvPLevel(int level);
  int SelectedSideQuestID() const;
  void SetSelectedSideQuestID(int id);

  // Not saved: these values are lost when the game closes.
  GameMode Mode = GameMode::Campaign;
  int CoinBattleLevel = 1;  // completed level being replayed for money; doesn't affect SelectedLevel
  int BattleLevel() const { return Mode == GameMode::CoinBattle ? CoinBattleLevel : SelectedLevel(); }
  bool ShowPostBattleScreen = false;  // whether the menus start with the post-battle screen
  bool UserWonSkirmish = false;       // also set after coin battles and online matches
  int CoinBattleLevelNum = -1;        // level of the coin battle that the menus should open next; -1: none
  Downfall LastDownfall;
  // Reward for the last battle; nullopt if it earned none. Paid as soon as the battle is decided, and displayed later.
  struct Reward {
    int coins = 0, credits = 0;
  };
  std::optional<Reward> LastReward;
  bool WasFirstVictory = false;  // the last battle was the first victory in its level or side quest
  // Outcome of an online match. The reward is paid when the match ends; the results screen only displays it.
  struct MatchReward {
    bool wasVictory = false;
    bool counts = false;  // whether the match lasted long enough and wasn't cut off; if not, there is no reward
    int coins = 0, credits = 0;
    int entryCoins = 0, entryCredits = 0;  // entry fee; 0 if it was refunded
    int64_t notoriety = 0, notorietyGained = 0;
    bool wasCutOff = false;  // the connection was lost before either cruiser sank
    bool hasSlept = false;   // this device went to sleep, so the opponent won
  };
  std::optional<MatchReward> LastMatchReward;
  // Both cruisers as they were at the end of the last battle.
  std::optional<FittedOutCruiser> LastCruiser, LastOpponent;
  bool IsTutorial() const { return Mode == GameMode::Tutorial; }

  // Returns whether a victory in this battle earns a reward: in campaign levels only the first one, in skirmishes
  // never, in all other battles always. Call this before the victory is recorded.
  bool PaysRewards() const;
  // Records the result of a battle and pays the reward. Called as soon as the battle is decided, so that even a defeat
  // counts if the player quits right away.
  void RecordResult(bool wasVictory, int64_t destructionScore, float seconds = 0);

 private:
  void RecordVictoryOrDefeat(bool wasVictory);

  const std::shared_ptr<data::DataProvider> _dataProvider;
  OnlineStart _online{*_dataProvider};
};

using IApplicationModel = ApplicationModel;

// Finds the next level of the campaign, regardless of which level the player has selected or played last.
class NextLevelHelper {
 public:
  explicit NextLevelHelper(const ApplicationModel& appModel) : _appModel(appModel) {}
  int FindNextLevel() const;

 private:
  const ApplicationModel& _appModel;
};

// Owns the ApplicationModel. The first call creates it and loads the player's data.
struct ApplicationModelProvider {
  static data::ApplicationModel& ApplicationModel();
  static bool Exists();
  // For tests: destroys the model, as if the game had been closed.
  static void Reset();
};

}  // namespace warfleet::data
