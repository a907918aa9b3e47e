#include "ui/player_info.h"

#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/objects/fields.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"
#include "ui/destruction_ranker.h"
#include "ui/figure.h"
#include "ui/message_box.h"

namespace warfleet::ui {

static const RegisterComponents<PlayerInfoPanelController> registered;
static PlayerInfoPanelController* s_instance = nullptr;
// The numbers that the panel showed last, for each data::Currency. A new panel continues from there.
static std::array<std::optional<double>, 3> s_shown;

PlayerInfoPanelController* PlayerInfoPanelController::Instance() { return s_instance; }

void PlayerInfoPanelController::AddFields(Fields& fields) {
  fields.Add("captainImage", captainImage).Child("Captain/Image");
  fields.Add("playerName", playerName).Child("Name");
  fields.Add("ranker", ranker).Child("Rank");
  fields.Add("coins", coins).Child("Purse/Coins/Number");
  fields.Add("credits", credits).Child("Purse/Credits/Number");
  fields.Add("coupons", coupons).Child("Purse/Coupons/Number");
  fields.Operation("ExplainMoney", [] { ExplainMoney(); });
}

void PlayerInfoPanelController::ExplainMoney() {
  if (MessageBoxBig* const box = MessageBoxBig::Current())
    box->ShowMessage(texts::Find("ScreensScene/ShopInfoTitle"), texts::Find("ScreensScene/ShopInfoText"));
}

void PlayerInfoPanelController::OnSwitchedOn() {
  s_instance = this;
  _openForInS = 0;
  StopListening();
  Listen(data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetWallet().Changed(),
         [this] { UpdateInfo(); });
  UpdateInfo();
}

void PlayerInfoPanelController::OnSwitchedOff() {
  StopListening();
  if (s_instance == this) s_instance = nullptr;
}

void PlayerInfoPanelController::UpdateInfo() {
  const data::DataProvider& data = data::ApplicationModelProvider::ApplicationModel().GetDataProvider();
  const data::GameModel& game = data.GetGameModel();
  playerName->SetText(data::DisplayName(game.PlayerName));
  captainImage->SetSprite(PortraitOf(game.PlayerLoadout->CaptainName()));
  ranker->DisplayRank(game.LifetimeDestructionScore);
  for (size_t currency = 0; currency < s_shown.size(); ++currency) ShowBalance(currency, 0);
}

static double BalanceOf(size_t currency) {
  const data::Wallet& wallet = data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetWallet();
  return static_cast<double>(wallet.Balance(static_cast<data::Currency>(currency)));
}

// Returns the next number to show on the way to the full amount. Large differences are counted faster.
static double CountUp(double shown, double owned, float deltaTime) {
  constexpr float fractionPerSecond = 2, minPerSecond = 3;
  const double perSecond = std::max<double>(minPerSecond, (owned - shown) * fractionPerSecond);
  return std::min(owned, shown + perSecond * deltaTime);
}

// Counts up to the new balances if the player has earned something since the panel was last shown.
void PlayerInfoPanelController::ShowFrame(float deltaTime) {
  _openForInS += deltaTime;
  for (size_t currency = 0; currency < s_shown.size(); ++currency) {
    if (s_shown[currency] != BalanceOf(currency)) ShowBalance(currency, deltaTime);
  }
}

void PlayerInfoPanelController::ShowBalance(size_t currency, float deltaTime) {
  constexpr float pauseInS = 0.8f;  // before the panel begins to count
  const double owned = BalanceOf(currency);
  const double shownBefore = s_shown[currency].value_or(owned);  // the first time, there is nothing to count
  double shown = std::min(owned, shownBefore);
  if (_openForInS > pauseInS) shown = CountUp(shown, owned, deltaTime);
  s_shown[currency] = shown;

  const std::array numbers{coins, credits, coupons};  // in the order of data::Currency
  Text& number = *numbers[currency];
  number.SetText(texts::GroupDigits(static_cast<int64_t>(shown)));
  number.SetColour(shown < owned ? Brass : Cream);
}

}  // namespace warfleet::ui
