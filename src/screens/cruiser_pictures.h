// Pictures of cruisers: afloat, with the buildings that were on deck when the last battle ended, or as wrecks. The
// shipyard also shows single buildings and units from close by.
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

// Draws a hull and the buildings on it, or a unit, from their templates.
class CruiserDrawing {
 public:
  void Show(const data::FittedOutCruiser& cruiser);
  void CloseInOnLastBuilding();
  void ShowAlone(const battle::IUnit& unit);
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
  std::vector<Part> _parts;       // from back to front
  Bounds _hull;                   // in metres
  Bounds _view;                   // the whole cruiser up to her highest building, or the surroundings of one item
  bool _isHullPale = false;       // so that a building in front of it stands out
  std::string _look;              // look of the hull
  std::string _fleet = "player";  // look of the buildings, or of the unit
};

// Draws a cruiser, or an item from close by, scaled to the width of its rectangle, with the water line at the lower
// edge. With keepsWithin, it also fits the height of the rectangle, and an item high above the water is centred there.
class CruiserPicture final : public ui::Graphic {
 public:
  CruiserPicture() { takesPointer = false; }
  void AddFields(Fields& fields) override;
  void Draw(Painter& painter) const override;
  void Show(const data::FittedOutCruiser& cruiser) { _cruiser.Show(cruiser); }
  void CloseInOnLastBuilding() { _cruiser.CloseInOnLastBuilding(); }
  void ShowAlone(const battle::IUnit& unit) { _cruiser.ShowAlone(unit); }
  bool ShowsWaterLine() const;

 private:
  float Scale() const;          // in units per metre
  float LowestVisible() const;  // in metres, on the lower edge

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
