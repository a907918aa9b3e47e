// Ships sail towards the enemy cruiser and stop when something is in their way or in range. Their turrets find targets
// on their own.
#pragma once

#include "battle/buildables/turrets/turret_stats.h"
#include "battle/buildables/units/unit.h"
#include "battle/combat/ship_deaths.h"

namespace warfleet::battle {

class IManualDetectorProvider;
class IMovementDecider;
class MovementEffect;
class ShipTargetProcessorWrapper;

// How close a ship gets to its target. This depends on the range of one of its guns, the deciding gun.
enum class FightingDistance {
  Reach,         // as close as that gun needs to hit the target
  RangeOfGun,    // the gun's range, less its distance from the ship's centre
  RangeOfShip,   // the gun's range, regardless of where it is mounted
  RangeOfStern,  // the gun's range plus half the ship's length
};

class ShipController : public Unit, public virtual IShip {
 public:
  void AddFields(Fields& fields) override;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void ShowFrame(float deltaTime) override;
  void ApplyVariantStats(const StatVariant& variant) override;

  TargetType GetTargetType() const override { return TargetType::Ships; }
  float YSpawnOffset() const override { return ySpawnOffset; }
  float OptimalArmamentRangeInM() const override { return _optimalArmamentRangeInM; }
  bool KeepDistanceFromEnemyCruiser() const override { return keepDistanceFromEnemyCruiser; }
  void GiveWay() override;
  bool IsMoving() const override { return Velocity().x != 0; }
  void StartMoving() override;
  void StopMoving() override;
  void DisableMovement() override;

 protected:
  void ShowCompleted() override;
  virtual void OnShipCompleted() { ArmAndSail(); }
  void ArmAndSail();
  void OnLifeEnded() override { DisableMovement(); }
  void ShowConstruction() override;
  void ShowDeathEffects() override;
  std::vector<SpriteRenderer*> GetInGameRenderers() const override;
  using Unit::AddBuildRateBoostProviders;
  void AddBuildRateBoostProviders(battle::GlobalBoostProviders& global) override;
  void InitialiseTurrets();
  void SetupMovement();

 private:
  void UpdateArmament();
  float FindFightingDistance(const IBarrelWrapper& gun) const;
  std::vector<const IDamageCapability*> FindCapabilitiesAgainst(TargetType type) const;
  void AddUpDamageCapabilities();
  ITargetProcessor& CreateTargetProcessor();
  void CreateShipDetectors();
  IMovementDecider& CreateMovementDecider();

  float ySpawnOffset = 0;
  FightingDistance fightingDistance = FightingDistance::Reach;
  // Set for ships that gain nothing from getting closer, such as those that only shoot at aircraft.
  bool keepDistanceFromEnemyCruiser = false;
  float extraDistanceInM = 0;
  // The radius within which the ship notices friendly ships, in multiples of half its length.
  float friendDetectionRadiusMultiplier = 1.2f;
  IBarrelWrapper* _decidingGun = nullptr;  // determines the fighting distance; null: the first turret
  ShipDeathKind shipDeath{};
  ShipTargetProcessorWrapper* _targetProcessorWrapper = nullptr;
  MovementEffect* _movementEffect = nullptr;

  std::vector<IBarrelWrapper*> _turrets;
  std::vector<std::unique_ptr<DamageCapability>> _combinedCapabilities;
  float _optimalArmamentRangeInM = 0;
  IMovementDecider* _movementDecider = nullptr;
  IManualDetectorProvider* _enemyDetector = nullptr;
  IManualDetectorProvider* _friendDetector = nullptr;
  bool _isArmed = false, _isShownMoving = false;
};

}  // namespace warfleet::battle
