// Aircraft whose guns find targets on their own, so the aircraft only have to get within range.
#pragma once

#include "battle/buildables/aircraft/aircraft.h"

namespace warfleet::battle {

class IBarrelWrapper;
class FollowingXAxisMovementController;
class IManualDetectorProvider;
class ManualProximityTargetProcessorWrapper;

enum class GunshipRole {
  Escort,  // patrols ahead of its own cruiser and hovers over enemy ships that come near
  Siege,   // patrols above the enemy cruiser
  Ram,     // climbs, then rams the enemy cruiser while its guns keep firing
};

// Used by the gunship, the steam copter, the Zedovavudo and the rovidazer.
class GunshipController final : public AircraftController, public ITargetConsumer {
 public:
  void AddFields(Fields& fields) override;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void Activate(const BuildableActivationArgs& args) override;
  void ApplyVariantStats(const StatVariant& variant) override;
  // Sets the target to follow. The guns choose their own targets.
  void SetTarget(ITarget* target) override;

 protected:
  std::vector<PatrolPoint> GetPatrolPoints() override;
  void OnBuildableCompleted() override;
  void ShowCompleted() override;
  void OnLifeEnded() override;
  void CleanUp() override;
  std::vector<SpriteRenderer*> GetInGameRenderers() const override;

 private:
  std::vector<PatrolPoint> GetSiegePatrolPoints();
  void SetupTargetDetection();
  void StopDetectingTargets();
  void OnFirstPatrolPointReached();
  void ChooseMovementController();
  void SilenceBarrels();

  GunshipRole role = GunshipRole::Escort;
  float enemyHoverRangeInM = 5;
  float enemyFollowRangeInM = 15;
  ManualProximityTargetProcessorWrapper* _followingTargetProcessorWrapper = nullptr;

  std::vector<IBarrelWrapper*> _barrelWrappers;
  bool _areBarrelsActive = false;
  FollowingXAxisMovementController* _outsideRangeMovementController = nullptr;
  FollowingXAxisMovementController* _inRangeMovementController = nullptr;
  IManualDetectorProvider* _inRangeTargetDetector = nullptr;
  ITargetFinder* _inRangeTargetFinder = nullptr;
  ITargetTracker* _inRangeTargetTracker = nullptr;
  Subscription _inRangeTargetsChanged;
  ITarget* _target = nullptr;
  bool _isAtCruisingHeight = false;
};

}  // namespace warfleet::battle
