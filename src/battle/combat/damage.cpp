#include "battle/combat/damage.h"

#include "battle/combat/target_chain.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

void ApplyAreaOfEffectDamage(Physics& physics, const IDamageStats& stats, Vector2 collisionPoint, ITarget* damageSource,
                             const ITargetFilter* filter, bool addsUp) {
  // Rockets in flight are spared, because the first rocket of a salvo would destroy the others.
  constexpr LayerMask damagedLayers = Layer::Targets & ~MaskOf(Layer::Rockets);
  // Damage may trigger another explosion within this one, so each nesting depth has its own lists. The lists are static
  // to reuse their memory.
  struct Lists {
    std::vector<Collider*> colliders;
    std::vector<ITarget*> targets;
  };
  static std::vector<std::unique_ptr<Lists>> lists;
  static size_t depth = 0;
  if (lists.size() <= depth) lists.push_back(std::make_unique<Lists>());
  Lists& own = *lists[depth];
  const struct DepthGuard {
    DepthGuard() { ++depth; }
    ~DepthGuard() { --depth; }
  } depthGuard;

  own.targets.clear();
  const auto gather = [&](float radius) {
    own.colliders.clear();
    if (radius > 0) physics.FindInCircle(collisionPoint, radius, damagedLayers, own.colliders);
    for (const Collider* collider : own.colliders) {
      ITarget* const target = TargetOf(*collider);
      if (!target || target->IsDestroyed() || (filter && !filter->IsMatch(*target))) continue;
      if (target == damageSource) continue;  // spares a bomber whose bomb hits a shield directly below it
      if (addsUp || std::find(own.targets.begin(), own.targets.end(), target) == own.targets.end())
        own.targets.push_back(target);
    }
  };
  gather(stats.DamageRadiusInM());
  const size_t numOfPrimary = own.targets.size();
  gather(stats.SecondaryRadiusInM());
  for (size_t i = 0; i < own.targets.size(); ++i) {
    if (own.targets[i]->IsDestroyed()) continue;
    own.targets[i]->TakeDamage(i < numOfPrimary ? stats.Damage() : stats.SecondaryDamage(), damageSource);
  }
}

}  // namespace warfleet::battle
