// The first scene: it asks for the net, loads the menus, and stays for the whole run as the way from scene to scene.
#pragma once

#include <memory>

#include "battle/scene/music.h"
#include "core/audio_source.h"
#include "core/fetchers.h"
#include "core/i_scene_navigator.h"
#include "core/i_sound_players.h"
#include "core/random_generator.h"
#include "engine/base/task.h"
#include "engine/objects/scene_object.h"
#include "scenes/hints.h"

namespace warfleet {
class ILocTable;
namespace ui {
class ErrorMessageHandler;
}
}  // namespace warfleet

namespace warfleet::scenes {

class LandingSceneGod final : public Component, public ISceneNavigator {
 public:
  // None while a scene was opened by itself.
  static LandingSceneGod* Instance();

  void AddFields(Fields& fields) override;
  void OnStart() override;
  void OnRemoved() override;

  void ShowFrame(float deltaTime) override;

  // Through the loading screen. The scene that is loaded ends it when it is ready. One change at a time: what a scene
  // that is being left still asks for is not heard.
  void GoToScene(const std::string& sceneName, bool stopMusic) override;
  void SceneLoaded(const std::string& sceneName) override;
  void Tell(const std::string& message) override { _message = message; }
  void SceneFailed(const std::exception& reason) override;

  const ILocTable& CommonStrings() const { return *_commonStrings; }
  const ILocTable& HecklesStrings() const { return *_hecklesStrings; }
  const ILocTable& ScreensSceneStrings() const { return *_screensSceneStrings; }
  const std::string& LoadingScreenHint() const { return _loadingScreenHint; }  // empty: none
  // Another one than lately, for whoever shows it where the player has time to read: the next loading screen says the
  // same.
  const std::string& NewHint();

  battle::MusicPlayer& Music() const { return *_music; }  // of the menus

 private:
  Task<> Open();
  Task<> Start();
  Task<> ChangeScene(std::string sceneName);
  std::string TakeTroubleWithFiles() const;

  const ILocTable* _commonStrings = nullptr;
  const ILocTable* _hecklesStrings = nullptr;
  const ILocTable* _screensSceneStrings = nullptr;
  RandomGenerator _random;
  SoundFetcher _soundFetcher;
  std::unique_ptr<IAudioSource> _musicSource, _clickSource;
  std::unique_ptr<ISingleSoundPlayer> _musicSoundPlayer, _clickSoundPlayer;
  std::unique_ptr<battle::MusicPlayer> _music;
  std::unique_ptr<HintProviders> _hintProviders;
  std::unique_ptr<IHintProvider> _hintProvider;
  std::string _loadingScreenHint, _nextHint;
  std::vector<std::string> _lastHints;
  std::string _lastSceneLoaded;
  ui::ErrorMessageHandler* notice = nullptr;  // in front of every scene
  std::string _target;                        // of the change under way
  std::string _next;                          // asked for by the scene that is being set up
  bool _isLeaving = false;                    // the old scene still stands
  double _loadedAt = 0;
  bool _isRecovering = false;
  std::string _message;  // that the player is yet to be told
};

}  // namespace warfleet::scenes
