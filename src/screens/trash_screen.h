// The screen before a battle: two captains in front of their cruisers say what they think of each other.
#pragma once

#include "screens/screen_controller.h"

namespace warfleet::battle {
class BackgroundImageStats;
struct SkyStats;
}  // namespace warfleet::battle
namespace warfleet::ui {
class Image;
class ObjectView;
class Text;
}  // namespace warfleet::ui

namespace warfleet::screens {

// Shows a cruiser at the position that her hull defines for the left side, or mirrored on the right side.
void ShowCruiser(ui::ObjectView& view, const std::string& hull, int bodykit, bool isOnRight);

class TrashScreenController final : public ScreenController {
 public:
  void AddFields(Fields& fields) override;
  void OnPresenting() override;
  void Cancel() override;
  void LoadBattle();

 protected:
  void OnInitialise() override;

 private:
  void ShowPlace(int number, bool isSideQuest);
  void ShowLight(const battle::SkyStats& light);
  void ShowCoast(const battle::BackgroundImageStats& stats, const battle::SkyStats& light);
  void ShowBubbles(const data::TrashTalkData& talk);
  void ShowCruisers();
  void ShowAdvice();
  void ShowDifficulty();
  void ChangeDifficulty();

  ui::Image *sky = nullptr, *coast = nullptr;
  SceneObject* sea = nullptr;
  std::vector<std::pair<ui::Image*, Colour>> _water;  // the sea's images, with their original colours
  ui::ObjectView *playerCruiser = nullptr, *enemyCruiser = nullptr;
  ui::Image *playerCaptain = nullptr, *enemyCaptain = nullptr;
  ui::Text* advice = nullptr;
  ui::Image* adviceIcon = nullptr;
  SceneObject *difficulty = nullptr, *playerBubble = nullptr, *enemyBubble = nullptr;
};

}  // namespace warfleet::screens
