/*
 * Shows the heckles of both sides in speech bubbles, and carries heckles, statistics and the
 * battle's length between the devices of a match. A heckle travels as an index. HecklePanel hands
 * the index of a pressed button to a callback, MatchTunnel passes indexes through the host, which
 * checks and counts them, and Hear() turns an index back into words for a HeckleMessage. In a coin
 * battle, ComputerHeckles connects the panel's callback straight to Hear() instead. The host sends
 * ledgers as they change and the length last, because a guest reports its statistics as ready when
 * the length arrives. Initialise() has to run before the panel can be opened.
 */
#include "network/match/heckles.h"

#include "battle/hulls/cruiser.h"
#include "battle/scene/battle_scene_god.h"
#include "battle/scene/battle_view.h"
#include "battle/scene/destruction_statistics.h"
#include "battle/scene/losses.h"
#include "battle/scene/ui_manager.h"
#include "core/string_tables.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "data/model/loadout.h"
#include "data/model/settings.h"
#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/widgets.h"
#include "network/match/match_scene.h"
#include "ui/panels.h"

namespace warfleet::network {

using battle::Faction;
using battle::TargetType;

static const RegisterComponents<HeckleMessage, HecklePanel, ComputerHeckles> registered;

void HeckleMessage::AddFields(Fields& fields) {
  fields.Add("message", message).Child("Words");
  fields.Add("hideTime", hideTime).Within(0.5, 60);
}

// Makes the bubble pop up again for each heckle, and hides it `hideTime` seconds after the last one.
void HeckleMessage::Say(const std::string& words) {
  message->SetText(words);
  GameObject().SetActive(false);
  GameObject().SetActive(true);
  // Each call captures its own number, so only the timer of the latest heckle hides the bubble.
  // With a hideTime of 5, heckles at 0 s and 3 s start timers for 5 s and 8 s. At 5 s the captured
  // 1 differs from _said, which is 2, and the second heckle stays until 8 s.
  GetScene().DeferReal(*this, hideTime, [this, said = ++_said] {
    if (said == _said) GameObject().SetActive(false);
  });
}

void HecklePanel::AddFields(Fields& fields) {
  fields.Add("panel", panel).Child("Panel");
  fields.Add("openButton", openButton).Child("Open");
  fields.Add("buttons", buttons);
  fields.Add("leftMessage", leftMessage).Child("LeftMessage");
  fields.Add("rightMessage", rightMessage).Child("RightMessage");
  fields.Operation("Toggle", [this] { Toggle(); });
}

// Returns an empty string for an index outside the list, which Hear() takes as nothing to show.
// The text comes from this device's own string table, so only the index has to be sent.
std::string HecklePanel::WordsOf(int heckle) const {
  const auto& heckles = _data->GetGameModel().Heckles;
  if (heckle < 0 || heckle >= static_cast<int>(heckles.size())) return {};
  return LocTableFactory::Instance()
      .LoadTable(LocTableFactory::TableName::HECKLES)
      .GetString(heckles[static_cast<size_t>(heckle)]->stringKeyBase);
}

void HecklePanel::Initialise(const data::DataProvider& data, battle::BattleView& view, std::function<void(int)> send) {
  _data = &data;
  _uiManager = &view.GetUIManager();
  panel->Initialise();
  Listen(_uiManager->SelectionChanged(), [this] { panel->Hide(); });
  // The panel can only be opened while navigation is enabled: not in menus, and not once a cruiser sinks.
  IBroadcastingFilter& mayOpen = view.NavigationButtonsFilter();
  // The handler keeps a reference to the filter, so the filter must live as long as this listener.
  Listen(mayOpen.PotentialMatchChange(), [this, &mayOpen] {
    openButton->SetInteractable(mayOpen.IsMatch());
    if (!mayOpen.IsMatch()) panel->Hide();
  });
  // This also silences the opponent if the player has switched heckles off, because Hear() ignores
  // everything while the object is inactive.
  GameObject().SetActive(data.GetSettingsManager().HecklesAllowed());
  InitialiseButtons(send);
}

// Each button sends one heckle, and works only once in a battle.
void HecklePanel::InitialiseButtons(const std::function<void(int)>& send) {
  // A loadout without chosen heckles counts as an empty list, which hides all the buttons.
  const std::vector<int> chosen = _data->GetGameModel().PlayerLoadout->CurrentHeckles.value_or(std::vector<int>());
  for (size_t i = 0; i < buttons.size(); ++i) {
    ui::Button& button = *buttons[i];
    button.GameObject().SetActive(i < chosen.size());
    if (i >= chosen.size()) continue;
    button.GameObject().Child("Label").Get<ui::Text>().SetText(WordsOf(chosen[i]));
    // The handler copies `send` and the index, because `chosen` is gone by the time the button is
    // pressed.
    Listen(button.Clicked(), [this, &button, send, heckle = chosen[i]] {
      send(heckle);
      button.SetInteractable(false);
      panel->Hide();
    });
  }
}

void HecklePanel::Toggle() {
  if (panel->TargetState() == ui::PanelState::Shown) {
    panel->Hide();
  } else {
    // Comes before Show(), because a change of selection hides the panel. The other way round,
    // closing the details could close the panel that has just been opened.
    _uiManager->HideItemDetails();
    panel->Show();
  }
}

void HecklePanel::Hear(int heckle, Faction speaker) {
  // Before Initialise() there is no list to look in, so a heckle that arrives early is dropped.
  const std::string words = _data ? WordsOf(heckle) : "";
  if (words.empty() || !GameObject().IsActive()) return;
  (speaker == Faction::Blues ? leftMessage : rightMessage)->Say(words);
}

void HecklePanel::ShowAIBotHeckle() {
  if (botHecklesCount == 0) return;
  // Counts the attempt even if Hear() shows nothing, for example because heckles are switched off.
  --botHecklesCount;
  Hear(Random::Shared().Below(static_cast<int>(_data->GetGameModel().Heckles.size())), Faction::Reds);
}

void ComputerHeckles::AddFields(Fields& fields) {
  fields.Add("battleScene", battleScene).Child(".");
  fields.Add("panel", panel);
  fields.Add("losses", losses);
}

void ComputerHeckles::OnCreated() {
  Listen(battleScene->Begun(), [this] { Begin(); });
}

void ComputerHeckles::Begin() {
  battle::Battle& battle = battleScene->GetBattle();
  if (battle.Context().rules.mode != GameMode::CoinBattle) return;
  // Has to come before Initialise(), which deactivates the panel again if the settings don't allow
  // heckles.
  panel->GameObject().SetActive(true);
  panel->Initialise(data::ApplicationModelProvider::ApplicationModel().GetDataProvider(), battleScene->GetView(),
                    [this](int heckle) { panel->Hear(heckle, Faction::Blues); });
  // _lastHeckleAt starts at 0, so the computer is also silent for the first 40 seconds on the
  // clock. If buildings are lost at 30, 45, 80 and 90 s, it heckles at 45 and 90 s: 80 is only 35
  // s after the last heckle. Losses during the silence are not made up for later.
  Listen(losses->BuildingLost(), [this] {
    constexpr double silenceInS = 40;
    const double now = GetScene().GetClock().Time();
    if (now - _lastHeckleAt < silenceInS) return;
    _lastHeckleAt = now;
    panel->ShowAIBotHeckle();
  });
}

// The position in this list is the index into both arrays of a Ledger. Both devices must use the
// same order, and the length must match the arrays' size of 4. The played time is missing here
// because it is sent separately.
static constexpr TargetType Counted[] = {TargetType::Aircraft, TargetType::Ships, TargetType::Cruiser,
                                         TargetType::Buildings};

void Put(Writer& writer, const Ledger& ledger) {
  for (const int count : ledger.counts) Put(writer, count);
  for (const int value : ledger.values) Put(writer, value);
}

// Must read in the order in which Put() writes: four counts, then four values.
void Take(Reader& reader, Ledger& ledger) {
  for (int& count : ledger.counts) Take(reader, count);
  for (int& value : ledger.values) Take(reader, value);
}

// Messages name a player's side by whether it is the left one (Blues) or the right one (Reds).
static Faction SideOf(bool isOnLeft) { return isOnLeft ? Faction::Blues : Faction::Reds; }
static bool IsOnLeft(Faction side) { return side == Faction::Blues; }

// The lambdas run on the devices that receive the message.
MatchTunnel::MatchTunnel(NetworkObject& object, Match& match, MatchScore& score, Listeners listeners)
    : NetworkBehaviour(object),
      _match(match),
      _score(score),
      _listeners(std::move(listeners)),
      _heckleToHost(*this, [this](int heckle) { Heckle(heckle, Object().Get<Mirror>().SideOfSender()); }),
      _heckleToGuests(*this, [this](int heckle, bool isOnLeft) { _listeners.heckled(heckle, SideOf(isOnLeft)); }),
      _ledgerToGuests(*this, [this](bool isOnLeft, const Ledger& ledger) { ApplyLedger(SideOf(isOnLeft), ledger); }),
      _lengthToGuests(*this, [this](float seconds) { ApplyDecision(seconds); }),
      _connectionEvents(std::make_shared<NetworkedMessageChannel<ConnectionEventMessage>>(object)) {
  _connectionEvents->Subscribe(Handler<const ConnectionEventMessage&>::Of<&MatchTunnel::OnConnectionEvent>(*this));
  score.Watch(match.GetBattle());
  // A guest doesn't act on a sinking cruiser itself, but waits for the host's length in
  // ApplyDecision().
  if (!IsHost()) return;
  for (battle::Cruiser* const cruiser : {&match.GetBattle().Mine(), &match.GetBattle().Theirs()})
    Listen(cruiser->Destroyed(), [this](const auto&) { OnCruiserSunk(); });
}

void MatchTunnel::OnCruiserSunk() {
  // Sends the final ledgers before the length. Otherwise a guest would report its statistics as
  // ready while the last losses were still missing.
  Sample();
  log::Message("Left Destruction Score: " + std::to_string(_score.Of(Faction::Blues).TotalScore()) +
               " Right Destruction Score: " + std::to_string(_score.Of(Faction::Reds).TotalScore()));
  _lengthToGuests.Send(_score.Of(Faction::Blues).Of(TargetType::PlayedTime).GetPlayedTime());
  _listeners.statisticsReady();
}

// Uses the host's length of the battle if it is plausible, so that both players see the same length.
void MatchTunnel::ApplyDecision(float seconds) {
  const float own = _match.SecondsPlayed();
  // If this device has counted 300 s, it accepts anything from 150 to 600 s: 310 is kept, while
  // 1000 becomes 600.
  const float plausible = std::clamp(seconds, own / 2, own * 2);
  MatchScore::SetPlayedTime(plausible);
  _listeners.statisticsReady();
}

// Stores this player's statistics, as the host has counted them.
void MatchTunnel::ApplyLedger(Faction side, const Ledger& ledger) {
  // The host sends the ledgers of both sides to every guest, so each guest skips the one that
  // isn't its own.
  if (side != _match.GetBattle().Mine().GetFaction()) return;
  // Throws before anything is stored, so an impossible ledger leaves the statistics as they were.
  // Match catches the exception and drops the device that sent it.
  CheckIsPossible(ledger);
  for (size_t i = 0; i < std::size(Counted); ++i)
    battle::DestructionStatistics::Last().Set(Counted[i], ledger.counts[i], ledger.values[i]);
}

void MatchTunnel::CheckIsPossible(const Ledger& ledger) const {
  // Checked before the sum, in which a negative value could hide one that is too large: -500 and
  // 900 would pass as 400.
  if (std::ranges::min(ledger.counts) < 0 || std::ranges::min(ledger.values) < 0)
    throw Malformed("a negative destruction score");

  // The start value makes the sum 64 bits wide. Four values near the largest int add up to about
  // 8.6 billion, which would overflow an int.
  const int64_t total = std::accumulate(std::begin(ledger.values), std::end(ledger.values), int64_t{0});
  if (total > _score.MaxWorthOf(_match.GetBattle().Theirs().GetFaction()))
    throw Malformed("the destruction score is more than the fleet was worth");
}

void MatchTunnel::OnConnectionEvent(const ConnectionEventMessage& message) {
  log::Message(message.PlayerName + ": " + NameOf(message.ConnectStatus));
  _listeners.opponentHasLeft();
}

// A guest doesn't show its own heckle at once. The host works out the side from the sender, and
// the heckle appears when it comes back through _heckleToGuests.
void MatchTunnel::SendHeckle(int heckle) {
  if (IsHost()) {
    Heckle(heckle, Faction::Blues);
  } else {
    _heckleToHost.Send(heckle);
  }
}

// Ignores further heckles once a player has sent three. The game has only three buttons for them, and each works once.
void MatchTunnel::Heckle(int heckle, Faction speaker) {
  constexpr int maxPerBattle = 3;
  static const int numOfHeckles = static_cast<int>(data::ShopCatalogue::Heckles().size());
  int& shouts = _shouts[static_cast<int>(speaker)];
  // An invalid index is ignored without using up one of the three heckles.
  if (heckle < 0 || heckle >= numOfHeckles || shouts == maxPerBattle) return;
  ++shouts;
  _heckleToGuests.Send(heckle, IsOnLeft(speaker));
  _listeners.heckled(heckle, speaker);
}

static Ledger LedgerOf(const battle::DestructionStatistics& player) {
  Ledger ledger;
  for (size_t i = 0; i < std::size(Counted); ++i) {
    ledger.counts[i] = static_cast<int>(player.Of(Counted[i]).GetTotalDestroyed());
    ledger.values[i] = static_cast<int>(player.Of(Counted[i]).GetTotalDamageInCredits());
  }
  return ledger;
}

// Sends the statistics whenever they change, because a guest can't ask for them after the host has left.
void MatchTunnel::Sample() {
  // Compares each side with what was last sent for it, so a change on one side doesn't resend the
  // other. _told starts with zeros, so nothing is sent for a player who hasn't destroyed anything
  // yet. A ledger holds totals rather than increases, and the guest simply overwrites its old
  // numbers.
  for (const Faction side : {Faction::Blues, Faction::Reds}) {
    const Ledger ledger = LedgerOf(_score.Of(side));
    Ledger& told = _told[static_cast<int>(side)];
    if (ledger == told) continue;

    told = ledger;
    _ledgerToGuests.Send(IsOnLeft(side), ledger);
  }
}

}  // namespace warfleet::network
