// What two players shout at each other in battle, and how one device tells the other of it and of the end.
#pragma once

#include <functional>

#include "battle/buildables/i_target.h"
#include "engine/scene_object.h"
#include "engine/template.h"
#include "engine/ui/graphics.h"
#include "network/stream.h"

namespace warfleet::data {
class DataProvider;
}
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

// A button opens the panel with the player's heckles. Each can be shouted once a battle.
class HecklePanel final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const data::DataProvider& data, battle::Faction mine, std::function<void(int)> send);
  void Toggle();
  // From either player, by its number in the list that both games have.
  void Hear(int heckle, battle::Faction speaker);

 private:
  std::string WordsOf(int heckle) const;
  ui::SlidingPanel* panel = nullptr;
  std::vector<ui::Button*> buttons;
  HeckleMessage *leftMessage = nullptr, *rightMessage = nullptr;
  const data::DataProvider* _data = nullptr;
};

// What the match says besides the battle itself.
class MatchTunnel final : public NetworkBehaviour {
 public:
  MatchTunnel(NetworkObject& object, Match& match, MatchScore& score, HecklePanel& heckles, std::function<void()> hasStatistics);
  void SendHeckle(int heckle);

 private:
  void SendResults();
  HecklePanel& _heckles;
  MatchScore& _score;
  const std::function<void()> _hasStatistics;  // those of this device's player are complete
  ServerCall<int> _shout;
  ClientCall<int, bool> _heard;                              // the host's own, or the guest's
  ClientCall<int, int, int, int, int, int, int, int, float> _results;  // counts and values of what the guest destroyed; his time
};

}  // namespace warfleet::network
