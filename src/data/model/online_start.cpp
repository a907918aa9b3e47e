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

static constexpr const char *AccountDeleted = "ACCOUNTDELETED", *NameKnown = "SETNAME", *IsUntold = "RATINGUNTOLD",
                            *PointsUntold = "POINTSUNTOLD", *VictoryUntold = "VICTORYUNTOLD",
                            *RatingIfLeft = "RATINGIFLEFT", *PointsIfLeft = "POINTSIFLEFT";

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
    const bool isAccountWanted = IsAccountWanted();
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

bool OnlineStart::IsAccountWanted() { return Preferences::Current().Int(AccountDeleted) == 0; }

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
  if (Preferences::Current().Int(IsUntold) == 1) TellPoints();
}

static void KeepPoints(float points, const std::string& won) {
  Preferences::Current().Set({{IsUntold, 1.0}, {PointsUntold, static_cast<double>(points)}, {VictoryUntold, won}});
}

void OnlineStart::TellPoints(float points, const std::string& won) {
  KeepPoints(points, won);
  TellPoints();
}

Task<> OnlineStart::TellPoints() {
  Preferences& preferences = Preferences::Current();
  // Games of before have kept no points: they told the player's notoriety.
  const float points = preferences.Float(PointsUntold, _data.GetGameModel().BattleWinScore());
  try {
    co_await Services::Current().leaderboards->AddScore(online::Leaderboard, points, preferences.Text(VictoryUntold));
    preferences.Remove(IsUntold);
  } catch (const std::exception& exception) {
    log::Warning(std::string("Failed to update player leaderboard score: ") + exception.what());
  }
}

void OnlineStart::StakeRating(float ratingIfLeft, std::optional<float> pointsIfLeft) {
  Preferences::Values stake{{RatingIfLeft, static_cast<double>(ratingIfLeft)}};
  if (pointsIfLeft) stake[PointsIfLeft] = static_cast<double>(*pointsIfLeft);
  Preferences(StakeFile()).Set(stake);
}

void OnlineStart::ReleaseStake() {
  std::error_code error;
  std::filesystem::remove(StakeFile(), error);
  if (error) log::Warning("The stake of the last match stays written: " + error.message());
}

bool OnlineStart::PayStake() {
  const Preferences stake(StakeFile());
  if (!stake.Has(RatingIfLeft)) return false;
  GameModel& game = _data.GetGameModel();
  const float rating = game.BattleWinScore();
  game.SetBattleWinScore(std::clamp(stake.Float(RatingIfLeft, rating), rating - online::MostRatingForAMatch, rating));
  if (stake.Has(PointsIfLeft)) KeepPoints(stake.Float(PointsIfLeft), "");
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
