/*
 * Carries the game's requests to the host on a phone, and the host's answers back to the handlers
 * of OrbSDKInterface. PhoneBridge owns the host and contains failures in both directions: a failed
 * call yields an empty value, and a malformed answer is dropped. Android sends most requests as a
 * number with a text through one host method, and receives JSON with a type and a message. Apple
 * calls a separate host method for each request and is called back by the name of an entry point.
 * Most outcomes therefore arrive later, through Receive, and not as the result of the request.
 */
#include "publisher/phones.h"

#include <charconv>
#include <nlohmann/json.hpp>
#include <sstream>

#include "engine/base/log.h"
#include "engine/files/preferences.h"

namespace warfleet::publisher {

namespace {

using Json = nlohmann::ordered_json;

// Reads an integer, which hosts send as a number or as a string. Returns nothing if it is invalid or too large.
std::optional<int> Number(const Json& value) {
  // Fractions and booleans are refused, even 2.0.
  if (!value.is_number_integer() && !value.is_string()) return {};

  // Numbers are turned into text too, so that both forms pass the same range check. Reading the
  // JSON number as an int would silently cut off a large one.
  const std::string text = value.is_string() ? value.get<std::string>() : value.dump();
  const char* const last = text.data() + text.size();
  int number = 0;
  const auto [end, error] = std::from_chars(text.data(), last, number);
  // The whole text must be used up: "007" gives 7 and "-1" gives -1, but "12a", " 12" and an empty
  // text give nothing. 3000000000 is out of range for an int, so it gives nothing either.
  if (error != std::errc() || end != last) return {};
  return number;
}

// Strings lose their JSON quotes and null becomes empty. Other values keep their JSON form, so a
// code sent as 5 reads as "5".
std::string Text(const Json& value) {
  if (value.is_string()) return value.get<std::string>();
  if (value.is_null()) return "";
  return value.dump();
}

// Parses "true" or "false", in upper or lower case.
bool Flag(std::string text) {
  // The cast to unsigned char is needed because std::tolower is undefined for negative values,
  // which a plain char may have in non-English text.
  for (char& letter : text) letter = static_cast<char>(std::tolower(static_cast<unsigned char>(letter)));
  if (text != "true" && text != "false") throw std::invalid_argument("\"" + text + "\" is neither true nor false");
  return text == "true";
}

// Reads a host's report about an advert; throws if it is malformed.
AdParams ReadAdvert(const std::string& message, const char* platform, const char* errorKey) {
  const Json json = Json::parse(message);
  const auto number = [&](const char* key) {
    // A key that is absent counts as 0, but one that is present and unreadable rejects the whole
    // report. The check must come first, because operator[] on a constant JSON object requires the
    // key to exist.
    if (!json.contains(key)) return 0;
    if (const std::optional<int> found = Number(json[key])) return *found;
    throw std::invalid_argument(std::string(key) + " is not a number");
  };
  // Absent keys give an empty text. The key of the error differs by platform, so the caller passes
  // it.
  const auto text = [&](const char* key) { return json.contains(key) ? Text(json[key]) : std::string(); };
  return {.platform = platform,
          .adCode = text("adCode"),
          .adSource = text("adSource"),
          .adType = number("adType"),
          .adStatus = number("adStatus"),
          .error = text(errorKey)};
}

// The common part of the bridges for Android and iOS. A failed call to the host is logged and returns no value.
class PhoneBridge : public OrbSDKInterface {
 public:
  explicit PhoneBridge(std::unique_ptr<IHost> host) : _host(std::move(host)) {
    // Replies reach the virtual Receive, so the host mustn't reply until the derived bridge is
    // fully constructed. A reply sent from within this constructor would call a pure virtual
    // method.
    _host->reply = [this](std::string_view entryPoint, const std::string& text) { ReceiveOrDrop(entryPoint, text); };
  }

 protected:
  // May throw a JSON exception or std::invalid_argument to reject an answer. ReceiveOrDrop lets
  // other exceptions through to the host.
  virtual void Receive(std::string_view entryPoint, const std::string& text) = 0;

  IHost::Value SDKCall(std::string_view method, const std::vector<IHost::Value>& arguments = {}) {
    try {
      return _host->Call(method, arguments);
    } catch (const std::exception& exception) {
      // Names the method but not its arguments, which can include a player's data. The caller
      // can't tell this failure from a method that returns nothing.
      log::Exception(exception, "The host failed to run " + std::string(method));
      return {};
    }
  }
  template <class T>
  T Ask(std::string_view method, const std::vector<IHost::Value>& arguments = {}) {
    const IHost::Value value = SDKCall(method, arguments);
    // The pointer is null if the call failed or returned another type. The result is then false, 0
    // or an empty text, so a flag that can't be read counts as off.
    const T* const answer = std::get_if<T>(&value);
    return answer ? *answer : T{};
  }

 private:
  void ReceiveOrDrop(std::string_view entryPoint, const std::string& text) {
    try {
      // The game's handlers run inside this call, so a std::invalid_argument that one of them
      // throws is also logged as an invalid answer.
      Receive(entryPoint, text);
    } catch (const nlohmann::json::exception& exception) {
      // Doesn't log what(), because it quotes the text, which may contain a player's token.
      log::Error("Dropped an invalid answer from the host (JSON error " + std::to_string(exception.id) + ")");
    } catch (const std::invalid_argument& exception) {
      // Unlike the JSON errors above, this logs the exception's own text. Code that throws
      // std::invalid_argument while reading an answer must therefore not quote anything secret.
      log::Exception(exception, "Dropped an invalid answer from the host");
    }
  }

  // Being a constant unique_ptr, it keeps the bridge from being copied or moved, so the `this`
  // captured in `reply` stays valid.
  const std::unique_ptr<IHost> _host;
};

// Packs each request into one number and one text, because ReceiveMessage takes nothing else.
// Requests with several values join them with an underscore or as JSON. Questions that need an
// immediate answer skip this and call a host method by name through Ask.
class Android final : public PhoneBridge {
 public:
  using PhoneBridge::PhoneBridge;

  void Login() override { Send(SendAndroid::Login); }
  void Logout() override { Send(SendAndroid::onLogout); }
  void switchAccount() override { Send(SendAndroid::switchAccount); }
  void submitExtraData(const ORBUserExtraData& data) override { Send(SendAndroid::submitExtraData, data.ToJson()); }
  void showProtocol() override { Send(SendAndroid::showProtocol); }
  void showUserAgreement() override { Send(SendAndroid::showUserAgreement); }
  bool isSupportExit() override { return Ask<bool>("isSupportExit"); }
  void Exit() override { Send(SendAndroid::Exit); }

  void ShowSplash(const std::string& data) override { Send(SendAndroid::ShowSplash, data); }
  void ShowBanner(const std::string& position, const std::string& data) override {
    // `data` is embedded as a JSON string, so if it is JSON itself, the host has to parse it
    // separately.
    Send(SendAndroid::ShowBanner, Json{{"postion", position}, {"data", data}}.dump());
  }
  void HideBanner() override { Send(SendAndroid::HideBanner); }
  bool getIntersFlag() override { return Ask<bool>("getIntersFlag"); }
  void ShowInters(const std::string& data) override { Send(SendAndroid::ShowInter, data); }
  bool getVideoFlag() override { return Ask<bool>("getVideoFlag"); }
  void ShowReward(const std::string& data) override { Send(SendAndroid::ShowRewardedVideo, data); }
  bool getHiddenVideoFlag() override { return Ask<bool>("getHiddenVideoFlag"); }
  void ShowHiddenVideo(const std::string& data) override { Send(SendAndroid::showHiddenVideo, data); }
  bool getBigNativeFlag() override { return Ask<bool>("getBigNativeFlag"); }
  void showBigNative(const std::string& data) override { Send(SendAndroid::showBigNative, data); }
  void hideBigNative() override { Send(SendAndroid::hideBigNative); }
  bool getFloatIconFlag() override { return Ask<bool>("getFloatIconFlag"); }
  void ShowFloatIcon(float posx, float posy, const std::string& data) override {
    SendWithPosition(SendAndroid::ShowFloatIcon, posx, posy, data);
  }
  void HideFloatIcon() override { Send(SendAndroid::HideFloatIcon); }
  bool getNativeLucencyFlag() override { return Ask<bool>("getNativeLucencyFlag"); }
  void ShowNativeLucency(float posx, float posy, const std::string& data) override {
    SendWithPosition(SendAndroid::ShowNativeLucency, posx, posy, data);
  }
  void HideNativeLucency() override { Send(SendAndroid::HideNativeLucency); }

  // Sends the number of the enumerator as decimal text, so renumbering MutualPush would change
  // what the host receives.
  void CentermutualPush(MutualPush value) override { Send(SendAndroid::SelectmutualPush, std::to_string(value)); }
  void CrossPushAction(int type) override { Send(SendAndroid::SelectCrossPush, std::to_string(type)); }
  void OpenMoreGame() override { Send(SendAndroid::OpenMoreGame); }
  void Openforum() override { Send(SendAndroid::OpenMoment); }
  void setGameArchive(const std::string& version, const std::string& data) override {
    // The desktop host splits this at the first underscore, so `version` mustn't contain one,
    // while `data` may.
    Send(SendAndroid::setGameArchive, version + "_" + data);
  }
  void getGameArchive(const std::string& version) override { Send(SendAndroid::getGameArchive, version); }
  void ClearGameArchive(const std::string& version) override { Send(SendAndroid::ClearGameArchive, version); }
  void UmCustomEvent(const std::string& eventId, const std::string& eventData) override {
    Json message{{"eventId", eventId}};
    // The event data becomes nested JSON, not a quoted string: {"a":"1"} is sent as
    // {"eventId":"x","data":{"a":"1"}}. Invalid JSON throws to the caller, because this runs
    // before SDKCall can catch anything.
    if (!eventData.empty()) message["data"] = Json::parse(eventData);
    Send(SendAndroid::UmCustomEvent, message.dump());
  }
  void UmRegisterEvent(const std::string& eventName) override { Send(SendAndroid::UmRegisterEvent, eventName); }
  void setUserProperty(const std::string& param) override { Send(SendAndroid::setUserProperty, param); }
  void setUserSetOnce(const std::string& param) override { Send(SendAndroid::setUserSetOnce, param); }
  void setTrackUserAdd(const std::string& param) override { Send(SendAndroid::setTrackUserAdd, param); }
  void getGameObbRes(const std::string& version) override { Send(SendAndroid::getGameObbRes, version); }
  void getBlockedWords(const std::string& words) override { Send(SendAndroid::getBlockedWords, words); }
  // Integers cross the bridge as int64_t, so asking for that type is what makes Ask find the
  // value. A failed call gives 0.
  int requestChannelValue() override { return static_cast<int>(Ask<int64_t>("requestChannelValue")); }
  std::string requestDeviceID() override { return Ask<std::string>("requestDeviceID"); }
  bool isSingleGame() override { return Ask<bool>("isSingleGame"); }
  bool getCustomSwitch() override { return Ask<bool>("getCustomSwitch"); }
  int64_t getNewTime() override { return Ask<int64_t>("getNewTime"); }
  void setVibrator(int64_t milliseconds) override { Send(SendAndroid::setVibrator, std::to_string(milliseconds)); }
  void updateApk() override { Send(SendAndroid::updateApk); }
  void callSpecialFinc(const std::string& funname, const std::string& json) override {
    Json message{{"funname", funname}};
    // Stays a string, unlike the data in UmCustomEvent, so `json` isn't checked here. An empty
    // text leaves the key out.
    if (!json.empty()) message["data"] = json;
    Send(SendAndroid::callSpecialFinc, message.dump());
  }

 private:
  void Send(SendAndroid code, const std::string& message = {}) {
    // The host reads these by position and type, so the code must come first and be an int64_t.
    SDKCall(ReceiveMessage, {static_cast<int64_t>(code), message});
  }
  void SendWithPosition(SendAndroid code, float posx, float posy, const std::string& data) {
    // The positions are written with the precision of a double, so 0.1f appears as
    // 0.10000000149011612. Reading that back as a float gives the same value.
    Send(code, Json{{"PosX", static_cast<double>(posx)}, {"PosY", static_cast<double>(posy)}, {"data", data}}.dump());
  }

  // Handles a message like {"type": 2, "msg": "..."}.
  void Receive(std::string_view, const std::string& text) override {
    const Json answer = Json::parse(text);
    // Accepts 2 as well as "2". A missing key throws a JSON exception, so the answer is dropped.
    const std::optional<int> number = Number(answer.at("type"));
    if (!number) throw std::invalid_argument("its type is not a number");
    const auto type = static_cast<FromAndroid>(*number);
    // Throws unless the message is a string, so null or a bare object is rejected. The reference
    // points into `answer` and is valid only until this method returns.
    const std::string& message = answer.at("msg").get_ref<const std::string&>();
    // The messages of these two types may contain the player's token, so just their number is
    // logged. Any new type that carries a secret must be added here.
    const bool isSecret = type == FromAndroid::LoginSuccess || type == FromAndroid::onSwitchAccount;
    log::Message("The host answers " + std::to_string(*number) + (isSecret ? "" : ": " + message));

    // The number comes from outside and may match no enumerator. Such an answer is logged above
    // and then ignored.
    switch (type) {
      case FromAndroid::InitSDKSuccessful: return OnInitSDKSuccessful();
      case FromAndroid::InitSDKFail: return OnInitSDKFail();
      case FromAndroid::LoginSuccess: return LoggedIn(message);
      case FromAndroid::LoginFail: return OnLoginFail();
      case FromAndroid::Exit: return;
      case FromAndroid::onResult: return OnRewardVideo(message);
      case FromAndroid::onResourceResult: return OnResourceResult(message);
      case FromAndroid::LogOut: return LoggedOut();
      case FromAndroid::onSwitchAccount: return OnSwitchAccount(message);
      case FromAndroid::getGameArchive: return OnGameArchiveResult(message);
      case FromAndroid::OnSelectResult: return ReceiveBlockedWords(message);
      case FromAndroid::onAdResult:
        return OnAdStatusResult(ReadAdvert(message, /*platform=*/"android", /*errorKey=*/"error"));
      case FromAndroid::ThirdResult: return OnThirdPartyResult(message);
    }
  }
  // Handles an answer like "true_false": the text was checked, and contains no blocked word.
  void ReceiveBlockedWords(const std::string& message) {
    // A missing part stays empty, which Flag rejects: "true" alone is dropped, while "TRUE_false"
    // is accepted. Anything after a second underscore is ignored.
    std::istringstream parts(message);
    std::string wasChecked, isContained;
    std::getline(parts, wasChecked, '_');
    std::getline(parts, isContained, '_');
    const bool reqSuccess = Flag(wasChecked);
    const bool isContain = Flag(isContained);
    OnBlockedWordsResult(reqSuccess, isContain);
  }
};

// Passes arguments to the host as separate values, with no packing into JSON. Requests that it
// doesn't override, such as OpenMoreGame, keep the behaviour of OrbSDKInterface.
class Apple final : public PhoneBridge {
 public:
  using PhoneBridge::PhoneBridge;

  void Login() override { SDKCall("OrbSDKLogin"); }
  void Logout() override { SDKCall("OrbSDKLogOut"); }
  void switchAccount() override { SDKCall("OrbSDKSwitchAccount"); }
  void submitExtraData(const ORBUserExtraData& data) override { SDKCall("submitExtraData", {data.ToJson()}); }
  bool isSupportExit() override { return true; }
  void Exit() override { SDKCall("OrbExitSDK"); }

  void ShowSplash(const std::string& data) override { SDKCall("OrbShowSplash", {data}); }
  // The host method takes just the position, so the data is left out.
  void ShowBanner(const std::string& position, const std::string&) override { SDKCall("OrbSdkShowBanner", {position}); }
  void HideBanner() override { SDKCall("OrbSdkHiddenBanner"); }
  bool getIntersFlag() override { return Ask<bool>("GetIntersFlag"); }
  void ShowInters(const std::string& data) override { SDKCall("OrbSdkShowInters", {data}); }
  bool getVideoFlag() override { return Ask<bool>("GetRewradVideoFlag"); }
  void ShowReward(const std::string& data) override { SDKCall("OrbSdkShowVideo", {data}); }
  // Asks the same question as getVideoFlag, so hidden videos count as available exactly when the
  // host reports reward videos.
  bool getHiddenVideoFlag() override { return Ask<bool>("GetRewradVideoFlag"); }
  void ShowHiddenVideo(const std::string& data) override { SDKCall("ShowHiddenVideo", {data}); }
  bool getBigNativeFlag() override { return Ask<bool>("GetNativeFlag"); }
  void showBigNative(const std::string& data) override { SDKCall("ShowBigNative", {data}); }
  void hideBigNative() override { SDKCall("HiddenBigNative"); }
  bool getFloatIconFlag() override { return Ask<bool>("GetFloatIconFlag"); }
  void ShowFloatIcon(float posx, float posy, const std::string& data) override {
    SDKCall("OrbShowFloatIcon", {posx, posy, data});
  }
  void HideFloatIcon() override { SDKCall("OrbSdkHideFloatIcon"); }
  void ShowNativeLucency(float posx, float posy, const std::string& data) override {
    SDKCall("OrbShowNativeLucency", {posx, posy, data});
  }
  void HideNativeLucency() override { SDKCall("OrbSdkHideNativeLucency"); }

  void CentermutualPush(MutualPush value) override {
    switch (value) {
      case Centre: SDKCall("GameCenterMutualPush"); break;
      case Select: SDKCall("GameOverMutualPush"); break;
      // Covers each value other than the two above, so a new enumerator would also end up here.
      default: SDKCall("HiddenMutualPush");
    }
  }
  void CrossPushAction(int type) override { SDKCall("CrossPushAction", {int64_t{type}}); }
  void Openforum() override { SDKCall("openforum"); }
  void setGameArchive(const std::string& version, const std::string& data) override {
    SDKCall("SetUpKeyValueICloudStoreWithKey", {version, data});
  }
  void getGameArchive(const std::string& version) override {
    // The host answers at once, so OnGameArchiveResult runs before this method returns, and
    // whoever waits for the result must be registered beforehand. The answer is wrapped in the
    // same JSON that Android's host sends, so one handler can read both. A failed call looks like
    // an empty archive.
    OnGameArchiveResult(Json{{"gameArchive", Ask<std::string>("GetKeyValueICloudStoreWithKey", {version})}}.dump());
  }
  // Stores an empty text under the key. Neither this nor setGameArchive leads to
  // OnGameArchiveResult, so a caller that wants the new state has to call getGameArchive
  // afterwards.
  void ClearGameArchive(const std::string& version) override { setGameArchive(version, {}); }
  void UmCustomEvent(const std::string& eventId, const std::string& eventData) override {
    SDKCall("reportCustomEvents", {eventId, eventData});
  }
  void UmRegisterEvent(const std::string& eventName) override { SDKCall("UmRegisterEvent", {eventName}); }
  void setUserProperty(const std::string& param) override { SDKCall("SetUserProperty", {param}); }
  void getGameObbRes(const std::string& version) override { SDKCall("getOrbGameData", {version}); }
  void getBlockedWords(const std::string& words) override { SDKCall("OrbGetBlockedWords", {words}); }
  int requestChannelValue() override { return static_cast<int>(Ask<int64_t>("OrbRequestChannelValue")); }
  std::string requestDeviceID() override { return Ask<std::string>("OrbRequestDeviceID"); }
  bool isSingleGame() override { return Ask<bool>("isSingleGame"); }
  bool getCustomSwitch() override { return Ask<bool>("GetCustomSwitch"); }
  int64_t getNewTime() override { return Ask<int64_t>("getNewTime"); }
  void callSpecialFinc(const std::string& funname, const std::string& json) override {
    SDKCall("CallSpecialFinc", {funname, json});
  }

  void ShowAchievementUI() override { SDKCall("ShowAchievementUI"); }
  void SetAchievementProgress(const std::string& achievementId, float progress) override {
    SDKCall("SetAchievementProgress", {achievementId, progress});
  }
  void HideAchievementUI() override { SDKCall("HideAchievementUI"); }
  void ShowLeaderboards() override { SDKCall("ShowLeaderboards"); }
  void SetLeaderboardsProgress(const std::string& rankingId, float progress) override {
    SDKCall("SetLeaderboardsProgress", {rankingId, progress});
  }
  void HideLeaderboards() override { SDKCall("HideLeaderboards"); }
  void Rate(const std::string& appId) override { SDKCall("ShowRating", {appId}); }
  void CopyCommentContent() override { SDKCall("CopyCommentContent"); }
  void GameCenter() override { SDKCall("GameCenter"); }

 private:
  // Ignores calls that this version of the game doesn't know.
  void Receive(std::string_view entryPoint, const std::string& message) override {
    // Leaves out the message, which may contain the player's token after a login.
    log::Message("The host calls " + std::string(entryPoint));
    if (entryPoint == "LogoInCallBack") {
      // Stored first, so the preference is already up to date when the login handlers run. Logging
      // out keeps the same order.
      StoreLogin(true);
      LoggedIn(message);
    } else if (entryPoint == "ShowOnLoginSuccessful") {
      // Unlike LogoInCallBack, this leaves the stored preference alone and calls OnLoginSuccess
      // instead of LoggedIn.
      OnLoginSuccess(message);
    } else if (entryPoint == "ShowOnLoginFailed") {
      OnLoginFail();
    } else if (entryPoint == "LogoOutCallBack") {
      StoreLogin(false);
      LoggedOut();
    } else if (entryPoint == "ShowVideoCallBack") {  // only called for videos that were watched to the end
      // The host sends no reward code, so the bridge supplies it. A video that was closed early
      // has no entry point of its own.
      OnRewardVideo(RewardEarned);
    } else if (entryPoint == "OnAdStatusResult") {
      ReceiveAdStatus(message);
    }
  }

  // The game itself never reads this preference.
  static void StoreLogin(bool isLoggedIn) { Preferences::Current().Set("Logo", isLoggedIn ? 100 : 0); }

  void ReceiveAdStatus(const std::string& message) {
    AdParams result = ReadAdvert(message, "ios", "msg");
    // The source is required here, although ReadAdvert lets it be absent: an absent one reads as
    // an empty text, which isn't a number, so the report is dropped.
    const std::optional<int> source = Number(result.adSource);
    if (!source) throw std::invalid_argument("its source is not a number");
    // For example, "007" becomes "7", so that sources can be compared as text.
    result.adSource = std::to_string(*source);  // without leading zeros
    OnAdStatusResult(result);
  }
};

}  // namespace

// Takes ownership of the host, which mustn't be null, because the constructor sets its `reply`
// straight away. The same holds for OrbSDKInterfaceIOS.
std::unique_ptr<OrbSDKInterface> OrbSDKInterfaceAndroid(std::unique_ptr<IHost> host) {
  return std::make_unique<Android>(std::move(host));
}
std::unique_ptr<OrbSDKInterface> OrbSDKInterfaceIOS(std::unique_ptr<IHost> host) {
  return std::make_unique<Apple>(std::move(host));
}

}  // namespace warfleet::publisher
