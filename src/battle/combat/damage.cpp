#include "battle/combat/damage.h"

#include "battle/combat/target_chain.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

namespace {

struct Hit {
  ITarget* target;
  float damage;
};

struct Lists {
  std::vector<Collider*> colliders;
  std::vector<Hit> hits;
};

// Lends lists to an explosion, so that all explosions reuse the same memory. The damage of one explosion may set off
// another before the first is finished, so each nesting depth has its own lists.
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

// The damage's own source is spared, for example a bomber whose bomb hits a shield directly below it.
bool IsExposed(const ITarget* target, const ITarget* damageSource, const ITargetFilter* filter) {
  if (!target || target->IsDestroyed() || target == damageSource) return false;
  return !filter || filter->IsMatch(*target);
}

}  // namespace

void ApplyAreaOfEffectDamage(Physics& physics, const IDamageStats& stats, Vector2 collisionPoint, ITarget* damageSource,
                             const ITargetFilter* filter, bool countsAllHits) {
  // Rockets in flight are spared, because the first rocket of a salvo would destroy the others.
  constexpr LayerMask damagedLayers = Layer::Targets & ~MaskOf(Layer::Rockets);
  const BorrowedLists lists;  // an explosion that this one sets off gets lists of its own
  auto& [colliders, hits] = lists.Get();
  hits.clear();

  const auto addHitsWithin = [&](float radius, float damage) {
    if (radius <= 0) return;
    physics.FindInCircle(collisionPoint, radius, damagedLayers, colliders);
    for (const Collider* collider : colliders) {
      ITarget* const target = TargetOf(*collider);
      const bool isHitAlready = std::ranges::find(hits, target, &Hit::target) != hits.end();
      if (isHitAlready && !countsAllHits) continue;
      if (IsExposed(target, damageSource, filter)) hits.push_back({target, damage});
    }
  };
  addHitsWithin(stats.DamageRadiusInM(), stats.Damage());
  addHitsWithin(stats.SecondaryRadiusInM(), stats.SecondaryDamage());

  for (const auto& [target, damage] : hits) {
    const bool isLost = target->IsDestroyed();  // damage to an earlier target in this loop may have destroyed this one
    if (!isLost) target->TakeDamage(damage, damageSource);
  }
}

}  // namespace warfleet::battle
