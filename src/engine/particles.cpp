/*
 * Moves and draws the particles of an effect. Play starts the clock and emits the burst; on each
 * ShowLate, the living particles age and move, the expired ones go, and only then are new ones
 * emitted. Stop ends just the emission: the state stays Ending until the last particle is gone,
 * then ShowLate raises _stopped. Draw changes nothing in the particles and derives size and colour
 * from their age.
 */
#include "engine/particles.h"

#include "engine/fields.h"
#include "engine/painter.h"
#include "engine/physics.h"
#include "engine/random.h"
#include "engine/scene.h"

namespace warfleet {

static const RegisterComponents<ParticleSystem> registered;

void FloatRange::AddFields(Fields& fields) {
  fields.Add("min", min);
  fields.Add("max", max);
}

void ParticleSystem::AddFields(Fields& fields) {
  fields.Add("texture", texture).Main();
  fields.Add("light", light);
  fields.Add("playOnAwake", playOnAwake);
  fields.Add("looping", looping);
  fields.Add("duration", duration).Within(0, 1000);
  fields.Add("startLifetime", startLifetime);
  fields.Add("startSpeed", startSpeed);
  fields.Add("startSize", startSize);
  fields.Add("startSizeMultiplier", startSizeMultiplier);
  fields.Add("startTurn", startTurn);
  fields.Add("spin", spin);
  fields.Add("rateOverTime", rateOverTime).Within(0, 2000);
  fields.Add("rateOverDistance", rateOverDistance).Within(0, 200);
  fields.Add("burstCount", burstCount).Within(0, 1000);
  fields.Add("direction", direction);
  fields.Add("spread", spread);
  fields.Add("shapeRadius", shapeRadius);
  fields.Add("gravityScale", gravityScale);
  fields.Add("drag", drag);
  fields.Add("noiseStrength", noiseStrength);
  fields.Add("velocityYFactor", velocityYFactor);
  fields.Add("endSize", endSize);
  fields.Add("startColour", startColour);
  fields.Add("endColour", endColour);
  fields.Add("upright", upright);
}

void ParticleSystem::OnSwitchedOn() {
  if (playOnAwake) Play();
}

// Goes straight to Stopped, so _stopped isn't raised.
void ParticleSystem::OnSwitchedOff() {
  _particles.clear();
  _state = State::Stopped;
}

void ParticleSystem::Play() {
  // Resuming keeps the clock and the fraction owed, and emits no second burst.
  if (_state == State::Paused) {
    _state = State::Playing;
    return;
  }
  _state = State::Playing;
  _time = 0;
  _owed = 0;
  // A seed other than 0 repeats the same sequence at each Play.
  _chance = _seed ? _seed : Random::Shared().Int(1, 1 << 30);
  _lastAt = GameObject().WorldPosition();
  Emit(burstCount);
}

void ParticleSystem::Pause() {
  if (_state == State::Playing) _state = State::Paused;
}

void ParticleSystem::Stop() {
  if (_state != State::Stopped) _state = State::Ending;
}

// Leaves Stopped to the next ShowLate, which raises _stopped.
void ParticleSystem::StopAndClear() {
  _particles.clear();
  if (_state != State::Stopped) _state = State::Ending;
}

void ParticleSystem::Emit(int count) {
  if (count <= 0) return;
  const auto chance = [this](const FloatRange& range) {
    _chance = _chance * 1664525u + 1013904223u;
    // The low bits of such a generator repeat soonest, so they are shifted out.
    return Lerp(range.min, range.max, (_chance >> 8) / 16777216.0f);
  };
  const SceneObject& object = GameObject();
  const Affine frame = object.ToWorld();
  for (int i = 0; i < count; ++i) {
    const float angle = direction + chance({-spread, spread});
    // Normalising removes the object's scale, which would otherwise change the speed.
    const Vector2 heading = upright ? UnitVector(angle) : frame.Vector(UnitVector(angle)).Normalised();
    // The root spreads particles evenly over the disc: a quarter of them fall within half the
    // radius, which is a quarter of the area.
    const Vector2 offset = UnitVector(chance({0, 360})) * (shapeRadius * std::sqrt(chance({0, 1})));
    // The minimum lifetime keeps Draw from dividing by zero.
    _particles.push_back({frame.Point({}) + offset, heading * chance(startSpeed), 0, std::max(0.01f, chance(startLifetime)),
                          chance(startSize) * startSizeMultiplier, chance(startTurn), chance(spin)});
  }
}

void ParticleSystem::ShowLate(float deltaTime) {
  if (_state == State::Stopped || _state == State::Paused) return;
  for (Particle& particle : _particles) {
    particle.age += deltaTime;
    particle.velocity.y -= Gravity * gravityScale * deltaTime;
    // With a drag of 30 and a frame of 0.05 s, the factor would be -0.5 and reverse the particle;
    // it is held at 0.
    particle.velocity *= std::max(0.0f, 1 - drag * deltaTime);
    if (noiseStrength > 0) {
      // Spin and lifetime shift the phase, so that particles of equal age drift apart.
      const float phase = particle.age * 3 + particle.spin + particle.lifetime * 40;
      particle.velocity += Vector2{std::sin(phase), std::cos(phase * 1.3f)} * (noiseStrength * deltaTime);
    }
    particle.at += Vector2{particle.velocity.x, particle.velocity.y * velocityYFactor} * deltaTime;
    particle.turn += particle.spin * deltaTime;
  }
  std::erase_if(_particles, [](const Particle& particle) { return particle.age >= particle.lifetime; });

  if (_state == State::Playing) {
    const Vector2 at = GameObject().WorldPosition();
    _time += deltaTime;
    // Fractions are carried over: at 10 per second and 0.016 s a frame, 0.16 is owed each time, so
    // the seventh frame emits one and keeps 0.12.
    _owed += rateOverTime * deltaTime + rateOverDistance * Distance(at, _lastAt);
    _lastAt = at;
    const int due = static_cast<int>(_owed);
    _owed -= due;
    Emit(due);
    if (!looping && _time >= duration) _state = State::Ending;
  }
  if (_state == State::Ending && _particles.empty()) {
    // Set before the event, so that a handler may call Play again.
    _state = State::Stopped;
    _stopped.Raise();
  }
}

void ParticleSystem::Draw(Painter& painter) const {
  if (_particles.empty()) return;
  // Shared by all systems to reuse its memory, so two Draws must not overlap.
  static std::vector<Painter::Spot> spots;
  spots.clear();
  for (const Particle& particle : _particles) {
    const float share = particle.age / particle.lifetime;
    spots.push_back({particle.at, particle.size * Lerp(1, endSize, share), particle.turn, Lerp(startColour, endColour, share)});
  }
  painter.Spots(texture, spots, light);
}

}  // namespace warfleet
