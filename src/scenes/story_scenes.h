// The scenes between battles: a picture before each stage of the campaign, the closing scene, and the credits.
#pragma once

#include "engine/base/task.h"
#include "engine/objects/scene_object.h"

namespace warfleet::ui {
class Image;
class LocalisedText;
class Rect;
}  // namespace warfleet::ui

namespace warfleet::scenes {

// A page that stays until the player clicks it or presses Escape, Space or Return.
class StoryScene : public Component {
 public:
  void AddFields(Fields& fields) override;
  void ShowFrame(float deltaTime) override;
  bool OnPointer(const PointerEvent& event) override;
  virtual void Exit() = 0;

 protected:
  static void Leave(const char* sceneName);
};

class InterstitialSceneGod final : public StoryScene {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;
  void Exit() override { Leave("ScreensScene"); }

 private:
  void ShowStage(int stage);  // counted from 1
  void MovePlateToTop();

  ui::Image* picture = nullptr;
  ui::LocalisedText *chapter = nullptr, *title = nullptr, *text = nullptr;
  ui::Rect* plate = nullptr;
  std::vector<int> wordsAbove;  // stages with the text at the top, because their pictures have room in the sky
  int TestingScreen = 1;        // the stage to show if the game was started directly in this scene
};

// Plays the closing scene of the campaign, and then opens the credits.
class CutsceneSceneGod final : public StoryScene {
 public:
  void OnStart() override;
  void Exit() override { Leave("LonelyCreditsScene"); }
};

// Plays one of the sounds below this object every few seconds, never the same sound twice in a row.
class CreakingWreck final : public Component {
 public:
  void OnStart() override { Creak(); }

 private:
  Task<> Creak();
};

class CreditsSceneGod final : public StoryScene {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;
  void ShowLate(float deltaTime) override;
  void Exit() override { Leave("ScreensScene"); }

 private:
  void FadeAtEdges() const;
  ui::Rect* roll = nullptr;
  float speed = 70;  // in units per second
  float _rolled = 0;
};

}  // namespace warfleet::scenes
