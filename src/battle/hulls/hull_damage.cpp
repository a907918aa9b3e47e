#include "battle/hulls/hull_damage.h"

#include "battle/combat/effects.h"
#include "battle/hulls/cruiser.h"
#include "battle/hulls/monitors.h"
#include "engine/drawing/painter.h"
#include "engine/drawing/particles.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<HullWound, Leaning, HullDamage> registered;

void HullWound::AddFields(Fields& fields) {
  fields.Add("scorch", _scorch).Child("Scorch");
  fields.Add("smoke", _smoke).Child("Smoke");
  fields.Add("fire", _fire).Child("Fire");
  fields.Add("blaze", _blaze).Child("Blaze");
}

static void SetPlaying(ParticleSystem& system, bool isPlaying) {
  if (isPlaying == system.IsPlaying()) return;
  if (isPlaying) {
    system.Play();
  } else {
    system.Stop();
  }
}

void HullWound::Show(State state) {
  _scorch->SetActive(state != State::Whole);
  SetPlaying(*_smoke, state == State::Scorched || state == State::OnFire);
  SetPlaying(*_fire, state >= State::OnFire);
  SetPlaying(*_blaze, state == State::Ablaze);
}

// Returns a slightly irregular wave between -1 and 1. The phase depends on x, so that neighbouring ships don't pitch in
// unison.
static float WaveAt(double time, float x, float periodInS) {
  constexpr double wrapAt = 200 * Pi;
  const float phase = static_cast<float>(std::fmod(2 * Pi / periodInS * time, wrapAt)) - 0.2f * x;
  return 0.8f * std::sin(phase) + 0.2f * std::sin(1.7f * phase);
}

// Returns how steep the wave of WaveAt is, from -1 to 1. It is steepest a quarter of a period before its crest.
static float SlopeAt(double time, float x, float periodInS) { return WaveAt(time + periodInS / 4, x, periodInS); }

void Leaning::AddFields(Fields& fields) { fields.Add("sway", sway).Within(0, 10); }

void Leaning::OnLoaded() {
  const SpriteRenderer* const drawing = GameObject().FindBelow<SpriteRenderer>();
  if (drawing && drawing->sprite) _length = drawing->sprite->box.Size().x;
}

void Leaning::Jolt(float strength) {
  _jolt = strength;
  _joltedAt = GetScene().GetClock().Time();
  _swing = FindSwing();
}

constexpr float UsualLength = 8;

// After a hit, ships swing more slowly than cruisers and buildings. Long objects move less than short ones, and a
// cruiser's hull hardly moves.
Leaning::Swing Leaning::FindSwing() const {
  constexpr float shortest = 3;
  const float length = std::max(shortest, _length) / UsualLength;
  const bool isShip = sway > 0;  // cruisers and buildings don't sway on their own
  if (isShip) return {.durationInS = 0.55f, .numOfSwings = 1.25f, .maxDegrees = 2.4f / length, .maxShiftInM = 0.14f};
  return {
      .durationInS = 0.35f, .numOfSwings = 2, .maxDegrees = 2.6f / (length * length), .maxShiftInM = 0.07f / length};
}

// A hit suddenly pushes the drawing aside, and then the drawing swings back.
Affine Leaning::Jolted(const Affine& lean) const {
  const float progress = static_cast<float>(GetScene().GetClock().Time() - _joltedAt) / _swing.durationInS;
  if (progress >= 1) return lean;
  const float remaining = 1 - progress;
  const float kick = _jolt * remaining * remaining * std::cos(2 * Pi * _swing.numOfSwings * progress);
  Affine jolted = Turned(-_swing.maxDegrees * kick, GameObject().WorldPosition()) * lean;
  jolted.tx += _swing.maxShiftInM * kick;
  return jolted;
}

Affine Leaning::LeanNow() const {
  const bool ridesTheWaves = sway > 0;
  if (!ridesTheWaves) return Jolted(_leanOfHull);  // it is a hull, or a building on one

  constexpr float usualPeriodInS = 3.3f, heaveInM = 0.23f;
  const Vector2 position = GameObject().WorldPosition();
  const double time = GetScene().GetClock().Time();
  const float inertia = std::sqrt(_length / UsualLength);  // long ships pitch less and more slowly
  const float periodInS = usualPeriodInS * inertia;

  const float bowAngle = FindBowAngle(SlopeAt(time, position.x, periodInS), inertia);
  Affine lean = Turned(GameObject().IsMirrored() ? -bowAngle : bowAngle, position);
  lean.ty += heaveInM * WaveAt(time, position.x, periodInS);
  return Jolted(lean);
}

float Leaning::FindBowAngle(float slopeOfWave, float inertia) const {
  constexpr float extraPitchAtFullSpeed = 0.6f, liftAtFullSpeed = 1.2f;  // as multiples of the sway
  const float maxPitch = sway * (1 + extraPitchAtFullSpeed * _way) / inertia;
  const float lift = sway * liftAtFullSpeed * _way;
  return maxPitch * slopeOfWave + lift + _extraBowAngle;
}

static Colour SootColour(float soot) {
  constexpr Colour black{0.42f, 0.4f, 0.42f, 1};
  constexpr Colour white;
  return Lerp(white, black, soot);
}

static void MoveInWorld(Painter::State& state, const Affine& change) {
  state.frame = state.world * change * state.world.Inverse() * state.frame;
}

void Leaning::BeforeDraw(Painter& painter) const {
  Painter::State& state = painter.state;
  if (_soot > 0) {
    state.colour = state.colour * SootColour(_soot);
    state.lamps *= 1 - _soot;
  }
  const bool ridesTheWaves = sway > 0;
  if (ridesTheWaves && state.isPreview) return;  // the ship is only shown in a menu
  MoveInWorld(state, LeanNow());
}

Affine Leaning::Turned(float degrees, Vector2 about) {
  const float cosine = std::cos(ToRadians(degrees)), sine = std::sin(ToRadians(degrees));
  return {cosine,
          sine,
          -sine,
          cosine,
          about.x - cosine * about.x + sine * about.y,
          about.y - sine * about.x - cosine * about.y};
}

Vector2 Leaning::OffsetAt(Vector2 at) const { return LeanNow().Point(at) - at; }

float Leaning::Reach() const {
  constexpr float onWaves = 0.5f, maxLength = 40;  // metres; maxLength is from the stern, about which a hull turns
  return onWaves + maxLength * std::abs(_leanOfHull.b);
}

void HullDamage::AddFields(Fields& fields) {
  fields.Add("wounds", _wounds);
  fields.Add("deckFires", _deckFires);
  fields.Add("burnt", _burnt).Child("Burnt");
}

void HullDamage::OnLoaded() {
  const Picture* const hull = PictureOf(GameObject().Parent());
  if (!hull) return;

  const float deck = FindDeckHeight(*hull).value_or(hull->box.max.y);
  PlaceWounds(*hull, deck);

  constexpr float burningFraction = 0.72f;  // fraction of the deck that burns
  for (ParticleSystem* const fire : _deckFires) {
    fire->GameObject().at = {hull->box.Centre().x, deck};
    fire->shapeWidth = burningFraction * hull->box.Size().x;
  }
}

void HullDamage::PlaceWounds(const Picture& hull, float deck) {
  constexpr float places[] = {0.17f, -0.24f, 0.02f};  // x offsets from the hull's middle, as fractions of its length
  for (size_t i = 0; i < _wounds.size(); ++i) {
    const float x = hull.box.Centre().x + places[i % std::size(places)] * hull.box.Size().x;
    const Vector2 onTheSide{x, (deck + WaterLine) / 2};
    // The drawings of hulls without a closed side, such as a rig, have points for the wounds.
    const Vector2* const drawn = hull.FindPoint("wound-" + std::to_string(i));
    _wounds[i]->GameObject().at = drawn ? *drawn : onTheSide;
  }
}

void HullDamage::OnCreated() {
  _cruiser = GameObject().FindAbove<Cruiser>();  // never null, because only hulls have this component
  // For a boss, this is the great ship on top of the hull, which is drawn in several parts.
  const SceneObject& ship = _cruiser->GameObject().GetBelow<Leaning>().GameObject();
  for (SpriteRenderer* const drawing : ship.FindAllBelow<SpriteRenderer>()) {
    if (!drawing->sprite) continue;
    const std::string_view name = drawing->sprite->name;
    if (name.starts_with("hull-") || name.starts_with("ship-")) _drawings.push_back(drawing);
  }
}

namespace {

using enum HullWound::State;

// How a hull looks once its health has fallen below a given fraction of the maximum.
struct Stage {
  float below;
  std::array<HullWound::State, 3> wounds;
  float bowDownInDegrees, soot;
  bool deckBurns = false;
};
constexpr Stage Stages[] = {{1, {Whole, Whole, Whole}, 0, 0},
                            {0.8f, {Scorched, Whole, Whole}, 0.4f, 0.08f},
                            {0.5f, {OnFire, Scorched, Whole}, 1, 0.2f},
                            {0.33f, {OnFire, Ablaze, Scorched}, 2, 0.42f},
                            {0.1f, {OnFire, Ablaze, OnFire}, 3.6f, 1, true}};

size_t FindStage(float proportion) {
  size_t stage = 0;
  while (stage + 1 < std::size(Stages) && proportion < Stages[stage + 1].below) ++stage;
  return stage;
}

}  // namespace

// Moves a value towards its target, but not farther than maxChange.
static float Approach(float value, float target, float maxChange) {
  return Clamp(target, value - maxChange, value + maxChange);
}

void HullDamage::ShowFrame(float deltaTime) {
  const size_t stage = FindStage(_cruiser->Health() / _cruiser->MaxHealth());
  if (stage != _stage) ShowStage(stage);
  if (_burnt->IsActive() && _cruiser->Health() >= _cruiser->MaxHealth()) _burnt->SetActive(false);
  ShowSoot(deltaTime);

  constexpr float degreesPerS = 0.7f;
  _bowDownInDegrees = Approach(_bowDownInDegrees, Stages[stage].bowDownInDegrees, degreesPerS * deltaTime);
  _sinceNuke += deltaTime;
  TiltHull();
  UpdateBuildings();
}

void HullDamage::ShowStage(size_t stage) {
  _stage = stage;
  const Stage& looks = Stages[stage];
  for (size_t i = 0; i < std::min(_wounds.size(), looks.wounds.size()); ++i) _wounds[i]->Show(looks.wounds[i]);
  for (ParticleSystem* const fire : _deckFires) SetPlaying(*fire, looks.deckBurns);
}

void HullDamage::ShowSoot(float deltaTime) {
  constexpr float sootPerS = 0.6f, sootAfterANuke = 0.62f;
  const float nukeSoot = _burnt->IsActive() ? sootAfterANuke : 0;
  const float soot = Approach(_soot, std::max(Stages[_stage].soot, nukeSoot), sootPerS * deltaTime);
  if (soot == _soot) return;
  _soot = soot;
  Blacken();
}

// Soot slowly fades from an undamaged building, as if washed off by wind and rain.
void HullDamage::Clean(Leaning& building) const {
  constexpr float fadePerS = 0.0125f;
  building.Blacken(std::max(0.0f, building.Soot() - fadePerS * GetScene().GetClock().DeltaTime()));
}

// Returns how far a nuke still tilts the hull. 1 is the full tilt, about which the hull rocks for a few seconds before
// it rights itself.
static float KickAfter(float seconds) {
  constexpr float fallsInS = 0.35f, staysUntilS = 3, uprightAfterS = 9;
  if (seconds >= uprightAfterS) return 0;
  const float fall = std::min(1.0f, seconds / fallsInS);

  constexpr float rockingStrength = 0.3f, rockingPeriodInS = 1.9f, rockingDecayInS = 1.6f;
  const float rocking =
      rockingStrength * std::exp(-seconds / rockingDecayInS) * std::sin(2 * Pi * seconds / rockingPeriodInS);

  const float recovery = Clamp((seconds - staysUntilS) / (uprightAfterS - staysUntilS), 0, 1);
  return (1 - Eased(recovery)) * (fall + rocking);
}

// Water runs in at the bow, so the hull turns about its stern and sinks at the same time. The waves turn it about its
// middle.
Affine HullDamage::FindTilt() const {
  constexpr float sternFromMiddle = 12, periodInS = 5.6f, heaveInM = 0.21f, pitchInDegrees = 0.6f;
  const float astern = _cruiser->GameObject().IsMirrored() ? 1.0f : -1.0f;
  const Vector2 middle = _cruiser->Position();
  const Vector2 stern = middle + Vector2{astern * sternFromMiddle, 0};
  const double time = GetScene().GetClock().Time();
  const Affine turnByWaves = Leaning::Turned(pitchInDegrees * SlopeAt(time, middle.x, periodInS), middle);
  const Affine turnByWater = Leaning::Turned(astern * _bowDownInDegrees, stern);
  Affine tilt = turnByWaves * turnByWater;  // applied from right to left
  tilt.ty += heaveInM * WaveAt(time, middle.x, periodInS);
  return TiltByNuke(tilt);
}

// Turns the hull towards the side that was struck, and presses it down.
Affine HullDamage::TiltByNuke(const Affine& tilt) const {
  constexpr float maxDegrees = 6, sinksInM = 0.35f;
  const float kick = KickAfter(_sinceNuke);
  if (kick == 0) return tilt;
  const float degrees = (_wasStruckRight ? -maxDegrees : maxDegrees) * kick;
  Affine struck = Leaning::Turned(degrees, _cruiser->Position()) * tilt;
  struck.ty -= sinksInM * kick;
  return struck;
}

void HullDamage::TiltHull() {
  auto& hull = _cruiser->GameObject().GetBelow<Leaning>();  // for a boss, the great ship leans and not the hull
  hull.Lean(FindTilt());
  _tilt = hull.LeanNow();  // includes the jolt of a hit, so that buildings move with the hull
}

// Buildings lean with the hull, and lose their soot once they are repaired.
void HullDamage::UpdateBuildings() {
  for (const IBuilding* building : _cruiser->BuildingMonitor().AliveBuildings()) {
    auto& leaning = building->GameObject().Get<Leaning>();
    leaning.Lean(_tilt);
    if (leaning.Soot() > 0 && building->Health() >= building->MaxHealth()) Clean(leaning);
  }
}

void HullDamage::Burn(Vector2 at) {
  ShowBurntPatch(at);
  _sinceNuke = 0;
  _wasStruckRight = at.x > _cruiser->Position().x;

  constexpr float reach = 14, nearestSoot = 1, farthestSoot = 0.6f;
  for (const IBuilding* building : _cruiser->BuildingMonitor().AliveBuildings()) {
    const float distance = std::abs(building->Position().x - at.x);
    if (distance > reach || building->GetBuildableState() == BuildableState::NotStarted) continue;
    building->GameObject().Get<Leaning>().Blacken(Lerp(nearestSoot, farthestSoot, distance / reach));
  }
}

void HullDamage::ShowBurntPatch(Vector2 at) {
  const Bounds& hull = _cruiser->GameObject().Get<SpriteRenderer>().sprite->box;
  const Bounds& patch = _burnt->Get<SpriteRenderer>().sprite->box;
  const float maxFromMiddle = std::max(0.0f, hull.Size().x / 2 - patch.Size().x / 2);  // so that it stays on the hull
  const float middle = hull.Centre().x;
  const float x = _cruiser->GameObject().ToWorld().Inverse().Point(at).x;
  const float halfwayUpTheSide = _wounds.front()->GameObject().at.y;  // all wounds are at this height
  _burnt->at = {Clamp(x, middle - maxFromMiddle, middle + maxFromMiddle), halfwayUpTheSide};
  _burnt->SetActive(false);  // restarts a fire that is still burning
  _burnt->SetActive(true);
}

static void DetachSmoke(ParticleSystem& smoke) {
  constexpr int behindTheWreck = 19;
  if (!smoke.IsAlive()) return;
  smoke.GameObject().SetParent(nullptr);
  smoke.GameObject().order = behindTheWreck;
  smoke.Stop();
}

void HullDamage::LeaveSmoke() {
  for (const HullWound* const wound : _wounds) DetachSmoke(wound->Blaze());
  for (ParticleSystem* const fire : _deckFires) DetachSmoke(*fire);
}

void HullDamage::BeforeDraw(Painter& painter) const {
  if (!_cruiser || painter.state.isPreview) return;
  painter.state.world = painter.state.world * _tilt;
}

void HullDamage::Blacken() {
  for (SpriteRenderer* const drawing : _drawings) {
    drawing->paint.colour = SootColour(_soot);
    drawing->paint.lamps = 1 - _soot;
  }
}

}  // namespace warfleet::battle
