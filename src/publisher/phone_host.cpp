/*
 * Plays the phone's part on a desktop, so that the bridges to Android and iOS have something to
 * talk to. The Android version answers questions directly in Call and passes coded requests on to
 * Receive, whose outcomes go back as JSON through `reply` one frame later. Adverts are shown as
 * placeholders whose statuses are reported in the same way, and saved games live in memory. The
 * Apple version answers two questions and sends no replies.
 */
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
  // The bridge sets `reply` after this constructor has finished, so the message gets through only
  // because ReplyLater waits for the next frame.
  Host() { Reply(FromAndroid::InitSDKSuccessful); }

  Value Call(std::string_view method, const std::vector<Value>& arguments) override {
    if (method == ReceiveMessage) {
      // Expects the code as int64_t and then the text, as Android::Send passes them. Anything else
      // throws, which the bridge logs.
      const auto code = static_cast<SendAndroid>(std::get<int64_t>(arguments.at(0)));
      Receive(code, std::get<std::string>(arguments.at(1)));
      return {};
    }
    // Milliseconds, but in steps of a whole second: 1700000000 s becomes 1700000000000.
    if (method == "getNewTime") return static_cast<int64_t>(std::time(nullptr)) * 1000;

    // Each value must have the very type that the bridge asks for, because Ask turns any other
    // type into false, 0 or an empty text.
    static const std::map<std::string_view, Value> answers = {
        {"getIntersFlag", true},        {"getVideoFlag", true},
        {"getHiddenVideoFlag", true},   {"getBigNativeFlag", true},
        {"getFloatIconFlag", true},     {"getNativeLucencyFlag", true},
        {"isSupportExit", true},        {"isSingleGame", true},
        {"getCustomSwitch", false},     {"requestChannelValue", int64_t{1}},
        {"requestDeviceID", "desktop"},
    };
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
      // Both kinds of video share one type, so Show sends a reward result for either.
      case ShowRewardedVideo:
      case showHiddenVideo: return Show(AdParams::AD_TYPE_VIDEO);
      case showBigNative: return Show(AdParams::AD_TYPE_NATIVEBIG);
      case hideBigNative: return HidePlaceholder(AdParams::AD_TYPE_NATIVEBIG);
      case ShowFloatIcon: return Show(AdParams::AD_TYPE_FLOAT_ICON, message);
      case HideFloatIcon: return HidePlaceholder(AdParams::AD_TYPE_FLOAT_ICON);
      case ShowNativeLucency: return Show(AdParams::AD_TYPE_NATIVE_LUCENCY, message);
      case HideNativeLucency: return HidePlaceholder(AdParams::AD_TYPE_NATIVE_LUCENCY);

      case setGameArchive: return SetArchiveFrom(message);
      // An unknown ID gets an empty entry here, so the reply is an empty archive, not an error.
      case getGameArchive: return ReplyArchive(_archives[message]);
      case ClearGameArchive: return SetArchive(/*id=*/message, "");
      case getBlockedWords: return ReplyBlockedWords(message);
      case getGameObbRes:
        return Reply(FromAndroid::onResourceResult, "All resources of " + message + " are available.");
      case callSpecialFinc: return Reply(FromAndroid::ThirdResult, message);
      default: return;  // needs no reply
    }
  }

  // Replies in the next frame, never within the request.
  void Reply(FromAndroid type, const std::string& message = {}) {
    // The message is a JSON string even if it contains JSON itself, so the bridge must parse such
    // a message a second time.
    ReplyLater(Json{{"type", static_cast<int>(type)}, {"msg", message}}.dump());
  }
  // Takes the text by value, because the coroutine outlives the string of its caller.
  Task<> ReplyLater(std::string text) {
    co_await Scenes::Current().NextFrame();
    if (reply) reply(RecieveMessageFromAndroid, text);
  }
  void ReplyArchive(const std::string& archive) {
    Reply(FromAndroid::getGameArchive, Json{{"gameArchive", archive}}.dump());
  }
  void SetArchive(const std::string& id, const std::string& archive) {
    _archives[id] = archive;
    ReplyArchive(archive);
  }
  // `message` contains the ID and the saved game, as in "1_data".
  void SetArchiveFrom(const std::string& message) {
    // Splits at the first underscore, so the data may contain more of them but the ID may not:
    // "1_a_b" stores "a_b" under "1".
    const size_t separator = message.find('_');
    SetArchive(message.substr(0, separator), message.substr(separator + 1));
  }
  // Replies that the check has worked, and whether the text contains the only word that this host blocks.
  void ReplyBlockedWords(const std::string& text) {
    // Matches within words and by case: "husband" is blocked, "SB" isn't.
    constexpr std::string_view blockedWord = "sb";
    const bool isContained = text.find(blockedWord) != std::string::npos;
    Reply(FromAndroid::OnSelectResult, isContained ? "true_true" : "true_false");
  }
  void ReplyAdvert(AdParams::AdType adType, AdParams::AdStatus status) {
    const Json report{
        {"adCode", "placeholder"}, {"adType", static_cast<int>(adType)}, {"adStatus", static_cast<int>(status)}};
    Reply(FromAndroid::onAdResult, report.dump());
  }

  // `message` contains the place of the advert, if the request has one.
  void Show(AdParams::AdType adType, const std::string& message = {}) {
    constexpr Vector2 defaultPlace{1, 1};
    constexpr bool throwsErrors = false;
    const Json json = Json::parse(message, nullptr, throwsErrors);  // not an object if the message is empty
    Vector2 place = defaultPlace;
    if (json.is_object()) place = {json.value("PosX", defaultPlace.x), json.value("PosY", defaultPlace.y)};

    ShowPlaceholder(*this, adType, place, [this, adType](AdParams::AdStatus status, bool isEarned) {
      // Closing a video sends its result, earned or not, ahead of the closing report. Other
      // statuses and adverts yield just a report.
      const bool isEndOfVideo = adType == AdParams::AD_TYPE_VIDEO && status == AdParams::AD_CLOSE;
      if (isEndOfVideo) Reply(FromAndroid::onResult, RewardCode(isEarned));
      ReplyAdvert(adType, status);
    });
  }

  std::map<std::string, std::string> _archives;
};

// An unknown method returns an empty value instead of throwing, so the bridge reads a default and
// logs no failure.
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
