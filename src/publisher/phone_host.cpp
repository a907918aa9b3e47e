#include <nlohmann/json.hpp>

#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/base/task.h"
#include "engine/objects/scenes.h"
#include "publisher/phones.h"
#include "publisher/placeholders.h"

namespace warfleet::publisher {

namespace {

using Json = nlohmann::ordered_json;

class Host final : public IHost, public TaskOwner {
 public:
  Host() { Reply(FromAndroid::InitSDKSuccessful); }

  Value Call(std::string_view method, const std::vector<Value>& arguments) override {
    if (method == ReceiveMessage) {
      Receive(static_cast<SendAndroid>(std::get<int64_t>(arguments.at(0))), std::get<std::string>(arguments.at(1)));
      return {};
    }
    static const std::map<std::string_view, Value> answers = {
        {"getIntersFlag", true},        {"getVideoFlag", true},
        {"getHiddenVideoFlag", true},   {"getBigNativeFlag", true},
        {"getFloatIconFlag", true},     {"getNativeLucencyFlag", true},
        {"isSupportExit", true},        {"isSingleGame", true},
        {"getCustomSwitch", false},     {"requestChannelValue", int64_t{1}},
        {"requestDeviceID", "desktop"},
    };
    if (method == "getNewTime") return static_cast<int64_t>(std::time(nullptr)) * 1000;
    const auto answer = answers.find(method);
    if (answer == answers.end()) throw std::invalid_argument("there is no such method");
    return answer->second;
  }

 private:
  void Receive(SendAndroid code, const std::string& message) {
    using enum SendAndroid;
    log::Message("The host receives " + NameOf(code) + ": " + message);
    switch (code) {
      case Login: return Reply(FromAndroid::LoginSuccess, "player");
      case onLogout: return Reply(FromAndroid::LogOut);
      case switchAccount: return Reply(FromAndroid::onSwitchAccount, "player");
      case Exit: return Reply(FromAndroid::Exit);

      case ShowSplash: return Show(AdParams::AD_TYPE_SPLASH);
      case ShowBanner: return Show(AdParams::AD_TYPE_BANNER);
      case HideBanner: return HidePlaceholder(AdParams::AD_TYPE_BANNER);
      case ShowInter: return Show(AdParams::AD_TYPE_INTERSTITIAL);
      case ShowRewardedVideo:
      case showHiddenVideo: return Show(AdParams::AD_TYPE_VIDEO);
      case showBigNative: return Show(AdParams::AD_TYPE_NATIVEBIG);
      case hideBigNative: return HidePlaceholder(AdParams::AD_TYPE_NATIVEBIG);
      case ShowFloatIcon: return Show(AdParams::AD_TYPE_FLOAT_ICON, message);
      case HideFloatIcon: return HidePlaceholder(AdParams::AD_TYPE_FLOAT_ICON);
      case ShowNativeLucency: return Show(AdParams::AD_TYPE_NATIVE_LUCENCY, message);
      case HideNativeLucency: return HidePlaceholder(AdParams::AD_TYPE_NATIVE_LUCENCY);

      case setGameArchive: {
        const size_t end = message.find('_');
        return ReplyArchive(_archives[message.substr(0, end)] = message.substr(end + 1));
      }
      case getGameArchive: return ReplyArchive(_archives[message]);
      case ClearGameArchive: return ReplyArchive(_archives[message] = "");
      case getBlockedWords:
        return Reply(FromAndroid::OnSelectResult, message.find("sb") == std::string::npos ? "true_false" : "true_true");
      case getGameObbRes:
        return Reply(FromAndroid::onResourceResult, "All resources of " + message + " are available.");
      case callSpecialFinc: return Reply(FromAndroid::ThirdResult, message);
      default: return;  // needs no reply
    }
  }

  // Replies in the next frame, never within the request.
  void Reply(FromAndroid type, const std::string& message = {}) {
    ReplyLater(Json{{"type", static_cast<int>(type)}, {"msg", message}}.dump());
  }
  Task<> ReplyLater(std::string text) {
    co_await Scenes::Current().NextFrame();
    if (reply) reply(RecieveMessageFromAndroid, text);
  }
  void ReplyArchive(const std::string& archive) {
    Reply(FromAndroid::getGameArchive, Json{{"gameArchive", archive}}.dump());
  }

  void Show(AdParams::AdType adType, const std::string& message = {}) {
    const Json place = Json::parse(message, nullptr, false);
    const auto share = [&](const char* key) { return place.is_object() ? place.value(key, 1.0f) : 1.0f; };
    ShowPlaceholder(*this, adType, {share("PosX"), share("PosY")},
                    [this, adType](AdParams::AdStatus status, bool isEarned) {
                      if (adType == AdParams::AD_TYPE_VIDEO && status == AdParams::AD_CLOSE)
                        Reply(FromAndroid::onResult, isEarned ? "1" : "0");
                      Reply(FromAndroid::onAdResult, Json{{"adCode", "placeholder"},
                                                          {"adType", static_cast<int>(adType)},
                                                          {"adStatus", static_cast<int>(status)}}
                                                         .dump());
                    });
  }

  std::map<std::string, std::string> _archives;
};

class NoAppleHost final : public IHost {
 public:
  Value Call(std::string_view method, const std::vector<Value>&) override {
    if (method == "OrbRequestChannelValue") return int64_t{1};
    return method == "isSingleGame" ? Value(true) : Value();
  }
};

}  // namespace

std::unique_ptr<IHost> DesktopHost() { return std::make_unique<Host>(); }
std::unique_ptr<IHost> IOSSDKManager() { return std::make_unique<NoAppleHost>(); }

}  // namespace warfleet::publisher
