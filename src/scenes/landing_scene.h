// The first scene: it asks for the net, loads the menus, and stays for the whole run as the way from scene to scene.
#pragma once

#include <memory>

#include "battle/scene/music.h"
#include "core/audio_source.h"
#include "core/fetchers.h"
#include "core/i_scene_navigator.h"
#include "core/i_sound_players.h"
#include "core/random_generator.h"
#include "engine/scene_object.h"
#include "engine/task.h"
#include "scenes/hints.h"

namespace warfleet {
class ILocTable;
}

namespace warfleet::scenes {

class LandingSceneGod final : public Component, public ISceneNavigator {
 public:
  // None while a scene was opened by itself.
  static LandingSceneGod* Instance();

  void OnStart() override;
  void OnRemoved() override;

  // Through the loading screen. The scene that is loaded ends it when it is ready.
  void GoToScene(const std::string& sceneName, bool stopMusic) override;
  void SceneLoaded(const std::string& sceneName) override { _lastSceneLoaded = sceneName; }

  const ILocTable& CommonStrings() const { return *_commonStrings; }
  const ILocTable& HecklesStrings() const { return *_hecklesStrings; }
  const ILocTable& ScreensSceneStrings() const { return *_screensSceneStrings; }
  const std::string& LoadingScreenHint() const { return _loadingScreenHint; }                  // empty: none

  battle::MusicPlayer& Music() const { return *_music; }  // of the menus

 private:
  Task<> Start();
  Task<> ChangeScene(std::string sceneName);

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
  std::string _loadingScreenHint;
  std::string _lastSceneLoaded;
  bool _isChanging = false;
  std::string _next;  // asked for while another change was under way
};

}  // namespace warfleet::scenes
