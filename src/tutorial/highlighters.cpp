/*
 * Draws the player's attention to one object by darkening the rest of the screen, framing the
 * object and pointing an arrow at it. HighlightArgsFactory turns the object into a box in screen
 * pixels, and a CompositeHighlighter passes that box to all three effects. Highlight computes a
 * goal and, if the effect is hidden, a starting state; ShowLate then eases towards the goal, so a
 * new object makes a visible effect glide over. Positions stay in pixels until they are converted
 * to the parent's units for placing. CreateHighlighter has to come first, since it gives the arrow
 * its calculator.
 */
#include "tutorial/highlighters.h"

#include "core/camera.h"
#include "engine/drawing/screen.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/graphics.h"

namespace warfleet::tutorial {

static const RegisterComponents<InverseMaskHighlighter, FourSquareHighlighter, TopLeftRectangle, TopRightRectangle,
                                BottomLeftRectangle, BottomRightRectangle, ArrowHighlighter, HighlighterInitialiser>
    registered;

// WithBorder adds this on each side of the object, and FindArea takes it back where the edge of
// the screen is too near.
static constexpr float borderInPixels = 16;

// The lower left corner is at zero, so `max` is also the size of the screen, and callers use it as
// such.
static Bounds WholeScreen() {
  return {{}, {static_cast<float>(Screen::Current().width), static_cast<float>(Screen::Current().height)}};
}

// Returns the space in pixels that the frame needs beside the edge of the screen.
static float FindThickness(const SceneObject& highlighter) {
  constexpr float thicknessInUnits = 11;  // of the corners with their dark outline, and of a gap
  return thicknessInUnits * ui::Rect::Of(*highlighter.Parent()).PixelsPerUnit();
}

// Returns the highlighted area. If the edge of the screen leaves no room for the whole border on one side, the border
// is narrower on all sides, so that the frame is even. The frame may cover the object's outline, but no more.
static Bounds FindArea(const HighlightArgs& args, float thickness) {
  // With a thickness of 22 and an object whose bordered box starts 5 pixels from the edge, 17 are
  // missing, and each side moves inwards by 17: the border of 16 and 1 of the outline. Beyond the
  // edge the room is negative, but the shift stops at 16 + 3 = 19.
  constexpr float outlineInPixels = 3;
  const Vector2 low = args.BottomLeftPosition(), high = low + args.Size();
  const Vector2 roomAtTopRight = WholeScreen().max - high;
  const float room = std::min({low.x, low.y, roomAtTopRight.x, roomAtTopRight.y});
  const float missing = std::clamp(thickness - room, 0.0f, borderInPixels + outlineInPixels);
  return {low + Vector2{missing, missing}, high - Vector2{missing, missing}};
}

// Returns the fraction of the remaining distance to cover in this time: nearly all of it within a quarter of a second.
static float EaseFraction(float seconds) { return 1 - std::exp(-14 * seconds); }

// ---------------------------------------------------------------- positions

static HighlightArgs WithBorder(Vector2 low, Vector2 size) {
  constexpr Vector2 border{borderInPixels, borderInPixels};
  // The order is centre, lower left corner, size. An object at (100, 200) of size (50, 40) gives
  // centre (125, 220), corner (84, 184) and size (82, 72). The centre isn't moved by the border,
  // because the border is equal on all sides.
  return {low + size * 0.5f, low - border, size + border * 2};
}

// Scales the box around its centre: a width of 100 with a multiplier of 1.5 becomes 150, 25 more
// on each side. The border is added afterwards, so it isn't scaled.
HighlightArgs HighlightArgsFactory::CreateForOnCanvasObject(ui::Rect& rectTransform, float sizeMultiplier) {
  const Bounds box = rectTransform.ScreenBox();
  const Vector2 size = box.Size() * sizeMultiplier;
  return WithBorder(box.Centre() - size * 0.5f, size);
}

// The position is the object's centre. Two opposite corners are projected instead of the size,
// because the size in pixels depends on the camera.
HighlightArgs HighlightArgsFactory::CreateForInGameObject(Vector2 objectWorldPosition, Vector2 objectWorldSize) {
  const Vector2 half = objectWorldSize * 0.5f;
  const Vector2 low = _camera.WorldToScreenPoint(objectWorldPosition - half),
                high = _camera.WorldToScreenPoint(objectWorldPosition + half);
  return WithBorder(low, high - low);
}

void CompositeHighlighter::Highlight(const HighlightArgs& args) {
  for (ICoreHighlighter* highlighter : _highlighters) highlighter->Highlight(args);
}

void CompositeHighlighter::Unhighlight() {
  for (ICoreHighlighter* highlighter : _highlighters) highlighter->Unhighlight();
}

// Starts from the whole screen, so that the hole or the frame closes in on the object.
void Glide::Begin() { _now = WholeScreen(); }

// Moves both corners by the same fraction of what remains. In a frame of 1/60 s that is 1 -
// exp(-14 / 60), about 21 percent. The exponential makes the pace independent of the frame rate:
// two short steps leave the same remainder as one long step.
void Glide::Approach(const Bounds& goal, float seconds) {
  const float fraction = EaseFraction(seconds);
  _now = {Lerp(_now.min, goal.min, fraction), Lerp(_now.max, goal.max, fraction)};
}

// ---------------------------------------------------------------- the darkened screen

void InverseMaskHighlighter::AddFields(Fields& fields) { fields.Add("mask", mask).Child("."); }

void InverseMaskHighlighter::Highlight(const HighlightArgs& args) {
  _goal = FindArea(args, FindThickness(GameObject()));
  if (GameObject().IsActive()) return;  // ShowLate glides to the new goal
  // Sets the hole at once, so that the mask doesn't appear with the hole of an earlier highlight.
  _glide.Begin();
  GameObject().SetActive(true);
  mask->SetHoleOnScreen(_glide.Now(), _goal);
}

void InverseMaskHighlighter::ShowLate(float) {
  // Unscaled time keeps the glide going when the game's time is slowed or stopped.
  _glide.Approach(_goal, GetScene().GetClock().UnscaledDeltaTime());
  mask->SetHoleOnScreen(_glide.Now(), _goal);
}

// ---------------------------------------------------------------- the frame

void RectangleImage::OnCreated() {
  // A side whose width is set counts as upright, and its width is the thickness; otherwise the
  // height is. This has to be found out before the first UpdatePosition, which sets both
  // dimensions and so removes the difference.
  _rect = &GameObject().Get<ui::Rect>();
  _isUpright = ui::IsSet(_rect->width);
  _thickness = _isUpright ? _rect->width : _rect->height;
}

void RectangleImage::UpdatePosition(const HighlightArgs& args) {
  const ui::Rect& parent = ui::Rect::Of(*GameObject().Parent());
  const float pixelsPerUnit = parent.PixelsPerUnit();
  const float thickness = _thickness * pixelsPerUnit;
  // Each side is longer by its thickness, so that it covers the corner with the next side, too.
  Vector2 sizeInPixels{args.Size().x + thickness, thickness};
  // With a thickness of 10 and an area of 200 by 100 pixels, a horizontal side is 210 by 10 and an
  // upright one 10 by 110.
  if (_isUpright) sizeInPixels = {thickness, args.Size().y + thickness};
  const Vector2 positionInPixels = FindPosition(args, sizeInPixels);
  _rect->SetSize(sizeInPixels / pixelsPerUnit);
  _rect->SetOffset(parent.FromScreen(positionInPixels) - parent.Box().min);  // from the parent's lower left corner
}

// The four sides go round the area like a pinwheel, each covering the corner in its name, so they
// neither overlap nor leave a gap. For an area at (100, 100) of 200 by 100 and a thickness of 10,
// this upright side starts at (90, 100) and reaches up to 210.
Vector2 TopLeftRectangle::FindPosition(const HighlightArgs& args, Vector2 size) const {
  return args.BottomLeftPosition() - Vector2{size.x, 0};
}

// In the same example, the top side starts at (100, 200) and runs to x = 310, over the right
// corner.
Vector2 TopRightRectangle::FindPosition(const HighlightArgs& args, Vector2) const {
  return args.BottomLeftPosition() + Vector2{0, args.Size().y};
}

// The bottom side starts at (90, 90) and ends at x = 300, where the right side begins.
Vector2 BottomLeftRectangle::FindPosition(const HighlightArgs& args, Vector2 size) const {
  return args.BottomLeftPosition() + Vector2{args.Size().x - size.x, -size.y};
}

// The right side starts at (300, 90) and ends at y = 200, just below the top side.
Vector2 BottomRightRectangle::FindPosition(const HighlightArgs& args, Vector2 size) const {
  return args.BottomLeftPosition() + Vector2{args.Size().x, args.Size().y - size.y};
}

void FourSquareHighlighter::AddFields(Fields& fields) { fields.Add("rectangles", rectangles); }

void FourSquareHighlighter::Highlight(const HighlightArgs& args) {
  const float thickness = FindThickness(GameObject());
  const Vector2 screen = WholeScreen().max;
  // The sides lie outside the area, so each corner needs room for their thickness. FindArea alone
  // isn't enough for an object that reaches far off the screen: with a screen 1920 wide and a
  // thickness of 22, a right edge at 2000 becomes 1898.
  const auto keepOnScreen = [thickness, screen](Vector2 corner) {
    return Vector2{std::clamp(corner.x, thickness, screen.x - thickness),
                   std::clamp(corner.y, thickness, screen.y - thickness)};
  };
  const Bounds area = FindArea(args, thickness);
  _goal = {keepOnScreen(area.min), keepOnScreen(area.max)};
  if (GameObject().IsActive()) return;  // ShowLate glides to the new goal

  _glide.Begin();
  GameObject().SetActive(true);
  Place();
}

void FourSquareHighlighter::ShowLate(float) {
  _glide.Approach(_goal, GetScene().GetClock().UnscaledDeltaTime());
  Place();
}

void FourSquareHighlighter::Place() {
  // The canvas is laid out first, because UpdatePosition relies on the parent's box and scale.
  GameObject().FindAbove<ui::Canvas>()->Layout();
  const Bounds& box = _glide.Now();
  // The gliding box already contains the border, so it is passed on without WithBorder.
  for (RectangleImage* rectangle : rectangles) rectangle->UpdatePosition({box.Centre(), box.min, box.Size()});
}

// ---------------------------------------------------------------- the arrow

// Distance from the arrow's head to the frame, and how far the arrow swings back and forth.
static constexpr float gap = 4, swing = 12;

// Compares the diagonal, border included: 600 by 500 gives 781 and gets an arrow, 700 by 400 gives
// 806 and doesn't.
bool ArrowCalculator::ShouldShowArrow(Vector2 highlightableSize) const {
  constexpr float cutoffSizeInPixels = 800;
  return highlightableSize.Length() < cutoffSizeInPixels;
}

// The direction is the one in which the arrow points, so North means an arrow below the object. On
// a screen 1080 high, objects above about 720 get North; others get the diagonal that leads away
// from the middle, such as SouthWest at the lower left.
ArrowDirection ArrowCalculator::FindArrowDirection(Vector2 highlightableCenterPosition) const {
  constexpr float upperThird = 0.667f;
  const Vector2 object = highlightableCenterPosition;
  const Vector2 screenCentre = Vector2{_camera.PixelWidth(), _camera.PixelHeight()} * 0.5f;
  const bool isInUpperThird = object.y > upperThird * _camera.PixelHeight();
  const bool isLeft = object.x < screenCentre.x;
  const bool isCentred = object.x == screenCentre.x;
  if (isInUpperThird || isCentred) return ArrowDirection::North;

  const bool isLow = object.y < screenCentre.y;
  if (isLeft) return isLow ? ArrowDirection::SouthWest : ArrowDirection::NorthWest;
  return isLow ? ArrowDirection::SouthEast : ArrowDirection::NorthEast;
}

Vector2 ArrowCalculator::FindArrowHeadPosition(const HighlightArgs& args, ArrowDirection direction) const {
  // Indexed by the value of ArrowDirection, so the rows have to keep the order of that enum.
  constexpr Vector2 towards[]{{-1, 1}, {0, 1}, {1, 1}, {1, -1}, {-1, -1}, {0, -1}, {-1, 0}, {1, 0}};
  const Vector2 half = args.Size() * 0.5f;
  const Vector2 pointsTo = towards[static_cast<int>(direction)];
  // Puts the head on the side opposite to the direction. For a centre of (500, 400) and half a
  // size of (50, 30), NorthWest gives (550, 370), the lower right corner.
  return args.CenterPosition() - Vector2{half.x * pointsTo.x, half.y * pointsTo.y};
}

void ArrowHighlighter::AddFields(Fields& fields) {
  fields.Add("picture", picture).Child("Picture");
  fields.Add("keepsClearOf", keepsClearOf);
}

void ArrowHighlighter::Highlight(const HighlightArgs& args) {
  // An arrow left from a smaller object has to go when the new one is too large.
  if (!_calculator->ShouldShowArrow(args.Size())) return Unhighlight();
  const Bounds framed = FindArea(args, FindThickness(GameObject()));
  _goal = FindPose({args.CenterPosition(), framed.min, framed.Size()});
  if (GameObject().IsActive()) return;  // ShowLate glides to the new goal

  constexpr float startDistance = 200;
  // The arrow starts 200 units behind its goal with the final angle, so it flies in straight along
  // its own direction.
  const Vector2 start = _goal.head - UnitVector(_goal.angle) * (startDistance * PixelsPerUnit());
  _now = {start, _goal.angle};
  GameObject().SetActive(true);
  Place();
}

// Returns a pose that points away from the middle of the screen. If there is no room for it, returns the first other
// pose in which the arrow is fully visible and covers no panel, except the one that it points into.
ArrowHighlighter::Pose ArrowHighlighter::FindPose(const HighlightArgs& args) const {
  const auto poseFor = [&](ArrowDirection direction) {
    const Vector2 head = _calculator->FindArrowHeadPosition(args, direction);
    // The angle comes from the line between head and centre, not from the direction's name, so a
    // diagonal arrow at a wide object is flatter than 45 degrees.
    const Vector2 towardsCentre = _calculator->FindArrowDirectionVector(head, args.CenterPosition());
    return Pose{head, AngleOf(towardsCentre)};
  };
  const Pose usual = poseFor(_calculator->FindArrowDirection(args.CenterPosition()));
  if (HasRoom(usual, args.CenterPosition())) return usual;

  using enum ArrowDirection;
  const bool isOnRight = args.CenterPosition().x > WholeScreen().Centre().x;
  const ArrowDirection outwards = isOnRight ? East : West;
  const ArrowDirection inwards = isOnRight ? West : East;
  for (const ArrowDirection direction : {outwards, inwards, South, North, SouthWest, SouthEast, NorthWest, NorthEast}) {
    const Pose other = poseFor(direction);
    if (HasRoom(other, args.CenterPosition())) return other;
  }
  // Nowhere is there room, so the usual pose is taken even if it covers something.
  return usual;
}

// Returns the box around the turned arrow.
Bounds ArrowHighlighter::AreaOf(const Pose& pose) const {
  // Reckons with the far end of the swing: a picture 60 units high needs 60 + 4 + 12 = 76 from the
  // head to the tail.
  const Vector2 size = Vector2{picture->width, picture->height + gap + swing} * PixelsPerUnit();
  const Vector2 towardsTail = -UnitVector(pose.angle);
  const Vector2 tail = pose.head + towardsTail * size.y;
  const Vector2 toSide = Vector2{-towardsTail.y, towardsTail.x} * (size.x / 2);
  Bounds box{pose.head, pose.head};
  for (const Vector2 corner : {pose.head + toSide, pose.head - toSide, tail + toSide, tail - toSide}) {
    box.Include(corner);
  }
  return box;
}

bool ArrowHighlighter::HasRoom(const Pose& pose, Vector2 target) const {
  const Bounds box = AreaOf(pose), screen = WholeScreen();
  // Two opposite corners are enough, as both boxes have sides parallel to the axes.
  if (!screen.Contains(box.min) || !screen.Contains(box.max)) return false;
  return std::ranges::none_of(keepsClearOf, [&](ui::Rect* panel) {
    const Bounds covered = panel->ScreenBox();
    return panel->GameObject().IsActiveInScene() && covered.Overlaps(box) && !covered.Contains(target);
  });
}

void ArrowHighlighter::ShowLate(float) {
  const float fraction = EaseFraction(GetScene().GetClock().UnscaledDeltaTime());
  // Wrapping the difference makes the arrow turn the short way: from 170 to -170 degrees it turns
  // by 20, not by 340.
  _now = {Lerp(_now.head, _goal.head, fraction), _now.angle + WrapAngle(_goal.angle - _now.angle) * fraction};
  Place();
}

void ArrowHighlighter::Place() {
  const auto time = static_cast<float>(GetScene().GetClock().UnscaledTime());
  // The sine is mapped to 0 to 12 units, so with the gap the head stays 4 to 16 units away. The
  // swing isn't stored in _now, so it doesn't disturb the glide.
  const float swung = swing * (0.5f + 0.5f * std::sin(5 * time));
  const Vector2 head = _now.head - UnitVector(_now.angle) * ((gap + swung) * PixelsPerUnit());
  ui::Rect& rect = ui::Rect::Of(GameObject());
  GameObject().FindAbove<ui::Canvas>()->Layout();
  // Corrects the offset by the distance between the wanted and the present position. That needs a
  // fresh layout; with an outdated position the correction would be wrong.
  rect.SetOffset(rect.Offset() + ui::Rect::Of(*GameObject().Parent()).FromScreen(head) - GameObject().at);
  GameObject().turn = _now.angle + 90;  // the picture shows an arrow that points down
}

float ArrowHighlighter::PixelsPerUnit() const { return ui::Rect::Of(*GameObject().Parent()).PixelsPerUnit(); }

void HighlighterInitialiser::AddFields(Fields& fields) {
  fields.Add("inverseHighlighter", inverseHighlighter).Child("Curtain");
  fields.Add("fourSquareHighlighter", fourSquareHighlighter).Child("Frame");
  fields.Add("arrowHighlighter", arrowHighlighter).Child("Arrow");
}

ICoreHighlighter& HighlighterInitialiser::CreateHighlighter(const ICamera& camera) {
  // The calculator has to be set before the first Highlight, which asks it whether to show the
  // arrow.
  arrowHighlighter->Initialise(GetScene().Make<ArrowCalculator>(camera));
  return GetScene().Make<CompositeHighlighter>(
      std::vector<ICoreHighlighter*>{inverseHighlighter, fourSquareHighlighter, arrowHighlighter});
}

}  // namespace warfleet::tutorial
