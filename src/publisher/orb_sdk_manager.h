// The game's one way to its publisher: accounts, adverts and what became of them, saved games on his servers. It knows
// only the engine, so any screen may call it.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "engine/objects/scene_object.h"

namespace warfleet::publisher {

class OrbSDKInterface;

// What becomes of an advert, for whoever wants to know.
struct AdCallbacks {
  std::function<void()> onAdShowSuccess, onAdShowFailed, onAdClicked, OnAdClosed;
};

// Made when it is first asked for, it stays for the whole run.
class OrbSDKManager final : public Component {
 public:
  using Callback = std::function<void()>;
  using TextCallback = std::function<void(const std::string&)>;

  static OrbSDKManager& Instance();
  OrbSDKManager();
  ~OrbSDKManager() override;

  // What needs no more than asking is asked of the channel itself.
  OrbSDKInterface& Interface() const { return *_interface; }
  void Use(std::unique_ptr<OrbSDKInterface> channel);  // in place of the edition's own

  bool IsLogin() const;
  void Login();
  void LogOut();
  void SwitchAccount();

  // Each kind of advert tells whoever asked for it last.
  void ShowSplash(AdCallbacks callbacks = {}, const std::string& data = {});
  void ShowBanner(const std::string& position, AdCallbacks callbacks = {}, const std::string& data = {});
  void ShowInters(AdCallbacks callbacks = {}, const std::string& data = {});
  void ShowBigNative(AdCallbacks callbacks = {}, const std::string& data = {});
  void ShowFloatIcon(float x, float y, AdCallbacks callbacks = {}, const std::string& data = {});
  void ShowNativeLucency(float x, float y, AdCallbacks callbacks = {}, const std::string& data = {});

  // A video that earns something when it is watched to the end; success or fail may be called at once, or long after,
  // so hold your own objects by Ref. The game stands still meanwhile, and goes on whatever the answer is, also without
  // any.
  void ShowReward(Callback success, Callback fail, AdCallbacks callbacks = {}, const std::string& data = {});
  void ShowHidenVideo(Callback success, Callback fail, AdCallbacks callbacks = {},
                      const std::string& data = {});  // the game goes on

  // Each is answered with the saved game as it then is.
  void SetGameArchive(const std::string& id, const std::string& data, TextCallback callback);
  void GetGameArchive(const std::string& id, TextCallback callback);
  void ClearGameArchive(const std::string& id, TextCallback callback);

  void getGameObbRes(const std::string& version, TextCallback callback);
  void GetBlockedWords(const std::string& text, std::function<void(bool reqSuccess, bool isContain)> callback);
  void UmCustomeEvent(const std::string& eventId, const std::map<std::string, std::string>& eventData = {});

  void ShowFrame(float) override;
  void OnRemoved() override;

 private:
  struct Video {
    Callback success, fail;
    std::optional<float> timeScale;  // as it was, when the game stands still for it
    float secondsOfWaiting;          // until nobody believes in an answer any more
  };
  bool BeginVideo(bool isReady, Video video, AdCallbacks callbacks);
  void EndVideo(const std::string& code);
  void HearArchive(TextCallback callback);

  std::unique_ptr<OrbSDKInterface> _interface;
  const bool _hasBackKey;
  std::optional<Video> _video;
  Callback _lateSuccess;  // of the last video, when nobody waits for it any more: what was earned is earned
};

}  // namespace warfleet::publisher
