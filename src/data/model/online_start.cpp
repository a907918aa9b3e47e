#include "data/model/online_start.h"

#include <filesystem>

#include "core/services.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/base/device.h"
#include "engine/base/log.h"
#include "engine/files/files.h"
#include "engine/files/preferences.h"
#include "engine/objects/scenes.h"
#include "online/agreed.h"

namespace warfleet::data {

static constexpr const char *AccountDeleted = "ACCOUNTDELETED", *NameKnown = "SETNAME", *RatingUntold = "RATINGUNTOLD",
                            *VictoryUntold = "VICTORYUNTOLD", *RatingIfLeft = "RATINGIFLEFT",
                            *IsLeavingTold = "RATINGIFLEFTTOLD", *Uncounted = "RATINGUNCOUNTED";

// A file of its own: it can be taken away on a full disk, too.
static std::string StakeFile() { return files::SavedData() + "/match.txt"; }

void OnlineStart::Begin() {
  if (!_isRunning) Run();
}

Task<> OnlineStart::Run() {
  _isRunning = true;
  try {
    constexpr int longestCheckInMs = 10000;
    const bool isReachable = co_await Services::Current().internet->IsReachable(longestCheckInMs);
    const bool isAccountWanted = Preferences::Current().Int(AccountDeleted) == 0;
    bool isConnected = false;
    if (isReachable && isAccountWanted) isConnected = co_await SignIn();
    if (!isConnected && _isExpected) log::Message("Offline, can't find out status of PVP Server.");
    _isExpected = isConnected;
    if (isConnected) {
      TellName();
      co_await Refresh();
    } else {
      _data.pvpServerAvailable = false;
      const bool isStranger = Services::Current().internet->IsStranger();
      _matches.SetValue(isReachable && !isAccountWanted ? MatchService::SignedOut
                        : isStranger                    ? MatchService::Untrusted
                                                        : MatchService::Offline);
    }
  } catch (const std::exception& exception) {
    log::Message(exception.what());
  }
  _isRunning = false;
}

Task<bool> OnlineStart::SignIn() {
  IAuthentication& authentication = *Services::Current().authentication;
  try {
    if (!authentication.IsSignedIn()) co_await authentication.SignInAnonymously();
  } catch (const std::exception& exception) {
    log::Message(exception.what());
  }
  co_return authentication.IsSignedIn();
}

Task<> OnlineStart::DeleteAccount() {
  co_await Services::Current().authentication->DeleteAccount();
  Preferences::Current().Set({{AccountDeleted, 1.0}, {NameKnown, 0.0}});
  Begin();
}

Task<> OnlineStart::OpenAccount() {
  Preferences::Current().Remove(AccountDeleted);
  _isFirstTime = true;
  _matches.SetValue(MatchService::OpeningAccount);
  Begin();
  while (_isRunning) co_await Scenes::Current().NextFrame();
  if (_matches.Value() == MatchService::OpeningAccount) _matches.SetValue(MatchService::Offline);  // it has failed
}

Task<> OnlineStart::Refresh() {
  const Completion<> economy = _data.RefreshEconomyConfiguration();
  if (_isFirstTime) {
    co_await _data.CloudLoad();
    _isFirstTime = false;
  }
  co_await economy;
  co_await _data.ApplyRemoteConfig();

  const GameModel& game = _data.GetGameModel();
  const bool hasOutstanding =
      !game.OutstandingCaptainTransactions.empty() || !game.OutstandingHeckleTransactions.empty() ||
      !game.OutstandingBodykitTransactions.empty() || !game.OutstandingVariantTransactions.empty();
  if (hasOutstanding || game.CoinsChange > 0 || game.CreditsChange > 0) {
    log::Message("Processing offline shop purchases and currency changes.");
    co_await _data.ProcessOfflineTransactions();
  }
  _refreshed.Raise();
  CheckMatches();
  if (Preferences::Current().Int(RatingUntold) == 1) TellRating();
}

Task<> OnlineStart::TellRating(std::string won) {
  Preferences& preferences = Preferences::Current();
  if (won.empty()) won = preferences.Text(VictoryUntold);  // of the match before
  preferences.Set({{RatingUntold, 1.0}, {VictoryUntold, won}});
  try {
    co_await Services::Current().leaderboards->AddScore(
        online::Leaderboard, _data.GetGameModel().BattleWinScore() - preferences.Float(Uncounted), won);
    preferences.Remove(VictoryUntold);
    preferences.Remove(RatingUntold);
  } catch (const std::exception& exception) {
    log::Warning(std::string("Failed to update player leaderboard score: ") + exception.what());
  }
}

void OnlineStart::SetRating(float rating, bool counts) {
  GameModel& game = _data.GetGameModel();
  const float before = game.BattleWinScore();
  game.SetBattleWinScore(rating);
  Preferences& preferences = Preferences::Current();
  if (!counts) preferences.Set(Uncounted, preferences.Float(Uncounted) + game.BattleWinScore() - before);
}

void OnlineStart::StakeRating(float ratingIfLeft, bool isTold) {
  Preferences(StakeFile())
      .Set({{RatingIfLeft, static_cast<double>(ratingIfLeft)}, {IsLeavingTold, isTold ? 1.0 : 0.0}});
}

void OnlineStart::ReleaseStake() {
  std::error_code error;
  std::filesystem::remove(StakeFile(), error);
  if (error) log::Warning("The stake of the last match stays written: " + error.message());
}

bool OnlineStart::PayStake() {
  const Preferences stake(StakeFile());
  if (!stake.Has(RatingIfLeft)) return false;
  const float rating = _data.GetGameModel().BattleWinScore();
  const bool isTold = stake.Int(IsLeavingTold) == 1;
  SetRating(std::clamp(stake.Float(RatingIfLeft, rating), rating - online::MostRatingForAMatch, rating), isTold);
  if (isTold) Preferences::Current().Set(RatingUntold, 1);
  ReleaseStake();
  _data.SaveGame();
  return true;
}

void OnlineStart::CheckMatches() {
  const std::string requiredVersion = _data.GetPVPVersion();
  log::Message(std::string("Application Version: ") + Device::applicationVersion);
  log::Message("DataProvider Version: " + requiredVersion);
  if (requiredVersion != "EDITOR" && CompareVersions(Device::applicationVersion, requiredVersion) < 0) {
    log::Message("PvP version mismatch, an update will be required to play online.");
    return _matches.SetValue(MatchService::UpdateNeeded);
  }
  const bool isAvailable = _data.RefreshPVPServerStatus();
  log::Message(isAvailable ? "PVP Server Available." : "PVP Server Unavailable.");
  _matches.SetValue(isAvailable ? MatchService::Available : MatchService::Unavailable);
}

// Leaderboards show the player's name and his captain's face.
Task<> OnlineStart::TellName() {
  Preferences& preferences = Preferences::Current();
  if (preferences.Int(NameKnown) == 1) co_return;
  const GameModel& game = _data.GetGameModel();
  const std::string captain = game.PlayerLoadout->CaptainName();
  int isSet = 0;
  try {
    co_await Services::Current().authentication->SetPlayerName(game.PlayerName + "#" + captain);
    isSet = 1;
  } catch (const std::exception&) {
    // The next start tries again.
  }
  preferences.Set(NameKnown, isSet);
  preferences.Set("PLAYED", 1);
}

}  // namespace warfleet::data
