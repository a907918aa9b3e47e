/*
 * Ties each button of the panel to a move of the camera and puts all of them under one filter. The
 * panel comes in two forms, told apart by whether overviewButton was loaded. SwapSides belongs
 * before Initialise, because with portraits it exchanges the pointers to which Initialise then
 * binds the clicks.
 */
#include "battle/scene/navigation_buttons.h"

#include "battle/scene/i_camera.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/rect.h"
#include "ui/buttons.h"

namespace warfleet::battle {

static const RegisterComponents<NavigationButtonsPanel> registered;

void NavigationButtonsPanel::AddFields(Fields& fields) {
  fields.Add("overviewButton", overviewButton).Optional();
  fields.Add("playerCruiserButton", playerCruiserButton);
  fields.Add("enemyCruiserButton", enemyCruiserButton);
}

// The captains' portraits stay in place and swap roles. The buttons with icons swap places instead.
void NavigationButtonsPanel::SwapSides() {
  if (!overviewButton) {
    std::swap(playerCruiserButton, enemyCruiserButton);
    return;
  }
  // The player's button moves last, so that the overview button ends up between the two cruisers'
  // buttons again.
  for (ui::CanvasGroupButton* button : {overviewButton, playerCruiserButton}) button->GameObject().MoveToFront();
  ui::Rect::Of(GameObject()).Changed();
}

void NavigationButtonsPanel::Initialise(IBroadcastingFilter& enabledFilter, ICameraFocuser& cameraFocuser,
                                        ISingleSoundPlayer& singleSoundPlayer) {
  std::vector<ui::ITogglable*> buttons{playerCruiserButton, enemyCruiserButton};
  playerCruiserButton->Initialise(singleSoundPlayer, [&cameraFocuser] { cameraFocuser.FocusOnPlayerCruiser(); });
  enemyCruiserButton->Initialise(singleSoundPlayer, [&cameraFocuser] { cameraFocuser.FocusOnEnemyCruiser(); });
  // A null pointer must not get into the list that the toggler works through.
  if (overviewButton) {
    overviewButton->Initialise(singleSoundPlayer, [&cameraFocuser] { cameraFocuser.FocusOnOverview(); });
    buttons.push_back(overviewButton);
  }
  GetScene().Make<ui::FilterToggler>(enabledFilter, buttons);
}

SceneObject& NavigationButtonsPanel::PlayerCruiserButton() const { return playerCruiserButton->GameObject(); }
// Needs a panel with an overview button; among the captains' portraits the pointer is null.
SceneObject& NavigationButtonsPanel::OverviewButton() const { return overviewButton->GameObject(); }
SceneObject& NavigationButtonsPanel::EnemyCruiserButton() const { return enemyCruiserButton->GameObject(); }

HighlightArgs NavigationButtonsPanel::CreateHighlightArgs(IHighlightArgsFactory& highlightArgsFactory) {
  return highlightArgsFactory.CreateForOnCanvasObject(ui::Rect::Of(GameObject()), 1);
}

}  // namespace warfleet::battle
