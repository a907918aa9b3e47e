// Signs in to the online services and synchronises with them in the background, while the player uses the menus.
#pragma once

#include <optional>
#include <string>

#include "core/observable.h"
#include "engine/base/task.h"

namespace warfleet::data {

class DataProvider;

// Whether online matches are available. Untrusted: this device doesn't trust the service's certificate. SignedOut: the
// player has deleted their account, and must create a new one first.
enum class MatchService { Offline, Untrusted, SignedOut, OpeningAccount, UpdateNeeded, Unavailable, Available };

class OnlineStart final : public TaskOwner {
 public:
  explicit OnlineStart(DataProvider& data) : _data(data) {}

  // Called when the game starts, each time the menus open, and regularly while a menu waits for the service. Runs in
  // the background; does nothing while a previous run hasn't finished.
  void Begin();

  // After DeleteAccount, the player has no account until OpenAccount creates a new one. DeleteAccount throws if the
  // service couldn't delete the account.
  Task<> DeleteAccount();
  Task<> OpenAccount();
  static bool IsAccountWanted();

  // Sends the player's points to the leaderboard, after each match that changed them. If sending fails, the points are
  // sent the next time the game goes online. The service accepts a higher score only for a match that it has witnessed:
  // `wonMatch` is the service's identifier of the match, or empty after a defeat.
  void SendPoints(float points, const std::string& wonMatch);

  // The stake is the rating and points that the player would have after leaving a match. It keeps players from escaping
  // a defeat by closing the game: ReleaseStake deletes the stake when the match ends, but if the game closes or crashes
  // before that, PayStakeOfClosedMatch applies the stake at the next start. It returns false if there is no stake.
  static void SaveStake(float ratingIfLeft, std::optional<float> pointsIfLeft);
  static void ReleaseStake();
  bool PayStakeOfClosedMatch();

  const ObservableValue<MatchService>& Matches() const { return _matches; }
  const Event<>& Refreshed() const { return _refreshed; }  // raised when prices, rewards and balances may have changed

 private:
  Task<> Run();
  void GoOffline(MatchService state);
  Task<bool> SignIn();
  Task<> Refresh();
  Task<> SendName();
  Task<> SendPoints();
  void UpdateMatchService();

  DataProvider& _data;
  ObservableValue<MatchService> _matches{MatchService::Offline};
  Event<> _refreshed;
  bool _isRunning = false;
  bool _isFirstTime = true;
  bool _isOffline = false;  // used to log only the first of several failures
};

}  // namespace warfleet::data
