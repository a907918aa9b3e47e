#include "battle/combat/ship_deaths.h"

#include "battle/assembly.h"
#include "battle/combat/i_effects.h"
#include "data/content/static_prefab_keys.h"
#include "engine/drawing/animation.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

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
  object.SetActive(true);  // restarts the animation

  if (_effects.empty()) {
    _effects = object.FindAllBelow<IParticleSystemGroup>();
    _drawings = object.FindAllBelow<SpriteRenderer>();
  }

  _burnsForS = 0;
  Blacken(0);
  for (IParticleSystemGroup* effect : _effects) effect->Play();
}

// Blackens the wreck's paint during the first explosion.
void ShipDeath::ShowFrame(float deltaTime) {
  constexpr float beginsAfterS = 0.08f, lastsForS = 0.4f;
  const bool isBlack = _burnsForS >= beginsAfterS + lastsForS;
  _burnsForS += deltaTime;
  if (isBlack) return;
  const float progress = (_burnsForS - beginsAfterS) / lastsForS;
  Blacken(Clamp(progress, 0, 1));
}

void ShipDeath::Blacken(float fraction) {
  constexpr Colour soot{0.6f, 0.57f, 0.58f, 1};
  for (SpriteRenderer* const drawing : _drawings) {
    drawing->paint.colour = Lerp(Colour{}, soot, fraction);
    drawing->paint.lamps = 1 - fraction;
  }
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
  std::unique_ptr<Pool<ShipDeath, Vector2>>& pool = _pools[static_cast<size_t>(kind)];
  if (pool) return *pool;

  const data::ShipDeathKey& key = *keys[static_cast<size_t>(kind)];
  pool = std::make_unique<Pool<ShipDeath, Vector2>>([this, &key]() -> ShipDeath& {
    SceneObject& death = _prefabFactory.Create(key);
    death.SetActive(false);
    return death.Get<ShipDeath>();
  });
  return *pool;
}

ShipDeathPoolProvider* MakeShipDeathPoolProvider(Scene& scene, IPrefabFactory& prefabFactory) {
  return &scene.Make<ShipDeathPoolProvider>(prefabFactory);
}

}  // namespace warfleet::battle
