/*
 * Lets the player page through the open arenas and start a match in the one on view. _index is
 * that arena and _direction the slide in progress. ShowArena sets both, ShowFrame moves the two
 * pictures until the slide ends, and UpdateValueStrings refreshes the texts and arrows at the
 * start and end of it. StartBattle goes through the checks in WhyRefused, may take a detour
 * through the name popup, which calls it again, and then stores the arena, saves the game and
 * loads the battle.
 */
#include "screens/arena_panel.h"

#include "core/fetchers.h"
#include "core/i_loc_table.h"
#include "core/services.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "data/model/online_start.h"
#include "engine/base/device.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/graphics.h"
#include "engine/ui/rect.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"
#include "screens/profile_panel.h"
#include "ui/message_box.h"

namespace warfleet::screens {

static const RegisterComponents<ArenaSelectPanelScreenController> registered;

void ArenaSelectPanelScreenController::AddFields(Fields& fields) {
  fields.Add("picture", picture).Child("Pictures/Picture");
  fields.Add("lastPicture", lastPicture).Child("Pictures/LastPicture");
  fields.Add("arenaName", arenaName).Child("Name/Label");
  fields.Add("costCoins", costCoins).Child("Cost/Sums/Coins/Number");
  fields.Add("costCredits", costCredits).Child("Cost/Sums/Credits/Number");
  fields.Add("freeEntry", freeEntry).Child("Cost/Sums/Free");
  fields.Add("prize", prize).Child("Prize");
  fields.Add("prizeCoins", prizeCoins).Child("Prize/Sums/Coins/Number");
  fields.Add("prizeCredits", prizeCredits).Child("Prize/Sums/Credits/Number");
  fields.Add("nextButton", nextButton).Child("Next");
  fields.Add("previousButton", previousButton).Child("Previous");
  fields.Add("battleButton", battleButton).Child("Battle");
  fields.Add("loadingSpinner", loadingSpinner).Child("Spinner");
  // Without a popup, StartBattle skips the question for the name.
  fields.Add("namePopup", namePopup).Optional();
  fields.Operation("ShowNext", [this] { ShowNext(); });
  fields.Operation("ShowPrevious", [this] { ShowPrevious(); });
  fields.Operation("StartBattle", [this] { StartBattle(); });
}

// Updates the open panel when the online service may have changed or closed the arena that the player is looking at.
void ArenaSelectPanelScreenController::OnInitialise() {
  Listen(Services().application.Online().Refreshed(), [this] {
    // StartBattle disables the button while the battle loads. Presenting the panel at that time
    // would enable it again and allow a second start.
    if (GameObject().IsActive() && battleButton->IsInteractable()) OnPresenting();
  });
}

void ArenaSelectPanelScreenController::OnPresenting() {
  // Cuts short a slide that is still running. With _direction at 0, UpdateValueStrings below can
  // enable the arrows again.
  _direction = 0;
  Place(*picture, 0);

  const data::GameModel& game = Services().data.GetGameModel();
  // Applies to the first opening only. Later the panel keeps the arena that the player last looked
  // at.
  if (_index < 0) _index = game.GameMap;
  // With 4 open arenas, an index of 5 becomes 3. At least one arena must be open, because clamp
  // needs an upper bound that isn't below the lower one.
  _index = std::clamp(_index, 0, game.NumOfOpenArenas() - 1);  // the online service may have closed the last arenas

  battleButton->SetInteractable(true);
  battleButton->GameObject().SetActive(true);
  loadingSpinner->SetActive(false);
  lastPicture->GameObject().SetActive(false);
  UpdateValueStrings();
}

static const Picture* PictureOf(int arena) {
  SpriteFetcher fetcher;
  return PvPArenaBackgroundSpriteProvider(fetcher).GetSpriteAsync(arena);
}

// Fills the panel for _index. The arrows also depend on _direction, so this must run again
// whenever a slide starts or ends.
void ArenaSelectPanelScreenController::UpdateValueStrings() {
  const data::GameModel& game = Services().data.GetGameModel();
  const data::Arena& arena = game.ArenaOf(data::ArenaAt(_index));
  picture->SetSprite(PictureOf(_index));
  arenaName->SetText(Services().screensStrings.GetString(data::ArenaNameKey(data::ArenaAt(_index))));

  const auto show = [](ui::Text& text, int sum) {
    text.SetText(texts::GroupDigits(sum));
    // The parent holds the whole entry of a currency, so the entry disappears and not just its
    // number.
    text.GameObject().Parent()->SetActive(sum > 0);  // only the currencies that are in play
  };
  // Uses the same comparison as WhyRefused: a player who owns exactly the cost can pay it.
  const auto showCost = [&show](ui::Text& text, int cost, int64_t owned) {
    show(text, cost);
    text.SetColour(owned < cost ? ui::Bad : ui::Cream);
  };
  showCost(*costCoins, arena.costcoins, game.Coins);
  showCost(*costCredits, arena.costcredits, game.Credits);
  freeEntry->SetActive(arena.costcoins == 0 && arena.costcredits == 0);
  show(*prizeCoins, arena.prizecoins);
  show(*prizeCredits, arena.prizecredits);
  prize->SetActive(arena.prizecoins > 0 || arena.prizecredits > 0);

  const bool isSliding = _direction != 0;
  nextButton->SetInteractable(!isSliding && _index < game.NumOfOpenArenas() - 1);
  previousButton->SetInteractable(!isSliding && _index > 0);
}

// Ignores an index outside the open arenas, so ShowNext and ShowPrevious can pass their neighbour
// unchecked. Calls during a slide are dropped, not queued.
void ArenaSelectPanelScreenController::ShowArena(int index) {
  const bool isSliding = _direction != 0;
  if (isSliding || index < 0 || index >= Services().data.GetGameModel().NumOfOpenArenas()) return;

  // The old picture and the direction both depend on the old _index, so they are set before it
  // changes.
  lastPicture->SetSprite(PictureOf(_index));
  lastPicture->GameObject().SetActive(true);
  _direction = index > _index ? 1 : -1;
  _slideTime = 0;
  _index = index;
  UpdateValueStrings();
  // Places both pictures at once, so that the new one doesn't appear in the middle first. The
  // argument is ignored, as ShowFrame takes its time from the clock.
  ShowFrame(0);
}

// Moves a picture to the right by a fraction of the panel's width.
void ArenaSelectPanelScreenController::Place(ui::Image& image, float share) {
  auto& rect = image.GameObject().Get<ui::Rect>();
  // Both pictures are measured by the parent of the current one, so they move by the same width.
  const float width = picture->GameObject().Parent()->Get<ui::Rect>().Size().x;
  // Opposite offsets move the picture without resizing it: at a width of 800 and a share of 0.25,
  // they are 200 and -200.
  rect.left = width * share;
  rect.right = -width * share;
  rect.Changed();
}

void ArenaSelectPanelScreenController::ShowFrame(float) {
  constexpr float slideInS = 0.3f;
  if (_direction == 0) return;

  _slideTime += GetScene().GetClock().UnscaledDeltaTime();
  const float progress = std::min(1.0f, _slideTime / slideInS);
  // Starts fast and slows down: halfway through the time, 1 - 0.5 * 0.5 = 0.75 of the way is done.
  const float eased = 1 - (1 - progress) * (1 - progress);
  const auto direction = static_cast<float>(_direction);
  // The pictures stay one width apart. With direction 1 and 0.75 done, the new one is at 0.25 and
  // the old one at -0.75.
  Place(*picture, direction * (1 - eased));
  Place(*lastPicture, -direction * eased);
  if (progress < 1) return;

  // Must come before UpdateValueStrings, which would otherwise keep the arrows disabled.
  _direction = 0;
  lastPicture->GameObject().SetActive(false);
  UpdateValueStrings();
}

bool ArenaSelectPanelScreenController::CanMeetPlayers(const data::DataProvider& data) {
  if (Device::Argument("-Host") || Device::Argument("-Join")) return true;
  return data.pvpServerAvailable && warfleet::Services::Current().authentication->IsSignedIn();
}

// Returns the key of the text that explains why the player can't start a match, or null if they can.
const char* ArenaSelectPanelScreenController::WhyRefused() const {
  if (!CanMeetPlayers(Services().data)) return "OfflineOnlySubtitle";

  const data::GameModel& game = Services().data.GetGameModel();
  const data::Arena& arena = game.ArenaOf(data::ArenaAt(_index));
  // The first reason wins, so a player who is short of both currencies is told about the credits.
  if (game.Credits < arena.costcredits) return "InsufficientCredits";
  if (game.Coins < arena.costcoins) return "InsufficientCoins";
  return nullptr;
}

// Opens the popup for the player's name, and starts the battle when it closes.
void ArenaSelectPanelScreenController::AskForName() {
  // The subscription ends before StartBattle runs, because StartBattle may ask again and subscribe
  // anew. It also repeats all the checks.
  _namePopupClosed = namePopup->Closed().Subscribe([this] {
    _namePopupClosed.End();
    StartBattle();
  });
  namePopup->GameObject().SetActive(true);
  namePopup->OnPresenting();
}

// Doesn't charge the entry fee yet, because players only pay it once the match has lasted long enough to count.
void ArenaSelectPanelScreenController::StartBattle() {
  const bool isSliding = _direction != 0;
  if (isSliding || !battleButton->IsInteractable()) return;
  if (const char* const reason = WhyRefused()) return ui::MessageBox::Tell(Services().screensStrings.GetString(reason));

  const bool needsName = namePopup && InputNamePopupPanelController::ShouldAsk();
  if (needsName) return AskForName();  // otherwise all players would have the same name

  // A disabled button makes further calls return early, until OnPresenting enables it again.
  battleButton->SetInteractable(false);
  battleButton->GameObject().SetActive(false);
  loadingSpinner->SetActive(true);
  // Set before saving, so that the panel starts at this arena after the next launch, too.
  Services().data.GetGameModel().GameMap = _index;
  Services().data.SaveGame();
  God().LoadPvPBattleScene();
}

}  // namespace warfleet::screens
