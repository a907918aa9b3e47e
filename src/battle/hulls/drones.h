// Implements the drone economy: see i_drones.h. Consumers are listed in order of priority. The first one may hold more
// drones than it needs, and is then "focused".
#pragma once

#include "battle/hulls/i_drones.h"
#include "core/sound_keys.h"

namespace warfleet {
class IPrioritisedSoundPlayer;
class Scene;
}  // namespace warfleet

namespace warfleet::battle {

// Holds one consumer's share of the drones. SetNumOfDrones is the one place where the share and
// the state change, and it raises the events for both.
class DroneConsumer final : public IDroneConsumer {
 public:
  DroneConsumer(int numOfDronesRequired, IDroneManager& droneManager);

  int NumOfDrones() const override { return _numOfDrones; }
  void SetNumOfDrones(int numOfDrones) override;  // 0, or at least the required number
  int NumOfDronesRequired() const override { return _numOfDronesRequired; }
  // Negative while the consumer is idle: with 0 of 2 required drones it is -2. DroneManager
  // therefore asks only consumers that are working.
  int NumOfSpareDrones() const override { return _numOfDrones - _numOfDronesRequired; }
  DroneConsumerState State() const override { return _state; }
  const Event<DroneNumChangedEventArgs>& DroneNumChanged() const override { return _droneNumChanged; }
  const Event<DroneStateChangedEventArgs>& DroneStateChanged() const override { return _droneStateChanged; }

 private:
  // Compares with the manager's total first. If 2 drones are required and the total is 6, then 0
  // is Idle, 2 is Active, 4 is Focused and 6 is AllFocused; if the total is 2, then 2 is already
  // AllFocused.
  DroneConsumerState FindState() const;

  IDroneManager& _droneManager;
  const int _numOfDronesRequired;
  int _numOfDrones = 0;
  DroneConsumerState _state = DroneConsumerState::Idle;
  Event<DroneNumChangedEventArgs> _droneNumChanged;
  Event<DroneStateChangedEventArgs> _droneStateChanged;
};

// Divides the drones among the consumers. Each consumer stores its own share, so the unassigned
// drones are worked out as the total minus all shares. Listeners run in the middle of a
// redistribution and may change the list or the shares, so loops that assign drones use a copy of
// the list.
class DroneManager final : public IDroneManager {
 public:
  // On a guest's device, whose scene doesn't simulate, the host decides how many drones each consumer has.
  explicit DroneManager(const Scene* scene = nullptr) : _scene(scene) {}

  int NumOfDrones() const override { return _numOfDrones; }
  void SetNumOfDrones(int numOfDrones) override;
  const ObservableCollection<IDroneConsumer*>& DroneConsumers() const override { return _consumers; }
  const Event<DroneNumChangedEventArgs>& DroneNumChanged() const override { return _droneNumChanged; }
  // Compares with the total, not with the unassigned drones, because drones can be taken from
  // other consumers.
  bool CanSupportDroneConsumer(int numOfDronesRequired) const override { return _numOfDrones >= numOfDronesRequired; }
  bool HasDroneConsumer(const IDroneConsumer& consumer) const override;
  void AddDroneConsumer(IDroneConsumer& consumer) override;
  void RemoveDroneConsumer(IDroneConsumer& consumer) override;
  void ToggleDroneConsumerFocus(IDroneConsumer& consumer) override;

 private:
  bool AssignsDrones() const;
  // Looks only at the head of the list. A head whose state is AllFocused is not returned.
  IDroneConsumer* FocusedConsumer() const;
  IDroneConsumer* FirstWorkingConsumer() const;
  int NumOfUnassignedDrones() const;
  bool CanProvideAtOnce(const IDroneConsumer& newConsumer) const;
  void AssignSpareDrones(int numOfSpareDrones);
  // A consumer gets all that it requires or nothing. With 3 spare drones and idle consumers that
  // need 4, 2 and 1, the first is skipped and the others use up the 3. Returns what is left.
  int ActivateIdleConsumers(int numOfSpareDrones);
  int FreeUpDrones(int numOfDronesWanted);
  // May free more than is lost and then reassigns the rest. If two consumers hold the 3 drones
  // that each requires and 2 are lost, the second gives up 3 and the first gets 1 back, which
  // makes 4.
  void WithdrawDrones(int numOfDrones);
  void ReleaseSpareDrones(IDroneConsumer& consumer);
  void ProvideRequiredDrones(IDroneConsumer& consumer);
  // Frees the consumer's own drones too, so its listeners may see it drop to 0 first. If two
  // consumers hold 2 drones each, both are emptied and this one then gets 4.
  void AssignAllDrones(IDroneConsumer& consumer) { consumer.SetNumOfDrones(FreeUpDrones(_numOfDrones)); }
  void MoveToHead(IDroneConsumer& consumer);

  // May be null, which counts as a scene that simulates.
  const Scene* const _scene;
  ObservableCollection<IDroneConsumer*> _consumers;
  int _numOfDrones = 0;
  Event<DroneNumChangedEventArgs> _droneNumChanged;
};

// A requested consumer gets no drones until it is activated. Activating or releasing it twice has
// no further effect, because the manager's list is checked first.
class DroneConsumerProvider final : public IDroneConsumerProvider {
 public:
  DroneConsumerProvider(IDroneManager& droneManager, Scene& scene) : _droneManager(droneManager), _scene(scene) {}
  IDroneConsumer& RequestDroneConsumer(int numOfDronesRequired) override;
  void ActivateDroneConsumer(IDroneConsumer& consumer) override;
  void ReleaseDroneConsumer(IDroneConsumer& consumer) override;

 private:
  IDroneManager& _droneManager;
  Scene& _scene;
};

// Picks the announcement for a change of focus, or none if nothing has changed.
class DroneFocusSoundPicker {
 public:
  // The direction of the change matters: reaching Active from Idle is announced as focusing, but
  // from Focused as dispersing. Returns null if there is nothing to announce.
  const PrioritisedSoundKey* PickSound(DroneConsumerState preFocusState, DroneConsumerState postFocusState) const;
};

class PlayerCruiserDroneFocuser final : public IDroneFocuser {
 public:
  PlayerCruiserDroneFocuser(IDroneManager& droneManager, IPrioritisedSoundPlayer& soundPlayer)
      : _droneManager(droneManager), _soundPlayer(soundPlayer) {}
  // Raised after the sound, and only when the player toggles a consumer that requires exactly one
  // drone.
  const Event<>& PlayerTriggeredRepair() const override { return _playerTriggeredRepair; }
  void ToggleDroneConsumerFocus(IDroneConsumer& consumer, bool isTriggeredByPlayer) override;

 private:
  IDroneManager& _droneManager;
  DroneFocusSoundPicker _soundPicker;
  IPrioritisedSoundPlayer& _soundPlayer;
  Event<> _playerTriggeredRepair;
};

class SilentDroneFocuser final : public IDroneFocuser {
 public:
  explicit SilentDroneFocuser(IDroneManager& droneManager) : _droneManager(droneManager) {}
  // The interface demands an event, so this returns one that is not raised.
  const Event<>& PlayerTriggeredRepair() const override { return _never; }
  void ToggleDroneConsumerFocus(IDroneConsumer& consumer, bool) override {
    _droneManager.ToggleDroneConsumerFocus(consumer);
  }

 private:
  IDroneManager& _droneManager;
  Event<> _never;
};

}  // namespace warfleet::battle
