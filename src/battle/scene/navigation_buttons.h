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
  void SwapSides();  // for a player whose cruiser is on the right; the left button still leads to the left cruiser
  SceneObject& PlayerCruiserButton() const;
  SceneObject& OverviewButton() const;
  SceneObject& EnemyCruiserButton() const;
  HighlightArgs CreateHighlightArgs(IHighlightArgsFactory& highlightArgsFactory) override;

 private:
  ui::CanvasGroupButton* overviewButton = nullptr;  // null if the buttons are the captains' portraits
  ui::CanvasGroupButton* playerCruiserButton = nullptr;
  ui::CanvasGroupButton* enemyCruiserButton = nullptr;
};

}  // namespace warfleet::battle
