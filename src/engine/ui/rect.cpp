#include "engine/ui/rect.h"

#include "engine/drawing/camera.h"
#include "engine/drawing/painter.h"
#include "engine/drawing/renderer.h"
#include "engine/drawing/screen.h"
#include "engine/objects/fields.h"
#include "engine/objects/scenes.h"
#include "engine/ui/keys.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"

namespace warfleet::ui {

static const RegisterComponents<Rect, Canvas, CanvasGroup, Row, Column, Grid> registered;

int Rect::refreshed = 0;

// ---------------------------------------------------------------- elements

void Rect::AddFields(Fields& fields) {
  fields.Add("margin", margin).Main();
  fields.Add("left", left);
  fields.Add("right", right);
  fields.Add("top", top);
  fields.Add("bottom", bottom);
  fields.Add("width", width);
  fields.Add("height", height);
  fields.Add("grow", grow).Within(0, 1000);
  fields.Add("apart", apart);
  fields.Add("mirrored", mirrored);
  fields.Add("keepsSides", keepsSides);
  fields.Add("turnsWithLanguage", turnsWithLanguage);
  fields.Add("bleeds", bleeds);
  fields.Add("pivot", pivot);
}

Rect& Rect::Of(SceneObject& object) {
  if (Rect* const rect = object.Find<Rect>()) return *rect;
  return object.Add<Rect>();
}

void Rect::OnSwitchedOn() {
  SceneObject* const parent = GameObject().Parent();
  const Canvas* const own = GameObject().Find<Canvas>();
  if (!parent || (own && !parent->FindAbove<Canvas>())) return;
  Rect::Of(*parent).Changed();
}

void Rect::OnSwitchedOff() {
  _place.reset();
  if (_parent) _parent->Changed();
}

void Rect::Add(Graphic& graphic) {
  if (std::find(_graphics.begin(), _graphics.end(), &graphic) != _graphics.end()) return;
  _graphics.push_back(&graphic);
  Changed();
}

void Rect::SetLayout(Layout& layout) {
  _layout = &layout;
  Changed();
}

void Rect::Invalidate() {
  _naturalWidth = _naturalHeight = _heightForWidth = None;
  _isChanged = true;
}

void Rect::MarkAncestors() {
  for (Rect* above = _parent; above && !above->_isChangedBelow; above = above->_parent) above->_isChangedBelow = true;
}

// If the object has been moved from one parent to another, marks both parents as changed.
void Rect::UpdateParent() {
  SceneObject* const parent = GameObject().Parent();
  const bool isNew = !_parent;  // its parent will find it in UpdateChildren()
  if (isNew || &_parent->GameObject() == parent) return;
  _parent->Changed();
  _parent = parent ? &Rect::Of(*parent) : nullptr;
  if (_parent) _parent->_mustFindChildren = true;  // Changed(), the caller, also marks the parent for a new layout
  _place.reset();
}

// Marks the element for a new layout, and also its parent, which has to place the element again. Continues upwards as
// long as a parent's own size depends on its children.
void Rect::Changed() {
  UpdateParent();
  Invalidate();
  _mustFindChildren = true;
  for (Rect* above = _parent; above; above = above->_parent) {
    above->Invalidate();
    const bool dependsOnChildren = above->_layout && !(IsSet(above->width) && IsSet(above->height));
    if (!dependsOnChildren) return above->MarkAncestors();  // so that Refresh finds the way down to `above`
  }
}

void Rect::ContentChanged() {
  const bool isWidthGiven = IsSet(width) || IsSet(margin) || (IsSet(left) && IsSet(right));
  const bool isHeightGiven = IsSet(height) || IsSet(margin) || (IsSet(top) && IsSet(bottom));
  if (!isWidthGiven || !isHeightGiven || (_parent && _parent->_layout)) Changed();
}

void Rect::SetSize(Vector2 size) {
  const auto equal = [](float a, float b) { return a == b || (!IsSet(a) && !IsSet(b)); };
  if (equal(size.x, width) && equal(size.y, height)) return;
  width = size.x;
  height = size.y;
  Changed();
}

void Rect::SetOffset(Vector2 offset) {
  GameObject().at += offset - _offset;
  if (_place) *_place += offset - _offset;
  _offset = offset;
}

void Rect::SetContentOffset(Vector2 offset) {
  if (offset == _contentOffset) return;
  const Vector2 difference = offset - _contentOffset;
  _contentOffset = offset;
  for (Rect* child : _children) {
    child->GameObject().at += difference;
    if (child->_place) *child->_place += difference;
  }
}

Affine FrameWithin(const SceneObject& object, const SceneObject& above) {
  Affine frame;
  for (const SceneObject* step = &object; step != &above; step = step->Parent()) frame = step->ToParent() * frame;
  return frame;
}

// Returns the transform from an element's own frame to pixels of the window.
static Affine ToScreen(const SceneObject& element, const Canvas& canvas) {
  return canvas.ToScreen() * FrameWithin(element, canvas.GameObject());
}

Bounds Rect::ScreenBox() {
  Canvas* const canvas = GameObject().FindAbove<Canvas>();
  if (!canvas) return {};
  canvas->Layout();
  return ToScreen(GameObject(), *canvas).Box(Box());
}

Vector2 Rect::FromScreen(Vector2 pixels) const {
  const Canvas* const canvas = GameObject().FindAbove<Canvas>();
  return canvas ? ToScreen(GameObject(), *canvas).Inverse().Point(pixels) : Vector2{};
}

void Rect::BeforeDraw(Painter& painter) const {
  if (_parent && _parent->skipsUnseen && !painter.Sees(Box())) painter.state.hidden = true;
}

float Rect::NaturalWidth() {
  if (IsSet(width)) return width;
  if (IsSet(_naturalWidth)) return _naturalWidth;
  float natural = NoSize;  // less than any size
  if (_layout) {
    UpdateChildren();
    natural = _layout->NaturalWidth(*this);
  } else {
    for (const Graphic* graphic : _graphics) natural = std::max(natural, graphic->NaturalWidth());
  }
  _naturalWidth = natural;
  return natural;
}

float Rect::NaturalHeight(float forWidth) {
  if (IsSet(height)) return height;
  if (IsSet(_naturalHeight) && _heightForWidth == forWidth) return _naturalHeight;
  float natural = NoSize;  // less than any size
  if (_layout) {
    UpdateChildren();
    natural = _layout->NaturalHeight(*this, forWidth);
  } else {
    for (const Graphic* graphic : _graphics) natural = std::max(natural, graphic->NaturalHeight(forWidth));
  }
  _naturalHeight = natural;
  _heightForWidth = forWidth;
  return natural;
}

float Rect::FindNarrowestWidth(float widest) {
  constexpr float smallestStep = 2;
  const float lowest = NaturalHeight(widest);
  float narrowest = widest;
  for (float step = widest / 2; step >= smallestStep; step /= 2) {
    if (NaturalHeight(narrowest - step) <= lowest) narrowest -= step;
  }
  return narrowest;
}

bool Rect::IsRightToLeftIn(const Canvas* canvas, const Rect* parent) const {
  if (keepsSides) return false;
  const bool followsLanguage = turnsWithLanguage || (!parent && canvas->turnsWithLanguage);
  if (followsLanguage) return texts::IsRightToLeft();
  return parent && parent->_isRightToLeft;
}

// Returns the scale of a canvas, which is never rotated or distorted. Elements in the world aren't aligned to pixels.
static float PixelsPerUnitOf(const Canvas& canvas) { return canvas.inWorld ? 1 : canvas.ToWindow().a; }

void Rect::Enter(Canvas* canvas, Rect* parent) {
  const bool isRightToLeft = IsRightToLeftIn(canvas, parent);
  const bool isParentMirrored = parent && parent->_isMirrored;
  const bool isMirrored = isParentMirrored != mirrored;  // flipped twice, it looks as usual
  const float pixelsPerUnit = parent ? parent->_pixelsPerUnit : PixelsPerUnitOf(*canvas);

  const bool isUnchanged = canvas == _canvas && parent == _parent && isRightToLeft == _isRightToLeft &&
                           isMirrored == _isMirrored && pixelsPerUnit == _pixelsPerUnit;
  if (isUnchanged) return;
  _canvas = canvas;
  _parent = parent;
  _isRightToLeft = isRightToLeft;
  _isMirrored = isMirrored;
  _pixelsPerUnit = pixelsPerUnit;
  _place.reset();
  Invalidate();
  _mustFindChildren = true;
}

// Returns whether an object draws something that belongs to the world, such as smoke, which the layout doesn't move.
static bool IsWorldObject(const SceneObject& object) {
  for (const Component* component : object.Components()) {
    const bool draws = !component->IsRemoved() && (component->Type().callbacks & CallsDraw);
    if (draws && !dynamic_cast<const Graphic*>(component)) return true;
  }
  return false;
}

// Fills `found` with the children that the layout places, in drawing order.
static void FindElements(const SceneObject& parent, std::vector<Rect*>& found) {
  const auto orderOf = [](const Rect* element) { return element->GameObject().order; };
  found.clear();
  for (SceneObject* child : parent.Children()) {
    if (!child->IsActive() || child->IsRemoved()) continue;
    if (!child->Find<Rect>() && IsWorldObject(*child)) continue;
    const auto place = std::ranges::upper_bound(found, child->order, {}, orderOf);
    Rect& element = Rect::Of(*child);  // adds a Rect if there is none
    found.insert(place, &element);
  }
}

// Updates the list of children, and tells each child its canvas and parent.
void Rect::UpdateChildren() {
  if (!_mustFindChildren) return;
  FindElements(GameObject(), _children);
  for (Rect* child : _children) {
    Canvas* const own = child->GameObject().Find<Canvas>();
    child->Enter(own ? own : _canvas, this);
  }
  _mustFindChildren = false;
}

// Returns the area for the children. On a canvas that fills the window, it leaves out notches and rounded corners.
static Bounds SafeArea(const Rect& rect) {
  Bounds safe{{0, 0}, rect.Size()};
  const Canvas* const canvas = rect.GetCanvas();
  const bool fillsWindow = canvas && !rect.Parent() && !canvas->inWorld;
  if (fillsWindow) {
    const Screen& screen = Screen::Current();
    safe.min += Vector2{screen.safeLeft, screen.safeBottom} / rect.PixelsPerUnit();
    safe.max += Vector2{-screen.safeRight, -screen.safeTop} / rect.PixelsPerUnit();
  }
  return safe;
}

void Rect::PlaceChildren() {
  ++refreshed;  // counted for tests
  UpdateChildren();
  _isChanged = false;
  if (_layout) {
    _layout->Place(*this);
    return;
  }
  const Bounds all{{0, 0}, _size}, safe = SafeArea(*this);
  for (Rect* child : _children) child->PlaceIn(child->bleeds ? all : safe);
}

// Lays out the element if it has changed, and then those of its descendants that have.
void Rect::Refresh() {
  if (!_isChanged && !_isChangedBelow) return;
  if (_isChanged) PlaceChildren();
  _isChangedBelow = false;
  for (size_t i = 0; i < _children.size(); ++i) _children[i]->Refresh();
}

static float OrZero(float side) { return IsSet(side) ? side : 0; }

// Returns an element's position and length along one axis. `low` and `high` are its distances from the two ends.
static std::pair<float, float> PlaceAlongAxis(float low, float high, float natural, float room, bool shrinks) {
  const float free = room - OrZero(low) - OrZero(high);  // what these two distances leave free
  if (IsSet(low) && IsSet(high)) return {low, free};
  float length = natural < 0 ? free : natural;
  if (shrinks) length = std::min(length, free);
  if (IsSet(low)) return {low, length};
  if (IsSet(high)) return {room - high - length, length};
  return {(room - length) / 2, length};
}

// Only a text can become narrower than it wants to be: it then shrinks its letters.
bool Rect::ShrinksToFit() const {
  return !_layout && !IsSet(width) && !_graphics.empty() && _graphics.front()->ShrinksToFit();
}

void Rect::PlaceIn(const Bounds& area, bool fillsWidth, bool fillsHeight) {
  // Where an element fills the area, its own distances from the sides don't apply.
  const auto distanceFrom = [this](float side, bool fills) {
    if (fills) return 0.0f;
    return IsSet(side) ? side : margin;
  };
  const float fromLeft = distanceFrom(left, fillsWidth), fromRight = distanceFrom(right, fillsWidth);
  const float fromBottom = distanceFrom(bottom, fillsHeight), fromTop = distanceFrom(top, fillsHeight);

  const Vector2 room = area.Size();
  const auto [x, ownWidth] = PlaceAlongAxis(fromLeft, fromRight, NaturalWidth(), room.x, ShrinksToFit());
  const auto [y, ownHeight] = PlaceAlongAxis(fromBottom, fromTop, NaturalHeight(ownWidth), room.y, /*shrinks=*/false);
  const float shownX = AreSidesSwapped() ? room.x - x - ownWidth : x;
  PutAt(area.min + Vector2{shownX, y}, {ownWidth, ownHeight});
}

void Rect::PutAt(Vector2 corner, Vector2 size) {
  const bool isInWorld = _canvas && _canvas->inWorld;
  if (!isInWorld) {  // plates and text are only sharp on whole pixels
    corner.x = std::round(corner.x * _pixelsPerUnit) / _pixelsPerUnit;
    corner.y = std::round(corner.y * _pixelsPerUnit) / _pixelsPerUnit;
  }
  const Vector2 parentCorner = _parent ? _parent->Box().min + _parent->_contentOffset : Vector2{};
  const Vector2 ownPivot = Pivot();  // an object's position is that of its pivot
  const Vector2 place = parentCorner + corner + Vector2{ownPivot.x * size.x, ownPivot.y * size.y} + _offset;

  // Only moves the element if its place has changed, because an animation may have moved it away from there.
  constexpr float tolerance = 0.01f;
  const bool isNewPlace = !_place || Distance(place, *_place) > tolerance;
  if (isNewPlace) GameObject().at = place;
  _place = place;

  if (size == _size) return;
  _size = size;
  _isChanged = true;
}

// ---------------------------------------------------------------- canvases

static std::vector<Canvas*>& Live() {
  static std::vector<Canvas*> live;
  return live;
}

const std::vector<Canvas*>& Canvas::All() { return Live(); }

std::vector<Canvas*> Canvas::Overlays() {
  std::vector<Canvas*> overlays;
  for (Canvas* canvas : Live()) {
    if (canvas->IsOverlay()) overlays.push_back(canvas);
  }
  std::sort(overlays.begin(), overlays.end(), [](const Canvas* a, const Canvas* b) {
    return std::tie(a->sortOrder, a->_number) < std::tie(b->sortOrder, b->_number);
  });
  return overlays;
}

void Canvas::AddFields(Fields& fields) {
  fields.Add("sortOrder", sortOrder);
  fields.Add("inWorld", inWorld);
  fields.Add("turnsWithLanguage", turnsWithLanguage);
  fields.Add("takesKeys", takesKeys);
  fields.Add("takesPointer", takesPointer);
  fields.Add("escape", escape);
  fields.Add("reference", reference);
}

void Canvas::OnCreated() {
  static unsigned made = 0;
  _number = ++made;
}

void Canvas::OnSwitchedOn() {
  _rect = &Rect::Of(GameObject());
  const SceneObject* const parent = GameObject().Parent();
  _above = parent ? parent->FindAbove<Canvas>() : nullptr;
  if (!_above) _rect->Enter(this, nullptr);
  Live().push_back(this);
  _width = 0;
  _shownAt = Scenes::Current().GetClock().UnscaledTime();
}

void Canvas::OnSwitchedOff() { std::erase(Live(), this); }

// A nested canvas is drawn as a part of the outer one, unless it has a sortOrder of its own.
bool Canvas::IsOverlay() const { return !inWorld && (!_above || (sortOrder != 0 && _above->IsOverlay())); }

Affine Canvas::ToWindow() const {
  if (!_above) return GameObject().ToParent();
  return _above->ToWindow() * FrameWithin(GameObject(), _above->GameObject());
}

Affine Canvas::ToScreen() const {
  if (IsOverlay()) return ToWindow();
  const Camera* const camera = Camera::Main(GetScene());
  if (!camera) return {};
  const Affine world = GameObject().ToWorld();
  const Vector2 start = camera->WorldToScreen(world.Point({0, 0}));
  const Vector2 x = camera->WorldToScreen(world.Point({1, 0})) - start;
  const Vector2 y = camera->WorldToScreen(world.Point({0, 1})) - start;
  return {x.x, x.y, y.x, y.y, start.x, start.y};
}

void Canvas::Layout() {
  if (_above) return _above->Layout();
  if (!_rect) return;
  if (inWorld) {
    FitContent();
  } else {
    FitWindow();
  }
  _rect->Refresh();
}

void Canvas::FitContent() {
  const float width = _rect->NaturalWidth();
  const Vector2 size{std::max(0.0f, width), std::max(0.0f, _rect->NaturalHeight(width))};
  if (size == _lastSize) return;
  _lastSize = size;
  const Vector2 placeInWorld = GameObject().at;
  _rect->PutAt({}, size);
  GameObject().at = placeInWorld;  // PutAt sets the size, but has also moved the canvas to the origin
}

void Canvas::FitWindow() {
  const Screen& screen = Screen::Current();
  if (screen.width == _width && screen.height == _height) return;
  _width = screen.width;
  _height = screen.height;
  const Vector2 window{static_cast<float>(_width), static_cast<float>(_height)};
  constexpr float minScale = 0.01f;  // a minimised window has no size
  const float scale = std::max(minScale, std::min(window.x / reference.x, window.y / reference.y));
  GameObject().scale = {scale, scale};
  _rect->pivot = {0.5f, 0.5f};
  _rect->Enter(this, nullptr);  // tells the element the new scale
  _rect->PutAt({}, window / scale);
  GameObject().at = window * 0.5f;
}

void Canvas::ShowLate(float) { Layout(); }

void Canvas::BeforeDraw(Painter& painter) const {
  if (inWorld) return;
  const bool isDrawnSeparately = _above && sortOrder != 0 && painter.overlay != this;
  if (!painter.IsOverlay() || isDrawnSeparately) painter.state.hidden = true;
}

// Returns the frame in which a nested canvas is drawn: its parent's, because Branch adds the canvas's own transform.
static Affine FrameOfParent(const Canvas& canvas, const Affine& window) {
  const Affine frameOfCanvas = window * canvas.ToWindow();
  return frameOfCanvas * canvas.GameObject().ToParent().Inverse();
}

static void DrawOverlays(Painter& painter, const std::vector<Scene*>& scenes) {
  for (Canvas* canvas : Canvas::Overlays()) {
    if (std::find(scenes.begin(), scenes.end(), &canvas->GetScene()) == scenes.end()) continue;
    canvas->Layout();
    const Painter::State before = painter.state;
    if (canvas->IsNested()) painter.state.frame = FrameOfParent(*canvas, before.frame);
    painter.overlay = canvas;
    painter.Branch(canvas->GameObject());
    painter.overlay = nullptr;
    painter.state = before;
  }
  keys::DrawFrame(painter);
  Tooltip::DrawShown(painter);
}

static const bool isOverlaySet = [] {
  Renderer::Overlay() = DrawOverlays;
  return true;
}();

void CanvasGroup::AddFields(Fields& fields) {
  fields.Add("alpha", alpha).Within(0, 1);
  fields.Add("interactable", interactable);
  fields.Add("blocksPointer", blocksPointer);
}

void CanvasGroup::OnSwitchedOn() { Rect::Of(GameObject()).group = this; }

void CanvasGroup::BeforeDraw(Painter& painter) const {
  painter.state.colour.a *= alpha;
  if (alpha <= 0) painter.state.hidden = true;
}

// ---------------------------------------------------------------- layouts

void Layout::OnSwitchedOn() { Rect::Of(GameObject()).SetLayout(*this); }

void Line::AddFields(Fields& fields) {
  fields.Add("gap", gap).Main();
  fields.Add("padding", padding);
  fields.Add("paddingTop", paddingTop);
  fields.Add("align", align);
  fields.Add("stretches", stretches);
  fields.Add("turnsWithLanguage", turnsWithLanguage);
}

static float Positive(float length) { return std::max(0.0f, length); }

float Line::Gaps(size_t children) const { return gap * static_cast<float>(std::max<size_t>(1, children) - 1); }

float Line::NaturalWidth(const Rect& rect) const {
  float sum = 0, widest = 0;
  size_t count = 0;
  for (Rect* child : rect.Children()) {
    if (child->apart) continue;
    const float width = Positive(child->NaturalWidth());
    sum += width;
    widest = std::max(widest, width);
    ++count;
  }
  return 2 * padding + (_isRow ? sum + Gaps(count) : widest);
}

static float WidthInColumn(Rect& child, float room, bool stretches) {
  const float natural = child.NaturalWidth();
  const bool isAnchoredToBothSides = IsSet(child.margin) || (IsSet(child.left) && IsSet(child.right));
  const bool fills = stretches || natural < 0 || isAnchoredToBothSides;
  return std::min(room, fills ? room - OrZero(child.left) - OrZero(child.right) : natural);
}

// Returns the children in the row or column with their lengths along it. Leftover space goes to those that grow.
std::vector<Line::Part> Line::Parts(const Rect& rect, Vector2 innerSize) const {
  std::vector<Part> parts;
  float sum = 0, growSum = 0;
  for (Rect* child : rect.Children()) {
    if (child->apart) continue;
    const float natural =
        _isRow ? child->NaturalWidth() : child->NaturalHeight(WidthInColumn(*child, innerSize.x, stretches));
    parts.push_back({child, Positive(natural)});
    sum += parts.back().length;
    growSum += child->grow;
  }

  const float leftover = (_isRow ? innerSize.x : innerSize.y) - sum - Gaps(parts.size());
  if (growSum <= 0 || leftover <= 0) return parts;
  for (Part& part : parts) part.length += leftover * part.child->grow / growSum;
  return parts;
}

float Line::NaturalHeight(const Rect& rect, float width) const {
  const Vector2 flat{width - 2 * padding, 0};  // without height, a column has no leftover space for its children
  const std::vector<Part> parts = Parts(rect, flat);
  float sum = 0, highest = 0;
  for (const auto& [child, length] : parts) {
    sum += length;
    if (_isRow) highest = std::max(highest, child->NaturalHeight(length));
  }
  const float contentHeight = _isRow ? highest : sum + Gaps(parts.size());
  return padding + PaddingAtTop() + contentHeight;
}

bool Line::BeginsAtRight(const Rect& rect) const {
  const bool isRightToLeft = rect.IsRightToLeft() || (turnsWithLanguage && texts::IsRightToLeft());
  return rect.IsMirrored() != isRightToLeft;  // a mirrored panel swaps the sides, too
}

// Returns the cell of a child that begins at this distance from the start of a row or column of this size.
Bounds Line::CellAt(float start, float length, Vector2 size, bool beginsAtRight) const {
  const Vector2 innerSize = InnerSize(size);
  if (_isRow) {
    const float left = beginsAtRight ? size.x - padding - start - length : padding + start;
    return {{left, padding}, {left + length, padding + innerSize.y}};
  }
  const float top = size.y - PaddingAtTop() - start;
  return {{padding, top - length}, {padding + innerSize.x, top}};
}

void Line::Place(Rect& rect) {
  const Vector2 size = rect.Size();
  const Vector2 innerSize = InnerSize(size);
  const std::vector<Part> parts = Parts(rect, innerSize);
  float used = Gaps(parts.size());
  for (const Part& part : parts) used += part.length;
  const float leftover = (_isRow ? innerSize.x : innerSize.y) - used;
  float start = leftover * ShareBefore(align);

  // Along the row or column, a child fills its cell. Across it, the child's own distances from the sides apply.
  const bool fillsWidth = _isRow || stretches;
  const bool fillsHeight = !_isRow || stretches;
  const bool beginsAtRight = BeginsAtRight(rect);
  for (const auto& [child, length] : parts) {
    child->PlaceIn(CellAt(start, length, size, beginsAtRight), fillsWidth, fillsHeight);
    start += length + gap;
  }
  for (Rect* child : rect.Children()) {
    if (child->apart) child->PlaceIn({{0, 0}, size});
  }
}

void Grid::AddFields(Fields& fields) {
  fields.Add("columns", columns).Within(0, 100).Main();
  fields.Add("gap", gap);
  fields.Add("padding", padding);
  fields.Add("cell", cell);
}

Vector2 Grid::CellSize(const Rect& rect) const {
  Vector2 largest = cell;
  for (Rect* child : rect.Children()) {
    if (child->apart) continue;
    if (cell.x <= 0) largest.x = std::max(largest.x, child->NaturalWidth());
    if (cell.y <= 0) largest.y = std::max(largest.y, child->NaturalHeight(largest.x));
  }
  return largest;
}

static int CountCells(const Rect& rect) {
  return static_cast<int>(std::ranges::count(rect.Children(), false, &Rect::apart));
}

int Grid::Columns(float width, float cellWidth, int count) const {
  if (columns > 0) return columns;
  const float step = std::max(1.0f, cellWidth + gap);
  return std::clamp(static_cast<int>((width - 2 * padding + gap + 0.01f) / step), 1, std::max(1, count));
}

float Grid::NaturalWidth(const Rect& rect) const {
  const int across = columns > 0 ? columns : std::max(1, CountCells(rect));
  return 2 * padding + static_cast<float>(across) * (CellSize(rect).x + gap) - gap;
}

float Grid::NaturalHeight(const Rect& rect, float width) const {
  const Vector2 size = CellSize(rect);
  const int count = CountCells(rect);
  const int across = Columns(width, size.x, count);
  const int rows = (count + across - 1) / across;
  return 2 * padding + static_cast<float>(rows) * (size.y + gap) - (count > 0 ? gap : 0);
}

void Grid::Place(Rect& rect) {
  const Vector2 size = rect.Size();
  const Vector2 cellSize = CellSize(rect);
  const int across = Columns(size.x, cellSize.x, CountCells(rect));
  int i = 0;
  for (Rect* child : rect.Children()) {
    if (child->apart) {
      child->PlaceIn({{0, 0}, size});
      continue;
    }
    const int column = i % across, row = i / across;
    float x = padding + static_cast<float>(column) * (cellSize.x + gap);
    if (rect.AreSidesSwapped()) x = size.x - x - cellSize.x;
    const float top = size.y - padding - static_cast<float>(row) * (cellSize.y + gap);
    child->PlaceIn({{x, top - cellSize.y}, {x + cellSize.x, top}});
    ++i;
  }
}

}  // namespace warfleet::ui
