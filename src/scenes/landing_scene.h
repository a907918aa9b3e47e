// The first scene. It connects to the online services, opens the menus, and then stays loaded to switch between scenes.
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
  // Returns null if the game was started directly in another scene.
  static LandingSceneGod* Instance();

  void AddFields(Fields& fields) override;
  void OnStart() override;
  void OnRemoved() override;

  void ShowFrame(float deltaTime) override;

  // Changes scenes behind a loading screen, which stays until the new scene calls SceneLoaded. Ignores requests from a
  // scene that is already being left, so that there is only one change at a time.
  void GoToScene(const std::string& sceneName, bool stopMusic) override;
  void SceneLoaded(const std::string& sceneName) override;
  void Tell(const std::string& message) override { _message = message; }
  void SceneFailed(const std::exception& reason) override;

  const ILocTable& CommonStrings() const { return *_commonStrings; }
  const ILocTable& HecklesStrings() const { return *_hecklesStrings; }
  const ILocTable& ScreensSceneStrings() const { return *_screensSceneStrings; }
  const std::string& LoadingScreenHint() const { return _loadingScreenHint; }  // empty: none
  // Returns a hint that wasn't shown recently, for screens where the player has time to read. The next loading screen
  // repeats this hint.
  const std::string& NewHint();

  battle::MusicPlayer& Music() const { return *_music; }  // plays music outside battles

 private:
  Task<> Open();
  Task<> Start();
  void SetUpSound();
  void SetUpHints();
  void ChooseHintFor(const std::string& sceneName);
  Task<> ChangeScene(std::string sceneName);
  Task<> ReplaceScene(std::string sceneName);
  Task<> LeaveFor(std::string loadingScreen);
  Task<> WaitForPictures();
  bool HaveMenusJustOpened() const;
  void ReturnToMenus();
  std::string TakeFileWarning() const;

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
  ui::ErrorMessageHandler* notice = nullptr;  // in front of all scenes
  std::string _target;                        // the scene that is being loaded; empty: none
  std::string _nextScene;                     // requested before the target was ready; empty: none
  bool _isLeaving = false;                    // the old scene is still loaded
  double _loadedAt = 0;
  bool _hasFailedBefore = false;
  std::string _message;  // waiting to be shown to the player
};

}  // namespace warfleet::scenes
