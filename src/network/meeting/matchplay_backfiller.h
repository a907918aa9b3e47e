// A server's place in the queue of the online service: says how many players it still needs, and knows who is on his
// way to it.
#pragma once

#include "network/service/online_service.h"

namespace warfleet::network {

class MatchplayBackfiller final : public TaskOwner {
 public:
  MatchplayBackfiller(OnlineService& service, FreePlaces place, int maxPlayers)
      : _service(service), _place(std::move(place)), _maxPlayers(maxPlayers) {}

  void BeginBackfilling();  // for a match that has no players yet
  void StopBackfill();      // it is full
  // Each second, until the service has heard it.
  void TellVictory(std::string winner, std::string loser);
  void TellAbsent(std::string playerId) { _place.Absent.push_back(std::move(playerId)); }  // with the next question
  bool IsBackfilling() const { return _isBackfilling; }

  // The player who was told to come here with this ticket; nobody when it is another's, or too late.
  std::optional<MatchTicket> AddPlayerToMatch(const std::string& ticket);
  void RemovePlayerFromMatch(const std::string& playerId);
  // Players may be quicker than the answer that tells of them. Whoever is not in the next one either has no place here.
  int NextQuestion() const { return _questions + 1; }
  bool IsAnswered(int question) const { return _answered >= question; }
  int MatchPlayerCount() const { return static_cast<int>(_players.size()); }
  bool NeedsPlayers() const { return MatchPlayerCount() < _maxPlayers; }

 private:
  Task<> BackfillLoop();
  void Approve(const std::vector<MatchTicket>& onTheirWay);

  OnlineService& _service;
  FreePlaces _place;
  std::optional<FreePlaces> _victory;  // that the leaderboard has not heard of
  const int _maxPlayers;
  std::vector<MatchTicket> _onTheirWay, _players;
  bool _isBackfilling = false;
  int _questions = 0, _answered = 0;
};

}  // namespace warfleet::network
