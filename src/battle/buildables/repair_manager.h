// Sends drones to a cruiser's damaged buildings and, on a player's cruiser, to the damaged hull.
#pragma once

#include <vector>

#include "battle/hulls/i_drones.h"

namespace warfleet::battle {

class RepairManager final : public IRepairManager {
 public:
  RepairManager(IDroneFeedbackFactory& feedbackFactory, IDroneConsumerProvider& droneConsumerProvider,
                ICruiser& cruiser);
  void Repair(float deltaTimeInS) override;  // call this every physics step
  IDroneConsumer& GetDroneConsumer(const IRepairable& repairable) const override;
  int NumOfDrones() const override;
  void RemoveCruiser() override;
  void DisposeManagedState() override;

 private:
  struct Entry {
    IRepairable* repairable;
    IDroneConsumer* consumer;
    IDroneFeedback* feedback;
    Subscription destroyed, canExecuteChanged;
  };
  void AddRepairable(IRepairable& repairable);
  void RemoveRepairable(const IRepairable& repairable);

  IDroneFeedbackFactory& _feedbackFactory;
  IDroneConsumerProvider& _droneConsumerProvider;
  ICruiser& _cruiser;
  std::vector<Entry> _entries;
  Subscription _buildingStarted, _cruiserDestroyed;
};

}  // namespace warfleet::battle
