// Keeps the player from moving the camera while the menu or the help covers the battle.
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
  std::optional<NavigationPermittersState> _stateOnShowMenu;  // only set while the menu or the help is shown
};

}  // namespace warfleet::battle
