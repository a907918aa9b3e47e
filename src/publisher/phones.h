// Bridges to the publisher's SDK on phones, through the native app that hosts the game. Each request is one call to the
// host, whose replies arrive as strings between frames.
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
  // Calls a method of the host by its name. May throw.
  virtual Value Call(std::string_view method, const std::vector<Value>& arguments) = 0;
  // Set by the bridge. The host calls this with the name of the game's entry point and a message.
  std::function<void(std::string_view entryPoint, const std::string& text)> reply;
};

// The Android host receives requests through one method, as a code and a message, and replies to one entry point.
// Queries that return a value have their own methods.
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

// Create the bridges for Android and iOS.
std::unique_ptr<OrbSDKInterface> OrbSDKInterfaceAndroid(std::unique_ptr<IHost> host);
std::unique_ptr<OrbSDKInterface> OrbSDKInterfaceIOS(std::unique_ptr<IHost> host);

// Replaces the Android host when the game doesn't run on a phone. It has a single player account, keeps saved games
// until the program ends, and shows placeholders for adverts.
std::unique_ptr<IHost> DesktopHost();
// Replaces the iOS host, which has no SDK yet. It ignores nearly every request.
std::unique_ptr<IHost> IOSSDKManager();

}  // namespace warfleet::publisher
