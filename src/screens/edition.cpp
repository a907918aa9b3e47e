#include "screens/edition.h"

#include "battle/hulls/bodykits.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/device.h"
#include "engine/fields.h"
#include "engine/preferences.h"
#include "engine/templates.h"
#include "engine/texts.h"
#include "publisher/game_setting.h"
#include "publisher/orb_sdk_manager.h"
#include "publisher/sdk.h"
#include "ui/message_box.h"

namespace warfleet::screens {

static const RegisterComponents<LumoActivityButton, LumoOpenUrl, LumoMoreGameButton> registered;

static constexpr const char* wasOpened = "LumoOpenSignPanel";
static data::DataProvider& Data() { return data::ApplicationModelProvider::ApplicationModel().GetDataProvider(); }
static Event<>& InvitationOpened() {
  static Event<> opened;
  return opened;
}
static bool HasPaint() { return Data().GetGameModel().Bodykits.at(data::Shop::paintForSharing)->isOwned; }

void InviteFriends(data::DataProvider& data) {
  publisher::OrbSDKManager::Instance().Interface().callSpecialFinc(publisher::CallSpecialFinc::TAPTAPSHARE);
  if (publisher::GameSetting::Instance().IsNoAd())
    Device::CopyText(texts::Find("ScreensScene/UI/ShopScreen/Invitation"));
  if (Preferences::Current().Has("LumoGetBodykit10")) return;
  data.GetShop().Give(data::Shop::Bodykits(), data::Shop::paintForSharing);
  Preferences::Current().Set("LumoGetBodykit10", "");
}

void OpenInvitation() {
  ui::MessageBoxBig* const box = ui::MessageBoxBig::Current();
  if (!box) return;
  Preferences::Current().Set(wasOpened, "001");
  InvitationOpened().Raise();
  const bool bringsPaint = !HasPaint();
  const std::string share = texts::Find("ScreensScene/UI/ShopScreen/Share");
  const battle::Bodykit& paint = *battle::FindBodykit(data::Shop::paintForSharing);
  const std::string& hull = paint.cruiserType;
  box->ShowMessage(
      share,
      bringsPaint
          ? texts::Fill(texts::Find("ScreensScene/UI/HubScreen/Invite"),
                        {texts::Find("Common/" + paint.nameKey), texts::Find("Common/Cruisers/" + hull + "Name")})
          : texts::Find("ScreensScene/UI/HubScreen/InviteMore"),
      [box, share, bringsPaint] {
        InviteFriends(Data());
        // On the same page, until it is read: nothing else is pressed by whoever closes it.
        box->ShowMessage(share, texts::Find(bringsPaint ? "ScreensScene/UI/ShopScreen/Shared"
                                                        : "ScreensScene/UI/ShopScreen/SharedAgain"));
      },
      share);
  if (bringsPaint) box->ShowPicture(Templates::Load("BattleScene/Hulls/" + hull), paint.look);
}

void OpenInvitationOnce() {
  constexpr const char* wasShown = "LumoShowActivityPanel";  // taken away at each login
  const data::GameModel& game = Data().GetGameModel();
  if (Preferences::Current().Has(wasShown) || !game.HasAttemptedTutorial || game.FirstNonTutorialBattle()) return;
  Preferences::Current().Set(wasShown, "");
  if (!HasPaint()) OpenInvitation();
}

void LumoActivityButton::AddFields(Fields& fields) {
  CanvasGroupButton::AddFields(fields);
  fields.Add("redPoint", redPoint).Child("New");
}

void LumoActivityButton::OnCreated() {
  redPoint->SetActive(Preferences::Current().Text(wasOpened, "000") != "001");
  Listen(InvitationOpened(), [this] { redPoint->SetActive(false); });
}

void LumoActivityButton::OnClicked() {
  CanvasGroupButton::OnClicked();
  OpenInvitation();
}

void LumoOpenUrl::AddFields(Fields& fields) {
  CanvasGroupButton::AddFields(fields);
  fields.Add("url", url).Main();
}

void LumoOpenUrl::OnCreated() {
  if (url.empty()) GameObject().SetActive(false);
}

void LumoOpenUrl::OnClicked() {
  CanvasGroupButton::OnClicked();
  Device::OpenAddress(url);
}

void LumoMoreGameButton::AddFields(Fields& fields) {
  LumoOpenUrl::AddFields(fields);
  fields.Add("game", game);
}

void LumoMoreGameButton::OnClicked() {
  LumoOpenUrl::OnClicked();
  const std::string key = "LumoMoreGameGift" + game;
  const int given = Preferences::Current().Int(key);
  if (given < mostRewards) Data().GetWallet().AddCoupons(reward, {{key, static_cast<double>(given + 1)}});
}

}  // namespace warfleet::screens
