// The battle's camera: it glides to wherever the player or the game wants it. `CameraInitialiser` puts it together.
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

// Slow for the end of a cruiser, normal for all else. The player's own moves keep the speed of the last such command.
class CameraTransitionSpeedManager final {
 public:
  CameraTransitionSpeedManager(float normalSmoothTime, float slowSmoothTime)
      : _normalSmoothTime(normalSmoothTime), _slowSmoothTime(slowSmoothTime), _smoothTime(normalSmoothTime) {}
  float SmoothTime() const { return _smoothTime; }  // seconds
  void SetNormalTransitionSpeed() { _smoothTime = _normalSmoothTime; }
  void SetSlowTransitionSpeed() { _smoothTime = _slowSmoothTime; }

 private:
  const float _normalSmoothTime, _slowSmoothTime;
  float _smoothTime;
};

// In real time: also through a pause.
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

// The places of a battle that have a name.
struct CameraTargets {
  CameraTargets(const CameraCalculator& calculator, const CameraCalculatorSettings& settings,
                const ICruiser& playerCruiser, const ICruiser& enemyCruiser);

  CameraTarget PlayerCruiserTarget, PlayerCruiserDeathTarget, PlayerCruiserNukedTarget, PlayerNavalFactoryTarget;
  CameraTarget EnemyCruiserTarget, EnemyCruiserDeathTarget, EnemyCruiserNukedTarget, EnemyNavalFactoryTarget;
  CameraTarget MidLeftTarget, OverviewTarget;
};

class CameraFocuser final : public ICameraFocuser {
 public:
  // The trump provider comes before all that the player does.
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
  // The place with a name that this target is: the one that was shown last, or none.
  const CameraTarget* NamedAs(const CameraTarget& target) const {
    return _shown && *_shown == target ? _shown : nullptr;
  }

 private:
  void Show(const CameraTarget& target);
  void ShowTheEnd(const CameraTarget& target);
  const CameraTargets& _targets;
  StaticCameraTargetProvider& _trump;
  StaticCameraTargetProvider& _default;
  CameraTransitionSpeedManager& _speedManager;
  const CameraTarget* _shown = nullptr;
};

// From one cruiser to the other it goes by way of the overview, so that the player sees where he is going.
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

// In the widest view both cruisers are seen whole, to the last building on the stern, and the sea is lifted above
// whatever lies over its lower edge, so that no panel hides a ship. Who fights on the right sees his own cruiser as far
// to the left as the other one does: details are always shown in the right corner. A long explanation on a long phone
// lifts the sea in closer views, too.
class ViewLift final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void ShowLate(float deltaTime) override;

  Camera* camera = nullptr;
  std::vector<SceneObject*> panels;
  SceneObject* explanation = nullptr;
  const ICruiser* playerCruiser = nullptr;

 private:
  float FindLift() const;
  float FindAside() const;
  float _restsFor = 0;  // seconds before it sinks again: panels come and go with the pointer
};

class CameraInitialiser final : public Component {
 public:
  void AddFields(Fields& fields) override;
  // Both cruisers must stand where they will fight.
  CameraComponents Initialise(const ISettingsManager& settingsManager, const ICruiser& playerCruiser,
                              const ICruiser& enemyCruiser, const NavigationPermitters& navigationPermitters,
                              IUpdaterProvider& updaterProvider);

  Camera* mainCamera = nullptr;
  TogglableDragTracker* dragTracker = nullptr;

 private:
  struct Parts;

  float overviewPositionEqualityMarginInM = 2;
  float overviewOrthographicSizeEqualityMargin = 2;
  int edgeRegionWidthInPixels = 5;
  float normalCameraSmoothTime = 0.15f;
  float slowCameraSmoothTime = 0.5f;
};

}  // namespace warfleet::battle
