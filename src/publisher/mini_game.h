// Runs the game as a mini-game inside another app. The publisher's server logs players in and configures the adverts.
#pragma once

#include "engine/base/device.h"
#include "publisher/advert_pacing.h"
#include "publisher/channels.h"
#include "publisher/http_request.h"

namespace warfleet::publisher {

// Settings of this build, and the player's data once the server has sent it.
struct MiniSDKConfig {
  static constexpr int gameTypeWithoutAdverts = 2;

  bool onlineGame = false;
  int gameType = 3;
  int channelId = 0;
  std::string gameVersion = Device::applicationVersion;
  std::string sdkVersionCode = "0";
  std::string userId, nickName, openId;
};
// Settings and results of install attribution, which finds out what led the player to the game.
struct MiniTtrackConfig {
  bool trackSwitch = false;
  std::string trackChannelId, trackAppKey, trackParams, trackOpenId;
  std::string trackDeviceId, deviceSource, trackToken;
};

class OrbSDKMiniManager final : public TaskOwner {
 public:
  MiniSDKConfig config;
  MiniTtrackConfig tracking;

  Task<bool> login(std::string extension);  // extension: the host app's data about its player
  Task<std::string> getAdConfigToApp();     // returns the last valid configuration if the server sends none
  // Tells the tracking server about the install, and passes its answer on to the publisher.
  Task<> ascribeTrack();

 private:
  Task<> TrackLink();
  Task<bool> TrackInstall();
  Task<> ReportInstall();

  HttpRequest _http;
};

class MiniGameManager final : public OrbSDKInterfaceDefault {
 public:
  MiniGameManager();
  OrbSDKMiniManager& Server() { return _server; }

  void Login() override { LogIn(); }
  void ShowSplash(const std::string&) override {}
  void ShowBanner(const std::string&, const std::string& data) override { _adverts.showBnner(data); }
  void HideBanner() override { _adverts.hideBnner(); }
  bool getIntersFlag() override { return _adverts.getIntersFlag(); }
  void ShowInters(const std::string& data) override { _adverts.showInterst(data); }
  bool getVideoFlag() override { return _adverts.IsLoaded(PaxAdType::Reward); }
  void ShowReward(const std::string& data) override { _adverts.Show(PaxAdType::Reward, data); }
  bool getHiddenVideoFlag() override { return _adverts.IsLoaded(PaxAdType::HiddenVideo); }
  void ShowHiddenVideo(const std::string& data) override { _adverts.showHiddenVideo(data); }
  bool getBigNativeFlag() override { return _adverts.IsLoaded(PaxAdType::NativeBig); }
  void showBigNative(const std::string& data) override { _adverts.Show(PaxAdType::NativeBig, data); }
  void hideBigNative() override { _adverts.Hide(PaxAdType::NativeBig); }
  bool getFloatIconFlag() override { return _adverts.IsLoaded(PaxAdType::FloatIcon); }
  void ShowFloatIcon(float posx, float posy, const std::string& data) override {
    _adverts.Show(PaxAdType::FloatIcon, data, {posx, posy});
  }
  void HideFloatIcon() override { _adverts.Hide(PaxAdType::FloatIcon); }
  bool getNativeLucencyFlag() override { return _adverts.IsLoaded(PaxAdType::NativeLucency); }
  void ShowNativeLucency(float posx, float posy, const std::string& data) override {
    _adverts.Show(PaxAdType::NativeLucency, data, {posx, posy});
  }
  void HideNativeLucency() override { _adverts.Hide(PaxAdType::NativeLucency); }

  void UmCustomEvent(const std::string& eventId, const std::string& eventData) override;
  void UmRegisterEvent(const std::string& eventName) override;
  void setUserProperty(const std::string& param) override;
  void setUserSetOnce(const std::string& param) override;
  void setTrackUserAdd(const std::string& param) override;
  int requestChannelValue() override { return _server.config.channelId; }
  bool isSingleGame() override { return !_server.config.onlineGame; }
  bool getCustomSwitch() override { return _adverts.Params().adSwitch.customSwitch; }

 private:
  Task<> LogIn();

  OrbSDKMiniManager _server;
  PaxControl _adverts;
};

}  // namespace warfleet::publisher
