// What two players shout at each other in battle, and how one device tells the other of it and of the end.
#pragma once

#include <functional>

#include "battle/buildables/i_target.h"
#include "engine/objects/scene_object.h"
#include "engine/objects/template.h"
#include "engine/ui/graphics.h"
#include "network/meeting/networked_message_channel.h"

namespace warfleet::data {
class DataProvider;
}
namespace warfleet::battle {
class BattleSceneGod;
class BattleView;
class Losses;
class UIManager;
}  // namespace warfleet::battle
namespace warfleet::ui {
class Button;
class SlidingPanel;
}  // namespace warfleet::ui

namespace warfleet::network {

class Match;
class MatchScore;

// A speech bubble over one's own side of the sea.
class HeckleMessage final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Say(const std::string& words);

 private:
  ui::Text* message = nullptr;
  float hideTime = 5;
  int _said = 0;
};

// A button opens the panel with the player's heckles. Each can be shouted once a battle. It makes room for details, and
// they for it.
class HecklePanel final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const data::DataProvider& data, battle::BattleView& view, std::function<void(int)> send);
  void Toggle();
  // From either player, by its number in the list that both games have.
  void Hear(int heckle, battle::Faction speaker);
  // Any of all, from the computer's side. After a few it has said enough.
  void ShowAIBotHeckle();

 private:
  std::string WordsOf(int heckle) const;
  int botHecklesCount = 3;
  ui::SlidingPanel* panel = nullptr;
  ui::Button* openButton = nullptr;
  std::vector<ui::Button*> buttons;
  HeckleMessage *leftMessage = nullptr, *rightMessage = nullptr;
  const data::DataProvider* _data = nullptr;
  battle::UIManager* _uiManager = nullptr;
};

// Whoever fights the computer for want of another player can shout all the same, and is shouted at when he has lost
// something.
class ComputerHeckles final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;

 private:
  void Begin();
  battle::BattleSceneGod* battleScene = nullptr;
  HecklePanel* panel = nullptr;
  battle::Losses* losses = nullptr;
  double _latest = 0;
};

// What the match says besides the battle itself.
class MatchTunnel final : public NetworkBehaviour {
 public:
  struct Listeners {
    std::function<void(int heckle, battle::Faction speaker)> heckled;
    std::function<void()> hasStatistics;  // the battle is decided, and what this device's player has destroyed is known
    std::function<void()> opponentHasLeft;
  };
  MatchTunnel(NetworkObject& object, Match& match, MatchScore& score, Listeners listeners);
  void SendHeckle(int heckle);
  void SayOpponentLeft(const std::string& playerName) {
    _connections->Publish({ConnectStatus::GenericDisconnect, playerName});
  }
  void Sample() override;

 private:
  void Heckle(int heckle, battle::Faction speaker);
  struct Ledger {
    int counts[4], values[4];  // aircraft, ships, cruisers, buildings
    bool operator==(const Ledger&) const = default;
  };
  MatchScore& _score;
  const Listeners _listeners;
  int _shouts[2] = {};  // of each side, on the host
  ServerCall<int> _shout;
  ClientCall<int, bool> _heard;                                       // of the player on the left, or on the right
  Ledger _told[2] = {};                                               // of each side, as the guests know it
  ClientCall<bool, int, int, int, int, int, int, int, int> _results;  // of whom; counts and values of what he destroyed
  ClientCall<float> _decided;                                         // after how many seconds
  void OnConnectionEvent(const ConnectionEventMessage& message);
  const std::shared_ptr<NetworkedMessageChannel<ConnectionEventMessage>> _connections;
};

}  // namespace warfleet::network
