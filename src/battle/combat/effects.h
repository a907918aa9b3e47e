// What is seen of a fight: groups of particles, explosions, trails, smoke, recoil, glowing muzzles.
#pragma once

#include "battle/combat/i_effects.h"
#include "battle/hulls/monitors.h"
#include "core/pool.h"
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

// All particle systems below play and stop together. Those below a SynchronizedParticleSystemsController look alike.
class ParticleSystemGroup : public Component, public virtual IParticleSystemGroup {
 public:
  void OnLoaded() override;
  void OnCreated() override;
  void Play() override;
  void Stop() override;

 protected:
  const std::vector<ParticleSystem*>& Systems();

 private:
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
inline const char* NamesOf(ExplosionKind) {
  return "BulletImpact HighCalibreBulletImpact TinyBulletImpact Small Flak Bomb Medium Large NovaShellImpact "
         "RocketShellImpact Huge Splash SmallSplash LargeSplash";
}

// Where it has just exploded. The smoke of many hits in one place would hide what is hit.
class RecentHits final {
 public:
  // How large a hit's smoke may be, as a share of its own. Remembers the hit.
  float FindRoom(Vector2 at, double time);

 private:
  struct Hit {
    Vector2 at;
    double time = -100;
  };
  std::array<Hit, 12> _hits;
  size_t _next = 0;
};

// Complete in one call: placed, shown, and back in its pool once the last particle has gone.
class ExplosionController : public ParticleSystemGroup, public IExplosion {
 public:
  void AddFields(Fields& fields) override;
  void Initialise();
  void SetRecentHits(RecentHits& hits) { _recentHits = &hits; }
  void Activate(const Vector2& position) override;
  const Event<>& Deactivated() const override { return _deactivated; }

 private:
  void BurnHulls(Vector2 position);
  void FitSmoke(Vector2 position);
  ParticleSystem* _smoke = nullptr;
  FloatRange _smokeLifetime;
  RecentHits* _recentHits = nullptr;
  float _burnsHullsWithin = 0;           // metres
  Template<ExplosionController> _light;  // what shines over everything, while the blast itself stands among the ships
  ExplosionController* _ownLight = nullptr;
  size_t _systemsCompletedCount = 0;
  int _order = 0;
  Event<> _deactivated;
};

// Guns stand behind the hull of their ship. Their fire and smoke are drawn here, before it.
class GunFire final : public Component {
 public:
  void OnCreated() override;
  void Draw(Painter& painter) const override;

 private:
  std::vector<const ParticleSystem*> _systems;
};

// A part of an explosion that lies on the water, however high the rest of it is.
class OnTheWater final : public Component {
 public:
  void OnSwitchedOn() override;
};

// Beside an explosion: the view trembles for a moment, wherever the player is looking.
class ScreenShake final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override { _left = shakeDuration; }
  void ShowFrame(float deltaTime) override;

 private:
  float shakeDuration = 0.5f;  // seconds
  float shakeAmount = 0.7f;    // degrees at most
  float decreaseFactor = 1;    // above 1 it ends earlier
  float _left = 0;
};

class ExplosionPoolProvider final {
 public:
  explicit ExplosionPoolProvider(IPrefabFactory& prefabFactory) : _prefabFactory(prefabFactory) {}
  Pool<ExplosionController, Vector2>& GetPool(ExplosionKind kind);

 private:
  IPrefabFactory& _prefabFactory;
  RecentHits _recentHits;
  std::array<std::unique_ptr<Pool<ExplosionController, Vector2>>, 14> _pools;
};

// The body and glow of a projectile vanish when it hits; its trail fades by itself.
class ProjectileTrail final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void ShowAllEffects();
  void HideEffects();
  void EndAbove(float height);  // where the sea has closed over it nothing is left, and the rest fades sooner

 private:
  std::vector<SceneObject*> bodies;        // glow, flare, the missile itself
  std::vector<ParticleSystem*> particles;  // exhaust, flame, smoke
  TrailRenderer* trail = nullptr;
};

enum class SmokeStrength { None, Weak, Normal, Strong };
enum class SmokeKind { Building, Ship, Aircraft };
inline const char* NamesOf(SmokeKind) { return "Building Ship Aircraft"; }

// Damage smoke, stronger with each third of the health that is lost. The particle system beside it is the smoke.
class SmokeInitialiser final : public Component, public virtual ISmokeInitialiser {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(IDamagable& parentDamagable, bool showSmokeWhenDestroyed) override;
  void SetSmokeStrength(SmokeStrength strength);
  void ShowFrame(float deltaTime) override;

 private:
  void Adjust();  // to its strength and the crowd

  SmokeKind kind = SmokeKind::Building;
  ParticleSystem* _particleSystem = nullptr;
  SmokeStrength _smokeStrength = SmokeStrength::None;
  bool _showSmokeWhenDestroyed = false;
  const DrawnAside* _aside = nullptr;
  bool _isInCrowd = false;
};

// The recoil of a barrel, from its start with each shot.
class BarrelAnimation final : public Component, public virtual IAnimation {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;  // recoil and flash are those of the barrel's length
  void Play() override;

 private:
  Animator* _animator = nullptr;
  SceneObject* _tube = nullptr;
  SceneObject* _flash = nullptr;
};

// An animation that tells when it begins and ends: sinking ships, unfolding wings.
class BroadcastingAnimationController final : public Component, public virtual IAnimation {
 public:
  void AddFields(Fields& fields) override;
  void Play() override;
  const Event<>& AnimationAnnounced() const { return _announced; }  // of one that gives a warning
  const Event<>& AnimationStarted() const { return _started; }
  const Event<>& AnimationDone() const { return _done; }

 private:
  Animator* _animator = nullptr;
  Event<> _announced, _started, _done;
};

// Wheels, pistons and the wake of a moving ship. Foam at bow and stern rises as it gets under way, and settles.
class MovementEffect final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;  // a long ship has a longer wake, which begins at its stern
  void OnCreated() override;
  void StartEffects();
  void StopEffects();
  void ShowFrame(float deltaTime) override;
  void Draw(Painter& painter) const override;

 private:
  Leaning* _ship = nullptr;
  DrawnAside* _place = nullptr;
  Animator* _animator = nullptr;
  ParticleSystem* _particleSystem = nullptr;  // stands at the bow
  const Picture* _bow = nullptr;
  const Picture* _stern = nullptr;
  float _size = 1;
  float _sternX = -7;
  bool _isMoving = false;
  float _way = 0;  // 0 to 1
  float _seenX = 0;
  float _speed = 0;  // as it is seen, a moment late
};

}  // namespace warfleet::battle
