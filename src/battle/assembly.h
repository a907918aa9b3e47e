// Factory functions for the battle's services. Each is implemented in the folder that owns the service.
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

// The helper sets the target that a side's player chooses. The side's weapons read this target from the tracker.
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
