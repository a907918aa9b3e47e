// What draws the player's eye to one thing: everything else grows dark, a frame closes around it, and an arrow points
// at it. All three glide from one thing to the next. Places are those of the screen, in pixels from the lower left.
#pragma once

#include "core/highlightable.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class ICamera;
}
namespace warfleet::ui {
class Mask;
class Rect;
}  // namespace warfleet::ui

namespace warfleet::tutorial {

// Where something is on the screen, with some room around it.
class HighlightArgsFactory final : public IHighlightArgsFactory {
 public:
  explicit HighlightArgsFactory(const ICamera& camera) : _camera(camera) {}
  HighlightArgs CreateForOnCanvasObject(ui::Rect& rectTransform, float sizeMultiplier) override;
  HighlightArgs CreateForInGameObject(Vector2 objectWorldPosition, Vector2 objectWorldSize) override;

 private:
  const ICamera& _camera;
};

// Call it again, each frame if need be, for what moves.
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

// A rectangle that closes in from the edges of the screen, and from then on glides.
class Glide {
 public:
  void Begin();
  void Approach(const Bounds& goal, float seconds);
  const Bounds& Now() const { return _now; }

 private:
  Bounds _now;
};

// The darkness around it. The pointer reaches what is lit, even while the light is still on its way.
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

// One side of the frame, with the corner that it begins at. They lie around the light like the sails of a windmill, and
// none over it.
class RectangleImage : public Component {
 public:
  void OnCreated() override;
  void UpdatePosition(const HighlightArgs& args);

 protected:
  // Of its lower left corner.
  virtual Vector2 FindPosition(const HighlightArgs& args, Vector2 size) const = 0;

 private:
  ui::Rect* _rect = nullptr;
  float _thickness = 0;
  bool _isUpright = false;
};

class TopLeftRectangle final : public RectangleImage {  // on the left, from below
 protected:
  Vector2 FindPosition(const HighlightArgs& args, Vector2 size) const override;
};
class TopRightRectangle final : public RectangleImage {  // above, from the left
 protected:
  Vector2 FindPosition(const HighlightArgs& args, Vector2 size) const override;
};
class BottomLeftRectangle final : public RectangleImage {  // below, from the right
 protected:
  Vector2 FindPosition(const HighlightArgs& args, Vector2 size) const override;
};
class BottomRightRectangle final : public RectangleImage {  // on the right, from above
 protected:
  Vector2 FindPosition(const HighlightArgs& args, Vector2 size) const override;
};

// The frame. It stays on the screen, also around what stands at its edge.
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

// Where the arrow points to; it lies on the other side.
enum class ArrowDirection { NorthWest, North, NorthEast, SouthEast, SouthWest, South, West, East };

// Only what is small needs an arrow, which comes from the middle of the screen.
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
  struct Pose {  // what its point touches, and where it points to
    Vector2 head;
    float angle;
  };
  Pose FindPose(const HighlightArgs& args) const;
  bool HasRoom(const Pose& pose) const;
  void Place();
  float PixelsPerUnit() const;

  ui::Rect* picture = nullptr;
  std::vector<ui::Rect*> keepsClearOf;  // what has to be read or pressed meanwhile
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
