#include "screens/cruiser_pictures.h"

#include "battle/hulls/cruiser.h"
#include "battle/hulls/cruiser_deaths.h"
#include "data/model/application_model.h"
#include "engine/fields.h"
#include "engine/painter.h"
#include "engine/picture.h"
#include "engine/sprites.h"
#include "engine/templates.h"

namespace warfleet::screens {

static const RegisterComponents<CruiserPicture, CruiserWreck> registered;

void CruiserPicture::AddFields(Fields& fields) {
  fields.Add("colour", colour);
  fields.Add("takesPointer", takesPointer);
  fields.Add("keepsWithin", _keepsWithin);
}

void CruiserPicture::Show(const data::FittedOutCruiser& cruiser) {
  _look = cruiser.Look;
  _fleet = cruiser.Fleet;
  // A boss is seen as the ship that lies over its hull.
  const auto& whole = Templates::Load("BattleScene/Hulls/" + cruiser.Hull).Get<battle::Cruiser>();
  const Affine toCruiser = whole.GameObject().ToWorld().Inverse() * whole.SeenObject().ToWorld();
  const float size = std::sqrt(std::abs(toCruiser.Determinant()));
  _parts = {{&whole.SeenObject(), toCruiser.Point({}), size}};
  _hull = whole.SeenSprite()->box;
  _hull = {toCruiser.Point(_hull.min), toCruiser.Point(_hull.max)};
  for (const auto& [building, at] : cruiser.Buildings) {
    if (Templates::Exists(building)) _parts.push_back({&Templates::Load(building), at});
  }
}

void CruiserPicture::Draw(Painter& painter) const {
  if (_parts.empty() || !_rect) return;
  const Bounds box = _rect->Box();
  if (!painter.Sees(box)) return;
  float scale = box.Size().x / _hull.Size().x;
  if (_keepsWithin) scale = std::min(scale, box.Size().y / (_hull.max.y - battle::WaterLine));
  const float facing = _rect->IsMirrored() ? -1.0f : 1.0f;
  const Painter::State before = painter.state;
  painter.state.colour = before.colour * colour;
  painter.state.isPicture = true;
  for (const Part& part : _parts) {
    const Vector2 at = part.at - Vector2{_hull.Centre().x, battle::WaterLine};
    painter.state.frame =
        before.frame *
        Affine{facing * scale * part.size, 0, 0, scale * part.size, box.Centre().x + at.x * facing * scale,
               box.min.y + at.y * scale};
    painter.state.look = &part == &_parts.front() ? std::string_view(_look) : std::string_view(_fleet);
    painter.BranchAtOrigin(*part.drawing);
  }
  painter.state = before;
}

void CruiserWreck::AddFields(Fields& fields) {
  fields.Add("pieces", _pieces).Main();
  fields.Add("length", _length);
}

void CruiserWreck::Show(const data::FittedOutCruiser& cruiser) {
  const auto& whole = Templates::Load("BattleScene/Hulls/" + cruiser.Hull).Get<battle::Cruiser>();
  battle::ShowWrecks(whole, _pieces);
  const Bounds& ship = whole.Sprite()->box;
  const float scale = _length / ship.Size().x;
  for (SpriteRenderer* piece : _pieces) {
    piece->paint.look = cruiser.Look;
    SceneObject& object = piece->GameObject();
    object.at = (object.at - Vector2{ship.Centre().x, battle::WaterLine}) * scale;
    object.scale = object.scale * scale;
  }
}

}  // namespace warfleet::screens
