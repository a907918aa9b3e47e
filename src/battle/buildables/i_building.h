// Buildings stand on the slots of a cruiser.
#pragma once

#include "battle/buildables/i_buildable.h"
#include "battle/hulls/i_slots.h"
#include "data/content/game_kinds.h"

namespace warfleet {
class AudioClip;
}

namespace warfleet::battle {

class IDoubleClickHandler {
 public:
  virtual ~IDoubleClickHandler() = default;
  virtual void OnDoubleClick(ITarget& target) = 0;
};

struct BuildingActivationArgs : BuildableActivationArgs {
  ISlot& ParentSlot;
  IDoubleClickHandler& DoubleClickHandler;
};

class IBuilding : public virtual IBuildable {
 public:
  virtual BuildingCategory Category() const = 0;
  virtual const SlotSpecification& GetSlotSpecification() const = 0;
  virtual Vector2 PuzzleRootPoint() const = 0;  // aligned with the slot's placement point
  virtual const AudioClip* PlacementSound() const = 0;
  virtual bool IsBoostable() const = 0;  // whether local boosters affect it; its slot then shows this
  virtual void Activate(const BuildingActivationArgs& args) = 0;
};

}  // namespace warfleet::battle
