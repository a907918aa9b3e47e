// The slots of a hull at work: see i_slots.h.
#pragma once

#include <map>

#include "battle/hulls/i_slots.h"
#include "engine/scene_object.h"
#include "engine/template.h"

namespace warfleet {
class ParticleSystem;
}

namespace warfleet::battle {

class ICruiserBuildingMonitor;
class IExplosion;
class SlotBoostFeedbackMonitor;

// Lays a building's root on the slot's placement point, turned and mirrored with the slot.
class BuildingPlacer {
 public:
  void PlaceBuilding(IBuilding& buildingToPlace, const ISlot& parentSlot) const;
  static Vector2 FindSpawnPosition(const IBuilding& building, const ISlot& slot);
  static Vector2 FindHealthBarOffset(Vector2 offset, const ISlot& slot);
};

class Slot final : public Component, public virtual ISlot {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(ICruiser& parentCruiser, std::vector<ISlot*> neighbouringSlots);
  bool OnPointer(const PointerEvent& event) override;

  bool IsFree() const override { return !_building.Value(); }
  SlotType Type() const override { return type; }
  BuildingFunction BuildingFunctionAffinity() const override { return buildingFunctionAffinity; }
  Direction GetDirection() const override { return direction; }
  const ObservableValue<IBuilding*>& Building() const override { return _building; }
  battle::BoostProviders& BoostProviders() override { return _boostProviders; }
  bool IsVisible() const override { return _slotImage->IsActive(); }
  void SetIsVisible(bool isVisible) override { _slotImage->SetActive(isVisible); }
  Vector2 Position() const override { return GameObject().WorldPosition(); }
  Vector2 Size() const override;
  SceneObject& GameObject() const override { return Component::GameObject(); }
  Vector2 BuildingPlacementPoint() const override { return _placementPoint->WorldPosition(); }
  float Index() const override { return index; }
  const std::vector<ISlot*>& NeighbouringSlots() const override { return _neighbouringSlots; }
  void SetBuilding(IBuilding* building) override;
  void ControlBuildingPlacementFeedback(bool isActive) override;
  void StopBuildingPlacementFeedback() override;
  void ShowPlacementBeacon(bool isShown) override;
  const Event<>& Clicked() const override { return _clicked; }

  // "Deck-2-AntiAir": type, place from the bow, what suits it best. Throws for what does not exist.
  void SetKind(std::string_view kind);

 private:
  SlotType type = SlotType::Deck;
  BuildingFunction buildingFunctionAffinity = BuildingFunction::Generic;
  Direction direction = Direction::Right;
  float index = 0;
  SceneObject* _slotImage = nullptr;
  SceneObject* _placementPoint = nullptr;
  ParticleSystem* _placementFeedback = nullptr;
  SceneObject* _placementBeacon = nullptr;
  IExplosion* _explosion = nullptr;

  ICruiser* _parentCruiser = nullptr;
  std::vector<ISlot*> _neighbouringSlots;
  ObservableValue<IBuilding*> _building;
  Subscription _buildingDestroyed;
  battle::BoostProviders _boostProviders;
  Event<> _clicked;
};

enum class BoostState { Off, Single, Double };

// Shows on a slot how many local boosters help its building.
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

// All slots of a hull, from the bow. They stand where the hull's drawing says.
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

// Shows the player where a building can stand.
class SlotHighlighter final : public ISlotHighlighter, public Listener {
 public:
  SlotHighlighter(ISlotAccessor& slotAccessor, const ISlotFilter& highlightableFilter, ICruiserBuildingMonitor& buildingMonitor);
  bool HighlightAvailableSlots(const SlotSpecification& specification) override;
  void HighlightSlots(const SlotSpecification& specification) override;
  void UnhighlightSlots() override;
  void HighlightBuildingSlot(const IBuilding& building) override { HighlightSlot(_slotAccessor.GetSlot(building)); }
  void HighlightAvailableSlotsCurrent() override;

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

// The tutorial lights up the slot that it asks for.
class SpecificSlotsFilter final : public ISlotFilter {
 public:
  bool IsMatch(const ISlot& slot) const override { return &slot == _permittedSlot; }
  void SetPermittedSlot(const ISlot* slot) { _permittedSlot = slot; }

 private:
  const ISlot* _permittedSlot = nullptr;
};

}  // namespace warfleet::battle
