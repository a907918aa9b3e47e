/*
 * Draws lucky cards, keeps them on a table until they are collected, and pays out what they are
 * worth. The uncollected cards, waiting times and totals live in the preferences, so a drawn card
 * outlasts the panel that shows it. LumoGachaStoreManager displays that state: ShowTable offers
 * the draws if the table is empty and otherwise deals the cards face down. Once all are turned
 * over, collecting empties the stored table and brings the draws back. ShowFrame polls for turned
 * cards and finished waits, because neither reports itself.
 */
#include "screens/card_draw.h"

#include <fmt/format.h>

#include "core/i_sound_players.h"
#include "data/content/static_sound_keys.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/base/random.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/texts.h"
#include "engine/ui/tween.h"
#include "publisher/game_setting.h"
#include "publisher/orb_sdk_manager.h"
#include "ui/figure.h"
#include "ui/message_box.h"

namespace warfleet::screens {

static const RegisterComponents<LumoGachaCard, LumoGachaStoreManager, LuckyCardsButton> registered;

// Uses the sound player that clickable elements share, and stays silent if there is none.
static void Play(const SoundKey& sound) {
  if (ISingleSoundPlayer* const player = ui::ElementWithClickSound::SharedSoundPlayer()) player->PlaySound(sound);
}
constexpr float RefreshIntervalInS = 0.25f;  // for waiting times and counts, which are read from the preferences
static data::Wallet& PlayersWallet() {
  return data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetWallet();
}

// A kind of card: what it pays, how likely it is, and the name of its picture.
struct Card {
  CardType type;
  int coupons;
  float probability;
  const char* picture;
};
// The probabilities add up to 1. Rows are looked up by type, so their order needn't follow
// CardType, but SetCard needs a row for each type that can be drawn.
constexpr Card Cards[] = {{CardType::Coupon6, 6, 0.58f, "shop-Coupon"},
                          {CardType::Coupon30, 30, 0.34f, "shop-Coupons2"},
                          {CardType::FreeAdFragment, 0, 0.01f, "shop-Fragment"},
                          {CardType::Coupon198, 198, 0.06f, "shop-Coupons3"},
                          {CardType::Coupon648, 648, 0.01f, "shop-Coupons4"}};

// Walks through the rows and takes each probability off the roll until the rest falls within a
// row. A roll of 0.925 leaves 0.345 after the first row and 0.005 after the second, which is below
// 0.01 and gives FreeAdFragment.
CardType CardDrawingSystem::CardAt(float roll) {
  for (const Card& card : Cards) {
    if (roll < card.probability) return card.type;
    roll -= card.probability;
  }
  // Reached if rounding leaves a small rest after the last row, for a roll just below 1.
  return CardType::Coupon648;
}

// Returns 0 for a fragment card, and also for a type that has no row.
int CardDrawingSystem::CouponsOf(CardType type) {
  const auto card = std::ranges::find(Cards, type, &Card::type);
  return card == std::end(Cards) ? 0 : card->coupons;
}

// Formats a time like "12/31/2026 23:59:59", in UTC.
static std::string FormatInUtc(CardDrawingSystem::Time time) {
  // Splits the time into a whole day and the rest of it. Until reads the text back in the same
  // order, month first, so the two formats must change together.
  const auto day = std::chrono::floor<std::chrono::days>(time);
  const std::chrono::year_month_day date(day);
  const std::chrono::hh_mm_ss hours(time - day);
  return fmt::format("{:02}/{:02}/{:04} {:02}:{:02}:{:02}", static_cast<unsigned>(date.month()),
                     static_cast<unsigned>(date.day()), static_cast<int>(date.year()), hours.hours().count(),
                     hours.minutes().count(), hours.seconds().count());
}

// Returns the time left until the time stored under this name. Returns 0 if that is missing or malformed, or if it is
// further away than the longest wait, because then the device's clock was wrong when the time was stored.
std::chrono::seconds CardDrawingSystem::Until(const char* name, std::chrono::hours longest, Time now) {
  using namespace std::chrono;
  const std::string text = Preferences::Current().Text(name);
  int month = 0, day = 0, fullYear = 0, hour = 0, minute = 0, second = 0;
  const int numRead = std::sscanf(text.c_str(), "%d/%d/%d %d:%d:%d", &month, &day, &fullYear, &hour, &minute, &second);
  // A text such as "12/31/2026" yields three numbers instead of six, and counts as no wait at all.
  if (numRead != 6) return seconds(0);

  const year_month_day date = year(fullYear) / month / day;
  // Refuses dates that don't exist, such as February 30.
  if (!date.ok()) return seconds(0);

  const seconds left = sys_days(date) + hours(hour) + minutes(minute) + seconds(second) - now;
  // If the longest wait is 24 hours, a time 5 hours ahead gives 5 hours, while one 30 hours ahead
  // or in the past gives 0.
  return left > longest ? seconds(0) : std::max(seconds(0), left);
}

// Names of preferences.
constexpr const char *CardsKey = "LumoGachaTable", *NumOfDrawsKey = "LumoPlayerGachaCount";
constexpr const char *CouponsWonKey = "LumoAllCouponCount", *FragmentsWonKey = "LumoFreeAdFragmentCount";  // totals

// The cards on the table are stored as digits, each of which is the number of a CardType.
static char DigitOf(CardType card) { return static_cast<char>('0' + static_cast<int>(card)); }

// Reads the table in the order in which the cards were drawn, and skips characters that stand for
// no card. The check relies on Coupon6 having the lowest number in CardType and FreeAdFragment the
// highest. These numbers are stored on players' devices, so renumbering the types would change
// cards that are already drawn.
std::vector<CardType> CardDrawingSystem::UncollectedCards() {
  std::vector<CardType> cards;
  for (const char digit : Preferences::Current().Text(CardsKey)) {
    const bool isCard = digit >= DigitOf(CardType::Coupon6) && digit <= DigitOf(CardType::FreeAdFragment);
    if (isCard) cards.push_back(static_cast<CardType>(digit - '0'));
  }
  return cards;
}

// Adds cards to those already on the table. The new cards, the count of draws and the caller's
// values go into one Set call, so a waiting time is stored together with the cards that caused it.
void CardDrawingSystem::Draw(int number, Preferences::Values others) {
  std::string cards = Preferences::Current().Text(CardsKey);
  for (int i = 0; i < number; ++i) cards += DigitOf(CardAt(Random::Shared().Uniform()));
  const int numOfDraws = Preferences::Current().Int(NumOfDrawsKey) + number;
  others[CardsKey] = cards;
  others[NumOfDrawsKey] = static_cast<double>(numOfDraws);
  Preferences::Current().Set(others);
}

void CardDrawingSystem::DrawOne(Time now) {
  // Does nothing during the wait, so callers needn't check the time themselves.
  if (TimeUntilOne(now).count() > 0) return;
  Draw(1, {{"LumoOneGachaNextTime", FormatInUtc(now + OneDrawInterval)}});
}

// Draws even during the wait, because an advert may stand in for it; callers decide whether a draw
// is due. A new wait begins only if the old one is over, so a draw for an advert doesn't push the
// next free one back.
void CardDrawingSystem::DrawTen(Time now) {
  Preferences::Values others;
  if (TimeUntilTen(now).count() == 0) others["LumoTenGachaNextTime"] = FormatInUtc(now + TenDrawInterval);
  Draw(10, std::move(others));
}

// Pays for all cards on the table, each times the multiplier: Coupon6 and Coupon30 collected with
// 2 give 12 + 60 = 72 coupons.
void CardDrawingSystem::Collect(int multiplier) {
  int coupons = 0, fragments = 0;
  for (const CardType card : UncollectedCards()) {
    coupons += multiplier * CouponsOf(card);
    fragments += multiplier * FragmentsOf(card);
  }

  const Preferences& preferences = Preferences::Current();
  const int couponsEverWon = preferences.Int(CouponsWonKey) + coupons;
  const int fragmentsEverWon = preferences.Int(FragmentsWonKey) + fragments;
  // Empties the table together with paying the coupons, so that no card can be collected twice.
  const Preferences::Values others{{CardsKey, std::string()},
                                   {CouponsWonKey, static_cast<double>(couponsEverWon)},
                                   {FragmentsWonKey, static_cast<double>(fragmentsEverWon)}};
  // Also called when the coupons add up to 0, as for a lone fragment card, because the emptied
  // table and the new totals are passed along here.
  PlayersWallet().AddCoupons(coupons, others);
}

void LumoGachaCard::AddFields(Fields& fields) {
  fields.Add("back", back).Child("Back");
  fields.Add("front", front).Child("Front");
  fields.Add("rare", rare).Child("Front/Rare");
  fields.Add("glow", glow).Child("Glow");
  fields.Add("picture", picture).Child("Front/Picture");
  fields.Add("number", number).Child("Front/Number");
  fields.Operation("Flip", [this] { Flip(); });
}

// Prepares the front while the card lies face down, so that Flip only has to swap the sides. The
// type must have a row in Cards, since the result of the search is used unchecked.
void LumoGachaCard::SetCard(CardType type) {
  const Card& drawn = *std::ranges::find(Cards, type, &Card::type);
  _cardType = type;
  _isFront = false;
  // Leaves the fragment card and the two largest coupon cards as rare, which are 8 in 100 draws.
  const bool isRare = type != CardType::Coupon6 && type != CardType::Coupon30;
  back->SetActive(true);
  front->SetActive(false);
  glow->SetActive(false);
  rare->SetActive(isRare);
  picture->SetSprite(pictures::Find(drawn.picture));
  number->SetText(std::to_string(std::max(1, drawn.coupons)));  // a card without coupons holds one scrap
  number->SetColour(isRare ? ui::Cream : ui::DarkInk);
}

Task<> LumoGachaCard::Flip() {
  // Marks the card as turned before the animation starts. A second click then does nothing, and
  // IsAnyFaceDown no longer counts this card although it is still moving.
  if (std::exchange(_isFront, true)) co_return;
  constexpr float halfTurnInS = 0.2f;
  constexpr Vector2 edgeOn{0.02f, 1.05f};
  Play(data::SoundKeys::UI::CardTurn);
  // Squeezes the card to a thin strip, swaps the sides while hardly anything of it is visible, and
  // widens it again.
  co_await ui::ScaleTo(GameObject(), edgeOn, halfTurnInS);
  back->SetActive(false);
  front->SetActive(true);
  // SetCard has left the rarity in the state of this object, so only rare cards glow.
  glow->SetActive(rare->IsActive());
  co_await ui::ScaleTo(GameObject(), {1, 1}, halfTurnInS);
}

static LumoGachaStoreManager* s_current = nullptr;
// Does nothing if no shop is switched on in the scene.
void LumoGachaStoreManager::OpenLumoShop(int64_t missingCoupons) {
  if (s_current) s_current->Open(missingCoupons);
}
void LumoGachaStoreManager::OnSwitchedOn() { s_current = this; }
void LumoGachaStoreManager::OnSwitchedOff() {
  // Leaves the pointer alone if another shop has taken over in the meantime.
  if (s_current == this) s_current = nullptr;
}

void LumoGachaStoreManager::AddFields(Fields& fields) {
  fields.Add("card", card);
  fields.Add("panel", panel).Child("Panel");
  fields.Add("title", title).Child("Panel/Window/Title");
  fields.Add("store", store).Child("Panel/Window/Store");
  fields.Add("table", table).Child("Panel/Window/Table");
  fields.Add("cards", cardGrid).Child("Panel/Window/Table/Place/Cards");
  fields.Add("doubleButton", doubleButton).Child("Panel/Window/Table/Buttons/Double");
  fields.Add("collectText", collectText).Child("Panel/Window/Table/Buttons/Collect/Sum/Label");
  fields.Add("oneGachaBtn", oneGachaBtn).Child("Panel/Window/Store/Draws/One/Draw");
  fields.Add("oneTimeText", oneTimeText).Child("Panel/Window/Store/Draws/One/Wait/All/Time");
  fields.Add("oneWait", oneWait).Child("Panel/Window/Store/Draws/One/Wait");
  fields.Add("tenGachaBtn", tenGachaBtn).Child("Panel/Window/Store/Draws/Ten/Draw");
  fields.Add("tenTimeText", tenTimeText).Child("Panel/Window/Store/Draws/Ten/Wait/All/Time");
  fields.Add("tenWait", tenWait).Child("Panel/Window/Store/Draws/Ten/Wait");
  fields.Add("tenText", tenText).Child("Panel/Window/Store/Draws/Ten/Text");
  fields.Add("advertMark", advertMark).Child("Panel/Window/Store/Draws/Ten/Draw/Icon");
  fields.Add("currentCouponNumber", currentCouponNumber).Child("Panel/Window/Purse/Number");
  fields.Add("getCouponNumber", getCouponNumber).Child("Panel/Window/Store/Facts/Won/Number");
  fields.Add("playerGachaCount", playerGachaCount).Child("Panel/Window/Store/Facts/Drawn/Number");
  fields.Add("fragmentCount", fragmentCount).Child("Panel/Window/Store/Facts/Fragments/Number");
  fields.Add("sum", sum).Child("Panel/Window/Table/Buttons/Collect/Sum");
  fields.Add("shine", shine).Child("Panel/Window/Shine");
  fields.Operation("Open", [this] { Open(); });
  fields.Operation("Close", [this] { Close(); });
  fields.Operation("FreeOneGacha", [this] { FreeOneGacha(); });
  fields.Operation("AdsTenGacha", [this] { AdsTenGacha(); });
  fields.Operation("Collect", [this] { Collect(); });
  fields.Operation("AdsDouble", [this] { DoubleCardsForAdvert(); });
}

// With adverts, players watch a video to draw ten cards. Without adverts the cards are free, but have a waiting time.
static bool HasAdverts() { return !publisher::GameSetting::Instance().IsNoAd(); }

void LumoGachaStoreManager::Open(int64_t missingCoupons) {
  const int64_t coupons = PlayersWallet().Balance(data::Currency::Coupons);
  // Starts the display at the balance, so that opening the panel doesn't count up from an old
  // number.
  _shownCoupons = static_cast<double>(coupons);
  // Stores the target instead of the gap, so the title can follow the balance: with 100 coupons
  // and 50 missing it is 150, and after a win of 30 the title asks for 20.
  _neededCoupons = coupons + missingCoupons;
  tenText->SetText(
      texts::Find(HasAdverts() ? "ScreensScene/UI/CardScreen/TenText" : "ScreensScene/UI/CardScreen/TenForFree"));
  panel->SetActive(true);
  ShowTable();
}

void LumoGachaStoreManager::Close() { panel->SetActive(false); }

static void ShowNoVideoMessage() { ui::MessageBox::Tell(texts::Find("ScreensScene/UI/CardScreen/NoVideo")); }

// Tells whether the shop has something to offer now: cards left on the table, or a draw that is
// due. With adverts this holds at any time, because an advert replaces the wait for ten cards.
bool LumoGachaStoreManager::HasCards() {
  const CardDrawingSystem::Time now = CardDrawingSystem::Now();
  return HasAdverts() || !CardDrawingSystem::UncollectedCards().empty() ||
         CardDrawingSystem::TimeUntilOne(now).count() == 0 || CardDrawingSystem::TimeUntilTen(now).count() == 0;
}

// Writes 3725 seconds as 1:02:05. The hours aren't split into days and can go beyond 23.
static std::string WaitingTime(std::chrono::seconds time) {
  const std::chrono::hh_mm_ss parts(time);
  return fmt::format("{}:{:02}:{:02}", parts.hours().count(), parts.minutes().count(), parts.seconds().count());
}

void LumoGachaStoreManager::ShowWaitTimes() {
  // The button and the waiting time take turns: one of them is visible, depending on whether any
  // time is left.
  const auto show = [](ui::CanvasGroupButton& button, SceneObject& wait, ui::Text& text, std::chrono::seconds time) {
    button.GameObject().SetActive(time.count() == 0);
    wait.SetActive(time.count() > 0);
    text.SetText(WaitingTime(time));
  };
  const CardDrawingSystem::Time now = CardDrawingSystem::Now();
  const bool hasAdverts = HasAdverts();
  // An advert replaces the waiting time for ten cards.
  const std::chrono::seconds untilTen = hasAdverts ? std::chrono::seconds(0) : CardDrawingSystem::TimeUntilTen(now);
  show(*oneGachaBtn, *oneWait, *oneTimeText, CardDrawingSystem::TimeUntilOne(now));
  show(*tenGachaBtn, *tenWait, *tenTimeText, untilTen);
  advertMark->SetActive(hasAdverts);
}

// Shows what the player has drawn and won so far.
void LumoGachaStoreManager::ShowRecord() {
  const Preferences& preferences = Preferences::Current();
  getCouponNumber->SetText(texts::GroupDigits(preferences.Int(CouponsWonKey)));
  playerGachaCount->SetText(texts::GroupDigits(preferences.Int(NumOfDrawsKey)));
  fragmentCount->SetText(texts::GroupDigits(preferences.Int(FragmentsWonKey)));
}

void LumoGachaStoreManager::ShowFrame(float) {
  if (!panel->IsActive()) return;
  const float deltaTime = GetScene().GetClock().UnscaledDeltaTime();  // game time stops during a video
  CountCoupons(deltaTime);
  // Notices the last card whether it was clicked singly or turned by FlipAllCard, as the cards
  // don't tell the shop. The sum and the label of the button then change.
  if (_wasAnyFaceDown != IsAnyFaceDown()) ShowNextStep();  // this also updates _wasAnyFaceDown

  _untilRefresh -= deltaTime;
  if (_untilRefresh > 0) return;
  _untilRefresh = RefreshIntervalInS;
  ShowWaitTimes();
  ShowRecord();
}

// Counts the displayed number of coupons up to the player's balance. A lower balance is shown immediately.
void LumoGachaStoreManager::CountCoupons(float deltaTime) {
  constexpr double sharePerSecond = 6;
  const auto balance = static_cast<double>(PlayersWallet().Balance(data::Currency::Coupons));
  // Covers a share of the remaining gap, so the count slows down near its end: from 100 to 400, a
  // frame of 0.05 seconds adds 300 * 6 * 0.05 = 90. The minimum of 1 makes sure that it arrives.
  const double step = std::max(1.0, (balance - _shownCoupons) * sharePerSecond * deltaTime);
  _shownCoupons = std::min(balance, _shownCoupons + step);
  currentCouponNumber->SetText(texts::GroupDigits(static_cast<int64_t>(_shownCoupons)));
}

// Shows the cards that are drawn but not collected yet, face down, or the buttons for drawing if there are none.
void LumoGachaStoreManager::ShowTable() {
  ShowTitle();
  // Loops over a copy of the list, because removing a child changes the original. The pointers in
  // _cards belong to these objects and are dropped with them.
  for (SceneObject* const old : std::vector(cardGrid->Children())) old->Remove();
  _cards.clear();
  _isFlipping = false;
  _valueMultiplier = 1;

  const std::vector<CardType> drawn = CardDrawingSystem::UncollectedCards();
  store->SetActive(drawn.empty());
  table->SetActive(!drawn.empty());
  // Brings the button back after DoubleCardsForAdvert has hidden it.
  doubleButton->SetActive(HasAdverts());
  Deal(drawn);
  // Must follow Deal, because the label and the sums depend on the new cards.
  ShowNextStep();
  ShowWaitTimes();
  ShowRecord();
}

void LumoGachaStoreManager::ShowTitle() {
  // Zero or negative once the player has enough coupons, or if the shop was opened without a
  // shortage; the usual title is shown then.
  const int64_t missing = _neededCoupons - PlayersWallet().Balance(data::Currency::Coupons);
  if (missing > 0) {
    title->SetText(texts::Fill(texts::Find("ScreensScene/UI/CardScreen/Missing"), {texts::GroupDigits(missing)}));
  } else {
    title->SetText(texts::Find("ScreensScene/UI/CardScreen/Title"));
  }
}

// Puts cards on the empty table, face down. A single card is shown larger.
void LumoGachaStoreManager::Deal(const std::vector<CardType>& drawn) {
  constexpr int cardsPerRow = 5;
  for (const CardType type : drawn) {
    _cards.push_back(&Templates::Clone(*card.root, *cardGrid).GetBelow<LumoGachaCard>());
    _cards.back()->SetCard(type);
  }
  const float size = drawn.size() == 1 ? 1.5f : 1;
  cardGrid->scale = {size, size};
  // Ten cards make two rows of five, and a single card gets one column and so stays centred on its
  // own. The lower bound keeps an empty table at one column.
  cardGrid->Get<ui::Grid>().columns = std::clamp(static_cast<int>(drawn.size()), 1, cardsPerRow);
  ui::Rect::Of(*cardGrid).Changed();
}

// Labels the button that calls Collect with what the next press will do: turn the cards over,
// collect them, or just close the table.
void LumoGachaStoreManager::ShowNextStep() {
  const bool isAnyFaceDown = IsAnyFaceDown();
  _wasAnyFaceDown = isAnyFaceDown;  // so that ShowFrame notices when the last card is turned over
  const char* next = "ScreensScene/UI/CardScreen/Collect";
  if (isAnyFaceDown) {
    next = _cards.size() == 1 ? "ScreensScene/UI/CardScreen/Turn" : "ScreensScene/UI/CardScreen/TurnAll";
  } else if (CardDrawingSystem::UncollectedCards().empty()) {
    next = "ScreensScene/UI/OkButton";  // an advert has doubled the cards, which also collected them
  }
  collectText->SetText(texts::Find(next));
  // ShowSum reads _wasAnyFaceDown, so these calls must come after it is updated.
  ShowSum("Coupons", CardDrawingSystem::CouponsOf);
  ShowSum("Fragments", CardDrawingSystem::FragmentsOf);
}

// Shows how many coupons or fragments the cards on the table are worth, once all of them are turned over.
void LumoGachaStoreManager::ShowSum(const char* kind, int (*worthOf)(CardType)) {
  int number = 0;
  // Adds up the cards on view, not the stored ones, which are already gone after doubling. With a
  // multiplier of 2, Coupon6 and Coupon30 show +72.
  for (const LumoGachaCard* const each : _cards) number += _valueMultiplier * worthOf(each->Type());
  SceneObject& purse = sum->Child(kind);
  // Stays hidden while a card is face down, since the sum would give it away.
  purse.SetActive(!_wasAnyFaceDown && number > 0);
  purse.Child("Number").Get<ui::Text>().SetText("+" + texts::GroupDigits(number));
}

void LumoGachaStoreManager::FreeOneGacha() {
  // A new draw has to wait until the table has been collected. DrawOne checks the waiting time
  // itself.
  if (!CardDrawingSystem::UncollectedCards().empty()) return;
  CardDrawingSystem::DrawOne(CardDrawingSystem::Now());
  ShowTable();
}

void LumoGachaStoreManager::AdsTenGacha() {
  if (!CardDrawingSystem::UncollectedCards().empty()) return;
  // An advert replaces the waiting time.
  const bool isReady = HasAdverts() || CardDrawingSystem::TimeUntilTen(CardDrawingSystem::Now()).count() == 0;
  if (!isReady) return;

  // The shop may be gone when the video ends. The cards are drawn all the same and lie on the
  // table the next time it opens; only the display is skipped.
  const auto draw = [self = Ref(*this)] {
    CardDrawingSystem::DrawTen(CardDrawingSystem::Now());
    if (self) self->ShowTable();
  };
  publisher::OrbSDKManager::Instance().ShowReward(draw, ShowNoVideoMessage);  // without adverts, draws immediately
}

// Returns false for an empty table.
bool LumoGachaStoreManager::IsAnyFaceDown() const {
  return std::any_of(_cards.begin(), _cards.end(), [](const LumoGachaCard* shown) { return !shown->IsFront(); });
}

// Turns the cards one after another without waiting for each to finish: a flip takes 0.4 seconds,
// but the next begins after 0.12, so the tenth card starts after 9 * 0.12 = 1.08 seconds.
// Meanwhile _isFlipping blocks collecting and doubling.
Task<> LumoGachaStoreManager::FlipAllCard() {
  constexpr float pauseInS = 0.12f;
  if (std::exchange(_isFlipping, true)) co_return;
  for (size_t i = 0; i < _cards.size(); ++i) {
    // Skips cards that the player has already turned by hand, without a pause for them.
    if (_cards[i]->IsFront()) continue;
    _cards[i]->Flip();
    co_await GetScene().RealSeconds(*this, pauseInS);
  }
  _isFlipping = false;
}

// Needs two presses for a fresh table: the first turns the cards over, the second pays for them.
// After doubling, the payment has already happened, and the press just clears the table.
void LumoGachaStoreManager::Collect() {
  if (_isFlipping) return;
  if (IsAnyFaceDown()) {
    FlipAllCard();
  } else {
    TakeCards(1);
    ShowTable();
  }
}

void LumoGachaStoreManager::TakeCards(int multiplier) {
  // After doubling, the stored table is empty, so the next press neither pays again nor repeats
  // the sound.
  if (CardDrawingSystem::UncollectedCards().empty()) return;
  CardDrawingSystem::Collect(multiplier);
  _valueMultiplier = multiplier;
  shine->Flare();
  Play(data::SoundKeys::UI::Purchase);
}

void LumoGachaStoreManager::DoubleCardsForAdvert() {
  if (_isFlipping) return;
  publisher::OrbSDKManager::Instance().ShowReward(
      [self = Ref(*this)] {
        // Pays nothing if the shop is gone. The cards remain on the stored table and can still be
        // collected later at their single value.
        if (!self) return;
        self->TakeCards(/*multiplier=*/2);  // leaves the cards on view until the next press
        self->doubleButton->SetActive(false);
        // Runs after TakeCards, so that the label and the sums reflect the doubled and already
        // collected cards.
        self->ShowNextStep();
        self->FlipAllCard();
      },
      ShowNoVideoMessage);
}

void LuckyCardsButton::AddFields(Fields& fields) {
  CanvasGroupButton::AddFields(fields);
  fields.Add("mark", mark).Child("New").Optional();
}

void LuckyCardsButton::ShowFrame(float deltaTime) {
  // The mark is optional, and without it there is nothing to refresh.
  if (!mark) return;
  _untilRefresh -= deltaTime;
  if (_untilRefresh > 0) return;
  _untilRefresh = RefreshIntervalInS;

  // Points out a free single card or cards left on the table. The draw of ten cards doesn't count
  // here.
  const bool isOneFree = CardDrawingSystem::TimeUntilOne(CardDrawingSystem::Now()).count() == 0;
  mark->SetActive(isOneFree || !CardDrawingSystem::UncollectedCards().empty());
}

void LuckyCardsButton::OnClicked() {
  CanvasGroupButton::OnClicked();
  LumoGachaStoreManager::OpenLumoShop();
}

}  // namespace warfleet::screens
