// What the publisher's edition adds to the harbour: an invitation to friends, and other games of the house.
#pragma once

#include <string>

#include "ui/buttons.h"

namespace warfleet::data {
class DataProvider;
}

namespace warfleet::screens {

// Friends are invited in the way of the channel; on the desktop the words for it are put on the clipboard. The first
// time brings a coat of paint that nobody sells. Gives the answer for the player.
std::string InviteFriends(data::DataProvider& data);

// Asks whether to do so. By itself this happens once after each login until that has brought its paint, and not before
// the player has seen something of the game.
void OpenInvitation();
void OpenInvitationOnce();

// Asks whether to invite friends. Its mark is gone once it was opened.
class LumoActivityButton final : public ui::CanvasGroupButton {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;

 protected:
  void OnClicked() override;

 private:
  SceneObject* redPoint = nullptr;
};

// Leads to a page on the net. Without an address it is not there.
class LumoOpenUrl : public ui::CanvasGroupButton {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  std::string url;

 protected:
  void OnClicked() override;
};

// To another game of the house, which brings coupons twice.
class LumoMoreGameButton final : public LumoOpenUrl {
 public:
  static constexpr int reward = 6, mostRewards = 2;
  void AddFields(Fields& fields) override;
  std::string game;

 protected:
  void OnClicked() override;
};

}  // namespace warfleet::screens
