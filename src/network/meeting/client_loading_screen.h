// The loading screen of a match: a progress bar with a name for each player.
#pragma once

#include "engine/objects/scene_object.h"
#include "network/meeting/session_players.h"

namespace warfleet::ui {
class Slider;
class Text;
}  // namespace warfleet::ui

namespace warfleet::network {

class PlayerProgressBar final : public Component {
 public:
  void AddFields(Fields& fields) override;
  ui::Slider* bar = nullptr;
  ui::Text* playerName = nullptr;
};

class ClientWarfleetLoadingScreen final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Begin(const PersistentPlayerRuntimeCollection& players, uint64_t ownId);
  // Moves both bars. The opponent's bar stops short of the end, because this device doesn't know when the other one has
  // finished loading.
  void SetProgress(float share);

 private:
  std::vector<PlayerProgressBar*> bars;  // from left to right
  size_t _own = 0;
};

}  // namespace warfleet::network
