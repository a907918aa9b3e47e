// The only way from one scene to another. The landing scene's controller implements it for the whole run.
#pragma once

#include <exception>
#include <string>

namespace warfleet {

class ISceneNavigator {
 public:
  virtual ~ISceneNavigator() = default;
  virtual void GoToScene(const std::string& sceneName, bool stopMusic) = 0;
  virtual void SceneLoaded(const std::string& sceneName) = 0;  // told by a scene's controller once it is ready
  virtual void Tell(const std::string& message) = 0;           // the player, in front of whatever scene stands next
  // Told by a scene that cannot be set up, or not go on: the player gets back to the menus, with a word about it.
  virtual void SceneFailed(const std::exception& reason) = 0;

  // That of this run. While there is none (a scene was opened by itself) it is one that goes nowhere.
  static ISceneNavigator& Current();
  static bool IsThere();
  static void SetCurrent(ISceneNavigator* navigator);
};

}  // namespace warfleet
