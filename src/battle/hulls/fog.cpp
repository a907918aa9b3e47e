#include "battle/hulls/fog.h"

#include "engine/fields.h"
#include "engine/scene.h"
#include "engine/sprites.h"

namespace warfleet::battle {

static const RegisterComponents<FogBanks, FogOfWar> registered;

void FogBanks::AddFields(Fields& fields) {
  fields.Add("risesInS", _risesInS).Within(0.01, 60);
  fields.Add("liftsInS", _liftsInS).Within(0.01, 60);
  fields.Add("drift", _drift).Within(0, 10);
}

void FogBanks::Follow(const SceneObject& fog) {
  _fog = &fog;
  if (!_banks.empty()) return;
  for (SceneObject* const bank : GameObject().Children()) {
    _banks.push_back({bank, bank->at, bank->scale, bank->Get<SpriteRenderer>().paint.colour.a});
    bank->SetActive(false);
  }
}

void FogBanks::ShowFrame(float deltaTime) {
  if (!_fog) return;
  const bool isThere = _fog->IsActive() && !_fog->IsRemoved();
  if (!isThere && _density == 0) return;
  _density = Clamp(_density + deltaTime * (isThere ? 1 / _risesInS : -1 / _liftsInS), 0.0f, 1.0f);
  ShowBanks();
}

void FogBanks::ShowBanks() {
  constexpr float way = 24, rise = 0.4f, widens = 0.3f, half = 13, heart = 5;
  const float time = static_cast<float>(std::fmod(GetScene().GetClock().Time(), 200 * Pi));
  for (size_t i = 0; i < _banks.size(); ++i) {
    const Bank& bank = _banks[i];
    // Each goes to the side where there is less fog; those in the middle thin out first.
    const float side = bank.at.x == 0 ? (i % 2 ? 1.0f : -1.0f) : std::copysign(1.0f, bank.at.x);
    const float outside = std::min(1.0f, std::abs(bank.at.x) / half);
    const float left = Clamp(_density * (1.35f + 0.65f * outside), 0.0f, 1.0f);
    // Those in the middle rise where they lie, or the last of the ship would be seen through a hole.
    const float travels = std::min(1.0f, std::abs(bank.at.x) / heart);
    const float gone = 1 - _density, nearness = static_cast<float>(i);
    // The nearer ones drift farther and faster. Whole hundredths: nothing jumps when the time starts over.
    const float drift =
        _drift * (0.4f + 0.1f * nearness) * std::sin((0.2f + 0.03f * nearness) * time + 2.3f * nearness);
    bank.object->SetActive(_density > 0);
    bank.object->at = bank.at + Vector2{side * travels * way * gone * (0.5f + 0.5f * gone) + drift,
                                        rise * gone * std::max(0.0f, bank.at.y)};  // what lies on the water stays there
    bank.object->scale = Vector2{bank.scale.x * (1 + widens * gone), bank.scale.y * (1 - widens * gone)};
    bank.object->Get<SpriteRenderer>().SetAlpha(bank.alpha * left * left * (3 - 2 * left));
  }
}

void FogOfWar::AddFields(Fields& fields) {
  fields.Add("weakFog", _weakFog).Child("WeakFog");
  fields.Add("strongFog", _strongFog).Child("StrongFog");
}

void FogOfWar::Initialise(FogStrength fogStrength) {
  GameObject().SetActive(false);
  FogBanks* const seen = fogStrength == FogStrength::Weak ? _weakFog : _strongFog;
  for (FogBanks* const banks : {_weakFog, _strongFog}) {
    banks->GameObject().SetActive(banks == seen);
    banks->GameObject().SetParent(nullptr);  // drawn by itself, over all that stands on the deck
  }
  seen->Follow(GameObject());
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
  list.push_back({&target, target.Destroyed().Subscribe([this, &list, &target] {
                    std::erase_if(list, [&](const Counted& counted) { return counted.target == &target; });
                    Update();
                  })});
  Update();
}

void FogOfWarManager::Update() {
  _fog.SetActive(ShouldFogBeVisible(static_cast<int>(_stealthGenerators.size()),
                                    static_cast<int>(_spySatellites.size()), static_cast<int>(_spyPlanes.size())));
}

bool FogOfWarManager::ShouldFogBeVisible(int stealthGenerators, int spySatellites, int spyPlanes) {
  return stealthGenerators != 0 && spySatellites == 0 && spyPlanes == 0;
}

}  // namespace warfleet::battle
