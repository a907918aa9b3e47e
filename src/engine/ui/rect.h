// Where things stand in the interface: canvases, the sides that elements hold on to, and rows, columns and grids.
//
// A screen is a template (or part of a scene) whose top object has a Canvas. Everything below it is placed by its Rect;
// what has none is centred in its parent, as large as its picture, text or row, or covers its parent when it has
// nothing of the kind.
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
//   Rect: { left: 12, bottom: 12, width: 400 }   // one side of an axis: keeps that distance
//   Rect: { left: 0, right: 0 }                  // both: stretched between them
//   Rect: { width: 400 }                         // none: centred
//   Rect: 20                                     // that distance from all four sides
//   Row: 8                                       // children side by side, 8 units apart; hidden ones leave no gap
//
// Units are those of a screen 1080 high; a canvas measures at least 1920 x 1080 of them, whatever the window's shape.
// An object's own frame has its origin in the middle of the element, y up: `rect.Box()`.
// Looks (buttons, panels, dialogs ...) are templates in assets/Prefabs/Ui; pictures and texts are in graphics.h,
// buttons and other widgets in widgets.h, the pointer in pointer.h.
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

// "Nothing said": a side that is not held, a size that is that of the content.
constexpr float None = std::numeric_limits<float>::quiet_NaN();
constexpr bool IsSet(float value) { return value == value; }

// Places the children of an element; see Row, Column and Grid.
class Layout : public Component {
 public:
  // Of the whole, with padding, when nothing else gives it a size.
  virtual float NaturalWidth(const Rect& rect) const = 0;
  virtual float NaturalHeight(const Rect& rect, float width) const = 0;
  virtual void Place(Rect& rect) = 0;
  void OnSwitchedOn() override;
};

class Rect final : public Component {
 public:
  // The distances from the parent's sides; margin is that of every side that is not given.
  float left = None, right = None, top = None, bottom = None, margin = None;
  float width = None, height = None;
  float grow = 0;           // in a row or column: its part of the room that is left over
  bool apart = false;       // in a row or column: placed by its own sides, not with the others
  bool mirrored = false;    // it and all below it, left to right; texts stay readable
  bool keepsSides = false;  // it and all below it stand alike in all languages: charts, and fleets that face each other
  bool turnsWithLanguage = false;  // it and all below it, on a canvas that doesn't turn, like the battle's
  bool bleeds = false;             // on a canvas: reaches to the window's edge, under notches and round corners
  Vector2 pivot{0.5f, 0.5f};       // what it turns and grows about, in shares from its lower left

  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void BeforeDraw(Painter& painter) const override;

  // That of an object, which gets one if it had none.
  static Rect& Of(SceneObject& object);

  // As last laid out, in the object's own frame.
  Vector2 Size() const { return _size; }
  Bounds Box() const {
    const Vector2 own = Pivot();
    return {{-own.x * _size.x, -own.y * _size.y}, {(1 - own.x) * _size.x, (1 - own.y) * _size.y}};
  }
  // In pixels from the window's lower left, as it stands now.
  Bounds OnScreen();
  Vector2 FromScreen(Vector2 pixels) const;  // a point of the window in its own frame

  void SetSize(Vector2 size);  // None keeps that of the content
  void SetWidth(float newWidth) { SetSize({newWidth, height}); }
  // Moves it away from its place: for panels that slide and for what is animated. Nothing is laid out again.
  void SetOffset(Vector2 offset);
  Vector2 Offset() const { return _offset; }
  // Moves everything in it: lists that scroll, buttons whose label sinks.
  void SetContentOffset(Vector2 offset);

  // After a change of the fields above, of the order of the children, or of the parent.
  void Changed();
  // After a change of what it shows: only where its size comes from that.
  void ContentChanged();

  // Whether it is seen in a mirror, and whether its language is read from the right.
  bool IsMirrored() const { return _isMirrored; }
  bool IsRightToLeft() const { return _isRightToLeft; }
  float PixelsPerUnit() const { return _pixelsPerUnit; }
  Canvas* GetCanvas() const { return _canvas; }  // the nearest
  Rect* Parent() const { return _parent; }
  const std::vector<Rect*>& Children() const { return _children; }  // those on show, in the order of drawing

  // For layouts.
  float NaturalWidth() const;
  float NaturalHeight(float forWidth) const;
  // By its own sides, within a part of its parent that is counted from the parent's lower left.
  void PlaceIn(const Bounds& area, bool fillsWidth = false, bool fillsHeight = false);
  void PutAt(Vector2 corner, Vector2 size);

  // For the canvas, the pointer, and those that stand on the same object.
  void Refresh();
  void Enter(Canvas* canvas, Rect* parent);  // none yet: it is measured before it is shown
  const std::vector<Graphic*>& Graphics() const { return _graphics; }
  void Add(Graphic& graphic);
  void SetLayout(Layout& layout);
  class IClipping* clipping = nullptr;
  class CanvasGroup* group = nullptr;
  bool skipsUnseen =
      false;             // children out of sight are not drawn at all: for long lists, whose rows keep to themselves
  static int refreshed;  // how many elements had their children placed again, ever: for tests

 private:
  Vector2 Pivot() const { return {_isMirrored != _isRightToLeft ? 1 - pivot.x : pivot.x, pivot.y}; }
  void FindChildren();
  void Invalidate();
  void MarkBelow();

  Vector2 _size, _offset, _contentOffset;
  std::optional<Vector2> _place;  // where it was last put
  Rect* _parent = nullptr;
  Canvas* _canvas = nullptr;
  Layout* _layout = nullptr;
  std::vector<Rect*> _children;
  std::vector<Graphic*> _graphics;
  mutable float _naturalWidth = None;
  mutable float _naturalHeight = None, _heightForWidth = None;
  float _pixelsPerUnit = 1;
  bool _isMirrored = false;
  bool _isRightToLeft = false;
  bool _isChanged = true;
  bool _isChangedBelow = true;
  bool _hasNewChildren = true;
};

// Keeps the pointer from, and draws nothing of, what lies outside of it.
class IClipping {
 public:
  virtual ~IClipping() = default;
  virtual bool LetsThrough(Vector2 point) const = 0;
};

// The top of a screen or display. Without further words it lies over the world and fills the window.
class Canvas final : public Component {
 public:
  int sortOrder = 0;               // among canvases: the highest is in front
  bool inWorld = false;            // stands in the world, as large as its Rect; `scale: 0.05` makes 20 units a metre
  bool turnsWithLanguage = false;  // the other way round for languages that are read from the right
  bool takesKeys = false;          // a dialog: arrow keys and Return press its buttons while it is in front
  bool takesPointer = false;       // of one in the world: most displays there only show something
  Action escape;                   // what the Escape key does while it is in front: "/.Hide"
  Vector2 reference{1920, 1080};   // units that there are at least

  void AddFields(Fields& fields) override;
  void OnCreated() override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void ShowLate(float deltaTime) override;
  void BeforeDraw(Painter& painter) const override;
  // Switched off by itself, it hides all below it without switching that off.
  static constexpr bool HidesWhenOff = true;

  // Places whatever has changed. Done before each frame is drawn; call it to read places earlier.
  void Layout();
  Rect& GetRect() const { return *_rect; }
  bool IsNested() const { return _above != nullptr; }
  bool IsOverlay() const;
  Affine ToWindow() const;  // from the frame of its object to pixels from the window's lower left

  // From the frame of its object to pixels of the window, also for one that stands in the world.
  Affine ToScreen() const;

  // Those that lie over the world, in the order of drawing; and all that are shown.
  static std::vector<Canvas*> Overlays();
  static const std::vector<Canvas*>& All();
  double ShownAt() const { return _shownAt; }  // in unscaled time

 private:
  Rect* _rect = nullptr;
  Canvas* _above = nullptr;
  unsigned _number = 0;
  double _shownAt = 0;
  int _width = 0, _height = 0;
  Vector2 _lastSize;
};

// Shows, fades or takes out of reach all below it.
class CanvasGroup final : public Component {
 public:
  float alpha = 1;
  bool interactable = true;   // otherwise nothing below it hears the pointer
  bool blocksPointer = true;  // otherwise the pointer passes through it
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void BeforeDraw(Painter& painter) const override;
};

enum class Align { Start, Centre, End };
inline const char* NamesOf(Align) { return "Start Centre End"; }

// Children side by side, or one below the other.
class Line : public Layout {
 public:
  float gap = 0;
  float padding = 0;               // on all sides
  float paddingTop = None;         // where it differs: below a dialog's title
  Align align = Align::Start;      // where they stand when there is room left over
  bool stretches = false;          // makes them as high as the row, or as wide as the column
  bool turnsWithLanguage = false;  // a row of words on a canvas that doesn't turn, like the battle's

  void AddFields(Fields& fields) override;
  float NaturalWidth(const Rect& rect) const override;
  float NaturalHeight(const Rect& rect, float width) const override;
  void Place(Rect& rect) override;

 protected:
  explicit Line(bool isRow) : _isRow(isRow) {}

 private:
  float Top() const { return IsSet(paddingTop) ? paddingTop : padding; }
  std::vector<float> Lengths(const Rect& rect, Vector2 inner) const;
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

// Children in equal cells, row after row.
class Grid final : public Layout {
 public:
  int columns = 0;  // 0: as many as fit
  float gap = 0;
  float padding = 0;
  Vector2 cell;  // 0: that of the largest child

  void AddFields(Fields& fields) override;
  float NaturalWidth(const Rect& rect) const override;
  float NaturalHeight(const Rect& rect, float width) const override;
  void Place(Rect& rect) override;

 private:
  Vector2 Cell(const Rect& rect) const;
  int Columns(float width, float cellWidth, int count) const;
};

}  // namespace warfleet::ui
