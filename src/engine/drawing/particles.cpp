#include "engine/drawing/particles.h"

#include "engine/base/random.h"
#include "engine/drawing/painter.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"

namespace warfleet {

static const RegisterComponents<ParticleSystem> registered;

void FloatRange::AddFields(Fields& fields) {
  fields.Add("min", min);
  fields.Add("max", max);
}

void Shade::AddFields(Fields& fields) {
  fields.Add("colour", colour);
  fields.Add("endAlpha", endAlpha).Within(0, 1);
  fields.Add("size", size).Within(0, 10);
  fields.Add("endSize", endSize).Within(0, 10);
  fields.Add("lasts", lasts).Within(0.01, 1);
  fields.Add("offset", offset);
  fields.Add("joins", joins);
  fields.Add("light", light);
}

void ParticleSystem::AddFields(Fields& fields) {
  fields.Add("texture", texture).Main();
  fields.Add("light", light);
  fields.Add("playOnAwake", playOnAwake);
  fields.Add("looping", looping);
  fields.Add("prewarm", prewarm);
  fields.Add("startDelay", startDelay).Within(0, 100);
  fields.Add("duration", duration).Within(0, 1000);
  fields.Add("startLifetime", startLifetime);
  fields.Add("startSpeed", startSpeed);
  fields.Add("startSize", startSize);
  fields.Add("startSizeMultiplier", startSizeMultiplier);
  fields.Add("startTurn", startTurn);
  fields.Add("spin", spin);
  fields.Add("rateOverTime", rateOverTime).Within(0, 2000);
  fields.Add("rateOverDistance", rateOverDistance).Within(0, 200);
  fields.Add("puffsEachS", puffsEachS).Within(0, 60);
  fields.Add("dwindlesFrom", dwindlesFrom).Within(0, 1);
  fields.Add("burstCount", burstCount).Within(0, 1000);
  fields.Add("direction", direction);
  fields.Add("spread", spread);
  fields.Add("shapeRadius", shapeRadius);
  fields.Add("shapeWidth", shapeWidth);
  fields.Add("gravityScale", gravityScale);
  fields.Add("fallsInUnits", fallsInUnits);
  fields.Add("drag", drag);
  fields.Add("wind", wind);
  fields.Add("noiseStrength", noiseStrength);
  fields.Add("velocityYFactor", velocityYFactor);
  fields.Add("endSize", endSize);
  fields.Add("swells", swells);
  fields.Add("shrinksFrom", shrinksFrom).Within(0, 1);
  fields.Add("highestAt", highestAt).Within(0, 0.99);
  fields.Add("startColour", startColour);
  fields.Add("endColour", endColour);
  fields.Add("fadesFrom", fadesFrom).Within(0, 0.99);
  fields.Add("fadesThrough", fadesThrough);
  fields.Add("tumblesThrough", tumblesThrough);
  fields.Add("tumbles", tumbles).Within(0, 20);
  fields.Add("splash", splash).Optional();
  fields.Add("splashDepth", splashDepth);
  fields.Add("shades", shades);
  fields.Add("follows", follows);
  fields.Add("pointsAhead", pointsAhead);
  fields.Add("upright", upright);
}

constexpr size_t MaxParticles = 4000;  // per system

void ParticleSystem::OnSwitchedOn() {
  if (playOnAwake) Play();
}

// If a system is hidden while it is playing, drops its particles and frees their memory without raising Stopped.
void ParticleSystem::OnSwitchedOff() {
  _particles = {};
  _state = State::Stopped;
}

void ParticleSystem::Play() {
  Wake();
  const bool isResuming = _state == State::Paused;
  _state = State::Playing;
  if (isResuming) return;

  _time = -startDelay;
  _due = 0;
  _lastRandom = _seed ? _seed : static_cast<uint32_t>(Random::Shared().Int(1, 1 << 30));
  _lastAt = GameObject().WorldPosition();
  _lastAngle = AngleOf(GameObject().ToWorld().Vector({1, 0}));
  if (startDelay > 0) return;  // the burst comes later
  EmitBurst(_lastAt);
  if (prewarm) Prewarm();
}

void ParticleSystem::Prewarm() {
  constexpr float stepInS = 0.05f;
  for (float remaining = startLifetime.max; remaining > 0; remaining -= stepInS) Advance(stepInS);
}

void ParticleSystem::Pause() {
  if (_state == State::Playing) _state = State::Paused;
}

void ParticleSystem::Stop() {
  if (_state == State::Stopped) return;
  _state = State::Ending;
  Wake();
}

void ParticleSystem::StopAndClear() {
  _particles.clear();
  Stop();
}

float ParticleSystem::Dwindled() const {
  if (looping || dwindlesFrom == 1) return 0;
  return std::clamp((_time / duration - dwindlesFrom) / (1 - dwindlesFrom), 0.0f, 1.0f);
}

void ParticleSystem::Emit(int count, const Path& path, float duringSeconds) {
  if (count <= 0) return;
  const float spacing = path.spacing == 0 ? 1 / static_cast<float>(count) : path.spacing;
  const size_t room = MaxParticles - std::min(MaxParticles, _particles.size());
  count = std::min(count, static_cast<int>(room));
  constexpr size_t usualNumber = 32;
  if (_particles.capacity() < usualNumber) _particles.reserve(usualNumber);

  const Affine frame = GameObject().ToWorld();
  const float scale = std::sqrt(std::abs(frame.Determinant()));
  const Vector2 along = follows ? frame.Vector({1, 0}).Normalised() : Vector2{1, 0};
  constexpr float lostLifetime = 0.3f, lostSize = 0.5f;  // fractions lost once the system has dwindled completely
  const float dwindled = Dwindled();
  const float lifetimeFactor = 1 - lostLifetime * dwindled;
  const float sizeFactor = 1 - lostSize * dwindled;
  const auto random = [this](const FloatRange& range) {
    _lastRandom = _lastRandom * 1664525u + 1013904223u;
    const float share = static_cast<float>(_lastRandom >> 8) / 16777216.0f;  // the upper 24 bits, from 0 to below 1
    return Lerp(range.min, range.max, share);
  };

  // The same seed must always give the same picture, so the order of the random numbers matters.
  for (int i = 0; i < count; ++i) {
    const Vector2 way = UnitVector(direction + random({-spread, spread}));
    const Vector2 heading = upright ? way : frame.Vector(way).Normalised();

    const float angle = random({0, 360});
    const float areaWithin = random({0, 1});  // the distance is its square root, so that the circle is filled evenly
    Vector2 offset;
    if (shapeRadius > 0) offset = UnitVector(angle) * (shapeRadius * scale * std::sqrt(areaWithin));
    if (shapeWidth > 0) offset += along * (random({-0.5f, 0.5f}) * shapeWidth * scale);

    // The last particle starts at `shareAtLast`, and each earlier one is a `spacing` further back.
    const int particlesAfter = count - 1 - i;
    const float shareOfPath = std::max(0.0f, path.shareAtLast - spacing * static_cast<float>(particlesAfter));
    Particle particle{};
    particle.at = Lerp(path.from, path.to, shareOfPath) + offset;
    particle.velocity = heading * (random(startSpeed) * scale);
    particle.lifetime = std::max(0.01f, random(startLifetime) * lifetimeFactor);
    particle.size = random(startSize) * startSizeMultiplier * scale * sizeFactor;
    const float turn = random(startTurn);
    particle.turn = upright ? turn : AngleOf(frame.Vector(UnitVector(turn)));
    particle.spin = random(spin);

    const float secondsAgo = duringSeconds * (1 - shareOfPath);
    Move({&particle, 1}, secondsAgo);
    _particles.push_back(particle);
  }
}

float ParticleSystem::FallScale() const {
  return fallsInUnits ? std::sqrt(std::abs(GameObject().ToWorld().Determinant())) : 1;
}

// Each particle sways in its own rhythm. It sways faster up and down than sideways, so that it doesn't fly in circles.
static Vector2 Sway(const ParticleSystem::Particle& particle) {
  constexpr float pace = 3, differenceByLifetime = 40;  // radians per second
  constexpr float upAndDown = 1.3f;
  const float phase = particle.age * pace + particle.spin + particle.lifetime * differenceByLifetime;
  return {std::sin(phase), std::cos(phase * upAndDown)};
}

bool ParticleSystem::Move(std::span<Particle> particles, float seconds) const {
  // A large battle has thousands of particles, so everything that is the same for all of them is computed once.
  const Vector2 push = Vector2{wind, -Gravity * gravityScale * FallScale()} * seconds;
  const float kept = drag > 0 ? std::max(0.0f, 1 - drag * seconds) : 1;
  const float noise = noiseStrength * seconds;
  const Vector2 step{seconds, velocityYFactor * seconds};

  bool hasAnyEnded = false;
  for (Particle& particle : particles) {
    Vector2 velocity = (particle.velocity + push) * kept;
    particle.age += seconds;
    if (noise > 0) velocity += Sway(particle) * noise;
    particle.velocity = velocity;
    particle.at += Vector2{velocity.x * step.x, velocity.y * step.y};
    hasAnyEnded |= particle.age >= particle.lifetime;
  }
  return hasAnyEnded;
}

void ParticleSystem::Advance(float seconds) {
  if (follows) Follow(GameObject().WorldPosition());
  bool hasAnyEnded = Move(_particles, seconds);
  if (splash) hasAnyEnded |= SplashBelow(splash->GameObject().WorldPosition().y);
  if (hasAnyEnded)
    std::erase_if(_particles, [](const Particle& particle) { return particle.age >= particle.lifetime; });

  if (_state != State::Playing) return;
  const Vector2 at = follows ? _lastAt : GameObject().WorldPosition();  // `Follow` has just updated _lastAt
  if (_time < 0) {
    WaitForStart(at, seconds);
  } else {
    EmitDue(at, seconds);
  }
}

void ParticleSystem::Follow(Vector2 at) {
  const float angle = AngleOf(GameObject().ToWorld().Vector({1, 0}));
  const float angleChange = angle - _lastAngle;
  const Vector2 moved = at - _lastAt;
  if (angleChange != 0) {
    const Vector2 right = UnitVector(angleChange);
    const Vector2 up{-right.y, right.x};
    for (Particle& particle : _particles) {
      const Vector2 from = particle.at - _lastAt;
      particle.at = at + right * from.x + up * from.y;  // turned around the object
    }
  } else if (moved != Vector2{}) {
    for (Particle& particle : _particles) particle.at += moved;
  }
  _lastAngle = angle;
  _lastAt = at;
}

// During the start delay, `_time` is below 0. When it reaches 0, the emission begins.
void ParticleSystem::WaitForStart(Vector2 at, float seconds) {
  _time += seconds;
  _lastAt = at;
  if (_time < 0) return;
  EmitBurst(at);
  const float secondsLeft = std::exchange(_time, 0);
  EmitDue(at, secondsLeft);
}

static bool HasPuffBetween(float from, float to, float pause) {
  return std::floor(to / pause) != std::floor(from / pause);
}

void ParticleSystem::EmitDue(Vector2 at, float seconds) {
  const float secondsEmitting = looping ? seconds : std::min(seconds, duration - _time);
  const float newlyDue = rateOverTime * secondsEmitting + rateOverDistance * Distance(at, _lastAt);
  _due += newlyDue;

  const bool waitsForPuff = puffsEachS > 0 && !HasPuffBetween(_time, _time + seconds, puffsEachS);
  _time += seconds;
  if (!waitsForPuff) EmitPuffOrTrail(at, newlyDue, seconds);

  _lastAt = at;
  if (!looping && _time >= duration) _state = State::Ending;
}

// The particles of a puff all start at the same place. Those of a trail start where each was due, so that the trail is
// even at any frame rate.
void ParticleSystem::EmitPuffOrTrail(Vector2 at, float newlyDue, float seconds) {
  const int count = static_cast<int>(_due);
  _due -= static_cast<float>(count);  // leaves the fraction of a particle
  if (puffsEachS > 0) {
    constexpr int enoughForAPuff = 9;  // more particles would only hide each other
    Emit(std::min(count, enoughForAPuff), {at, at}, seconds);
  } else if (count > 0 && newlyDue > 0) {
    // The object's path has room for `newlyDue` particles at even distances. The fraction in `_due` already belongs to
    // the next particle, so the last one starts that far before the end of the path.
    const float shareAfterLast = _due / newlyDue;
    Emit(count, {.from = _lastAt, .to = at, .shareAtLast = 1 - shareAfterLast, .spacing = 1 / newlyDue}, seconds);
  }
}

// Returns a number between 0 and 1 that differs between particles but never changes during a particle's life.
static float StableRandom(const ParticleSystem::Particle& particle) {
  const float mixed = 41 * particle.lifetime;
  return mixed - std::floor(mixed);
}

// Each particle falls at its own distance from the viewer, and nearer water is lower on the screen.
bool ParticleSystem::SplashBelow(float height) {
  const float depth = splashDepth * FallScale();
  bool hasAnyEnded = false;
  for (Particle& particle : _particles) {
    const float nearness = StableRandom(particle);
    const float surface = height - depth * nearness;
    if (particle.at.y > surface || particle.velocity.y > 0) continue;
    particle.age = particle.lifetime;
    hasAnyEnded = true;
    constexpr float farthestSize = 0.6f, nearestSize = 1.4f;
    const float size = depth > 0 ? Lerp(farthestSize, nearestSize, nearness) : 1;
    splash->BurstAt({particle.at.x, surface}, size);
  }
  return hasAnyEnded;
}

void ParticleSystem::BurstAt(Vector2 at, float sizeFactor) {
  const size_t before = _particles.size();
  EmitBurst(at);
  for (size_t i = before; i < _particles.size(); ++i) _particles[i].size *= sizeFactor;
  if (_state == State::Stopped) _state = State::Ending;
  Wake();
}

void ParticleSystem::ShowLate(float deltaTime) {
  if (_state == State::Stopped || _state == State::Paused) return Sleep();
  const bool wasDelayed = _time < 0;  // the time starts below 0 if there is a delay
  Advance(deltaTime);
  const bool hasBegun = wasDelayed && _time >= 0;
  if (prewarm && hasBegun) Prewarm();
  if (_state == State::Ending && _particles.empty()) {
    _state = State::Stopped;
    _stopped.Raise();  // last, because subscribers may hide the object or play it again
  }
}

void ParticleSystem::DrawParticles(Painter& painter) const {
  constexpr Ages wholeLife;
  if (!tumblesThrough.empty()) {
    for (size_t pose = 0; pose < tumblesThrough.size(); ++pose)
      DrawSome(painter, tumblesThrough[pose], wholeLife, static_cast<int>(pose));
    return;
  }
  if (fadesThrough.empty()) return DrawSome(painter, texture, wholeLife);

  // After `fadesFrom`, a particle shows each picture for the same time. Older particles are drawn behind younger ones.
  const float step = (1 - fadesFrom) / static_cast<float>(fadesThrough.size());
  for (size_t i = fadesThrough.size(); i-- > 0;) {
    const bool isLast = i + 1 == fadesThrough.size();
    const float from = fadesFrom + step * static_cast<float>(i);
    DrawSome(painter, fadesThrough[i], {from, isLast ? 1 : from + step});
  }
  DrawSome(painter, texture, {0, fadesFrom});
}

// Returns which of the pictures in tumblesThrough a particle shows.
static int PoseOf(const ParticleSystem::Particle& particle, const ParticleSystem& system) {
  const float poses = static_cast<float>(system.tumblesThrough.size());
  const float turns = system.tumbles * particle.age + StableRandom(particle);
  return static_cast<int>(poses * (turns - std::floor(turns)));
}

// Returns the height, 0 to 1, of a picture that rises until `highestAt` and sinks again, along the curve of a throw.
static float HeightOf(float lifeShare, float highestAt) {
  if (highestAt == 0) return 1;
  const float fromTop = lifeShare < highestAt ? 1 - lifeShare / highestAt : (lifeShare - highestAt) / (1 - highestAt);
  return 1 - fromTop * fromTop;
}

// Returns a particle's size after this share of its life.
static float SizeOf(float startSize, const ParticleSystem& system, float lifeShare) {
  const float remaining = 1 - lifeShare;
  const float grown = system.swells ? 1 - remaining * remaining * remaining : lifeShare;  // swelling: fast at first
  const float size = startSize * Lerp(1, system.endSize, grown);
  if (lifeShare <= system.shrinksFrom) return size;
  return size * std::sqrt(remaining / (1 - system.shrinksFrom));  // so that its area shrinks evenly
}

// Returns a particle as it is drawn after this share of its life.
static Painter::Spot SpotOf(const ParticleSystem::Particle& particle, const ParticleSystem& system, float lifeShare,
                            float pictureScale) {
  const float size = SizeOf(pictureScale * particle.size, system, lifeShare);
  const float height = HeightOf(lifeShare, system.highestAt);
  const float faded = std::max(0.0f, (lifeShare - system.fadesFrom) / (1 - system.fadesFrom));
  const Colour colour = Lerp(system.startColour, system.endColour, faded);
  const float turn = system.pointsAhead ? AngleOf(particle.velocity) : particle.turn + particle.spin * particle.age;
  return {particle.at, size, turn, colour, height};
}

// Returns a particle in one of its shades, after this share of the shade's time.
static Painter::Spot Shaded(const Painter::Spot& spot, const Shade& shade, float share, float pictureScale) {
  const Vector2 at = spot.at + shade.offset * (spot.size / pictureScale);
  const float size = spot.size * Lerp(shade.size, shade.endSize, share);
  Colour colour = spot.colour * shade.colour;
  colour.a *= Lerp(1, shade.endAlpha, share);
  return {at, size, spot.turn, colour, spot.height};
}

struct DrawnParticle {
  Painter::Spot spot;
  float lifeShare;  // the fraction of the particle's life that has passed
};

// Draws one particle after another, each in all of these shades. The light of the first shade applies to all of them.
static void DrawJoined(Painter& painter, const Picture* picture, std::span<const DrawnParticle> particles,
                       std::span<const Shade> shades, float pictureScale) {
  static std::vector<Painter::Spot> spots;  // reused, to save allocations
  spots.clear();
  for (const auto& [spot, lifeShare] : particles) {
    for (const Shade& shade : shades) {
      const float shadeShare = lifeShare / shade.lasts;
      if (shadeShare < 1) spots.push_back(Shaded(spot, shade, shadeShare, pictureScale));
    }
  }
  painter.Spots(picture, spots, shades.front().light);
}

// Returns how much larger this picture is than the usual one, so that what they show keeps its size.
static float ScaleOf(const Picture* picture, const Picture* usual) {
  if (picture == usual || !picture || !usual) return 1;
  return picture->box.Size().x / usual->box.Size().x;
}

void ParticleSystem::DrawSome(Painter& painter, const Picture* picture, Ages ages, int pose) const {
  static std::vector<DrawnParticle> drawn;  // reused like `spots`, to save allocations
  static std::vector<Painter::Spot> spots;
  drawn.clear();
  const float pictureScale = ScaleOf(picture, texture);
  for (const Particle& particle : _particles) {
    const float lifeShare = particle.age / particle.lifetime;
    if (lifeShare < ages.from || lifeShare >= ages.to) continue;
    if (pose != AnyPose && pose != PoseOf(particle, *this)) continue;
    drawn.push_back({SpotOf(particle, *this, lifeShare, pictureScale), lifeShare});
  }
  if (drawn.empty()) return;

  if (shades.empty()) {
    spots.clear();
    for (const DrawnParticle& each : drawn) spots.push_back(each.spot);
    return painter.Spots(picture, spots, light);
  }

  // A group consists of a shade and the following ones that join it. They are drawn together, so that each particle
  // completely covers the earlier ones.
  for (auto group = shades.begin(); group != shades.end();) {
    const auto next = std::find_if(group + 1, shades.end(), [](const Shade& shade) { return !shade.joins; });
    DrawJoined(painter, picture, drawn, {group, next}, pictureScale);
    group = next;
  }
}

}  // namespace warfleet
