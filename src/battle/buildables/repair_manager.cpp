/*
 * Keeps one entry for the cruiser and one for each building started on it, pairing the target with
 * a drone consumer and its visual feedback. The target's repair command decides when the consumer
 * is active, and Repair turns the drones it holds into health at each step. An entry goes when its
 * target is destroyed, and all go with the cruiser.
 */
#include "battle/buildables/repair_manager.h"

#include "battle/buildables/target.h"
#include "battle/hulls/i_cruiser.h"

namespace warfleet::battle {

RepairManager::RepairManager(IDroneFeedbackFactory& feedbackFactory, IDroneConsumerProvider& droneConsumerProvider,
                             ICruiser& cruiser)
    : _feedbackFactory(feedbackFactory), _droneConsumerProvider(droneConsumerProvider), _cruiser(cruiser) {
  AddRepairable(cruiser);
  _buildingStarted = cruiser.BuildingStarted().Subscribe(
      [this](const BuildingStartedEventArgs& args) { AddRepairable(args.StartedBuilding); });
  // The cruiser's own entry listens to the same event. Whichever listener runs first,
  // RemoveRepairable ignores an entry that is already gone.
  _cruiserDestroyed = cruiser.Destroyed().Subscribe([this] { DisposeManagedState(); });
}

void RepairManager::AddRepairable(IRepairable& repairable) {
  constexpr int numOfDronesRequiredForRepair = 1;
  IDroneConsumer& consumer = _droneConsumerProvider.RequestDroneConsumer(numOfDronesRequiredForRepair);
  IDroneFeedback& feedback =
      _feedbackFactory.CreateFeedback(consumer, repairable.DroneAreaPosition(), repairable.DroneAreaSize());
  // Runs whenever the command's state changes, long after this method has returned. The target and
  // the consumer must therefore live as long as the entry's subscription.
  const auto updateDrones = [this, &repairable, &consumer] {
    if (repairable.RepairCommand().CanExecute()) {
      _droneConsumerProvider.ActivateDroneConsumer(consumer);
    } else {
      _droneConsumerProvider.ReleaseDroneConsumer(consumer);
    }
  };

  _entries.push_back(
      {.repairable = &repairable,
       .consumer = &consumer,
       .feedback = &feedback,
       .destroyed = repairable.Destroyed().Subscribe([this, &repairable] { RemoveRepairable(repairable); }),
       .canExecuteChanged = repairable.RepairCommand().CanExecuteChanged().Subscribe(updateDrones)});
  // The event reports only changes, so a target that is already damaged needs this first call to
  // get drones.
  updateDrones();
}

void RepairManager::RemoveRepairable(const IRepairable& repairable) {
  const auto found = std::find_if(_entries.begin(), _entries.end(),
                                  [&](const Entry& entry) { return entry.repairable == &repairable; });
  if (found == _entries.end()) return;
  // Moved out before erasing, because the consumer and the feedback are still needed. The
  // subscriptions also last until this method returns, even if one of them is what called it.
  const Entry entry = std::move(*found);
  _entries.erase(found);
  entry.feedback->DisposeManagedState();
  _droneConsumerProvider.ReleaseDroneConsumer(*entry.consumer);
}

void RepairManager::RemoveCruiser() { RemoveRepairable(_cruiser); }

// Each pass removes one entry from the list, so the loop ends. A second call finds the list empty.
void RepairManager::DisposeManagedState() {
  while (!_entries.empty()) RemoveRepairable(*_entries.back().repairable);
  _buildingStarted.End();
  _cruiserDestroyed.End();
}

IDroneConsumer& RepairManager::GetDroneConsumer(const IRepairable& repairable) const {
  for (const Entry& entry : _entries) {
    if (entry.repairable == &repairable) return *entry.consumer;
  }
  // The result is a reference, so there is no null to return. Destroyed targets end up here too,
  // as their entries are gone.
  throw std::out_of_range("This target is not managed by the repair manager");
}

int RepairManager::NumOfDrones() const {
  int drones = 0;
  for (const Entry& entry : _entries) drones += entry.consumer->NumOfDrones();
  return drones;
}

// Unlike construction, repairs ignore boosts and the side's build speed.
void RepairManager::Repair(float deltaTimeInS) {
  constexpr float repairFactor = 2;
  for (size_t i = 0; i < _entries.size(); ++i) {  // a listener may change the list
    const IDroneConsumer& consumer = *_entries[i].consumer;
    IRepairable& repairable = *_entries[i].repairable;
    if (consumer.State() == DroneConsumerState::Idle) continue;
    // A repaired target keeps its drones until its consumer is idle. Until then, the entries after it must wait.
    const bool isRepaired = !repairable.RepairCommand().CanExecute();
    if (isRepaired) return;
    // For example, 4 drones at 5 health per drone and second restore 4 * 0.02 * 5 * 2 = 0.8 health
    // in a step of 0.02 s.
    const float amount = consumer.NumOfDrones() * deltaTimeInS * repairable.HealthGainPerDroneS() * repairFactor;
    repairable.RepairCommand().Execute(amount);
  }
}

}  // namespace warfleet::battle
