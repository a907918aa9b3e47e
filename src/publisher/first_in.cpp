// The first scene: logs the player in with the publisher, then loads the landing scene.
#include "engine/app.h"
#include "engine/base/log.h"
#include "engine/files/preferences.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/objects/scenes.h"
#include "publisher/game_setting.h"
#include "publisher/orb_sdk_manager.h"
#include "publisher/sdk.h"

namespace warfleet::publisher {

namespace {

class FirstIn final : public Component {
 public:
  void OnStart() override {
    OrbSDKManager& manager = OrbSDKManager::Instance();
    FollowLogins(manager.Interface());
    if (manager.IsLogin()) return Enter(*this);
    try {
      manager.ShowSplash();
      manager.Login();
    } catch (const std::exception& exception) {
      log::Exception(exception, "Cannot log in with the publisher");
      manager.Interface().OnLoginFail();  // set by FollowLogins()
    }
  }

 private:
  // The log messages are for the publisher's developers, who read Chinese.
  void FollowLogins(OrbSDKInterface& sdk) {
    const Ref<FirstIn> self = *this;
    sdk.OnLoginSuccess = [self](const std::string&) {
      log::Message("登录成功,进入游戏...");
      Enter(self);
    };
    sdk.OnLoginFail = [self] {
      log::Message("登录失败！");
      // The edition without adverts needs no service of the publisher, so players may enter without a login.
      if (GameSetting::Instance().IsNoAd()) Enter(self);
    };
    sdk.OnLoginOut = [] { log::Message("用户账号登出！"); };
    sdk.OnInitSDKSuccessful = [] { log::Message("初始化成功，登录游戏"); };
    sdk.OnInitSDKFail = [] { log::Message("SDK初始化失败！"); };
    sdk.OnSwitchAccount = [](const std::string&) { log::Message("切换账号成功！"); };
  }

  // `self` is null after later logins, which mustn't interrupt the game.
  static void Enter(const Ref<FirstIn>& self) {
    SubmitSampleCharacter();
    constexpr const char* activityWasShown = "LumoShowActivityPanel";  // the panel opens once per login
    Preferences& preferences = Preferences::Current();
    if (preferences.Has(activityWasShown)) preferences.Remove(activityWasShown);
    if (self.Get()) self.Get()->LeaveForLandingScene();
  }

  // Publishers expect data about the player's character after each login. This game has no characters, so it always
  // sends the same sample.
  static void SubmitSampleCharacter() {
    OrbSDKManager::Instance().Interface().submitExtraData({
        .dataType = 2,  // for data that is sent after a login
        .roleID = "角色_ID",
        .roleName = "角色名称",
        .roleLevel = "1",
        .serverID = 12345,
        .serverName = "1大区",
        .moneyNum = 100,
        .vip = "1",
        .roleGender = 1,
        .professionID = "123",
        .professionName = "圣骑士",
        .power = "123456789",
        .partyID = "123",
        .partyName = "宇宙无敌超级厉害帮",
    });
  }

  Task<> LeaveForLandingScene() {
    try {
      co_await Scenes::Current().Load("LandingScene");
    } catch (const std::exception& exception) {
      Application::FailAsDamaged(exception);
    }
  }
};

// After a moment, shows a button to log in again, for players who declined the first login or are still waiting for it.
class LumoLogin final : public Component {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("loginObj", loginObj).Child("Panel");
    fields.Operation("Login", [] { OrbSDKManager::Instance().Login(); });
  }
  void OnStart() override {
    constexpr float seconds = 2.2f;
    GetScene().Defer(*this, seconds, [this] { loginObj->SetActive(true); });
  }

 private:
  SceneObject* loginObj = nullptr;
};

const RegisterComponents<FirstIn, LumoLogin> registered;

}  // namespace

}  // namespace warfleet::publisher
