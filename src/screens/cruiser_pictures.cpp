/*
 * Draws cruisers and single items straight from the battle templates. Showing something records
 * pointers to templates with their places in the hull's metres, and the bounds to be seen; drawing
 * later maps those metres into the painter's frame with one transform. The picture derives that
 * transform from its rectangle, while the ship at rest is only shifted. The wreck works
 * differently: it moves and scales its own sprite pieces once, when shown.
 */
#include "screens/cruiser_pictures.h"

#include "battle/buildables/i_unit.h"
#include "battle/hulls/bodykits.h"
#include "battle/hulls/cruiser.h"
#include "battle/hulls/cruiser_deaths.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "data/model/loadout.h"
#include "engine/drawing/painter.h"
#include "engine/drawing/sprites.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/templates.h"

namespace warfleet::screens {

static const RegisterComponents<CruiserPicture, CruiserAtRest, CruiserWreck> registered;

std::string LookOfHull(int bodykit, const std::string& side) {
  const battle::Bodykit* const worn = battle::FindBodykit(bodykit);
  return worn ? worn->look : side;
}

data::FittedOutCruiser OwnCruiser(const data::ApplicationModel& application) {
  const data::Loadout& loadout = *application.GetDataProvider().GetGameModel().PlayerLoadout;
  // value_or evaluates its argument first, so the loadout is read even if there is a last cruiser.
  return application.LastCruiser.value_or(
      data::FittedOutCruiser{.Hull = loadout.Hull.PrefabName(), .Look = LookOfHull(loadout.SelectedBodykit, "player")});
}

// The determinant is the growth in area, so its root is the growth in length. Scales of -2 and 2
// give -4, hence 2; without abs, a mirrored frame would give NaN.
static float ScaleOf(const Affine& frame) { return std::sqrt(std::abs(frame.Determinant())); }

// Returns the place and scale of the ship in her hull's frame. She is the hull itself or, for a boss, an object on it.
static Affine ShipWithin(const battle::Cruiser& hull) {
  // Going through the world and back cancels the place of the hull itself. If she is the hull, the
  // result is the identity.
  return hull.GameObject().ToWorld().Inverse() * hull.VisibleObject().ToWorld();
}

// Returns the bounds of all pictures of a template, in metres from its origin.
static Bounds BoundsOf(const SceneObject& drawing) {
  Bounds all;
  for (const SpriteRenderer* const picture : drawing.FindAllBelow<SpriteRenderer>(SceneObject::Inactive::LeftOut)) {
    if (!picture->sprite) continue;
    all.Include(picture->WorldBounds().min);
    all.Include(picture->WorldBounds().max);
  }
  return all;
}

void CruiserDrawing::Show(const data::FittedOutCruiser& cruiser) {
  _look = cruiser.Look;
  _fleet = cruiser.Fleet;

  const auto& hull = Templates::Load("BattleScene/Hulls/" + cruiser.Hull).Get<battle::Cruiser>();
  const Affine shipToHull = ShipWithin(hull);
  const Bounds& picture = hull.VisibleSprite()->box;
  _hull = {shipToHull.Point(picture.min), shipToHull.Point(picture.max)};
  _view = _hull;
  // Undoes an earlier close-up, as the same drawing can be shown again.
  _isHullPale = false;

  const float scale = ScaleOf(shipToHull);
  // The hull goes in first because parts are drawn in list order, so the buildings cover it.
  _parts = {{.drawing = &hull.VisibleObject(), .at = shipToHull.Point({}), .scale = scale, .isHull = true}};
  for (const auto& [building, at] : cruiser.Buildings) {
    if (!Templates::Exists(building)) continue;
    _parts.push_back({.drawing = &Templates::Load(building), .at = at});
    // Only the top of the view grows. A building placed at 3 m whose picture rises 6 m lifts it to
    // 9 m, while the width stays that of the hull.
    _view.max.y = std::max(_view.max.y, at.y + BoundsOf(*_parts.back().drawing).max.y);
  }
}

// Returns the view of a building or a unit from close by, with some of its surroundings.
static Bounds CloseView(const Bounds& item) {
  constexpr float margin = 1.35f;
  constexpr Vector2 minSize{9.5f, 4.4f};  // in metres; from closer, the pictures would be blurred
  // An item of 4 by 4 m grows to 5.4 by 5.4 m, and its width is then raised to 9.5 m.
  const Vector2 size{std::max(item.Size().x * margin, minSize.x), std::max(item.Size().y * margin, minSize.y)};
  return {item.Centre() - size / 2, item.Centre() + size / 2};
}

void CruiserDrawing::CloseInOnLastBuilding() {
  // Call this after showing a cruiser whose last building has a template; otherwise the last part
  // is the hull.
  const Part& building = _parts.back();
  const Bounds box = BoundsOf(*building.drawing);
  _view = CloseView({building.at + box.min, building.at + box.max});
  _isHullPale = true;
}

void CruiserDrawing::ShowAlone(const battle::IUnit& unit) {
  constexpr float altitude = 2.4f;  // of aircraft, in metres
  const bool flies = unit.GetTargetType() == battle::TargetType::Aircraft;
  const Vector2 at{0, battle::WaterLine + (flies ? altitude : 0)};
  // Only a pointer is kept, so the unit must outlive its use here. As it isn't marked as the hull,
  // it takes the look of the fleet and no haze.
  _parts = {{.drawing = &unit.GameObject(), .at = at}};
  const Bounds box = BoundsOf(unit.GameObject());
  _view = CloseView({at + box.min, at + box.max});
}

void CruiserDrawing::Draw(Painter& painter, const Affine& place) const {
  const Painter::State before = painter.state;
  for (const Part& part : _parts) {
    painter.state.isPreview = true;
    // Applied from right to left: the part is scaled and placed in the hull's metres, then mapped
    // by the caller's transform, then by the painter's own frame.
    painter.state.frame = before.frame * place * Affine{part.scale, 0, 0, part.scale, part.at.x, part.at.y};
    painter.state.look = part.isHull ? _look : _fleet;
    if (part.isHull && _isHullPale) painter.state.AddHaze(0.5f);
    painter.BranchAtOrigin(*part.drawing);
    // Without this, the haze on the hull would also cover the buildings drawn after it.
    painter.state = before;
  }
}

void CruiserPicture::AddFields(Fields& fields) {
  fields.Add("colour", colour);
  fields.Add("takesPointer", takesPointer);
  fields.Add("keepsWithin", _keepsWithin);
}

float CruiserPicture::Scale() const {
  const Bounds& shown = _cruiser.View();
  const Vector2 size = _rect->Box().Size();
  const float scale = size.x / shown.Size().x;
  if (!_keepsWithin) return scale;
  const float height = std::min(shown.Size().y, shown.max.y - battle::WaterLine);  // nothing below the water counts
  // The tighter side wins. In a rectangle of 400 by 100 units, a view 20 m wide with 10 m above
  // the water could have 20 units per metre by width but only 10 by height, so it gets 10.
  return std::min(scale, size.y / height);
}

float CruiserPicture::LowestVisible() const {
  if (!_keepsWithin) return battle::WaterLine;
  const float visibleHeight = _rect->Box().Size().y / Scale();
  // With 8 m visible, a view centred 10 m above the water starts at 6 m. Centred at 3 m, it would
  // start 1 m below the water, so it is held at the water line.
  return std::max(battle::WaterLine, _cruiser.View().Centre().y - visibleHeight / 2);
}

bool CruiserPicture::ShowsWaterLine() const { return LowestVisible() <= battle::WaterLine; }

void CruiserPicture::Draw(Painter& painter) const {
  const Bounds& shown = _cruiser.View();
  // Scale divides by this width and reads the rectangle, so both are checked before it is called.
  if (shown.Size().x <= 0 || !_rect) return;
  const Bounds box = _rect->Box();
  if (!painter.Sees(box)) return;

  const float scale = Scale();
  const float scaleX = _rect->IsMirrored() ? -scale : scale;
  // The signed scale keeps a mirrored ship centred: with the box centred at 200, the view at 5 m
  // and a scale of -10, the origin is 250, and 250 - 50 is 200 again.
  const Vector2 origin{box.Centre().x - shown.Centre().x * scaleX, box.min.y - LowestVisible() * scale};

  const Colour before = painter.state.colour;
  painter.state.colour = before * colour;
  _cruiser.Draw(painter, {scaleX, 0, 0, scale, origin.x, origin.y});
  painter.state.colour = before;
}

void CruiserAtRest::OnStart() { _cruiser.Show(OwnCruiser(data::ApplicationModelProvider::ApplicationModel())); }
// Shifts the ship by the right edge of her hull, so a bow at 12 m lands at 0.
void CruiserAtRest::Draw(Painter& painter) const { _cruiser.Draw(painter, {1, 0, 0, 1, -_cruiser.Hull().max.x, 0}); }

void CruiserWreck::AddFields(Fields& fields) {
  fields.Add("pieces", _pieces).Main();
  fields.Add("length", _length);
}

void CruiserWreck::Show(const data::FittedOutCruiser& cruiser) {
  const auto& hull = Templates::Load("BattleScene/Hulls/" + cruiser.Hull).Get<battle::Cruiser>();
  // This must come before the loop, which turns the metres set here into units; scaling the pieces
  // again without it would add to the earlier scaling.
  battle::ShowWrecks(hull, _pieces);  // places and scales the pieces as in a battle, in metres from the hull's origin
  const Bounds& ship = hull.Sprite()->box;
  // A boss's great ship lies higher than other wrecks, or the water would hide her low deck.
  constexpr float raisedBy = 2.2f;  // metres
  const bool isBoss = &hull.VisibleObject() != &hull.GameObject();
  // Lowering the reference point raises the pieces, since it is subtracted from their positions.
  const Vector2 amidships{ship.Centre().x, battle::WaterLine - (isBoss ? raisedBy : 0)};
  // A length of 1000 units for a ship of 50 m gives 20 units per metre, so a piece 10 m from
  // amidships ends up 200 units away.
  const float unitsPerMetre = _length / ship.Size().x;
  for (SpriteRenderer* piece : _pieces) {
    piece->paint.look = cruiser.Look;
    SceneObject& object = piece->GameObject();
    object.at = (object.at - amidships) * unitsPerMetre;
    object.scale *= unitsPerMetre;
  }
}

}  // namespace warfleet::screens
