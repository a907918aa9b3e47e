// How far the players of a match have come: a bar for each, with his name.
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
  // Both take the same steps, but only the own device knows when it is there; the other one is when the battle begins.
  void SetProgress(float share);

 private:
  std::vector<PlayerProgressBar*> bars;  // from left to right
  size_t _own = 0;
};

}  // namespace warfleet::network
