// The second way to a match: not through another player's device, but to a server of the operators that has room for two. Players
// wait for it in a queue of the online service.
#pragma once

#include "network/connection_methods.h"

namespace warfleet::network {

class MatchplayMatchmaker final : public TaskOwner {
 public:
  explicit MatchplayMatchmaker(OnlineService& service) : _service(service) {}
  ~MatchplayMatchmaker() override { CancelMatchmaking(); }

  // Goes on when a server has a place. Fails when the service does.
  Task<MatchTicket> Matchmake(std::string queue, int map);
  void CancelMatchmaking();
  bool IsMatchmaking() const { return _isMatchmaking; }

 private:
  OnlineService& _service;
  std::string _lastUsedTicket;
  bool _isMatchmaking = false;
};

using ClientGameManager = MatchplayMatchmaker;

class ConnectionMethodMatchmaker final : public ConnectionMethodBase {
 public:
  ConnectionMethodMatchmaker(ConnectionSetup& setup, OnlineService& service, ProfileManager& profileManager, std::string playerName)
      : ConnectionMethodBase(setup, service, profileManager, std::move(playerName)), _matchmaker(service) {}
  Task<> SetupHostConnectionAsync() override { throw std::logic_error("The server is the host."); }
  Task<> SetupClientConnectionAsync() override;

 private:
  MatchplayMatchmaker _matchmaker;
};

}  // namespace warfleet::network
