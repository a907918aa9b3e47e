// The families of battle services, each made by the folder that knows it. FactoryProvider joins them.
#pragma once

#include "battle/factories.h"

namespace warfleet::battle {

class IRankedTargetTracker;
class IUpdater;
class ITargetIndicator;
class IUserChosenTargetHelper;

// Combat.
ITargetPositionPredictorFactory* MakeTargetPositionPredictorFactory(Scene& scene);
IMovementControllerFactory* MakeMovementControllerFactory(Scene& scene);
IFlightPointsProviderFactory* MakeFlightPointsProviderFactory(BattleContext& context);
ExplosionPoolProvider* MakeExplosionPoolProvider(Scene& scene, IPrefabFactory& prefabFactory);
ShipDeathPoolProvider* MakeShipDeathPoolProvider(Scene& scene, IPrefabFactory& prefabFactory);
ProjectilePoolProvider* MakeProjectilePoolProvider(Scene& scene, IFactoryProvider& factoryProvider);

// The target that a side's player has chosen, and what tells his cruiser of it.
struct UserChosenTarget {
  IUserChosenTargetHelper& helper;
  IRankedTargetTracker& tracker;
};
UserChosenTarget MakeUserChosenTarget(Scene& scene, IPrioritisedSoundPlayer& soundPlayer,
                                      ITargetIndicator* targetIndicator = nullptr);

// Turrets.
ITurretStatsFactory* MakeTurretStatsFactory(Scene& scene, IBoostFactory& boostFactory,
                                            GlobalBoostProviders& globalBoostProviders);
// Units.
Airspace* MakeAirspace(Scene& scene, IUpdater& perFrameUpdater);
UnitPoolProvider* MakeUnitPoolProvider(Scene& scene, IUIManager& uiManager, IFactoryProvider& factoryProvider);

}  // namespace warfleet::battle
