// Cruisers as pictures: afloat with all that stood on their decks when the last battle ended, or as wrecks.
#pragma once

#include "engine/ui/graphics.h"

namespace warfleet {
class SpriteRenderer;
}
namespace warfleet::data {
class ApplicationModel;
struct FittedOutCruiser;
}  // namespace warfleet::data

namespace warfleet::screens {

// The look of a hull that wears this bodykit; without one, it is her side's.
std::string LookOfHull(int bodykit, const std::string& side);

// The player's own: as the last battle left her, or as she lies in the shipyard.
data::FittedOutCruiser OwnCruiser(const data::ApplicationModel& application);

// A hull and what stands on it, drawn from their templates.
class CruiserDrawing {
 public:
  void Show(const data::FittedOutCruiser& cruiser);
  void Draw(Painter& painter, const Affine& place) const;  // where the hull's own places lie in the present frame
  const Bounds& Hull() const { return _hull; }

 private:
  struct Part {
    const SceneObject* drawing;
    Vector2 at;
    float size = 1;
  };
  std::vector<Part> _parts;  // from behind: first what is seen of the hull
  Bounds _hull;
  std::string _look;   // of the hull
  std::string _fleet;  // the look of what stands on it
};

// As long as its place is wide, and afloat on its lower edge. One that keeps within it is no higher either.
class CruiserPicture final : public ui::Graphic {
 public:
  CruiserPicture() { takesPointer = false; }
  void AddFields(Fields& fields) override;
  void Draw(Painter& painter) const override;
  void Show(const data::FittedOutCruiser& cruiser) { _cruiser.Show(cruiser); }

 private:
  bool _keepsWithin = false;
  CruiserDrawing _cruiser;
};

// The player's own cruiser at sea, once the fighting is over. Her bow is where its object is.
class CruiserAtRest final : public Component {
 public:
  void OnStart() override;
  void Draw(Painter& painter) const override;

 private:
  CruiserDrawing _cruiser;
};

// The pieces into which a cruiser breaks, in a place whose lower edge is the water line. What burns on them, and how
// they lie, says the template.
class CruiserWreck final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Show(const data::FittedOutCruiser& cruiser);  // before it is switched on

 private:
  std::vector<SpriteRenderer*> _pieces;  // from the stern to the bow
  float _length = 1000;                  // of the whole ship
};

}  // namespace warfleet::screens
