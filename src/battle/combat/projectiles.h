// Projectiles in flight. Each is launched by a record, steers by its kind's rule, and ends its flight once.
#pragma once

#include "battle/buildables/i_unit.h"
#include "battle/buildables/target.h"
#include "battle/combat/effects.h"
#include "battle/combat/i_projectiles.h"
#include "battle/combat/movement.h"
#include "core/pool.h"

namespace warfleet {
class Collider;
class DrawnAside;
class Rigidbody;
}  // namespace warfleet

namespace warfleet::battle {

class IFactoryProvider;
class RocketTarget;

enum class FlightEnd {
  Hit,        // a target was met
  HitLow,     // so near to the sea that water is thrown up
  Detonated,  // its time was up
  ShotDown,   // no explosion: it just falls apart
  Sunk,       // it fell into the sea
  Removed,    // it left the battle area
};
inline const char* NamesOf(FlightEnd) { return "Hit HitLow Detonated ShotDown Sunk Removed"; }

// Shells and bullets: thrown, and left to gravity. The other kinds build on it.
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

  // Every flight ends here, and nothing it listened to remains.
  void EndFlight(FlightEnd reason);
  bool IsFlying() const { return _isFlying; }
  const ProjectileActivationArgs& Args() const { return _args; }

  // What is seen of a flight that another device decides: it flies on as it was thrown.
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
  // None: it keeps its velocity.
  void SetMovementController(IMovementController* controller) { _movementController = controller; }
  Rigidbody& Body() const { return *_rigidBody; }
  RocketTarget* GetRocketTarget() const { return _rocketTarget; }
  IFactoryProvider& FactoryProvider() const { return *_factoryProvider; }

 private:
  void TurnAlongVelocity();
  void ShowBehindWaves();
  void StopWhereItMet(const Collider& other);
  void Hit(ITarget& target);
  bool HasSunk() const;
  bool IsBullet() const { return explosion <= ExplosionKind::TinyBulletImpact; }
  bool ThrowsWater() const;
  bool IsNoseWet() const;
  Vector2 FindSeenHit() const;
  void JoltWhoIsHit() const;
  void ShowHit(bool throwsWater);
  void ShowExplosion(Vector2 position);
  void ShowSplash(ExplosionKind size, float x);
  void ReturnToPool();

  ExplosionKind explosion = ExplosionKind::BulletImpact;
  ExplosionKind splash = ExplosionKind::SmallSplash;  // where it falls into the sea
  float autoDetonationTimer = 0;                      // seconds; 0: it flies until it hits
  float trailLifetimeInS = 3;
  Rigidbody* _rigidBody = nullptr;
  Collider* _collider = nullptr;
  ProjectileTrail* _trail = nullptr;
  DrawnAside* _aside = nullptr;
  RocketTarget* _rocketTarget = nullptr;  // those that can be shot down

  IFactoryProvider* _factoryProvider = nullptr;
  ProjectileActivationArgs _args{};
  std::shared_ptr<const void> _lifeOfShooter;  // with the filter that says whom this may hit
  ITarget* _target = nullptr;
  Vector2 _lastPosition;
  ITarget* _targetToDamage = nullptr;  // the first one touched that it may hit
  IMovementController* _movementController = nullptr;
  bool _isFlying = false;
  bool _hasSplashed = false;
  int _order = 0;  // while it is in the air
  Event<> _deactivated, _destroyed, _positionChanged, _launched;
  Event<FlightEnd> _flightEnded;
};

class BombController final : public ProjectileController {};

// Up to a cruising altitude, across, and down on its target.
class RocketController : public ProjectileController {
 public:
  void Initialise(IFactoryProvider& factoryProvider) override;

 protected:
  void OnActivated(const ProjectileActivationArgs& args) override;
  void FlyBy(IFlightPointsProvider& flightPointsProvider);

 private:
  StaticVelocityProvider _maxVelocity;
  std::optional<RocketMovementController> _steering;
};

// Homes on where its target will be. When the target dies, it flies on for a moment.
class MissileController : public ProjectileController {
 public:
  void Initialise(IFactoryProvider& factoryProvider) override;

 protected:
  void OnActivated(const ProjectileActivationArgs& args) override;
  void OnFlightEnded() override { ForgetTarget(); }
  void Hunt(ITarget& target);
  virtual void OnTargetDestroyed();
  void FlyOnUnsteered(float secondsToLive);

 private:
  void ForgetTarget();
  StaticVelocityProvider _maxVelocity;
  std::optional<MissileMovementController> _steering;
  Subscription _targetDestroyed, _targetDeactivated;
};

// Sets out for the enemy cruiser, and locks on the first ship or aircraft that comes near.
class SmartMissileController final : public MissileController {
 protected:
  void OnActivated(const ProjectileActivationArgs& args) override;
  void OnFlightEnded() override;
  void OnTargetDestroyed() override;

 private:
  void LookForTarget();
  Subscription _looking;
};

// Stands in its silo until it is launched.
class NukeController final : public RocketController {
 public:
  void Launch();
  void ShowLaunch();  // all that another device does of it
  const Event<>& Left() const { return _left; }

 protected:
  void OnActivated(const ProjectileActivationArgs&) override {}

 private:
  Event<> _left;
};

// What can be hit of a rocket in flight.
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
inline const char* NamesOf(ProjectileKind) {
  return "Bullet HighCalibreBullet TinyBullet FlakBullet ShellLarge NovaShell RocketShell ShellSmall Bomb StratBomb "
         "Rocket MissileSmall RocketSmall MissileMedium MissileLarge MissileSmart";
}

using ProjectilePool = Pool<ProjectileController, ProjectileActivationArgs>;

class ProjectilePoolProvider final {
 public:
  explicit ProjectilePoolProvider(IFactoryProvider& factoryProvider) : _factoryProvider(factoryProvider) {}
  ProjectilePool& GetPool(ProjectileKind kind);

 private:
  IFactoryProvider& _factoryProvider;
  std::array<std::unique_ptr<ProjectilePool>, 16> _pools;
};

}  // namespace warfleet::battle
