// Buttons that take the camera to a cruiser, or show the whole battle.
#pragma once

#include "core/highlightable.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class IBroadcastingFilter;
class ISingleSoundPlayer;
}  // namespace warfleet
namespace warfleet::ui {
class CanvasGroupButton;
}

namespace warfleet::battle {

class ICameraFocuser;

class NavigationButtonsPanel final : public Component, public virtual IHighlightable {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(IBroadcastingFilter& enabledFilter, ICameraFocuser& cameraFocuser,
                  ISingleSoundPlayer& singleSoundPlayer);
  void ChangeSides();  // where the player's cruiser is the right one: the left button always leads to the left
  SceneObject& PlayerCruiserButton() const;
  SceneObject& OverviewButton() const;
  SceneObject& EnemyCruiserButton() const;
  HighlightArgs CreateHighlightArgs(IHighlightArgsFactory& highlightArgsFactory) override;

 private:
  ui::CanvasGroupButton* overviewButton = nullptr;  // not beside the captains
  ui::CanvasGroupButton* playerCruiserButton = nullptr;
  ui::CanvasGroupButton* enemyCruiserButton = nullptr;
};

}  // namespace warfleet::battle
