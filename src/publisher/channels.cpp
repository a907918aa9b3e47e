/*
 * Logs each advert request, puts a placeholder in the advert's place and translates what the
 * placeholder reports into the reward and status callbacks.
 */
#include "publisher/channels.h"

#include "publisher/placeholders.h"

namespace warfleet::publisher {

void OrbSDKInterfaceDefault::Show(std::string_view line, AdParams::AdType adType, float x, float y) {
  log::Message(line);
  ShowPlaceholder(*this, adType, {x, y}, [this, adType](AdParams::AdStatus status, bool isEarned) {
    // The reward code, earned or not, goes out before the close status.
    if (adType == AdParams::AD_TYPE_VIDEO && status == AdParams::AD_CLOSE) OnRewardVideo(RewardCode(isEarned));
    OnAdStatusResult({.platform = "default", .adType = adType, .adStatus = status});
  });
}

void OrbSDKInterfaceDefault::Hide(std::string_view line, AdParams::AdType adType) {
  log::Message(line);
  HidePlaceholder(adType);
}

}  // namespace warfleet::publisher
