// What the game settles with its online services while the player is already in the menus.
#pragma once

#include <optional>
#include <string>

#include "core/observable.h"
#include "engine/base/task.h"

namespace warfleet::data {

class DataProvider;

// Whether others can be played against. Untrusted: the service's certificate is missing here. Signed out: only by
// whoever opens an account again.
enum class MatchService { Offline, Untrusted, SignedOut, OpeningAccount, UpdateNeeded, Unavailable, Available };

class OnlineStart final : public TaskOwner {
 public:
  explicit OnlineStart(DataProvider& data) : _data(data) {}

  // Each time the menus open, and when the game starts. Nobody waits for it; a second call joins the first.
  void Begin();

  // Whoever has deleted his account stays without one until he asks for another. Throws when it is still there.
  Task<> DeleteAccount();
  Task<> OpenAccount();
  static bool IsAccountWanted();

  // After each match that counts on the leaderboard: it hears now, or else at the next start, how many points the
  // player has there. They grow only for whoever claims a match that the service has seen: `won` is its name there.
  void TellPoints(float points, const std::string& won);

  // What a match costs whoever leaves it stands written until it has ended: a program that dies in its middle has left
  // it, and its next start pays. False when there is nothing to pay.
  static void StakeRating(float ratingIfLeft, std::optional<float> pointsIfLeft);
  static void ReleaseStake();
  bool PayStake();

  const ObservableValue<MatchService>& Matches() const { return _matches; }
  const Event<>& Refreshed() const { return _refreshed; }  // prices, rewards and balances may be new

 private:
  Task<> Run();
  Task<bool> SignIn();
  Task<> Refresh();
  Task<> TellName();
  Task<> TellPoints();
  void CheckMatches();

  DataProvider& _data;
  ObservableValue<MatchService> _matches{MatchService::Offline};
  Event<> _refreshed;
  bool _isRunning = false;
  bool _isFirstTime = true;
  bool _isExpected = true;  // that the service can be reached: it is told once that it can't
};

}  // namespace warfleet::data
