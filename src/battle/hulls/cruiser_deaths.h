// The end of a cruiser, and with it of the battle.
#pragma once

#include "battle/combat/effects.h"
#include "battle/hulls/i_cruiser.h"

namespace warfleet::battle {

class Cruiser;
struct BattleRules;

struct CruiserDestroyedEventArgs {
  bool WasPlayerVictory;
};

class ICruiserDestroyedMonitor {
 public:
  virtual ~ICruiserDestroyedMonitor() = default;
  virtual const Event<CruiserDestroyedEventArgs>& CruiserDestroyed() const = 0;
};

// Tells who has won, once: what happens to the victor afterwards does not count.
class CruiserDestroyedMonitor final : public ICruiserDestroyedMonitor, public Listener {
 public:
  CruiserDestroyedMonitor(ICruiser& playerCruiser, ICruiser& enemyCruiser);
  const Event<CruiserDestroyedEventArgs>& CruiserDestroyed() const override { return _cruiserDestroyed; }

 private:
  Event<CruiserDestroyedEventArgs> _cruiserDestroyed;
};

// Gives them the pieces into which the cruiser breaks, from the stern to the bow, and puts each where it was on her.
void ShowWrecks(const Cruiser& cruiser, const std::vector<SpriteRenderer*>& wrecks);

// The hull bursts, breaks into its wrecks and goes down. Made when the battle begins, shown when its cruiser is
// destroyed.
class CruiserDeathExplosion final : public ExplosionController {
 public:
  void AddFields(Fields& fields) override;
  IExplosion& Initialise(const Cruiser& cruiser);
  void Activate(const Vector2& position) override;
  void ApplyBodykitWreck(int bodykit);  // the wrecks wear the paint that the cruiser wore

 private:
  std::vector<SpriteRenderer*> wreckRenders;  // from the stern to the bow
  Animator* _sinking = nullptr;
};

class CruiserDeathManager final : public Listener {
 public:
  CruiserDeathManager(Cruiser& playerCruiser, Cruiser& enemyCruiser, const BattleRules& rules);

 private:
  void PrepareDeath(Cruiser& cruiser, Faction faction, const BattleRules& rules);
};

}  // namespace warfleet::battle
