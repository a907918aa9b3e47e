/*
 * Has the collider report targets and projectiles, then removes those that enter it through their
 * IRemovable.
 */
#include "battle/scene/zones.h"

#include "battle/buildables/i_unit.h"
#include "engine/objects/component_type.h"
#include "engine/objects/physics.h"

namespace warfleet::battle {

static const RegisterComponents<Remover> registered;

void Remover::OnCreated() { GameObject().Get<Collider>().reportedLayers = Layer::Targets | MaskOf(Layer::Projectiles); }

void Remover::OnTriggerEnter(Collider& other) {
  IRemovable* removable = other.GameObject().Find<IRemovable>();
  // Tried when the object itself has no IRemovable; a null target stays null through the cast.
  if (!removable) removable = dynamic_cast<IRemovable*>(TargetOf(other));
  if (removable) removable->RemoveFromScene();
}

}  // namespace warfleet::battle
