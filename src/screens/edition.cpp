/*
 * Offers the player an invitation for friends, rewards the first one with paint, and opens links,
 * some of which earn coupons. OpenInvitation asks the question and records in two preferences that
 * it was shown; if the player agrees, InviteFriends does the work and its answer appears in the
 * same box. LumoActivityButton learns of the opening from a preference when it is created and from
 * a shared event while it exists. Owning the paint, not a counter, decides whether the reward is
 * still due.
 */
#include "screens/edition.h"

#include "battle/hulls/bodykits.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/base/device.h"
#include "engine/files/preferences.h"
#include "engine/objects/fields.h"
#include "engine/objects/templates.h"
#include "engine/ui/texts.h"
#include "publisher/game_setting.h"
#include "publisher/orb_sdk_manager.h"
#include "publisher/sdk.h"
#include "ui/message_box.h"

namespace warfleet::screens {

static const RegisterComponents<LumoActivityButton, LumoOpenUrl, LumoMoreGameButton> registered;

static constexpr const char* openedKey = "LumoOpenSignPanel";     // whether the player has seen the invitation
static constexpr const char* shownKey = "LumoShowActivityPanel";  // seen since the login, which removes this preference
static constexpr const char *wasOpened = "001", *wasNotOpened = "000";
static data::DataProvider& Data() { return data::ApplicationModelProvider::ApplicationModel().GetDataProvider(); }
// Creates the event on first use, so it exists before a button listens to it or an invitation
// raises it.
static Event<>& InvitationOpened() {
  static Event<> opened;
  return opened;
}
static bool HasPaint(const data::DataProvider& data) {
  return data.GetGameModel().Bodykits.at(data::Shop::paintForSharing)->isOwned;
}

// Gives the player the paint for their first invitation. Returns false if they already have it.
static bool RewardInvitation(data::DataProvider& data) {
  if (HasPaint(data)) return false;
  data.GetShop().Give(data::Shop::Bodykits(), data::Shop::paintForSharing);
  return true;
}

static bool IsDesktop() { return publisher::GameSetting::Instance().IsNoAd(); }  // only the desktop has no adverts

// The answer follows the order of the steps: a first invitation on the desktop yields the texts
// for copied, paint given and thanks, while a later one elsewhere yields only the thanks. The
// paint is given once the invitation is copied or the SDK has been called.
std::string InviteFriends(data::DataProvider& data) {
  const auto words = [](const char* key) { return texts::Find("ScreensScene/UI/ShopScreen/" + std::string(key)); };
  std::string answer;
  if (IsDesktop()) {
    Device::CopyText(words("Invitation"));
    answer += words("InvitationCopied") + " ";
  } else {
    publisher::OrbSDKManager::Instance().Interface().callSpecialFinc(publisher::CallSpecialFinc::TAPTAPSHARE);
  }
  if (RewardInvitation(data)) answer += words("PaintGiven") + " ";
  return answer + words("ThankYou");
}

static std::string InvitationText(const battle::Bodykit& paint, bool bringsPaint) {
  if (!bringsPaint) return texts::Find("ScreensScene/UI/HubScreen/InviteMore");
  const std::string paintName = texts::Find("Common/" + paint.nameKey);
  const std::string hullName = texts::Find("Common/Cruisers/" + paint.cruiserType + "Name");
  return texts::Fill(texts::Find("ScreensScene/UI/HubScreen/Invite"), {paintName, hullName});
}

void OpenInvitation() {
  ui::MessageBoxBig* const box = ui::MessageBoxBig::Current();
  // Leaves before anything is recorded, so an invitation that couldn't be shown stays due and
  // keeps its red mark.
  if (!box) return;
  Preferences::Current().Set(openedKey, wasOpened);
  // Only the presence of this key counts, because IsInvitationDue asks Has and doesn't read the
  // text.
  Preferences::Current().Set(shownKey, "");
  InvitationOpened().Raise();

  // Read before the player answers, so that text and picture promise the paint only while it can
  // still be earned. InviteFriends checks again when the player agrees.
  const bool bringsPaint = !HasPaint(Data());
  const battle::Bodykit& paint = *battle::FindBodykit(data::Shop::paintForSharing);
  const std::string share = texts::Find("ScreensScene/UI/ShopScreen/Share");  // both the title and the button's text
  // Shows the answer in the same box as the question, where it stays until the player closes the box.
  const auto inviteAndAnswer = [box, share] { box->ShowMessage(share, InviteFriends(Data())); };
  box->ShowMessage(share, InvitationText(paint, bringsPaint), inviteAndAnswer, share);
  if (bringsPaint) box->ShowPicture(Templates::Load("BattleScene/Hulls/" + paint.cruiserType), paint.look);
}

bool IsInvitationDue() {
  const data::GameModel& game = Data().GetGameModel();
  const bool hasFought = game.HasAttemptedTutorial && !game.FirstNonTutorialBattle();
  return hasFought && !HasPaint(Data()) && !Preferences::Current().Has(shownKey);
}

void LumoActivityButton::AddFields(Fields& fields) {
  CanvasGroupButton::AddFields(fields);
  fields.Add("redPoint", redPoint).Child("New");
}

void LumoActivityButton::OnCreated() {
  redPoint->SetActive(Preferences::Current().Text(openedKey, wasNotOpened) != wasOpened);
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
  // LumoMoreGameButton inherits this, so a game without a URL is hidden too.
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
  // With 0 or 1 rewards given, a click earns 6 coupons and passes 1 or 2 on as the new count; at 2
  // it earns nothing, though the page still opens. The key ends with the game's name, which gives
  // each game its own count.
  if (given < maxRewards) Data().GetWallet().AddCoupons(reward, {{key, static_cast<double>(given + 1)}});
}

}  // namespace warfleet::screens
