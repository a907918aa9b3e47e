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

static constexpr const char *AccountDeleted = "ACCOUNTDELETED", *HasTriedToSendName = "PLAYED", *NameSent = "SETNAME",
                            *HasUnsentPoints = "RATINGUNTOLD", *UnsentPoints = "POINTSUNTOLD",
                            *UnsentVictory = "VICTORYUNTOLD", *RatingIfLeft = "RATINGIFLEFT",
                            *PointsIfLeft = "POINTSIFLEFT";

// The stake has its own file, because a file can be deleted even when the disk is full.
static std::string StakeFile() { return files::SavedData() + "/match.txt"; }

void OnlineStart::Begin() {
  if (!_isRunning) Run();
}

static MatchService StateWithoutConnection(bool isReachable, bool isAccountWanted) {
  if (isReachable && !isAccountWanted) return MatchService::SignedOut;
  if (Services::Current().internet->IsUntrusted()) return MatchService::Untrusted;
  return MatchService::Offline;
}

Task<> OnlineStart::Run() {
  _isRunning = true;
  try {
    constexpr int timeoutInMs = 10000;
    const bool isReachable = co_await Services::Current().internet->IsReachable(timeoutInMs);
    const bool isAccountWanted = IsAccountWanted();
    const bool isConnected = isReachable && isAccountWanted && co_await SignIn();
    if (isConnected) {
      _isOffline = false;
      SendName();  // in the background, because nothing depends on it
      co_await Refresh();
    } else {
      GoOffline(StateWithoutConnection(isReachable, isAccountWanted));
    }
  } catch (const std::exception& exception) {
    log::Message(exception.what());
  }
  _isRunning = false;
}

void OnlineStart::GoOffline(MatchService state) {
  if (!_isOffline) log::Message("Offline, can't find out status of PVP Server.");
  _isOffline = true;
  _data.pvpServerAvailable = false;
  _matches.SetValue(state);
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
  Preferences::Current().Set({{AccountDeleted, 1.0}, {NameSent, 0.0}});
  Begin();
}

Task<> OnlineStart::OpenAccount() {
  Preferences::Current().Remove(AccountDeleted);
  _isFirstTime = true;
  _matches.SetValue(MatchService::OpeningAccount);
  Begin();
  while (_isRunning) co_await Scenes::Current().NextFrame();
  // If the state hasn't changed, opening the account has failed.
  if (_matches.Value() == MatchService::OpeningAccount) _matches.SetValue(MatchService::Offline);
}

// Returns whether purchases or changed balances haven't been settled with the service yet.
static bool NeedsSettling(const GameModel& game) {
  const bool hasOutstandingPurchases =
      !game.OutstandingCaptainTransactions.empty() || !game.OutstandingHeckleTransactions.empty() ||
      !game.OutstandingBodykitTransactions.empty() || !game.OutstandingVariantTransactions.empty();
  return hasOutstandingPurchases || game.CoinsChange > 0 || game.CreditsChange > 0;
}

Task<> OnlineStart::Refresh() {
  const Completion<> economy = _data.RefreshEconomyConfiguration();  // runs in the background during CloudLoad
  if (_isFirstTime) {
    co_await _data.CloudLoad();
    _isFirstTime = false;
  }
  co_await economy;
  co_await _data.ApplyRemoteConfig();

  if (NeedsSettling(_data.GetGameModel())) {
    log::Message("Processing offline shop purchases and currency changes.");
    co_await _data.ProcessOfflineTransactions();
  }

  _refreshed.Raise();
  UpdateMatchService();
  if (Preferences::Current().Int(HasUnsentPoints) == 1) SendPoints();  // in the background
}

static void SaveUnsentPoints(float points, const std::string& wonMatch) {
  Preferences::Current().Set(
      {{HasUnsentPoints, 1.0}, {UnsentPoints, static_cast<double>(points)}, {UnsentVictory, wonMatch}});
}

void OnlineStart::SendPoints(float points, const std::string& wonMatch) {
  SaveUnsentPoints(points, wonMatch);
  SendPoints();
}

Task<> OnlineStart::SendPoints() {
  Preferences& preferences = Preferences::Current();
  // Earlier versions didn't store points, and sent the player's notoriety instead.
  const float points = preferences.Float(UnsentPoints, _data.GetGameModel().BattleWinScore());
  try {
    co_await Services::Current().leaderboards->AddScore(online::Leaderboard, points, preferences.Text(UnsentVictory));
    preferences.Remove(HasUnsentPoints);
  } catch (const std::exception& exception) {
    log::Warning(std::string("Failed to update player leaderboard score: ") + exception.what());
  }
}

void OnlineStart::SaveStake(float ratingIfLeft, std::optional<float> pointsIfLeft) {
  Preferences::Values stake{{RatingIfLeft, static_cast<double>(ratingIfLeft)}};
  if (pointsIfLeft) stake[PointsIfLeft] = static_cast<double>(*pointsIfLeft);
  Preferences(StakeFile()).Set(stake);
}

void OnlineStart::ReleaseStake() {
  std::error_code error;
  std::filesystem::remove(StakeFile(), error);
  if (error) log::Warning("The file with the stake of the last match could not be deleted: " + error.message());
}

// If the game was closed during a match, the player gets the rating and points that were stored for leaving the match.
bool OnlineStart::PayStakeOfClosedMatch() {
  const Preferences stake(StakeFile());
  if (!stake.Has(RatingIfLeft)) return false;

  // Whatever the file says, leaving a match never raises the rating, and costs no more than a defeat can.
  GameModel& game = _data.GetGameModel();
  const float rating = game.BattleWinScore();
  const float lowestRating = rating - online::MaxRatingChange;
  game.SetBattleWinScore(std::clamp(stake.Float(RatingIfLeft, rating), lowestRating, rating));
  if (stake.Has(PointsIfLeft)) SaveUnsentPoints(stake.Float(PointsIfLeft), /*wonMatch=*/"");

  ReleaseStake();
  _data.SaveGame();
  return true;
}

void OnlineStart::UpdateMatchService() {
  const std::string requiredVersion = _data.GetPVPVersion();
  log::Message(std::string("Application Version: ") + Device::applicationVersion);
  log::Message("DataProvider Version: " + requiredVersion);

  constexpr std::string_view anyVersion = "EDITOR";  // the service requires this "version" if it accepts every version
  const bool isOutdated =
      requiredVersion != anyVersion && CompareVersions(Device::applicationVersion, requiredVersion) < 0;
  if (isOutdated) {
    log::Message("PvP version mismatch, an update will be required to play online.");
    return _matches.SetValue(MatchService::UpdateNeeded);
  }

  const bool isAvailable = _data.RefreshPVPServerStatus();
  log::Message(isAvailable ? "PVP Server Available." : "PVP Server Unavailable.");
  _matches.SetValue(isAvailable ? MatchService::Available : MatchService::Unavailable);
}

// Sends the player's name and captain to the online account, for the leaderboard.
Task<> OnlineStart::SendName() {
  Preferences& preferences = Preferences::Current();
  if (preferences.Int(NameSent) == 1) co_return;

  const GameModel& game = _data.GetGameModel();
  const std::string captain = game.PlayerLoadout->CaptainName();
  bool isSent = false;
  try {
    co_await Services::Current().authentication->SetPlayerName(game.PlayerName + "#" + captain);
    isSent = true;
  } catch (const std::exception&) {
    // The next start tries again.
  }
  preferences.Set(NameSent, isSent ? 1 : 0);
  preferences.Set(HasTriedToSendName, 1);
}

}  // namespace warfleet::data
