#include "battle/hulls/fog.h"

#include "battle/buildables/shields.h"
#include "engine/drawing/painter.h"
#include "engine/drawing/sprites.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<FogBanks, FogOfWar> registered;

void FogBanks::AddFields(Fields& fields) { fields.Add("drift", _drift).Within(0, 10); }

static std::vector<FogBanks*>& AllBanks() {
  static std::vector<FogBanks*> all;
  return all;
}
void FogBanks::OnSwitchedOn() { AllBanks().push_back(this); }
void FogBanks::OnSwitchedOff() { std::erase(AllBanks(), this); }

float FogBanks::ShadeAt(const Scene& scene, float x) {
  constexpr float halfWidthInM = 17, edgeInM = 5;
  float darkest = 0;
  for (const FogBanks* const banks : AllBanks()) {
    if (banks->_density == 0 || &banks->GetScene() != &scene) continue;
    const float distanceFromMiddle = std::abs(banks->GameObject().WorldPosition().x - x);
    const float distanceFromEdge = halfWidthInM - distanceFromMiddle;
    const float strength = std::min(1.0f, 2 * banks->_density);  // fog that is only half risen already blocks all light
    const float shade = strength * Clamp(distanceFromEdge / edgeInM, 0, 1);
    darkest = std::max(darkest, shade);
  }
  return darkest;
}

void FogBanks::SetLight(const Scene& scene, const Colour& light) {
  for (FogBanks* const banks : AllBanks()) {
    if (&banks->GetScene() == &scene) banks->_light = light;
  }
}
void FogBanks::BeforeDraw(Painter& painter) const { painter.state.colour = painter.state.colour * _light; }

void FogBanks::Follow(const SceneObject& fog) {
  _fog = &fog;
  if (!_banks.empty()) return;
  for (SceneObject* const bank : GameObject().Children()) {
    const float height = bank->Get<SpriteRenderer>().sprite->box.max.y * bank->scale.y;
    _banks.push_back({bank, bank->at, bank->scale, height});
    bank->SetActive(false);
  }
}

void FogBanks::ShowFrame(float deltaTime) {
  constexpr float risesInS = 2.4f, liftsInS = 1.8f;
  if (!_fog) return;
  const bool isThere = _fog->IsActive() && !_fog->IsRemoved();
  if (!isThere && _density == 0) return;
  const float changePerS = isThere ? 1 / risesInS : -1 / liftsInS;
  _density = Clamp(_density + deltaTime * changePerS, 0, 1);
  ShowBanks();
  if (_tinted && !_tinted->GameObject().IsRemoved()) ShowTint();
}

void FogBanks::ShowTint() const {
  constexpr Colour white, cool{0.86f, 0.88f, 0.92f}, noHaze{0, 0, 0, 0}, haze{0.04f, 0.045f, 0.05f, 0};
  const auto show = [&](SceneObject& object) {
    Paint& paint = object.Get<PaintBelow>().paint;
    paint.colour = Lerp(white, cool, _density);
    paint.added = Lerp(noHaze, haze, _density);
  };
  show(_tinted->GameObject());
  for (IBuilding* const building : _tinted->BuildingMonitor().AliveBuildings()) {
    show(*building->GameObject().Parent());
    // Without this, the generator's shield would be drawn in front of the fog.
    if (auto* const generator = dynamic_cast<ShieldGenerator*>(building)) generator->SetIsInFog(_density > 0);
  }
}

void FogBanks::ShowBanks() {
  const float time = static_cast<float>(std::fmod(GetScene().GetClock().Time(), 200 * Pi));
  for (size_t i = 0; i < _banks.size(); ++i) ShowBank(_banks[i], static_cast<float>(i), time);
}

// Returns 0 in the middle of the fog and 1 at its ends.
static float FindNearnessToEnd(float x) {
  constexpr float halfWidth = 14;
  return std::min(1.0f, std::abs(x) / halfWidth);
}

// Returns how far a bank has grown, from 0 to 1. The lowest banks at both ends of the fog grow first. The others rise
// behind them, until the fog closes over the middle.
static float FindGrowth(Vector2 bank, float density) {
  constexpr float topHeight = 10, middleDelay = 0.25f, topDelay = 0.15f;
  const float delay = middleDelay * (1 - FindNearnessToEnd(bank.x)) + topDelay * Clamp(bank.y / topHeight, 0, 1);
  const float progress = Clamp((density - delay) / (1 - middleDelay - topDelay), 0, 1);
  return Eased(progress);
}

// The banks drift and billow against each other, and nearer banks drift farther. All frequencies are multiples of 0.01,
// so that nothing jumps when the time wraps around.
static float FindDrift(float maxDrift, float nearness, float time) {
  const float strength = 0.6f + 0.03f * nearness;
  const float frequency = 0.3f + 0.02f * nearness;
  const float phase = 2.3f * nearness;
  return maxDrift * strength * std::sin(frequency * time + phase);
}
static Vector2 FindBillowing(float nearness, float time) {
  const float widening = std::sin(0.37f * time + 1.7f * nearness);
  const float rising = std::sin(0.46f * time + 2.9f * nearness);
  return {1.02f + 0.02f * widening, 1.04f + 0.04f * rising};
}

// Returns how far a growing bank still is from its place. The bank rolls in from the nearer end of the fog.
static float FindRemainingWay(float x, float growth) {
  constexpr float rollsInFromM = 7;
  return std::copysign(rollsInFromM * FindNearnessToEnd(x) * (1 - growth), x);
}

// While a bank grows, it also rises out of the water.
void FogBanks::ShowBank(const Bank& bank, float nearness, float time) const {
  constexpr float smallest = 0.4f;
  const float growth = FindGrowth(bank.at, _density);
  const float size = Lerp(smallest, 1, growth);
  const Vector2 billowing = FindBillowing(nearness, time);
  bank.object->SetActive(growth > 0);
  bank.object->scale = {bank.scale.x * billowing.x * size, bank.scale.y * billowing.y * size};

  const float submergedY = WaterLine - bank.height * size * billowing.y;
  const float x = bank.at.x + FindRemainingWay(bank.at.x, growth) + FindDrift(_drift, nearness, time);
  bank.object->at = {x, Lerp(submergedY, bank.at.y, growth)};
}

void FogOfWar::AddFields(Fields& fields) {
  fields.Add("weakFog", _weakFog).Child("WeakFog");
  fields.Add("behindWeakFog", _behindWeakFog).Child("BehindWeakFog");
  fields.Add("strongFog", _strongFog).Child("StrongFog");
}

void FogOfWar::Initialise(FogStrength fogStrength, ICruiser* cruiser) {
  GameObject().SetActive(false);  // there is no fog yet; the banks rise when this object is switched on
  for (FogBanks* const banks : {_weakFog, _behindWeakFog, _strongFog}) {
    banks->GameObject().SetActive(false);
    banks->GameObject().SetParent(nullptr);  // drawn separately, in front of or behind the cruiser and its buildings
  }

  const bool isStrong = fogStrength == FogStrength::Strong;
  const std::vector<FogBanks*> used = isStrong ? std::vector{_strongFog} : std::vector{_weakFog, _behindWeakFog};
  for (FogBanks* const banks : used) {
    banks->GameObject().SetActive(true);
    banks->Follow(GameObject());
  }
  if (cruiser) used.front()->Tint(*cruiser);  // one is enough, because this tints the cruiser, not the banks
}

FogOfWarManager::FogOfWarManager(SceneObject& fog, ICruiserBuildingMonitor& friendlyBuildingMonitor,
                                 ICruiserBuildingMonitor& enemyBuildingMonitor, ICruiserUnitMonitor& enemyUnitMonitor)
    : _fog(fog) {
  Listen(friendlyBuildingMonitor.BuildingCompleted(), [this](const BuildingCompletedEventArgs& args) {
    if (dynamic_cast<IStealthGenerator*>(&args.CompletedBuilding)) Count(_stealthGenerators, args.CompletedBuilding);
  });
  Listen(enemyBuildingMonitor.BuildingCompleted(), [this](const BuildingCompletedEventArgs& args) {
    if (dynamic_cast<ISpySatelliteLauncher*>(&args.CompletedBuilding)) Count(_spySatellites, args.CompletedBuilding);
  });
  Listen(enemyUnitMonitor.UnitCompleted(), [this](const UnitCompletedEventArgs& args) {
    if (dynamic_cast<ISpyPlaneController*>(&args.CompletedUnit)) Count(_spyPlanes, args.CompletedUnit);
  });
}

void FogOfWarManager::Count(std::vector<Counted>& list, ITarget& target) {
  const auto forget = [this, &list, &target] {
    std::erase_if(list, [&target](const Counted& counted) { return counted.target == &target; });
    Update();
  };
  list.push_back({&target, target.Destroyed().Subscribe(forget)});
  Update();
}

void FogOfWarManager::Update() {
  const bool isVisible =
      ShouldFogBeVisible(static_cast<int>(_stealthGenerators.size()), static_cast<int>(_spySatellites.size()),
                         static_cast<int>(_spyPlanes.size()));
  _fog.SetActive(isVisible);
}

bool FogOfWarManager::ShouldFogBeVisible(int stealthGenerators, int spySatellites, int spyPlanes) {
  return stealthGenerators != 0 && spySatellites == 0 && spyPlanes == 0;
}

}  // namespace warfleet::battle
