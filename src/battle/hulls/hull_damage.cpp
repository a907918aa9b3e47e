#include "battle/hulls/hull_damage.h"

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

void Leaning::AddFields(Fields& fields) { fields.Add("sway", sway).Within(0, 10); }

void Leaning::OnLoaded() {
  const SpriteRenderer* const drawing = GameObject().FindBelow<SpriteRenderer>();
  if (drawing && drawing->sprite) _length = drawing->sprite->box.Size().x;
}

void Leaning::Jolt(float strength) {
  _jolt = strength;
  _joltedAt = GetScene().GetClock().Time();
}

// A hit pushes the drawing away at once, and then it swings back. Ships swing more slowly than cruisers and buildings.
Affine Leaning::Jolted(const Affine& lean) const {
  const bool floats = sway > 0;
  const float durationInS = floats ? 0.55f : 0.35f, swings = floats ? 1.25f : 2;
  const auto age = static_cast<float>(GetScene().GetClock().Time() - _joltedAt) / durationInS;
  if (age >= 1) return lean;
  constexpr float usualLength = 8, shortest = 3;
  const float size = std::max(shortest, _length) / usualLength;
  const float kick = _jolt * (1 - age) * (1 - age) * std::cos(2 * Pi * swings * age);
  const float degrees = floats ? 2.4f / size : 2.6f / (size * size);  // a cruiser's hull hardly moves
  Affine jolted = Turned(-degrees * kick, GameObject().WorldPosition()) * lean;
  jolted.tx += (floats ? 0.14f : 0.07f / size) * kick;
  return jolted;
}

Affine Leaning::Now() const {
  if (sway == 0) return Jolted(_lean);
  constexpr float usualLength = 8, usualPeriodInS = 3.3f, risesInM = 0.23f;
  constexpr float bowRises = 1.2f, pitch = 0.6f;  // at full speed, as multiples of the sway
  const Vector2 at = GameObject().WorldPosition();
  const double time = GetScene().GetClock().Time();
  const float size = std::sqrt(_length / usualLength), periodInS = usualPeriodInS * size;
  const float toBow = sway * (1 + pitch * _way) / size * WaveAt(time + periodInS / 4, at.x, periodInS) +
                      sway * bowRises * _way + _rises;
  Affine now = Turned(GameObject().IsMirrored() ? -toBow : toBow, at);
  now.ty += risesInM * WaveAt(time, at.x, periodInS);
  return Jolted(now);
}

static Colour SootColour(float soot) {
  constexpr Colour black{0.42f, 0.4f, 0.42f, 1};
  return Lerp(Colour{}, black, soot);
}

void Leaning::BeforeDraw(Painter& painter) const {
  if (_soot > 0) {
    painter.state.colour = painter.state.colour * SootColour(_soot);
    painter.state.lamps *= 1 - _soot;
  }
  if (sway > 0 && painter.state.isPreview) return;
  Painter::State& state = painter.state;
  state.frame = state.world * Now() * state.world.Inverse() * state.frame;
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

Vector2 Leaning::OffsetAt(Vector2 at) const { return Now().Point(at) - at; }

float Leaning::Reach() const {
  constexpr float onWaves = 0.5f, maxLength = 40;  // metres; a hull is measured from its stern
  return onWaves + maxLength * std::abs(_lean.b);
}

void HullDamage::AddFields(Fields& fields) {
  fields.Add("wounds", _wounds);
  fields.Add("deckFires", _deckFires);
  fields.Add("burnt", _burnt).Child("Burnt");
}

void HullDamage::OnLoaded() {
  constexpr float places[] = {0.17f, -0.24f, 0.02f};  // x offsets from the hull's middle, as fractions of its length
  const SceneObject* const hull = GameObject().Parent();
  const SpriteRenderer* const drawing = hull ? hull->Find<SpriteRenderer>() : nullptr;
  if (!drawing || !drawing->sprite) return;
  float deck = drawing->sprite->box.max.y;
  for (const auto& [name, at] : drawing->sprite->points) {
    if (name.starts_with("slot-Deck")) deck = std::min(deck, at.y);
  }
  for (size_t i = 0; i < _wounds.size(); ++i) {
    const float x = drawing->sprite->box.Centre().x + places[i % std::size(places)] * drawing->sprite->box.Size().x;
    // The drawings of hulls without a closed side, such as a rig, have points for the wounds.
    const Vector2* const drawn = drawing->sprite->FindPoint("wound-" + std::to_string(i));
    _wounds[i]->GameObject().at = drawn ? *drawn : Vector2{x, (deck + WaterLine) / 2};
  }
  constexpr float burningFraction = 0.72f;  // fraction of the deck that burns
  for (ParticleSystem* const fire : _deckFires) {
    fire->GameObject().at = {drawing->sprite->box.Centre().x, deck};
    fire->shapeWidth = burningFraction * drawing->sprite->box.Size().x;
  }
}

void HullDamage::OnCreated() {
  _cruiser = GameObject().FindAbove<Cruiser>();
  // A boss is drawn in several parts.
  for (SpriteRenderer* const drawing :
       _cruiser->GameObject().GetBelow<Leaning>().GameObject().FindAllBelow<SpriteRenderer>()) {
    const bool isHull =
        drawing->sprite && (drawing->sprite->name.starts_with("hull-") || drawing->sprite->name.starts_with("ship-"));
    if (isHull) _drawings.push_back(drawing);
  }
}

namespace {

using enum HullWound::State;

// How a hull looks once its health has fallen below a given fraction of the maximum.
struct Stage {
  float below;
  std::array<HullWound::State, 3> wounds;
  float listInDegrees, soot;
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

void HullDamage::ShowFrame(float deltaTime) {
  constexpr float degreesPerS = 0.7f, sootPerS = 0.6f, sootAfterANuke = 0.62f;
  const size_t stage = FindStage(_cruiser->Health() / _cruiser->MaxHealth());
  const Stage& looks = Stages[stage];
  if (std::exchange(_stage, stage) != stage) {
    for (size_t i = 0; i < std::min(_wounds.size(), looks.wounds.size()); ++i) _wounds[i]->Show(looks.wounds[i]);
    for (ParticleSystem* const fire : _deckFires) SetPlaying(*fire, looks.deckBurns);
  }
  if (_burnt->IsActive() && _cruiser->Health() >= _cruiser->MaxHealth()) _burnt->SetActive(false);
  const float blackest = std::max(looks.soot, _burnt->IsActive() ? sootAfterANuke : 0);
  const float soot = Clamp(blackest, _soot - sootPerS * deltaTime, _soot + sootPerS * deltaTime);
  if (std::exchange(_soot, soot) != soot) Blacken();
  _listInDegrees =
      Clamp(looks.listInDegrees, _listInDegrees - degreesPerS * deltaTime, _listInDegrees + degreesPerS * deltaTime);
  _sinceNuke += deltaTime;
  Lean();
}

// Soot slowly fades from an undamaged building, as if washed off by wind and rain.
void HullDamage::Clean(Leaning& building) const {
  constexpr float fadePerS = 0.0125f;
  building.Blacken(std::max(0.0f, building.Soot() - fadePerS * GetScene().GetClock().DeltaTime()));
}

// Returns how far a nuke still tilts the hull, from 0 to 1 and back. The nuke pushes the hull down on one side, where
// it rocks and lists for a few seconds before it rights itself.
static float KickAfter(float seconds) {
  constexpr float fallsInS = 0.35f, listsUntilS = 3, uprightAfterS = 9, rockingStrength = 0.3f, rockingPeriodInS = 1.9f,
                  rockingDecayInS = 1.6f;
  if (seconds >= uprightAfterS) return 0;
  const float back = Clamp((seconds - listsUntilS) / (uprightAfterS - listsUntilS), 0, 1),
              lists = 1 - back * back * (3 - 2 * back);
  const float rocking =
      rockingStrength * std::exp(-seconds / rockingDecayInS) * std::sin(2 * Pi * seconds / rockingPeriodInS);
  return lists * (std::min(1.0f, seconds / fallsInS) + rocking);
}

// Water runs in at the bow, so the hull turns about its stern and sinks at the same time. The waves turn it about its
// middle.
void HullDamage::Lean() {
  constexpr float sternFromMiddle = 12, periodInS = 5.6f, risesInM = 0.21f, pitchInDegrees = 0.6f;
  const bool facesLeft = _cruiser->GameObject().IsMirrored();
  const Vector2 middle = _cruiser->Position(),
                stern = middle + Vector2{facesLeft ? sternFromMiddle : -sternFromMiddle, 0};
  const double time = GetScene().GetClock().Time();
  _tilt = Leaning::Turned(pitchInDegrees * WaveAt(time + periodInS / 4, middle.x, periodInS), middle) *
          Leaning::Turned(facesLeft ? _listInDegrees : -_listInDegrees, stern);
  _tilt.ty += risesInM * WaveAt(time, middle.x, periodInS);
  if (const float kick = KickAfter(_sinceNuke); kick != 0) {
    constexpr float kickInDegrees = 6, sinksInM = 0.35f;
    _tilt = Leaning::Turned(_wasStruckRight ? -kickInDegrees * kick : kickInDegrees * kick, middle) * _tilt;
    _tilt.ty -= sinksInM * kick;
  }
  auto& hull = _cruiser->GameObject().GetBelow<Leaning>();  // for a boss, the great ship leans and not the hull
  hull.Lean(_tilt);
  _tilt = hull.Now();  // includes the jolt of a hit, so that buildings move with the hull
  for (const IBuilding* building : _cruiser->BuildingMonitor().AliveBuildings()) {
    auto& leaning = building->GameObject().Get<Leaning>();
    leaning.Lean(_tilt);
    if (leaning.Soot() > 0 && building->Health() >= building->MaxHealth()) Clean(leaning);
  }
}

void HullDamage::Burn(Vector2 at) {
  const Picture& hull = *_cruiser->GameObject().Get<SpriteRenderer>().sprite;
  const float room = std::max(0.0f, hull.box.Size().x / 2 - _burnt->Get<SpriteRenderer>().sprite->box.Size().x / 2);
  const float middle = hull.box.Centre().x;
  const float x = _cruiser->GameObject().ToWorld().Inverse().Point(at).x;
  _burnt->at = {Clamp(x, middle - room, middle + room), _wounds.front()->GameObject().at.y};
  _burnt->SetActive(false);  // restarts a fire that is still burning
  _burnt->SetActive(true);
  _sinceNuke = 0;
  _wasStruckRight = at.x > _cruiser->Position().x;
  constexpr float reach = 14, nearestSoot = 1, farthestSoot = 0.6f;
  for (const IBuilding* building : _cruiser->BuildingMonitor().AliveBuildings()) {
    const float distance = std::abs(building->Position().x - at.x);
    if (distance > reach || building->GetBuildableState() == BuildableState::NotStarted) continue;
    building->GameObject().Get<Leaning>().Blacken(Lerp(nearestSoot, farthestSoot, distance / reach));
  }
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
