/*
 * Registers the visible components of the scene, names their fields, and keeps the little state
 * that changes while they are shown. Sprites and fill images work out their bounds in two steps:
 * BoxOf gives the box in the object's own frame, BoundsIn carries it into the world. Bolts and
 * trails live on frame time: a bolt counts down after Trigger, a trail gathers points as its
 * object moves and drops them by age.
 */
#include "engine/sprites.h"

#include "engine/fields.h"
#include "engine/picture.h"
#include "engine/scene.h"

namespace warfleet {

static const RegisterComponents<SpriteRenderer, FillImage, LineRenderer, BoltRenderer, TrailRenderer, WorldText, PaintBelow>
    registered;

void Paint::AddFields(Fields& fields) {
  fields.Add("look", look);
  fields.Add("colour", colour);
  fields.Add("added", added);
}

void PaintBelow::AddFields(Fields& fields) { fields.Add("paint", paint); }

void SpriteRenderer::AddFields(Fields& fields) {
  fields.Add("sprite", sprite).Main();
  fields.Add("paint", paint);
  fields.Add("built", built).Within(0, 1);
  fields.Add("flipX", flipX);
  fields.Add("flipY", flipY);
  fields.Add("light", light);
  fields.Add("size", size);
}

// The upright rectangle around a box that stands in a frame.
static Bounds BoundsIn(const Affine& frame, const Bounds& box) {
  // A turned frame can make any corner the outermost one, so two opposite corners would not be
  // enough.
  const Vector2 first = frame.Point(box.min);
  Bounds bounds{first, first};
  bounds.Include(frame.Point(box.max));
  bounds.Include(frame.Point({box.min.x, box.max.y}));
  bounds.Include(frame.Point({box.max.x, box.min.y}));
  return bounds;
}

// A size of zero means the picture's own box. Otherwise the box is stretched from the origin, so
// the origin keeps its relative place in it: a box from (-1, 0) to (3, 2) with size (8, 1) becomes
// (-2, 0) to (6, 1).
static Bounds BoxOf(const Picture* picture, Vector2 size) {
  if (!picture) return Bounds::Around({}, size);
  if (size == Vector2{}) return picture->box;
  const Vector2 own = picture->box.Size();
  // A picture without width or height keeps that measure, which avoids a division by zero.
  const Vector2 factor{own.x > 0 ? size.x / own.x : 1, own.y > 0 ? size.y / own.y : 1};
  const auto stretched = [&](Vector2 corner) { return Vector2{corner.x * factor.x, corner.y * factor.y}; };
  return {stretched(picture->box.min), stretched(picture->box.max)};
}

Bounds SpriteRenderer::WorldBounds() const { return BoundsIn(GameObject().ToWorld(), BoxOf(sprite, size)); }

void FillImage::AddFields(Fields& fields) {
  fields.Add("sprite", sprite).Main();
  fields.Add("size", size);
  fields.Add("colour", colour);
  fields.Add("direction", direction);
  fields.Add("fillAmount", fillAmount).Within(0, 1);
}
Bounds FillImage::WorldBounds() const { return BoundsIn(GameObject().ToWorld(), BoxOf(sprite, size)); }

void LineRenderer::AddFields(Fields& fields) {
  fields.Add("points", points);
  fields.Add("inWorld", inWorld);
  fields.Add("width", width);
  fields.Add("colour", colour);
  fields.Add("endColour", endColour);
  fields.Add("texture", texture);
  fields.Add("light", light);
}

void BoltRenderer::AddFields(Fields& fields) {
  fields.Add("width", width);
  fields.Add("duration", duration);
  fields.Add("jag", jag);
  fields.Add("colour", colour);
}

void BoltRenderer::Trigger(Vector2 from, Vector2 to) {
  start = from;
  end = to;
  remaining = duration;
  // One step of a linear congruential generator, so that the next bolt has another seed.
  seed = seed * 1664525u + 1013904223u;
}

void BoltRenderer::ShowFrame(float deltaTime) { remaining = std::max(0.0f, remaining - deltaTime); }

void TrailRenderer::AddFields(Fields& fields) {
  fields.Add("duration", duration);
  fields.Add("width", width);
  fields.Add("endWidth", endWidth);
  fields.Add("colour", colour);
  fields.Add("light", light);
  fields.Add("emitting", emitting);
}

// Points are kept oldest first. They go on ageing when nothing is emitted, so a trail that is
// switched off fades out instead of freezing.
void TrailRenderer::ShowLate(float deltaTime) {
  for (Point& point : points) point.age += deltaTime;
  std::erase_if(points, [this](const Point& point) { return point.age >= duration; });
  if (!emitting) return;
  const Vector2 at = GameObject().WorldPosition();
  constexpr float shortestPiece = 0.05f;
  // Old points are gone by now, so the list may be empty and back() must not be asked first. An
  // object that moves less than 0.05 from its last point adds none until that point has expired.
  if (points.empty() || Distance(points.back().at, at) >= shortestPiece) points.push_back({at, 0});
}

void WorldText::AddFields(Fields& fields) {
  fields.Add("text", text).Main();
  fields.Add("font", font);
  fields.Add("height", height);
  fields.Add("colour", colour);
}

}  // namespace warfleet
