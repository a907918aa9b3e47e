// The screen between two scenes: the game's title, and a hint before a battle.
#pragma once

#include "engine/base/task.h"
#include "engine/objects/scene_object.h"

namespace warfleet::ui {
class Text;
}

namespace warfleet::scenes {

// The object that covers a scene until the scene is ready: the loading screen, or another screen that replaced it.
const Ref<SceneObject>& Curtain();
void SetCurtain(SceneObject& object);

class LoadingScreenController final : public Component {
 public:
  static LoadingScreenController* Instance();

  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void OnRemoved() override;
  void OnQuit() override;
  void CopyID();

 private:
  Task<> ShowCopied();

  ui::Text* loadingText = nullptr;
  ui::Text* SubTitle = nullptr;
  SceneObject* idButton = nullptr;
  ui::Text* idText = nullptr;
  SceneObject* idHighlight = nullptr;
};

// Starts an animation at a random point, so that loading screens don't all look the same.
class RandomAnimationStart final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;

 private:
  std::string animationName = "LoadingScreenBackground";
  float earliestAnimationStartTime = 0;
  float latestAnimationStartTime = 1;
};

// Stops the animations below this object after a few seconds without input, or right from the start if no time is set.
// A still background costs nothing to draw while the player reads the page in front of it.
class StandsStill final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void ShowLate(float deltaTime) override;

 private:
  float _after = 0, _untouchedFor = 0;
  bool _moves = true;
};

}  // namespace warfleet::scenes
