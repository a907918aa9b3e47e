// The root of networked play: everything that its parts share is made with it and goes with it.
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

// Made once for each run of networked play.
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
  ConnectionSetup connection;  // what the network manager starts with
  const Channel<QuitApplicationMessage> quit = std::make_shared<MessageChannel<QuitApplicationMessage>>();
  const Channel<OnlineServiceErrorMessage> serviceErrors =
      std::make_shared<MessageChannel<OnlineServiceErrorMessage>>();
  const Channel<ConnectStatus> connectStatus = std::make_shared<MessageChannel<ConnectStatus>>();
  const Channel<ReconnectMessage> reconnects = std::make_shared<MessageChannel<ReconnectMessage>>();
  const Channel<DoorStateChangedEventMessage> doors =
      std::make_shared<MessageChannel<DoorStateChangedEventMessage>>();  // where there are some
  const Channel<LobbyListFetchedMessage> lobbyLists =
      std::make_shared<BufferedMessageChannel<LobbyListFetchedMessage>>();
  AuthenticationServiceFacade authentication;
  LobbyServiceFacade lobbies;
};

class ApplicationController final : public Component, public INetworkObject {
 public:
  // The one of the match that is being prepared or played; none in the menus. Others ask for it from their start on.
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

// Ends networked play on this device: whatever of it still stands leaves, and the lobby with it. Harmless in the menus.
void DestroyNetworkObjects();

}  // namespace warfleet::network
