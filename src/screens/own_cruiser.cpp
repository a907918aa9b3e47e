/*
 * Show turns a cruiser into a list of template drawings with their places on the hull, and Draw
 * paints that list scaled to the width of the rectangle. Nothing is drawn before the first call of
 * Show.
 */
#include "screens/own_cruiser.h"

#include "battle/hulls/i_cruiser.h"
#include "data/model/application_model.h"
#include "engine/fields.h"
#include "engine/painter.h"
#include "engine/picture.h"
#include "engine/templates.h"

namespace warfleet::screens {

static const RegisterComponents<OwnCruiser> registered;

void OwnCruiser::AddFields(Fields& fields) {
  fields.Add("colour", colour);
  fields.Add("takesPointer", takesPointer);
}

void OwnCruiser::Show(const data::FittedOutCruiser& cruiser) {
  _look = cruiser.Look;
  // The hull has to stay first: Draw measures the first part, and later parts are painted over it.
  _parts = {{&Templates::Load("BattleScene/Hulls/" + cruiser.Hull), {}}};
  for (const auto& [building, at] : cruiser.Buildings) {
    if (Templates::Exists(building)) _parts.push_back({&Templates::Load(building), at});
  }
}

void OwnCruiser::Draw(Painter& painter) const {
  if (_parts.empty() || !_rect) return;
  const Bounds box = _rect->Box();
  const Picture* const hull = _parts.front().drawing->Get<SpriteRenderer>().sprite;
  if (!hull || !painter.Sees(box)) return;
  const float scale = box.Size().x / hull->box.Size().x;
  const Painter::State before = painter.state;
  painter.state.colour = before.colour * colour;
  painter.state.isPicture = true;
  for (const Part& part : _parts) {
    // Measures from the hull's centre and the waterline. If a hull 30 wide fills a box 600 wide,
    // the scale is 20, and a building 5 right of the centre and 2 above the water lands 100 right
    // of the box's centre and 40 above its lower edge.
    const Vector2 at = part.at - Vector2{hull->box.Centre().x, battle::WaterLine};
    painter.state.frame =
        before.frame * Affine{scale, 0, 0, scale, box.Centre().x + at.x * scale, box.min.y + at.y * scale};
    painter.state.look = &part == &_parts.front() ? std::string_view(_look) : "player";
    painter.BranchAtOrigin(*part.drawing);
  }
  painter.state = before;
}

}  // namespace warfleet::screens
