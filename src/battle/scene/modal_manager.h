// Holds the view still while something stands over the battle: the menu, or the help.
#pragma once

#include <optional>

#include "battle/scene/i_camera.h"

namespace warfleet::battle {

class ModalManager {
 public:
  explicit ModalManager(NavigationPermitterManager& navigationPermitterManager)
      : _navigationPermitterManager(navigationPermitterManager) {}

 protected:
  ~ModalManager() = default;
  void ShowModal() {
    if (!_stateOnShowMenu) _stateOnShowMenu = _navigationPermitterManager.PauseNavigation();
  }
  void HideModal() {
    if (_stateOnShowMenu) _navigationPermitterManager.RestoreNavigation(*_stateOnShowMenu);
    _stateOnShowMenu.reset();
  }

 private:
  NavigationPermitterManager& _navigationPermitterManager;
  std::optional<NavigationPermittersState> _stateOnShowMenu;  // only while something is shown
};

}  // namespace warfleet::battle
