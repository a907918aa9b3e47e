// Changes scenes. The landing scene's controller implements this interface for as long as the game runs.
#pragma once

#include <exception>
#include <string>

namespace warfleet {

class ISceneNavigator {
 public:
  virtual ~ISceneNavigator() = default;
  virtual void GoToScene(const std::string& sceneName, bool stopMusic) = 0;
  virtual void SceneLoaded(const std::string& sceneName) = 0;  // called by a scene's controller once the scene is ready
  virtual void Tell(const std::string& message) = 0;           // shows the message as soon as no scene is loading
  // Called when a scene cannot be set up or cannot continue. Returns the player to the menus and shows a message.
  virtual void SceneFailed(const std::exception& reason) = 0;

  // Returns the current navigator. If a scene was opened on its own, there is none; the result is then a stand-in that
  // only logs messages and failures.
  static ISceneNavigator& Current();
  static bool IsThere();
  static void SetCurrent(ISceneNavigator* navigator);
};

}  // namespace warfleet
