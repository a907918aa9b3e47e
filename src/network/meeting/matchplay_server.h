// A match server: simulates battles without a window, one after another. Both players are guests.
#pragma once

#include "network/match/match.h"
#include "network/match/match_record.h"
#include "network/match/match_scene.h"
#include "network/meeting/callers.h"
#include "network/meeting/matchplay_backfiller.h"

namespace warfleet::network {

class MatchTunnel;

class MatchplayNetworkServer final : public TaskOwner {
 public:
  struct Place {
    std::string queue = "wfqueuname";  // the queue in which players wait
    std::string ip = "127.0.0.1";      // the address that players connect to
    uint16_t port = 7777;
    // Behind a proxy: the address to listen on instead, and the proxy's address.
    std::string listen, proxy;
    // A secret that the online service shares with its match servers. The service only sends players to servers that
    // know it. If the key is empty, players connect directly, and anybody may join.
    std::string key;
  };
  // Throws if the server can't listen on its port.
  MatchplayNetworkServer(OnlineService& service, Place place);
  ~MatchplayNetworkServer() override;

  void Advance();  // call before each frame
  bool IsPlaying() const { return _scene != nullptr; }
  size_t PlayerCount() const { return _guests.size(); }

 private:
  // A player whose ticket is still unknown. The answer to request number `request` will show whether it is valid.
  struct Early {
    Caller caller;
    int request;
  };
  void ApprovalCheck(Caller caller);
  void KeepOrRefuse(Caller caller, int request);
  void CheckTicket(Caller caller, int request);
  void FindPlaceFor(Caller player);
  void Admit(Caller caller);
  void SendAway(const Caller& guest);  // sends the guest back to the queue
  void DropEarlierLinkOf(const std::string& playerId);
  void SendAwayGuestsAvoidedBy(const Caller& player);
  void DropGoneGuests();
  void SendBackLoneGuest();
  void SendKeepAlives();
  void BeginMatch();
  void Play(std::unique_ptr<Link> left, std::unique_ptr<Link> right);
  void ListenTo(Match& match, MatchTunnel& tunnel, MatchScore& score);
  void ReportAbsentPlayers(const Match& match, double begunAt);
  void OnSunk(Match& match, battle::Faction loser);
  void EndMatch();

  const Place _place;
  std::unique_ptr<Host> _host;
  Callers _callers;
  std::vector<Early> _early;
  std::vector<Caller> _guests;                       // waiting for their match to begin
  std::unique_ptr<MatchplayBackfiller> _backfiller;  // null if players connect directly
  double _lastKeepAlive = 0, _aloneSince = 0;

  Scene* _scene = nullptr;  // of the current match
  MatchRecord _record;
  bool _isOver = false;
  Subscription _ended, _guestLeft, _sunk[2];
};

}  // namespace warfleet::network
