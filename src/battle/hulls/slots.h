// Implements the slots of a hull and the interfaces in i_slots.h.
#pragma once

#include <map>

#include "battle/hulls/i_slots.h"
#include "engine/objects/template.h"

namespace warfleet::battle {

class SlotBoostFeedbackMonitor;

// Places a building with its root on the slot's placement point, rotated and mirrored like the slot.
class BuildingPlacer {
 public:
  void PlaceBuilding(IBuilding& buildingToPlace, const ISlot& parentSlot) const;
  static Vector2 FindSpawnPosition(const IBuilding& building, const ISlot& slot);
  static Vector2 FindHealthBarOffset(Vector2 offset, const ISlot& slot);
};

enum class BoostState { Off, Single, Double };

// Shows on a slot how many local boosters boost its building.
class SlotBoostFeedbackMonitor final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(ISlot& slot);
  static BoostState FindState(size_t numOfLocalBoosters, const IBuilding* building);

 private:
  void Update();
  ISlot* _slot = nullptr;
  SceneObject* _singleBoostEffect = nullptr;
  SceneObject* _doubleBoostEffect = nullptr;
};

// The blueprint of a building that was ordered on a guest's device. It is shown until the host has started the
// building.
class PlacementOutline final : public Component {
 public:
  void Show(const SceneObject& ordered, Vector2 at);
  void ShowFrame(float deltaTime) override;
  void Draw(Painter& painter) const override;

 private:
  const SceneObject* _ordered = nullptr;
  float _remainingTimeInS = 0;
};

// All slots of a hull, from bow to stern. Points in the hull's drawing determine where they are.
class SlotWrapperController final : public Component, public virtual ISlotAccessor {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;
  void StaticInitialise();
  void Initialise(ICruiser& parentCruiser);

  bool IsSlotAvailable(const SlotSpecification& specification) const override;
  bool IsSlotAvailableForPlayer(const SlotSpecification& specification) const override;
  const std::vector<ISlot*>& GetSlots(const SlotSpecification& specification) const override;
  std::vector<ISlot*> GetFreeSlots(SlotType type) const override;
  ISlot* GetFreeSlot(const SlotSpecification& specification) const override;
  ISlot* GetSlot(const IBuilding& building) const override;
  int GetSlotCount(SlotType type) const override;
  const std::vector<Slot*>& AllSlots() const { return _slots; }

 private:
  Template<Slot> _slot;
  std::vector<Slot*> _slots;
  std::vector<ISlot*> _slotsByType[6];
};

// Shows the player where a building can be placed.
class SlotHighlighter final : public ISlotHighlighter {
 public:
  SlotHighlighter(ISlotAccessor& slotAccessor, const ISlotFilter& highlightableFilter)
      : _slotAccessor(slotAccessor), _highlightableFilter(highlightableFilter) {}
  bool HighlightAvailableSlots(SlotSpecification specification) override;
  void HighlightSlots(SlotSpecification specification) override;
  void UnhighlightSlots() override;
  void HighlightBuildingSlot(const IBuilding& building) override { HighlightSlot(_slotAccessor.GetSlot(building)); }
  void HighlightAvailableSlotsCurrent() override;
  bool AreHighlighted(SlotType type) const override { return _highlighted && _highlighted->Type == type; }

 private:
  void HighlightSlot(ISlot* slot);
  ISlotAccessor& _slotAccessor;
  const ISlotFilter& _highlightableFilter;
  std::optional<SlotSpecification> _highlighted;
  ISlot* _highlightedSlot = nullptr;
};

class FreeSlotFilter final : public ISlotFilter {
 public:
  bool IsMatch(const ISlot& slot) const override { return slot.IsFree(); }
};

// Permits only the slot that the tutorial wants the player to use.
class SpecificSlotsFilter final : public ISlotFilter {
 public:
  bool IsMatch(const ISlot& slot) const override { return &slot == _permittedSlot; }
  void SetPermittedSlot(const ISlot* slot) { _permittedSlot = slot; }

 private:
  const ISlot* _permittedSlot = nullptr;
};

}  // namespace warfleet::battle
