// Projectiles in flight. Each kind steers in its own way, and every flight ends exactly once.
#pragma once

#include "battle/buildables/i_unit.h"
#include "battle/buildables/target.h"
#include "battle/combat/effects.h"
#include "battle/combat/i_projectiles.h"
#include "battle/combat/movement.h"
#include "core/pool.h"

namespace warfleet::battle {

class RocketTarget;

enum class FlightEnd {
  Hit,        // struck a target
  HitLow,     // exploded so close to the sea that it throws up water
  Detonated,  // exploded because its timer ran out
  ShotDown,   // was shot down, and falls apart without an explosion
  Sunk,       // fell into the sea
  Removed,    // left the battle area
};

// Shells and bullets, which fly unguided. All other kinds of projectiles derive from this class.
class ProjectileController : public Prefab,
                             public virtual IRemovable,
                             public virtual ITargetProvider,
                             public IPoolable<ProjectileActivationArgs> {
 public:
  void AddFields(Fields& fields) override;
  virtual void Initialise(IFactoryProvider& factoryProvider);
  void Activate(const ProjectileActivationArgs& args) override;
  void OnTriggerEnter(Collider& other) override;
  void SimulateStep(float deltaTime) override;
  void ShowStep(float deltaTime) override;
  void RemoveFromScene() override { EndFlight(FlightEnd::Removed); }

  // Ends the flight, together with all of its tasks and subscriptions.
  void EndFlight(FlightEnd reason);
  bool IsFlying() const { return _isFlying; }
  const ProjectileActivationArgs& Args() const { return _args; }

  // Only show the start and end of a flight. A guest calls these directly, because the host simulates the flight.
  void ApplyActivated(const ProjectileActivationArgs& args);
  void ApplyFlightEnded(FlightEnd reason);
  const Event<>& Launched() const { return _launched; }
  const Event<FlightEnd>& FlightEnded() const { return _flightEnded; }
  ITarget* GetTarget() const override { return _target; }
  const Event<>& Deactivated() const override { return _deactivated; }
  const Event<>& Destroyed() const { return _destroyed; }
  const Event<>& PositionChanged() const { return _positionChanged; }

 protected:
  virtual void OnActivated(const ProjectileActivationArgs& args) {}
  virtual void OnFlightEnded() {}
  void SetTarget(ITarget* target) { _target = target; }
  // If the controller is null, the projectile flies unguided.
  void SetMovementController(IMovementController* controller) { _movementController = controller; }
  Rigidbody& Body() const { return *_rigidBody; }
  RocketTarget* GetRocketTarget() const { return _rocketTarget; }
  IFactoryProvider& FactoryProvider() const { return *_factoryProvider; }

 private:
  void LeaveMuzzle();
  void Appear();
  void ShowAtMuzzle();
  void TurnAlongVelocity();
  void ChooseDrawingOrder();
  void MoveBackToImpact(const Collider& other);
  void Hit(ITarget& target);
  bool HasSunk() const;
  bool IsBullet() const;
  bool ThrowsWater() const;
  bool IsNoseInWater() const;
  Vector2 FindDrawnImpact() const;
  void JoltTarget() const;
  void ShowHit(bool throwsWater);
  void ShowExplosion(Vector2 position);
  void ShowSplash(ExplosionKind size, float x);
  void StopBody();
  void LeaveTrail(bool isSunk);
  void ReturnToPool();

  ExplosionKind explosion = ExplosionKind::BulletImpact;
  ExplosionKind splash = ExplosionKind::SmallSplash;  // shown when the projectile falls into the sea
  float autoDetonationTimer = 0;                      // explodes after 1 to 1.5 times this many seconds; 0: never
  float trailLifetimeInS = 3;
  Rigidbody* _rigidBody = nullptr;
  Collider* _collider = nullptr;
  ProjectileTrail* _trail = nullptr;
  DrawnAside* _drawnAside = nullptr;
  RocketTarget* _rocketTarget = nullptr;  // null if the projectile can't be shot down

  IFactoryProvider* _factoryProvider = nullptr;
  ProjectileActivationArgs _args{};
  ITarget* _target = nullptr;
  Vector2 _lastPosition;
  ITarget* _targetToDamage = nullptr;  // the first valid target that the projectile touched
  IMovementController* _movementController = nullptr;
  bool _isFlying = false, _hasSplashed = false;
  int _order = 0;  // draw order while the projectile is in the air
  Event<> _deactivated, _destroyed, _positionChanged, _launched;
  Event<FlightEnd> _flightEnded;
};

class BombController final : public ProjectileController {};

// Climbs to its cruising altitude, crosses over to its target, and descends on it.
class RocketController : public ProjectileController {
 public:
  void Initialise(IFactoryProvider& factoryProvider) override;

 protected:
  void OnActivated(const ProjectileActivationArgs& args) override;
  void FlyAlong(IFlightPointsProvider& flightPointsProvider);

 private:
  void BecomeInvulnerableAfter(float seconds);
  StaticVelocityProvider _maxVelocity;
  std::optional<RocketMovementController> _steering;
};

// Homes in on the predicted position of its target. When the target is destroyed, the missile flies on for a moment
// before it explodes.
class MissileController : public ProjectileController {
 public:
  void Initialise(IFactoryProvider& factoryProvider) override;

 protected:
  void OnActivated(const ProjectileActivationArgs& args) override;
  void OnFlightEnded() override { ForgetTarget(); }
  void Hunt(ITarget& target);
  virtual void OnTargetDestroyed();
  void FlyOnUnguided(float secondsToLive);

 private:
  void ForgetTarget();
  StaticVelocityProvider _maxVelocity;
  std::optional<MissileMovementController> _steering;
  Subscription _targetDestroyed, _targetDeactivated;
};

// Flies towards the enemy cruiser, and locks on to the first ship or aircraft within its detection range.
class SmartMissileController final : public MissileController {
 protected:
  void OnActivated(const ProjectileActivationArgs& args) override;
  void OnFlightEnded() override;
  void OnTargetDestroyed() override;

 private:
  void LookForCloserTarget();
  ITarget* FindTargetInRange() const;
  Subscription _looking;
};

// A nuke waits in its silo until it is launched.
class NukeController final : public RocketController {
 public:
  void Launch();
  void ShowLaunch();  // the only part of the launch that a guest's device runs
  const Event<>& Left() const { return _left; }

 protected:
  void OnActivated(const ProjectileActivationArgs&) override {}

 private:
  Event<> _left;
};

// The target through which a rocket in flight can be shot down.
class RocketTarget final : public Target {
 public:
  void Initialise(ProjectileController& projectile, Faction faction);
  TargetType GetTargetType() const override { return TargetType::Rocket; }
  Vector2 Velocity() const override;
  Vector2 Size() const override;

 protected:
  void InternalDestroy() override;

 private:
  ProjectileController* _projectile = nullptr;
};

// Each kind is named like its template.
enum class ProjectileKind {
  Bullet,
  HighCalibreBullet,
  TinyBullet,
  FlakBullet,
  ShellLarge,
  NovaShell,
  RocketShell,
  ShellSmall,
  Bomb,
  StratBomb,
  Rocket,
  MissileSmall,
  RocketSmall,
  MissileMedium,
  MissileLarge,
  MissileSmart,
};

using ProjectilePool = Pool<ProjectileController, ProjectileActivationArgs>;

class ProjectilePoolProvider final {
 public:
  explicit ProjectilePoolProvider(IFactoryProvider& factoryProvider) : _factoryProvider(factoryProvider) {}
  ProjectilePool& GetPool(ProjectileKind kind);

 private:
  IFactoryProvider& _factoryProvider;
  PoolsByKind<ProjectileKind, ProjectileController, ProjectileActivationArgs> _pools;
};

}  // namespace warfleet::battle
