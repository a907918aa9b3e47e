// What all scenes share: the player's state, and what is being played.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "data/content/game_kinds.h"
#include "data/model/online_start.h"
#include "engine/base/maths.h"

namespace warfleet::data {

class DataProvider;

// How a battle was lost.
struct Downfall {
  std::string kind;  // the advice that fits: "Aircraft", "Destroyers", "Flight" ...; empty: it was not
  std::string by;    // the name of whoever did most of the damage
  std::string late;  // of a building that still waited for builders
};

// A cruiser with what stands on its decks, for pictures of it: templates, and places from its own.
struct FittedOutCruiser {
  std::string Hull, Look;
  std::string Fleet = "player";  // the look of all that is not the hull
  std::vector<std::pair<std::string, Vector2>> Buildings;
};

class ApplicationModel {
 public:
  explicit ApplicationModel(std::shared_ptr<data::DataProvider> dataProvider)
      : _dataProvider(std::move(dataProvider)) {}

  data::DataProvider& GetDataProvider() const { return *_dataProvider; }
  OnlineStart& Online() { return _online; }

  // Kept with the game: setting one saves it.
  int SelectedLevel() const;
  void SetSelectedLevel(int level);
  int SelectedPvPLevel() const;
  void SetSelectedPvPLevel(int level);
  int SelectedSideQuestID() const;
  void SetSelectedSideQuestID(int id);

  // Only for this run.
  GameMode Mode = GameMode::Campaign;
  int CoinBattleLevel = 1;  // the old level that is fought again for money: the campaign stays where it is
  int BattleLevel() const { return Mode == GameMode::CoinBattle ? CoinBattleLevel : SelectedLevel(); }
  bool ShowPostBattleScreen = false;  // where the menus begin after a battle
  bool UserWonSkirmish = false;
  int CoinBattleLevelNum = -1;  // whose captain waits for a coin battle; -1: nobody
  Downfall LastDownfall;        // the player's
  // What the last victory has earned; nothing where none pays. It is paid when the battle is decided, and shown later.
  struct Reward {
    int coins = 0, credits = 0;
  };
  std::optional<Reward> LastReward;
  bool WasFirstVictory = false;  // the same victory, there
  // What a match has brought. It is paid when the match is decided, and shown later.
  struct MatchReward {
    bool wasVictory = false;
    bool counts = false;  // it was long enough to be one
    int coins = 0, credits = 0;
    int entryCoins = 0, entryCredits = 0;  // paid for it, and not given back
    int64_t notoriety = 0, notorietyGained = 0;
    bool wasCutOff = false;  // nobody sank: the connection was lost
    bool hasSlept = false;   // this device has, and the opponent has won meanwhile
  };
  std::optional<MatchReward> LastMatchReward;
  // As the last battle left them.
  std::optional<FittedOutCruiser> LastCruiser, LastOpponent;
  bool IsTutorial() const { return Mode == GameMode::Tutorial; }

  // Campaign levels pay once, skirmishes never, all else always. Ask it before the victory is written down.
  bool PaysRewards() const;
  // Writes down how the battle ended and pays for it, as soon as that is decided: whatever the player does next, it
  // counts.
  void RecordResult(bool wasVictory, int64_t destructionScore, float seconds = 0);

 private:
  const std::shared_ptr<data::DataProvider> _dataProvider;
  OnlineStart _online{*_dataProvider};
};

using IApplicationModel = ApplicationModel;

// The campaign's next level: whatever else was looked at or fought meanwhile.
class NextLevelHelper {
 public:
  explicit NextLevelHelper(const ApplicationModel& appModel) : _appModel(appModel) {}
  int FindNextLevel() const;

 private:
  const ApplicationModel& _appModel;
};

// The first who asks has the player's state loaded.
struct ApplicationModelProvider {
  static data::ApplicationModel& ApplicationModel();
  static bool Exists();
  // Forgets it, as if the process ended: for tests.
  static void Reset();
};

}  // namespace warfleet::data
