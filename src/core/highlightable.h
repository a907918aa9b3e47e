// Interfaces for everything that the tutorial can highlight: buttons, and objects in the battle.
#pragma once

#include "engine/base/maths.h"

namespace warfleet {

namespace ui {
class Rect;
}

// A rectangle on the screen, in pixels from the lower left corner.
class HighlightArgs {
 public:
  HighlightArgs(Vector2 centerPosition, Vector2 bottomLeftPosition, Vector2 size)
      : _centerPosition(centerPosition), _bottomLeftPosition(bottomLeftPosition), _size(size) {}
  Vector2 CenterPosition() const { return _centerPosition; }
  Vector2 BottomLeftPosition() const { return _bottomLeftPosition; }
  Vector2 Size() const { return _size; }

 private:
  Vector2 _centerPosition, _bottomLeftPosition, _size;
};

class IHighlightArgsFactory {
 public:
  virtual ~IHighlightArgsFactory() = default;
  virtual HighlightArgs CreateForOnCanvasObject(ui::Rect& rectTransform, float sizeMultiplier) = 0;
  virtual HighlightArgs CreateForInGameObject(Vector2 objectWorldPosition, Vector2 objectWorldSize) = 0;
};

class IHighlightable {
 public:
  virtual ~IHighlightable() = default;
  virtual HighlightArgs CreateHighlightArgs(IHighlightArgsFactory& highlightArgsFactory) = 0;
};

}  // namespace warfleet
