// The game's only access to its publisher: accounts, adverts and their outcome, and saved games on the publisher's
// servers. It doesn't depend on any screen, so every screen may call it.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "engine/objects/scene_object.h"

namespace warfleet::publisher {

class OrbSDKInterface;

// Optional callbacks for the outcome of an advert.
struct AdCallbacks {
  std::function<void()> onAdShowSuccess, onAdShowFailed, onAdClicked, OnAdClosed;
};

// Created on first use and kept until the game exits.
class OrbSDKManager final : public Component {
 public:
  using Callback = std::function<void()>;
  using TextCallback = std::function<void(const std::string&)>;

  static OrbSDKManager& Instance();
  OrbSDKManager();
  ~OrbSDKManager() override;

  // The channel itself, for requests that the manager doesn't need to handle.
  OrbSDKInterface& Interface() const { return *_interface; }
  void Use(std::unique_ptr<OrbSDKInterface> channel);  // replaces the edition's channel

  bool IsLogin() const;
  void Login();
  void LogOut();
  void SwitchAccount();

  // For each kind of advert, only the callbacks of the latest request are called.
  void ShowSplash(AdCallbacks callbacks = {}, const std::string& data = {});
  void ShowBanner(const std::string& position, AdCallbacks callbacks = {}, const std::string& data = {});
  void ShowInters(AdCallbacks callbacks = {}, const std::string& data = {});
  void ShowBigNative(AdCallbacks callbacks = {}, const std::string& data = {});
  void ShowFloatIcon(float x, float y, AdCallbacks callbacks = {}, const std::string& data = {});
  void ShowNativeLucency(float x, float y, AdCallbacks callbacks = {}, const std::string& data = {});

  // Shows a video that earns a reward if it is watched to the end. success or fail may be called immediately or much
  // later, so capture your own objects by Ref. The game is paused during the video, and resumes even if the channel
  // never answers.
  void ShowReward(Callback success, Callback fail, AdCallbacks callbacks = {}, const std::string& data = {});
  // Like ShowReward, but doesn't pause the game.
  void ShowHidenVideo(Callback success, Callback fail, AdCallbacks callbacks = {}, const std::string& data = {});

  // Each callback receives the saved game as it is after the request.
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
    std::optional<float> timeScale;  // to restore after the video; empty if the game isn't paused
    float timeoutInS;                // until the video counts as failed
  };
  void BeginVideo(Video video, AdCallbacks callbacks);
  void ReceiveReward(const std::string& code);
  void EndVideo(const std::string& code);
  void CheckTimeout();
  void ForwardArchive(TextCallback callback);

  std::unique_ptr<OrbSDKInterface> _interface;
  const bool _hasBackKey;
  std::optional<Video> _video;
  Callback _onLateReward;  // success callback of the last video that timed out, because a late reward still counts
};

}  // namespace warfleet::publisher
