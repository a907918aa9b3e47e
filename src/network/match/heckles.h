// Heckles, which players send each other in battle, and the messages of a match that aren't part of the battle itself.
#pragma once

#include <functional>

#include "battle/buildables/i_target.h"
#include "engine/objects/scene_object.h"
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

// A speech bubble above the speaker's side of the sea.
class HeckleMessage final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Say(const std::string& words);

 private:
  ui::Text* message = nullptr;
  float hideTime = 5;
  int _said = 0;
};

// A button that opens the panel with the player's heckles. Each heckle can be sent once per battle. Opening the panel
// closes the item details, and vice versa.
class HecklePanel final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const data::DataProvider& data, battle::BattleView& view, std::function<void(int)> send);
  void Toggle();
  // Shows a heckle of either player. `heckle` is its index in a list that is the same in both games.
  void Hear(int heckle, battle::Faction speaker);
  // Shows a random heckle of the computer, at most botHecklesCount times.
  void ShowAIBotHeckle();

 private:
  void InitialiseButtons(const std::function<void(int)>& send);
  std::string WordsOf(int heckle) const;
  int botHecklesCount = 3;
  ui::SlidingPanel* panel = nullptr;
  ui::Button* openButton = nullptr;
  std::vector<ui::Button*> buttons;
  HeckleMessage *leftMessage = nullptr, *rightMessage = nullptr;
  const data::DataProvider* _data = nullptr;
  battle::UIManager* _uiManager = nullptr;
};

// Heckles in a coin battle, which players can fight against the computer when they find no opponent. The computer
// heckles when the player loses a building.
class ComputerHeckles final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;

 private:
  void Begin();
  battle::BattleSceneGod* battleScene = nullptr;
  HecklePanel* panel = nullptr;
  battle::Losses* losses = nullptr;
  double _lastHeckleAt = 0;
};

// What a player has destroyed: aircraft, ships, cruisers and buildings.
struct Ledger {
  int counts[4], values[4];
  bool operator==(const Ledger&) const = default;
};
void Put(Writer& writer, const Ledger& ledger);
void Take(Reader& reader, Ledger& ledger);

// Sends heckles, the players' statistics and the news that a player has left.
class MatchTunnel final : public NetworkBehaviour {
 public:
  struct Listeners {
    std::function<void(int heckle, battle::Faction speaker)> heckled;
    std::function<void()> statisticsReady;  // the battle is decided, and this player's statistics are complete
    std::function<void()> opponentHasLeft;
  };
  MatchTunnel(NetworkObject& object, Match& match, MatchScore& score, Listeners listeners);
  void SendHeckle(int heckle);
  void SayOpponentLeft(const std::string& playerName) {
    _connectionEvents->Publish({ConnectStatus::GenericDisconnect, playerName});
  }
  void Sample() override;

 private:
  void Heckle(int heckle, battle::Faction speaker);
  void OnCruiserSunk();
  void ApplyLedger(battle::Faction side, const Ledger& ledger);
  void CheckIsPossible(const Ledger& ledger) const;
  void ApplyDecision(float seconds);
  const Match& _match;
  MatchScore& _score;
  const Listeners _listeners;
  int _shouts[2] = {};   // number of heckles sent, by side; counted on the host
  Ledger _told[2] = {};  // each side's statistics, as last sent
  ServerCall<int> _heckleToHost;
  ClientCall<int, bool> _heckleToGuests;     // true: from the player on the left
  ClientCall<bool, Ledger> _ledgerToGuests;  // true: of the player on the left
  ClientCall<float> _lengthToGuests;         // sends the battle's length in seconds, once the battle is decided
  void OnConnectionEvent(const ConnectionEventMessage& message);
  const std::shared_ptr<NetworkedMessageChannel<ConnectionEventMessage>> _connectionEvents;
};

}  // namespace warfleet::network
