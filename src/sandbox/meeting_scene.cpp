// Connects two running games in the same way as before a match, and checks that their messages arrive.
#include "core/services.h"
#include "engine/app.h"
#include "engine/base/log.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"
#include "network/meeting/application_controller.h"
#include "network/meeting/popups.h"
#include "network/service/relay_link.h"

namespace warfleet::sandbox {

using namespace network;

class MeetingGod final : public Component {
 public:
  void OnStart() override { Meet(); }

 private:
  static constexpr int frames = 30;
  static MatchServices& Services() { return ApplicationController::Instance()->Services(); }

  // Tries both ways to reach the opponent: through the relay, and directly.
  Task<> Meet() {
    MatchServices& services = Services();
    if (!services.service.IsConnected()) {
      log::Message("No online service is set (WARFLEET_SERVICE), so there are no opponents to find.");
      co_return;  // the scene stays open, because its messages can be tried out without a service
    }
    try {
      const std::string name = co_await SignIn();
      co_await FindOrOpenLobby();
      ConnectionMethodLobby method(services.lobbies, *services.localLobby, services.connection, services.service,
                                   services.profileManager, name);
      co_await Connect(method);
      co_await Talk("through the relay");
      services.connection.route = {.port = Port()};  // no longer through the relay
      co_await Talk("directly");
      co_await services.lobbies.EndTracking();
    } catch (const std::exception& exception) {
      log::Exception(exception, "The test of the connection failed");
    }
    Application::AskToQuit();
  }

  Task<> Connect(ConnectionMethodBase& method) {
    if (Services().localUser->IsHost()) {
      co_await method.SetupHostConnectionAsync();
      Services().lobbies.BeginTracking();
    } else {
      co_await method.SetupClientConnectionAsync();
    }
  }

  // Returns the player's name.
  Task<std::string> SignIn() {
    MatchServices& services = Services();
    const bool isAuthorized = co_await services.authentication.EnsurePlayerIsAuthorized();
    if (!isAuthorized) throw std::runtime_error("the player is not signed in");
    const std::string name = services.profileManager.Profile();
    log::Message(name + " is player " + services.service.PlayerId());
    services.localUser->SetID(services.service.PlayerId());
    services.localUser->SetDisplayName(name);
    services.localLobby->AddUser(services.localUser);
    co_return name;
  }

  // Returns the port for the direct connection. Both games derive it from the ID of their lobby.
  uint16_t Port() const {
    const std::string& lobby = Services().lobbies.CurrentOnlineLobby()->Id;
    return static_cast<uint16_t>(20000 + std::hash<std::string>()(lobby) % 10000);
  }

  Task<> FindOrOpenLobby() {
    constexpr float pauseInS = 0.5f;
    constexpr int searchesOfOthers = 8;
    // Profiles before M open a lobby at once. The others look for it first, so that two players don't both open one.
    const bool opensAtOnce = Services().profileManager.Profile() < "M";
    const int searchesBeforeOpening = opensAtOnce ? 0 : searchesOfOthers;
    for (int searches = 1;; ++searches) {
      if (co_await JoinLobby()) co_return;
      const bool mayOpen = searches > searchesBeforeOpening;
      if (mayOpen && co_await OpenLobby()) co_return;
      co_await GetScene().RealSeconds(*this, pauseInS);
    }
  }

  Task<bool> JoinLobby() {
    MatchServices& services = Services();
    constexpr int placesOfOpponent = 1;
    const LobbyOrder newestFirst{.Index = DataIndex::None, .IsAscending = false};
    const LobbyQuery query{.AvailableSlots = placesOfOpponent, .Orders = {newestFirst}};
    const std::optional<std::vector<Lobby>> lobbies = co_await services.lobbies.QueryLobbyListAsync(query);
    if (!lobbies) co_return false;
    for (const Lobby& lobby : *lobbies) {
      if (!lobby.ValueOf("RelayJoinCode")) continue;
      const std::optional<Lobby> joined = co_await services.lobbies.TryJoinLobbyAsync(lobby.Id);
      if (!joined) continue;
      log::Message("joined " + joined->Name);
      services.lobbies.SetRemoteLobby(*joined);
      co_return true;
    }
    co_return false;
  }

  Task<bool> OpenLobby() {
    MatchServices& services = Services();
    const DataMap hostData = services.localUser->GetDataForOnlineServices();
    const std::string name = services.profileManager.Profile() + "'s lobby";
    const std::optional<Lobby> created = co_await services.lobbies.TryCreateLobbyAsync(
        name, ConnectionMethodBase::MaxConnectedPlayers, /*isPrivate=*/false, hostData, /*lobbyData=*/{});
    if (!created) co_return false;
    log::Message("opened " + created->Name);
    services.localUser->SetIsHost(true);
    services.lobbies.SetRemoteLobby(*created);
    co_return true;
  }

  Task<> Talk(std::string routeInWords) {
    const bool isHost = Services().localUser->IsHost();
    return isHost ? TalkToGuest(std::move(routeInWords)) : TalkToHost(std::move(routeInWords));
  }

  Task<> TalkToGuest(std::string routeInWords) {
    const std::unique_ptr<Host> host = HostMatch(Services().service, Services().connection.route);
    std::unique_ptr<Link> link;
    while (!link && host->GetState() == Link::State::Open) {
      link = host->Accept();
      co_await GetScene().NextFrame(*this);
    }
    if (!link) throw std::runtime_error("no guest joined: " + host->Reason());

    co_await ExchangeFrames(*link, std::move(routeInWords));
    while (link->GetState() == Link::State::Open) co_await GetScene().NextFrame(*this);
    log::Message("the guest left: " + link->Reason());
  }

  // Closes the connection first, to check that the host notices.
  Task<> TalkToHost(std::string routeInWords) {
    const std::unique_ptr<Link> link = JoinMatch(Services().service, Services().connection.route);
    co_await ExchangeFrames(*link, std::move(routeInWords));
    link->Close("that was all");
  }

  // Sends a numbered message in each frame, and logs how many have arrived from the other side.
  Task<> ExchangeFrames(Link& link, std::string routeInWords) {
    int heard = 0;
    std::string message;
    const auto listen = [&] {
      while (link.Receive(message)) {
        if (message != "frame " + std::to_string(heard))
          throw std::runtime_error("heard " + message + " after " + std::to_string(heard) + " frames");
        ++heard;
      }
    };
    for (int sent = 0; sent < frames; ++sent) {
      link.Send("frame " + std::to_string(sent));
      listen();
      co_await GetScene().NextFrame(*this);
    }
    while (heard < frames && link.GetState() == Link::State::Open) {
      listen();
      co_await GetScene().NextFrame(*this);
    }
    listen();  // the last messages may arrive together with the close
    log::Message("heard " + std::to_string(heard) + " frames " + routeInWords);
  }
};

static const RegisterComponents<MeetingGod> registered;

}  // namespace warfleet::sandbox
