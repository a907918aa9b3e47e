// The visible drones around the buildables that they work on, and the sounds that report on a cruiser's drones.
#pragma once

#include "battle/hulls/i_drones.h"
#include "core/pool.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class AudioSource;
class Animator;
class IDebouncer;
class IPrioritisedSoundPlayer;
}  // namespace warfleet

namespace warfleet::battle {

class IPrefabFactory;

// What a drone needs to know each time it is taken from the pool.
struct DroneActivationArgs {
  Vector2 Position;
  // The type is qualified because the member has the same name and would otherwise hide it.
  battle::Faction Faction;
};

// One visible drone, which is reused. Activate places it and gives it a side, and Deactivate hides
// it without destroying it, so a drone can serve many consumers in turn.
class DroneController final : public Component, public IPoolable<DroneActivationArgs> {
 public:
  void AddFields(Fields& fields) override;
  void Activate(const DroneActivationArgs& args) override;
  void Deactivate();
  battle::Faction GetFaction() const { return _faction; }
  const Event<>& Activated() const { return _activated; }
  const Event<>& Deactivated() const override { return _deactivated; }

 private:
  Animator* _animation = nullptr;
  // The initial value has no meaning for the counts, because Activate replaces it before Activated
  // is raised.
  battle::Faction _faction = battle::Faction::Blues;
  Event<> _activated, _deactivated;
};

struct DroneCreatedEventArgs {
  DroneController& Drone;
};

// Makes drones for the pool and announces each new one, so that others can subscribe to its events
// without knowing the pool.
class DroneFactory final : public IPoolableFactory<DroneController, DroneActivationArgs> {
 public:
  explicit DroneFactory(IPrefabFactory& prefabFactory) : _prefabFactory(prefabFactory) {}
  DroneController& CreateItem() override;
  const Event<DroneCreatedEventArgs>& DroneCreated() const { return _droneCreated; }

 private:
  IPrefabFactory& _prefabFactory;
  Event<DroneCreatedEventArgs> _droneCreated;
};

// Counts the drones at work on each side.
class IDroneMonitor {
 public:
  virtual ~IDroneMonitor() = default;
  virtual int NumOfActiveDrones(Faction faction) const = 0;
  virtual const ObservableValue<bool>& HasActiveDrones(Faction faction) const = 0;
};

// Keeps its counts by listening to every drone that the factory creates after this object was
// constructed.
class DroneMonitor final : public IDroneMonitor, public Listener {
 public:
  explicit DroneMonitor(DroneFactory& droneFactory);
  // The faction serves as an index, so its values must be 0 and 1 to fit the arrays of two.
  int NumOfActiveDrones(Faction faction) const override { return _numOfActiveDrones[static_cast<int>(faction)]; }
  const ObservableValue<bool>& HasActiveDrones(Faction faction) const override {
    return _hasActiveDrones[static_cast<int>(faction)];
  }

 private:
  void Count(Faction faction, int change);
  int _numOfActiveDrones[2] = {0, 0};
  // Derived from the counts and set only in Count, so that the two can't disagree once it returns.
  ObservableValue<bool> _hasActiveDrones[2];
};

// Defined in the source file. The declaration is enough here, since the factory's list holds only
// pointers.
class DroneFeedback;

// Hands out feedbacks for one side. A feedback returns to the idle list when it is disposed of, so
// callers must not use it afterwards: it may already belong to another consumer.
class DroneFeedbackFactory final : public IDroneFeedbackFactory {
 public:
  DroneFeedbackFactory(Pool<DroneController, DroneActivationArgs>& dronePool, Faction faction, Scene& scene)
      : _dronePool(dronePool), _faction(faction), _scene(scene) {}
  IDroneFeedback& CreateFeedback(IDroneConsumer& consumer, Vector2 position, Vector2 size) override;
  IDroneFeedback& CreateDummyFeedback() override;

 private:
  Pool<DroneController, DroneActivationArgs>& _dronePool;
  const Faction _faction;
  Scene& _scene;
  std::vector<DroneFeedback*> _idle;  // reused, because every unit under construction needs one
};

// Plays a whirr when drones begin to work, and in a match also when they stop.
class DroneSoundFeedbackInitialiser final : public Component {
 public:
  void AddFields(Fields& fields) override;
  // The observable is kept by reference in the handler, so it must live as long as the
  // subscription.
  void Initialise(const ObservableValue<bool>& parentCruiserHasActiveDrones, bool isEndHeard = false);
  void SimulateFrame(float deltaTime) override;
  const Event<>& Played() const { return _played; }
  void Play();

 private:
  // Set when the observed value changes and cleared by the next SimulateFrame, which plays the
  // sound.
  bool _isDue = false;
  Event<> _played;
  AudioSource* _audioSource = nullptr;
};

class IDroneManagerMonitor {
 public:
  virtual ~IDroneManagerMonitor() = default;
  // Gives the result of the last check, so it can lag behind the consumers' states for a moment.
  virtual bool AreDronesIdle() const = 0;
  virtual const Event<>& DroneNumIncreased() const = 0;
  virtual const Event<>& IdleDronesStarted() const = 0;
  virtual const Event<>& IdleDronesEnded() const = 0;
};

// Checks a moment after each change whether all drones are idle.
class DroneManagerMonitor final : public IDroneManagerMonitor, public Listener, public TaskOwner {
 public:
  DroneManagerMonitor(IDroneManager& droneManager, Scene& scene);
  bool AreDronesIdle() const override { return _areDronesIdle; }
  const Event<>& DroneNumIncreased() const override { return _droneNumIncreased; }
  const Event<>& IdleDronesStarted() const override { return _idleDronesStarted; }
  const Event<>& IdleDronesEnded() const override { return _idleDronesEnded; }

 private:
  void CheckLater();
  void Check();
  IDroneManager& _droneManager;
  Scene& _scene;
  // Starts with the manager's number at construction, so drones that exist by then don't count as
  // an increase.
  int _previousNumOfDrones;
  // Starts as false, so IdleDronesStarted is raised if the first check finds all drones idle.
  bool _areDronesIdle = false;
  Event<> _droneNumIncreased, _idleDronesStarted, _idleDronesEnded;
};

// Has no fields of its own: the handlers made in the constructor do the work. They refer to the
// sound player and the debouncer, which must outlive them.
class DroneEventSoundPlayer final : public Listener {
 public:
  DroneEventSoundPlayer(const IDroneManagerMonitor& monitor, IPrioritisedSoundPlayer& soundPlayer,
                        IDebouncer& idleDronesDebouncer);
};

}  // namespace warfleet::battle
