// The interface of a publisher's SDK: requests, and handlers for its answers. Each channel that the game is sold on has
// its own implementation. Requests that a channel doesn't support do nothing, so callers don't need to know which
// channel they are using.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "engine/base/task.h"

namespace warfleet::publisher {

// Holds the handler for one kind of answer from the SDK. The handler can be replaced even while it is running.
template <class... Args>
class Answer {
 public:
  template <class Handler>
    requires std::is_invocable_v<Handler&, Args...>
  Answer& operator=(Handler handler) {
    _handler = std::move(handler);
    return *this;
  }
  void operator()(Args... args) const {
    if (const std::function<void(Args...)> handler = _handler) handler(args...);
  }

 private:
  std::function<void(Args...)> _handler;
};

// The codes with which channels say whether a video has earned its reward.
inline constexpr const char *RewardEarned = "1", *NoReward = "0";
inline const char* RewardCode(bool isEarned) { return isEarned ? RewardEarned : NoReward; }

// Describes a change in an advert's status.
struct AdParams {
  enum AdType {
    AD_TYPE_UNKNOW,
    AD_TYPE_SPLASH,
    AD_TYPE_BANNER,
    AD_TYPE_INTERSTITIAL,
    AD_TYPE_VIDEO,
    AD_TYPE_NATIVEBIG,
    AD_TYPE_FLOAT_ICON,
    AD_TYPE_NATIVE_LUCENCY,
  };
  enum AdStatus {
    AD_LOAD_SUCCESS = 501,
    AD_LOAD_FAILED = 502,
    AD_SHOW_SUCCESS = 504,
    AD_SHOW_FAILED = 505,
    AD_CLICK = 506,
    AD_CLOSE = 507,
  };
  friend const char* NamesOf(AdType) {
    return "Unknown Splash Banner Interstitial Video NativeBig FloatIcon NativeLucency";
  }

  std::string platform;  // such as "android" or "ios"
  std::string adCode;    // ID of the advert's placement
  std::string adSource;
  int adType = AD_TYPE_UNKNOW;
  int adStatus = 0;
  std::string error;
  std::string gamedata;  // the data passed with the request, if the channel returns it
};

// What publishers want to know about the player.
struct ORBUserExtraData {
  int dataType = 0;
  std::string roleID, roleName, roleLevel;
  int serverID = 0;
  std::string serverName;
  int moneyNum = 0;
  int64_t roleCreateTime = 0;  // milliseconds since 1970 in local time; 0: now
  int64_t roleLevelUpTime = 0;
  std::string vip = "0";
  int roleGender = 0;
  std::string professionID = "1", professionName = "1", power = "1";
  std::string partyID = "1", partyName = "1";

  std::string ToJson() const;
};

// Names of functions for callSpecialFinc.
struct CallSpecialFinc {
  static constexpr const char* TAPTAPSHARE = "TaptapShare";
};

class OrbSDKInterface : public TaskOwner {
 public:
  OrbSDKInterface() = default;
  OrbSDKInterface(const OrbSDKInterface&) = delete;

  Answer<> OnInitSDKSuccessful, OnInitSDKFail, OnLoginFail, OnLoginOut;
  Answer<const std::string&> OnLoginSuccess, OnSwitchAccount, OnResourceResult, OnGameArchiveResult, OnThirdPartyResult;
  Answer<bool /*reqSuccess*/, bool /*isContain*/> OnBlockedWordsResult;
  Answer<const std::string&> OnRewardVideo;  // called with RewardEarned or NoReward
  Answer<const AdParams&> OnSplashResult, OnBannerResult, OnIntersResult, OnVideoResult, OnNativeResult,
      OnFloatIconResult, OnNativeLucencyResult;

  bool IsLogin() const { return _isLogin; }
  virtual void Login() {}
  virtual void Logout() {}
  virtual void switchAccount() {}
  virtual void submitExtraData(const ORBUserExtraData&) {}
  virtual void showProtocol() {}
  virtual void showUserAgreement() {}
  virtual bool isSupportExit() { return false; }
  virtual void Exit() {}

  // Adverts. The get...Flag functions return whether an advert is ready; data is passed along with the request.
  virtual void ShowSplash(const std::string& data) {}
  virtual void ShowBanner(const std::string& position, const std::string& data) {}
  virtual void HideBanner() {}
  virtual bool getIntersFlag() { return false; }
  virtual void ShowInters(const std::string& data) {}
  virtual bool getVideoFlag() { return false; }
  virtual void ShowReward(const std::string& data) {}
  virtual bool getHiddenVideoFlag() { return false; }
  virtual void ShowHiddenVideo(const std::string& data) {}
  virtual bool getBigNativeFlag() { return false; }
  virtual void showBigNative(const std::string& data) {}
  virtual void hideBigNative() {}
  virtual bool getFloatIconFlag() { return false; }
  virtual void ShowFloatIcon(float posx, float posy, const std::string& data) {}
  virtual void HideFloatIcon() {}
  virtual bool getNativeLucencyFlag() { return false; }
  virtual void ShowNativeLucency(float posx, float posy, const std::string& data) {}
  virtual void HideNativeLucency() {}

  // The publisher's other games.
  enum MutualPush { Centre = 1, Select, Hide };
  virtual void CentermutualPush(MutualPush) {}
  virtual void CrossPushAction(int type) {}
  virtual void OpenMoreGame() {}
  virtual void Openforum() {}

  // Saved games that the publisher keeps.
  virtual void setGameArchive(const std::string& version, const std::string& data) {}
  virtual void getGameArchive(const std::string& version) {}
  virtual void ClearGameArchive(const std::string& version) {}

  // Analytics. The data of an event is a JSON object, or empty.
  virtual void UmCustomEvent(const std::string& eventId, const std::string& eventData) {}
  virtual void UmRegisterEvent(const std::string& eventName) {}
  virtual void setUserProperty(const std::string& param) {}
  virtual void setUserSetOnce(const std::string& param) {}
  virtual void setTrackUserAdd(const std::string& param) {}

  virtual void getGameObbRes(const std::string& version) {}
  virtual void getBlockedWords(const std::string& words) {}
  virtual int requestChannelValue() { return 0; }
  virtual std::string requestDeviceID() { return {}; }
  virtual bool isSingleGame() { return true; }
  virtual bool getCustomSwitch() { return false; }
  virtual int64_t getNewTime() { return 0; }
  virtual void setVibrator(int64_t milliseconds) {}
  virtual void updateApk() {}
  virtual void callSpecialFinc(const std::string& funname, const std::string& json = {}) {}

  virtual void ShowAchievementUI() {}
  virtual void SetAchievementProgress(const std::string& achievementId, float progress) {}
  virtual void HideAchievementUI() {}
  virtual void ShowLeaderboards() {}
  virtual void SetLeaderboardsProgress(const std::string& rankingId, float progress) {}
  virtual void HideLeaderboards() {}
  virtual void Rate(const std::string& appId) {}
  virtual void CopyCommentContent() {}
  virtual void GameCenter() {}

  // Only for mini-games inside another app.
  using Done = std::function<void()>;
  using Told = std::function<void(const std::string&)>;
  using Failed = std::function<void(int code, const std::string& message)>;
  virtual void CreateShortcut(std::function<void(bool)> csCallback) {}
  virtual void FollowUserProfile(std::function<void(bool)> csCallback) {}
  virtual void showGridGame(int type, int sizeType, int top, int left, Done Show, Done Close, Told Error, Done Click) {}
  virtual void hideGridGame(int type) {}
  virtual void startVRecorder(int maxtime, Told onSuccess, Failed onFail) {}
  virtual void stopVRecorder(Told onSuccess, Failed onFail) {}
  virtual void shareVRecorder(Told onSuccess, Told onFail) {}
  virtual void showSideBar(Done onSuccess, Failed onFail) {}

 protected:
  // Channels call these when the player has logged in or out, and when the status of an advert has changed.
  void LoggedIn(const std::string& message = {});
  void LoggedOut();
  void OnAdStatusResult(const AdParams&);

 private:
  bool _isLogin = false;
};

}  // namespace warfleet::publisher
