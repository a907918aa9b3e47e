// The places on a cruiser where buildings stand.
#pragma once

#include <vector>

#include "battle/buildables/i_boosts.h"
#include "battle/buildables/i_buildable.h"

namespace warfleet::battle {

class IBuilding;
class ICruiser;

enum class SlotType { Utility = 1, Mast, Bow, Platform, Deck };
inline const char* NamesOf(SlotType) { return "Utility=1 Mast Bow Platform Deck"; }

enum class BuildingFunction { Generic, AntiAir, AntiShip, Shield };
inline const char* NamesOf(BuildingFunction) { return "Generic AntiAir AntiShip Shield"; }

// What a building asks of its place.
struct SlotSpecification {
  SlotType Type = SlotType::Deck;
  BuildingFunction Function = BuildingFunction::Generic;
  bool PreferFromFront = false;
  bool operator==(const SlotSpecification&) const = default;
};

class ISlot : public virtual IClickableEmitter {
 public:
  virtual bool IsFree() const = 0;
  virtual SlotType Type() const = 0;
  virtual BuildingFunction BuildingFunctionAffinity() const = 0;
  virtual Direction GetDirection() const = 0;
  virtual const ObservableValue<IBuilding*>& Building() const = 0;
  virtual battle::BoostProviders& BoostProviders() = 0;  // of the local boosters next to it
  virtual bool IsVisible() const = 0;
  virtual void SetIsVisible(bool isVisible) = 0;
  virtual Vector2 Position() const = 0;
  virtual Vector2 Size() const = 0;
  virtual SceneObject& GameObject() const = 0;
  virtual Vector2 BuildingPlacementPoint() const = 0;
  virtual float Index() const = 0;  // from the bow
  virtual const std::vector<ISlot*>& NeighbouringSlots() const = 0;
  virtual void SetBuilding(IBuilding* building) = 0;
  virtual void ControlBuildingPlacementFeedback(bool isActive) = 0;
  virtual void StopBuildingPlacementFeedback() = 0;
  virtual void ShowPlacementBeacon(bool isShown) = 0;  // while a building is held over it
};

class ISlotNumProvider {
 public:
  virtual ~ISlotNumProvider() = default;
  virtual int GetSlotCount(SlotType type) const = 0;
};

class ISlotAccessor : public virtual ISlotNumProvider {
 public:
  virtual bool IsSlotAvailable(const SlotSpecification& specification) const = 0;
  virtual bool IsSlotAvailableForPlayer(const SlotSpecification& specification) const = 0;
  virtual const std::vector<ISlot*>& GetSlots(const SlotSpecification& specification) const = 0;
  virtual std::vector<ISlot*> GetFreeSlots(SlotType type) const = 0;
  virtual ISlot* GetFreeSlot(const SlotSpecification& specification) const = 0;
  virtual ISlot* GetSlot(const IBuilding& building) const = 0;
};

class ISlotHighlighter {
 public:
  virtual ~ISlotHighlighter() = default;
  virtual bool HighlightAvailableSlots(const SlotSpecification& specification) = 0;
  virtual void HighlightSlots(const SlotSpecification& specification) = 0;
  virtual void UnhighlightSlots() = 0;
  virtual void HighlightBuildingSlot(const IBuilding& building) = 0;
  virtual void HighlightAvailableSlotsCurrent() = 0;
};

// Which slots may be highlighted: the free ones, in the tutorial the one that it asks for.
class ISlotFilter {
 public:
  virtual ~ISlotFilter() = default;
  virtual bool IsMatch(const ISlot& slot) const = 0;
};

}  // namespace warfleet::battle
