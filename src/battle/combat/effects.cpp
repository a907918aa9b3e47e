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

float RecentHits::FindRoom(Vector2 at, double time) {
  constexpr float near = 5, fadesInS = 1.6f, lessForEach = 0.14f, least = 0.5f;
  float room = 1;
  for (const Hit& hit : _hits) {
    if (time - hit.time < fadesInS && Distance(at, hit.at) < near) room -= lessForEach;
  }
  _hits[_next] = {at, time};
  _next = (_next + 1) % _hits.size();
  return std::max(room, least);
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

void ExplosionController::FitSmoke(Vector2 position) {
  const float room = _recentHits->FindRoom(position, GetScene().GetClock().Time());
  _smoke->startSizeMultiplier = room;
  _smoke->startLifetime = {room * _smokeLifetime.min, room * _smokeLifetime.max};
}

// At the water line it bursts behind the nearest waves.
void ExplosionController::Activate(const Vector2& position) {
  constexpr float nearTheWater = 1.3f;
  constexpr int behindTheWaves = 24;
  GameObject().order = position.y < WaterLine + nearTheWater ? std::min(_order, behindTheWaves) : _order;
  GameObject().SetWorldPosition(position);
  GameObject().SetActive(true);
  _systemsCompletedCount = 0;
  if (_smoke && _recentHits) FitSmoke(position);
  Play();
  if (_ownLight) _ownLight->Activate(position);
  if (_burnsHullsWithin > 0) BurnHulls(position);
}

void ExplosionController::BurnHulls(Vector2 position) {
  static std::vector<Collider*> found;  // its memory is kept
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
      system->isDrawnByAnother = true;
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
      if (&key != &Keys::Explosion500) explosion.SetRecentHits(_recentHits);  // a nuke's cloud stands for itself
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

void ProjectileTrail::EndAbove(float height) {
  if (!trail) return;
  std::erase_if(trail->points, [height](const TrailRenderer::Point& point) { return point.at.y < height; });
  for (TrailRenderer::Point& point : trail->points) point.since -= 0.5f * trail->duration;
}

namespace {

// What a strength changes of its particle system; a negative number leaves it as the template has it.
struct SmokeStatistics {
  FloatRange startLifetime;
  float startSpeed, startSize, rateOverTime, rateOverDistance;
  int burstsCount;
  float edgeRadius, noiseStrength, velocityOverLifetimeY;
};

constexpr float Same = -1;
constexpr SmokeStatistics StaticSmokeStats[3][3] = {
    // Building
    {{{2.5f, 3}, 0.05f, 0.05f, Same, Same, -1, Same, 0.01f, 0.8f},
     {{3.5f, 4.5f}, 0.1f, 0.1f, Same, Same, -1, Same, 0.02f, 1},
     {{3.5f, 5}, 0.02f, 0.25f, Same, Same, -1, Same, 0.03f, 1.2f}},
    // Ship
    {{{3, 4}, 0.85f, 0.1f, 6, 16, 0, 0.001f, 0.01f, Same},
     {{3, 4}, 1, 0.2f, 6, 16, 4, 0.1f, 0.05f, Same},
     {{4, 6}, 1, 0.25f, 4, 12, 8, 0.2f, 0.1f, Same}},
    // Aircraft: they smoke only while they move
    {{{1.1f, 1.3f}, Same, 0.05f, 0, 3.9f, -1, Same, Same, Same},
     {{1.7f, 1.9f}, Same, 0.07f, 0, 3.5f, -1, Same, Same, Same},
     {{2, 2.3f}, Same, 0.09f, 0, 3.1f, -1, Same, Same, Same}},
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
  _smokeStrength = SmokeStrength::None;  // a unit that comes back from its pool does not smoke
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

// Where many fly, their trails would hide them.
void SmokeInitialiser::Adjust() {
  constexpr float twoLengthsInS = 0.6f;
  ChangeSmoke(*_particleSystem, StaticSmokeStats[static_cast<int>(kind)][static_cast<int>(_smokeStrength) - 1]);
  if (_isInCrowd) _particleSystem->startLifetime = {0.7f * twoLengthsInS, twoLengthsInS};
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
  const bool isQuick = rate > 4;
  // Back at once, and slowly forward again, as far as the next shot leaves it time.
  const float way = -0.2f * muzzle->x * (isQuick ? 0.5f : 1), backInS = Clamp(0.8f / rate, 0.06f, 0.75f);
  _animator->states = {{.name = "BarrelAnimation",
                        .length = backInS,
                        .curves = {{.of = _tube->name,
                                    .keys = {{0, 0}, {0.035f, way}, {0.12f * backInS + 0.035f, way}, {backInS, 0}}}}}};
  if (_flash && _flash->scale == Vector2{1, 1}) {
    const float scale = Clamp((0.3f + 0.31f * muzzle->x) * (isQuick ? 0.7f : 1), 0.4f, 2.3f);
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
  constexpr float usualLength = 8, freeEdge = 0.2f;
  const SceneObject* const ship = GameObject().Parent();
  const SpriteRenderer* const drawing = ship ? ship->Find<SpriteRenderer>() : nullptr;
  if (!drawing || !drawing->sprite) return;
  const Bounds& box = drawing->sprite->box;
  _size = std::sqrt(box.Size().x / usualLength);
  _sternX = box.min.x + freeEdge;
}

// A ship stops and starts at once, which nobody would believe: it is drawn a little behind its place, gathers way, and
// glides on when it halts, while its bow dips and its own wake runs past it.
void MovementEffect::ShowFrame(float deltaTime) {
  constexpr float secondsToFullWay = 1.2f;
  _way = Clamp(_way + (_isMoving ? deltaTime : -deltaTime) / secondsToFullWay, 0, 1);
  if (!_ship || !_place || deltaTime <= 0) return;
  constexpr float quickness = 3, follows = 2;  // shares a second
  constexpr float mostInM = 1.3f, degreesPerMPerS = 3, mostDegrees = 3.5f;
  const float x = _ship->GameObject().WorldPosition().x;
  if (std::abs(x - _seenX) > 3 * mostInM) _seenX = x;  // a new life has begun elsewhere
  _seenX = Clamp(x + (_seenX - x) * std::exp(-quickness * deltaTime), x - mostInM, x + mostInM);
  _place->by.x = _seenX - x;
  const float speed = std::abs(_place->by.x) * quickness;
  _speed += (speed - _speed) * (1 - std::exp(-follows * deltaTime));
  _ship->SetWay(_way, Clamp(degreesPerMPerS * (speed - _speed), -mostDegrees, mostDegrees));
}

void MovementEffect::OnCreated() {
  _ship = GameObject().FindAbove<Leaning>();
  _place = GameObject().FindAbove<DrawnAside>();
}

void MovementEffect::Draw(Painter& painter) const {
  if (_way == 0) return;
  // From afar the wake would be no thicker than the line of the waves. The bow's hides no paint.
  constexpr float nearView = 14, most = 2.1f;
  const Camera* const camera = Camera::Main(GetScene());
  const float far = camera ? Clamp(camera->orthographicSize / nearView, 1, most) : 1;
  const float ripple = 0.12f * std::sin(static_cast<float>(std::fmod(6 * GetScene().GetClock().Time(), 2 * Pi)));
  // By each metre a second: a quick boat throws up much.
  constexpr float slowest = 0.9f, gains = 0.13f, fastest = 1.25f;
  const float size = _size * std::min(slowest + gains * _speed, fastest);
  const auto draw = [&](const Picture* foam, Vector2 at, float height) {
    if (!foam) return;
    const Vector2 scale{size * (0.4f + 0.6f * _way) * std::pow(far, 0.25f), size * _way * height};
    const Bounds& box = foam->box;
    painter.Picture(*foam,
                    {{at.x + box.min.x * scale.x, at.y + box.min.y * scale.y},
                     {at.x + box.max.x * scale.x, at.y + box.max.y * scale.y}},
                    {.light = Light::Sky});
  };
  constexpr float runsOn = 2.4f;  // metres
  const float catchesUp = _isMoving ? 0 : runsOn * _size * (1 - _way);
  draw(_stern, {_sternX + catchesUp, 0}, 1.2f * (1 - ripple) * far);
  if (_particleSystem) draw(_bow, _particleSystem->GameObject().at, (1 + ripple) * std::pow(far, 0.33f));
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
