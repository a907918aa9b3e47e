// Fills the object pools of a match in advance, so that no shot has to wait for a new object.
#pragma once

#include "engine/base/task.h"
#include "engine/objects/scene_object.h"

namespace warfleet::battle {

class IFactoryProvider;
struct SideSetup;

class PoolFiller final : public Component {
 public:
  // Immediately creates all drones and one object of each remaining kind, then the others one by one while the battle
  // runs. A guest's device skips units and projectiles, because it creates them when the host reports them.
  void Begin(IFactoryProvider& factoryProvider);

 private:
  struct Wanted {
    std::function<void()> makeOne;
    int number;
  };
  template <class TPool>
  void Want(TPool& pool, int number);
  void WantUnits(const SideSetup& side, IFactoryProvider& factoryProvider);
  Task<> FillUp();
  std::vector<Wanted> _wanted;
};

}  // namespace warfleet::battle
