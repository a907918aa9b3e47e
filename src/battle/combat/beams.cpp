/*
 * Finds what a beam hits, damages it, and shows the bolt or laser with its sound and particles.
 * FireBeam casts a ray through FindCollision and passes a hit on to HandleCollision, where
 * lightning strikes once and a laser deals damage for the time of one frame. A laser stays visible
 * between hits until StopLaser ends it, and it publishes its state through IsLaserFiring, which
 * LaserCooldownEffect listens to. Emitters must be initialised before they fire, because that sets
 * the target filter, the shooter and the layer mask.
 */
#include "battle/combat/beams.h"

#include "battle/combat/i_targeting.h"
#include "engine/drawing/animation.h"
#include "engine/drawing/particles.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/sound/audio.h"

namespace warfleet::battle {

static const RegisterComponents<LightningEmitter, LaserEmitter, LaserCooldownEffect> registered;

void BeamEmitter::AddFields(Fields& fields) {
  fields.Add("unitsLayers", unitsLayers);
  fields.Add("shieldsLayers", shieldsLayers);
  fields.Add("constantSparks", constantSparks).Child("ConstantSparks").Optional();
  fields.Add("audioSource", _audioSource).Child(".");
}

void BeamEmitter::Initialise(ITargetFilter& targetFilter, ITarget& parent) {
  _targetFilter = &targetFilter;
  _parent = &parent;
  // The mask is built anew, so that initialising an emitter again doesn't keep layers from before.
  _mask = 0;
  for (const int layer : unitsLayers) _mask |= MaskOf(layer);
  for (const int layer : shieldsLayers) _mask |= MaskOf(layer);
  if (constantSparks) constantSparks->Play();
}

std::optional<BeamEmitter::Collision> BeamEmitter::FindCollision(float angleInDegrees, bool isSourceMirrored) const {
  constexpr float rangeInM = 1000;
  static std::vector<RayHit> hits;  // static to reuse its memory
  Vector2 direction = UnitVector(angleInDegrees);
  // Only x changes sign, so a beam that is aimed up and to the right goes up and to the left.
  if (isSourceMirrored) direction.x = -direction.x;
  GetScene().GetPhysics().CastRay(GameObject().WorldPosition(), direction, rangeInM, _mask, hits);

  // The first match wins, so this relies on the hits being in order along the ray. All emitters
  // share the list, but the returned point is a copy and stays valid when the next ray overwrites
  // it.
  for (const RayHit& hit : hits) {
    ITarget* const target = TargetOf(*hit.collider);
    if (!target || target->IsDestroyed() || !_targetFilter->IsMatch(*target)) continue;
    if (target->IsBuildingImmune()) continue;  // the ray goes through a shielded building and hits the shield
    return Collision{*target, hit.point};
  }
  return std::nullopt;
}

void BeamEmitter::FireBeam(float angleInDegrees, bool isSourceMirrored) {
  if (const std::optional<Collision> collision = FindCollision(angleInDegrees, isSourceMirrored))
    HandleCollision(*collision);
}

void BeamEmitter::DisposeManagedState() {
  if (constantSparks) constantSparks->Stop();
}

void LightningEmitter::AddFields(Fields& fields) {
  BeamEmitter::AddFields(fields);
  fields.Add("bolt", _bolt).Child(".");
}

void LightningEmitter::Initialise(ITargetFilter& targetFilter, float damage, ITarget& parent) {
  BeamEmitter::Initialise(targetFilter, parent);
  _damage = damage;
}

// Only shows the strike; the damage is dealt by HandleCollision, so a bolt can be shown without
// hurting anything.
void LightningEmitter::ShowBolt(Vector2 to) {
  _bolt->Trigger(GameObject().WorldPosition(), to);
  Sound().Play();
  _struck.Raise(to);
}

void LightningEmitter::HandleCollision(const Collision& collision) {
  ShowBolt(collision.point);
  collision.target.TakeDamage(_damage, &Parent());
}

void LaserEmitter::AddFields(Fields& fields) {
  BeamEmitter::AddFields(fields);
  fields.Add("line", _line).Child(".");
  fields.Add("impact", _impact).Child("LaserImpact");
  fields.Add("muzzleEffect", _muzzleEffect).Child("LaserMuzzleEffect");
  fields.Add("beamOfBlues", beamOfBlues);
  fields.Add("beamOfReds", beamOfReds);
  fields.Add("glowOfBlues", glowOfBlues);
  fields.Add("glowOfReds", glowOfReds);
}

void LaserEmitter::OnCreated() { _line->points.resize(2); }

// From here on, the line's enabled state tells whether the laser is on: ShowLaser starts the laser
// if the line is disabled, and StopLaser does nothing then.
void LaserEmitter::Initialise(ITargetFilter& targetFilter, float damagePerS, ITarget& parent) {
  BeamEmitter::Initialise(targetFilter, parent);
  _damagePerS = damagePerS;
  _line->SetEnabled(false);
  ShowSide(parent.GetFaction());
}

// Shows whose beam it is where those of both sides cross. Both sides take their ships from the same pool, so this also
// resets the colours that the other side had.
void LaserEmitter::ShowSide(Faction side) {
  const bool isRed = side == Faction::Reds;
  _line->texture = isRed ? beamOfReds : beamOfBlues;
  const Colour& glow = isRed ? glowOfReds : glowOfBlues;
  for (ParticleSystem* const particles : GameObject().FindAllBelow<ParticleSystem>()) {
    for (Colour* const colour : {&particles->startColour, &particles->endColour}) {
      const bool isWhite = *colour == Colour{};
      // Colours that equal the default are left alone. The others take the side's glow but keep
      // their own alpha, so that a particle system still fades as it was designed to.
      if (!isWhite) *colour = glow.WithAlpha(colour->a);
    }
  }
}

// The shooter may be drawn away from its real position, but the beam must still end on the target.
void LaserEmitter::ShowLaser(Vector2 to) {
  _end = to;
  // Takes the drawing offset off in advance: with an offset of 3 to the right and a target at x =
  // 50, the line ends at 47 and is seen at 50. _end keeps the real point.
  const Vector2 drawnEnd = to - DrawnElsewhere::Offset(GameObject(), to);
  _line->points = {GameObject().WorldPosition(), drawnEnd};
  ShowImpact(drawnEnd);
  // This must follow ShowImpact, which recognises a new beam by the line that is still disabled.
  if (!_line->Enabled()) StartLaser();
}

// Each hit moves the end of the effect to 0.25 s from now, so it runs on during steady fire: a
// last hit at 10 s lets it end at 10.25 s. It is only started anew if it had ended or if the beam
// is new.
void LaserEmitter::ShowImpact(Vector2 at) {
  constexpr float impactAfterLastHitInS = 0.25f;
  _impact->GameObject().SetWorldPosition(at);
  _impactEnd = GetScene().GetClock().Time() + impactAfterLastHitInS;
  if (!_isImpactShown || !_line->Enabled()) _impact->Play();
  _isImpactShown = true;
}

void LaserEmitter::StartLaser() {
  _line->SetEnabled(true);
  _muzzleEffect->Play();
  Sound().looping = true;
  Sound().Play();
  // Set last, so that listeners find the line, the muzzle effect and the sound already started.
  _isLaserFiring.SetValue(true);
}

void LaserEmitter::ShowFrame(float) {
  const Clock& clock = GetScene().GetClock();
  // The pause is noticed by checking the time scale in every shown frame, as a looping sound
  // wouldn't stop by itself.
  SetPaused(clock.TimeScale() == 0);
  if (_isImpactShown && clock.Time() >= _impactEnd) {
    _isImpactShown = false;
    _impact->Stop();
  }
}

void LaserEmitter::SetPaused(bool isPaused) {
  if (isPaused == _isPaused) return;
  // Remembered even if the laser is off, so that the next change is recognised; only a firing
  // laser has a sound to stop or resume.
  _isPaused = isPaused;
  if (!_isLaserFiring.Value()) return;
  if (isPaused) {
    Sound().Stop();
  } else {
    Sound().Play();
  }
}

void LaserEmitter::HandleCollision(const Collision& collision) {
  ShowLaser(collision.point);
  // Damage is given per second, so this must run once per frame while the weapon fires: 60 per
  // second at a frame time of 0.05 s takes 3.
  collision.target.TakeDamage(GetScene().GetClock().DeltaTime() * _damagePerS, &Parent());
}

void LaserEmitter::StopLaser() {
  // Makes repeated calls harmless, such as the one from DisposeManagedState after the weapon has
  // already stopped.
  if (!_line->Enabled()) return;
  _line->SetEnabled(false);
  // A time in the past makes the next ShowFrame stop the impact, instead of waiting for the rest
  // of the 0.25 s.
  _impactEnd = 0;  // stops the impact effect, too
  _muzzleEffect->Stop();
  Sound().Stop();
  _isLaserFiring.SetValue(false);
}

void LaserEmitter::DisposeManagedState() {
  StopLaser();
  BeamEmitter::DisposeManagedState();
}

void LaserCooldownEffect::AddFields(Fields& fields) {
  fields.Add("laserStoppedDebounceTimeInS", laserStoppedDebounceTimeInS);
  fields.Add("flap", _flap).Child("Tube/Flap").Optional();
  fields.Add("overheatingSmoke", _overheatingSmoke).Child("Tube/SmokeDischarge");
}

void LaserCooldownEffect::Initialise(LaserEmitter& laserEmitter) {
  // Drops the former subscription, so that initialising again doesn't handle each change twice.
  // The new one keeps a reference to the emitter, which must live as long as it does.
  StopListening();
  Listen(laserEmitter.IsLaserFiring().ValueChanged(),
         [this, &laserEmitter] { OnFiringChanged(laserEmitter.IsLaserFiring().Value()); });
}

// Ignores a stop soon after the last one: the laser isn't hot again yet, so the flap stays closed.
void LaserCooldownEffect::OnFiringChanged(bool isFiring) {
  if (isFiring == _laserIsActive) return;
  if (!isFiring) {
    const double now = GetScene().GetClock().Time();
    // Measured from the last stop that counted, as ignored ones don't move _lastStop. With 0.5 s
    // and a stop at 10 s, one at 10.3 s is ignored, and one at 10.6 s opens the flap. The very low
    // initial value lets the first stop count.
    if (now - _lastStop < laserStoppedDebounceTimeInS) return;
    _lastStop = now;
  }
  SetLaserIsActive(isFiring);
}

void LaserCooldownEffect::SetLaserIsActive(bool isActive) {
  _laserIsActive = isActive;
  // The flap is optional, but the smoke is required; it is released only when the laser stops.
  if (_flap) _flap->Play(isActive ? "ClosedFlap" : "OpenedFlap");
  if (!isActive) _overheatingSmoke->Play();
}

}  // namespace warfleet::battle
