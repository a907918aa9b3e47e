// Variables that change predictably. The guest extrapolates them, and the host only sends a correction when the guest's
// value would be noticeably off.
#pragma once

#include "network/match/stream.h"

namespace warfleet {
class Rigidbody;
}

namespace warfleet::network {

// Angles are sent as steps of 1/256 of a circle.
constexpr float TurnStepsPerDegree = 256 / 360.0f;
uint8_t TurnStepOf(float angle);

// A value that is constant or changes steadily, such as health or build progress.
class NetCourse final : public Member {
 public:
  NetCourse(NetworkBehaviour& owner, std::function<void(float)> apply, float value)
      : Member(owner, From::Host), _apply(std::move(apply)), _course{value}, _lastValue(value) {}
  // While the value changes, the guest's may differ by up to `tolerance`. Once it stops changing, the exact value is
  // sent.
  void Sample(float value, float tolerance, double now);
  void SetExactly(float value);
  void WriteValue(Writer& writer) override;
  void Receive(Reader& reader) override;
  void Advance(float deltaTime, float lowest, float highest);

 private:
  float UpdateGrowth(float change, float interval);
  bool IsGuestCorrect(float value, float tolerance, double now) const;
  std::function<void(float)> _apply;
  Course _course;
  double _since = 0;
  float _lastValue = 0, _lastGrowth = 0, _lastInterval = 0;
  double _lastTime = 0;
};

// The position, velocity and rotation of a body.
class NetPlace final : public Member {
 public:
  // `face` is called to mirror the object. If it is null, the object turns by itself as it flies.
  NetPlace(NetworkBehaviour& owner, SceneObject& object, Rigidbody& body,
           std::function<void(bool isMirrored)> face = nullptr)
      : Member(owner, From::Host), _object(&object), _body(&body), _turnsItself(!face), _face(std::move(face)) {}
  // Begin() restarts the object at a position that the guest already knows. After MarkUnknown(), a host sends the
  // next position in any case, and a guest moves the object there at once instead of gradually.
  void Begin(Vector2 velocity);
  void MarkUnknown() { _isKnown = false; }
  void Sample(Vector2 velocity);
  void WriteValue(Writer& writer) override;
  void Receive(Reader& reader) override;
  void Advance(float deltaTime);
  void CatchUp() { Advance(1); }  // moves the object to the host's position at once

 private:
  struct Flight {
    Vector2 at, velocity;
    float turn = 0;
    bool isMirrored = false;
  };
  double Now() const;
  Flight Present(Vector2 velocity) const;
  Vector2 GuestPosition(float time) const;
  bool IsFacingKnown(const Flight& present) const;
  void ReceiveFacing(Reader& reader);
  // These reduce the remaining error of the position or the angle by this share.
  void MoveCloser(float share);
  void TurnCloser(float share);
  void SetKnown(const Flight& flight);

  SceneObject* const _object;
  Rigidbody* const _body;
  const bool _turnsItself;
  const std::function<void(bool isMirrored)> _face;
  bool _isKnown = false, _isNew = false;
  Flight _known;  // what the guest knew at the time _since
  double _since = 0;
  Vector2 _toCatchUp;
};

}  // namespace warfleet::network
