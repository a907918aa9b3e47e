// What is seen between two scenes: the title, and a word of advice before a battle.
#pragma once

#include "engine/base/task.h"
#include "engine/objects/scene_object.h"

namespace warfleet::ui {
class Text;
}

namespace warfleet::scenes {

// What stands before a scene until it is ready: the loading screen, or whatever has taken its place.
Ref<SceneObject>& Curtain();

class LoadingScreenController final : public Component {
 public:
  static LoadingScreenController* Instance();

  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void OnRemoved() override;
  void OnQuit() override;
  void CopyID();

 private:
  Task<> ShowThatItWasCopied();

  ui::Text* loadingText = nullptr;
  ui::Text* SubTitle = nullptr;
  SceneObject* idButton = nullptr;
  ui::Text* idText = nullptr;
  SceneObject* idHighlight = nullptr;
};

// Begins an animation somewhere in its middle, so that not every wait looks alike.
class RandomAnimationStart final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;

 private:
  std::string animationName = "LoadingScreenBackground";
  float earliestAnimationStartTime = 0;
  float latestAnimationStartTime = 1;
};

// What moves below it stands still from its first frame on, or when nobody has touched anything for some seconds: a
// picture behind a page that is read. It costs nothing to show then.
class StandsStill final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void ShowLate(float deltaTime) override;

 private:
  float _after = 0;
  float _untouchedFor = 0;
  bool _moves = true;
};

}  // namespace warfleet::scenes
