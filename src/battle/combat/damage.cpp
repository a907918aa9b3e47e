#include "battle/combat/damage.h"

#include "battle/combat/target_chain.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

namespace {

struct Lists {
  std::vector<Collider*> colliders;
  std::vector<ITarget*> targets;
};

// Lends an explosion its lists, which are kept to reuse their memory. Damage may trigger another explosion within this
// one, so each nesting depth has its own lists.
class BorrowedLists {
 public:
  BorrowedLists() {
    if (_all.size() <= _depth) _all.push_back(std::make_unique<Lists>());
    _lists = _all[_depth].get();
    ++_depth;
  }
  ~BorrowedLists() { --_depth; }
  BorrowedLists(const BorrowedLists&) = delete;
  BorrowedLists& operator=(const BorrowedLists&) = delete;
  Lists& Get() const { return *_lists; }

 private:
  static inline std::vector<std::unique_ptr<Lists>> _all;
  static inline size_t _depth = 0;
  Lists* _lists;
};

}  // namespace

void ApplyAreaOfEffectDamage(Physics& physics, const IDamageStats& stats, Vector2 collisionPoint, ITarget* damageSource,
                             const ITargetFilter* filter, bool addsUp) {
  // Rockets in flight are spared, because the first rocket of a salvo would destroy the others.
  constexpr LayerMask damagedLayers = Layer::Targets & ~MaskOf(Layer::Rockets);
  const BorrowedLists lists;
  auto& [colliders, targets] = lists.Get();
  targets.clear();

  const auto addTargetsWithin = [&](float radius) {
    if (radius <= 0) return;
    physics.FindInCircle(collisionPoint, radius, damagedLayers, colliders);
    for (const Collider* collider : colliders) {
      ITarget* const target = TargetOf(*collider);
      if (!target || target->IsDestroyed()) continue;
      if (filter && !filter->IsMatch(*target)) continue;
      if (target == damageSource) continue;  // spares a bomber whose bomb hits a shield directly below it
      const bool mayBeAdded = addsUp || std::find(targets.begin(), targets.end(), target) == targets.end();
      if (mayBeAdded) targets.push_back(target);
    }
  };
  addTargetsWithin(stats.DamageRadiusInM());
  const size_t numOfPrimaryTargets = targets.size();
  addTargetsWithin(stats.SecondaryRadiusInM());

  for (size_t i = 0; i < targets.size(); ++i) {
    if (targets[i]->IsDestroyed()) continue;  // by the damage to another target
    const float damage = i < numOfPrimaryTargets ? stats.Damage() : stats.SecondaryDamage();
    targets[i]->TakeDamage(damage, damageSource);
  }
}

}  // namespace warfleet::battle
