/*
 * Turns service errors, connection changes and reconnection attempts into popups with translated
 * texts. Two handlers subscribe to the channels of the application controller when they start,
 * choose the words for each message and call the static PopupManager::ShowPopupPanel(). That call
 * goes through s_instance, so a manager must have been created before the first message; without
 * one, the text is only logged. The manager keeps its panels in stacking order and reuses hidden
 * ones, so a pointer to a panel outlives the popup that it was returned for.
 */
#include "network/meeting/popups.h"

#include <fmt/format.h>

#include "engine/base/log.h"
#include "engine/objects/component_type.h"
#include "engine/objects/fields.h"
#include "engine/objects/scenes.h"
#include "engine/objects/templates.h"
#include "engine/ui/rect.h"
#include "engine/ui/texts.h"

namespace warfleet::network {

static const RegisterComponents<PopupPanel, PopupManager, OnlineServicesUIHandler, ConnectionStatusMessageUIManager>
    registered;
// The one live manager, set in OnCreated() and cleared in OnRemoved(). Null before and after.
static PopupManager* s_instance = nullptr;

static std::string Words(const std::string& key) { return texts::Find("Common/Popups/" + key); }

void PopupPanel::AddFields(Fields& fields) {
  fields.Add("titleText", titleText).Child("Window/Title");
  fields.Add("mainText", mainText).Child("Window/Message");
  fields.Add("confirmButton", confirmButton).Child("Window/Buttons/Confirm");
  fields.Add("loadingSpinner", loadingSpinner).Child("Window/Spinner");
  // Closing goes through the button, so that the popup's callback runs as it does after a click.
  // While the button is inactive, the popup can't be closed this way.
  fields.Operation("Close", [this] {
    if (confirmButton->GameObject().IsActive()) confirmButton->Click();
  });
}

void PopupPanel::OnCreated() {
  Listen(confirmButton->Clicked(), [this] {
    // Copied because Hide() clears _onClick. Hiding comes before the callback, so that a popup
    // opened by the callback can reuse this panel without being hidden, or losing its own
    // callback, right afterwards.
    const std::function<void()> onClick = _onClick;
    Hide();
    if (onClick) onClick();
  });
}

// May also be called while the panel is visible, which replaces its texts and callback in place.
// The reconnection popup counts its attempts this way.
void PopupPanel::SetupPopupPanel(const std::string& title, const std::string& text, bool closeableByUser,
                                 std::function<void()> onClick) {
  titleText->SetText(title);
  mainText->SetText(text);
  // Shows either the button or the spinner: a popup that the player can't close stands for
  // something still in progress, and its owner has to call Hide().
  confirmButton->GameObject().SetActive(closeableByUser);
  loadingSpinner->SetActive(!closeableByUser);
  _onClick = std::move(onClick);
  // GetNextAvailablePopupPanel() goes by this flag when it looks for a free panel.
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
  // The check matters if a second manager was refused in OnCreated(): its removal must not clear
  // the pointer to the first.
  if (s_instance == this) s_instance = nullptr;
}

// Returns null if there is no manager, so callers that keep the result must check it. The panel
// stays in the manager's list and may show another popup once it has been hidden.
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

// Returns a panel that lies above all visible ones. New panels are slightly offset, so that those below can still be
// seen.
PopupPanel& PopupManager::GetNextAvailablePopupPanel() {
  constexpr int offset = 30, maxOffset = 200;
  size_t next = 0;
  for (size_t i = 0; i < _popupPanels.size(); ++i) {
    // Takes the place after the last visible panel, not the first free one. Example: if panels 0
    // and 2 of three are visible, next is 3 and a new panel is made, because panel 1 would lie
    // below panel 2. If only panel 0 is visible, panel 1 is reused.
    if (_popupPanels[i]->IsDisplaying()) next = i + 1;
  }
  if (next < _popupPanels.size()) return *_popupPanels[next];

  const int numOfPanels = static_cast<int>(_popupPanels.size());
  // Wraps around so that a tall stack doesn't wander off the screen. The fourth panel is moved by
  // 30 * 3 = 90, the eighth by 210 % 200 = 10.
  const auto aside = static_cast<float>(offset * numOfPanels % maxOffset);
  SceneObject& object = Templates::Clone(*popupPanel.root, GameObject());
  object.Child("Window").Get<ui::Rect>().SetOffset({aside, -aside});
  // Appended at the end, because the order of the list is taken as the order from bottom to top.
  return *_popupPanels.emplace_back(&object.Get<PopupPanel>());
}

void OnlineServicesUIHandler::OnStart() {
  Scenes::Current().Keep(GameObject());
  ApplicationController* const controller = ApplicationController::Instance();
  // Without a controller there are no channels to listen to, so this handler stays idle.
  if (!controller) return;
  _subscriptions.Add(controller->Services().serviceErrors->Subscribe(
      Handler<const OnlineServiceErrorMessage&>::Of<&OnlineServicesUIHandler::ServiceErrorHandler>(*this)));
}

void OnlineServicesUIHandler::ServiceErrorHandler(const OnlineServiceErrorMessage& error) {
  switch (error.AffectedService) {
    case Service::Authentication:
      PopupManager::ShowPopupPanel(Words("AuthenticationError"), error.Message + Words("AuthenticationTip"));
      break;
    case Service::Lobby: HandleLobbyError(error); break;
  }
}

// Returns one of ServiceError's reasons, or 0 if the service didn't cause the error.
static int ReasonOf(const OnlineServiceErrorMessage& error) {
  if (!error.OriginalException) return 0;
  try {
    // An exception_ptr can't be inspected directly, so the error is thrown again here and caught
    // by type. Nothing escapes: other exceptions also yield 0, which ends in the default case of
    // HandleLobbyError().
    std::rethrow_exception(error.OriginalException);
  } catch (const ServiceError& failure) {
    return failure.Reason;
  } catch (...) {
    return 0;
  }
}

void OnlineServicesUIHandler::HandleLobbyError(const OnlineServiceErrorMessage& error) {
  // Takes keys, not texts; Words() looks up both.
  const auto show = [](const char* title, const char* text) {
    PopupManager::ShowPopupPanel(Words(title), Words(text));
  };
  switch (ReasonOf(error)) {
    case ServiceError::Validation: return show("ValidationError", "ValidationErrorText");
    case ServiceError::LobbyNotFound: return show("LobbyNotFound", "LobbyNotFoundText");
    case ServiceError::LobbyFull: return show("LobbyFailed", "LobbyFull");
    case ServiceError::NoOpenLobbies: return show("LobbyFailed", "NoOpenLobbies");
    case ServiceError::Unauthorized: return show("LobbyError", "LobbyUnauthorized");
    case ServiceError::RequestTimedOut: return show("LobbyError", "LobbyTimedOut");
    case ServiceError::Conflict:
      // Also logged, since the popup has no room for the likely cause and its remedy, which
      // concern whoever runs two builds at once.
      log::Error(
          "Got service error " + error.Message +
          " with LobbyConflict. Possible conflict cause: Trying to play with two builds on the same machine. Please "
          "change profile in-game or use command line arg '-AuthProfile someName' to set a different auth profile.\n");
      return show("LobbyFailed", "LobbyConflict");
    default: return;  // nothing that the player could do anything about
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
  // Comes before the removal, because destroying the group wouldn't end the subscriptions, and the
  // channels would still hold handlers bound to this object.
  _subscriptions.Dispose();
  GameObject().Remove();
}

void ConnectionStatusMessageUIManager::OnConnectStatus(const ConnectStatus& status) {
  const std::string failed = Words("ConnectionFailed"), disconnected = Words("Disconnected");
  const auto show = [](const std::string& title, const std::string& text) {
    PopupManager::ShowPopupPanel(title, text);
    log::Message(title + text);
  };
  // Cases that return are done. Those that break, and values without a case, reach the warning
  // below and show no popup.
  switch (status) {
    case ConnectStatus::Undefined:
    case ConnectStatus::Success:
    case ConnectStatus::UserRequestedDisconnect:
    case ConnectStatus::Reconnecting: return;
    case ConnectStatus::ServerFull:
      PopupManager::ShowPopupPanel(failed, Words("HostFull"));
      return;  // not logged, because it is part of normal play
    case ConnectStatus::LoggedInAgain: return show(failed, Words("LoggedInAgain"));
    case ConnectStatus::GenericDisconnect: return show(disconnected, Words("HostLost"));
    case ConnectStatus::IncompatibleBuildType: return show(failed, Words("Incompatible"));
    case ConnectStatus::HostEndedSession: return show(disconnected, Words("HostEnded"));
    case ConnectStatus::StartHostFailed: return show(failed, Words("StartHostFailed"));
    case ConnectStatus::StartClientFailed: return show(failed, Words("StartClientFailed"));
    case ConnectStatus::Timeout:
    case ConnectStatus::ArenaTooDear: break;  // the matchmaking screen shows these, so here they are unexpected
  }
  log::Warning(fmt::format("New ConnectStatus {} has been added, but no connect message defined for it.",
                           static_cast<int>(status)));
}

void ConnectionStatusMessageUIManager::OnReconnectMessage(const ReconnectMessage& message) {
  // Example with MaxAttempt 3: the messages 0, 1 and 2 show the attempts 1, 2 and 3 of 3, and
  // message 3 takes the popup away.
  const bool hasEnded = message.CurrentAttempt == message.MaxAttempt;  // attempts are counted from 0
  if (hasEnded) {
    // Null if no attempt was announced before, or if there was no manager to show it.
    if (_currentReconnectPopup) _currentReconnectPopup->Hide();
    _currentReconnectPopup = nullptr;
    return;
  }
  const std::string title = Words("ConnectionLost");
  const std::string text = texts::Fill(
      Words("Reconnecting"), {std::to_string(message.CurrentAttempt + 1), std::to_string(message.MaxAttempt)});
  // The player gets a spinner and no button, so the popup stays until the final message hides it.
  constexpr bool closeableByUser = false;
  if (_currentReconnectPopup) {
    // Updates the open popup, as a new one for each attempt would pile up. If showing it failed,
    // the pointer is still null and the next attempt tries again.
    _currentReconnectPopup->SetupPopupPanel(title, text, closeableByUser);
  } else {
    _currentReconnectPopup = PopupManager::ShowPopupPanel(title, text, closeableByUser);
  }
}

}  // namespace warfleet::network
