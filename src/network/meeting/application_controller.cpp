/*
 * Keeps the services of one search and its match alive across scene changes, and takes them down
 * again. OnCreated() builds them, OnStart() connects the quit message and the quit check, and
 * End() undoes both. Quitting from a lobby takes two rounds: the check first refuses and starts to
 * leave the lobby, then the program is asked again a frame later and may quit once the lobby's ID
 * is empty.
 */
#include "network/meeting/application_controller.h"

#include "core/services.h"
#include "engine/app.h"
#include "engine/base/log.h"
#include "engine/objects/component_type.h"
#include "engine/objects/fields.h"
#include "engine/objects/scenes.h"
#include "network/meeting/connection_manager.h"

namespace warfleet::network {

static const RegisterComponents<ApplicationController> registered;
static ApplicationController* s_instance = nullptr;

// Members are built in the order of their declaration, so the header must keep the channels and
// lobby objects above the facades that receive them here.
MatchServices::MatchServices(OnlineService& service, UpdateRunner& updateRunner)
    : service(service),
      updateRunner(updateRunner),
      authentication(*warfleet::Services::Current().authentication, serviceErrors),
      signIn(*warfleet::Services::Current().authentication),
      lobbies(service, updateRunner, localLobby, localUser, lobbyLists, serviceErrors) {}

ApplicationController* ApplicationController::Instance() { return s_instance; }

void ApplicationController::AddFields(Fields& fields) {
  fields.Add("updateRunner", _updateRunner).Child("UpdateRunner");
}

void ApplicationController::OnCreated() {
  _services.emplace(OnlineService::Current(), *_updateRunner);
  // Set after the services exist, because Services() dereferences them without a check.
  s_instance = this;
}

void ApplicationController::OnStart() {
  _subscriptions.Add(
      _services->quit->Subscribe(Handler<const QuitApplicationMessage&>::Of<&ApplicationController::QuitGame>(*this)));
  // The check captures this object, so End() must remove it before the object goes.
  Application::QuitChecks()[this] = [this] { return OnWantToQuit(); };
  for (SceneObject* const object : {&GameObject(), &_updateRunner->GameObject()}) Scenes::Current().Keep(*object);
}

// Ends the search or match if the menus are open, which only happens after an error. Otherwise, the player would stay
// in the lobby.
void ApplicationController::ShowFrame(float) {
  if (Scenes::Current().IsLoaded("ScreensScene")) EndNetworkedPlay();
}

// Leaves the lobby before the program quits. Otherwise the opponent would wait there for a player who has gone.
bool ApplicationController::OnWantToQuit() {
  if (_services->localLobby->LobbyID().empty()) return true;
  LeaveBeforeQuit();
  return false;
}

Task<> ApplicationController::LeaveBeforeQuit() {
  try {
    _services->lobbies.EndTracking();  // sends the request at once; OnlineService gives it time to arrive
  } catch (const std::exception& exception) {
    log::Exception(exception);
  }
  // Lets the refused quit check return before the next one is asked for. A failure above doesn't
  // stop the quitting.
  co_await GetScene().NextFrame(*this);
  Application::AskToQuit();
}

void ApplicationController::QuitGame(const QuitApplicationMessage&) { Application::AskToQuit(); }

// Can run twice, from DestroyNetworkObject() and then OnRemoved(), so each step must bear
// repetition. The instance is cleared only if no newer controller has replaced it.
void ApplicationController::End() {
  Application::QuitChecks().erase(this);
  _subscriptions.Dispose();
  if (_services) _services->lobbies.EndTracking();
  if (s_instance == this) s_instance = nullptr;
}

void ApplicationController::OnRemoved() { End(); }

void ApplicationController::DestroyNetworkObject() {
  End();
  GameObject().Remove();
}

void DestroyNetworkObjects() {
  // The controller comes before UpdateRunner, because its services hold a reference to the runner.
  for (const char* const name : {"PvPBootManager", "ApplicationController", "ConnectionManager", "PopupPanelManager",
                                 "UIMessageManager", "OnlineServicesUIHandler", "UpdateRunner"}) {
    SceneObject* const object = Scenes::Current().FindObject(name);
    if (!object) continue;
    if (INetworkObject* const part = object->Find<INetworkObject>()) {
      part->DestroyNetworkObject();
    } else {
      object->Remove();
    }
  }
}

}  // namespace warfleet::network
