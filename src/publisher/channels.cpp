#include "publisher/channels.h"

#include "engine/base/log.h"
#include "publisher/placeholders.h"

namespace warfleet::publisher {

using log::Message;

void OrbSDKInterfaceDefault::Show(std::string_view line, AdParams::AdType adType, float x, float y) {
  Message(line);
  ShowPlaceholder(*this, adType, {x, y}, [this, adType](AdParams::AdStatus status, bool isEarned) {
    if (adType == AdParams::AD_TYPE_VIDEO && status == AdParams::AD_CLOSE) OnRewardVideo(RewardCode(isEarned));
    OnAdStatusResult({.platform = "default", .adType = adType, .adStatus = status});
  });
}

void OrbSDKInterfaceDefault::Hide(std::string_view line, AdParams::AdType adType) {
  Message(line);
  HidePlaceholder(adType);
}

void OrbSDKInterfaceDefault::Login() {
  Message("登录");
  LoggedIn();
}
void OrbSDKInterfaceDefault::Logout() {
  Message("登出");
  LoggedOut();
}
void OrbSDKInterfaceDefault::switchAccount() { Message("切换账号"); }
void OrbSDKInterfaceDefault::submitExtraData(const ORBUserExtraData& data) {
  Message("提交游戏中角色数据：" + data.ToJson());
}
void OrbSDKInterfaceDefault::Exit() { Message("退出"); }

void OrbSDKInterfaceDefault::ShowSplash(const std::string&) {
  Message("显示闪屏");
  Login();
}
void OrbSDKInterfaceDefault::ShowBanner(const std::string& position, const std::string&) {
  Show("显示Banner:" + position, AdParams::AD_TYPE_BANNER);
}
void OrbSDKInterfaceDefault::HideBanner() { Hide("隐藏 HideBanner", AdParams::AD_TYPE_BANNER); }
void OrbSDKInterfaceDefault::ShowInters(const std::string&) { Show("显示插屏视频", AdParams::AD_TYPE_INTERSTITIAL); }
void OrbSDKInterfaceDefault::ShowReward(const std::string&) { Show("显示激励视频", AdParams::AD_TYPE_VIDEO); }
void OrbSDKInterfaceDefault::ShowHiddenVideo(const std::string&) { Show("显示隐藏激励视频", AdParams::AD_TYPE_VIDEO); }
void OrbSDKInterfaceDefault::showBigNative(const std::string&) {
  Show("显示原生大图 showBigNative", AdParams::AD_TYPE_NATIVEBIG);
}
void OrbSDKInterfaceDefault::hideBigNative() { Hide("关闭原生大图", AdParams::AD_TYPE_NATIVEBIG); }
void OrbSDKInterfaceDefault::ShowFloatIcon(float posx, float posy, const std::string&) {
  Show("显示悬浮窗", AdParams::AD_TYPE_FLOAT_ICON, posx, posy);
}
void OrbSDKInterfaceDefault::HideFloatIcon() { Hide("隐藏悬浮窗", AdParams::AD_TYPE_FLOAT_ICON); }
void OrbSDKInterfaceDefault::ShowNativeLucency(float posx, float posy, const std::string&) {
  Show("显示透明原生广告", AdParams::AD_TYPE_NATIVE_LUCENCY, posx, posy);
}
void OrbSDKInterfaceDefault::HideNativeLucency() { Hide("隐藏透明广告", AdParams::AD_TYPE_NATIVE_LUCENCY); }

void OrbSDKInterfaceDefault::CentermutualPush(MutualPush) { Message("CentermutualPush"); }
void OrbSDKInterfaceDefault::OpenMoreGame() { Message("打开更多游戏"); }
void OrbSDKInterfaceDefault::Openforum() { Message("打开论坛"); }
void OrbSDKInterfaceDefault::setGameArchive(const std::string& version, const std::string& data) {
  Message("设置游戏数据：" + version + "  " + data);
}
void OrbSDKInterfaceDefault::getGameArchive(const std::string& version) { Message("获取游戏存档：" + version); }
void OrbSDKInterfaceDefault::ClearGameArchive(const std::string&) { Message("ClearGameArchive"); }
void OrbSDKInterfaceDefault::UmCustomEvent(const std::string& eventId, const std::string& eventData) {
  Message("打点事件：" + eventId + " " + eventData);
}
void OrbSDKInterfaceDefault::UmRegisterEvent(const std::string& eventName) { Message("注册事件：" + eventName); }
void OrbSDKInterfaceDefault::setUserProperty(const std::string& param) { Message("设置第三方统计用户属性" + param); }
void OrbSDKInterfaceDefault::getGameObbRes(const std::string& version) { Message("查询游戏数据：" + version); }
void OrbSDKInterfaceDefault::getBlockedWords(const std::string& words) { Message("getBlockedWords:" + words); }
void OrbSDKInterfaceDefault::setVibrator(int64_t milliseconds) { Message("震动：" + std::to_string(milliseconds)); }

}  // namespace warfleet::publisher
