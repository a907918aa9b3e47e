// Where things are out of play.
#pragma once

#include "engine/objects/scene_object.h"

namespace warfleet::battle {

// Takes whatever flies or sails into it out of play.
class Remover final : public Component {
 public:
  void OnCreated() override;
  void OnTriggerEnter(Collider& other) override;
};

}  // namespace warfleet::battle
