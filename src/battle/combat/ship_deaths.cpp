#include "battle/combat/ship_deaths.h"

#include "battle/assembly.h"
#include "battle/combat/i_effects.h"
#include "data/content/static_prefab_keys.h"
#include "engine/animation.h"
#include "engine/fields.h"
#include "engine/scene.h"
#include "engine/sprites.h"

namespace warfleet::battle {

static const RegisterComponents<ShipDeath> registered;

void ShipDeath::AddFields(Fields& fields) {
  fields.Add("ship", ship).Main();
  fields.Add("sinkingAnimation", _sinkingAnimation).Child(".");
  fields.Operation("Done", [this] { Done(); });
}

void ShipDeath::Activate(const Vector2& position, Faction faction) {
  SceneObject& object = GameObject();
  object.SetWorldPosition(position);
  object.mirrored = faction == Faction::Reds;
  object.Get<PaintBelow>().paint.look = LookOf(faction);
  object.SetActive(true);  // its animation starts anew
  if (_effects.empty()) _effects = object.FindAllBelow<IParticleSystemGroup>();
  for (IParticleSystemGroup* effect : _effects) effect->Play();
}

void ShipDeath::Done() {
  GameObject().SetActive(false);
  _deactivated.Raise();
}

Pool<ShipDeath, Vector2>& ShipDeathPoolProvider::GetPool(ShipDeathKind kind) {
  using Keys = data::StaticPrefabKeys::ShipDeaths;
  static const data::ShipDeathKey* const keys[] = {
      &Keys::AttackBoat, &Keys::AttackRIB,      &Keys::Frigate, &Keys::Destroyer, &Keys::SiegeDestroyer,
      &Keys::Ruvori,     &Keys::GlassCannoneer, &Keys::GunBoat, &Keys::Turtle,
  };
  auto& pool = _pools[static_cast<size_t>(kind)];
  if (!pool) {
    const data::ShipDeathKey& key = *keys[static_cast<size_t>(kind)];
    pool = std::make_unique<Pool<ShipDeath, Vector2>>([this, &key]() -> ShipDeath& {
      SceneObject& death = _prefabFactory.Create(key);
      death.SetActive(false);
      return death.Get<ShipDeath>();
    });
  }
  return *pool;
}

ShipDeathPoolProvider* MakeShipDeathPoolProvider(Scene& scene, IPrefabFactory& prefabFactory) {
  return &scene.Make<ShipDeathPoolProvider>(prefabFactory);
}

}  // namespace warfleet::battle
