// Variables that mostly change in a way that the other device can go on with by itself: it is told only when it would
// be noticeably wrong.
#pragma once

#include "network/match/stream.h"

namespace warfleet {
class Rigidbody;
}

namespace warfleet::network {

// Health and progress: they stand still, or rise and fall steadily.
class NetCourse final : public Member {
 public:
  NetCourse(NetworkBehaviour& owner, std::function<void(float)> apply, float value)
      : Member(owner, From::Host), _apply(std::move(apply)), _course{value}, _lastValue(value) {}
  // Off by less than the tolerance, the guest is left alone until the value stands still.
  void Sample(float value, float tolerance, double now);
  void SetExactly(float value);
  void WriteValue(Writer& writer) override;
  void Receive(Reader& reader) override;
  void Advance(float deltaTime, float lowest, float highest);

 private:
  std::function<void(float)> _apply;
  Course _course;
  double _since = 0;
  float _lastValue = 0;  // when it was sampled before, and how much it had grown by then
  float _lastGrowth = 0;
  float _lastInterval = 0;
  double _lastTime = 0;
};

// Where a body is, how fast it flies and how it is turned.
class NetPlace final : public Member {
 public:
  // `face` turns it around; without, it turns by itself as it flies.
  NetPlace(NetworkBehaviour& owner, SceneObject& object, Rigidbody& body,
           std::function<void(bool isMirrored)> face = nullptr)
      : Member(owner, From::Host), _object(&object), _body(&body), _turnsItself(!face), _face(std::move(face)) {}
  // A new life begins, of which the guest knows the place, or not yet.
  void Begin(Vector2 velocity);
  void Forget() { _isKnown = false; }
  void Sample(Vector2 velocity);
  void WriteValue(Writer& writer) override;
  void Receive(Reader& reader) override;
  void Advance(float deltaTime);
  void Arrive() { Advance(1); }  // at once, where the host has it

 private:
  struct Flight {
    Vector2 at, velocity;
    float turn = 0;
    bool isMirrored = false;
  };
  double Now() const;
  Flight Present(Vector2 velocity) const;
  void Know(const Flight& flight);

  SceneObject* const _object;
  Rigidbody* const _body;
  const bool _turnsItself;
  const std::function<void(bool isMirrored)> _face;
  bool _isKnown = false;
  bool _isNew = false;
  Flight _known;  // to the guest, at that time
  double _since = 0;
  Vector2 _toCatchUp;
};

}  // namespace warfleet::network
