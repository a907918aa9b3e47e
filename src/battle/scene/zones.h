// The edges of the battle: the sea, and where things are out of play.
#pragma once

#include "engine/scene_object.h"

namespace warfleet::battle {

class ParticleSystemGroup;

// Takes whatever flies or sails into it out of play: shells that missed go back to their pool.
class Remover final : public Component {
 public:
  void OnTriggerEnter(Collider& other) override;
};

// The uppermost water. Shells that miss throw up a column of it, and are gone when they have passed through. Aircraft bring
// their own splash.
class WaterSurface final : public Component {
 public:
  void OnCreated() override;
  void OnTriggerEnter(Collider& other) override;
  void OnTriggerExit(Collider& other) override;

 private:
  std::vector<ParticleSystemGroup*> _splashes;  // taken in turns
  size_t _next = 0;
};

}  // namespace warfleet::battle
