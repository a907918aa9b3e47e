// What is drawn in the world: pictures, bars, lines, bolts, trails and texts. Siblings are drawn in the order of the
// hierarchy, over their parent; `order` below 0 puts one behind it.
#pragma once

#include <string>
#include <vector>

#include "engine/objects/scene_object.h"
#include "engine/objects/templates.h"

namespace warfleet {

class Picture;

// How the light of the sky falls on something.
enum class Light {
  Sky,    // tinted by the sky, with lamps at night
  Own,    // shines by itself: fire, tracers
  Added,  // a glow, added to what is behind it
};
inline const char* NamesOf(Light) { return "Sky Own Added"; }

struct Paint {
  std::string look;            // "opponent", "blueprint", a bodykit; empty: that of the nearest parent that has one
  Colour colour;               // multiplied with the picture
  Colour added{0, 0, 0, 0};    // added to the picture where it is not transparent: black leaves it as it is
  Colour outline{0, 0, 0, 0};  // around its shape, as wide on every screen
  float lamps = 1;             // the share of its lamps that shine at night: 0 when it is disabled
  void AddFields(Fields& fields);
};

// Gives everything below it a look, unless it says its own, and a tint.
class PaintBelow final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void BeforeDraw(Painter& painter) const override;
  Paint paint;
};

// Draws its object and all below it elsewhere than where they are. The pointer finds them where they are seen; nobody
// else knows of it.
class DrawnElsewhere : public Component {
 public:
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  static float Furthest();                                      // of all that there are
  static Vector2 WayOf(const SceneObject& object, Vector2 at);  // from a place on it to where that is seen

 protected:
  virtual Vector2 WayFrom(Vector2 at) const = 0;
  virtual float Reach() const = 0;  // how far that can be
};

// Beside its place, with all that it leaves in the air, or behind others: smaller and paler.
class DrawnAside final : public DrawnElsewhere {
 public:
  void BeforeDraw(Painter& painter) const override;
  Vector2 by;
  float behind = 0;                     // 0 to 1
  const SceneObject* middle = nullptr;  // about which it is drawn smaller
  bool isInCrowd = false;               // for whoever has something to say about it that can wait

 protected:
  Vector2 WayFrom(Vector2) const override { return by; }
  float Reach() const override { return by.Length(); }
};

// Something that animations can make appear and vanish.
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
  float built = 1;  // finished from below, a blueprint above
  bool flipX = false;
  bool flipY = false;
  Light light = Light::Sky;
  Vector2 size;    // when set: stretched to these metres
  int repeat = 1;  // so many, side by side towards the right: sea

  Bounds WorldBounds() const;  // of the picture as it stands, also before it was ever drawn
};

// A picture in the world of which a share is shown, from left to right or from below: bars and build progress.
class FillImage final : public Component, public virtual IPictured {
 public:
  enum class Direction { Right, Up, Radial };
  friend const char* NamesOf(Direction) { return "Right Up Radial"; }

  void AddFields(Fields& fields) override;
  const Picture* ShownPicture() const override { return sprite; }
  void Draw(Painter& painter) const override;

  const Picture* sprite = nullptr;  // none: a plain plate of `size`
  Vector2 size;
  Colour colour;
  Direction direction = Direction::Right;
  float fillAmount = 1;  // 0 to 1
  Bounds WorldBounds() const;
};

// A line through points in the world, or in the object's frame.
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

// A jagged bolt between two points of the world; each Trigger shows it anew for a moment.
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
  float jag = 0.4f;  // metres
  Colour colour{0.56f, 0.94f, 0.9f, 1};
  float remaining = 0;
  uint32_t seed = 1;
};

// The fading path of a moving object. It goes on fading while the object stands still.
class TrailRenderer final : public Component {
 public:
  struct Point {
    Vector2 at;
    float since;  // by the trail's own age
  };
  void AddFields(Fields& fields) override;
  void ShowLate(float deltaTime) override;
  void Draw(Painter& painter) const override;
  void OnSwitchedOff() override { Clear(); }
  void Clear() {
    points.clear();
    _age = 0;
  }
  float delay = 0;     // seconds until it begins: beyond the smoke of the gun
  float duration = 1;  // seconds until a point has faded
  float width = 0.2f;
  float endWidth = 0;
  Colour colour;
  float sideShare = 0;  // how much of the colour is that of the side it belongs to
  Light light = Light::Own;
  bool emitting = true;
  std::vector<Point> points;  // the oldest come first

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
