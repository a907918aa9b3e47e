/*
 * Turns a request to fire into a projectile with a starting velocity, and plays the matching
 * sound. Initialise has to come first, because it stores the arguments, picks the pool for the
 * projectile kind and looks up the sound player. Spawn then takes a projectile from that pool for
 * a local shot, while ApplyShot activates a projectile that it is given. Both report the shot to
 * the sound player, which either restarts its clip or counts through a burst.
 */
#include "battle/combat/spawners.h"

#include "battle/factories.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/sound/audio.h"

namespace warfleet::battle {

static const RegisterComponents<ShortSoundPlayer, LongSoundPlayer, ShellSpawner, BombSpawner, RocketSpawner,
                                MissileSpawner, SmartMissileSpawner>
    registered;

void ShortSoundPlayer::AddFields(Fields& fields) { fields.Add("audioSource", _audioSource).Child("."); }
void ShortSoundPlayer::Initialise(const AudioClip* firingSound, int) { _audioSource->clip = firingSound; }
void ShortSoundPlayer::OnProjectileFired() { _audioSource->Play(); }

void LongSoundPlayer::AddFields(Fields& fields) {
  fields.Add("burstSound", burstSound);
  fields.Add("burstEndDelayInS", burstEndDelayInS);
  fields.Add("audioSource", _audioSource).Child(".");
}

void LongSoundPlayer::Initialise(const AudioClip* firingSound, int burstSize) {
  constexpr int minBurstSize = 2;
  _audioSource->clip = burstSound ? burstSound : firingSound;
  // A size of 1 becomes 2. OnProjectileFired looks for the end of a burst only from the second
  // shot on, so with a size of 1 the clip would never be stopped.
  _burstSize = std::max(minBurstSize, burstSize);
  _burstIndex = 0;
}

// With a burst size of 4, shot 1 starts the clip, shots 2 and 3 only count, and shot 4 resets the
// count and schedules the stop.
void LongSoundPlayer::OnProjectileFired() {
  ++_burstIndex;
  if (_burstIndex == 1) {
    _audioSource->Play();
  } else if (_burstIndex == _burstSize) {
    _burstIndex = 0;
    GetScene().Defer(*this, burstEndDelayInS, [this] { _audioSource->Stop(); });
  }
}

void ProjectileSpawner::AddFields(Fields& fields) {
  fields.Add("projectile", projectile).Main();
  fields.Add("impactSound", impactSound);
}

void ProjectileSpawner::Initialise(const ProjectileSpawnerArgs& args, const AudioClip* firingSound,
                                   ITargetFilter* targetFilter) {
  // The struct holds references, so it can't be assigned, only built anew. The objects it refers
  // to must outlive this spawner.
  _args.emplace(args);
  _targetFilter = targetFilter;
  _pool = &args.FactoryProvider.PoolProviders().ProjectilePoolProvider().GetPool(projectile);
  _soundPlayer = firingSound ? GameObject().Find<IProjectileSpawnerSoundPlayer>() : nullptr;
  if (_soundPlayer) _soundPlayer->Initialise(firingSound, args.BurstSize);
}

const ProjectileSpawnerArgs& ProjectileSpawner::Args() const {
  if (!_args) throw std::logic_error("A gun cannot fire before it is initialised");
  return *_args;
}

void ProjectileSpawner::ApplyShot(ProjectileController& shot, Vector2 position, Vector2 velocity) {
  const ProjectileSpawnerArgs& args = Args();
  shot.ApplyActivated({.Position = position,
                       .InitialVelocityInMPerS = velocity,
                       .ProjectileStats = &args.ProjectileStats,
                       .TargetFilter = nullptr,  // the other device decides what the shot hits
                       .Parent = &args.Parent,
                       .ImpactSound = impactSound});
  if (_soundPlayer) _soundPlayer->OnProjectileFired();
}

ProjectileController* ProjectileSpawner::Spawn(Vector2 velocity, ITarget* target, ITargetFilter* targetFilter) {
  // Throws if Initialise hasn't run, so the null _pool below is never used.
  const ProjectileSpawnerArgs& args = Args();
  ProjectileController* const spawned = _pool->GetItem({.Position = GameObject().WorldPosition(),
                                                        .InitialVelocityInMPerS = velocity,
                                                        .ProjectileStats = &args.ProjectileStats,
                                                        .TargetFilter = targetFilter ? targetFilter : _targetFilter,
                                                        .Parent = &args.Parent,
                                                        .ImpactSound = impactSound,
                                                        .Target = target,
                                                        .EnemyCruiser = &args.EnemyCruiser,
                                                        .Spawner = this});
  // A skipped shot makes no sound and doesn't count towards a burst.
  if (spawned && _soundPlayer) _soundPlayer->OnProjectileFired();
  return spawned;
}

// Mirroring flips only x: a direction of (0.6, 0.8) at 10 m/s gives (-6, 8) instead of (6, 8).
Vector2 ProjectileSpawner::FindProjectileVelocity(float angleInDegrees, bool isSourceMirrored, float velocityInMPerS) {
  Vector2 direction = UnitVector(angleInDegrees);
  if (isSourceMirrored) direction.x = -direction.x;
  return direction * velocityInMPerS;
}

}  // namespace warfleet::battle
