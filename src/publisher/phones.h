// The way to the program that a phone runs the game in, and through it to the publisher's SDK there: requests go out
// one by one, answers come back between two frames as a text each.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "publisher/sdk.h"

namespace warfleet::publisher {

class IHost {
 public:
  using Value = std::variant<std::monostate, bool, int64_t, double, std::string>;
  virtual ~IHost() = default;
  // A method of the host, by its name. It may throw.
  virtual Value Call(std::string_view method, const std::vector<Value>& arguments) = 0;
  // Set by whoever listens: the name of the game's own entry point, and what it is told.
  std::function<void(std::string_view entryPoint, const std::string& text)> reply;
};

// Android's host takes all requests by one method, a code and a message, and answers at one entry point.
constexpr std::string_view ReceiveMessage = "receiveMessage", RecieveMessageFromAndroid = "recieveMessageFromAndroid";

enum class SendAndroid {
  Login = 1,
  ShowInter = 3,
  ShowBanner,
  ShowRewardedVideo,
  Exit = 8,
  ShowSplash = 11,
  getGameObbRes,
  OpenMoment,
  HideBanner,
  hideBigNative = 16,
  OpenMoreGame = 18,
  showBigNative,
  UmCustomEvent,
  switchAccount = 22,
  onLogout,
  UmRegisterEvent,
  setGameArchive,
  getGameArchive,
  setVibrator = 28,
  getBlockedWords = 30,
  ClearGameArchive,
  showHiddenVideo,
  callSpecialFinc,
  ShowFloatIcon,
  HideFloatIcon,
  SelectmutualPush = 37,
  setUserProperty,
  submitExtraData,
  showProtocol,
  showUserAgreement,
  ShowNativeLucency,
  HideNativeLucency,
  SelectCrossPush,
  updateApk,
  setUserSetOnce,
  setTrackUserAdd,
};
inline const char* NamesOf(SendAndroid) {
  return "Login=1 ShowInter=3 ShowBanner ShowRewardedVideo Exit=8 ShowSplash=11 getGameObbRes OpenMoment HideBanner "
         "hideBigNative=16 OpenMoreGame=18 showBigNative UmCustomEvent switchAccount=22 onLogout UmRegisterEvent "
         "setGameArchive getGameArchive setVibrator=28 getBlockedWords=30 ClearGameArchive showHiddenVideo "
         "callSpecialFinc "
         "ShowFloatIcon HideFloatIcon SelectmutualPush=37 setUserProperty submitExtraData showProtocol "
         "showUserAgreement "
         "ShowNativeLucency HideNativeLucency SelectCrossPush updateApk setUserSetOnce setTrackUserAdd";
}

enum class FromAndroid {
  InitSDKSuccessful,
  InitSDKFail,
  LoginSuccess,
  LoginFail,
  Exit,
  onResult = 7,
  onResourceResult,
  LogOut,
  onSwitchAccount,
  getGameArchive = 12,
  OnSelectResult,
  onAdResult,
  ThirdResult,
};

// The bridges to the two kinds of phones.
std::unique_ptr<OrbSDKInterface> OrbSDKInterfaceAndroid(std::unique_ptr<IHost> host);
std::unique_ptr<OrbSDKInterface> OrbSDKInterfaceIOS(std::unique_ptr<IHost> host);

// Stands in for Android's host where the game is not on a phone: it knows one player, keeps his archives while the
// program runs, and has placeholders for adverts.
std::unique_ptr<IHost> HostInProgram();
// Apple's: it has no SDK yet, and nothing to say.
std::unique_ptr<IHost> IOSSDKManager();

}  // namespace warfleet::publisher
