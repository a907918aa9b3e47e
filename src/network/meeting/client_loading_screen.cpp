/*
 * Shows the players' names and loading progress. Begin() must come first: it finds this player's
 * bar and shows the screen, and SetProgress() then moves every bar by this device's progress
 * alone.
 */
#include "network/meeting/client_loading_screen.h"

#include "data/model/game_model.h"
#include "engine/objects/component_type.h"
#include "engine/objects/fields.h"
#include "engine/ui/graphics.h"
#include "engine/ui/widgets.h"

namespace warfleet::network {

static const RegisterComponents<PlayerProgressBar, ClientWarfleetLoadingScreen> registered;

void PlayerProgressBar::AddFields(Fields& fields) {
  fields.Add("bar", bar).Child("Bar");
  fields.Add("playerName", playerName).Child("Name");
}

void ClientWarfleetLoadingScreen::AddFields(Fields& fields) { fields.Add("bars", bars); }

void ClientWarfleetLoadingScreen::Begin(const PersistentPlayerRuntimeCollection& players, uint64_t ownId) {
  // Stops at the shorter list, so spare bars or players are skipped.
  for (size_t i = 0; i < std::min(bars.size(), players.Count()); ++i) {
    bars[i]->playerName->SetText(data::DisplayName(players[i].playerName));
    if (players[i].playerNetworkId == ownId) _own = i;
  }
  GameObject().SetActive(true);
  SetProgress(0);
}

void ClientWarfleetLoadingScreen::SetProgress(float share) {
  constexpr float almost = 0.9f;
  // At a share of 0.5 the own bar shows 0.5 and the other 0.45; at 1 the other stops at 0.9.
  for (size_t i = 0; i < bars.size(); ++i) bars[i]->bar->SetValue(i == _own ? share : almost * share);
}

}  // namespace warfleet::network
