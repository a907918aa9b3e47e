#include "engine/objects/physics.h"

#include <box2d/b2_distance.h>

#include "engine/base/log.h"
#include "engine/objects/component_type.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet {

static const RegisterComponents<Rigidbody, BoxCollider, CircleCollider, PolygonCollider> registered;

void Rigidbody::AddFields(Fields& fields) {
  fields.Add("kind", kind).Main();
  fields.Add("velocity", velocity);
  fields.Add("spin", spin);
  fields.Add("gravityScale", gravityScale);
  fields.Add("mass", mass).Within(0.001, 1000000);
}
void Rigidbody::OnSwitchedOn() {
  _lastAt = GameObject().WorldPosition();
  _lastMotion = {};
  GetScene().GetPhysics().Add(*this);
}
void Rigidbody::OnSwitchedOff() { GetScene().GetPhysics().Remove(*this); }

void Rigidbody::TrackMotion() {
  constexpr float furthest = 4;  // metres; anything farther means that the body was placed, not moved
  const Vector2 at = GameObject().WorldPosition();
  const Vector2 way = at - _lastAt;
  _lastMotion = way.SquaredLength() < furthest * furthest ? way : Vector2{};
  _lastAt = at;
}

Vector2 Rigidbody::DrawnPosition() const {
  return GameObject().WorldPosition() - _lastMotion * (1 - GetScene().ShareOfNextStep());
}

void Collider::AddFields(Fields& fields) { fields.Add("isTrigger", isTrigger); }
void Collider::OnSwitchedOn() { GetScene().GetPhysics().Add(*this); }
void Collider::OnSwitchedOff() { GetScene().GetPhysics().Remove(*this); }

void BoxCollider::AddFields(Fields& fields) {
  Collider::AddFields(fields);
  fields.Add("size", size).Main();
  fields.Add("offset", offset);
}
void CircleCollider::AddFields(Fields& fields) {
  Collider::AddFields(fields);
  fields.Add("radius", radius).Main();
  fields.Add("offset", offset);
}
void PolygonCollider::AddFields(Fields& fields) {
  Collider::AddFields(fields);
  fields.Add("corners", corners).Main();
}

// In a convex shape, the turns at all corners have the same direction and add up to a full circle.
static bool IsConcave(const std::vector<Vector2>& corners) {
  const size_t count = corners.size();
  float totalTurn = 0;
  for (size_t i = 0; i < count; ++i) {
    const Vector2 corner = corners[(i + 1) % count];
    const Vector2 before = corner - corners[i];
    const Vector2 after = corners[(i + 2) % count] - corner;
    const float turn = std::atan2(Cross(before, after), Dot(before, after));
    if (turn * totalTurn < 0) return true;
    totalTurn += turn;
  }
  constexpr float tolerance = 0.01f;
  return std::abs(std::abs(totalTurn) - 2 * Pi) > tolerance;
}

void PolygonCollider::OnLoaded() {
  const bool isCountValid = corners.size() >= 3 && corners.size() <= ColliderShape::MaxCorners;
  if (!isCountValid || IsConcave(corners)) {
    throw std::runtime_error("the corners must be three to eight points in order around a convex shape");
  }
}

ColliderShape BoxCollider::Shape() const {
  const Affine frame = GameObject().ToWorld();
  const Vector2 half = size * 0.5f;
  return {{frame.Point(offset - half), frame.Point(offset + Vector2{half.x, -half.y}), frame.Point(offset + half),
           frame.Point(offset + Vector2{-half.x, half.y})},
          4};
}
ColliderShape CircleCollider::Shape() const {
  const Affine frame = GameObject().ToWorld();
  return {{frame.Point(offset)}, 1, radius * std::sqrt(std::abs(frame.Determinant()))};
}
ColliderShape PolygonCollider::Shape() const {
  const Affine frame = GameObject().ToWorld();
  ColliderShape shape;
  shape.count = static_cast<int>(std::min<size_t>(corners.size(), ColliderShape::MaxCorners));
  for (int i = 0; i < shape.count; ++i) shape.corners[i] = frame.Point(corners[i]);
  return shape;
}

// Doesn't use Bounds::Include, which is slower, because it also has to handle values that are not numbers.
static Bounds BoundsOf(const ColliderShape& shape) {
  Bounds bounds{shape.corners[0], shape.corners[0]};
  for (int i = 1; i < shape.count; ++i) {
    const Vector2 corner = shape.corners[i];
    bounds.min = {std::min(bounds.min.x, corner.x), std::min(bounds.min.y, corner.y)};
    bounds.max = {std::max(bounds.max.x, corner.x), std::max(bounds.max.y, corner.y)};
  }
  const Vector2 reach{shape.radius, shape.radius};
  return {bounds.min - reach, bounds.max + reach};
}

Bounds Collider::WorldBounds() const { return BoundsOf(Shape()); }

// Returns the squared distance of a point from the line between 0 and `end`.
static float SquaredDistanceFromLine(Vector2 point, Vector2 end) {
  const float squaredLength = end.SquaredLength();
  const float share = squaredLength > 0 ? Clamp(Dot(end, point) / squaredLength, 0, 1) : 0;
  return (point - end * share).SquaredLength();
}

static bool CircleTouches(Vector2 centre, float radius, const ColliderShape& shape) {
  if (shape.count == 1) return (centre - shape.corners[0]).SquaredLength() <= radius * radius;
  int leftSides = 0;  // sides that have the centre on their left
  for (int i = 0; i < shape.count; ++i) {
    const int next = i + 1 == shape.count ? 0 : i + 1;
    const Vector2 corner = shape.corners[i];
    const Vector2 side = shape.corners[next] - corner;
    const Vector2 toCentre = centre - corner;
    if (SquaredDistanceFromLine(toCentre, side) <= radius * radius) return true;
    leftSides += Cross(side, toCentre) > 0;
  }
  return leftSides == 0 || leftSides == shape.count;  // a centre inside the shape is on the same side of all edges
}

// A set of points that stands for the convex hull around them.
struct Hull {
  std::array<b2Vec2, 2 * ColliderShape::MaxCorners> points;
  int count = 0;

  void Add(const ColliderShape& shape, Vector2 shift = {}) {
    for (int i = 0; i < shape.count; ++i)
      points[count++] = {shape.corners[i].x - shift.x, shape.corners[i].y - shift.y};
  }
};

// Returns 0 if the hulls overlap.
static float Distance(const Hull& a, const Hull& b) {
  b2DistanceInput input;
  input.proxyA.Set(a.points.data(), a.count, 0);
  input.proxyB.Set(b.points.data(), b.count, 0);
  input.transformA.SetIdentity();
  input.transformB.SetIdentity();
  input.useRadii = false;
  b2SimplexCache cache;
  cache.count = 0;
  b2DistanceOutput output;
  b2Distance(&output, &cache, &input);
  return output.distance;
}

// Returns whether two shapes touch. Shape `a` is stretched back by `way`, to cover the path that it took.
static bool Touch(const ColliderShape& a, const ColliderShape& b, Vector2 way = {}) {
  if (a.count == 0 || b.count == 0) return false;
  const bool isStretched = way != Vector2{};
  if (!isStretched) {  // for a circle, its distance from the other shape is enough
    if (a.count == 1) return CircleTouches(a.corners[0], a.radius + b.radius, b);
    if (b.count == 1) return CircleTouches(b.corners[0], a.radius + b.radius, a);
  }

  Hull hullOfA, hullOfB;
  hullOfA.Add(a);
  if (isStretched) hullOfA.Add(a, way);  // also covers where it was before it moved
  hullOfB.Add(b);
  constexpr float tolerance = 0.0001f;
  return Distance(hullOfA, hullOfB) <= a.radius + b.radius + tolerance;
}

bool Collider::Contains(Vector2 point) const { return Touch(Shape(), {{point}, 1}); }

// Solves |from + t direction - centre| = radius for t, where the direction has a length of 1.
static std::optional<float> HitCircle(const ColliderShape& circle, Vector2 from, Vector2 direction, float length) {
  const Vector2 toStart = from - circle.corners[0];  // the only corner of a circle is its centre
  const float along = Dot(toStart, direction);
  const float constantTerm = toStart.SquaredLength() - circle.radius * circle.radius;
  if (constantTerm <= 0) return 0.0f;  // the ray starts inside the circle
  const float discriminant = along * along - constantTerm;
  if (along > 0 || discriminant < 0) return {};
  const float distance = -along - std::sqrt(discriminant);
  if (distance > length) return {};
  return distance;
}

// Clips the ray at each edge in turn, until only the part inside the shape is left.
static std::optional<float> HitPolygon(const ColliderShape& shape, Vector2 from, Vector2 direction, float length) {
  const Vector2 firstSide = shape.corners[1] - shape.corners[0];
  const bool isClockwise = Cross(firstSide, shape.corners[2] - shape.corners[1]) < 0;  // as in mirrored objects
  const float outwards = isClockwise ? -1.0f : 1.0f;
  float enters = 0, leaves = length;
  for (int i = 0; i < shape.count; ++i) {
    const Vector2 side = shape.corners[(i + 1) % shape.count] - shape.corners[i];
    const Vector2 normal = Vector2{side.y, -side.x} * outwards;   // has the side's length, which cancels out below
    const float distance = Dot(normal, shape.corners[i] - from);  // to this edge; negative if the ray starts outside
    const float outwardSpeed = Dot(normal, direction);            // at which the ray crosses this edge
    const bool isParallel = outwardSpeed == 0;
    if (isParallel && distance < 0) return {};  // the ray runs along the outside of this edge
    if (isParallel) continue;
    const float crossesAt = distance / outwardSpeed;
    if (outwardSpeed < 0) enters = std::max(enters, crossesAt);
    if (outwardSpeed > 0) leaves = std::min(leaves, crossesAt);
    if (enters > leaves) return {};
  }
  return enters;
}

// Returns the distance at which the ray enters the shape, or nothing if it misses.
static std::optional<float> Hit(const ColliderShape& shape, Vector2 from, Vector2 direction, float length) {
  if (shape.count == 1) return HitCircle(shape, from, direction, length);
  return HitPolygon(shape, from, direction, length);
}

// One bit for each pair of slots: a square table with a row for each slot.
class Pairs {
 public:
  static constexpr int BitsPerWord = 64;
  int WordsPerRow() const { return _wordsPerRow; }
  uint64_t* Row(int slot) { return _bits.data() + static_cast<size_t>(slot) * _wordsPerRow; }
  bool Has(int slot, int other) const {
    return _bits[static_cast<size_t>(slot) * _wordsPerRow + other / BitsPerWord] >> (other % BitsPerWord) & 1;
  }
  void Set(int slot, int other, bool set) { Row(slot)[other / BitsPerWord] |= uint64_t{set} << (other % BitsPerWord); }
  void Clear(int slot, int other) { Row(slot)[other / BitsPerWord] &= ~(uint64_t{1} << (other % BitsPerWord)); }
  void ClearAll(size_t slots) { std::fill_n(_bits.begin(), slots * _wordsPerRow, 0); }
  void MakeRoomFor(int slots) {
    const int oldSlots = _wordsPerRow * BitsPerWord;
    if (slots <= oldSlots) return;
    constexpr int fewestWords = 4;
    const int wordsNeeded = (slots + BitsPerWord - 1) / BitsPerWord;
    const int words = std::max({wordsNeeded, 2 * _wordsPerRow, fewestWords});
    const int newSlots = words * BitsPerWord;  // each has a row, and a bit in every row
    std::vector<uint64_t> bits(static_cast<size_t>(newSlots) * words);
    for (int slot = 0; slot < oldSlots; ++slot) {
      std::copy_n(Row(slot), _wordsPerRow, &bits[static_cast<size_t>(slot) * words]);
    }
    _bits = std::move(bits);
    _wordsPerRow = words;
  }

 private:
  int _wordsPerRow = 0;
  std::vector<uint64_t> _bits;
};

// Every collider that is switched on has a slot, and a trigger with a listener remembers the slots of the colliders
// that overlap it. A slot isn't reused until a physics step has found the exits, so switching a collider off and on
// causes an exit and an entry.
struct PhysicsState {
  struct Slot {
    enum class Use { Free, On, Leaving };
    Use use = Use::Free;
    Collider* collider = nullptr;
    const Rigidbody* body = nullptr;
    size_t knownComponents = 0;
    bool hasListener = false;
    LayerMask layer = 0, reportedLayers = 0;  // in this step: its own layer, and those that its trigger reports

    ColliderShape shape;
    Vector2 centre;  // a point inside the shape, which extends no farther than `reach` from there
    float reach = 0;
    Vector2 start;
    Vector2 moved;  // movement with its body in this step
    Bounds bounds;  // during a step, also covers the previous position
  };

  // Summarises a collider. For most pairs, this is enough to decide whether they touch, without comparing shapes.
  struct Span {
    Bounds bounds;
    Vector2 centre;
    float reach;
    float circleRadius;  // of a circle around the centre that lies completely within the shape
    const void* owner;
    int slot;
    LayerMask reportedLayers;
    // `is` holds the collider's layer in the lower half and the layers that it reports in the upper half; `wants` holds
    // them the other way round. So `a.is & b.wants` tells whether either of two spans reports the other.
    uint64_t is, wants;
  };

  struct Contact {
    Collider* trigger;
    Collider* other;
    int triggerSlot, otherSlot;
  };

  std::vector<Rigidbody*> bodies;
  std::vector<Slot> slots;
  std::vector<int> freeSlots;
  std::vector<Span> spans;                        // sorted by their left edges
  std::vector<Span> triggerSpans, reportedSpans;  // parts of `spans`, in the same order
  std::vector<const Span*> certain, possible;
  LayerMask allReportedLayers = 0;  // by any trigger, in this step
  Pairs lastContacts, newContacts;  // in the last step, and in this one
  std::vector<Contact> exits, entries;

  int TakeFreeSlot() {
    if (freeSlots.empty()) {
      slots.emplace_back();
      lastContacts.MakeRoomFor(static_cast<int>(slots.size()));
      newContacts.MakeRoomFor(static_cast<int>(slots.size()));
      return static_cast<int>(slots.size()) - 1;
    }
    const int number = freeSlots.back();
    freeSlots.pop_back();
    return number;
  }

  void Add(Collider& collider) {
    const int number = TakeFreeSlot();
    Slot& slot = slots[number];
    slot.use = Slot::Use::On;
    slot.collider = &collider;
    slot.knownComponents = 0;
    slot.shape = {};
    collider._slot = number;
    spans.push_back({.slot = number});
  }

  void Remove(Collider& collider) {
    slots[collider._slot].use = Slot::Use::Leaving;
    collider._slot = -1;
  }

  static void Inspect(Slot& slot) {
    const SceneObject& object = slot.collider->GameObject();
    FindListener(slot, object);
    slot.layer = MaskOf(object.layer);
    slot.reportedLayers = 0;
    if (slot.hasListener && slot.collider->isTrigger)
      slot.reportedLayers = slot.collider->reportedLayers ? slot.collider->reportedLayers : ~LayerMask{0};
  }

  static void FindListener(Slot& slot, const SceneObject& object) {
    if (slot.knownComponents == object.Components().size()) return;
    slot.knownComponents = object.Components().size();
    slot.body = object.FindAbove<Rigidbody>();
    slot.hasListener = std::ranges::any_of(
        object.Components(), [](const Component* component) { return component->Type().callbacks & CallsOnTrigger; });
  }

  // Updates the shape from the current position of the object. Keeps the last shape if that position is not a number.
  static void Place(Slot& slot) {
    const ColliderShape shape = slot.collider->Shape();
    const Bounds bounds = BoundsOf(shape);
    if (!bounds.min.IsFinite() || !bounds.max.IsFinite()) return;
    slot.shape = shape;
    slot.bounds = bounds;
  }

  // Updates every collider on these layers to its current position and passes it to `look`.
  template <class Look>
  void ForEachCollider(LayerMask mask, Look look) {
    for (Slot& slot : slots) {
      if (slot.use != Slot::Use::On) continue;
      if (mask && !(mask & MaskOf(slot.collider->GameObject().layer))) continue;
      Place(slot);
      if (slot.shape.count > 0) look(slot);
    }
  }

  // Finds a circle around the shape, whose centre lies inside it.
  static void FindCircle(Slot& slot) {
    const ColliderShape& shape = slot.shape;
    slot.centre = std::accumulate(shape.corners.begin(), shape.corners.begin() + shape.count, Vector2{}) /
                  std::max(shape.count, 1);
    float farthest = 0;
    for (int i = 0; i < shape.count; ++i)
      farthest = std::max(farthest, (shape.corners[i] - slot.centre).SquaredLength());
    slot.reach = std::sqrt(farthest) + shape.radius;
  }

  // Updates a collider after the bodies have moved. Its bounds then also cover its previous position.
  static void PlaceSwept(Slot& slot) {
    Place(slot);
    FindCircle(slot);
    slot.moved = slot.body ? slot.collider->GameObject().WorldPosition() - slot.start : Vector2{};
    if (!slot.moved.IsFinite()) slot.moved = {};  // the object's position is not a number
    const Bounds boundsAtStart{slot.bounds.min - slot.moved, slot.bounds.max - slot.moved};
    slot.bounds.Include(boundsAtStart.min);
    slot.bounds.Include(boundsAtStart.max);
  }

  void Move(float deltaTime) {
    for (Rigidbody* body : bodies) {
      MoveBody(*body, deltaTime);
      body->TrackMotion();
    }
  }

  static void StopIfInvalid(Rigidbody& body) {
    if (body.velocity.IsFinite() && std::isfinite(body.spin)) return;
    log::Warning(body.GameObject().name + " has an invalid velocity or spin, and stops.");
    body.velocity = {};
    body.spin = 0;
  }

  static void MoveBody(Rigidbody& body, float deltaTime) {
    if (body.kind == Rigidbody::Kind::Static) return;
    StopIfInvalid(body);
    SceneObject& object = body.GameObject();

    // x += v t + g t² / 2, so that the flight doesn't depend on the length of a step
    Vector2 way = body.velocity * deltaTime;
    if (body.kind == Rigidbody::Kind::Dynamic) {
      const float speedGained = Gravity * body.gravityScale * deltaTime;
      way.y -= speedGained * deltaTime * 0.5f;
      body.velocity.y -= speedGained;
    }
    if (way != Vector2{}) {
      if (object.Parent()) {
        object.SetWorldPosition(object.WorldPosition() + way);
      } else {
        object.at += way;
      }
    }

    if (body.spin != 0) {
      const float direction = object.IsMirrored() ? -1.0f : 1.0f;
      object.turn = WrapAngle(object.turn + body.spin * deltaTime * direction);
    }
  }

  // Records what each collider reports in this step, and where it starts.
  void InspectAll() {
    allReportedLayers = 0;
    for (Slot& slot : slots) {
      if (slot.use != Slot::Use::On) continue;
      Inspect(slot);
      allReportedLayers |= slot.reportedLayers;
      if (slot.body) slot.start = slot.collider->GameObject().WorldPosition();
    }
  }

  // Skips colliders that can't cause a contact, such as those that only exist for the pointer.
  void PlaceAllSwept() {
    for (Slot& slot : slots) {
      const bool mayTouch = slot.reportedLayers || slot.layer & allReportedLayers;
      if (slot.use == Slot::Use::On && mayTouch) PlaceSwept(slot);
    }
  }

  void RemoveUnusedSpans() {
    std::erase_if(spans, [this](const Span& span) { return slots[span.slot].use != Slot::Use::On; });
  }

  static uint64_t Halves(LayerMask lower, LayerMask upper) { return lower | uint64_t{upper} << 32; }

  void UpdateSpans() {
    for (Span& span : spans) {
      const Slot& slot = slots[span.slot];
      span.bounds = slot.bounds;
      span.centre = slot.centre;
      span.reach = slot.reach;
      span.circleRadius = slot.shape.count == 1 ? slot.shape.radius : 0;
      span.owner = slot.body ? static_cast<const void*>(slot.body) : &slot.collider->GameObject();
      span.reportedLayers = slot.reportedLayers;
      span.is = Halves(slot.layer, slot.reportedLayers);
      span.wants = Halves(slot.reportedLayers, slot.layer);  // swapped, to be compared with another span's `is`
    }
  }

  // The order changes little from step to step, so an insertion sort is fast.
  void SortSpans() {
    for (size_t i = 1; i < spans.size(); ++i) {
      if (spans[i - 1].bounds.min.x <= spans[i].bounds.min.x) continue;
      const Span span = spans[i];
      size_t place = i;
      for (; place > 0 && spans[place - 1].bounds.min.x > span.bounds.min.x; --place) spans[place] = spans[place - 1];
      spans[place] = span;
    }
  }

  void ListTriggersAndReported() {
    triggerSpans.clear();
    reportedSpans.clear();
    for (const Span& span : spans) {
      if (span.reportedLayers) triggerSpans.push_back(span);
      if (span.is & allReportedLayers) reportedSpans.push_back(span);
    }
  }

  // Compares each span with the later ones that begin before its right edge, so each pair is compared once. A span that
  // only reports others, or is only reported, is compared with a shorter list.
  void FindContacts() {
    newContacts.ClearAll(slots.size());
    RemoveUnusedSpans();
    UpdateSpans();
    SortSpans();
    ListTriggersAndReported();
    certain.resize(spans.size());  // room for the pairs of one span
    possible.resize(spans.size());

    // What is left of each of the three lists after the current span. All three are in the same order.
    std::span<const Span> later = spans, laterTriggers = triggerSpans, laterReported = reportedSpans;
    for (const Span& span : spans) {
      const bool isTrigger = span.reportedLayers != 0;
      const bool isReported = (span.is & allReportedLayers) != 0;
      later = later.subspan(1);  // now begins after `span`, as do the other two
      if (isTrigger) laterTriggers = laterTriggers.subspan(1);
      if (isReported) laterReported = laterReported.subspan(1);

      if (isTrigger && isReported) {
        FindContacts(span, later);
      } else if (isTrigger) {
        FindContacts(span, laterReported);
      } else if (isReported) {
        FindContacts(span, laterTriggers);
      }
    }
  }

  // The loop has no branches, because mispredicted ones would take most of the time: it writes each span to the ends of
  // both lists, then moves only the end of the list to which the span belongs, if any.
  void FindContacts(const Span& a, std::span<const Span> others) {
    const Span** nextCertain = certain.data();
    const Span** nextPossible = possible.data();
    const Span* next = others.data();
    const Span* const end = next + others.size();
    for (const float maxX = a.bounds.max.x; next != end && next->bounds.min.x <= maxX; ++next) {
      const Span& b = *next;
      const bool overlap =
          (a.bounds.min.y <= b.bounds.max.y) & (b.bounds.min.y <= a.bounds.max.y) & ((a.is & b.wants) != 0);
      // Most pairs are a large circle and something small whose centre lies within it.
      const float largerRadius = std::max(a.circleRadius, b.circleRadius);  // 0 if neither is a circle
      const bool isCertain = (a.centre - b.centre).SquaredLength() <= largerRadius * largerRadius;
      *nextCertain = *nextPossible = next;
      nextCertain += overlap & isCertain;
      nextPossible += overlap & !isCertain;
    }

    for (const Span** b = certain.data(); b != nextCertain; ++b) {
      if (a.owner != (*b)->owner) Note(a, **b);
    }
    for (const Span** b = possible.data(); b != nextPossible; ++b) {
      if (a.owner != (*b)->owner && IsContact(a, **b)) Note(a, **b);
    }
  }

  void Note(const Span& a, const Span& b) {
    newContacts.Set(a.slot, b.slot, (a.reportedLayers & b.is) != 0);
    newContacts.Set(b.slot, a.slot, (b.reportedLayers & a.is) != 0);
  }

  bool TouchedBefore(const Span& a, const Span& b) const {
    return lastContacts.Has(a.slot, b.slot) || lastContacts.Has(b.slot, a.slot);
  }

  // Shapes that don't touch now may have passed each other during this step, unless they touched in the last step.
  bool IsContact(const Span& a, const Span& b) const {
    const Slot& first = slots[a.slot];
    const Slot& second = slots[b.slot];
    const Vector2 relativeMove = first.moved - second.moved;
    const float squaredDistance = (a.centre - b.centre).SquaredLength();
    const float reach = a.reach + b.reach;
    const float reachOnTheWay = reach + std::abs(relativeMove.x) + std::abs(relativeMove.y);  // |x| + |y| >= length
    if (squaredDistance > reachOnTheWay * reachOnTheWay) return false;
    if (squaredDistance <= reach * reach && Touch(first.shape, second.shape)) return true;
    if (relativeMove == Vector2{} || TouchedBefore(a, b)) return false;
    return Touch(first.shape, second.shape, relativeMove);
  }

  template <class Call>
  static void ForEachBit(uint64_t bits, Call call) {
    for (; bits; bits &= bits - 1) call(std::countr_zero(bits));  // `bits &= bits - 1` clears the lowest bit
  }

  // Lists exits and entries in the order of the slots, which is the same in every run.
  void ListChanges() {
    exits.clear();
    entries.clear();
    for (int number = 0; number < static_cast<int>(slots.size()); ++number) {
      const Slot& slot = slots[number];
      if (slot.use != Slot::Use::Free && slot.hasListener) ListChangesOf(number);
    }
  }

  void ListChangesOf(int trigger) {
    for (int word = 0; word < lastContacts.WordsPerRow(); ++word) {
      const uint64_t changes = lastContacts.Row(trigger)[word] ^ newContacts.Row(trigger)[word];  // a bit for each slot
      ForEachBit(changes, [&](int bit) {
        const int other = word * Pairs::BitsPerWord + bit;
        const bool wasTouching = lastContacts.Has(trigger, other);
        (wasTouching ? exits : entries).push_back({slots[trigger].collider, slots[other].collider, trigger, other});
      });
    }
  }

  void FreeSlots() {
    for (int number = 0; number < static_cast<int>(slots.size()); ++number) {
      if (slots[number].use != Slot::Use::Leaving) continue;
      slots[number].use = Slot::Use::Free;
      freeSlots.push_back(number);
    }
  }

  template <class Call>
  static void Tell(const Collider& trigger, Call call) {
    const std::vector<Component*>& components = trigger.GameObject().Components();
    for (size_t i = 0; i < components.size(); ++i) {
      if (components[i]->IsActiveAndEnabled()) call(*components[i]);
    }
  }

  void ReportContacts() {
    // An exit is reported even if an earlier callback has switched off one of the two colliders.
    for (const Contact& exit : exits) {
      Tell(*exit.trigger, [&](Component& component) { component.OnTriggerExit(*exit.other); });
    }
    for (const Contact& entry : entries) {
      // If an earlier callback has switched off one of the two colliders, they count as never having touched.
      if (entry.trigger->_slot != entry.triggerSlot || entry.other->_slot != entry.otherSlot) {
        lastContacts.Clear(entry.triggerSlot, entry.otherSlot);
        continue;
      }
      Tell(*entry.trigger, [&](Component& component) { component.OnTriggerEnter(*entry.other); });
    }
  }

  template <class Matches>
  void Find(const Bounds& area, LayerMask mask, std::vector<Collider*>& found, Matches matches) {
    found.clear();
    ForEachCollider(mask, [&](const Slot& slot) {
      if (slot.bounds.Overlaps(area) && matches(slot.shape)) found.push_back(slot.collider);
    });
  }
};

Physics::Physics() : _state(std::make_unique<PhysicsState>()) {}
Physics::~Physics() = default;

void Physics::Add(Rigidbody& body) { _state->bodies.push_back(&body); }
void Physics::Remove(Rigidbody& body) { std::erase(_state->bodies, &body); }
void Physics::Add(Collider& collider) { _state->Add(collider); }
void Physics::Remove(Collider& collider) { _state->Remove(collider); }

void Physics::Step(float deltaTime, Contacts contacts) {
  PhysicsState& state = *_state;
  if (contacts == Contacts::Ignored) {
    state.Move(deltaTime);
    state.RemoveUnusedSpans();  // usually done by FindContacts(), which is skipped here
    state.FreeSlots();
    return;
  }

  state.InspectAll();
  state.Move(deltaTime);
  state.PlaceAllSwept();
  state.FindContacts();
  state.ListChanges();
  std::swap(state.lastContacts, state.newContacts);
  state.FreeSlots();
  state.ReportContacts();  // last: colliders that the callbacks remove keep their slots until the next step
}

void Physics::FindInCircle(Vector2 centre, float radius, LayerMask mask, std::vector<Collider*>& found) {
  const ColliderShape circle{{centre}, 1, radius};
  _state->Find(BoundsOf(circle), mask, found, [&](const ColliderShape& shape) { return Touch(circle, shape); });
}

void Physics::FindInBox(const Bounds& box, LayerMask mask, std::vector<Collider*>& found) {
  const ColliderShape corners{{box.min, {box.max.x, box.min.y}, box.max, {box.min.x, box.max.y}}, 4};
  _state->Find(box, mask, found, [&](const ColliderShape& shape) { return Touch(corners, shape); });
}

void Physics::FindAt(Vector2 point, LayerMask mask, std::vector<Collider*>& found) {
  FindInCircle(point, 0, mask, found);
}

void Physics::CastRay(Vector2 from, Vector2 direction, float length, LayerMask mask, std::vector<RayHit>& hits,
                      int maxHits) {
  hits.clear();
  direction = direction.Normalised();
  if (direction == Vector2{} || !direction.IsFinite() || !from.IsFinite()) return;
  _state->ForEachCollider(mask, [&](const PhysicsState::Slot& slot) {
    const std::optional<float> distance = Hit(slot.shape, from, direction, length);
    if (distance) hits.push_back({slot.collider, from + direction * *distance, *distance});
  });
  std::sort(hits.begin(), hits.end(), [](const RayHit& a, const RayHit& b) { return a.distance < b.distance; });
  if (hits.size() > static_cast<size_t>(maxHits)) hits.resize(maxHits);
}

}  // namespace warfleet
