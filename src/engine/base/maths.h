// Points, angles, areas and colours in 2D. Metres and degrees; y points up, angles run counter-clockwise.
#pragma once

#include <cmath>
#include <cstdint>
#include <functional>

namespace warfleet {

constexpr float Pi = 3.14159265358979f;
constexpr float ToRadians(float degrees) { return degrees * (Pi / 180); }
constexpr float ToDegrees(float radians) { return radians * (180 / Pi); }

// Returns the equivalent angle from 0 to below 360.
inline float WrapAngle(float degrees) {
  // Angles already in range skip the costly remainder and come back exactly as they were.
  if (degrees >= 0 && degrees < 360) return degrees;
  const float wrapped = std::fmod(degrees, 360.0f);
  const float positive = wrapped < 0 ? wrapped + 360 : wrapped;
  // A tiny negative angle such as -0.000001 rounds to exactly 360 when 360 is added, so it becomes
  // 0 to keep the result below 360.
  return positive >= 360 ? 0 : positive;
}

// The share isn't clamped: 1.5 extrapolates beyond `to`.
constexpr float Lerp(float from, float to, float share) { return from + (to - from) * share; }
// If the limits are swapped, a value below `low` still gives `low`. NaN passes through, because
// both comparisons fail.
constexpr float Clamp(float value, float low, float high) { return value < low ? low : value > high ? high : value; }
// Expects a share from 0 to 1. For example, 0.25 gives 0.0625 * 2.5 = 0.156, while 0.5 stays 0.5.
constexpr float Eased(float share) { return share * share * (3 - 2 * share); }  // begins and ends slowly

struct Vector2 {
  float x = 0;
  float y = 0;

  constexpr Vector2 operator+(Vector2 b) const { return {x + b.x, y + b.y}; }
  constexpr Vector2 operator-(Vector2 b) const { return {x - b.x, y - b.y}; }
  constexpr Vector2 operator-() const { return {-x, -y}; }
  constexpr Vector2 operator*(float factor) const { return {x * factor, y * factor}; }
  constexpr Vector2 operator/(float divisor) const { return {x / divisor, y / divisor}; }
  constexpr Vector2& operator+=(Vector2 b) { return *this = *this + b; }
  constexpr Vector2& operator-=(Vector2 b) { return *this = *this - b; }
  constexpr Vector2& operator*=(float factor) { return *this = *this * factor; }
  // Compares exactly, without a tolerance, so results of different calculations may differ by
  // rounding.
  constexpr bool operator==(const Vector2&) const = default;

  constexpr float SquaredLength() const { return x * x + y * y; }
  float Length() const { return std::sqrt(SquaredLength()); }
  Vector2 Normalised() const {
    const float length = Length();
    // A zero vector stays zero; dividing it by its length would give NaN.
    return length > 0 ? *this / length : Vector2{};
  }
  bool IsFinite() const { return std::isfinite(x) && std::isfinite(y); }
};

constexpr Vector2 operator*(float factor, Vector2 v) { return v * factor; }
constexpr float Dot(Vector2 a, Vector2 b) { return a.x * b.x + a.y * b.y; }
// Positive if `b` points counter-clockwise from `a`: (1, 0) and (0, 1) give 1. Zero if they are
// parallel.
constexpr float Cross(Vector2 a, Vector2 b) { return a.x * b.y - a.y * b.x; }
inline float Distance(Vector2 a, Vector2 b) { return (a - b).Length(); }
constexpr Vector2 Lerp(Vector2 from, Vector2 to, float share) { return from + (to - from) * share; }
inline Vector2 UnitVector(float degrees) { return {std::cos(ToRadians(degrees)), std::sin(ToRadians(degrees))}; }
// atan2 returns -180 to 180 degrees, hence the wrapping: (0, -1) gives -90, then 270.
inline float AngleOf(Vector2 v) { return WrapAngle(ToDegrees(std::atan2(v.y, v.x))); }

// Moves a value smoothly towards a target, like a critically damped spring, without overshooting.
float SmoothDamp(float value, float target, float& velocity, float smoothTime, float topSpeed, float deltaTime);
// The caller keeps `velocity` between calls and passes it back each time, because it carries the
// motion from one step to the next.
Vector2 SmoothDamp(Vector2 value, Vector2 target, Vector2& velocity, float smoothTime, float topSpeed, float deltaTime);

struct Vector3 {
  float x = 0;
  float y = 0;
  float z = 0;
  constexpr Vector3() = default;
  constexpr Vector3(float x, float y, float z = 0) : x(x), y(y), z(z) {}
  constexpr Vector3(Vector2 v, float z = 0) : x(v.x), y(v.y), z(z) {}
  // Drops z silently, so a Vector3 can be passed wherever a Vector2 is expected.
  constexpr operator Vector2() const { return {x, y}; }
  constexpr bool operator==(const Vector3&) const = default;
};

// An axis-aligned rectangle.
struct Bounds {
  // `min` must not exceed `max` on either axis. The default is a point at the origin, so including
  // points in it keeps the origin inside; start from the first point instead.
  Vector2 min;
  Vector2 max;

  static constexpr Bounds Around(Vector2 centre, Vector2 size) { return {centre - size * 0.5f, centre + size * 0.5f}; }
  constexpr Vector2 Centre() const { return (min + max) * 0.5f; }
  constexpr Vector2 Size() const { return max - min; }
  constexpr bool Contains(Vector2 p) const { return p.x >= min.x && p.x <= max.x && p.y >= min.y && p.y <= max.y; }
  constexpr bool Overlaps(const Bounds& b) const {
    // Boxes that only share an edge or a corner count as overlapping.
    return min.x <= b.max.x && b.min.x <= max.x && min.y <= b.max.y && b.min.y <= max.y;
  }
  void Include(Vector2 p) {
    min = {std::fmin(min.x, p.x), std::fmin(min.y, p.y)};
    max = {std::fmax(max.x, p.x), std::fmax(max.y, p.y)};
  }
  constexpr bool operator==(const Bounds&) const = default;
};

// A 2D transformation: x' = a x + c y + tx, y' = b x + d y + ty.
struct Affine {
  // The defaults are the identity, which leaves points unchanged.
  float a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

  constexpr Vector2 Point(Vector2 p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }
  // For directions and offsets, which a translation must not move.
  constexpr Vector2 Vector(Vector2 v) const { return {a * v.x + c * v.y, b * v.x + d * v.y}; }
  // Returns the axis-aligned bounds of the transformed box.
  Bounds Box(const Bounds& box) const {
    // All four corners are needed, since a rotation can make any of them the outermost. A quarter
    // turn takes the box from (0, 0) to (2, 1) to the one from (-1, 0) to (0, 2).
    Bounds all{Point(box.min), Point(box.min)};
    for (const Vector2 corner : {Vector2{box.max.x, box.min.y}, box.max, Vector2{box.min.x, box.max.y}})
      all.Include(Point(corner));
    return all;
  }
  // The factor by which areas grow, negative if the transformation mirrors.
  constexpr float Determinant() const { return a * d - b * c; }
  // Applies the inner transformation first, then this one.
  constexpr Affine operator*(const Affine& inner) const {
    // The order matters: with an inner scale of 2 and an outer shift of 3, x = 1 becomes 5; the
    // other way round, it becomes 8.
    return {a * inner.a + c * inner.b, b * inner.a + d * inner.b,        a * inner.c + c * inner.d,
            b * inner.c + d * inner.d, a * inner.tx + c * inner.ty + tx, b * inner.tx + d * inner.ty + ty};
  }
  // If the transformation scales to zero, it has no inverse, and only the translation is undone.
  constexpr Affine Inverse() const {
    const float determinant = Determinant();
    if (determinant == 0) return {1, 0, 0, 1, -tx, -ty};
    const float f = 1 / determinant;
    // The last two terms are the inverse matrix applied to the negated translation. Scaling by 2
    // and shifting x by 6 gives a factor of 0.5 and a shift of -12 / 4 = -3, so 10 returns to 2.
    return {d * f, -b * f, -c * f, a * f, (c * ty - d * tx) * f, (b * tx - a * ty) * f};
  }
};

struct Colour {
  // Opaque white by default, which leaves the other colour unchanged when multiplied.
  float r = 1, g = 1, b = 1, a = 1;

  static constexpr Colour Bytes(int r, int g, int b, int a = 255) {
    // Expects 0 to 255 and doesn't clamp: 51 becomes 0.2.
    return {r / 255.f, g / 255.f, b / 255.f, a / 255.f};
  }
  constexpr Colour WithAlpha(float alpha) const { return {r, g, b, alpha}; }
  constexpr Colour operator*(const Colour& c) const { return {r * c.r, g * c.g, b * c.b, a * c.a}; }
  constexpr bool operator==(const Colour&) const = default;
};

constexpr Colour Lerp(const Colour& from, const Colour& to, float share) {
  return {Lerp(from.r, to.r, share), Lerp(from.g, to.g, share), Lerp(from.b, to.b, share), Lerp(from.a, to.a, share)};
}

}  // namespace warfleet

template <>
struct std::hash<warfleet::Vector2> {
  size_t operator()(const warfleet::Vector2& v) const noexcept {
    // The factor makes the order of x and y count, so that (1, 2) and (2, 1) usually get different
    // hashes.
    return std::hash<float>{}(v.x) * 31 + std::hash<float>{}(v.y);
  }
};
