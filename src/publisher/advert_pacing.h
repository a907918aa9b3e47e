// Decides which kinds of adverts a mini-game shows, how often and how soon, as configured by the publisher's server.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/maths.h"
#include "engine/base/task.h"
#include "publisher/sdk.h"

namespace warfleet::publisher {

class PaxControl;

// The server's configuration. Fields are named like their JSON keys; 0 usually means no limit.
struct AdvertParams {
  struct AdSwitch {
    bool splashSwitch = false, nativeSplashSwitch = false, bannerSwitch = false, nativeBannerSwitch = false,
         intersSwitch = false, intersVideoSwitch = false, nativeIntersSwitch = false, nativeBigSwitch = false,
         videoSwitch = false, floatSwitch = false, nativeLucencyAdvertSwitch = false, customSwitch = false;
  };
  struct AdvertIdMini {  // IDs of one kind are separated by ";"
    std::string bannerAdvertId, intersAdvertId, incentiveVideoAdvertId, nativeBannerAdvertId, nativeIntersAdvertId,
        nativeBigPictureAdvertId, floatIconAdvertId;
  };
  struct AdIntersControl {
    int startNum = 0, intervalNum = 0, intervalTime = 0;  // intervalTime is in seconds
  };
  struct AdCombineControl {  // relative frequencies of the kinds that can appear as an interstitial
    bool enableSwitch = false;
    int intersRatio = 0, nativeIntersRatio = 0, intersVideoRatio = 0, incentiveVideoRatio = 0, splashAdvertRatio = 0;
  };
  struct AdCombineDelayed {
    bool delayedSwitch = false;
    // Minimum and maximum delay of an interstitial in ms, and how many requests share the same random delay.
    int ejectionTime = 0, ejectionEndTime = 0, ejectionInterval = 0;
  };
  struct AdBannerControl {
    std::string priority;
    int maxCloseNum = 0;
  };
  struct AdIncentiveVideoControl {
    bool enableSwitch = false;
    int startNum = 0, intervalTime = 0, limitNum = 0;
  };

  bool advertSwitch = false;
  AdSwitch adSwitch;
  AdvertIdMini advertIdMini;
  AdIntersControl adIntersControl;
  AdCombineControl adCombineControl;
  AdCombineDelayed adCombineDelayed;
  AdBannerControl adBannerControl;
  AdIncentiveVideoControl adIncentiveVideoControl;
};

enum class PaxAdType {
  Splash,
  Banner,
  Interst,
  Reward,
  HiddenVideo,
  NativeBig,
  FloatIcon,
  NativeLucency,
  NativeBanner,
  NativeInterst,
  NativeSplash,
  InterstVideo,
};
constexpr int NumOfPaxAdTypes = static_cast<int>(PaxAdType::InterstVideo) + 1;
AdParams::AdType ReportedAs(PaxAdType type);

// One advert, loaded in advance and shown on request. Derived classes load and show it through the host app's API, and
// report the outcome with OnLoad, OnShow, OnClick and OnClose.
class PaxAdInterface : public TaskOwner {
 public:
  void Init(PaxControl& control, PaxAdType type);
  bool isLoad() const { return _isLoaded; }
  void Show(const std::string& gamedata, Vector2 place);
  virtual void hide() = 0;
  void RewardCallBack(const std::string& code);
  void loadAD();

 protected:
  virtual void load(const std::string& adid) = 0;
  virtual void show(Vector2 place) = 0;
  void OnLoad(bool isLoaded);
  void OnShow(bool isShown);
  void OnClick();
  void OnClose();
  PaxAdType Type() const { return _type; }

 private:
  void AdCallback(int adStatus);

  PaxControl* _control = nullptr;
  PaxAdType _type = PaxAdType::Splash;
  bool _isLoaded = false;
  std::string _adid, _gamedata;
  int _next = 0;
  int _failures = 0;  // consecutive
};

class PaxControl final : public TaskOwner {
 public:
  using MakeUnit = std::function<std::unique_ptr<PaxAdInterface>(PaxAdType)>;
  using Result = std::function<void(const AdParams&)>;
  PaxControl(MakeUnit makeUnit, Result result, std::function<void(const std::string&)> reward);

  // Applies a new configuration. If it is invalid, logs the error and keeps the last valid one.
  void analysisPaxControlData(const std::string& json);
  const AdvertParams& Params() const { return _params; }

  bool IsLoaded(PaxAdType type) const;
  void Show(PaxAdType type, const std::string& data, Vector2 place = {});
  void Hide(PaxAdType type);

  bool getIntersFlag();
  void showInterst(const std::string& data);
  void showHiddenVideo(const std::string& data);
  void showBnner(const std::string& data);
  void hideBnner();

 private:
  friend class PaxAdInterface;
  bool IsOn(PaxAdType type) const;
  PaxAdInterface* PaxAd(PaxAdType type) const;
  void StartUnits();
  void SetIds(PaxAdType type);
  void StartUnit(PaxAdType type);
  void Report(const AdParams& result);
  Task<> KeepLoading();
  Task<> ShowLater(PaxAdType type, std::string data, float seconds);
  PaxAdType getInterstControl() const;
  bool IsInterstDue(int request) const;
  void UpdateDelay(int request);
  bool ShowsBanners() const;
  PaxAdType BannerType() const;
  std::string NextId(PaxAdType type, int turn) const;

  const MakeUnit _makeUnit;
  const Result _result;
  const std::function<void(const std::string&)> _reward;
  AdvertParams _params;
  std::map<PaxAdType, std::vector<std::string>> _ids;
  std::map<PaxAdType, std::unique_ptr<PaxAdInterface>> _units;

  int _bannerCloseNum = 0;
  PaxAdType _interst = PaxAdType::Interst;  // the kind that getIntersFlag() has chosen for the next interstitial
  int _interstRequests = 0;
  std::optional<double> _lastInterst;
  float _delayInS = 0;
  int _videoRequests = 0, _videos = 0;
  std::optional<double> _lastVideo;
};

}  // namespace warfleet::publisher
