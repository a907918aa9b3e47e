// The main menu. New players see fewer buttons.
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
  void StartTutorial();
  void Quit();

 private:
  void ShowCampaignButtons();

  SceneObject* firstTimeLayout = nullptr;       // shown before the tutorial
  SceneObject* firstTimeNonTutorial = nullptr;  // shown before the first real battle
  SceneObject *defaultLayout = nullptr, *captain = nullptr;
  SceneObject *continueButton = nullptr, *levelsButton = nullptr;        // shown until the campaign is won
  SceneObject *lastBattleButton = nullptr, *sideQuestsButton = nullptr;  // shown after the campaign is won
  ui::Text* version = nullptr;
  SceneObject* lumoCheckBtn = nullptr;  // checks for an update; Android only
};

}  // namespace warfleet::screens
