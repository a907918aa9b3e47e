#include "ui/player_info.h"

#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/fields.h"
#include "engine/texts.h"
#include "engine/ui/graphics.h"
#include "ui/destruction_ranker.h"
#include "ui/figure.h"
#include "ui/message_box.h"

namespace warfleet::ui {

static const RegisterComponents<PlayerInfoPanelController> registered;
static PlayerInfoPanelController* s_instance = nullptr;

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
  playerName->SetText(game.PlayerName);
  captainImage->SetSprite(PortraitOf(game.PlayerLoadout->CaptainName()));
  ranker->DisplayRank(game.LifetimeDestructionScore);
  coins->SetText(texts::Grouped(data.GetWallet().Balance(data::Currency::Coins)));
  credits->SetText(texts::Grouped(data.GetWallet().Balance(data::Currency::Credits)));
  coupons->SetText(texts::Grouped(data.GetWallet().Balance(data::Currency::Coupons)));
}

}  // namespace warfleet::ui
