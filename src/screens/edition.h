// The publisher's additions to the harbour menu: invitations for friends, and links to the publisher's other games.
#pragma once

#include <string>

#include "ui/buttons.h"

namespace warfleet::data {
class DataProvider;
}

namespace warfleet::screens {

// Invites friends through the publisher's SDK; on the desktop, copies an invitation to the clipboard. The first
// invitation earns paint that the shop doesn't sell. Returns the message to show to the player.
std::string InviteFriends(data::DataProvider& data);

// Asks whether the player wants to invite friends.
void OpenInvitation();
// Returns whether to ask without being prompted: once after each login until the player has earned the paint, and never
// before the first real battle.
bool IsInvitationDue();

// Button that opens the invitation. Its mark disappears once the player has seen the invitation.
class LumoActivityButton final : public ui::CanvasGroupButton {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;

 protected:
  void OnClicked() override;

 private:
  SceneObject* redPoint = nullptr;
};

// Button that opens a web page. The button is hidden if it has no URL.
class LumoOpenUrl : public ui::CanvasGroupButton {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  std::string url;

 protected:
  void OnClicked() override;
};

// Button that opens the page of another game by the publisher. The first visits to each game earn coupons.
class LumoMoreGameButton final : public LumoOpenUrl {
 public:
  static constexpr int reward = 6, maxRewards = 2;
  void AddFields(Fields& fields) override;
  std::string game;

 protected:
  void OnClicked() override;
};

}  // namespace warfleet::screens
