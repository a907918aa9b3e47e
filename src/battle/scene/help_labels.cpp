/*
 * Toggles a modal overlay of help labels and picks the labels that fit the panels open at that
 * moment. A click on the button reaches the manager, which enters the modal state, reads both
 * panel states once and passes them to the labels. While the overlay stays open, one label keeps
 * following the height of the details, but the choice of labels isn't made again.
 */
#include "battle/scene/help_labels.h"

#include "battle/scene/item_details.h"
#include "engine/objects/fields.h"

namespace warfleet::battle {

static const RegisterComponents<HelpLabels, HelpButton> registered;

void HelpLabels::AddFields(Fields& fields) {
  fields.Add("cruiserHealth", cruiserHealth).Child("CruiserHealth");
  fields.Add("leftBottom", leftBottom).Child("LeftBottom");
  fields.Add("buildingCategories", buildingCategories).Child("BuildingCategories");
  fields.Add("rightBottom", rightBottom).Child("RightBottom");
  fields.Add("informator", informator).Child("Informator");
  fields.Add("buildMenu", buildMenu).Child("BuildMenu");
  fields.Add("details", details);
}

// With the informator open, only the health label, the informator's label and, if the selector is
// open, the build menu's label remain.
void HelpLabels::Show(bool isSelectorShown, bool isInformatorShown) {
  const auto show = [](ui::Panel* panel, bool isShown) {
    if (isShown) {
      panel->Show();
    } else {
      panel->Hide();
    }
  };
  show(cruiserHealth, true);
  show(leftBottom, !isInformatorShown);
  show(rightBottom, _hasSpeeds && !isInformatorShown);
  show(buildingCategories, !isSelectorShown && !isInformatorShown);
  show(informator, isInformatorShown);
  show(buildMenu, isSelectorShown);
  details->ShowFigures(false);  // leaves room for the label above the details
  GameObject().SetActive(true);
}

// Keeps a label right above the details, which are only as high as their contents.
void HelpLabels::ShowLate(float) {
  constexpr float gap = 28;  // for the label's tail
  const ui::Rect& panel = ui::Rect::Of(details->GameObject());
  ui::Rect& label = ui::Rect::Of(informator->GameObject());
  // With a panel bottom of 10 and a height of 200, the label goes to 10 + 200 + 28 = 238.
  const float bottom = panel.bottom + panel.Size().y + gap;
  if (label.bottom == bottom) return;
  label.bottom = bottom;
  label.Changed();
}

// Mirrors the offsets: left 20 and right 300 become 300 and 20. A second call would undo the
// first.
void HelpLabels::SwapSides() {
  const auto swapSides = [](SceneObject& label) {
    ui::Rect& rect = ui::Rect::Of(label);
    std::swap(rect.left, rect.right);
    rect.Changed();
  };
  for (SceneObject* label : cruiserHealth->GameObject().Children()) swapSides(*label);
  swapSides(leftBottom->GameObject());
}

void HelpLabelManager::ShowHelpLabels() {
  if (_isShown.Value()) return;
  ShowModal();
  _helpLabels.Show(_selectorPanel.TargetState() == ui::PanelState::Shown, _isInformatorShown());
  // Set last, so observers find the labels already in place.
  _isShown.SetValue(true);
}

void HelpLabelManager::HideHelpLabels() {
  if (!_isShown.Value()) return;
  HideModal();
  _helpLabels.Hide();
  _isShown.SetValue(false);
}

void HelpButton::Initialise(ISingleSoundPlayer& soundPlayer, HelpLabelManager& helpLabelManager) {
  CanvasGroupButton::Initialise(soundPlayer, [&helpLabelManager] {
    if (helpLabelManager.IsShown().Value()) {
      helpLabelManager.HideHelpLabels();
    } else {
      helpLabelManager.ShowHelpLabels();
    }
  });
}

}  // namespace warfleet::battle
