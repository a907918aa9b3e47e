// One process of the online service, with all its gRPC services and the relay.
#pragma once

#include <grpcpp/grpcpp.h>

#include <atomic>
#include <condition_variable>
#include <memory>
#include <thread>

#include "online/allocations.h"
#include "online/lobbies.h"
#include "online/matchmaker.h"
#include "online/players.h"

namespace warfleet::online {

// Accepts connections, up to a maximum per address. Pauses while the process has no free file descriptors.
class Door {
 public:
  using Enter = std::function<void(int listener, int connection)>;
  Door(const std::string& listen, int connectionsPerAddress, std::string proxy);
  ~Door() { Close(); }

  const std::string& Address() const { return _address; }  // with the port that the system has assigned
  bool IsOnThisMachine() const { return _isOnThisMachine; }
  bool ListensEverywhere() const { return _address.starts_with("0.0.0.0:") || _address.starts_with("[::]:"); }
  void Open(Enter enter);
  void Close();
  int TakeRefusals() { return _refusals.exchange(0); }

 private:
  struct Guest {
    int connection;
    uint64_t identity;  // inode of the socket, because its descriptor may have been reused
    bool HasLeft() const;
  };
  void Listen();
  void AcceptConnection();
  bool Admit(const std::string& address, int connection);
  static void RemoveClosed(std::vector<Guest>& guests);
  void RemoveEmptyAddresses();

  const int _connectionsPerAddress;
  const std::string _proxy;  // exempt from the limit here, because it limits its own clients
  int _listener = -1;
  std::string _address;
  bool _isOnThisMachine = false;
  Enter _enter;
  std::atomic<bool> _isClosing = false;
  std::atomic<int> _refusals = 0;
  std::map<std::string, std::vector<Guest>> _guests;
  static constexpr size_t minSizeBeforeCleanup = 4096;
  size_t _sizeBeforeCleanup = minSizeBeforeCleanup;
  std::thread _thread;
};

class Server {
 public:
  explicit Server(const Settings& settings);
  ~Server();
  // Throws if a service can't start with these settings. Doesn't test the port, which may still be in use.
  static void Check(Settings settings);

  const std::string& Address() const { return _door.Address(); }
  std::string AddressForPlayers() const;
  // Stops accepting connections, so that new players reach the next process at this address. After Handover, players
  // who are still waiting for an opponent are sent there, too. Matches in progress get `timeout` to finish.
  static constexpr std::chrono::seconds Handover{2};
  void Drain(std::chrono::seconds timeout);
  int Links() const { return _relay.Links(); }

 private:
  std::string PublicAddress() const;
  void StartServing();
  void RunHousekeeping();
  void UpdateRecords(int round);
  void Report();
  bool StopsWithin(std::chrono::seconds timeout) EXCLUDES(_mutex);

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
  Mutex _mutex;
  std::condition_variable _stopSignal;
  bool _isStopping GUARDED_BY(_mutex) = false;
  std::thread _housekeeper, _draining;
};

}  // namespace warfleet::online
