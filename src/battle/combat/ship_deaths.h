// Shows ships sinking.
#pragma once

#include "battle/buildables/i_target.h"
#include "core/pool.h"
#include "engine/objects/scene_object.h"
#include "engine/objects/templates.h"

namespace warfleet {
class Animator;
}

namespace warfleet::battle {

class IParticleSystemGroup;
class IPrefabFactory;

// The number of a row in the table of ship deaths (ship_deaths.cpp). The first row is the default.
enum class ShipDeathKind {};
const char* NamesOf(ShipDeathKind);

// A wreck that breaks apart and sinks at its ship's last position. Its animation calls the operation "Done" when the
// wreck has disappeared under water.
class ShipDeath final : public Component, public virtual IPictured {
 public:
  void AddFields(Fields& fields) override;
  void Activate(const Vector2& position) { Activate(position, Faction::Blues); }
  void Activate(const Vector2& position, Faction faction);
  const Event<>& Deactivated() const { return _deactivated; }
  void ShowFrame(float deltaTime) override;
  const Picture* ShownPicture() const override { return ship; }

 private:
  void Done();
  const Picture* ship = nullptr;  // the intact ship; the points in this picture position the parts of the wreck
  Animator* _sinkingAnimation = nullptr;
  void Blacken(float fraction);
  std::vector<IParticleSystemGroup*> _effects;
  std::vector<SpriteRenderer*> _drawings;
  float _burnsForS = 0;
  Event<> _deactivated;
};

class ShipDeathPoolProvider final {
 public:
  explicit ShipDeathPoolProvider(IPrefabFactory& prefabFactory);
  Pool<ShipDeath, Vector2>& GetPool(ShipDeathKind kind) const { return *_pools[static_cast<size_t>(kind)]; }
  const std::vector<std::unique_ptr<Pool<ShipDeath, Vector2>>>& AllPools() const { return _pools; }

 private:
  std::vector<std::unique_ptr<Pool<ShipDeath, Vector2>>> _pools;
};

}  // namespace warfleet::battle
