/*
 * Shows the visible side of battle: explosions, muzzle flashes, smoke, projectile trails, recoil
 * and the wakes of ships. Components name their parts in AddFields, and some derive settings from
 * pictures and stats in OnLoaded. An explosion is initialised once, activated for each use, and
 * raises an event when its particle systems have stopped, so that it can be used again. Explosions
 * other than nukes share one record of recent hits, which shrinks their smoke. Smoke follows the
 * health events of its unit, while a wake is updated in ShowFrame and then drawn from that state.
 */
#include "battle/combat/effects.h"

#include "battle/assembly.h"
#include "battle/buildables/turrets/turret_stats.h"
#include "battle/hulls/hull_damage.h"
#include "battle/hulls/i_cruiser.h"
#include "core/random_generator.h"
#include "data/content/static_prefab_keys.h"
#include "engine/base/random.h"
#include "engine/drawing/animation.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/painter.h"
#include "engine/drawing/sprites.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"

namespace warfleet::battle {

static const RegisterComponents<ParticleSystemGroup, SynchronizedParticleSystemsController, ExplosionController,
                                OnTheWater, GunFire, ScreenShake, ProjectileTrail, SmokeInitialiser, BarrelAnimation,
                                BroadcastingAnimationController, MovementEffect>
    registered;

// Returns null if there is no object, no renderer on it or no sprite, so callers can pass an
// optional part without checking it first.
const Picture* PictureOf(const SceneObject* object) {
  const SpriteRenderer* const renderer = object ? object->Find<SpriteRenderer>() : nullptr;
  return renderer ? renderer->sprite : nullptr;
}

void ParticleSystemGroup::OnLoaded() {
  // The systems must wait for Play, which may have to set their seeds first.
  for (ParticleSystem* system : GameObject().FindAllBelow<ParticleSystem>()) system->playOnAwake = false;
}

void ParticleSystemGroup::OnCreated() { GatherSystems(); }

const std::vector<ParticleSystem*>& ParticleSystemGroup::Systems() {
  // Gathers on demand, so this also works if it is called before OnCreated.
  GatherSystems();
  return _systems;
}

void ParticleSystemGroup::GatherSystems() {
  // The search runs once. Particle systems that are added below this object later are not noticed.
  if (_isGathered) return;
  _isGathered = true;
  _systems = GameObject().FindAllBelow<ParticleSystem>();
  for (const auto* controller : GameObject().FindAllBelow<SynchronizedParticleSystemsController>()) {
    // These systems are in both lists: here they get their common seed, and through _systems they
    // are played and stopped like the others.
    for (ParticleSystem* system : controller->GameObject().FindAllBelow<ParticleSystem>())
      _synchronized.push_back(system);
  }
}

void ParticleSystemGroup::Play() {
  const std::vector<ParticleSystem*>& systems = Systems();
  if (!_synchronized.empty()) {
    // One new seed for each Play: the synchronized systems look alike, but differ from one
    // explosion to the next. The range starts at 1, so the seed is never 0.
    const uint32_t seed = static_cast<uint32_t>(Random::Shared().Int(1, std::numeric_limits<int>::max()));
    for (ParticleSystem* system : _synchronized) system->SetSeed(seed);
  }
  for (ParticleSystem* system : systems) system->Play();
}

void ParticleSystemGroup::Stop() {
  for (ParticleSystem* system : Systems()) system->Stop();
}

// Each recent hit nearby takes 0.14 off the scale. Three such hits give 1 - 0.42 = 0.58, and four
// would give 0.44, which is raised to the minimum of 0.5.
float RecentHits::FindSmokeScale(Vector2 position, double time) const {
  constexpr float radiusInM = 5, lifetimeInS = 1.6f, lossPerHit = 0.14f, minScale = 0.5f;
  float scale = 1;
  for (const Hit& hit : _hits) {
    const bool isRecent = time - hit.time < lifetimeInS;
    if (isRecent && Distance(position, hit.position) < radiusInM) scale -= lossPerHit;
  }
  return std::max(scale, minScale);
}

void RecentHits::Add(Vector2 position, double time) {
  // The array is a ring: when it is full, the new hit overwrites the oldest one, so nothing is
  // allocated and old hits need no removal.
  _hits[_next] = {position, time};
  _next = (_next + 1) % _hits.size();
}

void ExplosionController::AddFields(Fields& fields) {
  fields.Add("smoke", _smoke).Child("Smoke").Optional();
  fields.Add("light", _lightTemplate).Optional();
  fields.Add("burnsHullsWithin", _burnsHullsWithin).Within(0, 50);
}

void ExplosionController::Initialise() {
  if (_lightTemplate) {
    // The light is an explosion of its own, cloned once here and then activated together with this
    // one. It hides itself when its own systems have stopped.
    _light = &Templates::Clone(*_lightTemplate.root, GetScene()).Get<ExplosionController>();
    _light->Initialise();
  }
  for (const ParticleSystem* system : Systems()) Listen(system->Stopped(), [this] { OnSystemStopped(); });
  // ScaleSmoke overwrites the lifetime on each use, so it needs the original. Scaling the current
  // value instead would shrink the smoke further each time the explosion is reused. The drawing
  // order is kept for the same reason.
  if (_smoke) _smokeLifetime = _smoke->startLifetime;
  _order = GameObject().order;
  GameObject().SetActive(false);
}

void ExplosionController::OnSystemStopped() {
  // Each system reports its own end, and the explosion is finished when the count reaches the
  // number of systems. Until then it must stay active, or the remaining particles would vanish.
  ++_systemsCompletedCount;
  if (_systemsCompletedCount < Systems().size()) return;
  _systemsCompletedCount = 0;
  GameObject().SetActive(false);
  // Raised last, when the counter is reset and the object is inactive, so a listener may activate
  // the explosion again at once.
  _deactivated.Raise();
}

void ExplosionController::ScaleSmoke(Vector2 position) {
  const double now = GetScene().GetClock().Time();
  // The scale is found before this explosion is added, or it would count itself as a hit at
  // distance 0.
  const float scale = _recentHits->FindSmokeScale(position, now);
  _recentHits->Add(position, now);
  _smoke->startSizeMultiplier = scale;
  _smoke->startLifetime = {scale * _smokeLifetime.min, scale * _smokeLifetime.max};
}

// Explosions near the water line are drawn behind the nearest waves.
void ExplosionController::Activate(const Vector2& position) {
  constexpr float nearTheWaterInM = 1.3f;
  constexpr int behindTheWaves = 24;
  const bool isNearTheWater = position.y < WaterLine + nearTheWaterInM;
  // Near the water, an order of 30 becomes 24, while an order of 10 stays, because it is already
  // behind the waves. Otherwise the original order is restored, since the previous use may have
  // lowered it.
  GameObject().order = isNearTheWater ? std::min(_order, behindTheWaves) : _order;
  GameObject().SetWorldPosition(position);
  GameObject().SetActive(true);

  // Starts the count afresh, in case the previous use was cut short after some systems had
  // stopped.
  _systemsCompletedCount = 0;
  // Must come before Play, so that the first particles already have the new size and lifetime.
  if (_smoke && _recentHits) ScaleSmoke(position);
  Play();
  if (_light) _light->Activate(position);
  if (_burnsHullsWithin > 0) BurnHulls(position);
}

void ExplosionController::BurnHulls(Vector2 position) {
  static std::vector<Collider*> found;  // static to reuse its memory
  GetScene().GetPhysics().FindInCircle(position, _burnsHullsWithin, MaskOf(Layer::Cruisers), found);
  for (const Collider* collider : found) {
    if (HullDamage* const damage = collider->GameObject().FindBelow<HullDamage>()) damage->Burn(position);
  }
}

void GunFire::OnCreated() {
  // Searches from the parent, because the barrels are siblings of this object or lie below them.
  // The parent must exist.
  for (const auto* barrel : GameObject().Parent()->FindAllBelow<BarrelAnimation>()) {
    const SceneObject* const flash = barrel->GameObject().FindChild("Tube/MuzzleFlash");
    if (!flash) continue;
    for (ParticleSystem* system : flash->FindAllBelow<ParticleSystem>()) {
      // The flash no longer draws itself. Draw does it instead, so the flashes of all these
      // barrels appear at this object's place in the drawing order.
      system->isDrawnExternally = true;
      _systems.push_back(system);
    }
  }
}

void GunFire::Draw(Painter& painter) const {
  for (const ParticleSystem* system : _systems) {
    if (system->IsActiveAndEnabled()) system->DrawParticles(painter);
  }
}

// Only the height changes. This runs at each switching on, so an effect that is reused at another
// place is put on the water again.
void OnTheWater::OnSwitchedOn() { GameObject().SetWorldPosition({GameObject().WorldPosition().x, WaterLine}); }

void ScreenShake::AddFields(Fields& fields) {
  fields.Add("shakeDuration", shakeDuration).Main().Within(0, 10);
  fields.Add("shakeAmount", shakeAmount).Within(0, 10);
  fields.Add("decreaseFactor", decreaseFactor).Within(0.1, 10);
}

void ScreenShake::ShowFrame(float deltaTime) {
  // Does nothing while time stands still, so the camera doesn't tremble during a pause.
  if (_left <= 0 || deltaTime <= 0) return;
  // A higher factor ends the shake sooner: with 1 left and a factor of 2, it lasts 0.5 s.
  _left -= deltaTime * decreaseFactor;
  if (Camera* const camera = Camera::Main(GetScene())) {
    // The frame in which the time runs out sets the turn to 0, or the camera would stay tilted at
    // the last random angle.
    camera->GameObject().turn = _left > 0 ? shakeAmount * RandomGenerator::Instance().Range(-1.0f, 1.0f) : 0;
  }
}

static const IPrefabKey& KeyOf(ExplosionKind kind) {
  using Explosions = data::StaticPrefabKeys::Explosions;
  using Effects = data::StaticPrefabKeys::Effects;
  // There is no default case, so that a compiler can warn when a new kind has no key. The
  // exception below catches values outside the enumeration.
  switch (kind) {
    case ExplosionKind::BulletImpact: return Explosions::BulletImpact;
    case ExplosionKind::HighCalibreBulletImpact: return Explosions::HighCalibreBulletImpact;
    case ExplosionKind::TinyBulletImpact: return Explosions::TinyBulletImpact;
    case ExplosionKind::Small: return Explosions::Explosion75;
    case ExplosionKind::Flak: return Explosions::FlakExplosion;
    case ExplosionKind::Bomb: return Explosions::BombExplosion;
    case ExplosionKind::Medium: return Explosions::Explosion100;
    case ExplosionKind::Large: return Explosions::Explosion150;
    case ExplosionKind::NovaShellImpact: return Explosions::NovaShellImpact;
    case ExplosionKind::RocketShellImpact: return Explosions::RocketShellImpact;
    case ExplosionKind::Huge: return Explosions::Explosion500;
    case ExplosionKind::Splash: return Effects::Splash;
    case ExplosionKind::SmallSplash: return Effects::SmallSplash;
    case ExplosionKind::LargeSplash: return Effects::LargeSplash;
  }
  throw std::out_of_range("There is no such explosion");
}

Pool<ExplosionController, Vector2>& ExplosionPoolProvider::GetPool(ExplosionKind kind) {
  // This function builds an explosion for the pool of its kind. Initialise leaves the explosion
  // inactive, so it stays hidden until it is activated. The record of hits is shared across the
  // kinds, so a small impact also shrinks the smoke of a larger one that follows nearby.
  return _pools.Get(kind, [this, kind]() -> ExplosionController& {
    ExplosionController& explosion = _prefabFactory.Create(KeyOf(kind)).GetBelow<ExplosionController>();
    explosion.Initialise();
    const bool isNuke = kind == ExplosionKind::Huge;
    if (!isNuke) explosion.SetRecentHits(_recentHits);  // a nuke's cloud keeps its size
    return explosion;
  });
}

ExplosionPoolProvider* MakeExplosionPoolProvider(Scene& scene, IPrefabFactory& prefabFactory) {
  return &scene.Make<ExplosionPoolProvider>(prefabFactory);
}

void ProjectileTrail::AddFields(Fields& fields) {
  fields.Add("bodies", bodies);
  fields.Add("particles", particles);
  fields.Add("trail", trail).Child("Trail").Optional();
}

void ProjectileTrail::ShowAllEffects() {
  for (SceneObject* body : bodies) body->SetActive(true);
  for (ParticleSystem* system : particles) system->Play();
  if (!trail) return;
  // Old points must go before the trail emits again, or a reused projectile would draw a line from
  // where it was last hidden.
  trail->Clear();
  trail->emitting = true;
}

void ProjectileTrail::HideEffects() {
  for (SceneObject* body : bodies) body->SetActive(false);
  for (ParticleSystem* system : particles) system->Stop();
  // The points stay, so the trail already drawn can fade out behind the hidden projectile.
  if (trail) trail->emitting = false;
}

void ProjectileTrail::CutBelow(float height) {
  if (!trail) return;
  std::erase_if(trail->points, [height](const TrailRenderer::Point& point) { return point.at.y < height; });
  // Makes the remaining points count as older, so they fade sooner. With a duration of 2 s, they
  // age by 1 s at once.
  for (TrailRenderer::Point& point : trail->points) point.since -= 0.5f * trail->duration;
}

namespace {

// The particle system settings for one smoke strength. Negative values keep the template's setting.
struct SmokeStatistics {
  FloatRange startLifetime;
  float startSpeed, startSize, rateOverTime, rateOverDistance;
  int burstsCount;
  float edgeRadius, noiseStrength, velocityOverLifetimeY;
};

// Marks a setting to be kept. Zero can't serve for this, because it is a real value: aircraft have
// a rateOverTime of 0, which stops emission while they stand still.
constexpr float Unchanged = -1;
// The first index is the smoke kind, the second is the strength minus 1, from weak to strong. The
// rows must keep the order of the enumerations, because Adjust converts these to indices.
constexpr SmokeStatistics StaticSmokeStats[3][3] = {
    // Building
    {{{2.5f, 3}, 0.05f, 0.05f, Unchanged, Unchanged, -1, Unchanged, 0.01f, 0.8f},
     {{3.5f, 4.5f}, 0.1f, 0.1f, Unchanged, Unchanged, -1, Unchanged, 0.02f, 1},
     {{3.5f, 5}, 0.02f, 0.25f, Unchanged, Unchanged, -1, Unchanged, 0.03f, 1.2f}},
    // Ship
    {{{3, 4}, 0.85f, 0.1f, 6, 16, 0, 0.001f, 0.01f, Unchanged},
     {{3, 4}, 1, 0.2f, 6, 16, 4, 0.1f, 0.05f, Unchanged},
     {{4, 6}, 1, 0.25f, 4, 12, 8, 0.2f, 0.1f, Unchanged}},
    // Aircraft: they smoke only while they move
    {{{1.1f, 1.3f}, Unchanged, 0.05f, 0, 3.9f, -1, Unchanged, Unchanged, Unchanged},
     {{1.7f, 1.9f}, Unchanged, 0.07f, 0, 3.5f, -1, Unchanged, Unchanged, Unchanged},
     {{2, 2.3f}, Unchanged, 0.09f, 0, 3.1f, -1, Unchanged, Unchanged, Unchanged}},
};

void ChangeSmoke(ParticleSystem& system, const SmokeStatistics& stats) {
  // A generic function, because the burst count is an integer and the other settings are not.
  const auto changeUnlessNegative = [](auto& setting, auto value) {
    if (value >= 0) setting = value;
  };
  system.startLifetime = stats.startLifetime;  // never negative
  // The start speed is a range, so it can't go through the function above. Both ends get the same
  // value, which gives all particles one speed.
  if (stats.startSpeed >= 0) system.startSpeed = FloatRange{stats.startSpeed, stats.startSpeed};
  changeUnlessNegative(system.burstCount, stats.burstsCount);
  changeUnlessNegative(system.startSizeMultiplier, stats.startSize);
  changeUnlessNegative(system.rateOverTime, stats.rateOverTime);
  changeUnlessNegative(system.rateOverDistance, stats.rateOverDistance);
  changeUnlessNegative(system.shapeRadius, stats.edgeRadius);
  changeUnlessNegative(system.noiseStrength, stats.noiseStrength);
  changeUnlessNegative(system.velocityYFactor, stats.velocityOverLifetimeY);
}

SmokeStrength FindSmokeStrength(const IDamagable& damagable) {
  // Works on the fraction of health left, so units of different strength smoke alike. The states
  // not listed are worse than Damaged and give the strongest smoke.
  switch (HealthStateMonitor::FindHealthState(damagable.Health() / damagable.MaxHealth())) {
    case HealthState::FullHealth: return SmokeStrength::None;
    case HealthState::SlightlyDamaged: return SmokeStrength::Weak;
    case HealthState::Damaged: return SmokeStrength::Normal;
    default: return SmokeStrength::Strong;
  }
}

}  // namespace

void SmokeInitialiser::AddFields(Fields& fields) {
  fields.Add("kind", kind);
  fields.Add("particleSystem", _particleSystem).Child(".");
}

void SmokeInitialiser::Initialise(IDamagable& parentDamagable, bool showSmokeWhenDestroyed) {
  _showSmokeWhenDestroyed = showSmokeWhenDestroyed;
  _smokeStrength = SmokeStrength::None;  // a unit that is reused from its pool starts without smoke
  _isInCrowd = false;
  const bool canBeInCrowd = kind == SmokeKind::Aircraft;
  _drawnAside = canBeInCrowd ? GameObject().FindAbove<DrawnAside>() : nullptr;

  _particleSystem->playOnAwake = false;
  _particleSystem->looping = true;
  _particleSystem->upright = true;
  // An explicit stop is needed here: the strength was just reset to None, so
  // SetSmokeStrength(None) would return early and leave smoke from the previous use running.
  _particleSystem->Stop();

  // Drops the subscriptions of an earlier call, or a reused unit would be handled twice for each
  // change.
  StopListening();
  Listen(parentDamagable.HealthChanged(),
         [this, &parentDamagable] { SetSmokeStrength(FindSmokeStrength(parentDamagable)); });
  Listen(parentDamagable.Destroyed(), [this] {
    SetSmokeStrength(_showSmokeWhenDestroyed ? SmokeStrength::Strong : SmokeStrength::None);
    // After its destruction, the unit's health no longer matters, and the smoke chosen here stays
    // until the next Initialise.
    StopListening();
  });
  // Needed for a unit that is already damaged, since no event reports its present health.
  SetSmokeStrength(FindSmokeStrength(parentDamagable));
}

void SmokeInitialiser::SetSmokeStrength(SmokeStrength strength) {
  // Health changes often without reaching another state, and then the running smoke must not be
  // restarted.
  if (strength == _smokeStrength) return;
  _smokeStrength = strength;
  // None has no row in the table: its index would be -1. So this must return before Adjust.
  if (strength == SmokeStrength::None) {
    _particleSystem->Stop();
    return;
  }
  Adjust();
  _particleSystem->Play();
}

void SmokeInitialiser::ShowFrame(float) {
  // The settings are changed only when the crowd state flips. Without smoke, the flag may be out
  // of date, but the first frame after the smoke starts corrects it.
  if (!_drawnAside || _smokeStrength == SmokeStrength::None || _drawnAside->isInCrowd == _isInCrowd) return;
  _isInCrowd = _drawnAside->isInCrowd;
  Adjust();
}

// In a crowd, aircraft get shorter smoke trails, or the smoke would hide them.
void SmokeInitialiser::Adjust() {
  constexpr float crowdedLifetimeInS = 0.6f;
  ChangeSmoke(*_particleSystem, StaticSmokeStats[static_cast<int>(kind)][static_cast<int>(_smokeStrength) - 1]);
  // Overrides the table with 0.42 to 0.6 s. When the aircraft leaves the crowd, ChangeSmoke alone
  // restores the usual lifetime, because it sets that in any case.
  if (_isInCrowd) _particleSystem->startLifetime = {0.7f * crowdedLifetimeInS, crowdedLifetimeInS};
}

void BarrelAnimation::AddFields(Fields& fields) {
  fields.Add("animator", _animator).Child(".");
  fields.Add("tube", _tube).Child("Tube").Optional();
  fields.Add("flash", _flash).Child("Tube/MuzzleFlash").Optional();
}

static float HighestFireRatePerS(const BasicTurretStats& stats) {
  // The cast gives null for turrets that don't fire in bursts, which then count with their normal
  // rate. Within a burst, shots follow faster, and the barrel must keep up with those.
  const auto* const bursts = dynamic_cast<const BurstFireTurretStats*>(&stats);
  const float burstFireRatePerS = bursts ? bursts->burstFireRatePerS : 0;
  return std::max(stats.fireRatePerS, burstFireRatePerS);
}

void BarrelAnimation::OnLoaded() {
  const Picture* const tube = PictureOf(_tube);
  const Vector2* const muzzle = tube ? tube->FindPoint("muzzle") : nullptr;
  const auto* const stats = GameObject().Find<BasicTurretStats>();
  // Without a muzzle point or stats, the template's own animation and flash are kept. Past this
  // line, _tube can't be null, because the muzzle was found through its picture. SetRecoil relies
  // on that.
  if (!muzzle || !stats) return;

  const float barrelLengthInM = muzzle->x;
  const float fireRatePerS = HighestFireRatePerS(*stats);
  SetRecoil(barrelLengthInM, fireRatePerS);
  const bool hasOwnScale = _flash && _flash->scale != Vector2{1, 1};  // set in its template
  if (_flash && !hasOwnScale) ScaleFlash(barrelLengthInM, fireRatePerS);
}

static constexpr float RapidFireRatePerS = 4;  // above this rate, recoil and flash are smaller

static float FindRecoilDurationInS(float fireRatePerS) {
  constexpr float partOfInterval = 0.8f;  // so that the barrel is back in time for the next shot
  constexpr float shortestInS = 0.06f, longestInS = 0.75f;
  // At 2 shots per second, the recoil takes 0.8 / 2 = 0.4 s. At 1 per second, 0.8 s is cut to 0.75
  // s, and at 20 per second, 0.04 s is raised to 0.06 s.
  return Clamp(partOfInterval / fireRatePerS, shortestInS, longestInS);
}

// The barrel jumps back, pauses there, then slides forward slowly.
void BarrelAnimation::SetRecoil(float barrelLengthInM, float fireRatePerS) {
  // Negative, because the barrel points towards positive x. A barrel of 2 m recoils by 0.4 m, or
  // by 0.2 m in rapid fire.
  constexpr float recoilPerLength = -0.2f, rapidFireStrength = 0.5f;
  const float strength = fireRatePerS > RapidFireRatePerS ? rapidFireStrength : 1;
  const float recoilInM = recoilPerLength * barrelLengthInM * strength;

  constexpr float jumpDurationInS = 0.035f, pauseFraction = 0.12f;
  const float durationInS = FindRecoilDurationInS(fireRatePerS);
  const float pauseInS = pauseFraction * durationInS;
  // The key times must ascend. For a duration of 0.4 s, they are 0, 0.035, 0.083 and 0.4 s. Even
  // the shortest duration of 0.06 s leaves room, with the slide starting at about 0.042 s.
  const float slideStartInS = pauseInS + jumpDurationInS;
  const Curve curve{.of = _tube->name,
                    .keys = {{0, 0}, {jumpDurationInS, recoilInM}, {slideStartInS, recoilInM}, {durationInS, 0}}};
  // Replaces whatever states the template had. The name must be the one that Play uses, and the
  // curve finds the tube by its name.
  _animator->states = {{.name = "BarrelAnimation", .length = durationInS, .curves = {curve}}};
}

void BarrelAnimation::ScaleFlash(float barrelLengthInM, float fireRatePerS) {
  constexpr float base = 0.3f, growthPerM = 0.31f, smallest = 0.4f, largest = 2.3f, rapidFireStrength = 0.7f;
  const float strength = fireRatePerS > RapidFireRatePerS ? rapidFireStrength : 1;
  // A barrel of 2 m gives 0.3 + 0.62 = 0.92, or about 0.64 in rapid fire. The limits apply last,
  // so even a short rapid-fire barrel keeps a flash of 0.4.
  const float scale = Clamp((base + growthPerM * barrelLengthInM) * strength, smallest, largest);
  _flash->scale = {scale, scale};
}

void BarrelAnimation::Play() { _animator->Play("BarrelAnimation"); }

void BroadcastingAnimationController::AddFields(Fields& fields) {
  fields.Add("animator", _animator).Child(".").Optional();
  fields.Operation("Announced", [this] { _announced.Raise(); });
  fields.Operation("Started", [this] { _started.Raise(); });
  fields.Operation("Done", [this] { _done.Raise(); });
}
void BroadcastingAnimationController::Play() {
  // Plays the first state, whatever its name, and does nothing if there is no animator or it has
  // no states.
  if (_animator && !_animator->states.empty()) _animator->Play(_animator->states.front().name);
}

void MovementEffect::AddFields(Fields& fields) {
  fields.Add("animator", _animator).Child(".").Optional();
  fields.Add("particleSystem", _particleSystem).Child("Wake").Optional();
  fields.Add("bow", _bow).Optional();
  fields.Add("stern", _stern).Optional();
  fields.Add("size", _size).Within(0.1, 5);
  fields.Add("sternX", _sternX);
}

void MovementEffect::OnLoaded() {
  constexpr float usualLength = 8, margin = 0.2f;
  const Picture* const ship = PictureOf(GameObject().Parent());
  // Without a picture of the ship, the size and stern position from the fields remain in use.
  if (!ship) return;
  // The root keeps wakes of very different ships similar: a length of 8 gives 1, a length of 32
  // gives 2 rather than 4.
  _size = std::sqrt(ship->box.Size().x / usualLength);
  _sternX = ship->box.min.x + margin;
}

void MovementEffect::ShowFrame(float deltaTime) {
  constexpr float secondsToFullWay = 1.2f;
  const float change = (_isMoving ? deltaTime : -deltaTime) / secondsToFullWay;
  // Headway runs from 0 at rest to 1 at full way, so after 0.6 s of moving it is 0.5. It falls at
  // the same rate after a stop, which lets the wake die down gradually.
  _headway = Clamp(_headway + change, 0, 1);
  if (_ship && _drawnAside && deltaTime > 0) ShowInertia(deltaTime);
}

// Ships start and stop instantly, which would look wrong. So a ship is drawn slightly behind its real position: it
// seems to accelerate, and glides to a halt while its bow dips and its own wake overtakes it.
void MovementEffect::ShowInertia(float deltaTime) {
  constexpr float catchUpPerS = 3, maxLagInM = 1.3f;
  const float x = _ship->GameObject().WorldPosition().x;
  const bool wasReusedElsewhere = std::abs(x - _drawnX) > 3 * maxLagInM;  // the pool has launched the ship elsewhere
  // Without this, the ship would be drawn up to the maximum lag away from its new place, and would
  // seem to glide in.
  if (wasReusedElsewhere) _drawnX = x;

  // The exponential makes the lag independent of the frame rate: after 0.1 s, about 74% is left,
  // whether in one frame or several.
  const float remainingLag = (_drawnX - x) * std::exp(-catchUpPerS * deltaTime);
  _drawnX = Clamp(x + remainingLag, x - maxLagInM, x + maxLagInM);
  const float lagInM = _drawnX - x;
  _drawnAside->by.x = lagInM;

  // This is how fast the drawn ship moves relative to the real one. At a steady speed, the lag
  // settles where the two speeds match: at 2.4 m/s, it is about 0.8 m.
  const float catchUpSpeed = std::abs(lagInM) * catchUpPerS;
  ShowTilt(catchUpSpeed, deltaTime);
}

// The bow rises while the ship seems to accelerate, and dips while it seems to slow down.
void MovementEffect::ShowTilt(float speed, float deltaTime) {
  constexpr float smoothingPerS = 2, degreesPerMPerS = 3, maxTiltInDegrees = 3.5f;
  _smoothedSpeed += (speed - _smoothedSpeed) * (1 - std::exp(-smoothingPerS * deltaTime));
  // The smoothed speed trails the current one, so their difference shows acceleration, and its
  // sign gives the direction of the tilt. A difference of 1 m/s tilts by 3 degrees, and a steady
  // speed brings the ship level again.
  const float tiltInDegrees = degreesPerMPerS * (speed - _smoothedSpeed);
  _ship->SetMotion(_headway, Clamp(tiltInDegrees, -maxTiltInDegrees, maxTiltInDegrees));
}

void MovementEffect::OnCreated() {
  // Either may be null. ShowFrame then leaves out lag and tilt, but headway still changes, so the
  // wake is drawn all the same.
  _ship = GameObject().FindAbove<Leaning>();
  _drawnAside = GameObject().FindAbove<DrawnAside>();
}

// When the camera is zoomed out, the wake is enlarged, or it would be no thicker than the lines of the waves.
static float FindWakeEnlargement(const Scene& scene) {
  constexpr float nearView = 14, maxEnlargement = 2.1f;
  const Camera* const camera = Camera::Main(scene);
  // A view of 14 or less gives 1, a view of 21 gives 1.5, and from 29.4 on it stays at 2.1.
  // Without a camera, nothing is enlarged.
  return camera ? Clamp(camera->orthographicSize / nearView, 1, maxEnlargement) : 1;
}

static void DrawFoam(Painter& painter, const Picture& foam, Vector2 at, Vector2 scale) {
  // The box is relative to the picture's origin, so scaling its edges keeps that origin at the
  // given point while the foam grows around it.
  const Bounds& box = foam.box;
  const Bounds place{{at.x + box.min.x * scale.x, at.y + box.min.y * scale.y},
                     {at.x + box.max.x * scale.x, at.y + box.max.y * scale.y}};
  painter.Picture(foam, place, {.light = Light::Sky});
}

// Returns how much higher the foam is than usual, as a fraction. It rises and falls about once a second.
static float FindRipple(const Clock& clock) {
  constexpr float strength = 0.12f, radiansPerS = 6;
  // The angle is reduced to one turn while it is still a double. As a float, it would lose
  // precision in a long battle, and the ripple would become jerky.
  return strength * std::sin(static_cast<float>(std::fmod(radiansPerS * clock.Time(), 2 * Pi)));
}

// Faster ships throw up more foam.
Vector2 MovementEffect::FindFoamSize(float enlargement) const {
  constexpr float sizeAtRest = 0.9f, growthPerMPerS = 0.13f, maxSize = 1.25f;
  constexpr float lengthAtRest = 0.4f, growthOfLength = 0.6f, effectOnLength = 0.25f;
  // The factor is 0.9 at rest and 1.16 at 2 m/s, and reaches its limit at about 2.7 m/s.
  const float size = _size * std::min(sizeAtRest + growthPerMPerS * _smoothedSpeed, maxSize);
  // The height is proportional to headway and grows from nothing, while the length starts at 40%.
  // Only a weak part of the enlargement goes into the length, here at most a factor of about 1.2.
  // Draw applies the enlargement to the height.
  return {size * (lengthAtRest + growthOfLength * _headway) * std::pow(enlargement, effectOnLength), size * _headway};
}

// The wake overtakes a ship that stops.
float MovementEffect::FindWakeX() const {
  constexpr float overtakesByInM = 2.4f;
  // With a size of 1, the wake is 1.2 m ahead of the stern at half headway, and 2.4 m ahead when
  // it disappears.
  return _isMoving ? _sternX : _sternX + overtakesByInM * _size * (1 - _headway);
}

// The foam at the bow rises while the wake at the stern falls.
void MovementEffect::Draw(Painter& painter) const {
  // The exact comparison works, because Clamp in ShowFrame returns exactly 0 for a ship at rest.
  // The foam would have no height then.
  if (_headway == 0) return;
  const float enlargement = FindWakeEnlargement(GetScene());
  const float ripple = FindRipple(GetScene().GetClock());
  const Vector2 size = FindFoamSize(enlargement);

  if (_stern) {
    constexpr float usualHeightFactor = 1.2f;
    const float heightFactor = usualHeightFactor * (1 - ripple) * enlargement;
    DrawFoam(painter, *_stern, {FindWakeX(), 0}, {size.x, size.y * heightFactor});
  }
  if (_bow && _particleSystem) {
    constexpr float exponent = 0.33f;  // enlarges the foam less than at the stern, or it would cover the hull
    const float heightFactor = (1 + ripple) * std::pow(enlargement, exponent);
    // The bow foam sits where the particle system is placed, so without one there is no position
    // for it.
    const Vector2 bowAt = _particleSystem->GameObject().at;
    DrawFoam(painter, *_bow, bowAt, {size.x, size.y * heightFactor});
  }
}

void MovementEffect::StartEffects() {
  _isMoving = true;
  // The animation is paused and resumed through its speed, so it goes on from where it stopped.
  if (_animator) _animator->SetSpeed(1);
  if (_particleSystem) _particleSystem->Play();
}

void MovementEffect::StopEffects() {
  // The foam doesn't vanish here: ShowFrame lowers the headway over the next 1.2 s, and Draw goes
  // on until it is 0.
  _isMoving = false;
  if (_animator) _animator->SetSpeed(0);
  if (_particleSystem) _particleSystem->Stop();
}

}  // namespace warfleet::battle
