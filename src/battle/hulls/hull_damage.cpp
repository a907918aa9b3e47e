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

static void LetPlay(ParticleSystem& system, bool isPlaying) {
  if (isPlaying == system.IsPlaying()) return;
  if (isPlaying) {
    system.Play();
  } else {
    system.Stop();
  }
}

void HullWound::Show(State state) {
  _scorch->SetActive(state != State::Whole);
  LetPlay(*_smoke, state == State::Scorched || state == State::OnFire);
  LetPlay(*_fire, state >= State::OnFire);
  LetPlay(*_blaze, state == State::Ablaze);
}

// From -1 to 1, never quite regular; ships that lie side by side do not nod together.
static float WaveAt(double time, float x, float secondsEach) {
  constexpr double longest = 200 * Pi;
  const float phase = static_cast<float>(std::fmod(2 * Pi / secondsEach * time, longest)) - 0.2f * x;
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

// Away from the hit at once, and back in a few swings. What floats freely swings further and slower.
Affine Leaning::Jolted(const Affine& lean) const {
  const bool floats = sway > 0;
  const float lasts = floats ? 0.55f : 0.35f, swings = floats ? 1.25f : 2;
  const auto age = static_cast<float>(GetScene().GetClock().Time() - _joltedAt) / lasts;
  if (age >= 1) return lean;
  constexpr float usualLength = 8, shortest = 3;
  const float size = std::max(shortest, _length) / usualLength;
  const float kick = _jolt * (1 - age) * (1 - age) * std::cos(2 * Pi * swings * age);
  const float degrees = floats ? 2.4f / size : 2.6f / (size * size);  // a hull hardly feels it
  Affine jolted = Turned(-degrees * kick, GameObject().WorldPosition()) * lean;
  jolted.tx += (floats ? 0.14f : 0.07f / size) * kick;
  return jolted;
}

Affine Leaning::Now() const {
  if (sway == 0) return Jolted(_lean);
  constexpr float usualLength = 8, usualSeconds = 3.3f, risesInM = 0.23f;
  constexpr float bowRises = 1.2f, pitch = 0.6f;  // at full speed, in shares of the sway
  const Vector2 at = GameObject().WorldPosition();
  const double time = GetScene().GetClock().Time();
  const float size = std::sqrt(_length / usualLength), seconds = usualSeconds * size;
  const float toBow =
      sway * (1 + pitch * _way) / size * WaveAt(time + seconds / 4, at.x, seconds) + sway * bowRises * _way + _rises;
  Affine now = Turned(GameObject().IsMirrored() ? -toBow : toBow, at);
  now.ty += risesInM * WaveAt(time, at.x, seconds);
  return Jolted(now);
}

static Colour Sooty(float soot) {
  constexpr Colour black{0.42f, 0.4f, 0.42f, 1};
  return Lerp(Colour{}, black, soot);
}

void Leaning::BeforeDraw(Painter& painter) const {
  if (_soot > 0) {
    painter.state.colour = painter.state.colour * Sooty(_soot);
    painter.state.lamps *= 1 - _soot;
  }
  if (sway > 0 && painter.state.isPicture) return;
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

Vector2 Leaning::WayFrom(Vector2 at) const { return Now().Point(at) - at; }

float Leaning::Reach() const {
  constexpr float onWaves = 0.5f, longest = 40;  // metres, the latter from a hull's stern
  return onWaves + longest * std::abs(_lean.b);
}

void HullDamage::AddFields(Fields& fields) {
  fields.Add("wounds", _wounds);
  fields.Add("deckFires", _deckFires);
  fields.Add("burnt", _burnt).Child("Burnt");
}

void HullDamage::OnLoaded() {
  constexpr float places[] = {0.17f, -0.24f, 0.02f};  // shares of the hull's length from its middle
  const SceneObject* const hull = GameObject().Parent();
  const SpriteRenderer* const drawing = hull ? hull->Find<SpriteRenderer>() : nullptr;
  if (!drawing || !drawing->sprite) return;
  float deck = drawing->sprite->box.max.y;
  for (const auto& [name, at] : drawing->sprite->points) {
    if (name.starts_with("slot-Deck")) deck = std::min(deck, at.y);
  }
  for (size_t i = 0; i < _wounds.size(); ++i) {
    const float x = drawing->sprite->box.Centre().x + places[i % std::size(places)] * drawing->sprite->box.Size().x;
    const Vector2* const drawn = drawing->sprite->FindPoint("wound-" + std::to_string(i));  // where there is no side
    _wounds[i]->GameObject().at = drawn ? *drawn : Vector2{x, (deck + WaterLine) / 2};
  }
  constexpr float share = 0.72f;  // of the deck that burns
  for (ParticleSystem* const fire : _deckFires) {
    fire->GameObject().at = {drawing->sprite->box.Centre().x, deck};
    fire->shapeWidth = share * drawing->sprite->box.Size().x;
  }
}

void HullDamage::OnCreated() {
  _cruiser = GameObject().FindAbove<Cruiser>();
  // A boss is drawn in parts.
  for (SpriteRenderer* const drawing :
       _cruiser->GameObject().GetBelow<Leaning>().GameObject().FindAllBelow<SpriteRenderer>()) {
    const bool isHull =
        drawing->sprite && (drawing->sprite->name.starts_with("hull-") || drawing->sprite->name.starts_with("ship-"));
    if (isHull) _drawings.push_back(drawing);
  }
}

namespace {

using enum HullWound::State;

// How a hull looks below a share of its health.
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
    for (ParticleSystem* const fire : _deckFires) LetPlay(*fire, looks.deckBurns);
  }
  if (_burnt->IsActive() && _cruiser->Health() >= _cruiser->MaxHealth()) _burnt->SetActive(false);
  const float blackest = std::max(looks.soot, _burnt->IsActive() ? sootAfterANuke : 0);
  const float soot = Clamp(blackest, _soot - sootPerS * deltaTime, _soot + sootPerS * deltaTime);
  if (std::exchange(_soot, soot) != soot) Blacken();
  _list = Clamp(looks.listInDegrees, _list - degreesPerS * deltaTime, _list + degreesPerS * deltaTime);
  _sinceNuke += deltaTime;
  Lean();
}

// Whole again, or never hurt: wind and rain take the soot off.
void HullDamage::Clean(Leaning& building) const {
  constexpr float perS = 0.0125f;
  building.Blacken(std::max(0.0f, building.Soot() - perS * GetScene().GetClock().DeltaTime()));
}

// From 0 to 1 and back: a nuke kicks a hull down on one side, where it rocks, lies for some seconds, and rights itself.
static float KickAfter(float seconds) {
  constexpr float kicks = 0.35f, lies = 3, isRight = 9, rocks = 0.3f, rockSeconds = 1.9f, calms = 1.6f;
  if (seconds >= isRight) return 0;
  const float back = Clamp((seconds - lies) / (isRight - lies), 0, 1), lists = 1 - back * back * (3 - 2 * back);
  const float rocking = rocks * std::exp(-seconds / calms) * std::sin(2 * Pi * seconds / rockSeconds);
  return lists * (std::min(1.0f, seconds / kicks) + rocking);
}

// Water runs in at the bow: about the stern a hull leans and sinks at once. About its middle the waves move it.
void HullDamage::Lean() {
  constexpr float fromMiddle = 12, secondsEach = 5.6f, risesInM = 0.21f, pitchInDegrees = 0.6f;
  const bool looksLeft = _cruiser->GameObject().IsMirrored();
  const Vector2 middle = _cruiser->Position(), stern = middle + Vector2{looksLeft ? fromMiddle : -fromMiddle, 0};
  const double time = GetScene().GetClock().Time();
  _leans = Leaning::Turned(pitchInDegrees * WaveAt(time + secondsEach / 4, middle.x, secondsEach), middle) *
           Leaning::Turned(looksLeft ? _list : -_list, stern);
  _leans.ty += risesInM * WaveAt(time, middle.x, secondsEach);
  if (const float kick = KickAfter(_sinceNuke); kick != 0) {
    constexpr float kickInDegrees = 6, sinksInM = 0.35f;
    _leans = Leaning::Turned(_wasStruckRight ? -kickInDegrees * kick : kickInDegrees * kick, middle) * _leans;
    _leans.ty -= sinksInM * kick;
  }
  auto& hull = _cruiser->GameObject().GetBelow<Leaning>();  // a boss's body leans, not its hull
  hull.Lean(_leans);
  _leans = hull.Now();  // a hit jolts it with all that stands on it
  for (const IBuilding* building : _cruiser->BuildingMonitor().AliveBuildings()) {
    auto& leaning = building->GameObject().Get<Leaning>();
    leaning.Lean(_leans);
    if (leaning.Soot() > 0 && building->Health() >= building->MaxHealth()) Clean(leaning);
  }
}

void HullDamage::Burn(Vector2 at) {
  const Picture& hull = *_cruiser->GameObject().Get<SpriteRenderer>().sprite;
  const float room = std::max(0.0f, hull.box.Size().x / 2 - _burnt->Get<SpriteRenderer>().sprite->box.Size().x / 2);
  const float middle = hull.box.Centre().x;
  const float x = _cruiser->GameObject().ToWorld().Inverse().Point(at).x;
  _burnt->at = {Clamp(x, middle - room, middle + room), _wounds.front()->GameObject().at.y};
  _burnt->SetActive(false);  // what burnt before burns anew
  _burnt->SetActive(true);
  _sinceNuke = 0;
  _wasStruckRight = at.x > _cruiser->Position().x;
  constexpr float reach = 14, soot = 1, farthest = 0.6f;
  for (const IBuilding* building : _cruiser->BuildingMonitor().AliveBuildings()) {
    const float way = std::abs(building->Position().x - at.x);
    if (way > reach || building->GetBuildableState() == BuildableState::NotStarted) continue;
    building->GameObject().Get<Leaning>().Blacken(Lerp(soot, farthest, way / reach));
  }
}

static void LeaveInTheAir(ParticleSystem& smoke) {
  constexpr int behindTheWreck = 19;
  if (!smoke.IsAlive()) return;
  smoke.GameObject().SetParent(nullptr);
  smoke.GameObject().order = behindTheWreck;
  smoke.Stop();
}

void HullDamage::LeaveSmoke() {
  for (const HullWound* const wound : _wounds) LeaveInTheAir(wound->Blaze());
  for (ParticleSystem* const fire : _deckFires) LeaveInTheAir(*fire);
}

void HullDamage::BeforeDraw(Painter& painter) const {
  if (!_cruiser || painter.state.isPicture) return;
  painter.state.world = painter.state.world * _leans;
}

void HullDamage::Blacken() {
  for (SpriteRenderer* const drawing : _drawings) {
    drawing->paint.colour = Sooty(_soot);
    drawing->paint.lamps = 1 - _soot;
  }
}

}  // namespace warfleet::battle
