// Units: ships, aircraft and satellites. Most come from factories, which keep building the same kind.
#pragma once

#include "battle/buildables/i_boosts.h"
#include "battle/buildables/i_building.h"

namespace warfleet::battle {

class IDroneConsumerProvider;

// Anything that is removed when it leaves the battle area.
class IRemovable {
 public:
  virtual ~IRemovable() = default;
  virtual void RemoveFromScene() = 0;
};

class IUnit : public virtual IBuildable, public virtual IRemovable {
 public:
  virtual UnitCategory Category() const = 0;
  virtual void SetDroneConsumerProvider(IDroneConsumerProvider& provider) = 0;
  virtual Direction FacingDirection() const = 0;
  virtual float MaxVelocityInMPerS() const = 0;
  virtual bool IsUltra() const = 0;
  virtual void AddBuildRateBoostProviders(BoostProviders& providers) = 0;
  virtual float YSpawnOffset() const = 0;
  virtual void Activate(const BuildableActivationArgs& args) = 0;
};

class IBasicMover {
 public:
  virtual ~IBasicMover() = default;
  virtual bool IsMoving() const = 0;
  virtual void StartMoving() = 0;
  virtual void StopMoving() = 0;
};

class IShip : public virtual IUnit, public virtual IBasicMover {
 public:
  virtual float OptimalArmamentRangeInM() const = 0;
  virtual bool KeepDistanceFromEnemyCruiser() const = 0;
  // Makes the ship sail on for a moment, even if the enemy cruiser is in range, to make room for friendly ships.
  virtual void GiveWay() = 0;
  virtual void DisableMovement() = 0;  // until the ship is reused from its pool; also silences its guns
};

struct UnitStartedEventArgs {
  IUnit& StartedUnit;
};
struct UnitCompletedEventArgs {
  IUnit& CompletedUnit;
};

class IFactory;

}  // namespace warfleet::battle
