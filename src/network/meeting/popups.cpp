#include "network/meeting/popups.h"

#include <fmt/format.h>

#include "engine/component_type.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/scenes.h"
#include "engine/templates.h"
#include "engine/ui/rect.h"

namespace warfleet::network {

static const RegisterComponents<PopupPanel, PopupManager, OnlineServicesUIHandler, ConnectionStatusMessageUIManager>
    registered;
static PopupManager* s_instance = nullptr;

void PopupPanel::AddFields(Fields& fields) {
  fields.Add("titleText", titleText).Child("Window/Title");
  fields.Add("mainText", mainText).Child("Window/Message");
  fields.Add("confirmButton", confirmButton).Child("Window/Buttons/Confirm");
  fields.Add("loadingSpinner", loadingSpinner).Child("Window/Spinner");
  fields.Operation("Close", [this] {
    if (confirmButton->GameObject().IsActive()) confirmButton->Click();
  });
}

void PopupPanel::OnCreated() {
  Listen(confirmButton->Clicked(), [this] {
    const std::function<void()> onClick = _onClick;
    Hide();
    if (onClick) onClick();
  });
}

void PopupPanel::SetupPopupPanel(const std::string& title, const std::string& text, bool closeableByUser,
                                 std::function<void()> onClick) {
  titleText->SetText(title);
  mainText->SetText(text);
  confirmButton->GameObject().SetActive(closeableByUser);
  loadingSpinner->SetActive(!closeableByUser);
  _onClick = std::move(onClick);
  _isDisplaying = true;
  GameObject().SetActive(true);
}

void PopupPanel::Hide() {
  _onClick = nullptr;
  _isDisplaying = false;
  GameObject().SetActive(false);
}

void PopupManager::AddFields(Fields& fields) { fields.Add("popupPanel", popupPanel); }

void PopupManager::OnCreated() {
  if (s_instance) throw std::runtime_error("Invalid state, instance is not null");
  s_instance = this;
}
void PopupManager::OnStart() { Scenes::Current().Keep(GameObject()); }
void PopupManager::OnRemoved() {
  if (s_instance == this) s_instance = nullptr;
}

PopupPanel* PopupManager::ShowPopupPanel(const std::string& titleText, const std::string& mainText,
                                         bool closeableByUser, std::function<void()> onClick) {
  if (!s_instance) {
    log::Error("No PopupPanel instance found. Cannot display message: " + titleText + ": " + mainText);
    return nullptr;
  }
  PopupPanel& panel = s_instance->GetNextAvailablePopupPanel();
  panel.SetupPopupPanel(titleText, mainText, closeableByUser, std::move(onClick));
  return &panel;
}

// A new one always lies over those that are shown, a little aside.
PopupPanel& PopupManager::GetNextAvailablePopupPanel() {
  constexpr int offset = 30, mostOffset = 200;
  const auto last = std::find_if(_popupPanels.rbegin(), _popupPanels.rend(),
                                 [](const PopupPanel* panel) { return panel->IsDisplaying(); });
  if (last != _popupPanels.rbegin()) return **last.base();
  const float aside = static_cast<float>(offset * static_cast<int>(_popupPanels.size()) % mostOffset);
  SceneObject& object = Templates::Clone(*popupPanel.root, GameObject());
  object.Child("Window").Get<ui::Rect>().SetOffset({aside, -aside});
  return *_popupPanels.emplace_back(&object.Get<PopupPanel>());
}

void OnlineServicesUIHandler::OnStart() {
  Scenes::Current().Keep(GameObject());
  ApplicationController* const controller = ApplicationController::Instance();
  if (!controller) return;
  _serviceErrors = controller->Services().serviceErrors;
  _serviceErrors->Subscribe(
      Handler<const OnlineServiceErrorMessage&>::Of<&OnlineServicesUIHandler::ServiceErrorHandler>(*this));
}

void OnlineServicesUIHandler::OnRemoved() {
  if (_serviceErrors)
    _serviceErrors->Unsubscribe(
        Handler<const OnlineServiceErrorMessage&>::Of<&OnlineServicesUIHandler::ServiceErrorHandler>(*this));
}

void OnlineServicesUIHandler::ServiceErrorHandler(const OnlineServiceErrorMessage& error) {
  switch (error.AffectedService) {
    case Service::Authentication:
      PopupManager::ShowPopupPanel("Authentication Error",
                                   error.Message + " \n tip: You can still use the Direct IP connection option.");
      break;
    case Service::Lobby: HandleLobbyError(error); break;
  }
}

void OnlineServicesUIHandler::HandleLobbyError(const OnlineServiceErrorMessage& error) {
  int reason = 0;
  try {
    if (error.OriginalException) std::rethrow_exception(error.OriginalException);
  } catch (const ServiceError& failure) {
    reason = failure.Reason;
  } catch (...) {
  }
  constexpr const char* failed = "Failed to join Lobby";
  switch (reason) {
    case ServiceError::Validation:
      PopupManager::ShowPopupPanel("Validation Error",
                                   "Validation check failed on Lobby. Is the join code correctly formatted?");
      break;
    case ServiceError::LobbyNotFound:
      PopupManager::ShowPopupPanel("Lobby Not Found",
                                   "Requested lobby not found. The join code is incorrect or the lobby has ended.");
      break;
    case ServiceError::Conflict:
      log::Error("Got service error " + error.Message +
                 " with LobbyConflict. Possible conflict cause: Trying to play with two builds on the same machine. "
                 "Please change profile in-game or use "
                 "command line arg '-AuthProfile someName' to set a different auth profile.\n");
      PopupManager::ShowPopupPanel(failed,
                                   "Failed to join Lobby due to a conflict. If trying to connect two local builds to "
                                   "the same lobby, they need to have "
                                   "different profiles. See logs for more details.");
      break;
    case ServiceError::LobbyFull:
      PopupManager::ShowPopupPanel(failed, "Lobby is full and can't accept more players.");
      break;
    case ServiceError::NoOpenLobbies:
      PopupManager::ShowPopupPanel(failed, "No accessible lobbies are currently available for quick-join.");
      break;
    case ServiceError::Unauthorized:
      PopupManager::ShowPopupPanel("Lobby error", "Received HTTP error 401 Unauthorized from Lobby Service.");
      break;
    case ServiceError::RequestTimedOut:
      PopupManager::ShowPopupPanel("Lobby error", "Received HTTP error 408 Request timed out from Lobby Service.");
      break;
    default: break;
  }
}

void ConnectionStatusMessageUIManager::OnStart() {
  Scenes::Current().Keep(GameObject());
  ApplicationController* const controller = ApplicationController::Instance();
  if (!controller) return;
  MatchServices& services = controller->Services();
  _subscriptions.Add(services.connectStatus->Subscribe(
      Handler<const ConnectStatus&>::Of<&ConnectionStatusMessageUIManager::OnConnectStatus>(*this)));
  _subscriptions.Add(services.reconnects->Subscribe(
      Handler<const ReconnectMessage&>::Of<&ConnectionStatusMessageUIManager::OnReconnectMessage>(*this)));
}

void ConnectionStatusMessageUIManager::DestroyNetworkObject() {
  _subscriptions.Dispose();
  GameObject().Remove();
}

void ConnectionStatusMessageUIManager::OnConnectStatus(const ConnectStatus& status) {
  constexpr const char *failed = "Connection Failed", *disconnected = "Disconnected From Host";
  const auto show = [](const std::string& title, const std::string& text) {
    PopupManager::ShowPopupPanel(title, text);
    log::Message(title + text);
  };
  switch (status) {
    case ConnectStatus::Undefined:
    case ConnectStatus::Success:
    case ConnectStatus::UserRequestedDisconnect:
    case ConnectStatus::Reconnecting: return;
    case ConnectStatus::ServerFull:
      PopupManager::ShowPopupPanel(failed, "The Host is full and cannot accept any additional connections.");
      return;
    case ConnectStatus::LoggedInAgain:
      return show(failed,
                  "You have logged in elsewhere using the same account. If you still want to connect, select a "
                  "different profile by using the "
                  "'Change Profile' button.");
    case ConnectStatus::GenericDisconnect: return show(disconnected, "The connection to the host was lost.");
    case ConnectStatus::IncompatibleBuildType:
      return show(failed,
                  "Server and client builds are not compatible. You cannot connect a release build to a development "
                  "build or an in-editor session.");
    case ConnectStatus::HostEndedSession: return show(disconnected, "The host has ended the game session.");
    case ConnectStatus::StartHostFailed: return show(failed, "Starting host failed.");
    case ConnectStatus::StartClientFailed: return show(failed, "Starting client failed.");
    case ConnectStatus::Timeout:
    case ConnectStatus::ArenaTooDear: break;
  }
  log::Warning(fmt::format("New ConnectStatus {} has been added, but no connect message defined for it.",
                           static_cast<int>(status)));
}

void ConnectionStatusMessageUIManager::OnReconnectMessage(const ReconnectMessage& message) {
  if (message.CurrentAttempt == message.MaxAttempt) {
    if (_currentReconnectPopup) _currentReconnectPopup->Hide();
    _currentReconnectPopup = nullptr;
    return;
  }
  const std::string title = "Connection lost";
  const std::string text =
      fmt::format("Attempting to reconnect...\nAttempt {}/{}", message.CurrentAttempt + 1, message.MaxAttempt);
  if (_currentReconnectPopup) {
    _currentReconnectPopup->SetupPopupPanel(title, text, false);
  } else {
    _currentReconnectPopup = PopupManager::ShowPopupPanel(title, text, false);
  }
}

}  // namespace warfleet::network
