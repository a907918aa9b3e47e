// Spawns projectiles at a barrel's muzzle, and plays the firing sound.
#pragma once

#include "battle/combat/projectiles.h"

namespace warfleet::battle {

class IProjectileSpawnerSoundPlayer {
 public:
  virtual ~IProjectileSpawnerSoundPlayer() = default;
  virtual void Initialise(const AudioClip* firingSound, int burstSize) = 0;
  virtual void OnProjectileFired() = 0;
};

// Plays the clip from the start for each shot.
class ShortSoundPlayer final : public Component, public IProjectileSpawnerSoundPlayer {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const AudioClip* firingSound, int burstSize) override;
  void OnProjectileFired() override;

 private:
  AudioSource* _audioSource = nullptr;
};

// Plays one clip for a whole burst, and stops it shortly after the last shot.
class LongSoundPlayer final : public Component, public IProjectileSpawnerSoundPlayer {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const AudioClip* firingSound, int burstSize) override;
  void OnProjectileFired() override;

 private:
  const AudioClip* burstSound = nullptr;  // replaces the weapon's own clip if that contains only a single shot
  float burstEndDelayInS = 0.2f;
  AudioSource* _audioSource = nullptr;
  int _burstSize = 2;
  int _burstIndex = 0;
};

struct ProjectileSpawnerArgs {
  ITarget& Parent;
  const IProjectileStats& ProjectileStats;
  int BurstSize;
  IFactoryProvider& FactoryProvider;
  ICruiser& EnemyCruiser;
};

class ProjectileSpawner : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const ProjectileSpawnerArgs& args, const AudioClip* firingSound,
                  ITargetFilter* targetFilter = nullptr);
  // Shows a shot that was fired on another device.
  void ApplyShot(ProjectileController& shot, Vector2 position, Vector2 velocity);

 protected:
  // Returns null and skips the shot if too many projectiles are in flight.
  ProjectileController* Spawn(Vector2 velocity, ITarget* target = nullptr, ITargetFilter* targetFilter = nullptr);
  static Vector2 FindProjectileVelocity(float angleInDegrees, bool isSourceMirrored, float velocityInMPerS);
  const IProjectileStats& Stats() const { return Args().ProjectileStats; }

 private:
  const ProjectileSpawnerArgs& Args() const;
  ProjectileKind projectile = ProjectileKind::Bullet;
  const AudioClip* impactSound = nullptr;
  IProjectileSpawnerSoundPlayer* _soundPlayer = nullptr;
  std::optional<ProjectileSpawnerArgs> _args;
  ProjectilePool* _pool = nullptr;
  ITargetFilter* _targetFilter = nullptr;
};

class ShellSpawner final : public ProjectileSpawner {
 public:
  ProjectileController* SpawnShell(float angleInDegrees, bool isSourceMirrored) {
    return Spawn(FindProjectileVelocity(angleInDegrees, isSourceMirrored, Stats().MaxVelocityInMPerS()));
  }
};

class BombSpawner final : public ProjectileSpawner {
 public:
  ProjectileController* SpawnShell(float currentXVelocityInMPers) { return Spawn({currentXVelocityInMPers, 0}); }
};

// Launches rockets and missiles, which start slowly and then accelerate.
class MissileSpawner : public ProjectileSpawner {
 public:
  ProjectileController* SpawnMissile(float angleInDegrees, bool isSourceMirrored, ITarget& target,
                                     ITargetFilter& targetFilter) {
    return Spawn(FindProjectileVelocity(angleInDegrees, isSourceMirrored, Stats().InitialVelocityInMPerS()), &target,
                 &targetFilter);
  }
};
class RocketSpawner final : public MissileSpawner {};

class SmartMissileSpawner final : public ProjectileSpawner {
 public:
  ProjectileController* SpawnMissile(float angleInDegrees, bool isSourceMirrored, ITargetFilter& targetFilter) {
    return Spawn(FindProjectileVelocity(angleInDegrees, isSourceMirrored, Stats().InitialVelocityInMPerS()), nullptr,
                 &targetFilter);
  }
};

}  // namespace warfleet::battle
