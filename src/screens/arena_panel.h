// The panel where the player chooses the arena of a match: its picture, its cost, and the winner's prize.
#pragma once

#include "screens/screen_controller.h"

namespace warfleet::ui {
class Button;
class Image;
class Text;
}  // namespace warfleet::ui

namespace warfleet::screens {

class InputNamePopupPanelController;

class ArenaSelectPanelScreenController final : public ScreenController {
 public:
  // Returns whether matches are possible: through the online service, or directly with -Host or -Join.
  static bool CanMeetPlayers(const data::DataProvider& data);

  void AddFields(Fields& fields) override;
  void OnPresenting() override;
  void ShowFrame(float deltaTime) override;

  int IndexCurrentArena() const { return _index; }
  void ShowNext() { ShowArena(_index + 1); }
  void ShowPrevious() { ShowArena(_index - 1); }
  void StartBattle();
  void OnDismissing() override { _namePopupClosed.End(); }

 protected:
  void OnInitialise() override;

 private:
  void ShowArena(int index);
  void UpdateValueStrings();
  const char* WhyRefused() const;
  void AskForName();
  void Place(ui::Image& picture, float share);

  ui::Image *picture = nullptr, *lastPicture = nullptr;
  ui::Text *arenaName = nullptr, *costCoins = nullptr, *costCredits = nullptr, *prizeCoins = nullptr,
           *prizeCredits = nullptr;
  SceneObject *freeEntry = nullptr, *prize = nullptr;
  ui::Button *nextButton = nullptr, *previousButton = nullptr, *battleButton = nullptr;
  SceneObject* loadingSpinner = nullptr;
  InputNamePopupPanelController* namePopup = nullptr;
  Subscription _namePopupClosed;
  int _index = -1;     // -1 until the panel opens; it then starts at the last match's arena
  int _direction = 0;  // side from which the new picture slides in: 1 right, -1 left; 0: no slide
  float _slideTime = 0;
};

using MultiplayScreenController = ArenaSelectPanelScreenController;

}  // namespace warfleet::screens
