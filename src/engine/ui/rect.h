// Layout of the interface: canvases, elements anchored to the sides of their parent, and rows, columns and grids.
//
// A screen is a template (or part of a scene) whose root object has a Canvas. Every object below the root is placed by
// its Rect. An object without a Rect is as large as its picture, text or row, and centred in its parent. If it has none
// of these, it covers its parent.
//
//   // BattleScene/Hud/PauseMenu.prefab
//   {
//     Canvas: {}, PauseMenu: {},
//     Image: { colour: "ink 60%" },
//     "+Window": {
//       extends: "Ui/Panel", Rect: { width: 560 }, Column: { gap: 16, padding: 40 },
//       "+Title":  { extends: "Ui/Title", Text: { size: 56 }, LocalisedText: "BattleScene/Paused" },
//       "+Resume": { extends: "Ui/WideButton", Button: "/.Hide", "/Label": { LocalisedText: "BattleScene/Resume" } },
//       "+Retry":  { extends: "Ui/WideButton", Button: "/.Retry", "/Label": { LocalisedText: "BattleScene/Retry" } },
//     },
//   }
//
//   Rect: { left: 12, bottom: 12, width: 400 }   // one side of an axis: anchored at this distance from it
//   Rect: { left: 0, right: 0 }                  // both sides: stretched between them
//   Rect: { width: 400 }                         // neither side: centred
//   Rect: 20                                     // all four sides, at the same distance
//   Row: 8                                       // children side by side, 8 units apart; hidden ones leave no gap
//
// A canvas measures at least 1920 x 1080 units, whatever the window's aspect ratio. In a window of that size, a unit is
// one pixel. `rect.Box()` is in the element's own frame, in which the origin is the pivot (by default the centre) and y
// points up.
//
// Ready-made buttons, panels and dialogs are templates in assets/Prefabs/Ui. For pictures and text see graphics.h, for
// buttons and other widgets widgets.h, and for the pointer pointer.h.
#pragma once

#include <limits>
#include <optional>
#include <vector>

#include "engine/objects/action.h"
#include "engine/objects/scene_object.h"

namespace warfleet::ui {

class Canvas;
class Graphic;
class Rect;

// Stands for a side that isn't anchored, or a size that depends on the content.
constexpr float None = std::numeric_limits<float>::quiet_NaN();
constexpr bool IsSet(float value) { return value == value; }
// As a natural size: the element has no size of its own and fills the available space. Any negative size means this.
constexpr float NoSize = -1;

// Places the children of an element; see Row, Column and Grid.
class Layout : public Component {
 public:
  // The size that the element needs for its children, including padding. Used if nothing else sets its size.
  virtual float NaturalWidth(const Rect& rect) const = 0;
  virtual float NaturalHeight(const Rect& rect, float width) const = 0;
  virtual void Place(Rect& rect) = 0;
  void OnSwitchedOn() override;
};

class Rect final : public Component {
 public:
  // Distances from the parent's sides. `margin` applies to each side that isn't set.
  float left = None, right = None, top = None, bottom = None, margin = None;
  float width = None, height = None;
  float grow = 0;                  // in a row or column: the element's weight when leftover space is distributed
  bool apart = false;              // ignored by its parent's row, column or grid, and placed by its own sides
  bool mirrored = false;           // flips the element and its descendants left to right; text stays readable
  bool keepsSides = false;         // exempts it and its descendants from turnsWithLanguage: for charts, facing fleets
  bool turnsWithLanguage = false;  // mirrors it and its descendants in right-to-left languages if the canvas doesn't
  bool bleeds = false;             // for a child of the canvas: extends under notches and rounded corners
  Vector2 pivot{0.5f, 0.5f};       // centre of rotation and scaling; (0, 0) is the lower left, (1, 1) the upper right

  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void BeforeDraw(Painter& painter) const override;

  // Returns the object's Rect, and adds one if it has none.
  static Rect& Of(SceneObject& object);

  // The element's size and box as of the last layout, in its own frame.
  Vector2 Size() const { return _size; }
  Bounds Box() const {
    const Vector2 own = Pivot();
    return {{-own.x * _size.x, -own.y * _size.y}, {(1 - own.x) * _size.x, (1 - own.y) * _size.y}};
  }
  // Returns the box in pixels from the window's lower left. Updates the layout first.
  Bounds ScreenBox();
  Vector2 FromScreen(Vector2 pixels) const;  // converts window pixels to the element's own frame

  void SetSize(Vector2 size);  // None: sized by its content
  void SetWidth(float newWidth) { SetSize({newWidth, height}); }
  // Moves the element relative to its place in the layout, without triggering a new layout: for sliding panels and
  // animations.
  void SetOffset(Vector2 offset);
  Vector2 Offset() const { return _offset; }
  // Moves everything inside the element, such as the label of a pressed button.
  void SetContentOffset(Vector2 offset);

  // Call this after changing the fields above, the order of the children or the parent.
  void Changed();
  // Call this after changing what the element shows. It triggers a new layout only if a size may depend on the content.
  void ContentChanged();

  // Whether the element is flipped by its own or a parent's `mirrored`, and whether it is laid out from right to left.
  bool IsMirrored() const { return _isMirrored; }
  bool IsRightToLeft() const { return _isRightToLeft; }
  // Whether left and right are swapped: if the element is both flipped and laid out from right to left, they aren't.
  bool AreSidesSwapped() const { return _isMirrored != _isRightToLeft; }
  float PixelsPerUnit() const { return _pixelsPerUnit; }
  Canvas* GetCanvas() const { return _canvas; }  // the element's own, or the nearest one above it
  Rect* Parent() const { return _parent; }
  const std::vector<Rect*>& Children() const { return _children; }  // only active ones, in drawing order

  // For layouts, such as Row, which place their children with these functions.
  float NaturalWidth();
  float NaturalHeight(float forWidth);
  // Returns the least width at which the element is no higher than at `widest`, so that its text has no extra line.
  float FindNarrowestWidth(float widest);
  // Places the element by its own sides within an area, which is measured from the parent's lower left.
  void PlaceIn(const Bounds& area, bool fillsWidth = false, bool fillsHeight = false);
  void PutAt(Vector2 corner, Vector2 size);

  // Used only by the other classes of the interface toolkit, such as the canvas, the pointer router and scroll views.
  void Refresh();
  void Enter(Canvas* canvas, Rect* parent);  // `canvas` is null while the element is measured before being shown
  const std::vector<Graphic*>& Graphics() const { return _graphics; }
  void Add(Graphic& graphic);
  void SetLayout(Layout& layout);
  class IClipping* clipping = nullptr;
  class CanvasGroup* group = nullptr;
  // Doesn't draw children that are out of sight. For long lists, whose rows draw nothing outside their boxes.
  bool skipsUnseen = false;
  static int refreshed;  // how often elements have placed their children; for tests

 private:
  Vector2 Pivot() const { return {AreSidesSwapped() ? 1 - pivot.x : pivot.x, pivot.y}; }
  bool IsRightToLeftIn(const Canvas* canvas, const Rect* parent) const;
  void UpdateChildren();
  bool ShrinksToFit() const;
  void PlaceChildren();
  void UpdateParent();
  void Invalidate();
  void MarkAncestors();

  Vector2 _size, _offset, _contentOffset;
  std::optional<Vector2> _place;  // where the last layout put the element
  Rect* _parent = nullptr;
  Canvas* _canvas = nullptr;
  Layout* _layout = nullptr;
  std::vector<Rect*> _children;
  std::vector<Graphic*> _graphics;
  float _naturalWidth = None;
  float _naturalHeight = None, _heightForWidth = None;
  float _pixelsPerUnit = 1;
  bool _isMirrored = false;
  bool _isRightToLeft = false;
  bool _isChanged = true;
  bool _isChangedBelow = true;
  bool _mustFindChildren = true;  // the children, their order or their surroundings may have changed
};

// Returns the transform from an object's own frame to that of an object above it.
Affine FrameWithin(const SceneObject& object, const SceneObject& above);

// Decides at which points the pointer can reach an element and its descendants.
class IClipping {
 public:
  virtual ~IClipping() = default;
  virtual bool LetsThrough(Vector2 point) const = 0;
};

// The root of a screen or display. By default it lies over the world and fills the window.
class Canvas final : public Component {
 public:
  int sortOrder = 0;               // among canvases: the highest is in front
  bool inWorld = false;            // in the world, as large as its Rect; with `scale: 0.05`, 20 units are a metre
  bool turnsWithLanguage = false;  // mirrored in right-to-left languages
  bool takesKeys = false;          // keys can focus and press its buttons while it is in front
  bool takesPointer = false;       // only for a canvas in the world: most of those are just displays
  Action escape;                   // what the Escape key does while this canvas is in front: "/.Hide"
  Vector2 reference{1920, 1080};   // its minimum size in units

  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void ShowLate(float deltaTime) override;
  void BeforeDraw(Painter& painter) const override;
  // A disabled canvas hides everything below it without deactivating it.
  static constexpr bool HidesWhenOff = true;

  // Lays out what has changed. This happens before each frame is drawn; call it to read positions earlier.
  void Layout();
  Rect& GetRect() const { return *_rect; }
  bool IsNested() const { return _above != nullptr; }
  bool IsOverlay() const;
  Affine ToWindow() const;  // from the canvas's own frame to pixels from the window's lower left

  // Like ToWindow, but also works for a canvas in the world.
  Affine ToScreen() const;

  // Overlays returns the canvases that lie over the world, in drawing order; All returns every active canvas.
  static std::vector<Canvas*> Overlays();
  static const std::vector<Canvas*>& All();
  double ShownAt() const { return _shownAt; }  // in unscaled time

 private:
  void FitContent();  // for a canvas in the world
  void FitWindow();
  Rect* _rect = nullptr;
  Canvas* _above = nullptr;
  unsigned _number = 0;
  double _shownAt = 0;
  int _width = 0, _height = 0;
  Vector2 _lastSize;
};

// Fades its object and all descendants, or makes them ignore the pointer.
class CanvasGroup final : public Component {
 public:
  float alpha = 1;
  bool interactable = true;   // if false, they get no pointer events, but still cover what lies behind
  bool blocksPointer = true;  // if false, the pointer passes through them
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void BeforeDraw(Painter& painter) const override;
};

enum class Align { Start, Centre, End };
// Returns how much of the free space lies before something that is aligned like this, from 0 to 1.
constexpr float ShareBefore(Align align) {
  if (align == Align::Start) return 0;
  return align == Align::Centre ? 0.5f : 1;
}

// Places children side by side, or one below the other.
class Line : public Layout {
 public:
  float gap = 0;
  float padding = 0;               // on all sides
  float paddingTop = None;         // if the top differs, for example to leave room for a dialog's title
  Align align = Align::Start;      // where the children are placed if there is space left over
  bool stretches = false;          // makes the children as high as the row, or as wide as the column
  bool turnsWithLanguage = false;  // reverses a row in right-to-left languages, even if the canvas isn't mirrored

  void AddFields(Fields& fields) override;
  float NaturalWidth(const Rect& rect) const override;
  float NaturalHeight(const Rect& rect, float width) const override;
  void Place(Rect& rect) override;

 protected:
  explicit Line(bool isRow) : _isRow(isRow) {}

 private:
  float PaddingAtTop() const { return IsSet(paddingTop) ? paddingTop : padding; }
  float Gaps(size_t children) const;  // the sum of all gaps between this many children
  Vector2 InnerSize(Vector2 size) const { return {size.x - 2 * padding, size.y - padding - PaddingAtTop()}; }
  bool BeginsAtRight(const Rect& rect) const;
  Bounds CellAt(float start, float length, Vector2 size, bool beginsAtRight) const;
  struct Part {
    Rect* child;
    float length;
  };
  std::vector<Part> Parts(const Rect& rect, Vector2 innerSize) const;
  const bool _isRow;
};
class Row final : public Line {
 public:
  Row() : Line(true) {}
};
class Column final : public Line {
 public:
  Column() : Line(false) {}
};

// Places children in cells of equal size, row by row.
class Grid final : public Layout {
 public:
  int columns = 0;  // 0: as many as fit
  float gap = 0;
  float padding = 0;
  Vector2 cell;  // 0: the size of the largest child

  void AddFields(Fields& fields) override;
  float NaturalWidth(const Rect& rect) const override;
  float NaturalHeight(const Rect& rect, float width) const override;
  void Place(Rect& rect) override;

 private:
  Vector2 CellSize(const Rect& rect) const;
  int Columns(float width, float cellWidth, int count) const;
};

}  // namespace warfleet::ui
