// The destruction of a cruiser, which ends the battle.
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

// Reports the winner once. If the winner's cruiser is destroyed afterwards, the result stands.
class CruiserDestroyedMonitor final : public ICruiserDestroyedMonitor, public Listener {
 public:
  CruiserDestroyedMonitor(ICruiser& playerCruiser, ICruiser& enemyCruiser);
  const Event<CruiserDestroyedEventArgs>& CruiserDestroyed() const override { return _cruiserDestroyed; }

 private:
  Event<CruiserDestroyedEventArgs> _cruiserDestroyed;
};

// Gives each wreck the picture of one piece of the cruiser, from stern to bow, and places it where that piece was.
void ShowWrecks(const Cruiser& cruiser, const std::vector<SpriteRenderer*>& wrecks);

// Shows how the hull explodes, breaks into pieces and sinks. Created when the battle begins, and activated when the
// cruiser is destroyed.
class CruiserDeathExplosion final : public ExplosionController {
 public:
  void AddFields(Fields& fields) override;
  IExplosion& Initialise(const Cruiser& cruiser);
  void Activate(const Vector2& position) override;
  void ApplyBodykitWreck(int bodykit);  // paints the wrecks like the cruiser

 private:
  std::vector<SpriteRenderer*> wreckRenders;  // from stern to bow
  Animator* _sinking = nullptr;
};

class CruiserDeathManager final : public Listener {
 public:
  CruiserDeathManager(Cruiser& playerCruiser, Cruiser& enemyCruiser, const BattleRules& rules);

 private:
  void PrepareDeath(Cruiser& cruiser, Faction faction, const BattleRules& rules);
};

}  // namespace warfleet::battle
