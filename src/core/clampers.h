// Ranges and shapes, and clampers that keep values and positions inside them.
#pragma once

#include <algorithm>
#include <cmath>

#include "core/collections.h"
#include "engine/base/maths.h"

namespace warfleet {

// A range between two values, which may be given in either order.
struct OrderedRange : Range<float> {
  OrderedRange(float value1, float value2) : Range<float>{std::min(value1, value2), std::max(value1, value2)} {}
};

struct Rectangle {
  float MinX, MaxX, MinY, MaxY;
};

// An isosceles triangle on a horizontal base.
class Pyramid {
 public:
  Pyramid(Vector2 bottomLeftVertex, Vector2 bottomRightVertex, Vector2 topCenterVertex)
      : BottomLeftVertex(bottomLeftVertex), BottomRightVertex(bottomRightVertex), TopCenterVertex(topCenterVertex) {}

  const Vector2 BottomLeftVertex, BottomRightVertex, TopCenterVertex;
  float Width() const { return BottomRightVertex.x - BottomLeftVertex.x; }
  float Height() const { return TopCenterVertex.y - BottomLeftVertex.y; }

  // Returns the y of the triangle's sloping side at this x. Beyond the ends of the base, the result is below the base.
  float FindMaxY(float globalXPosition) const {
    const float halfWidth = Width() / 2;
    const float fromCenter = std::abs(TopCenterVertex.x - globalXPosition);
    return BottomLeftVertex.y + Height() * (halfWidth - fromCenter) / halfWidth;
  }
  // Returns the range of x that lies inside the triangle at the given height above its base.
  Range<float> FindGlobalXRange(float localYPosition) const {
    const float halfWidth = Width() * (1 - localYPosition / Height()) * 0.5f;
    return {TopCenterVertex.x - halfWidth, TopCenterVertex.x + halfWidth};
  }
};
using IPyramid = const Pyramid;

class IClamper {
 public:
  virtual ~IClamper() = default;
  virtual float Clamp(float value, const Range<float>& validRange) const = 0;
};

class Clamper final : public IClamper {
 public:
  float Clamp(float value, const Range<float>& validRange) const override {
    return warfleet::Clamp(value, validRange.Min, validRange.Max);
  }
};

// Allows a value to overshoot both ends of the range by `buffer`.
class BufferClamper final : public IClamper {
 public:
  explicit BufferClamper(float buffer) : _buffer(buffer) {}
  float Clamp(float value, const Range<float>& validRange) const override {
    return warfleet::Clamp(value, validRange.Min - _buffer, validRange.Max + _buffer);
  }

 private:
  const float _buffer;
};

class IPositionClamper {
 public:
  virtual ~IPositionClamper() = default;
  virtual Vector2 Clamp(Vector2 position) const = 0;
};

class PositionClamper final : public IPositionClamper {
 public:
  explicit PositionClamper(const Rectangle& bounds) : _bounds(bounds) {}
  Vector2 Clamp(Vector2 position) const override {
    return {warfleet::Clamp(position.x, _bounds.MinX, _bounds.MaxX),
            warfleet::Clamp(position.y, _bounds.MinY, _bounds.MaxY)};
  }

 private:
  const Rectangle _bounds;
};

class PyramidPositionClamper final : public IPositionClamper {
 public:
  explicit PyramidPositionClamper(const Pyramid& pyramid) : _pyramid(pyramid) {}
  Vector2 Clamp(Vector2 position) const override {
    const float x = warfleet::Clamp(position.x, _pyramid.BottomLeftVertex.x, _pyramid.BottomRightVertex.x);
    return {x, warfleet::Clamp(position.y, _pyramid.BottomLeftVertex.y, _pyramid.FindMaxY(x))};
  }

 private:
  const Pyramid _pyramid;
};

}  // namespace warfleet
