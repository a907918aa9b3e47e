/*
 * Holds the parts of the SDK interface that channels share: writing the player's data as JSON,
 * tracking the login, and passing an advert's status to the handler for its kind. Channels call
 * the protected methods, which then call the game's handlers.
 */
#include "publisher/sdk.h"

#include <ctime>
#include <nlohmann/json.hpp>

namespace warfleet::publisher {

// Adds the offset from UTC to the time: at UTC+2 the result is 7,200,000 ms ahead. It has a
// precision of whole seconds.
static int64_t LocalMilliseconds() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  return (now + local.tm_gmtoff) * 1000;
}

std::string ORBUserExtraData::ToJson() const {
  const auto orNow = [](int64_t time) { return time ? time : LocalMilliseconds(); };
  // Publishers expect a value in each of these fields, even if the game has none.
  const auto orElse = [](const std::string& text, const char* standard) { return text.empty() ? standard : text; };
  // An ordered_json keeps the fields in the order written here, where a plain json object would
  // sort them by key.
  return nlohmann::ordered_json{
      {"dataType", dataType},
      {"roleID", roleID},
      {"roleName", roleName},
      {"roleLevel", roleLevel},
      {"serverID", serverID},
      {"serverName", serverName},
      {"moneyNum", moneyNum},
      {"roleCreateTime", orNow(roleCreateTime)},
      {"roleLevelUpTime", orNow(roleLevelUpTime)},
      {"vip", orElse(vip, "0")},
      {"roleGender", roleGender},
      {"professionID", orElse(professionID, "1")},
      {"professionName", orElse(professionName, "1")},
      {"power", orElse(power, "1")},
      {"partyID", orElse(partyID, "1")},
      {"partyName", orElse(partyName, "1")},
  }
      .dump();
}

void OrbSDKInterface::LoggedIn(const std::string& message) {
  // Set before the handler runs, so that IsLogin() is already true inside it.
  _isLogin = true;
  OnLoginSuccess(message);
}

void OrbSDKInterface::LoggedOut() {
  _isLogin = false;
  OnLoginOut();
}

void OrbSDKInterface::OnAdStatusResult(const AdParams& result) {
  // A kind without a case, such as AD_TYPE_UNKNOW, reaches no handler.
  switch (result.adType) {
    case AdParams::AD_TYPE_SPLASH: return OnSplashResult(result);
    case AdParams::AD_TYPE_BANNER: return OnBannerResult(result);
    case AdParams::AD_TYPE_INTERSTITIAL: return OnIntersResult(result);
    case AdParams::AD_TYPE_VIDEO: return OnVideoResult(result);
    case AdParams::AD_TYPE_NATIVEBIG: return OnNativeResult(result);
    case AdParams::AD_TYPE_FLOAT_ICON: return OnFloatIconResult(result);
    case AdParams::AD_TYPE_NATIVE_LUCENCY: return OnNativeLucencyResult(result);
  }
}

}  // namespace warfleet::publisher
