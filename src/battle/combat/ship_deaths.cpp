/*
 * Shows wrecks sinking and keeps a pool of them for each row of one table. A kind's number is its
 * row, so the table, the names in NamesOf and the pools must all stay in the same order.
 * Activating a wreck places it, clears the soot of its last use and restarts its effects.
 * ShowFrame then blackens it, until the animation calls "Done", which hides the wreck and raises
 * the event for its end.
 */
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

namespace {

using Keys = data::StaticPrefabKeys::ShipDeaths;

// One row for each way in which a ship can sink: the name that ships use for it, and its template.
struct Row {
  std::string_view name;
  const data::ShipDeathKey& key;
};
constexpr Row Rows[] = {
    {"Frigate", Keys::Frigate},
    {"AttackBoat", Keys::AttackBoat},
    {"AttackRIB", Keys::AttackRIB},
    {"Destroyer", Keys::Destroyer},
    {"SiegeDestroyer", Keys::SiegeDestroyer},
    {"Archon", Keys::Ruvori},
    {"GlassCannoneer", Keys::GlassCannoneer},
    {"GunBoat", Keys::GunBoat},
    {"Turtle", Keys::Turtle},
};

}  // namespace

// The string is static, so the returned pointer stays valid after the call. Each name is followed
// by a space, the last one too, so no name may contain a space.
const char* NamesOf(ShipDeathKind) {
  static const std::string names = [] {
    std::string all;
    for (const Row& row : Rows) all.append(row.name).append(" ");
    return all;
  }();
  return names.c_str();
}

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

  // Searched on the first activation and kept for later ones, because a pooled wreck is used
  // again.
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
  // Tested before the time is added, so the frame that passes 0.48 s still paints the full soot.
  // At 0.28 s, progress is 0.2 / 0.4 = 0.5; before 0.08 s it is negative and clamped to 0.
  const bool wasBlack = _burnsForS >= beginsAfterS + lastsForS;
  if (wasBlack) return;
  _burnsForS += deltaTime;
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
  // Hidden before the event is raised, so a listener that activates the wreck again at once
  // doesn't have it switched off afterwards.
  GameObject().SetActive(false);
  _deactivated.Raise();
}

ShipDeathPoolProvider::ShipDeathPoolProvider(IPrefabFactory& prefabFactory) {
  for (const Row& row : Rows) {
    // The lambda keeps references: the row is static, but the factory must live as long as the
    // pools can create wrecks.
    _pools.push_back(std::make_unique<Pool<ShipDeath, Vector2>>([&prefabFactory, &row]() -> ShipDeath& {
      SceneObject& death = prefabFactory.Create(row.key);
      death.SetActive(false);
      return death.Get<ShipDeath>();
    }));
  }
}

ShipDeathPoolProvider* MakeShipDeathPoolProvider(Scene& scene, IPrefabFactory& prefabFactory) {
  return &scene.Make<ShipDeathPoolProvider>(prefabFactory);
}

}  // namespace warfleet::battle
