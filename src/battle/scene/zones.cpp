#include "battle/scene/zones.h"

#include "battle/combat/projectiles.h"
#include "engine/audio.h"
#include "engine/component_type.h"
#include "engine/physics.h"

namespace warfleet::battle {

static const RegisterComponents<Remover, WaterSurface> registered;

void Remover::OnTriggerEnter(Collider& other) {
  IRemovable* removable = other.GameObject().Find<IRemovable>();
  if (!removable) removable = dynamic_cast<IRemovable*>(TargetOf(other));
  if (removable) removable->RemoveFromScene();
}

void WaterSurface::OnCreated() { _splashes = GameObject().FindAllBelow<ParticleSystemGroup>(); }

void WaterSurface::OnTriggerEnter(Collider& other) {
  const SceneObject& object = other.GameObject();
  if (!object.Find<ProjectileController>()) return;
  ParticleSystemGroup& splash = *_splashes[_next];
  _next = (_next + 1) % _splashes.size();
  SceneObject& place = splash.GameObject();
  place.SetWorldPosition({object.WorldPosition().x, place.WorldPosition().y});
  splash.Play();
  place.Get<AudioSource>().Play();
}

void WaterSurface::OnTriggerExit(Collider& other) {
  ProjectileController* const projectile = other.GameObject().Find<ProjectileController>();
  const bool isBelow = other.GameObject().WorldPosition().y < GameObject().WorldPosition().y;
  if (projectile && isBelow) projectile->EndFlight(FlightEnd::Sunk);
}

}  // namespace warfleet::battle
