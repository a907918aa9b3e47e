/*
 * Reports which side won when a cruiser is destroyed, and shows the hull breaking up.
 * CruiserDeathManager prepares the explosion of each cruiser that has a death prefab ahead of
 * time: it clones the prefab, paints it and fills in the wrecks, then waits for Destroyed to
 * activate it. CruiserDestroyedMonitor listens to the same events separately and turns the first
 * one into a result.
 */
#include "battle/hulls/cruiser_deaths.h"

#include "battle/battle_context.h"
#include "battle/hulls/bodykits.h"
#include "engine/drawing/animation.h"
#include "engine/drawing/sprites.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<CruiserDeathExplosion> registered;

CruiserDestroyedMonitor::CruiserDestroyedMonitor(ICruiser& playerCruiser, ICruiser& enemyCruiser) {
  const auto report = [this](bool wasPlayerVictory) {
    // Comes before the event is raised, so a handler that destroys the other cruiser cannot cause
    // a second result.
    StopListening();
    _cruiserDestroyed.Raise({wasPlayerVictory});
  };
  Listen(playerCruiser.Destroyed(), [report] { report(/*wasPlayerVictory=*/false); });
  Listen(enemyCruiser.Destroyed(), [report] { report(/*wasPlayerVictory=*/true); });
}

void CruiserDeathExplosion::AddFields(Fields& fields) {
  ExplosionController::AddFields(fields);
  fields.Add("wreckRenders", wreckRenders);
  fields.Add("sinking", _sinking).Child(".");
}

// Returns the name of a hull or ship without "hull-" or "ship-".
static std::string NameOf(const Picture& ship) { return ship.name.substr(ship.name.find('-') + 1); }

// The determinant is the factor by which areas grow, so its root is the scale of lengths. A
// mirrored object doubled in size has the determinant -4, and abs makes that 2.
static float ScaleOf(const Affine& change) { return std::sqrt(std::abs(change.Determinant())); }

void ShowWrecks(const Cruiser& cruiser, const std::vector<SpriteRenderer*>& wrecks) {
  const Picture* const ship = cruiser.VisibleSprite();
  if (!ship) return;
  const Affine toCruiser = cruiser.GameObject().ToWorld().Inverse() * cruiser.VisibleObject().ToWorld();
  const float scale = ScaleOf(toCruiser);  // 1, unless a boss's great ship is scaled

  for (size_t i = 0; i < wrecks.size(); ++i) {
    const std::string number = std::to_string(i);
    const Vector2* const place = ship->FindPoint("wreck-" + number);
    // A wreck without a point on the ship keeps its picture and place.
    if (!place) continue;
    SceneObject& wreck = wrecks[i]->GameObject();
    // For a ship picture "hull-x", wreck 1 gets "wreck-x-1".
    wrecks[i]->sprite = pictures::Find("wreck-" + NameOf(*ship) + "-" + number);
    wreck.at = toCruiser.Point(*place);
    wreck.scale = {scale, scale};
  }
}

IExplosion& CruiserDeathExplosion::Initialise(const Cruiser& cruiser) {
  ExplosionController::Initialise();
  ShowWrecks(cruiser, wreckRenders);
  return *this;
}

void CruiserDeathExplosion::Activate(const Vector2& position) {
  ExplosionController::Activate(position);
  // Plays the animator's first state whatever its name, so there must be at least one.
  _sinking->Play(_sinking->states.front().name);
}

void CruiserDeathExplosion::ApplyBodykitWreck(int index) {
  const Bodykit* const bodykit = FindBodykit(index);
  if (!bodykit) return;
  for (SpriteRenderer* wreck : wreckRenders) wreck->paint.look = bodykit->look;
}

CruiserDeathManager::CruiserDeathManager(Cruiser& playerCruiser, Cruiser& enemyCruiser, const BattleRules& rules) {
  PrepareDeath(playerCruiser, Faction::Blues, rules);
  PrepareDeath(enemyCruiser, Faction::Reds, rules);
}

void CruiserDeathManager::PrepareDeath(Cruiser& cruiser, Faction faction, const BattleRules& rules) {
  if (!cruiser.DeathPrefab()) return;
  SceneObject& object = Templates::Clone(*cruiser.DeathPrefab().root, cruiser.GetScene());
  object.mirrored = cruiser.GameObject().mirrored;
  object.Get<PaintBelow>().paint.look = LookOf(faction);

  auto& death = object.Get<CruiserDeathExplosion>();
  const int bodykitIndex = rules.Of(faction).bodykit;
  const Bodykit* const bodykit = FindBodykit(bodykitIndex);
  // The chosen bodykit may belong to another type of hull, and its look is then not used.
  const bool fits = bodykit && bodykit->cruiserType == cruiser.GetHullType();
  if (fits) death.ApplyBodykitWreck(bodykitIndex);
  IExplosion& explosion = death.Initialise(cruiser);
  // The position is read on destruction, not now. The listener holds references, so the cruiser
  // and the explosion must exist for as long as it listens.
  Listen(cruiser.Destroyed(), [&cruiser, &explosion] { explosion.Activate(cruiser.Position()); });
}

}  // namespace warfleet::battle
