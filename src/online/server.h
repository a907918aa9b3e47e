// One process of the online service: all its calls, and the relay.
#pragma once

#include <grpcpp/grpcpp.h>

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <thread>

#include "online/allocations.h"
#include "online/lobbies.h"
#include "online/matchmaker.h"
#include "online/players.h"

namespace warfleet::online {

// Lets players in: so many connections from one address, and never more than the process can bear.
class Door {
 public:
  using Enter = std::function<void(int listener, int connection)>;
  Door(const std::string& listen, int connectionsPerAddress, std::string proxy);
  ~Door() { Close(); }

  const std::string& Address() const { return _address; }  // with the port that it got
  bool IsOnThisMachine() const { return _isOnThisMachine; }
  bool ListensEverywhere() const { return _address.starts_with("0.0.0.0:") || _address.starts_with("[::]:"); }
  void Open(Enter enter);
  void Close();
  int TakeRefusals() { return _refusals.exchange(0); }

 private:
  struct Guest {
    int connection;
    uint64_t identity;  // the number may belong to another connection by now
  };
  void Listen();
  bool HasRoomFor(const std::string& address);

  const int _connectionsPerAddress;
  const std::string _proxy;  // counts its guests itself
  int _listener = -1;
  std::string _address;
  bool _isOnThisMachine = false;
  Enter _enter;
  std::atomic<bool> _isClosing = false;
  std::atomic<int> _refusals = 0;
  std::map<std::string, std::vector<Guest>> _guests;
  std::thread _thread;
};

class Server {
 public:
  explicit Server(const Settings& settings);
  ~Server();
  // Throws what a service with these settings would end with at its start. Their port may still be taken.
  static void Check(Settings settings);

  const std::string& Address() const { return _door.Address(); }
  std::string AddressForPlayers() const;
  // Whoever comes now meets the service that follows at this address; a moment later those who are here go there, too.
  // Matches under way may end, for so long.
  static constexpr std::chrono::seconds Handover{2};
  void Drain(std::chrono::seconds longest);
  int Links() const { return _relay.Links(); }

 private:
  void KeepHouse();
  void Report();

  Door _door;
  Desk _desk;
  AllocationsService _allocations{_desk};
  RelayService _relay;
  PlayersService _players{_desk};
  BoardsService _boards{_desk};
  LobbiesService _lobbies{_desk};
  MatchmakerService _matchmaker{_desk};
  std::unique_ptr<grpc::experimental::ExternalConnectionAcceptor> _acceptor;
  std::unique_ptr<grpc::Server> _server;
  std::mutex _mutex;
  std::condition_variable _ending;
  bool _ends = false;
  std::thread _housekeeper, _draining;
};

}  // namespace warfleet::online
