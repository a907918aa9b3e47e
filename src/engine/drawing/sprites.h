// Components that are drawn in the world: pictures, bars, lines, bolts, trails and text. Siblings are drawn in
// hierarchy order, on top of their parent; an `order` below 0 puts an object behind its parent.
#pragma once

#include <string>
#include <vector>

#include "engine/objects/scene_object.h"
#include "engine/objects/templates.h"

namespace warfleet {

class Picture;

// How a picture or a line is lit.
enum class Light {
  Sky,    // tinted by the sky, with lamps at night
  Own,    // shines by itself: fire, tracers
  Added,  // a glow, added to what is behind it
};

struct Paint {
  std::string look;          // "opponent", "blueprint", a bodykit; empty: the look of the nearest parent that has one
  Colour colour;             // multiplied with the picture
  Colour added{0, 0, 0, 0};  // added to the picture where it isn't transparent; black changes nothing
  float lamps = 1;           // how brightly the picture's lamps shine at night, 0 to 1
  void AddFields(Fields& fields);
};

// Applies a tint to its object and all descendants, and a look to those that don't have their own.
class PaintBelow final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void BeforeDraw(Painter& painter) const override;
  Paint paint;
};

// In wide views, mixes the side's colour into the pictures of its object and all descendants.
class SideTint final : public Component {
 public:
  void BeforeDraw(Painter& painter) const override;
};

// Draws its object and all descendants away from their real position. The pointer hits them where they are drawn, but
// the rules of the game only use the real position.
class DrawnElsewhere : public Component {
 public:
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  static float MaxReach();                                       // the largest Reach() of all active components
  static Vector2 Offset(const SceneObject& object, Vector2 at);  // from a position on the object to where it is drawn

 protected:
  virtual Vector2 OffsetAt(Vector2 at) const = 0;
  virtual float Reach() const = 0;  // upper limit for the length of OffsetAt()
};

// Draws an object, with its trails and particles, beside its real position or farther back, smaller and paler.
class DrawnAside final : public DrawnElsewhere {
 public:
  void BeforeDraw(Painter& painter) const override;
  Vector2 by;                           // offset in metres
  float behind = 0;                     // how far in the background, 0 to 1
  const SceneObject* middle = nullptr;  // everything shrinks towards this object's position
  bool isInCrowd = false;               // many other objects are near, so details such as its health bar may be hidden

 protected:
  Vector2 OffsetAt(Vector2) const override { return by; }
  float Reach() const override { return by.Length(); }
};

// A component that animations can fade in and out.
class IFadable {
 public:
  virtual ~IFadable() = default;
  virtual void SetAlpha(float alpha) = 0;
};

class SpriteRenderer final : public Component, public virtual IPictured, public virtual IFadable {
 public:
  void AddFields(Fields& fields) override;
  const Picture* ShownPicture() const override { return sprite; }
  void Draw(Painter& painter) const override;

  void SetAlpha(float alpha) override { paint.colour.a = alpha; }

  const Picture* sprite = nullptr;
  Paint paint;
  float built = 1;  // finished fraction, from the bottom up; the rest is drawn as a blueprint
  bool flipX = false;
  bool flipY = false;
  Light light = Light::Sky;
  Vector2 size;    // in metres; 0: the picture's own size
  int repeat = 1;  // number of copies side by side, towards the right; used for the sea

  Bounds WorldBounds() const;  // valid even before it is first drawn
};

// A line around the common shape of several pictures, such as a turret and its barrels. It is equally wide at any zoom.
// Its object must be drawn before those of the pictures.
class Outline final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Draw(Painter& painter) const override;

  std::vector<SpriteRenderer*> pictures;
  Colour colour{0, 0, 0, 0};  // of what is selected; transparent for everything else
  bool showsSide = false;     // in wide views, a thin line shows whose it is
  float breadth = 1;          // of the lines around what is selected, as a factor

 private:
  void DrawSelection(Painter& painter, float pixel) const;
  void DrawSide(Painter& painter, float pixel) const;
  void DrawEdgeLight(Painter& painter, float pixel) const;
  void DrawRing(Painter& painter, float radius, int copies, const Colour& ringColour) const;
};

// A picture in the world that is shown only in part, like a progress bar: from the left, from the bottom or clockwise.
class FillImage final : public Component, public virtual IPictured {
 public:
  enum class Direction { Right, Up, Radial };

  void AddFields(Fields& fields) override;
  const Picture* ShownPicture() const override { return sprite; }
  void Draw(Painter& painter) const override;

  const Picture* sprite = nullptr;  // null: a plain rectangle of `size`
  Vector2 size;
  Colour colour;
  Direction direction = Direction::Right;
  float fillAmount = 1;  // 0 to 1
  Bounds WorldBounds() const;
};

// A line through points in world coordinates or in those of the object.
class LineRenderer final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Draw(Painter& painter) const override;
  std::vector<Vector2> points;
  bool inWorld = true;
  float width = 0.1f;
  Colour colour;
  Colour endColour;
  const Picture* texture = nullptr;
  Light light = Light::Own;
};

// A jagged bolt between two points in the world. Each call to Trigger shows it for a moment.
class BoltRenderer final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void ShowFrame(float deltaTime) override;
  void Draw(Painter& painter) const override;
  void Trigger(Vector2 from, Vector2 to);
  Vector2 start;
  Vector2 end;
  float width = 0.12f;
  float duration = 0.15f;
  float jag = 0.4f;  // largest deviation from the straight line, in metres
  Colour colour{0.56f, 0.94f, 0.9f, 1};
  float remaining = 0;
  uint32_t seed = 1;
};

// A fading trail behind a moving object. It keeps fading while the object stands still.
class TrailRenderer final : public Component {
 public:
  struct Point {
    Vector2 at;
    float since;  // the trail's age when the point was added
  };
  void AddFields(Fields& fields) override;
  void ShowLate(float deltaTime) override;
  void Draw(Painter& painter) const override;
  void OnSwitchedOff() override { Clear(); }
  void Clear() {
    points.clear();
    _age = 0;
  }
  float delay = 0;     // seconds until the trail begins, so that it stays clear of the gun's smoke
  float duration = 1;  // seconds until a point has faded
  float width = 0.2f;
  float endWidth = 0;
  Colour colour;
  float sideShare = 0;  // how much of the player's or opponent's colour is mixed in, 0 to 1
  Light light = Light::Own;
  bool emitting = true;
  std::vector<Point> points;  // oldest first

 private:
  float _age = 0;
};

class WorldText final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Draw(Painter& painter) const override;
  std::string text;
  std::string font = "Title";
  float height = 1;  // metres
  Colour colour;
};

}  // namespace warfleet
