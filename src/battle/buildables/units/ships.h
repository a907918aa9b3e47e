// Ships: they sail towards the enemy cruiser, stop for whatever is in their way or in reach, and leave the shooting to
// their turrets.
#pragma once

#include "battle/buildables/turrets/turret_stats.h"
#include "battle/buildables/units/unit.h"
#include "battle/combat/ship_deaths.h"

namespace warfleet::battle {

class IBarrelWrapper;
class IManualDetectorProvider;
class IMovementDecider;
class MovementEffect;
class ShipTargetProcessorWrapper;

// How near a ship goes to its target, from the range of the gun that decides.
enum class FightingDistance {
  Reach,         // as near as that gun must
  RangeOfGun,    // its range, less its distance from the ship's middle
  RangeOfShip,   // its range, wherever it stands
  RangeOfStern,  // half a length further away
};
inline const char* NamesOf(FightingDistance) { return "Reach RangeOfGun RangeOfShip RangeOfStern"; }

class ShipController : public Unit, public virtual IShip {
 public:
  void AddFields(Fields& fields) override;
  using Unit::StaticInitialise;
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
  virtual void OnShipCompleted();
  void OnLifeEnded() override { DisableMovement(); }
  void ShowConstruction() override;
  void ShowDeathEffects() override;
  std::vector<SpriteRenderer*> GetInGameRenderers() const override;
  using Unit::AddBuildRateBoostProviders;
  void AddBuildRateBoostProviders(battle::GlobalBoostProviders& global, std::vector<BoostProviders*>& lists) override;
  void InitialiseTurrets();
  void SetupMovement();

 private:
  void AddUpTurrets();
  float FindFightingDistance(const IBarrelWrapper& gun) const;
  void FindDamageCapabilities();

  float ySpawnOffset = 0;
  FightingDistance fightingDistance = FightingDistance::Reach;
  bool keepDistanceFromEnemyCruiser = false;  // one that is no use at its bow, or that shoots at aircraft only
  float extraDistanceInM = 0;
  float friendDetectionRadiusMultiplier = 1.2f;  // of its half length: the room that it leaves to the one ahead
  IBarrelWrapper* _decidingGun = nullptr;        // none: its first
  ShipDeathKind shipDeath = ShipDeathKind::Frigate;
  ShipTargetProcessorWrapper* _targetProcessorWrapper = nullptr;
  MovementEffect* _movementEffect = nullptr;

  std::vector<IBarrelWrapper*> _turrets;
  std::vector<std::unique_ptr<DamageCapability>> _combinedCapabilities;
  float _optimalArmamentRangeInM = 0;
  IMovementDecider* _movementDecider = nullptr;
  IManualDetectorProvider* _enemyDetector = nullptr;
  IManualDetectorProvider* _friendDetector = nullptr;
  bool _isArmed = false;
  bool _isShownMoving = false;
};

}  // namespace warfleet::battle
