// Channels that don't need a publisher's SDK.
#pragma once

#include "engine/base/log.h"
#include "publisher/sdk.h"

namespace warfleet::publisher {

// The edition without adverts: every reward is granted immediately.
class OrbSDKInterfaceNoAd final : public OrbSDKInterface {
 public:
  // Reports the login inside the call, so callers such as FirstIn set their login callbacks first.
  void Login() override { LoggedIn(); }
  void Logout() override { LoggedOut(); }
  bool isSupportExit() override { return true; }
  bool getIntersFlag() override { return true; }
  // Must be true for the reward to be granted. On false, OrbSDKManager::ShowReward() calls the
  // fail callback and never reaches ShowReward() below.
  bool getVideoFlag() override { return true; }
  // Answers before the call returns. By then OrbSDKManager has begun its video and paused the
  // clock, so this one code restores the speed and calls the success callback.
  void ShowReward(const std::string&) override { OnRewardVideo(RewardEarned); }
  bool getHiddenVideoFlag() override { return true; }
  void ShowHiddenVideo(const std::string&) override { OnRewardVideo(RewardEarned); }
  bool getBigNativeFlag() override { return true; }
};

// For developers: logs every request and shows placeholders for the adverts.
class OrbSDKInterfaceDefault : public OrbSDKInterface {
 public:
  void Login() override {
    log::Message("登录");
    LoggedIn();
  }
  void Logout() override {
    log::Message("登出");
    LoggedOut();
  }
  void switchAccount() override { log::Message("切换账号"); }
  void submitExtraData(const ORBUserExtraData& data) override { log::Message("提交游戏中角色数据：" + data.ToJson()); }
  bool isSupportExit() override { return true; }
  void Exit() override { log::Message("退出"); }

  // Also logs in, so login callbacks have to be in place before the splash is shown.
  void ShowSplash(const std::string&) override {
    log::Message("显示闪屏");
    Login();
  }
  // The position appears only in the log; the placeholder itself gets the default place of Show().
  void ShowBanner(const std::string& position, const std::string&) override {
    Show("显示Banner:" + position, AdParams::AD_TYPE_BANNER);
  }
  void HideBanner() override { Hide("隐藏 HideBanner", AdParams::AD_TYPE_BANNER); }
  // OrbSDKManager asks this flag before it shows an interstitial, and reports a failed show if it
  // is false.
  bool getIntersFlag() override { return true; }
  void ShowInters(const std::string&) override { Show("显示插屏视频", AdParams::AD_TYPE_INTERSTITIAL); }
  bool getVideoFlag() override { return true; }
  void ShowReward(const std::string&) override { Show("显示激励视频", AdParams::AD_TYPE_VIDEO); }
  bool getHiddenVideoFlag() override { return true; }
  // Uses the same advert type as ShowReward(), so closing this placeholder reports a reward code
  // too.
  void ShowHiddenVideo(const std::string&) override { Show("显示隐藏激励视频", AdParams::AD_TYPE_VIDEO); }
  bool getBigNativeFlag() override { return true; }
  void showBigNative(const std::string&) override { Show("显示原生大图 showBigNative", AdParams::AD_TYPE_NATIVEBIG); }
  void hideBigNative() override { Hide("关闭原生大图", AdParams::AD_TYPE_NATIVEBIG); }
  // OrbSDKManager comes here only if getFloatIconFlag() is true, which this class leaves to its
  // base class.
  void ShowFloatIcon(float posx, float posy, const std::string&) override {
    Show("显示悬浮窗", AdParams::AD_TYPE_FLOAT_ICON, posx, posy);
  }
  void HideFloatIcon() override { Hide("隐藏悬浮窗", AdParams::AD_TYPE_FLOAT_ICON); }
  void ShowNativeLucency(float posx, float posy, const std::string&) override {
    Show("显示透明原生广告", AdParams::AD_TYPE_NATIVE_LUCENCY, posx, posy);
  }
  void HideNativeLucency() override { Hide("隐藏透明广告", AdParams::AD_TYPE_NATIVE_LUCENCY); }

  void CentermutualPush(MutualPush) override { log::Message("CentermutualPush"); }
  void OpenMoreGame() override { log::Message("打开更多游戏"); }
  void Openforum() override { log::Message("打开论坛"); }
  // The archive methods only log. They report no result, so a callback registered through
  // OrbSDKManager isn't called.
  void setGameArchive(const std::string& version, const std::string& data) override {
    log::Message("设置游戏数据：" + version + "  " + data);
  }
  void getGameArchive(const std::string& version) override { log::Message("获取游戏存档：" + version); }
  void ClearGameArchive(const std::string&) override { log::Message("ClearGameArchive"); }
  void UmCustomEvent(const std::string& eventId, const std::string& eventData) override {
    log::Message("打点事件：" + eventId + " " + eventData);
  }
  void UmRegisterEvent(const std::string& eventName) override { log::Message("注册事件：" + eventName); }
  void setUserProperty(const std::string& param) override { log::Message("设置第三方统计用户属性" + param); }
  void getGameObbRes(const std::string& version) override { log::Message("查询游戏数据：" + version); }
  // Only logs as well, without an answer for OnBlockedWordsResult.
  void getBlockedWords(const std::string& words) override { log::Message("getBlockedWords:" + words); }
  void setVibrator(int64_t milliseconds) override { log::Message("震动：" + std::to_string(milliseconds)); }

 private:
  // Logs the line, then shows a placeholder at (x, y), or at (1, 1) for adverts without a place of
  // their own. Its status messages go to OnAdStatusResult(), and closing a video also sends the
  // reward code.
  void Show(std::string_view line, AdParams::AdType adType, float x = 1, float y = 1);
  void Hide(std::string_view line, AdParams::AdType adType);
};

}  // namespace warfleet::publisher
