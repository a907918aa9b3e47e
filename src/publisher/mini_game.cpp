/*
 * Logs the player in with the publisher's server, then fetches the advert configuration and
 * reports the install. MiniGameManager::LogIn() awaits these steps in turn, because later ones use
 * what earlier ones have stored: the login fills in the token, the user ID and the open ID, and
 * the tracking server's answer is what ReportInstall() passes on. DataOf() checks the replies and
 * yields nothing on a failure, so a failed step leaves the stored values as they were. The adverts
 * themselves are placeholders.
 */
#include "publisher/mini_game.h"

#include <fmt/format.h>
#include <openssl/evp.h>

#include <nlohmann/json.hpp>

#include "engine/base/log.h"
#include "engine/files/preferences.h"
#include "publisher/analytics.h"
#include "publisher/game_setting.h"
#include "publisher/placeholders.h"

namespace warfleet::publisher {

namespace {

using Json = nlohmann::json;
// The preference that holds the last valid advert configuration, for starts at which the server
// sends none.
constexpr const char* AdKey = "AdConfigData";

// Leaves out values that are nested too deeply, because serialising them would overflow the stack. Never throws.
Json ParseShallow(const std::string& text) {
  constexpr int maxDepth = 32;
  // The outermost value has depth 0, so a value inside 31 objects or arrays is kept and one inside
  // 32 is dropped.
  const auto isShallow = [](int depth, Json::parse_event_t, const Json&) { return depth < maxDepth; };
  constexpr bool throwsErrors = false;
  // Text that isn't valid JSON gives a discarded value, in which find() finds nothing.
  return Json::parse(text, isShallow, throwsErrors);
}

// Returns the "data" of a successful reply. If the request failed, logs only the reason, never the reply itself, which
// may contain a player's token.
std::optional<Json> DataOf(const HttpRequest::Reply& reply, const char* request) {
  const auto fail = [&](const std::string& reason) {
    log::Message("ORBSDK-Mini-SDK:" + std::string(request) + "------------------->error:" + reason);
    return std::nullopt;
  };
  if (!reply.error.empty()) return fail(reply.error);

  const Json json = ParseShallow(reply.text);
  const auto status = json.find("status");
  // This also catches replies that aren't JSON or aren't an object, because find() returns end()
  // for them.
  if (status == json.end()) return fail("the reply is invalid");
  constexpr int success = 200;
  // The status has to be a number: the string "200" is not equal to 200 and counts as a failure.
  if (*status != success) return fail("status " + status->dump());

  const auto data = json.find("data");
  if (data == json.end() || !data->is_object()) return fail("the reply has no data");
  return *data;
}

// For requests whose answer contains nothing that the game needs.
void LogFailure(const HttpRequest::Reply& reply, const char* request) { DataOf(reply, request); }

// A missing key and a value of another type both give an empty string. For example, {"userId": 7}
// yields "" for "userId", where get() would throw.
std::string Text(const Json& data, const char* key) {
  const auto found = data.find(key);
  return found != data.end() && found->is_string() ? found->get<std::string>() : "";
}

// Returns the MD5 hash as 32 uppercase hexadecimal digits.
std::string EncryptMD5_32(const std::string& text) {
  unsigned char digest[EVP_MAX_MD_SIZE];
  unsigned int length = 0;
  EVP_Digest(text.data(), text.size(), digest, &length, EVP_md5(), nullptr);
  std::string digits;
  // Two digits per byte keep leading zeros: the byte 10 becomes "0A". MD5 has 16 bytes, which
  // makes 32 digits.
  for (unsigned i = 0; i < length; ++i) digits += fmt::format("{:02X}", digest[i]);
  return digits;
}

// Shows placeholders, because no host app provides adverts here.
class PlaceholderUnit final : public PaxAdInterface {
 public:
  explicit PlaceholderUnit(AdParams::AdType adType) : _adType(adType) {}
  void hide() override { HidePlaceholder(_adType); }

 protected:
  // There is nothing to fetch, so the advert counts as loaded at once, whatever its ID.
  void load(const std::string&) override { OnLoad(true); }
  void show(Vector2 place) override {
    ShowPlaceholder(*this, _adType, place, [this](AdParams::AdStatus status, bool isEarned) {
      // Only these three statuses matter to the advert control; others are dropped.
      switch (status) {
        case AdParams::AD_SHOW_SUCCESS: return OnShow(true);
        case AdParams::AD_CLICK: return OnClick();
        case AdParams::AD_CLOSE: return Closed(isEarned);
        default: return;
      }
    });
  }

 private:
  void Closed(bool isEarned) {
    const bool hasReward = Type() == PaxAdType::Reward || Type() == PaxAdType::HiddenVideo;
    // A code is sent even if nothing was earned, so that whoever waits for the reward learns the
    // outcome. It goes out before the close.
    if (hasReward) RewardCallBack(RewardCode(isEarned));
    OnClose();
  }

  const AdParams::AdType _adType;
};

}  // namespace

// The extension is taken by value, because the coroutine is suspended during the request and could
// outlive a caller's string.
Task<bool> OrbSDKMiniManager::login(std::string extension) {
  log::Message("ORBSDK-Mini-SDK:login------------------->");
  const HttpRequest::Form form{{"channelId", std::to_string(config.channelId)},
                               {"extension", extension},
                               {"gameVersion", config.gameVersion},
                               {"sdkVersionCode", config.sdkVersionCode}};
  // Without a server address this begins with "/api", which HttpRequest refuses, so the login
  // fails without sending anything.
  const std::string address =
      GameSetting::Instance().serverAddress + "/api/velmora-orbsdk-server/mobile/login/getMiniToken";
  const HttpRequest::Reply reply = co_await _http.HttpRequestPost(address, form);
  const std::optional<Json> data = DataOf(reply, "login");
  if (!data) co_return false;

  // Later requests carry this token in their header. If the server sends none, it becomes empty
  // and the header is left out.
  _http.token = Text(*data, "token");
  config.userId = Text(*data, "userId");
  config.nickName = Text(*data, "nickName");
  // The server has its own names for these two values.
  config.openId = Text(*data, "extension");
  tracking.trackOpenId = Text(*data, "channelUserId");
  co_return true;
}

Task<std::string> OrbSDKMiniManager::getAdConfigToApp() {
  const std::string address = GameSetting::Instance().serverAddress +
                              "/api/velmora-orbsdk-advert/mobile/advert/downAdConfigure" +
                              "?channelId=" + std::to_string(config.channelId) + "&gameVersion=" + config.gameVersion;
  const HttpRequest::Reply reply = co_await _http.HttpRequestGet(address);
  const std::optional<Json> data = DataOf(reply, "getAdConfigToApp");
  // Only a valid reply replaces the stored configuration. After a failure the line below returns
  // the one from an earlier login.
  if (data) Preferences::Current().Set(AdKey, data->dump());
  co_return Preferences::Current().Text(AdKey);
}

// Runs up to three requests. The link is reported only if both its parameters and the open ID are
// known, and a failure there doesn't stop the install from being registered.
Task<> OrbSDKMiniManager::ascribeTrack() {
  const bool isLinkKnown = !tracking.trackParams.empty() && !tracking.trackOpenId.empty();
  if (isLinkKnown) co_await TrackLink();
  if (tracking.trackChannelId.empty() || tracking.trackAppKey.empty()) {
    co_return log::Message("ORBSDK-Mini-SDK:sdkConfig is null , can not do ascribeTrackActive");
  }
  const bool isTracked = co_await TrackInstall();
  // Needs the device ID and source that TrackInstall() has just stored.
  if (isTracked) co_await ReportInstall();
}

// Tells the tracking server which link led the player to the game.
Task<> OrbSDKMiniManager::TrackLink() {
  const HttpRequest::Form form{{"trackParams", tracking.trackParams}, {"openId", tracking.trackOpenId}};
  const std::string address = GameSetting::Instance().trackingAddress + "/track/link/" + tracking.trackChannelId;
  const HttpRequest::Reply reply = co_await _http.HttpRequestPost(address, form);
  LogFailure(reply, "ascribeTrackLink");
}

// Registers the install with the tracking server, and stores its answer. Returns false if there is no answer.
Task<bool> OrbSDKMiniManager::TrackInstall() {
  // For example, the channel "10010002" belongs to the game "1001". An ID shorter than this is
  // used whole.
  constexpr size_t appIdLength = 4;  // a channel's ID begins with the ID of its game
  const std::string osType = "3";    // what mini-games send, whatever the device
  // The signature hashes the channel ID, the OS type and the key without separators, so "1001",
  // "3" and "k" are hashed as "10013k". The order must match the server's. The key itself is not
  // sent.
  const HttpRequest::Form form{{"trackChannelId", tracking.trackChannelId},
                               {"gameAppId", tracking.trackChannelId.substr(0, appIdLength)},
                               {"osType", osType},
                               {"sign", EncryptMD5_32(tracking.trackChannelId + osType + tracking.trackAppKey)}};
  const std::string address = GameSetting::Instance().trackingAddress + "/track/mobile/activateMulti";
  const HttpRequest::Reply reply = co_await _http.HttpRequestPost(address, form);
  const std::optional<Json> data = DataOf(reply, "ascribeTrackActive");
  if (!data) co_return false;

  // A field that the answer lacks becomes empty here, and the install still counts as tracked.
  tracking.deviceSource = Text(*data, "deviceSource");
  tracking.trackDeviceId = Text(*data, "trackDeviceId");
  tracking.trackToken = Text(*data, "trackToken");
  co_return true;
}

// Passes the tracking server's answer on to the publisher.
Task<> OrbSDKMiniManager::ReportInstall() {
  const HttpRequest::Form form{{"channelId", std::to_string(config.channelId)},
                               {"userId", config.userId},
                               {"trackChannelId", tracking.trackChannelId},
                               {"trackDeviceId", tracking.trackDeviceId},
                               {"deviceSource", tracking.deviceSource}};
  const std::string address =
      GameSetting::Instance().serverAddress + "/api/velmora-orbsdk-server/mobile/reportUserAscribeTrack";
  const HttpRequest::Reply reply = co_await _http.HttpRequestPost(address, form);
  LogFailure(reply, "reportUserAscribeTrack");
}

// The advert control gets three functions: one creates the unit for an advert type, the others
// pass statuses and reward codes to the callbacks inherited from the channel. They capture this
// object, which owns the control.
MiniGameManager::MiniGameManager()
    : _adverts([](PaxAdType type) { return std::make_unique<PlaceholderUnit>(ReportedAs(type)); },
               [this](const AdParams& result) { OnAdStatusResult(result); },
               [this](const std::string& code) { OnRewardVideo(code); }) {
  log::Message("MiniGameManager 1.0.4");
  AnalyticsManager::Instance().Init();
}

// Login() doesn't wait for this task, so callers learn the result only from the login callbacks.
Task<> MiniGameManager::LogIn() {
  const bool isLoggedIn = co_await _server.login({});
  if (!isLoggedIn) {
    OnLoginFail();
    co_return;
  }

  // Comes before the remaining requests, so that the player needn't wait for adverts or tracking,
  // and their failure can't undo the login.
  LoggedIn();
  // Pairs that start with a string make a JSON object, such as {"userId":"7","nickName":"Ann"}.
  const Json player{{"userId", _server.config.userId}, {"nickName", _server.config.nickName}};
  AnalyticsManager::Instance().Login(player.dump());
  if (_server.config.gameType != MiniSDKConfig::gameTypeWithoutAdverts) {
    const std::string configuration = co_await _server.getAdConfigToApp();
    // Empty if the server sent no configuration and none was stored before. The adverts then stay
    // unconfigured.
    if (!configuration.empty()) _adverts.analysisPaxControlData(configuration);
  }
  if (_server.tracking.trackSwitch) co_await _server.ascribeTrack();
}

// This and the next two methods replace the logging of the base class with real analytics.
void MiniGameManager::UmCustomEvent(const std::string& eventId, const std::string& eventData) {
  AnalyticsManager::Instance().setCustom(eventId, eventData);
}
void MiniGameManager::UmRegisterEvent(const std::string& eventName) {
  AnalyticsManager::Instance().setRegister(eventName);
}
void MiniGameManager::setUserProperty(const std::string& param) { AnalyticsManager::Instance().setUserProperty(param); }
void MiniGameManager::setUserSetOnce(const std::string& param) { AnalyticsManager::Instance().setUserSetOnce(param); }
void MiniGameManager::setTrackUserAdd(const std::string& param) { AnalyticsManager::Instance().setTrackUserAdd(param); }

}  // namespace warfleet::publisher
