/*
 * Turns the configuration JSON into one unit for each kind of advert that is switched on, retries
 * their loading and decides which requests lead to an advert. A configuration first replaces the
 * parameters, then the ID lists, and starts units, which ask back for their next ID. Units report
 * their events through AdCallback() to PaxControl, which counts closed banners and passes the
 * result on. For an interstitial, getIntersFlag() has to come before showInterst(), because it
 * draws the kind.
 */
#include "publisher/advert_pacing.h"

#include <nlohmann/json.hpp>

#include "core/collections.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/objects/scenes.h"
#include "publisher/analytics.h"
#include "publisher/game_setting.h"

namespace warfleet::publisher {

// Field names double as JSON keys, so renaming a field changes what is read. Keys missing from the
// JSON leave the field at its default.
#define FROM_JSON NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT
FROM_JSON(AdvertParams::AdSwitch, splashSwitch, nativeSplashSwitch, bannerSwitch, nativeBannerSwitch, intersSwitch,
          intersVideoSwitch, nativeIntersSwitch, nativeBigSwitch, videoSwitch, floatSwitch, nativeLucencyAdvertSwitch,
          customSwitch)
FROM_JSON(AdvertParams::AdvertIdMini, bannerAdvertId, intersAdvertId, incentiveVideoAdvertId, nativeBannerAdvertId,
          nativeIntersAdvertId, nativeBigPictureAdvertId, floatIconAdvertId)
FROM_JSON(AdvertParams::AdIntersControl, startNum, intervalNum, intervalTime)
FROM_JSON(AdvertParams::AdCombineControl, enableSwitch, intersRatio, nativeIntersRatio, intersVideoRatio,
          incentiveVideoRatio, splashAdvertRatio)
FROM_JSON(AdvertParams::AdCombineDelayed, delayedSwitch, ejectionTime, ejectionEndTime, ejectionInterval)
FROM_JSON(AdvertParams::AdBannerControl, priority, maxCloseNum)
FROM_JSON(AdvertParams::AdIncentiveVideoControl, enableSwitch, startNum, intervalTime, limitNum)
FROM_JSON(AdvertParams, advertSwitch, adSwitch, advertIdMini, adIntersControl, adCombineControl, adCombineDelayed,
          adBannerControl, adIncentiveVideoControl)
#undef FROM_JSON

namespace {

constexpr double SecondsBetweenLoads = 5;
// After this many failures in a row, loadAD() stops asking for the unit's advert until a
// successful load, a show or a close resets the count.
constexpr int MaxFailures = 10;

double Now() { return Scenes::Current().GetClock().UnscaledTime(); }

struct Traits {
  AdParams::AdType reportedAs;
  bool AdvertParams::AdSwitch::* isOn;
  // Null for kinds without an ID list. SetIds() then stores nothing, NextId() returns an empty
  // string and loadAD() stops before load().
  std::string AdvertParams::AdvertIdMini::* ids;
};
Traits TraitsOf(PaxAdType type) {
  using Switch = AdvertParams::AdSwitch;
  using Id = AdvertParams::AdvertIdMini;
  switch (type) {
    case PaxAdType::Splash: return {AdParams::AD_TYPE_SPLASH, &Switch::splashSwitch, nullptr};
    case PaxAdType::Banner: return {AdParams::AD_TYPE_BANNER, &Switch::bannerSwitch, &Id::bannerAdvertId};
    case PaxAdType::Interst: return {AdParams::AD_TYPE_INTERSTITIAL, &Switch::intersSwitch, &Id::intersAdvertId};
    case PaxAdType::Reward:
    case PaxAdType::HiddenVideo: return {AdParams::AD_TYPE_VIDEO, &Switch::videoSwitch, &Id::incentiveVideoAdvertId};
    case PaxAdType::NativeBig:
      return {AdParams::AD_TYPE_NATIVEBIG, &Switch::nativeBigSwitch, &Id::nativeBigPictureAdvertId};
    case PaxAdType::FloatIcon: return {AdParams::AD_TYPE_FLOAT_ICON, &Switch::floatSwitch, &Id::floatIconAdvertId};
    case PaxAdType::NativeLucency:
      return {AdParams::AD_TYPE_NATIVE_LUCENCY, &Switch::nativeLucencyAdvertSwitch, nullptr};
    case PaxAdType::NativeBanner:
      return {AdParams::AD_TYPE_BANNER, &Switch::nativeBannerSwitch, &Id::nativeBannerAdvertId};
    case PaxAdType::NativeInterst:
      return {AdParams::AD_TYPE_INTERSTITIAL, &Switch::nativeIntersSwitch, &Id::nativeIntersAdvertId};
    case PaxAdType::NativeSplash: return {AdParams::AD_TYPE_SPLASH, &Switch::nativeSplashSwitch, nullptr};
    case PaxAdType::InterstVideo: return {AdParams::AD_TYPE_INTERSTITIAL, &Switch::intersVideoSwitch, nullptr};
  }
  throw std::invalid_argument("There is no advert of type " + std::to_string(static_cast<int>(type)));
}

// Splits "a;b;c" and returns the parts in random order.
std::vector<std::string> Shuffled(const std::string& ids) {
  std::vector<std::string> parts;
  std::istringstream rest(ids);
  for (std::string id; std::getline(rest, id, ';');) {
    if (!id.empty()) parts.push_back(id);
  }
  return Shuffle(parts);
}

const char* Platform() {
  switch (GameSetting::Instance().appChannelType) {
    case ChannelType::WeiXin: return "weixin";
    case ChannelType::TiKTok: return "tiktok";
    default: return "default";
  }
}

}  // namespace

AdParams::AdType ReportedAs(PaxAdType type) { return TraitsOf(type).reportedAs; }

// Runs again for an existing unit when a new configuration has its kind switched on. An advert
// that is already loaded stays, and the new IDs count from the next load.
void PaxAdInterface::Init(PaxControl& control, PaxAdType type) {
  _control = &control;
  _type = type;
  loadAD();
}

void PaxAdInterface::loadAD() {
  if (_isLoaded || _failures >= MaxFailures) return;
  // Moves on with each attempt, so a failed ID is followed by the next one. With three IDs,
  // rewarded videos use entries 0, 1 and 2 in turn, hidden videos 1, 2 and 0.
  int turn = _next++;
  if (_type == PaxAdType::HiddenVideo) ++turn;  // shares its list of IDs with rewarded videos, but starts later in it
  const std::string id = _control->NextId(_type, turn);
  if (id.empty()) return;

  _adid = id;
  load(_adid);
}

void PaxAdInterface::Show(const std::string& gamedata, Vector2 place) {
  _gamedata = gamedata;
  show(place);
}

void PaxAdInterface::OnLoad(bool isLoaded) {
  _isLoaded = isLoaded;
  _failures = isLoaded ? 0 : _failures + 1;
  AdCallback(isLoaded ? AdParams::AD_LOAD_SUCCESS : AdParams::AD_LOAD_FAILED);
}

void PaxAdInterface::OnShow(bool isShown) {
  _failures = 0;
  AdCallback(isShown ? AdParams::AD_SHOW_SUCCESS : AdParams::AD_SHOW_FAILED);
}

void PaxAdInterface::OnClick() { AdCallback(AdParams::AD_CLICK); }

void PaxAdInterface::OnClose() {
  _failures = 0;
  // Has to come before loadAD(), which does nothing for a loaded unit.
  _isLoaded = false;
  loadAD();
  AdCallback(AdParams::AD_CLOSE);
}

void PaxAdInterface::RewardCallBack(const std::string& code) { _control->_reward(code); }

void PaxAdInterface::AdCallback(int adStatus) {
  _control->Report({.platform = Platform(),
                    .adCode = _adid,
                    .adSource = std::to_string(static_cast<int>(_type)),
                    .adType = ReportedAs(_type),
                    .adStatus = adStatus,
                    .gamedata = _gamedata});
}

PaxControl::PaxControl(MakeUnit makeUnit, Result result, std::function<void(const std::string&)> reward)
    : _makeUnit(std::move(makeUnit)), _result(std::move(result)), _reward(std::move(reward)) {}

void PaxControl::Report(const AdParams& result) {
  // Counts both kinds of banner, since ReportedAs() gives the same type for them. The count goes
  // on across new configurations.
  if (result.adType == AdParams::AD_TYPE_BANNER && result.adStatus == AdParams::AD_CLOSE) ++_bannerCloseNum;
  _result(result);
  AnalyticsManager::Instance().TrackAdEvent(result);
}

// Reads the settings that the publisher's server has sent, and starts the adverts that they switch on.
void PaxControl::analysisPaxControlData(const std::string& json) {
  try {
    using Json = nlohmann::json;
    // Values that are null keep their default.
    const auto leaveOutNulls = [](int, Json::parse_event_t, Json& value) { return !value.is_null(); };
    AdvertParams params = Json::parse(json, leaveOutNulls).get<AdvertParams>();
    if (!params.advertSwitch) return log::Message("The publisher has switched adverts off.");
    _params = std::move(params);
  } catch (const nlohmann::json::exception& exception) {
    return log::Exception(exception, "Exception-analysisPaxControlData:");
  }
  StartUnits();
}

// Starts the adverts that are switched on, with their new IDs.
void PaxControl::StartUnits() {
  // KeepLoading() never ends, so it may start only once, when the first units appear. If a
  // configuration switches on nothing, the next one still counts as the first.
  const bool isFirstTime = _units.empty();
  _ids.clear();
  // Goes in the order of the enum, in which Reward comes before HiddenVideo; SetIds() relies on
  // that to copy the finished list.
  for (int i = 0; i < NumOfPaxAdTypes; ++i) {
    const auto type = static_cast<PaxAdType>(i);
    SetIds(type);
    if (IsOn(type)) StartUnit(type);
  }
  if (isFirstTime && !_units.empty()) KeepLoading();
}

void PaxControl::SetIds(PaxAdType type) {
  const auto ids = TraitsOf(type).ids;
  if (!ids) return;
  if (type == PaxAdType::HiddenVideo) {
    // Copies the shuffled order instead of shuffling again, because the one-step offset in
    // loadAD() only separates the two kinds within the same order.
    _ids[type] = _ids[PaxAdType::Reward];
  } else {
    _ids[type] = Shuffled(_params.advertIdMini.*ids);
  }
}

void PaxControl::StartUnit(PaxAdType type) {
  std::unique_ptr<PaxAdInterface>& unit = _units[type];
  if (!unit) unit = _makeUnit(type);
  unit->Init(*this, type);
}

Task<> PaxControl::KeepLoading() {
  double nextLoad = Now() + SecondsBetweenLoads;
  while (true) {
    // Hands control back until the next frame; without it the loop would block the game.
    co_await Scenes::Current().NextFrame();
    if (Now() < nextLoad) continue;
    nextLoad = Now() + SecondsBetweenLoads;
    for (const auto& [type, unit] : _units) unit->loadAD();
  }
}

std::string PaxControl::NextId(PaxAdType type, int turn) const {
  const auto ids = _ids.find(type);
  if (ids == _ids.end() || ids->second.empty()) return {};
  return ids->second[turn % ids->second.size()];
}

bool PaxControl::IsOn(PaxAdType type) const {
  // Hidden videos have their own switch here; showHiddenVideo() asks for videoSwitch as well.
  if (type == PaxAdType::HiddenVideo) return _params.adIncentiveVideoControl.enableSwitch;
  return _params.adSwitch.*TraitsOf(type).isOn;
}

PaxAdInterface* PaxControl::PaxAd(PaxAdType type) const {
  const auto unit = _units.find(type);
  return unit == _units.end() ? nullptr : unit->second.get();
}

bool PaxControl::IsLoaded(PaxAdType type) const {
  const PaxAdInterface* const unit = PaxAd(type);
  return unit && unit->isLoad();
}

void PaxControl::Show(PaxAdType type, const std::string& data, Vector2 place) {
  PaxAdInterface* const unit = PaxAd(type);
  // A unit outlives the configuration that started it, so its kind may be switched off by now.
  if (unit && IsOn(type)) unit->Show(data, place);
}

void PaxControl::Hide(PaxAdType type) {
  PaxAdInterface* const unit = PaxAd(type);
  if (unit && IsOn(type)) unit->hide();
}

// Picks a kind at random, roughly in proportion to the ratios: the first kind is a little more likely.
static PaxAdType DrawByRatio(std::span<const std::pair<PaxAdType, int>> ratios) {
  int sum = 0;
  for (const auto& [type, ratio] : ratios) sum += std::max(0, ratio);
  if (sum < 1) return PaxAdType::Interst;

  int drawn = Random::Shared().Below(sum);
  for (const auto& [type, ratio] : ratios) {
    if (ratio < 1) continue;
    if (drawn <= ratio) return type;
    drawn -= ratio;
  }
  return PaxAdType::Interst;
}

// Chooses the kind of the next interstitial.
PaxAdType PaxControl::getInterstControl() const {
  const AdvertParams::AdCombineControl& combine = _params.adCombineControl;
  if (!combine.enableSwitch) return PaxAdType::Interst;
  const std::pair<PaxAdType, int> ratios[] = {{PaxAdType::Interst, combine.intersRatio},
                                              {PaxAdType::NativeInterst, combine.nativeIntersRatio},
                                              {PaxAdType::InterstVideo, combine.intersVideoRatio},
                                              {PaxAdType::HiddenVideo, combine.incentiveVideoRatio},
                                              {PaxAdType::Splash, combine.splashAdvertRatio}};

  return DrawByRatio(ratios);
}

// Draws anew on each call and keeps the kind for showInterst(), which doesn't draw itself. Without
// a call in between, showInterst() asks for the same kind again.
bool PaxControl::getIntersFlag() {
  _interst = getInterstControl();
  return IsLoaded(_interst);
}

void PaxControl::showInterst(const std::string& data) {
  // Counts refused requests too, from 0, because startNum and the intervals refer to this number.
  const int request = _interstRequests++;
  if (!IsInterstDue(request)) return;
  _lastInterst = Now();
  UpdateDelay(request);
  ShowLater(_interst, data, _delayInS);
}

bool PaxControl::IsInterstDue(int request) const {
  const AdvertParams::AdIntersControl& control = _params.adIntersControl;
  // With startNum 2 and intervalNum 3, requests 0 and 1 are too early, 2 isn't a multiple of 3,
  // and 3, 6 and 9 pass if the last accepted one is long enough ago.
  if (request < control.startNum) return false;
  if (control.intervalNum > 0 && request % control.intervalNum != 0) return false;
  return !_lastInterst || Now() - *_lastInterst > control.intervalTime;
}

// Picks a new random delay, unless this request shares the previous one.
void PaxControl::UpdateDelay(int request) {
  const AdvertParams::AdCombineDelayed& delayed = _params.adCombineDelayed;
  if (!delayed.delayedSwitch || delayed.ejectionEndTime <= 0) return;
  // Only accepted requests get here. If these are 0, 2, 4 and 6 and ejectionInterval is 3,
  // requests 0 and 6 draw a delay, while 2 and 4 reuse that of 0.
  if (delayed.ejectionInterval > 0 && request % delayed.ejectionInterval != 0) return;

  // The end is exclusive: 1000 and 3000 ask for 1000 to 2999 ms. If the end isn't above the start,
  // both bounds are the start.
  const int longest = std::max(delayed.ejectionTime, delayed.ejectionEndTime - 1);
  const int delayInMs = Random::Shared().Int(delayed.ejectionTime, longest);
  _delayInS = static_cast<float>(delayInMs) / 1000;
}

Task<> PaxControl::ShowLater(PaxAdType type, std::string data, float seconds) {
  // The parameters are copies because the caller's string may be gone after the pause. They also
  // fix the kind, so a new draw by getIntersFlag() doesn't change this advert.
  co_await Pause(*this, seconds);
  Show(type, data);
}

void PaxControl::showHiddenVideo(const std::string& data) {
  const AdvertParams::AdIncentiveVideoControl& control = _params.adIncentiveVideoControl;
  const int earlierRequests = _videoRequests++;  // including those that were refused
  PaxAdInterface* const unit = PaxAd(PaxAdType::HiddenVideo);
  // With startNum 1, intervalTime 60 and limitNum 2, the first request is refused. Of further ones
  // at 10, 50 and 80 s, the second comes too soon and the others pass, which uses up the limit.
  const bool isOn = _params.adSwitch.videoSwitch && control.enableSwitch;
  const bool isWithinLimit = control.limitNum <= 0 || _videos < control.limitNum;
  const bool isPauseOver = !_lastVideo || Now() - *_lastVideo > control.intervalTime;
  const bool mayShow = unit && isOn && earlierRequests >= control.startNum && isWithinLimit && isPauseOver;
  if (!mayShow) return _reward(NoReward);

  ++_videos;
  _lastVideo = Now();
  unit->Show(data, {});
}

// Returns false once the player has closed the maximum number of banners.
bool PaxControl::ShowsBanners() const { return _bannerCloseNum < std::max(1, _params.adBannerControl.maxCloseNum); }

void PaxControl::showBnner(const std::string& data) {
  // With maxCloseNum 3, the third close stops both this and hideBnner(), unless a later
  // configuration raises the limit. Values below 1 count as 1.
  if (ShowsBanners()) Show(BannerType(), data);
}

void PaxControl::hideBnner() {
  if (ShowsBanners()) Hide(BannerType());
}

PaxAdType PaxControl::BannerType() const {
  // Falls back to the plain banner if the native one is switched off; Show() and Hide() then check
  // the plain one's own switch.
  const bool isNative = _params.adBannerControl.priority == "nativeBanner" && IsOn(PaxAdType::NativeBanner);
  return isNative ? PaxAdType::NativeBanner : PaxAdType::Banner;
}

}  // namespace warfleet::publisher
