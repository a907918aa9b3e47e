#include "publisher/mini_game.h"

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
constexpr const char* AdKey = "AdConfigData";

// Returns the "data" of a successful reply. If the request failed, logs only the reason, never the reply itself, which
// may contain a player's token.
std::optional<Json> DataOf(const HttpRequest::Reply& reply, const char* request) {
  const auto fail = [&](const std::string& reason) {
    log::Message("ORBSDK-Mini-SDK:" + std::string(request) + "------------------->error:" + reason);
    return std::nullopt;
  };
  if (!reply.error.empty()) return fail(reply.error);
  constexpr int maxDepth = 32;  // serialising JSON that is nested too deeply would overflow the stack
  const auto isShallow = [](int depth, Json::parse_event_t, const Json&) { return depth < maxDepth; };
  const Json json = Json::parse(reply.text, isShallow, false);
  const auto status = json.find("status");
  if (status == json.end()) return fail("the reply is invalid");
  if (*status != 200) return fail("status " + status->dump());
  const auto data = json.find("data");
  return data != json.end() && data->is_object() ? std::optional(*data) : fail("the reply has no data");
}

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
  for (unsigned i = 0; i < length; ++i) {
    for (const int half : {digest[i] >> 4, digest[i] & 15}) digits += "0123456789ABCDEF"[half];
  }
  return digits;
}

// Shows placeholders, because no host app provides adverts here.
class PlaceholderUnit final : public PaxAdInterface {
 public:
  explicit PlaceholderUnit(AdParams::AdType adType) : _adType(adType) {}
  void hide() override { HidePlaceholder(_adType); }

 protected:
  void load(const std::string&) override { OnLoad(true); }
  void show(Vector2 place) override {
    ShowPlaceholder(*this, _adType, place, [this](AdParams::AdStatus status, bool isEarned) {
      if (status == AdParams::AD_SHOW_SUCCESS) OnShow(true);
      if (status == AdParams::AD_CLICK) OnClick();
      if (status != AdParams::AD_CLOSE) return;
      if (Type() == PaxAdType::Reward || Type() == PaxAdType::HiddenVideo) RewardCallBack(isEarned ? "1" : "0");
      OnClose();
    });
  }

 private:
  const AdParams::AdType _adType;
};

}  // namespace

Task<bool> OrbSDKMiniManager::login(std::string extension) {
  log::Message("ORBSDK-Mini-SDK:login------------------->");
  const HttpRequest::Form form{{"channelId", std::to_string(config.channelId)},
                               {"extension", extension},
                               {"gameVersion", config.gameVersion},
                               {"sdkVersionCode", config.sdkVersionCode}};
  const std::string address =
      GameSetting::Instance().serverAddress + "/api/velmora-orbsdk-server/mobile/login/getMiniToken";
  const HttpRequest::Reply reply = co_await _http.HttpRequestPost(address, form);
  const std::optional<Json> data = DataOf(reply, "login");
  if (!data) co_return false;
  _http.token = Text(*data, "token");
  config.userId = Text(*data, "userId");
  config.nickName = Text(*data, "nickName");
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
  if (data) Preferences::Current().Set(AdKey, data->dump());
  co_return Preferences::Current().Text(AdKey);
}

// Reports the link that led the player to the game, if it is known, and then the install. Passes the tracking server's
// answer on to the publisher.
Task<> OrbSDKMiniManager::ascribeTrack() {
  const GameSetting& setting = GameSetting::Instance();
  if (!tracking.trackParams.empty() && !tracking.trackOpenId.empty()) {
    const HttpRequest::Form link{{"trackParams", tracking.trackParams}, {"openId", tracking.trackOpenId}};
    const HttpRequest::Reply reply =
        co_await _http.HttpRequestPost(setting.trackingAddress + "/track/link/" + tracking.trackChannelId, link);
    DataOf(reply, "ascribeTrackLink");
  }
  if (tracking.trackChannelId.empty() || tracking.trackAppKey.empty()) {
    co_return log::Message("ORBSDK-Mini-SDK:sdkConfig is null , can not do ascribeTrackActive");
  }
  const std::string osType = "3";
  const HttpRequest::Form install{{"trackChannelId", tracking.trackChannelId},
                                  {"gameAppId", tracking.trackChannelId.substr(0, 4)},
                                  {"osType", osType},
                                  {"sign", EncryptMD5_32(tracking.trackChannelId + osType + tracking.trackAppKey)}};
  const HttpRequest::Reply installed =
      co_await _http.HttpRequestPost(setting.trackingAddress + "/track/mobile/activateMulti", install);
  const std::optional<Json> data = DataOf(installed, "ascribeTrackActive");
  if (!data) co_return;
  tracking.deviceSource = Text(*data, "deviceSource");
  tracking.trackDeviceId = Text(*data, "trackDeviceId");
  tracking.trackToken = Text(*data, "trackToken");
  const HttpRequest::Form report{{"channelId", std::to_string(config.channelId)},
                                 {"userId", config.userId},
                                 {"trackChannelId", tracking.trackChannelId},
                                 {"trackDeviceId", tracking.trackDeviceId},
                                 {"deviceSource", tracking.deviceSource}};
  const std::string address = setting.serverAddress + "/api/velmora-orbsdk-server/mobile/reportUserAscribeTrack";
  const HttpRequest::Reply reported = co_await _http.HttpRequestPost(address, report);
  DataOf(reported, "reportUserAscribeTrack");
}

MiniGameManager::MiniGameManager()
    : _adverts(
          [](PaxAdType type) {
            return std::make_unique<PlaceholderUnit>(static_cast<AdParams::AdType>(ReportedAs(type)));
          },
          [this](const AdParams& result) { OnAdStatusResult(result); },
          [this](const std::string& code) { OnRewardVideo(code); }) {
  log::Message("MiniGameManager 1.0.4");
  AnalyticsManager::Instance().Init();
}

Task<> MiniGameManager::LogIn() {
  const bool isLoggedIn = co_await _server.login({});
  if (!isLoggedIn) {
    OnLoginFail();
    co_return;
  }
  LoggedIn();
  AnalyticsManager::Instance().Login(
      Json{{"userId", _server.config.userId}, {"nickName", _server.config.nickName}}.dump());
  if (_server.config.gameType != 2) {
    const std::string configuration = co_await _server.getAdConfigToApp();
    if (!configuration.empty()) _adverts.analysisPaxControlData(configuration);
  }
  if (_server.tracking.trackSwitch) co_await _server.ascribeTrack();
}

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
