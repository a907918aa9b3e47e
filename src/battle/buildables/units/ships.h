// Ships: they sail towards the enemy cruiser, stop for whatever is in their way or in reach, and leave the shooting to
// their turrets.
#pragma once

#include "battle/buildables/turrets/turret_stats.h"
#include "battle/buildables/units/unit.h"
#include "battle/combat/ship_deaths.h"

namespace warfleet {
class SoundKey;
}

namespace warfleet::battle {

class IBarrelWrapper;
class IManualDetectorProvider;
class IMovementDecider;
class MovementEffect;
class ShipTargetProcessorWrapper;

// What one kind of ship has of its own.
struct ShipKind {
  struct Turret {
    const char* child;  // below the ship; none: the only one that it has
    const SoundKey* firingSound;
  };
  std::vector<Turret> turrets;
  // How near it goes to its target, from the range of the turret that decides, that turret's distance from the ship's
  // middle, and the ship's width.
  size_t decidingTurret = 0;
  float (*armamentRange)(float turretRange, float distanceFromMiddle, float width) = nullptr;  // none: as near as the turret must
};

class ShipController : public Unit, public virtual IShip {
 public:
  explicit ShipController(const ShipKind& kind) : _kind(kind) {}
  void AddFields(Fields& fields) override;
  using Unit::StaticInitialise;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void ShowFrame(float deltaTime) override;
  void ApplyVariantStats(const StatVariant& variant) override;

  TargetType GetTargetType() const override { return TargetType::Ships; }
  float YSpawnOffset() const override { return ySpawnOffset; }
  float OptimalArmamentRangeInM() const override { return _optimalArmamentRangeInM; }
  bool KeepDistanceFromEnemyCruiser() const override { return false; }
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
  virtual float FriendDetectionRadiusMultiplier() const { return 1.2f; }
  void InitialiseTurrets();
  void SetupMovement();

 private:
  void AddUpTurrets();
  void FindDamageCapabilities();

  const ShipKind& _kind;
  float ySpawnOffset = 0;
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

class AttackBoatController final : public ShipController {
 public:
  AttackBoatController();
  Vector2 MaskHighlightableSize() const override { return {1.5f * Size().x, 2 * Size().y}; }
};

// Fast and shy: it keeps more room to the one ahead.
class AttackRIBController final : public ShipController {
 public:
  AttackRIBController();

 protected:
  float FriendDetectionRadiusMultiplier() const override { return ShipController::FriendDetectionRadiusMultiplier() + 1; }
};

class FrigateController final : public ShipController { public: FrigateController(); };
class DestroyerController final : public ShipController { public: DestroyerController(); };
class SiegeDestroyerController final : public ShipController { public: SiegeDestroyerController(); };
class PaddleMineController final : public ShipController { public: PaddleMineController(); };

}  // namespace warfleet::battle
