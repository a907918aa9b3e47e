// Channels that don't need a publisher's SDK.
#pragma once

#include "publisher/sdk.h"

namespace warfleet::publisher {

// The edition without adverts: every reward is granted at once.
class OrbSDKInterfaceNoAd final : public OrbSDKInterface {
 public:
  void Login() override { LoggedIn(); }
  void Logout() override { LoggedOut(); }
  bool isSupportExit() override { return true; }
  bool getIntersFlag() override { return true; }
  bool getVideoFlag() override { return true; }
  void ShowReward(const std::string&) override { OnRewardVideo(RewardEarned); }
  bool getHiddenVideoFlag() override { return true; }
  void ShowHiddenVideo(const std::string&) override { OnRewardVideo(RewardEarned); }
  bool getBigNativeFlag() override { return true; }
};

// For developers: logs every request and shows placeholders for the adverts.
class OrbSDKInterfaceDefault : public OrbSDKInterface {
 public:
  void Login() override;
  void Logout() override;
  void switchAccount() override;
  void submitExtraData(const ORBUserExtraData&) override;
  bool isSupportExit() override { return true; }
  void Exit() override;

  void ShowSplash(const std::string& data) override;
  void ShowBanner(const std::string& position, const std::string& data) override;
  void HideBanner() override;
  bool getIntersFlag() override { return true; }
  void ShowInters(const std::string& data) override;
  bool getVideoFlag() override { return true; }
  void ShowReward(const std::string& data) override;
  bool getHiddenVideoFlag() override { return true; }
  void ShowHiddenVideo(const std::string& data) override;
  bool getBigNativeFlag() override { return true; }
  void showBigNative(const std::string& data) override;
  void hideBigNative() override;
  void ShowFloatIcon(float posx, float posy, const std::string& data) override;
  void HideFloatIcon() override;
  void ShowNativeLucency(float posx, float posy, const std::string& data) override;
  void HideNativeLucency() override;

  void CentermutualPush(MutualPush) override;
  void OpenMoreGame() override;
  void Openforum() override;
  void setGameArchive(const std::string& version, const std::string& data) override;
  void getGameArchive(const std::string& version) override;
  void ClearGameArchive(const std::string& version) override;
  void UmCustomEvent(const std::string& eventId, const std::string& eventData) override;
  void UmRegisterEvent(const std::string& eventName) override;
  void setUserProperty(const std::string& param) override;
  void getGameObbRes(const std::string& version) override;
  void getBlockedWords(const std::string& words) override;
  void setVibrator(int64_t milliseconds) override;

 private:
  void Show(std::string_view line, AdParams::AdType adType, float x = 1, float y = 1);
  void Hide(std::string_view line, AdParams::AdType adType);
};

}  // namespace warfleet::publisher
