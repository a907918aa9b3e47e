// Zones that remove objects from the battle.
#pragma once

#include "engine/objects/scene_object.h"

namespace warfleet::battle {

// Removes every unit and projectile that enters its collider.
class Remover final : public Component {
 public:
  void OnCreated() override;
  void OnTriggerEnter(Collider& other) override;
};

}  // namespace warfleet::battle
