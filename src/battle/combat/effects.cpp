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

void ParticleSystemGroup::OnLoaded() {
  for (ParticleSystem* system : GameObject().FindAllBelow<ParticleSystem>()) system->playOnAwake = false;
}

void ParticleSystemGroup::OnCreated() { Systems(); }

const std::vector<ParticleSystem*>& ParticleSystemGroup::Systems() {
  if (std::exchange(_isGathered, true)) return _systems;
  _systems = GameObject().FindAllBelow<ParticleSystem>();
  for (const auto* controller : GameObject().FindAllBelow<SynchronizedParticleSystemsController>()) {
    for (ParticleSystem* system : controller->GameObject().FindAllBelow<ParticleSystem>())
      _synchronized.push_back(system);
  }
  return _systems;
}

void ParticleSystemGroup::Play() {
  const std::vector<ParticleSystem*>& systems = Systems();
  if (!_synchronized.empty()) {
    const uint32_t seed = static_cast<uint32_t>(Random::Shared().Int(1, std::numeric_limits<int>::max()));
    for (ParticleSystem* system : _synchronized) system->SetSeed(seed);
  }
  for (ParticleSystem* system : systems) system->Play();
}

void ParticleSystemGroup::Stop() {
  for (ParticleSystem* system : Systems()) system->Stop();
}

float RecentHits::AddHit(Vector2 at, double time) {
  constexpr float radiusInM = 5, lifetimeInS = 1.6f, lossPerHit = 0.14f, minRoom = 0.5f;
  float room = 1;
  for (const Hit& hit : _hits) {
    if (time - hit.time < lifetimeInS && Distance(at, hit.at) < radiusInM) room -= lossPerHit;
  }
  _hits[_next] = {at, time};
  _next = (_next + 1) % _hits.size();
  return std::max(room, minRoom);
}

void ExplosionController::AddFields(Fields& fields) {
  fields.Add("smoke", _smoke).Child("Smoke").Optional();
  fields.Add("light", _light).Optional();
  fields.Add("burnsHullsWithin", _burnsHullsWithin).Within(0, 50);
}

void ExplosionController::Initialise() {
  if (_light) {
    _ownLight = &Templates::Clone(*_light.root, GetScene()).Get<ExplosionController>();
    _ownLight->Initialise();
  }
  for (const ParticleSystem* system : Systems()) {
    Listen(system->Stopped(), [this] {
      if (++_systemsCompletedCount < Systems().size()) return;
      _systemsCompletedCount = 0;
      GameObject().SetActive(false);
      _deactivated.Raise();
    });
  }
  if (_smoke) _smokeLifetime = _smoke->startLifetime;
  _order = GameObject().order;
  GameObject().SetActive(false);
}

void ExplosionController::ScaleSmoke(Vector2 position) {
  const float room = _recentHits->AddHit(position, GetScene().GetClock().Time());
  _smoke->startSizeMultiplier = room;
  _smoke->startLifetime = {room * _smokeLifetime.min, room * _smokeLifetime.max};
}

// Explosions near the water line are drawn behind the nearest waves.
void ExplosionController::Activate(const Vector2& position) {
  constexpr float nearTheWater = 1.3f;
  constexpr int behindTheWaves = 24;
  GameObject().order = position.y < WaterLine + nearTheWater ? std::min(_order, behindTheWaves) : _order;
  GameObject().SetWorldPosition(position);
  GameObject().SetActive(true);
  _systemsCompletedCount = 0;
  if (_smoke && _recentHits) ScaleSmoke(position);
  Play();
  if (_ownLight) _ownLight->Activate(position);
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
  for (const auto* barrel : GameObject().Parent()->FindAllBelow<BarrelAnimation>()) {
    const SceneObject* const flash = barrel->GameObject().FindChild("Tube/MuzzleFlash");
    if (!flash) continue;
    for (ParticleSystem* system : flash->FindAllBelow<ParticleSystem>()) {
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

void OnTheWater::OnSwitchedOn() { GameObject().SetWorldPosition({GameObject().WorldPosition().x, WaterLine}); }

void ScreenShake::AddFields(Fields& fields) {
  fields.Add("shakeDuration", shakeDuration).Main().Within(0, 10);
  fields.Add("shakeAmount", shakeAmount).Within(0, 10);
  fields.Add("decreaseFactor", decreaseFactor).Within(0.1, 10);
}

void ScreenShake::ShowFrame(float deltaTime) {
  if (_left <= 0 || deltaTime <= 0) return;
  _left -= deltaTime * decreaseFactor;
  if (Camera* const camera = Camera::Main(GetScene())) {
    camera->GameObject().turn = _left > 0 ? shakeAmount * RandomGenerator::Instance().Range(-1.0f, 1.0f) : 0;
  }
}

Pool<ExplosionController, Vector2>& ExplosionPoolProvider::GetPool(ExplosionKind kind) {
  using Keys = data::StaticPrefabKeys::Explosions;
  static const IPrefabKey* const keys[] = {
      &Keys::BulletImpact,
      &Keys::HighCalibreBulletImpact,
      &Keys::TinyBulletImpact,
      &Keys::Explosion75,
      &Keys::FlakExplosion,
      &Keys::BombExplosion,
      &Keys::Explosion100,
      &Keys::Explosion150,
      &Keys::NovaShellImpact,
      &Keys::RocketShellImpact,
      &Keys::Explosion500,
      &data::StaticPrefabKeys::Effects::Splash,
      &data::StaticPrefabKeys::Effects::SmallSplash,
      &data::StaticPrefabKeys::Effects::LargeSplash,
  };
  auto& pool = _pools[static_cast<size_t>(kind)];
  if (!pool) {
    const IPrefabKey& key = *keys[static_cast<size_t>(kind)];
    pool = std::make_unique<Pool<ExplosionController, Vector2>>([this, &key]() -> ExplosionController& {
      ExplosionController& explosion = _prefabFactory.Create(key).GetBelow<ExplosionController>();
      explosion.Initialise();
      if (&key != &Keys::Explosion500) explosion.SetRecentHits(_recentHits);  // a nuke's cloud keeps its size
      return explosion;
    });
  }
  return *pool;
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
  trail->Clear();
  trail->emitting = true;
}

void ProjectileTrail::HideEffects() {
  for (SceneObject* body : bodies) body->SetActive(false);
  for (ParticleSystem* system : particles) system->Stop();
  if (trail) trail->emitting = false;
}

void ProjectileTrail::CutBelow(float height) {
  if (!trail) return;
  std::erase_if(trail->points, [height](const TrailRenderer::Point& point) { return point.at.y < height; });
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

constexpr float Unchanged = -1;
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
  const auto set = [](float& value, float wanted) {
    if (wanted >= 0) value = wanted;
  };
  system.startLifetime = stats.startLifetime;
  if (stats.startSpeed >= 0) system.startSpeed = {stats.startSpeed, stats.startSpeed};
  set(system.startSizeMultiplier, stats.startSize);
  set(system.rateOverTime, stats.rateOverTime);
  set(system.rateOverDistance, stats.rateOverDistance);
  if (stats.burstsCount >= 0) system.burstCount = stats.burstsCount;
  set(system.shapeRadius, stats.edgeRadius);
  set(system.noiseStrength, stats.noiseStrength);
  set(system.velocityYFactor, stats.velocityOverLifetimeY);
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
  _aside = kind == SmokeKind::Aircraft ? GameObject().FindAbove<DrawnAside>() : nullptr;
  _particleSystem->playOnAwake = false;
  _particleSystem->looping = true;
  _particleSystem->upright = true;
  _particleSystem->Stop();
  StopListening();
  const auto update = [this](float proportion) {
    SetSmokeStrength(static_cast<SmokeStrength>(HealthStateMonitor::FindHealthState(proportion)));
  };
  Listen(parentDamagable.HealthChanged(),
         [&parentDamagable, update] { update(parentDamagable.Health() / parentDamagable.MaxHealth()); });
  Listen(parentDamagable.Destroyed(), [this] {
    SetSmokeStrength(_showSmokeWhenDestroyed ? SmokeStrength::Strong : SmokeStrength::None);
    StopListening();
  });
  update(parentDamagable.Health() / parentDamagable.MaxHealth());
}

void SmokeInitialiser::SetSmokeStrength(SmokeStrength strength) {
  if (strength == _smokeStrength) return;
  _smokeStrength = strength;
  if (strength == SmokeStrength::None) {
    _particleSystem->Stop();
    return;
  }
  Adjust();
  _particleSystem->Play();
}

void SmokeInitialiser::ShowFrame(float) {
  if (!_aside || _smokeStrength == SmokeStrength::None || _aside->isInCrowd == _isInCrowd) return;
  _isInCrowd = _aside->isInCrowd;
  Adjust();
}

// In a crowd, aircraft get shorter smoke trails, or the smoke would hide them.
void SmokeInitialiser::Adjust() {
  constexpr float crowdedLifetimeInS = 0.6f;
  ChangeSmoke(*_particleSystem, StaticSmokeStats[static_cast<int>(kind)][static_cast<int>(_smokeStrength) - 1]);
  if (_isInCrowd) _particleSystem->startLifetime = {0.7f * crowdedLifetimeInS, crowdedLifetimeInS};
}

void BarrelAnimation::AddFields(Fields& fields) {
  fields.Add("animator", _animator).Child(".");
  fields.Add("tube", _tube).Child("Tube").Optional();
  fields.Add("flash", _flash).Child("Tube/MuzzleFlash").Optional();
}

void BarrelAnimation::OnLoaded() {
  const SpriteRenderer* const drawing = _tube ? _tube->Find<SpriteRenderer>() : nullptr;
  const Vector2* const muzzle = drawing && drawing->sprite ? drawing->sprite->FindPoint("muzzle") : nullptr;
  const auto* const stats = GameObject().Find<BasicTurretStats>();
  if (!muzzle || !stats) return;
  const auto* const bursts = dynamic_cast<const BurstFireTurretStats*>(stats);
  const float rate = std::max(stats->fireRatePerS, bursts ? bursts->burstFireRatePerS : 0);
  const bool isRapidFire = rate > 4;
  // The barrel jumps back, then slides forward slowly, but in time for the next shot.
  const float recoilInM = -0.2f * muzzle->x * (isRapidFire ? 0.5f : 1), durationInS = Clamp(0.8f / rate, 0.06f, 0.75f);
  _animator->states = {
      {.name = "BarrelAnimation",
       .length = durationInS,
       .curves = {
           {.of = _tube->name,
            .keys = {{0, 0}, {0.035f, recoilInM}, {0.12f * durationInS + 0.035f, recoilInM}, {durationInS, 0}}}}}};
  if (_flash && _flash->scale == Vector2{1, 1}) {
    const float scale = Clamp((0.3f + 0.31f * muzzle->x) * (isRapidFire ? 0.7f : 1), 0.4f, 2.3f);
    _flash->scale = {scale, scale};
  }
}

void BarrelAnimation::Play() { _animator->Play("BarrelAnimation"); }

void BroadcastingAnimationController::AddFields(Fields& fields) {
  fields.Add("animator", _animator).Child(".").Optional();
  fields.Operation("Announced", [this] { _announced.Raise(); });
  fields.Operation("Started", [this] { _started.Raise(); });
  fields.Operation("Done", [this] { _done.Raise(); });
}
void BroadcastingAnimationController::Play() {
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
  const SceneObject* const ship = GameObject().Parent();
  const SpriteRenderer* const drawing = ship ? ship->Find<SpriteRenderer>() : nullptr;
  if (!drawing || !drawing->sprite) return;
  const Bounds& box = drawing->sprite->box;
  _size = std::sqrt(box.Size().x / usualLength);
  _sternX = box.min.x + margin;
}

// Ships start and stop instantly, which would look wrong. So a ship is drawn slightly behind its real position: it
// seems to accelerate, and glides to a halt while its bow dips and its own wake overtakes it.
void MovementEffect::ShowFrame(float deltaTime) {
  constexpr float secondsToFullWay = 1.2f;
  _way = Clamp(_way + (_isMoving ? deltaTime : -deltaTime) / secondsToFullWay, 0, 1);
  if (!_ship || !_place || deltaTime <= 0) return;
  constexpr float catchUpRate = 3, speedSmoothing = 2;  // per second
  constexpr float maxLagInM = 1.3f, degreesPerSpeedLag = 3, maxTiltInDegrees = 3.5f;
  const float x = _ship->GameObject().WorldPosition().x;
  if (std::abs(x - _seenX) > 3 * maxLagInM) _seenX = x;  // the ship was reused from its pool at another place
  _seenX = Clamp(x + (_seenX - x) * std::exp(-catchUpRate * deltaTime), x - maxLagInM, x + maxLagInM);
  _place->by.x = _seenX - x;
  const float speed = std::abs(_place->by.x) * catchUpRate;
  _speed += (speed - _speed) * (1 - std::exp(-speedSmoothing * deltaTime));
  _ship->SetMotion(_way, Clamp(degreesPerSpeedLag * (speed - _speed), -maxTiltInDegrees, maxTiltInDegrees));
}

void MovementEffect::OnCreated() {
  _ship = GameObject().FindAbove<Leaning>();
  _place = GameObject().FindAbove<DrawnAside>();
}

void MovementEffect::Draw(Painter& painter) const {
  if (_way == 0) return;
  // When the camera is zoomed out, the wake is enlarged, or it would be no thicker than the lines of the waves. The bow
  // wave is enlarged less, so that it doesn't cover the hull.
  constexpr float nearView = 14, maxEnlargement = 2.1f;
  const Camera* const camera = Camera::Main(GetScene());
  const float enlargement = camera ? Clamp(camera->orthographicSize / nearView, 1, maxEnlargement) : 1;
  const float ripple = 0.12f * std::sin(static_cast<float>(std::fmod(6 * GetScene().GetClock().Time(), 2 * Pi)));
  // Faster ships throw up more foam.
  constexpr float sizeAtRest = 0.9f, growthPerMPerS = 0.13f, maxSize = 1.25f;
  const float size = _size * std::min(sizeAtRest + growthPerMPerS * _speed, maxSize);
  const auto draw = [&](const Picture* foam, Vector2 at, float height) {
    if (!foam) return;
    const Vector2 scale{size * (0.4f + 0.6f * _way) * std::pow(enlargement, 0.25f), size * _way * height};
    const Bounds& box = foam->box;
    painter.Picture(*foam,
                    {{at.x + box.min.x * scale.x, at.y + box.min.y * scale.y},
                     {at.x + box.max.x * scale.x, at.y + box.max.y * scale.y}},
                    {.light = Light::Sky});
  };
  constexpr float overshootInM = 2.4f;
  const float wakeShift = _isMoving ? 0 : overshootInM * _size * (1 - _way);
  draw(_stern, {_sternX + wakeShift, 0}, 1.2f * (1 - ripple) * enlargement);
  if (_particleSystem) draw(_bow, _particleSystem->GameObject().at, (1 + ripple) * std::pow(enlargement, 0.33f));
}

void MovementEffect::StartEffects() {
  _isMoving = true;
  if (_animator) _animator->SetSpeed(1);
  if (_particleSystem) _particleSystem->Play();
}

void MovementEffect::StopEffects() {
  _isMoving = false;
  if (_animator) _animator->SetSpeed(0);
  if (_particleSystem) _particleSystem->Stop();
}

}  // namespace warfleet::battle
