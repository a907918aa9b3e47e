/*
 * Passes the game's requests on to the channel that the settings select, and the channel's answers
 * back to the game. Callbacks are stored in the channel before the request is made, because some
 * channels answer inside the call. At most one rewarded video is under way, in _video:
 * BeginVideo() starts it, ShowFrame() counts down its timeout, and a reward code or the timeout
 * ends it through EndVideo(). ShowReward() also stops the game's clock, which EndVideo() or
 * OnRemoved() sets going again.
 */
#include "publisher/orb_sdk_manager.h"

#include <nlohmann/json.hpp>

#include "core/input.h"
#include "engine/base/log.h"
#include "engine/objects/fields.h"
#include "engine/objects/scenes.h"
#include "publisher/channels.h"
#include "publisher/game_setting.h"
#include "publisher/mini_game.h"
#include "publisher/phones.h"

namespace warfleet::publisher {

static const RegisterComponents<GameSetting> registered;

namespace {

// Timeouts of a video: for its start, for its end, and for the confirmation of its reward after the end.
constexpr float SecondsToBegin = 10, SecondsToWatch = 180, SecondsToReward = 2;

// The type_identity_t leaves it to the callback alone to determine Args, so arguments may be
// converted to what it takes. An empty callback is skipped.
template <class... Args>
void Call(const std::function<void(Args...)>& callback, const std::type_identity_t<Args>&... args) {
  if (callback) callback(args...);
}

void CallBoth(const std::function<void()>& first, const std::function<void()>& second) {
  Call(first);
  Call(second);
}

// Other statuses, such as a failed load, have no callback and are ignored.
void Tell(const AdCallbacks& callbacks, int adStatus) {
  switch (adStatus) {
    case AdParams::AD_SHOW_SUCCESS: return Call(callbacks.onAdShowSuccess);
    case AdParams::AD_SHOW_FAILED: return Call(callbacks.onAdShowFailed);
    case AdParams::AD_CLICK: return Call(callbacks.onAdClicked);
    case AdParams::AD_CLOSE: return Call(callbacks.OnAdClosed);
  }
}

using AdResult = Answer<const AdParams&>;
// Replaces the callbacks of the previous request for the same kind of advert, so only the latest
// request hears about it.
void Forward(AdResult& result, AdCallbacks callbacks) {
  result = [callbacks = std::move(callbacks)](const AdParams& params) { Tell(callbacks, params.adStatus); };
}
// For adverts that are requested without checking whether they are loaded: a failed load counts as a failed show.
void ForwardWithLoadFailures(AdResult& result, AdCallbacks callbacks) {
  result = [callbacks = std::move(callbacks)](const AdParams& params) {
    Tell(callbacks, params.adStatus == AdParams::AD_LOAD_FAILED ? AdParams::AD_SHOW_FAILED : params.adStatus);
  };
}

// Android, Ios, WeiXin and ViVo all share the default case.
std::unique_ptr<OrbSDKInterface> ChannelOf(const GameSetting& setting) {
  switch (setting.appChannelType) {
    case ChannelType::NoAd: return std::make_unique<OrbSDKInterfaceNoAd>();
    case ChannelType::TiKTok: return std::make_unique<MiniGameManager>();
    default: return OrbSDKInterfaceAndroid(DesktopHost());
  }
}

}  // namespace

const GameSetting& GameSetting::Instance() {
  // Stands in while no scene has provided the component, with the defaults from the header: no
  // adverts, no analytics and empty server addresses.
  static const GameSetting desktop;
  const GameSetting* const found = Find();
  return found ? *found : desktop;
}

void GameSetting::AddFields(Fields& fields) {
  fields.Add("appChannelType", appChannelType);
  fields.Add("analyticsType", analyticsType);
  fields.Add("serverAddress", serverAddress);
  fields.Add("trackingAddress", trackingAddress);
}

// Without this, the settings would vanish with the first scene.
void GameSetting::OnStart() { Scenes::Current().Keep(GameObject()); }

OrbSDKManager& OrbSDKManager::Instance() {
  static Ref<OrbSDKManager> instance;
  // Creates the manager at its first use, in a new scene if none is active yet. It is then kept,
  // so that the login and callbacks survive a change of scene.
  if (!instance) {
    Scenes& scenes = Scenes::Current();
    Scene& scene = scenes.Active() ? *scenes.Active() : scenes.Make("OrbSDKManager");
    SceneObject& object = scene.AddObject("OrbSDKManager");
    instance = object.Add<OrbSDKManager>();
    scenes.Keep(object);
  }
  return *instance.Get();
}

// Reads the settings only once. The component with the settings must exist before the first call
// of Instance(), or the manager keeps the defaults.
OrbSDKManager::OrbSDKManager()
    : _interface(ChannelOf(GameSetting::Instance())), _hasBackKey(GameSetting::Instance().IsAndroid()) {}
OrbSDKManager::~OrbSDKManager() = default;

void OrbSDKManager::Use(std::unique_ptr<OrbSDKInterface> channel) {
  // The old channel can't report on its video any more, so the video ends as failed, which also
  // restores the game's speed. Other callbacks set on the old channel are lost with it.
  EndVideo(NoReward);
  _interface = std::move(channel);
}

bool OrbSDKManager::IsLogin() const { return _interface->IsLogin(); }

void OrbSDKManager::Login() {
  if (IsLogin()) return log::Message("玩家已经登录");
  _interface->Login();
}

void OrbSDKManager::LogOut() {
  if (IsLogin()) _interface->Logout();
}

void OrbSDKManager::SwitchAccount() {
  if (!IsLogin()) return log::Message("玩家未登录，请直接登录账号，无需切换账号");
  _interface->switchAccount();
}

void OrbSDKManager::ShowSplash(AdCallbacks callbacks, const std::string& data) {
  ForwardWithLoadFailures(_interface->OnSplashResult, std::move(callbacks));
  _interface->ShowSplash(data);
}

void OrbSDKManager::ShowBanner(const std::string& position, AdCallbacks callbacks, const std::string& data) {
  ForwardWithLoadFailures(_interface->OnBannerResult, std::move(callbacks));
  _interface->ShowBanner(position, data);
}

void OrbSDKManager::ShowInters(AdCallbacks callbacks, const std::string& data) {
  // The channel's stored callbacks stay as they are in this case, so an advert of this kind that
  // is still showing keeps reporting to its own request.
  if (!_interface->getIntersFlag()) return Call(callbacks.onAdShowFailed);
  Forward(_interface->OnIntersResult, std::move(callbacks));
  _interface->ShowInters(data);
}

void OrbSDKManager::ShowBigNative(AdCallbacks callbacks, const std::string& data) {
  if (!_interface->getBigNativeFlag()) return Call(callbacks.onAdShowFailed);
  Forward(_interface->OnNativeResult, std::move(callbacks));
  _interface->showBigNative(data);
}

void OrbSDKManager::ShowFloatIcon(float x, float y, AdCallbacks callbacks, const std::string& data) {
  if (!_interface->getFloatIconFlag()) return Call(callbacks.onAdShowFailed);
  Forward(_interface->OnFloatIconResult, std::move(callbacks));
  _interface->ShowFloatIcon(x, y, data);
}

void OrbSDKManager::ShowNativeLucency(float x, float y, AdCallbacks callbacks, const std::string& data) {
  if (!_interface->getNativeLucencyFlag()) return Call(callbacks.onAdShowFailed);
  Forward(_interface->OnNativeLucencyResult, std::move(callbacks));
  _interface->ShowNativeLucency(x, y, data);
}

void OrbSDKManager::ShowReward(Callback success, Callback fail, AdCallbacks callbacks, const std::string& data) {
  // Has to come before the speed is read below. A video in progress has set it to 0, and saving
  // that 0 would leave the game paused after the new video.
  EndVideo(NoReward);
  if (!_interface->getVideoFlag()) return CallBoth(callbacks.onAdShowFailed, fail);

  Clock& clock = GetScene().GetClock();
  // Saves the current speed, say 1, for EndVideo() to restore.
  BeginVideo({std::move(success), std::move(fail), clock.TimeScale()}, std::move(callbacks));
  clock.SetTimeScale(0);
  // Comes last, because OrbSDKInterfaceNoAd grants the reward inside this call, which already
  // needs the video and the paused clock.
  _interface->ShowReward(data);
}

void OrbSDKManager::ShowHidenVideo(Callback success, Callback fail, AdCallbacks callbacks, const std::string& data) {
  EndVideo(NoReward);
  if (!_interface->getHiddenVideoFlag()) return CallBoth(callbacks.onAdShowFailed, fail);

  // Without a saved speed, EndVideo() leaves the clock alone: the game runs on during a hidden
  // video.
  BeginVideo({std::move(success), std::move(fail)}, std::move(callbacks));
  _interface->ShowHiddenVideo(data);
}

// Returns how long to wait for the next message about a video.
static float TimeoutAfter(int adStatus) {
  // A shown or clicked video may run for 180 seconds more. After any other status, such as a
  // close, the reward code has 2 seconds to arrive.
  const bool isBeingWatched = adStatus == AdParams::AD_SHOW_SUCCESS || adStatus == AdParams::AD_CLICK;
  return isBeingWatched ? SecondsToWatch : SecondsToReward;
}

void OrbSDKManager::BeginVideo(Video video, AdCallbacks callbacks) {
  _video = std::move(video);
  _video->timeoutInS = SecondsToBegin;
  // A new video forfeits the late reward of an earlier one that timed out.
  _onLateReward = {};

  _interface->OnVideoResult = [this, callbacks = std::move(callbacks)](const AdParams& params) {
    // Each message restarts the countdown. Statuses that arrive after the video has ended still
    // reach the callbacks but start no timeout.
    if (_video) _video->timeoutInS = TimeoutAfter(params.adStatus);
    Tell(callbacks, params.adStatus);
  };
  _interface->OnRewardVideo = [this](const std::string& code) { ReceiveReward(code); };
}

// Ends the video. If it has already timed out, its reward still counts.
void OrbSDKManager::ReceiveReward(const std::string& code) {
  if (_video) return EndVideo(code);
  if (code != RewardEarned) return;
  // Emptied before the call, so that a repeated confirmation can't grant the reward twice.
  const Callback success = std::exchange(_onLateReward, {});
  Call(success);
}

void OrbSDKManager::EndVideo(const std::string& code) {
  if (!_video) return;
  const Video video = std::move(*_video);
  _video.reset();  // before the callbacks, which may show the next video

  Clock& clock = GetScene().GetClock();
  const bool isStillPaused = clock.TimeScale() == 0;  // false if other code has changed the speed meanwhile
  // If the speed was 1 before the video and other code has since set it to 0.5, it stays at 0.5.
  if (video.timeScale && isStillPaused) clock.SetTimeScale(*video.timeScale);

  if (code == RewardEarned) {
    Call(video.success);
  } else if (code == NoReward) {
    Call(video.fail);
  } else {
    // Neither callback runs for such a code, but the video is over and the speed restored.
    log::Warning("A rewarded video ended with the unknown code \"" + code + "\".");
  }
}

// Saving, loading and clearing share this one handler, so a new archive request replaces the
// callback of one still unanswered. The answer {"gameArchive":"abc"} passes "abc" on.
void OrbSDKManager::ForwardArchive(TextCallback callback) {
  _interface->OnGameArchiveResult = [callback = std::move(callback)](const std::string& message) {
    const nlohmann::json answer = nlohmann::json::parse(message, nullptr, /*allow_exceptions=*/false);
    const auto archive = answer.find("gameArchive");
    // Text that isn't valid JSON ends here too, since find() finds nothing in it. The callback is
    // not called then.
    if (archive == answer.end() || !archive->is_string())
      return log::Error("The publisher sent an invalid saved game: " + message);
    Call(callback, archive->get<std::string>());
  };
}

void OrbSDKManager::SetGameArchive(const std::string& id, const std::string& data, TextCallback callback) {
  ForwardArchive(std::move(callback));
  _interface->setGameArchive(id, data);
}

void OrbSDKManager::GetGameArchive(const std::string& id, TextCallback callback) {
  ForwardArchive(std::move(callback));
  _interface->getGameArchive(id);
}

void OrbSDKManager::ClearGameArchive(const std::string& id, TextCallback callback) {
  ForwardArchive(std::move(callback));
  _interface->ClearGameArchive(id);
}

void OrbSDKManager::getGameObbRes(const std::string& version, TextCallback callback) {
  _interface->OnResourceResult = [callback = std::move(callback)](const std::string& message) {
    Call(callback, message);
  };
  _interface->getGameObbRes(version);
}

void OrbSDKManager::GetBlockedWords(const std::string& text, std::function<void(bool, bool)> callback) {
  _interface->OnBlockedWordsResult = [callback = std::move(callback)](bool reqSuccess, bool isContain) {
    Call(callback, reqSuccess, isContain);
  };
  _interface->getBlockedWords(text.empty() ? "default" : text);
}

void OrbSDKManager::UmCustomeEvent(const std::string& eventId, const std::map<std::string, std::string>& eventData) {
  // An event without data sends an empty string, where the conversion would give "{}". A map with
  // one entry becomes, for example, {"level":"3"}.
  _interface->UmCustomEvent(eventId, eventData.empty() ? "" : nlohmann::json(eventData).dump());
}

void OrbSDKManager::CheckTimeout() {
  // Uses unscaled time, because a rewarded video sets the clock's speed to 0 and scaled time would
  // never reach the timeout. The caller makes sure that there is a video.
  _video->timeoutInS -= GetScene().GetClock().UnscaledDeltaTime();
  if (_video->timeoutInS >= 0) return;
  // Must precede EndVideo(), which moves the video away. Its fail callback may also begin another
  // video, which clears this again.
  _onLateReward = _video->success;  // in case the channel confirms the reward after all
  EndVideo(NoReward);
}

void OrbSDKManager::ShowFrame(float) {
  if (_video) CheckTimeout();
  // The phone's back key makes the host ask whether to leave the game, unless the key has just closed something.
  if (_hasBackKey && Input::Current().WasReleased(keys::Escape)) _interface->Exit();
}

void OrbSDKManager::OnRemoved() {
  // If the manager goes in the middle of a video, the game must not stay paused. The video's
  // callbacks are not called.
  if (_video && _video->timeScale) GetScene().GetClock().SetTimeScale(*_video->timeScale);
}

}  // namespace warfleet::publisher
