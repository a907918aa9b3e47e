// The battle's camera, which glides to wherever the player or the game sends it. `CameraInitialiser` assembles its
// parts.
#pragma once

#include "battle/scene/camera_calculator.h"
#include "battle/scene/camera_targets.h"
#include "battle/scene/i_battle_scene.h"
#include "battle/scene/i_camera.h"

namespace warfleet {
class Camera;
}

namespace warfleet::battle {

class IUpdaterProvider;
class ItemDetailsPanel;

// Determines how fast the camera glides: slowly to a sinking cruiser, and at normal speed for all other commands. When
// the player moves the camera, the speed of the last command still applies.
class CameraTransitionSpeedManager final {
 public:
  CameraTransitionSpeedManager(float normalSmoothTime, float slowSmoothTime)
      : _normalSmoothTime(normalSmoothTime), _slowSmoothTime(slowSmoothTime), _smoothTime(normalSmoothTime) {}
  float SmoothTime() const { return _smoothTime; }  // in seconds
  void SetNormalTransitionSpeed() { _smoothTime = _normalSmoothTime; }
  void SetSlowTransitionSpeed() { _smoothTime = _slowSmoothTime; }

 private:
  const float _normalSmoothTime, _slowSmoothTime;
  float _smoothTime;
};

// Runs in real time, so that the camera also moves while the game is paused.
class SmoothCameraAdjuster final : public ICameraAdjuster {
 public:
  SmoothCameraAdjuster(const ICameraTargetProvider& cameraTargetProvider, ICamera& camera, const ITime& time,
                       const CameraTransitionSpeedManager& speedManager)
      : _cameraTargetProvider(cameraTargetProvider), _camera(camera), _time(time), _speedManager(speedManager) {}
  const Event<>& CompletedAdjustment() const override { return _completedAdjustment; }
  void AdjustCamera() override;

 private:
  bool AdjustZoom(float targetOrthographicSize);
  bool AdjustPosition(Vector2 targetPosition);
  const ICameraTargetProvider& _cameraTargetProvider;
  ICamera& _camera;
  const ITime& _time;
  const CameraTransitionSpeedManager& _speedManager;
  float _sizeChangeVelocity = 0;
  Vector2 _positionChangeVelocity;
  Event<> _completedAdjustment;
};

// The places in a battle that the camera can be sent to.
struct CameraTargets {
  CameraTargets(const CameraCalculator& calculator, const CameraCalculatorSettings& settings,
                const ICruiser& playerCruiser, const ICruiser& enemyCruiser);

  CameraTarget PlayerCruiserTarget, PlayerCruiserDeathTarget, PlayerCruiserNukedTarget, PlayerNavalFactoryTarget;
  CameraTarget EnemyCruiserTarget, EnemyCruiserDeathTarget, EnemyCruiserNukedTarget, EnemyNavalFactoryTarget;
  CameraTarget MidLeftTarget, OverviewTarget;
};

class CameraFocuser final : public ICameraFocuser {
 public:
  // The trump provider takes precedence over all of the player's input.
  CameraFocuser(const CameraTargets& targets, StaticCameraTargetProvider& trumpCameraTargetProvider,
                StaticCameraTargetProvider& defaultCameraTargetProvider, CameraTransitionSpeedManager& speedManager)
      : _targets(targets),
        _trump(trumpCameraTargetProvider),
        _default(defaultCameraTargetProvider),
        _speedManager(speedManager) {}

  void FocusOnPlayerCruiser() override { Show(_targets.PlayerCruiserTarget); }
  void FocusOnPlayerCruiserDeath() override { ShowTheEnd(_targets.PlayerCruiserDeathTarget); }
  void FocusOnPlayerCruiserNuke() override { ShowTheEnd(_targets.PlayerCruiserNukedTarget); }
  void FocusOnPlayerNavalFactory() override { Show(_targets.PlayerNavalFactoryTarget); }
  void FocusOnEnemyCruiser() override { Show(_targets.EnemyCruiserTarget); }
  void FocusOnEnemyCruiserDeath() override { ShowTheEnd(_targets.EnemyCruiserDeathTarget); }
  void FocusOnEnemyCruiserNuke() override { ShowTheEnd(_targets.EnemyCruiserNukedTarget); }
  void FocusOnEnemyNavalFactory() override { Show(_targets.EnemyNavalFactoryTarget); }
  void FocusMidLeft() override { Show(_targets.MidLeftTarget); }
  void FocusOnOverview() override { Show(_targets.OverviewTarget); }
  // Returns whether this is the place that the camera was last sent to.
  bool IsShowing(const CameraTarget& target) const { return _shown && *_shown == target; }
  void ShowAgain() { _default.SetTarget(*_shown); }  // call this when the position of that place has changed

 private:
  void Show(const CameraTarget& target);
  void ShowTheEnd(const CameraTarget& target);
  const CameraTargets& _targets;
  StaticCameraTargetProvider& _trump;
  StaticCameraTargetProvider& _default;
  CameraTransitionSpeedManager& _speedManager;
  const CameraTarget* _shown = nullptr;  // one of _targets
};

// Moves from one cruiser to the other via the overview, so that players see where they are going.
class IndirectCameraFocuser final : public ICameraFocuser, public Listener {
 public:
  static constexpr float INDIRECTION_BUFFER_IN_M = 10;
  IndirectCameraFocuser(ICameraFocuser& coreFocuser, const ICamera& camera, const CameraTargets& targets,
                        const CameraTargetTracker& overviewTargetTracker);

  void FocusOnPlayerCruiser() override;
  void FocusOnPlayerCruiserDeath() override { Directly().FocusOnPlayerCruiserDeath(); }
  void FocusOnPlayerCruiserNuke() override { Directly().FocusOnPlayerCruiserNuke(); }
  void FocusOnPlayerNavalFactory() override { Directly().FocusOnPlayerNavalFactory(); }
  void FocusOnEnemyCruiser() override;
  void FocusOnEnemyCruiserDeath() override { Directly().FocusOnEnemyCruiserDeath(); }
  void FocusOnEnemyCruiserNuke() override { Directly().FocusOnEnemyCruiserNuke(); }
  void FocusOnEnemyNavalFactory() override { Directly().FocusOnEnemyNavalFactory(); }
  void FocusMidLeft() override { Directly().FocusMidLeft(); }
  void FocusOnOverview() override { Directly().FocusOnOverview(); }

 private:
  enum class IndirectFocusTarget { None, PlayerCruiser, EnemyCruiser };
  ICameraFocuser& Directly() {
    _indirectFocusTarget = IndirectFocusTarget::None;
    return _coreFocuser;
  }
  bool IsBeyondTheMiddle(const CameraTarget& target) const;
  void GoOn();
  ICameraFocuser& _coreFocuser;
  const ICamera& _camera;
  const CameraTargets& _targets;
  IndirectFocusTarget _indirectFocusTarget = IndirectFocusTarget::None;
};

class CruiserDeathCameraFocuser final : public ICruiserDeathCameraFocuser {
 public:
  explicit CruiserDeathCameraFocuser(ICameraFocuser& cameraFocuser) : _cameraFocuser(cameraFocuser) {}
  void FocusOnLosingCruiser(const ICruiser& losingCruiser) override;

 private:
  ICameraFocuser& _cameraFocuser;
};

class PlayerCruiserFocusHelper final : public IPlayerCruiserFocusHelper {
 public:
  PlayerCruiserFocusHelper(const ICamera& camera, ICameraFocuser& cameraFocuser, const ICruiser& playerCruiser,
                           bool isTutorial)
      : _camera(camera), _cameraFocuser(cameraFocuser), _playerCruiser(playerCruiser), _isTutorial(isTutorial) {}
  void FocusOnPlayerCruiserIfNeeded() override;
  void FocusOnPlayerBowSlotIfNeeded() override;

 private:
  const ICamera& _camera;
  ICameraFocuser& _cameraFocuser;
  const ICruiser& _playerCruiser;
  const bool _isTutorial;
};

// Shifts the view so that panels don't hide ships. The widest view has room for both cruisers, including the last
// building at each stern, and shows the sea above the panels at the bottom. In closer views, only two panels raise the
// sea: a tall explanation on a wide phone, and the details of a ship or of a factory that builds ships. Players on the
// right see their own cruiser further to the left, because the details are always in the lower right corner.
class ViewLift final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void ShowLate(float deltaTime) override;

  Camera* camera = nullptr;
  std::vector<SceneObject*> panels;
  SceneObject* explanation = nullptr;
  ItemDetailsPanel* details = nullptr;
  const ICruiser* playerCruiser = nullptr;

 private:
  float FindLift() const;
  float FindHeightOfPanels() const;
  float FindHeightOfDetails() const;
  const ITarget* DescribedShip() const;
  bool DoDetailsHideShip() const;
  float FindAside() const;
  float FindWidening() const;
  bool IsPlacingBuilding() const;
  bool WaitsToSink(float wantedLift, float deltaTime);
  float _maySinkInS = 0;
};

class CameraInitialiser final : public Component {
 public:
  void AddFields(Fields& fields) override;
  // Both cruisers must already be in their final positions.
  CameraComponents Initialise(const ISettingsManager& settingsManager, const ICruiser& playerCruiser,
                              const ICruiser& enemyCruiser, const NavigationPermitters& navigationPermitters,
                              IUpdaterProvider& updaterProvider);

  Camera* mainCamera = nullptr;
  TogglableDragTracker* dragTracker = nullptr;

 private:
  struct Sources;
  struct Parts;

  float overviewPositionEqualityMarginInM = 2;
  float overviewOrthographicSizeEqualityMargin = 2;
  int edgeRegionWidthInPixels = 5;
  float normalCameraSmoothTime = 0.15f;
  float slowCameraSmoothTime = 0.5f;
};

}  // namespace warfleet::battle
