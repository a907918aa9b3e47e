// Highlights one object: everything else darkens, a frame closes around the object, and an arrow points at it. The
// highlight glides from one object to the next. Positions are screen pixels from the lower left corner.
#pragma once

#include "core/highlightable.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class ICamera;
}
namespace warfleet::ui {
class Mask;
}

namespace warfleet::tutorial {

// Finds an object's area on the screen, and adds a border.
class HighlightArgsFactory final : public IHighlightArgsFactory {
 public:
  explicit HighlightArgsFactory(const ICamera& camera) : _camera(camera) {}
  HighlightArgs CreateForOnCanvasObject(ui::Rect& rectTransform, float sizeMultiplier) override;
  HighlightArgs CreateForInGameObject(Vector2 objectWorldPosition, Vector2 objectWorldSize) override;

 private:
  const ICamera& _camera;
};

// If the highlighted object moves, call Highlight again in each frame.
class ICoreHighlighter {
 public:
  virtual ~ICoreHighlighter() = default;
  virtual void Highlight(const HighlightArgs& args) = 0;
  virtual void Unhighlight() = 0;
};

class CompositeHighlighter final : public ICoreHighlighter {
 public:
  explicit CompositeHighlighter(std::vector<ICoreHighlighter*> highlighters) : _highlighters(std::move(highlighters)) {}
  void Highlight(const HighlightArgs& args) override;
  void Unhighlight() override;

 private:
  const std::vector<ICoreHighlighter*> _highlighters;
};

// A rectangle that first shrinks from the edges of the screen to its goal, and then glides from one goal to the next.
class Glide {
 public:
  void Begin();
  void Approach(const Bounds& goal, float seconds);
  const Bounds& Now() const { return _now; }

 private:
  Bounds _now;
};

// Darkens the screen around the highlighted object. The object can be clicked immediately, even while the bright area
// is still gliding towards it.
class InverseMaskHighlighter final : public Component, public virtual ICoreHighlighter {
 public:
  void AddFields(Fields& fields) override;
  void Highlight(const HighlightArgs& args) override;
  void Unhighlight() override { GameObject().SetActive(false); }
  void ShowLate(float deltaTime) override;

 private:
  ui::Mask* mask = nullptr;
  Glide _glide;
  Bounds _goal;
};

// One side of the frame, including one corner, after which each derived class is named. The four sides are arranged
// like a pinwheel, so that none covers the highlighted object.
class RectangleImage : public Component {
 public:
  void OnCreated() override;
  void UpdatePosition(const HighlightArgs& args);

 protected:
  // Returns the position of the lower left corner.
  virtual Vector2 FindPosition(const HighlightArgs& args, Vector2 size) const = 0;

 private:
  ui::Rect* _rect = nullptr;
  float _thickness = 0;
  bool _isUpright = false;
};

class TopLeftRectangle final : public RectangleImage {  // the left side
 protected:
  Vector2 FindPosition(const HighlightArgs& args, Vector2 size) const override;
};
class TopRightRectangle final : public RectangleImage {  // the upper side
 protected:
  Vector2 FindPosition(const HighlightArgs& args, Vector2 size) const override;
};
class BottomLeftRectangle final : public RectangleImage {  // the lower side
 protected:
  Vector2 FindPosition(const HighlightArgs& args, Vector2 size) const override;
};
class BottomRightRectangle final : public RectangleImage {  // the right side
 protected:
  Vector2 FindPosition(const HighlightArgs& args, Vector2 size) const override;
};

// Draws the frame. All of it stays on the screen, even if the highlighted object is at the edge.
class FourSquareHighlighter final : public Component, public virtual ICoreHighlighter {
 public:
  void AddFields(Fields& fields) override;
  void Highlight(const HighlightArgs& args) override;
  void Unhighlight() override { GameObject().SetActive(false); }
  void ShowLate(float deltaTime) override;

 private:
  void Place();
  std::vector<RectangleImage*> rectangles;
  Glide _glide;
  Bounds _goal;
};

// The direction in which the arrow points. The arrow itself is on the opposite side of the highlighted object.
enum class ArrowDirection { NorthWest, North, NorthEast, SouthEast, SouthWest, South, West, East };

// Places the arrow, which is only shown for small objects. It points away from the middle of the screen.
class ArrowCalculator final {
 public:
  explicit ArrowCalculator(const ICamera& camera) : _camera(camera) {}
  bool ShouldShowArrow(Vector2 highlightableSize) const;
  ArrowDirection FindArrowDirection(Vector2 highlightableCenterPosition) const;
  Vector2 FindArrowDirectionVector(Vector2 arrowHead, Vector2 highlightableCenterPosition) const {
    return highlightableCenterPosition - arrowHead;
  }
  Vector2 FindArrowHeadPosition(const HighlightArgs& args, ArrowDirection direction) const;

 private:
  const ICamera& _camera;
};

class ArrowHighlighter final : public Component, public virtual ICoreHighlighter {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const ArrowCalculator& calculator) { _calculator = &calculator; }
  void Highlight(const HighlightArgs& args) override;
  void Unhighlight() override { GameObject().SetActive(false); }
  void ShowLate(float deltaTime) override;

 private:
  struct Pose {  // position of the arrow's head, and the direction in which it points
    Vector2 head;
    float angle;
  };
  Pose FindPose(const HighlightArgs& args) const;
  Bounds AreaOf(const Pose& pose) const;
  bool HasRoom(const Pose& pose, Vector2 target) const;
  void Place();
  float PixelsPerUnit() const;

  ui::Rect* picture = nullptr;
  // Panels that the arrow must not cover, because the player has to read or press them.
  std::vector<ui::Rect*> keepsClearOf;
  const ArrowCalculator* _calculator = nullptr;
  Pose _now{}, _goal{};
};

class HighlighterInitialiser final : public Component {
 public:
  void AddFields(Fields& fields) override;
  ICoreHighlighter& CreateHighlighter(const ICamera& camera);

 private:
  InverseMaskHighlighter* inverseHighlighter = nullptr;
  FourSquareHighlighter* fourSquareHighlighter = nullptr;
  ArrowHighlighter* arrowHighlighter = nullptr;
};

}  // namespace warfleet::tutorial
