// The battle camera's interface: where the camera can be sent, when it has arrived, and which input may move it.
#pragma once

#include "core/commands.h"

namespace warfleet {
class ICamera;
}  // namespace warfleet

namespace warfleet::battle {

class CameraCalculatorSettings;
class ICruiserDeathCameraFocuser;
class TogglableDragTracker;

// Sends the camera to a place in the battle. The player's swipes and zooms take precedence until a cruiser sinks.
class ICameraFocuser {
 public:
  virtual ~ICameraFocuser() = default;
  virtual void FocusOnPlayerCruiser() = 0;
  virtual void FocusOnPlayerCruiserDeath() = 0;
  virtual void FocusOnPlayerCruiserNuke() = 0;
  virtual void FocusOnPlayerNavalFactory() = 0;
  virtual void FocusOnEnemyCruiser() = 0;
  virtual void FocusOnEnemyCruiserDeath() = 0;
  virtual void FocusOnEnemyCruiserNuke() = 0;
  virtual void FocusOnEnemyNavalFactory() = 0;
  virtual void FocusMidLeft() = 0;
  virtual void FocusOnOverview() = 0;
};

// For battles without a display.
class DummyCameraFocuser final : public ICameraFocuser {
 public:
  void FocusOnPlayerCruiser() override {}
  void FocusOnPlayerCruiserDeath() override {}
  void FocusOnPlayerCruiserNuke() override {}
  void FocusOnPlayerNavalFactory() override {}
  void FocusOnEnemyCruiser() override {}
  void FocusOnEnemyCruiserDeath() override {}
  void FocusOnEnemyCruiserNuke() override {}
  void FocusOnEnemyNavalFactory() override {}
  void FocusMidLeft() override {}
  void FocusOnOverview() override {}
};

class ICameraAdjuster {
 public:
  virtual ~ICameraAdjuster() = default;
  // Raised in every frame in which the camera is at its target.
  virtual const Event<>& CompletedAdjustment() const = 0;
  virtual void AdjustCamera() = 0;
};

// Determines which input may move the camera. The tutorial switches single filters; dialogs and the end of a battle
// switch all of them.
struct NavigationPermitters {
  BroadcastingFilter NavigationButtonsFilter{true};
  BroadcastingFilter ScrollWheelAndPinchZoomFilter{true};  // also permits scrolling at the edges of the screen
  BroadcastingFilter SwipeFilter{true};
  BroadcastingFilter HotkeyFilter{true};
  CompositeBroadcastingFilter NavigationFilter{
      true, {&NavigationButtonsFilter, &ScrollWheelAndPinchZoomFilter, &SwipeFilter, &HotkeyFilter}};
};

struct NavigationPermittersState {
  bool CompositeNavigationFilter;
  bool NavigationButtonsFilter;
  bool ScrollWheelAndPinchZoomFilter;
  bool SwipeFilter;
  bool HotkeyFilter;
};

// Keeps the player from moving the camera while a dialog is open.
class NavigationPermitterManager final {
 public:
  explicit NavigationPermitterManager(NavigationPermitters& permitters) : _permitters(permitters) {}
  NavigationPermittersState PauseNavigation();
  void RestoreNavigation(const NavigationPermittersState& state);
  void EndNavigation();  // for the rest of the battle, even if a dialog closes afterwards

 private:
  NavigationPermitters& _permitters;
  bool _hasEnded = false;
};

struct CameraComponents {
  ICamera& MainCamera;
  ICameraAdjuster& CameraAdjuster;
  ICameraFocuser& CameraFocuser;
  ICruiserDeathCameraFocuser& CruiserDeathCameraFocuser;
  const CameraCalculatorSettings& Settings;
  TogglableDragTracker& DragTracker;
};

}  // namespace warfleet::battle
