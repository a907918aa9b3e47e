// The player's cruiser as a picture, with all that stood on its decks when the last battle ended.
#pragma once

#include "engine/ui/graphics.h"

namespace warfleet::data {
struct FittedOutCruiser;
}

namespace warfleet::screens {

// As long as its place is wide, and afloat on its lower edge.
class OwnCruiser final : public ui::Graphic {
 public:
  OwnCruiser() { takesPointer = false; }
  void AddFields(Fields& fields) override;
  void Draw(Painter& painter) const override;
  void Show(const data::FittedOutCruiser& cruiser);

 private:
  struct Part {
    const SceneObject* drawing;
    Vector2 at;
  };
  std::vector<Part> _parts;  // from behind
  std::string _look;         // of the hull
};

}  // namespace warfleet::screens
