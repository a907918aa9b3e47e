// Visual effects of combat: particle groups, explosions, trails, smoke, recoil and muzzle fire.
#pragma once

#include "battle/combat/i_effects.h"
#include "battle/combat/pools_by_kind.h"
#include "battle/hulls/monitors.h"
#include "engine/drawing/particles.h"
#include "engine/objects/template.h"

namespace warfleet {
class Animator;
class DrawnAside;
class Picture;
class TrailRenderer;
}  // namespace warfleet

namespace warfleet::battle {

class IPrefabFactory;
class Leaning;

// Returns the picture that the object itself shows; null if there is no object or no picture.
const Picture* PictureOf(const SceneObject* object);

// Plays and stops all particle systems below its object. Those below a SynchronizedParticleSystemsController share a
// random seed, so that they look alike.
class ParticleSystemGroup : public Component, public virtual IParticleSystemGroup {
 public:
  void OnLoaded() override;
  void OnCreated() override;
  void Play() override;
  void Stop() override;

 protected:
  const std::vector<ParticleSystem*>& Systems();

 private:
  void GatherSystems();
  bool _isGathered = false;
  std::vector<ParticleSystem*> _systems;
  std::vector<ParticleSystem*> _synchronized;
};

class SynchronizedParticleSystemsController final : public Component {};

enum class ExplosionKind {
  BulletImpact,
  HighCalibreBulletImpact,
  TinyBulletImpact,
  Small,
  Flak,
  Bomb,
  Medium,
  Large,
  NovaShellImpact,
  RocketShellImpact,
  Huge,
  Splash,
  SmallSplash,
  LargeSplash,
};

// Makes the smoke of repeated hits in one place smaller, because it would otherwise hide the target.
class RecentHits final {
 public:
  // Returns the scale for the smoke of a new hit: 1 if there was no other recent hit nearby.
  float FindSmokeScale(Vector2 position, double time) const;
  void Add(Vector2 position, double time);

 private:
  struct Hit {
    Vector2 position;
    double time = -100;
  };
  std::array<Hit, 12> _hits;
  size_t _next = 0;
};

// Plays an explosion at the position passed to Activate, and returns to its pool when the last particle is gone.
class ExplosionController : public ParticleSystemGroup, public IExplosion {
 public:
  void AddFields(Fields& fields) override;
  void Initialise();
  void SetRecentHits(RecentHits& hits) { _recentHits = &hits; }
  void Activate(const Vector2& position) override;
  const Event<>& Deactivated() const override { return _deactivated; }

 private:
  void OnSystemStopped();
  void BurnHulls(Vector2 position);
  void ScaleSmoke(Vector2 position);
  ParticleSystem* _smoke = nullptr;
  FloatRange _smokeLifetime;
  RecentHits* _recentHits = nullptr;
  float _burnsHullsWithin = 0;  // metres
  // The flash is a separate object that is drawn over everything. The explosion itself is drawn among the ships.
  Template<ExplosionController> _lightTemplate;
  ExplosionController* _light = nullptr;
  size_t _systemsCompletedCount = 0;
  int _order = 0;
  Event<> _deactivated;
};

// Draws the muzzle fire and smoke of a ship's guns in front of the hull. The guns themselves are drawn behind it.
class GunFire final : public Component {
 public:
  void OnCreated() override;
  void Draw(Painter& painter) const override;

 private:
  std::vector<const ParticleSystem*> _systems;
};

// Keeps one part of an explosion on the water surface, however high the explosion itself is.
class OnTheWater final : public Component {
 public:
  void OnSwitchedOn() override;
};

// Shakes the camera for a moment, wherever the player is looking. Attach this to an explosion's object.
class ScreenShake final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override { _left = shakeDuration; }
  void ShowFrame(float deltaTime) override;

 private:
  float shakeDuration = 0.5f;  // seconds
  float shakeAmount = 0.7f;    // degrees at most
  float decreaseFactor = 1;    // above 1, the shaking ends earlier
  float _left = 0;
};

class ExplosionPoolProvider final {
 public:
  explicit ExplosionPoolProvider(IPrefabFactory& prefabFactory) : _prefabFactory(prefabFactory) {}
  Pool<ExplosionController, Vector2>& GetPool(ExplosionKind kind);

 private:
  IPrefabFactory& _prefabFactory;
  RecentHits _recentHits;
  PoolsByKind<ExplosionKind, ExplosionController, Vector2> _pools;
};

// Hides a projectile's body and glow when it hits, while its trail fades out.
class ProjectileTrail final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void ShowAllEffects();
  void HideEffects();
  void CutBelow(float height);  // removes the part of the trail below this height, and makes the rest fade sooner

 private:
  std::vector<SceneObject*> bodies;        // glow, flare, the missile itself
  std::vector<ParticleSystem*> particles;  // exhaust, flame, smoke
  TrailRenderer* trail = nullptr;
};

enum class SmokeStrength { None, Weak, Normal, Strong };
enum class SmokeKind { Building, Ship, Aircraft };

// Shows damage smoke, which gets stronger with each third of the health that is lost. Needs a particle system on the
// same object.
class SmokeInitialiser final : public Component, public virtual ISmokeInitialiser {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(IDamagable& parentDamagable, bool showSmokeWhenDestroyed) override;
  void SetSmokeStrength(SmokeStrength strength);
  void ShowFrame(float deltaTime) override;

 private:
  void Adjust();  // applies the smoke strength, and shortens the smoke in a crowd

  SmokeKind kind = SmokeKind::Building;
  ParticleSystem* _particleSystem = nullptr;
  SmokeStrength _smokeStrength = SmokeStrength::None;
  bool _showSmokeWhenDestroyed = false;
  const DrawnAside* _drawnAside = nullptr;
  bool _isInCrowd = false;
};

// Plays a barrel's recoil animation from the start for each shot.
class BarrelAnimation final : public Component, public virtual IAnimation {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;  // scales the recoil and the muzzle flash to the barrel's length
  void Play() override;

 private:
  void SetRecoil(float barrelLengthInM, float fireRatePerS);
  void ScaleFlash(float barrelLengthInM, float fireRatePerS);
  Animator* _animator = nullptr;
  SceneObject* _tube = nullptr;
  SceneObject* _flash = nullptr;
};

// Raises events when an animation begins and ends. Used by large ships that unfold or rear up.
class BroadcastingAnimationController final : public Component, public virtual IAnimation {
 public:
  void AddFields(Fields& fields) override;
  void Play() override;
  const Event<>& AnimationAnnounced() const { return _announced; }  // raised only by animations that give a warning
  const Event<>& AnimationStarted() const { return _started; }
  const Event<>& AnimationDone() const { return _done; }

 private:
  Animator* _animator = nullptr;
  Event<> _announced, _started, _done;
};

// Animates the wheels, pistons and wake of a moving ship. The foam at the bow and stern rises as the ship accelerates,
// and settles when it stops.
class MovementEffect final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;  // scales the wake to the ship's length, and places it at the stern
  void OnCreated() override;
  void StartEffects();
  void StopEffects();
  void ShowFrame(float deltaTime) override;
  void Draw(Painter& painter) const override;

 private:
  void ShowInertia(float deltaTime);
  void ShowTilt(float speed, float deltaTime);
  Vector2 FindFoamSize(float enlargement) const;
  float FindWakeX() const;
  Leaning* _ship = nullptr;
  DrawnAside* _drawnAside = nullptr;
  Animator* _animator = nullptr;
  ParticleSystem* _particleSystem = nullptr;  // at the bow
  const Picture* _bow = nullptr;
  const Picture* _stern = nullptr;
  float _size = 1;
  float _sternX = -7;
  bool _isMoving = false;
  float _headway = 0;  // 0: at rest, 1: at full speed
  float _drawnX = 0;
  float _smoothedSpeed = 0;  // how fast the drawing moves, in metres per second
};

}  // namespace warfleet::battle
