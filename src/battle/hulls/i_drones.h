// The drone economy: consumers request some of a cruiser's drones, and the manager distributes them.
#pragma once

#include "battle/buildables/i_buildable.h"
#include "core/observable.h"
#include "engine/base/event.h"
#include "engine/base/maths.h"

namespace warfleet::battle {

// Describes how drones are shared among the work on a cruiser. A provider hands out a consumer for
// a required number of drones, the manager keeps the consumers by priority and divides the drones
// among them, and each consumer reports changes of its number and state through events. Repairs
// and the visible drones are tied to the same consumers, and the calculator turns drones and time
// into progress.
enum class DroneConsumerState { Active, Focused, Idle, AllFocused };

// Carries both states, so a listener can react to a particular transition without remembering the
// last state itself.
struct DroneStateChangedEventArgs {
  DroneConsumerState OldState;
  DroneConsumerState NewState;
};

class IDroneConsumer {
 public:
  virtual ~IDroneConsumer() = default;
  virtual int NumOfDrones() const = 0;
  virtual void SetNumOfDrones(int numOfDrones) = 0;
  virtual int NumOfDronesRequired() const = 0;
  virtual int NumOfSpareDrones() const = 0;
  virtual DroneConsumerState State() const = 0;
  virtual const Event<DroneNumChangedEventArgs>& DroneNumChanged() const = 0;
  virtual const Event<DroneStateChangedEventArgs>& DroneStateChanged() const = 0;
};

class IDroneManager {
 public:
  virtual ~IDroneManager() = default;
  virtual int NumOfDrones() const = 0;
  virtual void SetNumOfDrones(int numOfDrones) = 0;
  virtual const ObservableCollection<IDroneConsumer*>& DroneConsumers() const = 0;  // highest priority first
  virtual const Event<DroneNumChangedEventArgs>& DroneNumChanged() const = 0;
  // Takes a number rather than a consumer, so it can be asked before any consumer has been
  // requested.
  virtual bool CanSupportDroneConsumer(int numOfDronesRequired) const = 0;
  virtual bool HasDroneConsumer(const IDroneConsumer& consumer) const = 0;
  virtual void AddDroneConsumer(IDroneConsumer& consumer) = 0;
  virtual void RemoveDroneConsumer(IDroneConsumer& consumer) = 0;
  virtual void ToggleDroneConsumerFocus(IDroneConsumer& consumer) = 0;
};

// A consumer is requested, activated and finally released. Because the first two are separate
// calls, the caller can subscribe to the consumer's events before it is activated.
class IDroneConsumerProvider {
 public:
  virtual ~IDroneConsumerProvider() = default;
  virtual IDroneConsumer& RequestDroneConsumer(int numOfDronesRequired) = 0;
  virtual void ActivateDroneConsumer(IDroneConsumer& consumer) = 0;
  virtual void ReleaseDroneConsumer(IDroneConsumer& consumer) = 0;
};

class IDroneFocuser {
 public:
  virtual ~IDroneFocuser() = default;
  virtual const Event<>& PlayerTriggeredRepair() const = 0;
  // Unlike the manager's method of the same name, this one is told whether the player caused the
  // change.
  virtual void ToggleDroneConsumerFocus(IDroneConsumer& consumer, bool isTriggeredByPlayer) = 0;
};

// Shows drones working in one place, until it is disposed.
class IDroneFeedback {
 public:
  virtual ~IDroneFeedback() = default;
  // A pointer, because CreateDummyFeedback makes feedback without being given a consumer. Check it
  // for null.
  virtual IDroneConsumer* DroneConsumer() const = 0;
  virtual void DisposeManagedState() = 0;
};

class IDroneFeedbackFactory {
 public:
  virtual ~IDroneFeedbackFactory() = default;
  virtual IDroneFeedback& CreateFeedback(IDroneConsumer& consumer, Vector2 position, Vector2 size) = 0;
  virtual IDroneFeedback& CreateDummyFeedback() = 0;
};

class IRepairManager {
 public:
  virtual ~IRepairManager() = default;
  virtual void Repair(float deltaTimeInS) = 0;
  // Returns a reference and so has no way to say that there is none. Ask only for a repairable
  // that this manager looks after.
  virtual IDroneConsumer& GetDroneConsumer(const IRepairable& repairable) const = 0;
  virtual int NumOfDrones() const = 0;  // drones that are currently repairing
  virtual void RemoveCruiser() = 0;
  virtual void DisposeManagedState() = 0;
};

// Calculates how much work drones do on a buildable in one frame, in drone-seconds.
class IBuildProgressCalculator {
 public:
  virtual ~IBuildProgressCalculator() = default;
  // Before any boosts, 4 drones that work for 0.5 seconds do 2 drone-seconds.
  virtual float CalculateBuildProgressInDroneS(const IBuildable& buildableUnderConstruction, float deltaTime) const = 0;
};

}  // namespace warfleet::battle
