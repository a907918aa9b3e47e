// Bombers fly back and forth over their target. Fighters keep the sky above their cruiser clear.
#pragma once

#include "battle/buildables/aircraft/aircraft.h"
#include "battle/buildables/turrets/turret_stats.h"

namespace warfleet::battle {

class BarrelController;
class BombSpawner;
class IManualDetectorProvider;
class ProjectileStats;

// Climbs to its cruising altitude, drops one bomb each time it passes over its target, and turns around well beyond it.
// All bombers of a cruiser have the same target.
class BomberController final : public AircraftController, public ITargetConsumer {
 public:
  void AddFields(Fields& fields) override;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void Activate(const BuildableActivationArgs& args) override;
  void ApplyVariantStats(const StatVariant& variant) override;
  void SetTarget(ITarget* target) override;

 protected:
  std::vector<PatrolPoint> GetPatrolPoints() override;
  void OnBuildableCompleted() override;
  void OnFixedUpdate(float deltaTime) override;
  void OnBoostChanged() override { SetTargetVelocity(); }
  void CleanUp() override;

 private:
  void OnFirstPatrolPointReached();
  void SetTargetVelocity();
  void TryBombTarget();
  float FindBombFallTimeInS() const;
  bool IsReadyToTurnAround() const;
  bool IsOnTarget() const;
  void TurnAround();
  void Aim();
  bool IsFree(float aim, float velocity) const;
  const ITarget* FindFirstHit(float impactX, float velocity) const;
  const ITarget* FindFirstEnemyBetween(Vector2 start, Vector2 end) const;
  float FindDamagePerS() const;

  ProjectileStats* _bombStats = nullptr;
  BombSpawner* _bombSpawner = nullptr;
  std::unique_ptr<DamageCapability> _damageCapability;
  ITargetProcessor* _targetProcessor = nullptr;
  IBomberMovementController* _bomberMovementController = nullptr;
  ITarget* _target = nullptr;
  float _aim = 0;  // horizontal offset from the target's centre, in metres
  bool _haveDroppedBombOnRun = false, _isAtCruisingHeight = false;
};

// Patrols at half speed and chases enemy aircraft that come near, but never leaves its safe zone. It only fires at
// targets that it has chased.
class FighterController final : public AircraftController, public ITargetConsumer {
 public:
  void AddFields(Fields& fields) override;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void ApplyVariantStats(const StatVariant& variant) override;
  void SetTarget(ITarget* target) override;

 protected:
  std::vector<PatrolPoint> GetPatrolPoints() override;
  float PatrollingVelocityMultiplier() const override { return 0.5f; }
  float PositionEqualityMarginInM() const override { return 2; }
  void OnBuildableCompleted() override;
  void ShowCompleted() override;
  void OnFixedUpdate(float deltaTime) override;
  void CleanUp() override;

 private:
  // Provides the aircraft that the fighter chases. This is a separate object, because the fighter's own GetTarget
  // returns the fighter itself.
  struct Prey final : ITargetProvider {
    ITarget* GetTarget() const override { return target; }
    ITarget* target = nullptr;
  };
  // The objects that together find targets within a range and report them.
  struct Hunt {
    IManualDetectorProvider* detector = nullptr;
    ITargetFinder* finder = nullptr;
    IRankedTargetTracker* tracker = nullptr;
    ITargetProcessor* processor = nullptr;
    void End();
  };
  Hunt StartHunt(float rangeInM, ITargetFilter& filter);
  void HuntEnemyAircraft();
  void InitialiseGun();
  float FindDamagePerS() const;

  float enemyFollowDetectionRangeInM = 20;
  const AudioClip* firingSound = nullptr;
  BarrelController* _barrelController = nullptr;
  std::unique_ptr<DamageCapability> _damageCapability;
  IMovementController* _fighterMovementController = nullptr;
  Hunt _following, _shooting;
  Prey _prey;
};

}  // namespace warfleet::battle
