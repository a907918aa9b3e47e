// Lasers and lightning. They instantly hit the first valid target along a ray.
#pragma once

#include "battle/combat/effects.h"
#include "core/observable.h"
#include "engine/objects/physics.h"

namespace warfleet::battle {

class ITargetFilter;

class BeamEmitter : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(ITargetFilter& targetFilter, ITarget& parent);
  struct Collision {
    ITarget& target;
    Vector2 point;
  };
  // Returns the first valid target along the ray. The ray passes through the shooter's own units and shields.
  std::optional<Collision> FindCollision(float angleInDegrees, bool isSourceMirrored) const;
  void FireBeam(float angleInDegrees, bool isSourceMirrored);
  virtual void DisposeManagedState();

 protected:
  virtual void HandleCollision(const Collision& collision) = 0;
  AudioSource& Sound() const { return *_audioSource; }
  ITarget& Parent() const { return *_parent; }

 private:
  // The layers that the ray can hit. If both lists are empty, it can hit all layers.
  std::vector<int> unitsLayers;
  std::vector<int> shieldsLayers;
  ParticleSystemGroup* constantSparks = nullptr;
  AudioSource* _audioSource = nullptr;
  ITargetFilter* _targetFilter = nullptr;
  ITarget* _parent = nullptr;
  LayerMask _mask = 0;
};

// Fires one bolt per shot.
class LightningEmitter final : public BeamEmitter {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(ITargetFilter& targetFilter, float damage, ITarget& parent);
  void ShowBolt(Vector2 to);
  const Event<Vector2>& Struck() const { return _struck; }

 protected:
  void HandleCollision(const Collision& collision) override;

 private:
  BoltRenderer* _bolt = nullptr;
  float _damage = 0;
  Event<Vector2> _struck;
};

// A beam that lasts as long as the weapon fires.
class LaserEmitter final : public BeamEmitter {
 public:
  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void Initialise(ITargetFilter& targetFilter, float damagePerS, ITarget& parent);
  void StopLaser();
  void ShowLaser(Vector2 to);
  Vector2 End() const { return _end; }  // end point of the current beam
  void ShowFrame(float deltaTime) override;
  const ObservableValue<bool>& IsLaserFiring() const { return _isLaserFiring; }
  void DisposeManagedState() override;

 protected:
  void HandleCollision(const Collision& collision) override;

 private:
  void ShowImpact(Vector2 at);
  void StartLaser();
  void SetPaused(bool isPaused);
  void ShowSide(Faction side);
  const Picture *beamOfBlues = nullptr, *beamOfReds = nullptr;
  Colour glowOfBlues, glowOfReds;
  LineRenderer* _line = nullptr;
  ParticleSystemGroup* _impact = nullptr;
  ParticleSystemGroup* _muzzleEffect = nullptr;
  float _damagePerS = 0;
  Vector2 _end;
  bool _isImpactShown = false;
  double _impactEnd = 0;
  bool _isPaused = false;  // true while the battle is paused, when the laser must be silent
  ObservableValue<bool> _isLaserFiring;
};

// When the laser stops, opens a flap on the hot barrel and lets steam escape.
class LaserCooldownEffect final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(LaserEmitter& laserEmitter);

 private:
  void OnFiringChanged(bool isFiring);
  void SetLaserIsActive(bool isActive);
  float laserStoppedDebounceTimeInS = 0.5f;
  Animator* _flap = nullptr;
  ParticleSystemGroup* _overheatingSmoke = nullptr;
  bool _laserIsActive = false;
  double _lastStop = std::numeric_limits<double>::lowest();
};

}  // namespace warfleet::battle
