// The services that a cruiser passes to everything that it builds: see factories.h.
#pragma once

#include "battle/factories.h"

namespace warfleet::battle {

// The getters are const yet hand out mutable services, so a caller with a const reference can
// still change what they return.
class IRankedTargetTracker;

// The pointer members have no default value, so the constructor must set each of them before a
// getter dereferences it. There is no destructor here that deletes them.
class CruiserSpecificFactories final : public ICruiserSpecificFactories {
 public:
  CruiserSpecificFactories(IFactoryProvider& factoryProvider, ICruiser& parentCruiser, ICruiser& enemyCruiser,
                           IRankedTargetTracker& userChosenTargetTracker, Faction faction);
  battle::AircraftProvider& AircraftProvider() const override { return *_aircraftProvider; }
  IPrioritisedSoundPlayer& BuildableEffectsSoundPlayer() const override { return _buildableEffectsSoundPlayer; }
  IDroneFeedbackFactory& DroneFeedbackFactory() const override { return *_droneFeedbackFactory; }
  battle::GlobalBoostProviders& GlobalBoostProviders() const override { return _globalBoostProviders; }
  ITurretStatsFactory& TurretStatsFactory() const override { return *_turretStatsFactory; }
  CruiserTargetFactoriesProvider& Targets() const override { return *_targets; }

 private:
  battle::AircraftProvider* _aircraftProvider;
  // Held by value, so each cruiser has boosts of its own. It is mutable because the const getter
  // returns a non-const reference, through which Cruiser::ApplyPerk adds providers.
  mutable battle::GlobalBoostProviders _globalBoostProviders;
  ITurretStatsFactory* _turretStatsFactory;
  IPrioritisedSoundPlayer& _buildableEffectsSoundPlayer;
  CruiserTargetFactoriesProvider* _targets;
  IDroneFeedbackFactory* _droneFeedbackFactory;
};

}  // namespace warfleet::battle
