// Makes what a battle between two players will use up before it is needed, so that no shot has to wait for it.
#pragma once

#include "engine/base/task.h"
#include "engine/objects/scene_object.h"

namespace warfleet::battle {

class IFactoryProvider;

class PoolFiller final : public Component {
 public:
  // One of each kind at once, the others one by one while the battle runs. Where it is only shown, units and
  // projectiles come from the other device.
  void Begin(IFactoryProvider& factoryProvider);

 private:
  struct Wanted {
    std::function<void()> makeOne;
    int number;
  };
  Task<> FillUp();
  std::vector<Wanted> _wanted;
};

}  // namespace warfleet::battle
