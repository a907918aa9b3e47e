#include "engine/drawing/painter.h"

#include <SDL.h>

#include "engine/files/picture.h"
#include "engine/objects/component_type.h"

namespace warfleet {

void Painter::Begin(int width, int height) {
  state = {};
  state.clip = _window = {0, 0, width, height};
  state.frame = state.world = {1, 0, 0, -1, 0, static_cast<float>(height)};  // y points up from the lower edge
  drawCalls = quads = 0;
  // If an exception ended the last frame, these haven't been reset yet.
  _sorted.clear();
  isOverlay = false;
  DropTriangles();
}

void Painter::State::AddHaze(float haze) {
  constexpr Colour air{0.62f, 0.77f, 0.79f, 0};
  const float share = haze / (1 - haze);  // because the painter multiplies added colours by `colour`, too
  colour = colour * Colour{1 - haze, 1 - haze, 1 - haze, 1};
  added = {added.r + share * air.r, added.g + share * air.g, added.b + share * air.b, 0};
}

float Painter::PixelsPerUnit() const { return std::sqrt(std::abs(state.frame.Determinant())); }

// ---------------------------------------------------------------- walking the scene

void Painter::Branch(const SceneObject& object) {
  if (!object.IsActive() || object.IsRemoved()) return;
  const State before = state;
  state.frame = before.frame * object.ToParent();
  Contents(object);
  state = before;
}

void Painter::BranchAtOrigin(const SceneObject& object) {
  const State before = state;
  state.world = state.frame * object.ToWorld().Inverse();
  Contents(object);
  state = before;
}

// Extends `watchedArea` by the area that the vertices from `firstVertex` on cover on the screen.
void Painter::MeasureWatched(size_t firstVertex) {
  const float width = static_cast<float>(_window.right);
  const float height = static_cast<float>(_window.bottom);
  for (size_t i = firstVertex; i < _vertices.size(); ++i) {
    const float fromTop = Clamp(_vertices[i].y, 0, height);
    const Vector2 pixel{Clamp(_vertices[i].x, 0, width), height - fromTop};
    if (!watchedArea) watchedArea = Bounds{pixel, pixel};
    watchedArea->Include(pixel);
  }
}

// Lets the components prepare `state` for this object and everything below it. Returns whether any of them draws.
bool Painter::Prepare(const SceneObject& object) {
  bool draws = false;
  for (const Component* component : object.Components()) {
    const unsigned callbacks = component->Type().callbacks;
    const bool affectsDrawing = callbacks & (CallsDraw | CallsBeforeDraw | HidesWhenOff);
    if (!affectsDrawing || component->IsRemoved()) continue;
    if (component->Enabled()) {
      if (callbacks & CallsDraw) draws = true;
      if (callbacks & CallsBeforeDraw) component->BeforeDraw(*this);
    } else if (callbacks & HidesWhenOff) {
      state.hidden = true;  // the whole object, whatever its other components draw
      return false;
    }
  }
  return draws;
}

static void DrawItself(const SceneObject& object, Painter& painter) {
  for (const Component* component : object.Components()) {
    const bool draws = component->Type().callbacks & CallsDraw;
    if (draws && component->Enabled() && !component->IsRemoved()) component->Draw(painter);
  }
}

void Painter::Contents(const SceneObject& object) {
  const size_t firstVertex = _vertices.size();
  const bool drawsItself = Prepare(object);
  if (state.hidden) return;

  const std::vector<SceneObject*>& children = object.Children();
  const bool usesOrder = std::ranges::any_of(children, [](const SceneObject* child) { return child->order != 0; });
  if (usesOrder) Children(object, Depth::Behind);
  if (drawsItself) DrawItself(object, *this);
  if (usesOrder) {
    Children(object, Depth::InFront);
  } else {  // all children are in front of the object
    for (const SceneObject* child : children) Branch(*child);
  }
  if (&object == watched) MeasureWatched(firstVertex);
}

void Painter::Roots(const std::vector<SceneObject*>& roots) {
  InOrder(roots, [](const SceneObject&) { return true; });
}

void Painter::Children(const SceneObject& object, Depth depth) {
  const bool isBehind = depth == Depth::Behind;
  InOrder(object.Children(), [isBehind](const SceneObject& child) { return (child.order < 0) == isBehind; });
}

// Draws the objects for which `isMatch` returns true, sorted by `order`.
template <class IsMatch>
void Painter::InOrder(const std::vector<SceneObject*>& objects, const IsMatch& isMatch) {
  const auto isLower = [](const SceneObject* a, const SceneObject* b) { return a->order < b->order; };
  const size_t first = _sorted.size();
  // Inserts each object at its place, because std::stable_sort would need memory in every frame.
  for (const SceneObject* object : objects) {
    if (!isMatch(*object)) continue;
    const bool isHighest = _sorted.size() == first || !isLower(object, _sorted.back());
    if (isHighest) {
      _sorted.push_back(object);
    } else {
      _sorted.insert(std::upper_bound(_sorted.begin() + first, _sorted.end(), object, isLower), object);
    }
  }

  const size_t end = _sorted.size();  // Branch() calls this function again, which temporarily appends more objects
  for (size_t i = first; i < end; ++i) Branch(*_sorted[i]);
  _sorted.resize(first);
}

// ---------------------------------------------------------------- triangles

// Appends `count` elements for the caller to fill in. This is faster than adding them one by one, and a large battle
// has ten thousand vertices per frame.
template <class T>
static T* Extend(std::vector<T>& list, size_t count) {
  list.resize(list.size() + count);
  return list.data() + list.size() - count;
}

int Painter::Use(SDL_Texture* texture) {
  if (_sections.empty() || _sections.back().texture != texture || _sections.back().clip != state.clip) {
    _sections.push_back({texture, state.clip, _vertices.size(), _indices.size()});
  }
  return static_cast<int>(_vertices.size() - _sections.back().firstVertex);
}

Region Painter::UseWhite() {
  const Region white = _textures.White(_sections.empty() ? nullptr : _sections.back().texture);
  Use(white.texture);
  return white;
}

void Painter::Corner(Vector2 at, uint32_t colour, float u, float v) {
  const Vector2 pixel = state.frame.Point(at);
  _vertices.push_back({pixel.x, pixel.y, colour, u, v});
}

// The parts of the window that a batch covers, as a coarse grid.
struct Painter::Cover {
  static constexpr int Cells = 64;
  std::array<uint64_t, Cells> rows{};  // with a bit for each column

  struct Patch {
    uint64_t columns;
    int firstRow, lastRow;
  };
  static uint64_t ColumnsBetween(int first, int last) {
    static_assert(Cells == 64, "one bit for each column");
    constexpr uint64_t all = ~uint64_t{0};
    return (all << first) & (all >> (Cells - 1 - last));
  }
  // The compiler vectorises this loop only in some forms, so measure changes with Draw3000SpritesAnd2000Particles.
  static Patch Of(const Vertex* vertices, size_t count, const ClipArea& window) {
    float left = vertices[0].x, right = left, top = vertices[0].y, bottom = top;
    for (size_t i = 1; i < count; ++i) {
      left = std::min(left, vertices[i].x);
      right = std::max(right, vertices[i].x);
      top = std::min(top, vertices[i].y);
      bottom = std::max(bottom, vertices[i].y);
    }

    const auto cellAt = [](float pixel, int windowLength) {
      return std::clamp(static_cast<int>(pixel * Cells / static_cast<float>(std::max(1, windowLength))), 0, Cells - 1);
    };
    const uint64_t columns = ColumnsBetween(cellAt(left, window.right), cellAt(right, window.right));
    return {columns, cellAt(top, window.bottom), cellAt(bottom, window.bottom)};
  }

  bool Touches(const Patch& patch) const {
    for (int row = patch.firstRow; row <= patch.lastRow; ++row) {
      if (rows[static_cast<size_t>(row)] & patch.columns) return true;
    }
    return false;
  }
  void Add(const Patch& patch) {
    for (int row = patch.firstRow; row <= patch.lastRow; ++row) rows[static_cast<size_t>(row)] |= patch.columns;
  }
};

bool Painter::IsUnchanged() {
  if (_vertices == _verticesBefore && _sections == _sectionsBefore) return true;
  _verticesBefore = _vertices;
  _sectionsBefore = _sections;
  return false;
}

// Sections that share a draw call.
struct Painter::Batch {
  const Section* section;  // the first section; all of them share its texture and clip
  Cover cover;
  std::vector<int> indices;
  int firstVertex, endVertex;

  void Begin(const Section& first) {
    section = &first;
    cover = {};
    indices.clear();
    firstVertex = static_cast<int>(first.firstVertex);
  }

  void Add(const Section& added, size_t endOfAdded, std::span<const int> addedIndices, const Cover::Patch& patch) {
    cover.Add(patch);
    endVertex = static_cast<int>(endOfAdded);
    // A section's indices count from its own first vertex, those of a batch from the batch's first vertex.
    const int offset = static_cast<int>(added.firstVertex) - firstVertex;
    int* const end = Extend(indices, addedIndices.size());
    std::ranges::transform(addedIndices, end, [offset](int index) { return index + offset; });
  }

  // Returns the batch that a section can join, or null.
  static Batch* FindFor(const Section& section, const Cover::Patch& patch, std::span<Batch> batches) {
    constexpr size_t maxBatchesBack = 12;
    for (size_t back = 1; back <= std::min(batches.size(), maxBatchesBack); ++back) {
      Batch& batch = batches[batches.size() - back];
      if (batch.section->texture == section.texture && batch.section->clip == section.clip) return &batch;
      // The section has to cover a part of this batch, so it can't join an earlier one.
      if (batch.cover.Touches(patch)) return nullptr;
    }
    return nullptr;
  }

  // Returns the batch that a section can join, or a new one. This frame uses the first `used` batches of the list.
  static Batch& For(const Section& section, const Cover::Patch& patch, std::vector<Batch>& batches, size_t& used) {
    if (Batch* const earlier = FindFor(section, patch, {batches.data(), used})) return *earlier;
    if (used == batches.size()) batches.emplace_back();
    Batch& added = batches[used];
    ++used;
    added.Begin(section);
    return added;
  }
};

void Painter::Draw(const Batch& batch) {
  ++drawCalls;
  if (!_renderer) return;  // null in benchmarks, which only measure the painter

  const ClipArea& clip = batch.section->clip;
  if (clip == _window) {
    SDL_RenderSetClipRect(_renderer, nullptr);
  } else {
    const SDL_Rect area{clip.left, clip.top, std::max(0, clip.right - clip.left), std::max(0, clip.bottom - clip.top)};
    if (area.w == 0 || area.h == 0) return;
    SDL_RenderSetClipRect(_renderer, &area);
  }

  const Vertex* const first = &_vertices[static_cast<size_t>(batch.firstVertex)];
  SDL_RenderGeometryRaw(_renderer, batch.section->texture, &first->x, sizeof(Vertex),
                        reinterpret_cast<const SDL_Color*>(&first->colour), sizeof(Vertex), &first->u, sizeof(Vertex),
                        batch.endVertex - batch.firstVertex, batch.indices.data(),
                        static_cast<int>(batch.indices.size()), sizeof(int));
}

// Labels and plates alternate, and each change of texture is expensive. Therefore a section joins an earlier batch with
// the same texture, unless that would draw the section beneath something that it has to cover.
void Painter::Flush() {
  static std::vector<Batch> batches;  // reused by all frames, to save allocations
  size_t batchesUsed = 0;             // in this frame

  // Each section ends where the next one begins, so the last one is followed by an empty one.
  _sections.push_back({nullptr, {}, _vertices.size(), _indices.size()});
  for (size_t i = 0; i + 1 < _sections.size(); ++i) {
    const Section& section = _sections[i];
    const Section& next = _sections[i + 1];
    const size_t vertices = next.firstVertex - section.firstVertex;
    const size_t indices = next.firstIndex - section.firstIndex;
    if (vertices == 0 || indices == 0) continue;

    const Cover::Patch patch = Cover::Of(&_vertices[section.firstVertex], vertices, _window);
    Batch& batch = Batch::For(section, patch, batches, batchesUsed);
    batch.Add(section, next.firstVertex, {&_indices[section.firstIndex], indices}, patch);
  }

  for (size_t i = 0; i < batchesUsed; ++i) Draw(batches[i]);
  if (_renderer) SDL_RenderSetClipRect(_renderer, nullptr);  // null in benchmarks
  DropTriangles();
}

void Painter::DropTriangles() {
  _vertices.clear();
  _indices.clear();
  _sections.clear();
}

static uint32_t Byte(float share) {
  if (share <= 0) return 0;
  if (share >= 1) return 255;
  return static_cast<uint32_t>(share * 255 + 0.5f);
}

uint32_t Painter::Premultiplied(const Colour& own, Light light) const {
  Colour colour = own * state.colour;
  if (light == Light::Sky) colour = colour * state.sky;
  const uint32_t red = Byte(colour.r * colour.a);
  const uint32_t green = Byte(colour.g * colour.a);
  const uint32_t blue = Byte(colour.b * colour.a);
  // Without alpha, a premultiplied colour is added to what is behind it.
  const uint32_t alpha = light == Light::Added ? 0 : Byte(colour.a);
  return red | green << 8 | blue << 16 | alpha << 24;
}

bool Painter::Outside(const Vector2 (&corners)[4]) const {
  const auto all = [&](auto test) {
    return test(corners[0]) && test(corners[1]) && test(corners[2]) && test(corners[3]);
  };
  const ClipArea& clip = state.clip;
  return all([&](Vector2 corner) { return corner.x < clip.left; }) ||
         all([&](Vector2 corner) { return corner.x > clip.right; }) ||
         all([&](Vector2 corner) { return corner.y < clip.top; }) ||
         all([&](Vector2 corner) { return corner.y > clip.bottom; });
}

bool Painter::Sees(const Bounds& box) const {
  const Affine& frame = state.frame;
  return !Outside({frame.Point(box.min), frame.Point({box.max.x, box.min.y}), frame.Point(box.max),
                   frame.Point({box.min.x, box.max.y})});
}

// Fills a box with a part of a region, tinted from `lower` to `upper`. `part` is in fractions of the region, y up.
void Painter::Quad(const Region& region, const Bounds& box, const Bounds& part, uint32_t lower, uint32_t upper) {
  if (!region.texture) return;
  const int firstVertex = Use(region.texture);
  const float left = Lerp(region.left, region.right, part.min.x);
  const float right = Lerp(region.left, region.right, part.max.x);
  const float below = Lerp(region.bottom, region.top, part.min.y);
  const float above = Lerp(region.bottom, region.top, part.max.y);
  Corner(box.min, lower, left, below);
  Corner({box.max.x, box.min.y}, lower, right, below);
  Corner(box.max, upper, right, above);
  Corner({box.min.x, box.max.y}, upper, left, above);
  for (const int corner : {0, 1, 2, 0, 2, 3}) _indices.push_back(firstVertex + corner);  // two triangles
  ++quads;
}

// ---------------------------------------------------------------- pictures

bool Painter::Picture(const warfleet::Picture& picture, const PictureStyle& style) {
  return Picture(picture, picture.box, style);
}

static Bounds Cut(const Bounds& box, const Bounds& part) {
  const Vector2 size = box.Size();
  return {{box.min.x + size.x * part.min.x, box.min.y + size.y * part.min.y},
          {box.min.x + size.x * part.max.x, box.min.y + size.y * part.max.y}};
}

// Returns the pixels per metre that a picture needs to look sharp in a box.
float Painter::Sharpness(const warfleet::Picture& picture, const Bounds& box) const {
  const Vector2 own = picture.box.Size(), size = box.Size();
  const float stretch = own.x > 0 && own.y > 0 ? std::max(std::abs(size.x / own.x), std::abs(size.y / own.y)) : 1;
  return PixelsPerUnit() * stretch;
}

// Draws a picture's region in a box, mirrored as `style` says. While the picture is loading, `region` is null.
void Painter::Layer(const Region* region, const Bounds& box, const PictureStyle& style, const Colour& colour,
                    Light light) {
  if (!region) return;
  Bounds part = style.part;
  if (style.flipX) std::swap(part.min.x, part.max.x);
  if (style.flipY) std::swap(part.min.y, part.max.y);
  const uint32_t paint = Premultiplied(colour, light);
  Quad(*region, box, part, paint, paint);
}

// Draws the light of a picture's lamps over it.
void Painter::Lamps(const warfleet::Picture& picture, const Bounds& shown, const PictureStyle& style, float sharpness) {
  const float shine = state.lamps * style.lamps;
  if (shine <= 0) return;
  const int lamps = Textures::LampsOf(picture, LookOf(style));
  if (lamps < 0) return;
  const Colour colour{shine, shine, shine, style.colour.a};
  Layer(_textures.Find(picture, lamps, sharpness), shown, style, colour, Light::Added);
}

// Returns false until the picture itself has loaded. Its lamps and its added colour may appear later.
bool Painter::Picture(const warfleet::Picture& picture, const Bounds& box, const PictureStyle& style) {
  const Bounds shown = Cut(box, style.part);
  if (!Sees(shown)) return true;  // out of sight, so nothing is missing
  if (picture.isStandIn) {
    constexpr Colour amber{0.9f, 0.7f, 0.3f, 0.6f};
    Area(shown, amber);
    return true;
  }

  const float sharpness = Sharpness(picture, box);
  const int look = Textures::LookOf(picture, LookOf(style));
  const Region* const body = _textures.Find(picture, look, sharpness, style.asSilhouette || state.asSilhouette);
  Layer(body, shown, style, style.colour, style.light);
  if (style.light == Light::Sky && state.lamps > 0) Lamps(picture, shown, style, sharpness);

  // To add a colour, draws the picture's silhouette in this colour on top of the picture.
  const Colour added{state.added.r + style.added.r, state.added.g + style.added.g, state.added.b + style.added.b,
                     style.colour.a};
  if (added.r > 0 || added.g > 0 || added.b > 0) {
    constexpr bool asSilhouette = true;
    Layer(_textures.Find(picture, look, sharpness, asSilhouette), shown, style, added, Light::Added);
  }
  return body != nullptr;
}

// Stretches a picture to a box, except for its edges, which keep their width. Returns false until it has loaded.
bool Painter::Plate(const warfleet::Picture& picture, const Bounds& box, const PictureStyle& style) {
  const Vector2 pictureSize = picture.box.Size();
  const Vector2 boxSize = box.Size();
  const bool hasSlices = picture.edge > 0 && !picture.isStandIn && pictureSize.x > 0 && pictureSize.y > 0;
  if (!hasSlices) return Picture(picture, box, style);
  if (!Sees(box)) return true;  // out of sight, so nothing is missing
  const int look = Textures::LookOf(picture, LookOf(style));
  const Region* const region = _textures.Find(picture, look, PixelsPerUnit());
  if (!region) return false;

  // The grid lines between the nine slices: where they lie in the box (x, y), and in fractions of the picture (u, v).
  // If the box is too small for both edges, they are squeezed.
  const float edge = std::min({picture.edge, boxSize.x / 2, boxSize.y / 2});
  const Vector2 edgeShare{picture.edge / pictureSize.x, picture.edge / pictureSize.y};
  const float xs[] = {box.min.x, box.min.x + edge, box.max.x - edge, box.max.x};
  const float ys[] = {box.min.y, box.min.y + edge, box.max.y - edge, box.max.y};
  const float us[] = {0, edgeShare.x, 1 - edgeShare.x, 1};
  const float vs[] = {0, edgeShare.y, 1 - edgeShare.y, 1};

  const uint32_t colour = Premultiplied(style.colour, style.light);
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      const Bounds slice{{xs[column], ys[row]}, {xs[column + 1], ys[row + 1]}};
      const Bounds part{{us[column], vs[row]}, {us[column + 1], vs[row + 1]}};
      const bool isEmpty = slice.max.x <= slice.min.x || slice.max.y <= slice.min.y;
      if (!isEmpty) Quad(*region, slice, part, colour, colour);
    }
  }
  return true;
}

// Returns the outline of a sector of a square from (-1, -1) to (1, 1), beginning with the square's centre. It follows
// the edge of the square clockwise from the top, as far as the hand of a clock gets in this share of a full turn.
static std::vector<Vector2> OutlineOfSector(float share) {
  const auto rim = [](float turn) {
    const Vector2 hand{std::sin(turn * 2 * Pi), std::cos(turn * 2 * Pi)};
    return hand / std::max(std::abs(hand.x), std::abs(hand.y));  // from the circle out to the square
  };
  std::vector<Vector2> points{{0, 0}, {0, 1}};
  for (const float corner : {0.125f, 0.375f, 0.625f, 0.875f}) {  // as shares of a full turn
    if (corner < share) points.push_back(rim(corner));
  }
  points.push_back(rim(share));
  return points;
}

// Returns the region of a picture, or a white one if `picture` is null; nothing while the picture is loading.
std::optional<Region> Painter::RegionOf(const warfleet::Picture* picture, float pixelsPerMetre) {
  if (!picture) return UseWhite();
  const int look = Textures::LookOf(*picture, state.look);
  const Region* const found = _textures.Find(*picture, look, pixelsPerMetre);
  return found ? std::optional(*found) : std::nullopt;
}

void Painter::Pie(const warfleet::Picture* picture, const Bounds& box, float share, const PictureStyle& style) {
  if (share <= 0 || !Sees(box)) return;
  if (share >= 1) {
    if (!picture) return Area(box, style.colour);
    Picture(*picture, box, style);
    return;
  }

  const std::optional<Region> region = RegionOf(picture, picture ? Sharpness(*picture, box) : 0);
  if (!region) return;
  const std::vector<Vector2> points = OutlineOfSector(share);
  const uint32_t colour = Premultiplied(style.colour, style.light);
  const Vector2 size = box.Size();
  const int centre = Use(region->texture);  // the number of the first vertex: the outline begins with its centre
  for (const Vector2 point : points) {
    const Vector2 inBox{(point.x + 1) / 2, (point.y + 1) / 2};  // in fractions of the box's size, from the lower left
    const Vector2 at{box.min.x + size.x * inBox.x, box.min.y + size.y * inBox.y};
    Corner(at, colour, Lerp(region->left, region->right, inBox.x), Lerp(region->bottom, region->top, inBox.y));
  }
  for (int i = 2; i < static_cast<int>(points.size()); ++i)
    _indices.insert(_indices.end(), {centre, centre + i - 1, centre + i});
}

void Painter::Spots(const warfleet::Picture* picture, std::span<const Spot> spots, Light light) {
  if (spots.empty()) return;
  float largest = 0;
  Bounds area{spots[0].at, spots[0].at};
  for (const Spot& spot : spots) {
    largest = std::max(largest, spot.size);
    area.Include(spot.at);
  }
  const Vector2 reach{largest, largest};

  const Affine objectFrame = state.frame;
  state.frame = state.world;  // spots are placed in the world, not in the object
  if (largest > 0 && Sees({area.min - reach, area.max + reach})) AddSpots(picture, spots, largest, light);
  state.frame = objectFrame;
}

void Painter::AddSpots(const warfleet::Picture* picture, std::span<const Spot> spots, float largestSize, Light light) {
  if (picture && picture->isStandIn) picture = nullptr;
  const Bounds own = picture ? picture->box : Bounds::Around({}, {1, 1});
  const float width = std::max(0.01f, own.Size().x);
  const Bounds box{own.min / width, own.max / width};  // the picture's box, scaled to a width of 1
  const std::optional<Region> found = RegionOf(picture, PixelsPerUnit() * largestSize / width);
  if (!found) return;

  const Region region = *found;
  const Affine world = state.world;
  int firstVertex = Use(region.texture);
  Vertex* vertex = Extend(_vertices, 4 * spots.size());  // more than needed if some spots are transparent
  int* index = Extend(_indices, 6 * spots.size());
  for (const Spot& spot : spots) {
    const uint32_t colour = Premultiplied(spot.colour, light);
    if (colour == 0) continue;
    const Vector2 right = UnitVector(spot.turn) * spot.size;
    const Vector2 up = Vector2{-right.y, right.x} * spot.height;
    const auto corner = [&](float x, float y, float u, float v) -> Vertex {
      const Vector2 pixel = world.Point(spot.at + right * x + up * y);
      return {pixel.x, pixel.y, colour, u, v};
    };
    *vertex++ = corner(box.min.x, box.min.y, region.left, region.bottom);
    *vertex++ = corner(box.max.x, box.min.y, region.right, region.bottom);
    *vertex++ = corner(box.max.x, box.max.y, region.right, region.top);
    *vertex++ = corner(box.min.x, box.max.y, region.left, region.top);
    for (const int offset : {0, 1, 2, 0, 2, 3}) *index++ = firstVertex + offset;  // two triangles
    firstVertex += 4;
    ++quads;
  }
  _vertices.resize(static_cast<size_t>(vertex - _vertices.data()));  // drops the room left by transparent spots
  _indices.resize(static_cast<size_t>(index - _indices.data()));
}

// ---------------------------------------------------------------- plain areas

void Painter::Area(const Bounds& box, const Colour& colour) { Area(box, colour, colour); }

void Painter::Area(const Bounds& box, const Colour& below, const Colour& above) {
  if (!Sees(box)) return;
  Quad(UseWhite(), box, {}, Premultiplied(below, Light::Own), Premultiplied(above, Light::Own));
}

void Painter::AreaAround(const Bounds& all, const Bounds& hole, const Colour& colour) {
  const Bounds open{{Clamp(hole.min.x, all.min.x, all.max.x), Clamp(hole.min.y, all.min.y, all.max.y)},
                    {Clamp(hole.max.x, all.min.x, all.max.x), Clamp(hole.max.y, all.min.y, all.max.y)}};
  Area({all.min, {all.max.x, open.min.y}}, colour);
  Area({{all.min.x, open.max.y}, all.max}, colour);
  Area({{all.min.x, open.min.y}, {open.min.x, open.max.y}}, colour);
  Area({{open.max.x, open.min.y}, {all.max.x, open.max.y}}, colour);
}

// ---------------------------------------------------------------- lines

void Painter::Line(Vector2 from, Vector2 to, float width, const Colour& colour) {
  const LinePoint points[] = {{from, width, colour}, {to, width, colour}};
  Line(points);
}

// Joins a line's points by three strips: the line itself and its two soft edges. Each point has 4 vertices in a row.
static void JoinPoints(std::vector<int>& indices, int firstVertex, size_t points) {
  int* index = Extend(indices, 3 * 6 * (points - 1));
  for (int point = 0; point + 1 < static_cast<int>(points); ++point) {
    for (int strip = 0; strip < 3; ++strip) {
      const int corner = firstVertex + 4 * point + strip;
      for (const int offset : {0, 1, 5, 0, 5, 4}) *index++ = corner + offset;  // two triangles
    }
  }
}

void Painter::Line(std::span<const LinePoint> points, Light light) {
  if (points.size() < 2) return;
  const Region white = UseWhite();
  const int first = Use(white.texture);
  const float scale = PixelsPerUnit();

  Vertex* vertex = Extend(_vertices, 4 * points.size());
  Vector2 at = state.frame.Point(points[0].at);  // pixels
  Vector2 incoming;  // direction from the previous point to this one; zero at the first point
  for (size_t i = 0; i < points.size(); ++i) {
    const Vector2 next = i + 1 < points.size() ? state.frame.Point(points[i + 1].at) : at;
    const Vector2 outgoing = (next - at).Normalised();
    const Vector2 along = (incoming + outgoing).Normalised();
    const Vector2 across{-along.y, along.x};

    constexpr float halfPixel = 0.5f;
    float halfWidth = points[i].width * scale / 2;
    Colour colour = points[i].colour;
    if (halfWidth < halfPixel) {  // draw thinner lines one pixel wide, but paler
      colour.a *= halfWidth / halfPixel;
      halfWidth = halfPixel;
    }
    const uint32_t paint = Premultiplied(colour, light);
    const auto corner = [&](float side, uint32_t cornerColour) -> Vertex {
      const Vector2 pixel = at + across * side;
      return {pixel.x, pixel.y, cornerColour, white.left, white.top};
    };
    // Each edge fades out over one pixel.
    *vertex++ = corner(-(halfWidth + halfPixel), 0);
    *vertex++ = corner(-(halfWidth - halfPixel), paint);
    *vertex++ = corner(halfWidth - halfPixel, paint);
    *vertex++ = corner(halfWidth + halfPixel, 0);

    at = next;
    incoming = outgoing;
  }
  JoinPoints(_indices, first, points.size());
}

// ---------------------------------------------------------------- texts

static std::string CacheKey(const TextBlock::Run& run) {
  std::string key = run.text;
  key.push_back('\0');
  key += std::to_string(run.font * 2 + run.rightToLeft) + " " + std::to_string(run.pixels);
  return key;
}

static Vector2 SizeInPixels(const Region& region) {
  int pageWidth = 0, pageHeight = 0;
  SDL_QueryTexture(region.texture, nullptr, nullptr, &pageWidth, &pageHeight);
  return {(region.right - region.left) * pageWidth, (region.bottom - region.top) * pageHeight};
}

// Moves the corner of an upright text to a whole pixel, because the text would be blurred otherwise.
static Vector2 OnWholePixel(Vector2 corner, const Affine& frame) {
  const bool isUpright = frame.b == 0 && frame.c == 0 && frame.a > 0;
  if (!isUpright) return corner;
  const Vector2 pixel = frame.Point(corner);
  return frame.Inverse().Point({std::round(pixel.x), std::round(pixel.y)});
}

void Painter::Text(const TextBlock& text, Vector2 at, const Colour& colour) {
  const uint32_t paint = Premultiplied(colour, Light::Own);
  const float unitsPerPixel = 1 / text.PixelsPerUnit();
  constexpr Bounds wholeRegion{{0, 0}, {1, 1}};
  for (const TextBlock::Run& run : text.Runs()) {
    const Region* const region = _textures.FindText(CacheKey(run), [&] { return fonts::Draw(run); });
    if (!region->texture) continue;  // the text is blank, or the GPU has no room for it

    const Vector2 size = SizeInPixels(*region) * unitsPerPixel;
    const float belowBaseline = size.y - fonts::Ascent(run) * unitsPerPixel;
    const Vector2 lowerLeft = OnWholePixel(at + run.at - Vector2{0, belowBaseline}, state.frame);
    const Bounds box{lowerLeft, lowerLeft + size};
    if (Sees(box)) Quad(*region, box, wholeRegion, paint, paint);
  }
}

void Painter::Clip(const Bounds& box) {
  const Vector2 one = state.frame.Point(box.min), other = state.frame.Point(box.max);
  ClipArea& clip = state.clip;
  clip.left = std::max(clip.left, static_cast<int>(std::lround(std::min(one.x, other.x))));
  clip.right = std::min(clip.right, static_cast<int>(std::lround(std::max(one.x, other.x))));
  clip.top = std::max(clip.top, static_cast<int>(std::lround(std::min(one.y, other.y))));
  clip.bottom = std::min(clip.bottom, static_cast<int>(std::lround(std::max(one.y, other.y))));
}

}  // namespace warfleet
