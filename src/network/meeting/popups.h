// Messages for the player about online services and connections, shown over every scene.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/objects/template.h"
#include "engine/ui/graphics.h"
#include "engine/ui/widgets.h"
#include "network/meeting/application_controller.h"

namespace warfleet::network {

// A popup with a title and a message. If the player can't close it, it shows a spinner until Hide() is called.
class PopupPanel final : public Component {
 public:
  void SetupPopupPanel(const std::string& titleText, const std::string& mainText, bool closeableByUser,
                       std::function<void()> onClick = nullptr);
  void Hide();
  bool IsDisplaying() const { return _isDisplaying; }

  void AddFields(Fields& fields) override;
  void OnCreated() override;

 private:
  ui::Text* titleText = nullptr;
  ui::Text* mainText = nullptr;
  ui::Button* confirmButton = nullptr;
  SceneObject* loadingSpinner = nullptr;
  std::function<void()> _onClick;
  bool _isDisplaying = false;
};

class PopupManager final : public Component, public INetworkObject {
 public:
  // Logs an error and returns null if there is no PopupManager.
  static PopupPanel* ShowPopupPanel(const std::string& titleText, const std::string& mainText,
                                    bool closeableByUser = true, std::function<void()> onClick = nullptr);
  void DestroyNetworkObject() override { GameObject().Remove(); }

  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void OnStart() override;
  void OnRemoved() override;

 private:
  PopupPanel& GetNextAvailablePopupPanel();
  Template<PopupPanel> popupPanel;
  std::vector<PopupPanel*> _popupPanels;
};

// Tells the player about errors of the online services.
class OnlineServicesUIHandler final : public Component {
 public:
  void OnStart() override;
  void OnRemoved() override { _subscriptions.Dispose(); }

 private:
  void ServiceErrorHandler(const OnlineServiceErrorMessage& error);
  void HandleLobbyError(const OnlineServiceErrorMessage& error);
  DisposableGroup _subscriptions;
};

class ConnectionStatusMessageUIManager final : public Component, public INetworkObject {
 public:
  void DestroyNetworkObject() override;
  void OnStart() override;
  void OnRemoved() override { _subscriptions.Dispose(); }

 private:
  void OnConnectStatus(const ConnectStatus& status);
  void OnReconnectMessage(const ReconnectMessage& message);
  DisposableGroup _subscriptions;
  Ref<PopupPanel> _currentReconnectPopup;
};

}  // namespace warfleet::network
