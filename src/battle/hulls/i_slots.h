// Slots: the places on a cruiser where buildings can stand.
#pragma once

#include <vector>

#include "battle/buildables/i_boosts.h"
#include "battle/buildables/i_buildable.h"
#include "engine/objects/scene_object.h"
#include "engine/ui/pointer.h"

namespace warfleet {
class ParticleSystem;
}

namespace warfleet::battle {

class IBuilding;
class ICruiser;
class PlacementOutline;
class Ruin;

enum class SlotType { Utility = 1, Mast, Bow, Platform, Deck };

enum class BuildingFunction { Generic, AntiAir, AntiShip, Shield };

// The kind of slot that a building needs.
struct SlotSpecification {
  SlotType Type = SlotType::Deck;
  BuildingFunction Function = BuildingFunction::Generic;
  bool PreferFromFront = false;
  bool operator==(const SlotSpecification&) const = default;
};

class Slot final : public Component, public virtual IClickableEmitter, public ui::IPointerOffer {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(ICruiser& parentCruiser, std::vector<Slot*> neighbouringSlots);
  bool OnPointer(const PointerEvent& event) override;

  bool IsFree() const { return !_building.Value(); }
  bool IsOffered() const override { return IsVisible() && IsFree(); }
  SlotType Type() const { return type; }
  BuildingFunction BuildingFunctionAffinity() const { return buildingFunctionAffinity; }
  Direction GetDirection() const { return direction; }
  const ObservableValue<IBuilding*>& Building() const { return _building; }
  battle::BoostProviders& BoostProviders() { return _boostProviders; }  // from neighbouring local boosters
  bool IsVisible() const { return _slotImage->IsActive(); }
  void SetIsVisible(bool isVisible) { _slotImage->SetActive(_isLit = isVisible); }
  Vector2 Position() const { return GameObject().WorldPosition(); }
  Vector2 Size() const;
  Vector2 BuildingPlacementPoint() const { return _placementPoint->WorldPosition(); }
  float Index() const { return index; }  // counted from the bow
  const std::vector<Slot*>& NeighbouringSlots() const { return _neighbouringSlots; }
  void SetBuilding(IBuilding* building);
  void SetPlacementFeedbackActive(bool isActive);
  void StopBuildingPlacementFeedback();
  void ShowPlacementBeacon(bool isShown);                         // while the player is about to place a building here
  void ShowOutline(const IBuildableWrapper<IBuilding>& ordered);  // also plays the building's placement sound
  bool HasOutline() const;
  void HideOutline();
  const Event<>& Clicked() const override { return _clicked; }

  // Sets type, index and function from a string like "Deck-2-AntiAir". The function is optional and names the kind of
  // building that suits the slot best. Throws if the type or the function doesn't exist.
  void SetKind(std::string_view kind);

 private:
  void OnBuildingDestroyed(const IBuilding& building);

  SlotType type = SlotType::Deck;
  BuildingFunction buildingFunctionAffinity = BuildingFunction::Generic;
  Direction direction = Direction::Right;
  float index = 0;
  SceneObject* _slotImage = nullptr;
  SceneObject* _placementPoint = nullptr;
  ParticleSystem* _placementFeedback = nullptr;
  SceneObject* _placementBeacon = nullptr;
  PlacementOutline* _outline = nullptr;
  Ruin* _ruin = nullptr;

  bool _isLit = false;  // highlighted; the image is also shown for a moment after a placement
  ICruiser* _parentCruiser = nullptr;
  std::vector<Slot*> _neighbouringSlots;
  ObservableValue<IBuilding*> _building;
  Subscription _buildingDestroyed;
  battle::BoostProviders _boostProviders;
  Event<> _clicked;
};
using ISlot = Slot;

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
  virtual bool HighlightAvailableSlots(SlotSpecification specification) = 0;
  virtual void HighlightSlots(SlotSpecification specification) = 0;
  virtual void UnhighlightSlots() = 0;
  virtual void HighlightBuildingSlot(const IBuilding& building) = 0;
  virtual void HighlightAvailableSlotsCurrent() = 0;
  virtual bool AreHighlighted(SlotType type) const = 0;
};

// Decides which slots may be highlighted: the free ones or, in the tutorial, only the one that the player should use.
class ISlotFilter {
 public:
  virtual ~ISlotFilter() = default;
  virtual bool IsMatch(const ISlot& slot) const = 0;
};

}  // namespace warfleet::battle
