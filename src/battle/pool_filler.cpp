/*
 * Fills the pools in two steps. Begin goes through the tables below and the units of each side,
 * and Want puts one object into each pool at once and queues the rest in _wanted. FillUp then
 * works through that queue as a coroutine, with a pause before each object, so the cost is spread
 * over many frames. The queued callbacks refer to the pools, so the pools must exist until the
 * queue is done.
 */
#include "battle/pool_filler.h"

#include "battle/buildables/units/unit.h"
#include "battle/buildables/variants.h"
#include "battle/combat/effects.h"
#include "battle/combat/projectiles.h"
#include "battle/combat/ship_deaths.h"
#include "battle/factories.h"
#include "battle/hulls/visible_drones.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<PoolFiller> registered;

template <class Kind>
struct Number {
  Kind kind;
  int number;
};

// Each number is the total for its kind, including the object that Want adds at once.
// TinyBulletImpact with 40 gets 1 immediately and 39 from the queue. Together the explosions leave
// 182 objects to the queue and the projectiles 115, so at 0.1 s each a simulating device needs
// about 30 seconds to finish.
constexpr Number<ExplosionKind> Explosions[] = {
    {ExplosionKind::TinyBulletImpact, 40},
    {ExplosionKind::HighCalibreBulletImpact, 40},
    {ExplosionKind::BulletImpact, 40},
    {ExplosionKind::SmallSplash, 20},
    {ExplosionKind::Splash, 7},
    {ExplosionKind::LargeSplash, 3},
    {ExplosionKind::Bomb, 10},
    {ExplosionKind::Flak, 10},
    {ExplosionKind::Small, 5},
    {ExplosionKind::Medium, 5},
    {ExplosionKind::Large, 5},
    {ExplosionKind::NovaShellImpact, 5},
    {ExplosionKind::RocketShellImpact, 5},
    {ExplosionKind::Huge, 1},
};
constexpr Number<ProjectileKind> Projectiles[] = {
    {ProjectileKind::Bullet, 20},      {ProjectileKind::HighCalibreBullet, 20},
    {ProjectileKind::TinyBullet, 20},  {ProjectileKind::FlakBullet, 20},
    {ProjectileKind::ShellSmall, 5},   {ProjectileKind::ShellLarge, 2},
    {ProjectileKind::NovaShell, 2},    {ProjectileKind::RocketShell, 2},
    {ProjectileKind::Bomb, 10},        {ProjectileKind::StratBomb, 10},
    {ProjectileKind::Rocket, 3},       {ProjectileKind::RocketSmall, 3},
    {ProjectileKind::MissileSmall, 6}, {ProjectileKind::MissileMedium, 6},
    {ProjectileKind::MissileLarge, 1}, {ProjectileKind::MissileSmart, 1},
};
constexpr int Drones = 32;

// Creates the first item immediately. FillUp creates the others while the battle runs.
template <class TPool>
void PoolFiller::Want(TPool& pool, int number) {
  // A number of 1 is settled here and leaves no entry in the queue.
  pool.AddCapacity(1);
  if (number > 1) _wanted.push_back({[&pool] { pool.AddCapacity(1); }, number - 1});
}

void PoolFiller::Begin(IFactoryProvider& factoryProvider) {
  IPoolProviders& pools = factoryProvider.PoolProviders();
  pools.DronePool().AddCapacity(Drones);
  for (const auto& [kind, number] : Explosions) Want(pools.ExplosionPoolProvider().GetPool(kind), number);
  for (const auto& pool : pools.ShipDeathPoolProvider().AllPools()) Want(*pool, 1);
  if (GetScene().Simulates()) {
    for (const auto& [kind, number] : Projectiles) Want(pools.ProjectilePoolProvider().GetPool(kind), number);
    for (const SideSetup& side : factoryProvider.Context().rules.sides) WantUnits(side, factoryProvider);
  }
  // Must come after the last Want, because FillUp holds a reference into _wanted during its
  // pauses, and a later push_back could move the entries.
  FillUp();
}

void PoolFiller::WantUnits(const SideSetup& side, IFactoryProvider& factoryProvider) {
  UnitPoolProvider& pools = factoryProvider.PoolProviders().UnitPoolProvider();
  for (const data::UnitKey& key : side.units) {
    // The pool depends on the variant that this side chose as well as on the unit, so both sides
    // are gone through separately.
    const IBuildableWrapper<IUnit>& unit = factoryProvider.PrefabFactory().GetUnitWrapperPrefab(key);
    Want(pools.GetPool(unit, ChosenVariantIndex(side, unit.Buildable())), 1);
  }
}

Task<> PoolFiller::FillUp() {
  constexpr float pauseInS = 0.1f;
  for (Wanted& wanted : _wanted) {
    for (; wanted.number > 0; --wanted.number) {
      // Pauses before making the object, so nothing from the queue is added in the same frame as
      // the first objects from Begin.
      co_await GetScene().Seconds(*this, pauseInS);
      wanted.makeOne();
    }
  }
}

}  // namespace warfleet::battle
