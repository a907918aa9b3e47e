// Chooses the arena of a match against another player: its picture, what it costs, and what the victor gets.
#pragma once

#include "screens/screen_controller.h"

namespace warfleet::ui {
class Button;
class Image;
class Rect;
class Text;
}  // namespace warfleet::ui

namespace warfleet::screens {

class InputNamePopupPanelController;

class ArenaSelectPanelScreenController final : public ScreenController {
 public:
  // Through the online service, or straight to a device that was named on the command line.
  static bool CanMeetPlayers(const data::DataProvider& data);

  void AddFields(Fields& fields) override;
  void OnPresenting() override;
  void ShowFrame(float deltaTime) override;

  int IndexCurrentArena() const { return _index; }
  void ShowNext() { ShowArena(_index + 1); }
  void ShowPrevious() { ShowArena(_index - 1); }
  void StartBattle();
  void OnDismissing() override { _named.End(); }

 protected:
  void OnInitialise() override;

 private:
  void ShowArena(int index);
  void UpdateValueStrings();
  void Place(ui::Image& picture, float share);

  ui::Image *picture = nullptr, *lastPicture = nullptr;
  ui::Text *arenaName = nullptr, *costCoins = nullptr, *costCredits = nullptr, *prizeCoins = nullptr,
           *prizeCredits = nullptr;
  ui::Button *nextButton = nullptr, *previousButton = nullptr, *battleButton = nullptr;
  SceneObject* loadingSpinner = nullptr;
  InputNamePopupPanelController* namePopup = nullptr;
  Subscription _named;
  int _index = -1;     // none yet: where the last match was
  int _direction = 0;  // from which side the new picture comes; 0: it stands
  float _slidFor = 0;
};

using MultiplayScreenController = ArenaSelectPanelScreenController;

}  // namespace warfleet::screens
