// Where the menus begin. A new player sees less.
#pragma once

#include "screens/screen_controller.h"

namespace warfleet::ui {
class Text;
}

namespace warfleet::screens {

class HomeScreenController final : public ScreenController {
 public:
  void AddFields(Fields& fields) override;
  void OnPresenting() override;

  void Play();
  void Continue();
  void StartTutorial();
  void Quit();

 private:
  void ShowWaysOn();

  SceneObject* firstTimeLayout = nullptr;       // before the tutorial
  SceneObject* firstTimeNonTutorial = nullptr;  // before the first real battle
  SceneObject* defaultLayout = nullptr;
  SceneObject* captain = nullptr;
  SceneObject *continueButton = nullptr, *levelsButton = nullptr;        // until the campaign is won
  SceneObject *lastBattleButton = nullptr, *sideQuestsButton = nullptr;  // from then on
  ui::Text* version = nullptr;
  SceneObject* lumoCheckBtn = nullptr;  // for a newer version; only where the publisher brings it
};

}  // namespace warfleet::screens
