// Labels that explain the parts of the battle's display. Which ones are shown depends on the open panels.
#pragma once

#include <functional>

#include "battle/scene/modal_manager.h"
#include "ui/buttons.h"
#include "ui/panels.h"

namespace warfleet::battle {

class ItemDetailsPanel;

class HelpLabels final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Show(bool isSelectorShown, bool isInformatorShown);
  void SwapSides();  // for a player whose cruiser is on the right
  // Only sets a flag that the next Show reads, so call it before the labels are opened.
  void HideSpeeds() { _hasSpeeds = false; }
  void Hide() { GameObject().SetActive(false); }
  void ShowLate(float deltaTime) override;

 private:
  bool _hasSpeeds = true;
  // This and the panels below are null until they are filled through AddFields. Show uses them
  // without a check, so it must not run earlier.
  ItemDetailsPanel* details = nullptr;
  ui::Panel *cruiserHealth = nullptr, *leftBottom = nullptr, *buildingCategories = nullptr, *rightBottom = nullptr,
            *informator = nullptr, *buildMenu = nullptr;
};

// Pairs each ShowModal with one HideModal: a repeated call to show or hide returns early because
// of _isShown.
class HelpLabelManager final : public ModalManager {
 public:
  // Keeps references to the labels and the selector panel, so both must outlive the manager.
  HelpLabelManager(NavigationPermitterManager& navigationPermitterManager, HelpLabels& helpLabels,
                   const ui::ISlidingPanel& selectorPanel, std::function<bool()> isInformatorShown)
      : ModalManager(navigationPermitterManager),
        _helpLabels(helpLabels),
        _selectorPanel(selectorPanel),
        _isInformatorShown(std::move(isInformatorShown)) {}
  const ObservableValue<bool>& IsShown() const { return _isShown; }
  void ShowHelpLabels();
  void HideHelpLabels();

 private:
  HelpLabels& _helpLabels;
  const ui::ISlidingPanel& _selectorPanel;
  std::function<bool()> _isInformatorShown;
  ObservableValue<bool> _isShown;
};

class HelpButton final : public ui::CanvasGroupButton {
 public:
  using CanvasGroupButton::Initialise;
  // Each click toggles by the manager's current state. The click handler keeps a reference to the
  // manager, which must outlive it.
  void Initialise(ISingleSoundPlayer& soundPlayer, HelpLabelManager& helpLabelManager);
};

}  // namespace warfleet::battle
