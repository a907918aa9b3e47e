// Pictures of cruisers: afloat, with the buildings that were on deck when the last battle ended, or as wrecks.
#pragma once

#include "engine/ui/graphics.h"

namespace warfleet::battle {
class IUnit;
}
namespace warfleet::data {
class ApplicationModel;
struct FittedOutCruiser;
}  // namespace warfleet::data

namespace warfleet::screens {

// Returns the look of a hull with this bodykit. If there is no such bodykit, returns `side`, the look of the fleet.
std::string LookOfHull(int bodykit, const std::string& side);

// Returns the player's cruiser as she was at the end of the last battle, or the loadout's hull if there was no battle.
data::FittedOutCruiser OwnCruiser(const data::ApplicationModel& application);

// Draws a hull and the buildings on it from their templates.
class CruiserDrawing {
 public:
  void Show(const data::FittedOutCruiser& cruiser);
  void AddAhead(const battle::IUnit& unit);                // a ship sails ahead of the bow, an aircraft flies there
  void Draw(Painter& painter, const Affine& place) const;  // place: maps the hull's coordinates into the painter's
  const Bounds& Hull() const { return _hull; }
  const Bounds& View() const { return _view; }

 private:
  struct Part {
    const SceneObject* drawing;
    Vector2 at;
    float scale = 1;
    bool isHull = false;
  };
  std::vector<Part> _parts;  // from back to front
  Bounds _hull;              // in metres
  Bounds _view;              // from the stern to the bow or to the unit ahead, and up to the highest building
  std::string _look;         // look of the hull
  std::string _fleet;        // look of the buildings
};

// Draws a cruiser, and the unit ahead of her, scaled to the width of its rectangle, with the water line at the lower
// edge. With keepsWithin, the cruiser also fits the height of the rectangle.
class CruiserPicture final : public ui::Graphic {
 public:
  CruiserPicture() { takesPointer = false; }
  void AddFields(Fields& fields) override;
  void Draw(Painter& painter) const override;
  void Show(const data::FittedOutCruiser& cruiser) { _cruiser.Show(cruiser); }
  void AddAhead(const battle::IUnit& unit) { _cruiser.AddAhead(unit); }

 private:
  bool _keepsWithin = false;
  CruiserDrawing _cruiser;
};

// The player's cruiser in the closing scene, with her bow at the object's position.
class CruiserAtRest final : public Component {
 public:
  void OnStart() override;
  void Draw(Painter& painter) const override;

 private:
  CruiserDrawing _cruiser;
};

// The pieces of a sunk cruiser. The object's origin is amidships on the water line; the template adds fires and
// movement.
class CruiserWreck final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Show(const data::FittedOutCruiser& cruiser);  // call this before activating the wreck

 private:
  std::vector<SpriteRenderer*> _pieces;  // from the stern to the bow
  float _length = 1000;                  // of the whole ship, in units
};

}  // namespace warfleet::screens
