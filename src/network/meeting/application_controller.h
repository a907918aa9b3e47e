// Creates and owns the services that a search for an opponent and its match share.
#pragma once

#include <memory>
#include <optional>

#include "network/meeting/connection_methods.h"
#include "network/meeting/connection_status.h"
#include "network/meeting/game_states.h"
#include "network/meeting/lobby_facade.h"
#include "network/meeting/update_runner.h"
#include "network/service/authentication.h"

namespace warfleet::network {

// Created for each search, and kept until its match is over.
struct MatchServices {
  MatchServices(OnlineService& service, UpdateRunner& updateRunner);

  template <class T>
  using Channel = std::shared_ptr<MessageChannel<T>>;

  OnlineService& service;
  UpdateRunner& updateRunner;
  const std::shared_ptr<LocalLobbyUser> localUser = std::make_shared<LocalLobbyUser>();
  const std::shared_ptr<LocalLobby> localLobby = std::make_shared<LocalLobby>();
  ProfileManager profileManager;
  PersistentGameState gameState;
  ConnectionSetup connection;  // how to connect: set by a ConnectionMethodBase, used by ConnectionManager
  const Channel<QuitApplicationMessage> quit = std::make_shared<MessageChannel<QuitApplicationMessage>>();
  const Channel<OnlineServiceErrorMessage> serviceErrors =
      std::make_shared<MessageChannel<OnlineServiceErrorMessage>>();
  const Channel<ConnectStatus> connectStatus = std::make_shared<MessageChannel<ConnectStatus>>();
  const Channel<ReconnectMessage> reconnects = std::make_shared<MessageChannel<ReconnectMessage>>();
  const Channel<DoorStateChangedEventMessage> doors =
      std::make_shared<MessageChannel<DoorStateChangedEventMessage>>();  // for game modes that have doors
  const Channel<LobbyListFetchedMessage> lobbyLists =
      std::make_shared<BufferedMessageChannel<LobbyListFetchedMessage>>();
  AuthenticationServiceFacade authentication;
  AuthenticationWrapper signIn;
  LobbyServiceFacade lobbies;
};

class ApplicationController final : public Component, public INetworkObject {
 public:
  // Returns the controller of the current search or match; null in the menus. Other components can use it from their
  // OnStart() on.
  static ApplicationController* Instance();
  MatchServices& Services() { return *_services; }

  void DestroyNetworkObject() override;

  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void OnStart() override;
  void ShowFrame(float deltaTime) override;
  void OnRemoved() override;

 private:
  bool OnWantToQuit();
  void QuitGame(const QuitApplicationMessage&);
  Task<> LeaveBeforeQuit();
  void End();

  UpdateRunner* _updateRunner = nullptr;
  std::optional<MatchServices> _services;
  DisposableGroup _subscriptions;
};

// Ends the current search or match on this device: removes its objects, even those that survive scene changes, and
// leaves the lobby. Does nothing if there is neither.
void DestroyNetworkObjects();

}  // namespace warfleet::network
