// Represents a match server in the online service's queue: reports how many players it needs, and knows who is on the
// way to it.
#pragma once

#include "network/service/online_service.h"

namespace warfleet::network {

class MatchplayBackfiller final : public TaskOwner {
 public:
  MatchplayBackfiller(OnlineService& service, FreePlaces place, int maxPlayers)
      : _service(service), _place(std::move(place)), _maxPlayers(maxPlayers) {}

  void BeginBackfilling();             // for a new match, which has no players yet
  void StopBackfill() { EndTasks(); }  // called when the match is full
  // Reports the result every second until the service has received it.
  void ReportVictory(std::string winner, std::string loser);
  void ReportAbsent(std::string playerId) { _place.Absent.push_back(std::move(playerId)); }  // with the next request

  // Admits the player who was sent here with this ticket. Returns nothing if the ticket is unknown, or no longer valid.
  std::optional<MatchTicket> AddPlayerToMatch(const std::string& ticket);
  void RemovePlayerFromMatch(const std::string& playerId);
  // A player may arrive before the answer that announces them. So an unknown ticket is only refused after the next
  // request has been answered; NextRequest() returns the number of that request.
  int NextRequest() const { return _requests + 1; }
  bool IsAnswered(int request) const { return _answered >= request; }
  int MatchPlayerCount() const { return static_cast<int>(_players.size()); }
  bool NeedsPlayers() const { return MatchPlayerCount() < _maxPlayers; }

 private:
  Task<> BackfillLoop();
  Task<> SendVictory();
  Task<> RequestPlayers();
  void UpdatePlace();
  void Approve(const std::vector<MatchTicket>& onTheirWay);

  OnlineService& _service;
  FreePlaces _place;
  std::optional<FreePlaces> _victory;  // the last result, until the service has received it
  const int _maxPlayers;
  std::vector<MatchTicket> _onTheirWay, _players;
  int _requests = 0, _answered = 0;  // numbers of the last request, and of the last one that has ended
  std::string _lastVictoryFailure, _lastRequestFailure;
};

}  // namespace warfleet::network
