/*
 * Shows the player's rank and scores, and lets the player change name and captain in two popups.
 * Both popups work the same way: they store the change on the device, raise Changed so that the
 * profile redraws, and then send it to the online account. If the account refuses, they put the
 * old value back and raise Changed again. Being offline isn't a failure, so the local change
 * stays. The profile must initialise the popups before it opens them, because they use the
 * services it passes on. Each popup ignores a second request while one is being saved.
 */
#include "screens/profile_panel.h"

#include "core/i_loc_table.h"
#include "core/services.h"
#include "data/model/data_provider.h"
#include "engine/base/device.h"
#include "engine/base/log.h"
#include "engine/files/preferences.h"
#include "engine/objects/fields.h"
#include "engine/ui/text_input.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"
#include "ui/destruction_ranker.h"
#include "ui/figure.h"
#include "ui/message_box.h"
#include "ui/player_info.h"

namespace warfleet::screens {

static const RegisterComponents<InputNamePopupPanelController, CaptainSelectionItemController, CaptainSelectorPanel,
                                ProfilePanelScreenController>
    registered;

// The flag is cleared before anything can fail and set again in the last line. Whether the game is
// offline, the player isn't signed in or a call throws, it stays at 0. Being offline or signed out
// ends the task normally, so the callers treat it as success; an exception tells them to undo the
// change.
Task<> IdentityPopup::UpdateAccount() {
  constexpr int timeoutInMs = 10000;
  constexpr const char* key = "SETNAME";
  constexpr int notSent = 0, sent = 1;  // a name that wasn't sent is sent at the next start of the game
  Preferences::Current().Set(key, notSent);
  const bool isConnected = co_await warfleet::Services::Current().internet->IsReachable(timeoutInMs);
  IAuthentication& authentication = *warfleet::Services::Current().authentication;
  if (!isConnected || !authentication.IsSignedIn()) co_return;

  co_await Services().data.CloudSave();
  // The name and captain are read after the waits, so what is sent is what the game holds now.
  // With the name "Ann" and a captain called "Bo", the account gets "Ann#Bo". This is why Cleaned
  // removes "#" from what the player types.
  const data::GameModel& game = Services().data.GetGameModel();
  // The leaderboard also shows the captain, but stores only a name, so the captain becomes part of the name.
  co_await authentication.SetPlayerName(game.PlayerName + "#" + game.PlayerLoadout->CaptainName());
  Preferences::Current().Set(key, sent);
}

void InputNamePopupPanelController::AddFields(Fields& fields) {
  fields.Add("charlieImage", charlieImage).Child("Window/Who/Captain/Portrait");
  fields.Add("inputField", inputField).Child("Window/Who/Field/Name");
  fields.Add("applyBtn", applyBtn).Child("Window/Who/Field/Save");
  fields.Add("spinner", spinner).Child("Window/Who/Field/Save/Spinner");
  fields.Add("btnLabel", btnLabel).Child("Window/Who/Field/Save/Label");
  fields.Operation("ApplyName", [this] { ApplyName(); });
  fields.Operation("Cancel", [this] { Cancel(); });
}

void InputNamePopupPanelController::OnInitialise() {
  // Enter in the field and the Save button both lead to ApplyName, which is why that method has to
  // guard against running twice.
  Listen(inputField->Submitted(), [this] { ApplyName(); });
  if (!Device::Current().isHandheld) return;
  constexpr float aboveKeyboard = 60;  // a phone's keyboard covers the lower half of the screen
  ui::Rect& window = ui::Rect::Of(GameObject().Child("Window"));
  window.top = aboveKeyboard;
  window.Changed();
}

static constexpr const char* wasAskedKey = "NAMEASKED";

// OnPresenting sets this mark whenever the popup is shown, so opening it from the profile also
// counts as having asked, even if the player cancels.
bool InputNamePopupPanelController::ShouldAsk() { return Preferences::Current().Int(wasAskedKey) == 0; }

void InputNamePopupPanelController::OnPresenting() {
  Preferences::Current().Set(wasAskedKey, 1);
  const data::GameModel& game = Services().data.GetGameModel();
  charlieImage->SetSprite(ui::PortraitOf(game.PlayerLoadout->CaptainName()));
  // The popup can be closed and opened again while a name is still being sent. The field then
  // keeps what the player typed instead of being overwritten.
  if (!_isSaving) inputField->SetText(data::DisplayName(game.PlayerName));
  inputField->Begin();
}

void InputNamePopupPanelController::Close() {
  GameObject().SetActive(false);
  _closed.Raise();
}

// Also used to undo a change. Listeners redraw from the game model, so the name is stored there
// before the event is raised.
void InputNamePopupPanelController::SetName(const std::string& name) {
  Services().data.GetGameModel().PlayerName = name;
  Services().data.SaveGame();
  _changed.Raise();
}

// Removes "#", which separates player and captain in the account's name, and spaces at both ends.
static std::string Cleaned(std::string name) {
  // "#" goes first, so that a space in front of it is trimmed too: "Ann #" becomes "Ann " and then
  // "Ann". For "  RedBeard ", first is 2 and last is 9, which gives 8 characters from position 2.
  // A name made up of spaces has no first character; it must be caught here, because substr would
  // throw for npos.
  std::erase(name, '#');
  const size_t first = name.find_first_not_of(' ');
  const size_t last = name.find_last_not_of(' ');
  return first == std::string::npos ? "" : name.substr(first, last - first + 1);
}

// Needs no confirmation from the caller: an empty or unchanged name just closes the popup, without
// saving or contacting the account. The old name is copied, not referenced, because SetName
// overwrites it and the undo needs it.
Task<> InputNamePopupPanelController::ApplyName() {
  if (_isSaving) co_return;
  const std::string before = Services().data.GetGameModel().PlayerName;
  const std::string name = Cleaned(inputField->GetText());
  // The field was filled with the display name, so the input is compared with that form and not
  // with the stored name.
  if (name.empty() || name == data::DisplayName(before)) {
    Close();
    co_return;
  }

  SetSaving(true);
  SetName(name);
  try {
    co_await UpdateAccount();
  } catch (const std::exception& exception) {
    log::Exception(exception, "The name could not be changed");
    // The stored name goes back first, so that the profile is right again by the time the message
    // appears.
    SetName(before);
    ui::MessageBox::Tell(texts::Find("ScreensScene/TryAgain"));
  }
  SetSaving(false);
  Close();
}

void InputNamePopupPanelController::SetSaving(bool isSaving) {
  _isSaving = isSaving;
  btnLabel->SetActive(!isSaving);
  spinner->SetActive(isSaving);
  applyBtn->SetEnabled(!isSaving);
}

void CaptainSelectionItemController::AddFields(Fields& fields) {
  CanvasGroupButton::AddFields(fields);
  fields.Add("captainImage", captainImage).Child("Window/Image");
  fields.Add("captainName", captainName).Child("Name");
}

void CaptainSelectorPanel::AddFields(Fields& fields) {
  fields.Add("itemContainer", itemContainer).Child("Window/List/Content");
  fields.Add("captainItemPrefab", captainItemPrefab);
  fields.Add("figure", figure).Child("Window/Figure/Image");
  fields.Add("captainName", captainName).Child("Window/Name");
  fields.Add("description", description).Child("Window/Description");
  fields.Add("market", market).Child("Window/List/Content/Market");
  fields.Add("selectButton", selectButton).Child("Window/Select");
  fields.Add("atHelm", atHelm).Child("Window/AtHelm");
  fields.Add("spinner", spinner).Child("Window/Select/Spinner");
  fields.Add("label", label).Child("Window/Select/Label");
  fields.Operation("Select", [this] { Select(); });
  fields.Operation("GoToMarket", [this] { God().GotoShopScreen(); });
  fields.Operation("Cancel", [this] { Cancel(); });
}

// Rebuilds the cards each time, since the player may own more captains than before. A card's place
// and its captain's index differ as soon as a captain isn't owned: with captains 0, 3 and 5, the
// places are 0, 1 and 2, and Choose(1) selects captain 3. If the captain at the helm isn't among
// the cards, the first card is chosen.
void CaptainSelectorPanel::DisplayOwnedCaptains() {
  for (const Item& item : _items) item.button->GameObject().Remove();
  _items.clear();
  // With no captain chosen, the call of Choose below counts as a change, so the figure reacts
  // whenever the panel opens.
  _chosen = -1;

  const data::GameModel& game = Services().data.GetGameModel();
  size_t placeOfCurrent = 0;
  for (const auto& captain : game.Captains) {
    if (!captain->isOwned) continue;
    auto& button = Templates::Clone(*captainItemPrefab.root, *itemContainer).Get<CaptainSelectionItemController>();
    const size_t place = _items.size();
    button.Initialise(Services().soundPlayer, [this, place] { Choose(place); });
    button.captainImage->SetSprite(ui::PortraitOf(captain->nameStringKeyBase));
    button.captainName->SetText(Services().commonStrings.GetString(captain->nameStringKeyBase));
    if (captain->nameStringKeyBase == game.PlayerLoadout->CaptainName()) placeOfCurrent = place;
    _items.push_back({captain->index, &button});
  }

  // The market's card shares the container with the clones, so it has to be moved after they have
  // been added.
  market->MoveToFront();  // the last card
  if (!_items.empty()) Choose(placeOfCurrent);
}

// Takes a place in _items, not a captain's index. It only updates the display and _chosen; the
// loadout stays as it is until SaveCurrentItem. Pressing the selected card again doesn't repeat
// the figure's reaction.
void CaptainSelectorPanel::Choose(size_t place) {
  for (size_t i = 0; i < _items.size(); ++i) _items[i].button->SetIsSelected(i == place);
  const int before = _chosen;
  _chosen = _items[place].captain;
  const data::GameModel& game = Services().data.GetGameModel();
  const data::CaptainData& captain = *game.Captains.at(_chosen);
  figure->SetSprite(ui::PortraitOf(captain.nameStringKeyBase));
  if (_chosen != before) figure->GameObject().Get<ui::Figure>().React(ui::Figure::Reaction::Select);
  captainName->SetText(Services().commonStrings.GetString(captain.nameStringKeyBase));
  description->SetText(Services().commonStrings.GetString(captain.descriptionKeyBase));

  const bool isAtHelm = captain.nameStringKeyBase == game.PlayerLoadout->CaptainName();
  selectButton->GameObject().SetActive(!isAtHelm);
  atHelm->SetActive(isAtHelm);
}

// SaveCurrentItem turns exceptions of the standard kind into false, so the spinner and _isSaving
// are reset after a refusal too. The panel closes in either case.
Task<> CaptainSelectorPanel::Select() {
  if (std::exchange(_isSaving, true)) co_return;
  spinner->SetActive(true);
  label->SetActive(false);
  const bool isSaved = co_await SaveCurrentItem();
  if (!isSaved) ui::MessageBox::Tell(texts::Find("ScreensScene/TryAgain"));
  spinner->SetActive(false);
  label->SetActive(true);
  _isSaving = false;
  Close();
}

// _chosen is read before the wait, so choosing another card while the account is updated doesn't
// affect what is saved. The previous captain is kept as an optional, so that a loadout without one
// can be restored as well.
Task<bool> CaptainSelectorPanel::SaveCurrentItem() {
  if (_chosen < 0) co_return false;
  data::DataProvider& data = Services().data;
  data::Loadout& loadout = *data.GetGameModel().PlayerLoadout;
  const std::optional<data::CaptainExoKey> before = loadout.CurrentCaptain;
  loadout.CurrentCaptain = data::CaptainExoKey(data.GetGameModel().Captains.at(_chosen)->nameStringKeyBase);
  data.SaveGame();
  _changed.Raise();

  // UpdateAccount also returns normally when offline, so the result is then true and the new
  // captain stays.
  try {
    co_await UpdateAccount();
    co_return true;
  } catch (const std::exception& exception) {
    log::Exception(exception, "The captain could not be changed");
    loadout.CurrentCaptain = before;
    data.SaveGame();
    _changed.Raise();
  }
  co_return false;
}

void ProfilePanelScreenController::AddFields(Fields& fields) {
  fields.Add("playerName", playerName).Child("Plate/Name");
  fields.Add("captainImage", captainImage).Child("Plate/Captain/Image");
  fields.Add("rank", rank).Child("Plate/Way/Ranks/Rank");
  fields.Add("nextRank", nextRank).Child("Plate/Way/Ranks/NextRank");
  fields.Add("xpBar", xpBar).Child("Plate/Way/Ranks/XPBar");
  fields.Add("currentXPString", currentXPString).Child("Plate/Way/Ranks/Missing");
  fields.Add("totalDamage", totalDamage).Child("Plate/Facts/Damage/Number");
  fields.Add("notorietyScore", notorietyScore).Child("Plate/Facts/Notoriety/Number");
  fields.Add("captainsPanel", captainsPanel);
  fields.Add("captainNamePopupPanel", captainNamePopupPanel);
  fields.Operation("OnClickNameEditBtn", [this] { Open(*captainNamePopupPanel); });
  fields.Operation("OnClickCaptainEditBtn", [this] { Open(*captainsPanel); });
}

// The popups belong to this screen, so it hands them its services itself. Both report changes
// through the same Refresh, which also runs when a change is undone.
void ProfilePanelScreenController::OnInitialise() {
  captainsPanel->Initialise(Services());
  captainNamePopupPanel->Initialise(Services());
  Listen(captainsPanel->Changed(), [this] { Refresh(); });
  Listen(captainNamePopupPanel->Changed(), [this] { Refresh(); });
}

// Does for a popup what showing a screen involves: the object is made active first, then
// OnPresenting fills it with current data.
void ProfilePanelScreenController::Open(ScreenController& popup) {
  popup.GameObject().SetActive(true);
  popup.OnPresenting();
}

void ProfilePanelScreenController::OnPresenting() { Refresh(); }

// Closes both popups, whether open or not, so that neither is still there when the profile is
// shown again.
void ProfilePanelScreenController::OnDismissing() {
  captainsPanel->Cancel();
  captainNamePopupPanel->Cancel();
}

void ProfilePanelScreenController::Refresh() {
  const data::GameModel& game = Services().data.GetGameModel();
  playerName->SetText(data::DisplayName(game.PlayerName));
  captainImage->SetSprite(ui::PortraitOf(game.PlayerLoadout->CaptainName()));
  ShowRank(game.LifetimeDestructionScore);
  totalDamage->SetText(ui::FormatCost(game.LifetimeDestructionScore));
  notorietyScore->SetText(texts::GroupDigits(static_cast<int64_t>(game.BattleWinScore())));
  // The header shows the player too, so it must follow a change of name or captain. It may not
  // exist, hence the check.
  if (ui::PlayerInfoPanelController* const header = ui::PlayerInfoPanelController::Instance()) header->UpdateInfo();
}

// Ranks count from 0, so with 10 ranks the highest is 9. It has no successor to show and no
// distance to measure, so the bar is full and the method returns before it asks for rank 10.
void ProfilePanelScreenController::ShowRank(int64_t score) {
  using ui::DestructionRanker;
  const int reached = DestructionRanker::CalculateRank(score);
  const bool isHighest = reached == DestructionRanker::NumOfRanks() - 1;
  rank->Show(reached);
  nextRank->GameObject().SetActive(!isHighest);
  if (isHighest) {
    xpBar->SetValue(1);
    currentXPString->SetText(texts::Find("ScreensScene/UI/ProfileScreen/HighestRank"));
    return;
  }

  nextRank->Show(reached + 1);
  const int64_t missing = DestructionRanker::CalculateXpToNextLevel(score);
  const int64_t required = DestructionRanker::CalculateLevelXP(reached);
  // The bar shows the part already achieved: with 300 missing of 1200 required, it stands at 1 -
  // 0.25 = 0.75. The conversion to double comes before the division, because dividing the integers
  // would give 0.
  xpBar->SetValue(1 - static_cast<float>(static_cast<double>(missing) / static_cast<double>(required)));
  currentXPString->SetText(texts::Fill(texts::Find("ScreensScene/UI/ProfileScreen/Missing"),
                                       {ui::FormatCost(missing), ui::FormatCost(required)}));
}

}  // namespace warfleet::screens
