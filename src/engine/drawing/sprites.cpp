#include "engine/drawing/sprites.h"

#include "engine/drawing/painter.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"

namespace warfleet {

static const RegisterComponents<SpriteRenderer, Outline, FillImage, LineRenderer, BoltRenderer, TrailRenderer,
                                WorldText, PaintBelow, SideTint, DrawnAside>
    registered;

void Paint::AddFields(Fields& fields) {
  fields.Add("look", look);
  fields.Add("colour", colour);
  fields.Add("added", added);
  fields.Add("lamps", lamps).Within(0, 1);
}

void PaintBelow::AddFields(Fields& fields) { fields.Add("paint", paint); }

static void Add(Colour& sum, const Colour& colour) { sum = {sum.r + colour.r, sum.g + colour.g, sum.b + colour.b, 0}; }

void PaintBelow::BeforeDraw(Painter& painter) const {
  Painter::State& state = painter.state;
  if (!paint.look.empty()) state.look = paint.look;
  state.colour = state.colour * paint.colour;
  Add(state.added, paint.added);
  state.lamps *= paint.lamps;
}

// Returns 0 in the view of one cruiser, where all colours are easy to see, and 1 in the view of the whole battle.
static float FindWideness(const Painter::State& state) {
  constexpr float oneCruiserInM = 60, wholeBattleInM = 90;  // widths of views
  const float viewWidthInM =
      static_cast<float>(state.clip.right - state.clip.left) / state.world.Vector({1, 0}).Length();
  return Clamp((viewWidthInM - oneCruiserInM) / (wholeBattleInM - oneCruiserInM), 0, 1);
}

// Mixes in the colour of the side: the looks "player" and "opponent" are also names of colours.
void SideTint::BeforeDraw(Painter& painter) const {
  constexpr float mostTint = 0.4f, mostGlow = 0.26f;  // without the glow, the tint would darken the pictures
  Painter::State& state = painter.state;
  const float wideness = FindWideness(state);
  Colour side;
  if (state.isPreview || wideness == 0 || !ParseColour(state.look, side)) return;

  const float brightest = std::max({side.r, side.g, side.b});
  const Colour paint{side.r / brightest, side.g / brightest, side.b / brightest, 1};
  state.isSideTinted = true;
  painter.sideTint = Lerp(Colour{}, paint, mostTint * wideness);
  painter.sideGlow = Lerp({0, 0, 0, 0}, side, mostGlow * wideness);
}

static std::vector<const DrawnElsewhere*>& AllElsewhere() {
  static std::vector<const DrawnElsewhere*> all = [] {
    constexpr size_t usualNumber = 1000;  // projectiles in flight, and the units that fire them
    std::vector<const DrawnElsewhere*> empty;
    empty.reserve(usualNumber);
    return empty;
  }();
  return all;
}
void DrawnElsewhere::OnSwitchedOn() { AllElsewhere().push_back(this); }
void DrawnElsewhere::OnSwitchedOff() { std::erase(AllElsewhere(), this); }

void DrawnAside::BeforeDraw(Painter& painter) const {
  if (by == Vector2{} && behind == 0) return;
  constexpr float smaller = 0.34f, paler = 0.15f;  // at the very back, where `behind` is 1
  const float scale = 1 - smaller * behind;
  const Vector2 centre = behind > 0 && middle ? middle->WorldPosition() : Vector2{};
  // Shrinks towards the centre, then moves.
  const Affine change{scale, 0, 0, scale, by.x + centre.x * (1 - scale), by.y + centre.y * (1 - scale)};

  Painter::State& state = painter.state;
  const Affine worldBefore = state.world;
  state.world = worldBefore * change;
  const Affine changeInPixels = state.world * worldBefore.Inverse();
  state.frame = changeInPixels * state.frame;
  if (behind > 0) state.AddHaze(paler * behind);
}

// Draws a body at its interpolated position between two physics steps.
void Rigidbody::BeforeDraw(Painter& painter) const {
  if (_lastMotion == Vector2{}) return;
  const Vector2 moved = painter.state.world.Vector(DrawnPosition() - GameObject().WorldPosition());
  painter.state.frame.tx += moved.x;
  painter.state.frame.ty += moved.y;
}

float DrawnElsewhere::MaxReach() {
  float furthest = 0;
  for (const DrawnElsewhere* elsewhere : AllElsewhere()) furthest = std::max(furthest, elsewhere->Reach());
  return furthest;
}

Vector2 DrawnElsewhere::Offset(const SceneObject& object, Vector2 at) {
  Vector2 seen = at;
  for (const SceneObject* above = &object; above; above = above->Parent()) {
    if (const DrawnElsewhere* const elsewhere = above->Find<DrawnElsewhere>()) seen += elsewhere->OffsetAt(seen);
  }
  return seen - at;
}

void SpriteRenderer::AddFields(Fields& fields) {
  fields.Add("sprite", sprite).Main();
  fields.Add("paint", paint);
  fields.Add("built", built).Within(0, 1);
  fields.Add("flipX", flipX);
  fields.Add("flipY", flipY);
  fields.Add("light", light);
  fields.Add("size", size);
  fields.Add("repeat", repeat).Within(1, 100);
}

static Bounds BoxOf(const Picture* picture, Vector2 size) {
  if (!picture) return Bounds::Around({}, size);
  if (size == Vector2{}) return picture->box;
  const Vector2 own = picture->box.Size();
  const Vector2 factor{own.x > 0 ? size.x / own.x : 1, own.y > 0 ? size.y / own.y : 1};
  const auto stretched = [&](Vector2 corner) { return Vector2{corner.x * factor.x, corner.y * factor.y}; };
  return {stretched(picture->box.min), stretched(picture->box.max)};
}

Bounds SpriteRenderer::WorldBounds() const {
  Bounds box = BoxOf(sprite, size);
  box.max.x += box.Size().x * static_cast<float>(repeat - 1);
  return GameObject().ToWorld().Box(box);
}

// Draws the finished part below, the blueprint above, and the glow of welding along the seam.
static void DrawUnfinished(Painter& painter, const SpriteRenderer& renderer, const Bounds& box, PictureStyle style) {
  const Picture& sprite = *renderer.sprite;
  const float built = renderer.built;
  style.part.max.y = built;
  if (built > 0) painter.Picture(sprite, box, style);

  PictureStyle blueprint{.colour = style.colour, .flipX = style.flipX, .flipY = style.flipY, .look = "blueprint"};
  blueprint.part.min.y = built;
  painter.Picture(sprite, box, blueprint);
  if (built <= 0) return;  // there is no seam yet

  PictureStyle seam{.flipX = style.flipX, .flipY = style.flipY, .asSilhouette = true};
  const float height = std::max(0.01f, box.Size().y);
  const auto drawSeam = [&](float thicknessInM, float alpha) {
    const float half = thicknessInM / 2 / height;  // as a fraction of the picture, like `built`
    seam.part = {{0, std::max(0.0f, built - half)}, {1, std::min(1.0f, built + half)}};
    seam.colour.a = alpha * style.colour.a;
    painter.Picture(sprite, box, seam);
  };
  drawSeam(0.34f, 0.3f);  // a faint glow around the bright seam
  drawSeam(0.14f, 1);
}

void SpriteRenderer::Draw(Painter& painter) const {
  if (!sprite) return;
  Bounds box = BoxOf(sprite, size);
  PictureStyle style{.colour = paint.colour,
                     .added = paint.added,
                     .light = light,
                     .flipX = flipX,
                     .flipY = flipY,
                     .look = paint.look,
                     .lamps = paint.lamps};
  if (painter.state.isSideTinted && light == Light::Sky) {
    style.colour = style.colour * painter.sideTint;
    Add(style.added, painter.sideGlow);
  }
  if (built < 1) return DrawUnfinished(painter, *this, box, style);

  painter.Picture(*sprite, box, style);
  const float width = box.Size().x;
  for (int i = 1; i < repeat; ++i) {
    box = {{box.max.x, box.min.y}, {box.max.x + width, box.max.y}};
    painter.Picture(*sprite, box, style);
  }
}

void Outline::AddFields(Fields& fields) { fields.Add("breadth", breadth).Within(0.1, 2); }

// Draws the silhouettes of all pictures `copies` times, shifted by `radius` pixels: first up, then all around.
void Outline::DrawRing(Painter& painter, float radius, int copies, const Colour& ringColour) const {
  const Affine before = painter.state.frame;
  const Affine fromWorld = before * GameObject().ToWorld().Inverse();
  for (const SpriteRenderer* const picture : pictures) {
    if (!picture->sprite || !picture->IsActiveAndEnabled()) continue;
    const Affine frame = fromWorld * picture->GameObject().ToWorld();
    const Bounds box = BoxOf(picture->sprite, picture->size);
    const PictureStyle style{.colour = ringColour.WithAlpha(ringColour.a * picture->paint.colour.a),
                             .flipX = picture->flipX,
                             .flipY = picture->flipY,
                             .look = picture->paint.look,
                             .asSilhouette = true};
    for (int i = 0; i < copies; ++i) {
      const Vector2 shift = UnitVector(360.0f * static_cast<float>(i) / static_cast<float>(copies) - 90) * radius;
      painter.state.frame = Affine{1, 0, 0, 1, shift.x, shift.y} * frame;
      painter.Picture(*picture->sprite, box, style);
    }
  }
  painter.state.frame = before;
}

// Draws a pale line with an edge in `colour`. That colour alone would vanish beside a red ship, and look like fire on a
// blue one.
void Outline::DrawSelection(Painter& painter, float pixel) const {
  constexpr Colour cream = Colour::Bytes(255, 244, 214), night = Colour::Bytes(23, 35, 46);
  DrawRing(painter, 7 * pixel, 24, colour);
  DrawRing(painter, 4.6f * pixel, 16, cream);
  DrawRing(painter, 2.4f * pixel, 8, cream);  // fills the gaps beside thin masts
  DrawRing(painter, 0, 1, night);  // otherwise, the pale line would show through unfinished buildings and units
}

// Draws a thin line in the side's colour: the looks "player" and "opponent" are also names of colours.
void Outline::DrawSide(Painter& painter, float pixel) const {
  constexpr float whiteness = 0.2f, mostAlpha = 0.8f;
  const float strength = FindWideness(painter.state);
  Colour side;
  if (strength == 0 || !ParseColour(painter.state.look, side)) return;
  DrawRing(painter, 1.5f * pixel, 4, Lerp(side, Colour{}, whiteness).WithAlpha(mostAlpha * strength));
}

// Draws the silhouettes a little higher, so that a pale line remains above the pictures. Blueprints are translucent,
// and would turn pale as a whole.
void Outline::DrawEdgeLight(Painter& painter, float pixel) const {
  if (std::ranges::any_of(pictures, [](const SpriteRenderer* picture) { return picture->built < 1; })) return;
  DrawRing(painter, 1.5f * pixel, 1, painter.edgeLight);
}

void Outline::Draw(Painter& painter) const {
  const bool isSelected = colour.a > 0;
  const bool isLit = painter.edgeLight.a > 0;
  const bool isVisible = isSelected || showsSide || isLit;
  if (!isVisible || painter.state.isPreview) return;

  constexpr float usualViewHeight = 720;  // pixels; in larger windows, the lines are wider
  const Painter::ClipArea& view = painter.state.clip;
  const float pixel = static_cast<float>(view.bottom - view.top) / usualViewHeight;
  if (isSelected) return DrawSelection(painter, breadth * pixel);

  if (isLit) DrawEdgeLight(painter, pixel);
  if (showsSide) DrawSide(painter, pixel);
}

void FillImage::AddFields(Fields& fields) {
  fields.Add("sprite", sprite).Main();
  fields.Add("size", size);
  fields.Add("colour", colour);
  fields.Add("direction", direction);
  fields.Add("fillAmount", fillAmount).Within(0, 1);
}
Bounds FillImage::WorldBounds() const { return GameObject().ToWorld().Box(BoxOf(sprite, size)); }

void FillImage::Draw(Painter& painter) const {
  if (painter.state.isPreview) return;
  const float share = Clamp(fillAmount, 0, 1);
  if (share <= 0) return;
  const Bounds box = BoxOf(sprite, size);
  if (direction == Direction::Radial) return painter.Pie(sprite, box, share, {.colour = colour});

  const Vector2 filled = direction == Direction::Right ? Vector2{share, 1} : Vector2{1, share};
  if (sprite) {
    painter.Picture(*sprite, box, {.colour = colour, .part = {{0, 0}, filled}});
  } else {
    const Vector2 full = box.Size();
    painter.Area({box.min, {box.min.x + full.x * filled.x, box.min.y + full.y * filled.y}}, colour);
  }
}

void LineRenderer::AddFields(Fields& fields) {
  fields.Add("points", points);
  fields.Add("inWorld", inWorld);
  fields.Add("width", width);
  fields.Add("colour", colour);
  fields.Add("endColour", endColour);
  fields.Add("texture", texture);
  fields.Add("light", light);
}

static Colour ColourAt(const LineRenderer& line, size_t point) {
  const float last = static_cast<float>(line.points.size() - 1);
  return Lerp(line.colour, line.endColour, static_cast<float>(point) / last);
}

// Draws the whole picture on each segment, stretched along it. The caller restores the painter's frame.
static void DrawPictures(Painter& painter, const LineRenderer& line) {
  const Affine frame = painter.state.frame;
  for (size_t i = 1; i < line.points.size(); ++i) {
    const Vector2 start = line.points[i - 1];
    const Vector2 along = line.points[i] - start;
    const Vector2 up = Vector2{-along.y, along.x}.Normalised() * line.width;
    // In this frame, the segment runs from (0, 0) to (1, 0) and is 1 wide.
    painter.state.frame = frame * Affine{along.x, along.y, up.x, up.y, start.x, start.y};
    painter.Picture(*line.texture, {{0, -0.5f}, {1, 0.5f}}, {.colour = ColourAt(line, i), .light = line.light});
  }
}

void LineRenderer::Draw(Painter& painter) const {
  if (points.size() < 2) return;
  const Affine before = painter.state.frame;
  if (inWorld) painter.state.frame = painter.state.world;
  if (texture) {
    DrawPictures(painter, *this);
  } else {
    static std::vector<Painter::LinePoint> line;  // reused, to save allocations
    line.clear();
    for (size_t i = 0; i < points.size(); ++i) line.push_back({points[i], width, ColourAt(*this, i)});
    painter.Line(line, light);
  }
  painter.state.frame = before;
}

void BoltRenderer::AddFields(Fields& fields) {
  fields.Add("width", width);
  fields.Add("duration", duration);
  fields.Add("jag", jag);
  fields.Add("colour", colour);
}

static uint32_t NextRandom(uint32_t last) { return last * 1664525u + 1013904223u; }

void BoltRenderer::Trigger(Vector2 from, Vector2 to) {
  start = from;
  end = to;
  remaining = duration;
  seed = NextRandom(seed);
}

void BoltRenderer::ShowFrame(float deltaTime) { remaining = std::max(0.0f, remaining - deltaTime); }

// Turns the upper 24 bits of a random number into a number from -1 to 1.
static float ToDeviation(uint32_t random) { return (random >> 8) / 8388608.0f - 1; }

// Returns the corners of a bolt, without widths and colours.
static std::vector<Painter::LinePoint> Corners(const BoltRenderer& bolt) {
  constexpr float pieceLengthInM = 0.8f;
  constexpr int minPieces = 4, maxPieces = 40;
  const Vector2 along = bolt.end - bolt.start;
  const Vector2 across = Vector2{-along.y, along.x}.Normalised();
  const int pieces = std::clamp(static_cast<int>(along.Length() / pieceLengthInM), minPieces, maxPieces);
  std::vector<Painter::LinePoint> corners;
  uint32_t random = bolt.seed;
  for (int i = 0; i <= pieces; ++i) {
    random = NextRandom(random);
    const bool isEnd = i == 0 || i == pieces;
    const float aside = isEnd ? 0 : ToDeviation(random) * bolt.jag;
    const float share = static_cast<float>(i) / static_cast<float>(pieces);
    corners.push_back({.at = bolt.start + along * share + across * aside});
  }
  return corners;
}

void BoltRenderer::Draw(Painter& painter) const {
  if (remaining <= 0 || start == end) return;
  std::vector<Painter::LinePoint> corners = Corners(*this);
  const auto draw = [&](float lineWidth, const Colour& lineColour, Light light) {
    for (Painter::LinePoint& corner : corners) corner = {corner.at, lineWidth, lineColour};
    painter.Line(corners, light);
  };

  const Affine before = painter.state.frame;
  painter.state.frame = painter.state.world;  // both ends are world positions
  const float shareLeft = remaining / std::max(0.01f, duration);
  const float alpha = colour.a * std::min(1.0f, 2 * shareLeft);  // fades in the second half
  constexpr float glowWidths = 3, glowAlpha = 0.35f, coreWhiteness = 0.6f;
  draw(width * glowWidths, colour.WithAlpha(alpha * glowAlpha), Light::Added);
  draw(width, Lerp(colour, {1, 1, 1, 1}, coreWhiteness).WithAlpha(alpha), Light::Own);
  painter.state.frame = before;
}

void TrailRenderer::AddFields(Fields& fields) {
  fields.Add("delay", delay).Within(0, 10);
  fields.Add("duration", duration);
  fields.Add("width", width);
  fields.Add("endWidth", endWidth);
  fields.Add("colour", colour);
  fields.Add("sideShare", sideShare).Within(0, 1);
  fields.Add("light", light);
  fields.Add("emitting", emitting);
}

void TrailRenderer::ShowLate(float deltaTime) {
  _age += deltaTime;
  const auto isVisible = [this](const Point& point) { return _age - point.since < duration; };
  points.erase(points.begin(), std::find_if(points.begin(), points.end(), isVisible));
  if (!emitting || _age < delay) return;

  constexpr size_t usualNumber = 64;      // reserved at once, because growing step by step would copy the points often
  constexpr float shortestPiece = 0.05f;  // metres
  if (points.capacity() < usualNumber) points.reserve(usualNumber);
  const Vector2 at = GameObject().WorldPosition();
  if (points.empty() || Distance(points.back().at, at) >= shortestPiece) points.push_back({at, _age});
}

// Mixes in the colour of the trail's side: the looks "player" and "opponent" are also names of colours.
static Colour ColourOf(const TrailRenderer& trail, std::string_view look) {
  Colour side;
  if (trail.sideShare <= 0 || !ParseColour(look, side)) return trail.colour;
  return Lerp(trail.colour, side.WithAlpha(trail.colour.a), trail.sideShare);
}

// Returns the world position at which the current object is drawn. It may differ from the object's own.
static Vector2 DrawnAt(const Painter::State& state) { return state.world.Inverse().Point(state.frame.Point({})); }

void TrailRenderer::Draw(Painter& painter) const {
  if (points.empty()) return;
  const Colour mixed = ColourOf(*this, painter.state.look);

  static std::vector<Painter::LinePoint> line;  // reused, to save allocations
  line.clear();
  for (const Point& point : points) {
    const float freshness = Clamp(1 - (_age - point.since) / duration, 0, 1);
    const float alpha = mixed.a * freshness * freshness;
    line.push_back({point.at, Lerp(endWidth, width, freshness), mixed.WithAlpha(alpha)});
  }
  if (emitting) line.push_back({DrawnAt(painter.state), width, mixed});

  const Affine objectFrame = painter.state.frame;
  painter.state.frame = painter.state.world;  // the points are world positions
  painter.Line(line, light);
  painter.state.frame = objectFrame;
}

void WorldText::AddFields(Fields& fields) {
  fields.Add("text", text).Main();
  fields.Add("font", font);
  fields.Add("height", height);
  fields.Add("colour", colour);
}

void WorldText::Draw(Painter& painter) const {
  if (text.empty()) return;
  const Affine before = painter.state.frame;
  // Keep the text readable on a mirrored object.
  if (before.Determinant() > 0) painter.state.frame = before * Affine{-1, 0, 0, 1, 0, 0};
  const TextStyle style{.font = font, .size = height, .align = TextStyle::Align::Centre};
  painter.Text(TextBlock(text, style, painter.PixelsPerUnit()), {}, colour);
  painter.state.frame = before;
}

}  // namespace warfleet
