#include "battle/hulls/drones.h"

#include "core/i_sound_players.h"
#include "data/content/prioritised_sound_keys.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

DroneConsumer::DroneConsumer(int numOfDronesRequired, IDroneManager& droneManager)
    : _droneManager(droneManager), _numOfDronesRequired(numOfDronesRequired) {
  if (numOfDronesRequired < 0) throw std::invalid_argument("A consumer cannot need a negative number of drones");
}

void DroneConsumer::SetNumOfDrones(int numOfDrones) {
  if (numOfDrones < 0 || (numOfDrones != 0 && numOfDrones < _numOfDronesRequired)) {
    throw std::invalid_argument("A consumer that needs " + std::to_string(_numOfDronesRequired) +
                                " drones cannot have " + std::to_string(numOfDrones));
  }
  if (numOfDrones == _numOfDrones) return;
  _numOfDrones = numOfDrones;
  _droneNumChanged.Raise({numOfDrones});  // before the state changes, so listeners still see the old one

  const DroneConsumerState before = _state;
  _state = FindState();
  if (_state != before) _droneStateChanged.Raise({before, _state});
}

DroneConsumerState DroneConsumer::FindState() const {
  if (_numOfDrones == _droneManager.NumOfDrones()) return DroneConsumerState::AllFocused;
  if (_numOfDrones > _numOfDronesRequired) return DroneConsumerState::Focused;
  if (_numOfDrones == _numOfDronesRequired) return DroneConsumerState::Active;
  return DroneConsumerState::Idle;
}

bool DroneManager::HasDroneConsumer(const IDroneConsumer& consumer) const {
  return _consumers.Contains(const_cast<IDroneConsumer*>(&consumer));
}

bool DroneManager::AssignsDrones() const { return !_scene || _scene->Simulates(); }

IDroneConsumer* DroneManager::FocusedConsumer() const {
  if (_consumers.Count() == 0) return nullptr;
  IDroneConsumer* const head = _consumers[0];
  return head->State() == DroneConsumerState::Focused ? head : nullptr;
}

int DroneManager::NumOfUnassignedDrones() const {
  int assigned = 0;
  for (const IDroneConsumer* consumer : _consumers.Items()) assigned += consumer->NumOfDrones();
  return _numOfDrones - assigned;
}

void DroneManager::SetNumOfDrones(int numOfDrones) {
  if (numOfDrones == _numOfDrones) return;
  if (_consumers.Count() > 0 && AssignsDrones()) {
    const int gained = numOfDrones - _numOfDrones;
    if (gained > 0) {
      AssignSpareDrones(gained);
    } else {
      WithdrawDrones(-gained);
    }
  }
  _numOfDrones = numOfDrones;
  _droneNumChanged.Raise({numOfDrones});
}

void DroneManager::WithdrawDrones(int numOfDrones) {
  const int left = FreeUpDrones(numOfDrones) - numOfDrones;
  if (left > 0) AssignSpareDrones(left);
}

IDroneConsumer* DroneManager::FirstWorkingConsumer() const {
  for (IDroneConsumer* consumer : _consumers.Items()) {
    if (consumer->State() != DroneConsumerState::Idle) return consumer;
  }
  return nullptr;
}

// Gives spare drones to the focused consumer, if there is one. Otherwise idle consumers get what they require, in order
// of priority, and the first working consumer gets the rest.
void DroneManager::AssignSpareDrones(int numOfSpareDrones) {
  if (IDroneConsumer* const focused = FocusedConsumer()) {
    focused->SetNumOfDrones(focused->NumOfDrones() + numOfSpareDrones);
    return;
  }
  const int left = ActivateIdleConsumers(numOfSpareDrones);
  IDroneConsumer* const working = FirstWorkingConsumer();
  if (left <= 0 || !working) return;

  const bool becomesFocused = working->State() == DroneConsumerState::Active;
  if (becomesFocused) MoveToHead(*working);  // where FocusedConsumer looks for it
  working->SetNumOfDrones(working->NumOfDrones() + left);
}

int DroneManager::ActivateIdleConsumers(int numOfSpareDrones) {
  for (IDroneConsumer* consumer : std::vector(_consumers.Items())) {  // a copy, because a listener may change the list
    if (numOfSpareDrones <= 0) break;
    const int required = consumer->NumOfDronesRequired();
    if (consumer->State() != DroneConsumerState::Idle || required > numOfSpareDrones) continue;
    consumer->SetNumOfDrones(required);
    numOfSpareDrones -= required;
  }
  return numOfSpareDrones;
}

static int TakeSpareDrones(IDroneConsumer& consumer, int maxNumOfDrones) {
  const int taken = std::min(consumer.NumOfSpareDrones(), maxNumOfDrones);
  consumer.SetNumOfDrones(consumer.NumOfDrones() - taken);
  return taken;
}

// If there are too few unassigned drones, takes the focused consumer's spare drones, then all drones of one consumer
// after another, starting with the least important. Returns how many drones are free now, which may be more than
// wanted, or fewer if there are no more.
int DroneManager::FreeUpDrones(int numOfDronesWanted) {
  const int unassigned = NumOfUnassignedDrones();
  if (unassigned >= numOfDronesWanted) return unassigned;
  int freed = unassigned;
  if (IDroneConsumer* const focused = FocusedConsumer()) {  // it has all spare drones, so usually none are unassigned
    freed = TakeSpareDrones(*focused, numOfDronesWanted);
  }

  const std::vector consumers = _consumers.Items();  // a copy, because a listener may change the list
  for (auto consumer = consumers.rbegin(); consumer != consumers.rend() && freed < numOfDronesWanted; ++consumer) {
    freed += (*consumer)->NumOfDrones();
    (*consumer)->SetNumOfDrones(0);
  }
  return freed;
}

// Does nothing if there are too few drones: a factory may resume its unit after a drone station has been lost.
void DroneManager::ProvideRequiredDrones(IDroneConsumer& consumer) {
  const int required = consumer.NumOfDronesRequired();
  if (required > _numOfDrones) return;
  const int freed = FreeUpDrones(required);
  if (freed < required) return;  // a listener has already assigned some of the freed drones
  consumer.SetNumOfDrones(required);
  const int left = freed - consumer.NumOfDrones();  // a listener may have changed the consumer's number of drones
  if (left > 0) AssignSpareDrones(left);
}

// A new consumer gets drones immediately if no other consumer is working, or if none is waiting and the focused one has
// enough spare drones.
void DroneManager::AddDroneConsumer(IDroneConsumer& consumer) {
  const bool getsDrones = AssignsDrones() && CanProvideAtOnce(consumer);
  _consumers.Add(&consumer);
  if (getsDrones) ProvideRequiredDrones(consumer);
}

bool DroneManager::CanProvideAtOnce(const IDroneConsumer& newConsumer) const {
  const auto isIdle = [](const IDroneConsumer* consumer) { return consumer->State() == DroneConsumerState::Idle; };
  const std::vector<IDroneConsumer*>& others = _consumers.Items();
  if (others.empty()) return true;
  if (std::ranges::all_of(others, isIdle)) return isIdle(&newConsumer);
  if (std::ranges::any_of(others, isIdle)) return false;
  const IDroneConsumer* const focused = FocusedConsumer();
  return focused && focused->NumOfSpareDrones() >= newConsumer.NumOfDronesRequired();
}

void DroneManager::RemoveDroneConsumer(IDroneConsumer& consumer) {
  _consumers.Remove(&consumer);
  const int numOfDrones = consumer.NumOfDrones();
  if (numOfDrones == 0) return;
  if (_consumers.Count() > 0 && AssignsDrones()) AssignSpareDrones(numOfDrones);
  consumer.SetNumOfDrones(0);
}

// Cycles a consumer from idle to the drones that it requires, then to all drones, and back to what it requires.
void DroneManager::ToggleDroneConsumerFocus(IDroneConsumer& consumer) {
  if (_numOfDrones < consumer.NumOfDronesRequired()) return;
  switch (consumer.State()) {
    case DroneConsumerState::Idle:
      MoveToHead(consumer);
      ProvideRequiredDrones(consumer);
      break;
    case DroneConsumerState::Active:
      MoveToHead(consumer);
      if (consumer.NumOfDrones() < _numOfDrones) AssignAllDrones(consumer);
      break;
    case DroneConsumerState::Focused:
    case DroneConsumerState::AllFocused:
      if (consumer.NumOfDrones() < _numOfDrones) {
        AssignAllDrones(consumer);
      } else {
        ReleaseSpareDrones(consumer);
      }
      break;
  }
}

void DroneManager::ReleaseSpareDrones(IDroneConsumer& consumer) {
  const int numOfSpareDrones = consumer.NumOfSpareDrones();
  if (numOfSpareDrones <= 0) return;
  consumer.SetNumOfDrones(consumer.NumOfDronesRequired());
  AssignSpareDrones(numOfSpareDrones);
}

void DroneManager::MoveToHead(IDroneConsumer& consumer) {
  if (_consumers.Count() > 0 && _consumers[0] == &consumer) return;
  _consumers.Remove(&consumer);
  _consumers.Insert(0, &consumer);
}

IDroneConsumer& DroneConsumerProvider::RequestDroneConsumer(int numOfDronesRequired) {
  return _scene.Make<DroneConsumer>(numOfDronesRequired, _droneManager);
}

void DroneConsumerProvider::ActivateDroneConsumer(IDroneConsumer& consumer) {
  if (!_droneManager.HasDroneConsumer(consumer)) _droneManager.AddDroneConsumer(consumer);
}

void DroneConsumerProvider::ReleaseDroneConsumer(IDroneConsumer& consumer) {
  if (_droneManager.HasDroneConsumer(consumer)) _droneManager.RemoveDroneConsumer(consumer);
}

// From the fewest drones to the most, the states are Idle, Active, Focused and AllFocused.
const PrioritisedSoundKey* DroneFocusSoundPicker::PickSound(DroneConsumerState before, DroneConsumerState after) const {
  using Drones = data::PrioritisedSoundKeys::Events::Drones;
  const bool hasAllDrones = after == DroneConsumerState::AllFocused;  // announced even if the consumer had them before
  if (before == after && !hasAllDrones) return nullptr;
  switch (after) {
    case DroneConsumerState::Active:
      return before == DroneConsumerState::Idle ? &Drones::Focusing : &Drones::Dispersing;
    case DroneConsumerState::Focused:
      return before == DroneConsumerState::AllFocused ? &Drones::Dispersing : &Drones::Focusing;
    case DroneConsumerState::Idle: return &Drones::NotEnoughDronesToFocus;
    case DroneConsumerState::AllFocused: return &Drones::AllFocused;
  }
  return nullptr;
}

void PlayerCruiserDroneFocuser::ToggleDroneConsumerFocus(IDroneConsumer& consumer, bool isTriggeredByPlayer) {
  const DroneConsumerState before = consumer.State();
  _droneManager.ToggleDroneConsumerFocus(consumer);
  if (!isTriggeredByPlayer) return;
  const PrioritisedSoundKey* const sound = _soundPicker.PickSound(before, consumer.State());
  if (!sound) return;  // nothing has changed
  _soundPlayer.PlaySound(*sound);
  if (consumer.NumOfDronesRequired() == 1) _playerTriggeredRepair.Raise();
}

}  // namespace warfleet::battle
