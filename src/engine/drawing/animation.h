// An animator has named states, each with curves that move its object or descendants, and events that call operations.
#pragma once

#include <string>
#include <vector>

#include "engine/objects/scene_object.h"

namespace warfleet {

class IFadable;
class SpriteRenderer;

// The property that a curve animates.
enum class Track { X, Y, Turn, ScaleX, ScaleY, Scale, Alpha, Active, Built };

struct Curve {
  std::string of;  // path of the child that the curve animates; empty: the object itself
  Track track = Track::X;
  std::vector<Vector2> keys;  // (seconds, value); X, Y and Turn are added to the rest pose, scales multiply it
  bool smooth = true;
  void AddFields(Fields& fields);
};

struct AnimationEvent {
  float at = 0;      // seconds
  std::string call;  // name of an operation on the object or a descendant
  void AddFields(Fields& fields);
};

struct AnimationState {
  std::string name;
  float length = 1;
  bool looping = false;
  std::vector<Curve> curves;
  std::vector<AnimationEvent> events;  // each is called once per loop, however long a frame is
  void AddFields(Fields& fields);
};

class Animator final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;  // throws if a curve moves a missing child
  // When its object is switched on, the animator restarts the first state, unless startsByItself is false. When only
  // the animator itself is disabled and enabled again, it keeps its pose and continues.
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void ShowFrame(float deltaTime) override;

  // Plays a state, beginning at `normalisedTime`: 0 is its start, 1 its end. Returns false if there is no such state.
  bool Play(std::string_view state, float normalisedTime = 0);
  float LengthOf(std::string_view state) const;
  std::string_view Current() const;
  float Speed() const { return _speed; }
  void SetSpeed(float speed) { _speed = speed; }           // 0 freezes the animation
  void SetFloat(std::string_view parameter, float value);  // the only parameter is "SpeedMultiplier"

  std::vector<AnimationState> states;
  bool startsByItself = true;
  bool realTime = false;

 private:
  struct Rest {
    SceneObject* object;
    Vector2 at, scale;
    float turn;
    SpriteRenderer* renderer;
    size_t firstFadable, endOfFadables;
  };
  // An operation that an event calls, looked up when the event first occurs.
  struct Handler {
    std::string event;
    Component* component;
    std::function<void()> call;
  };
  bool CallEvents(float from, bool isAtEnd);
  void Call(const AnimationEvent& event);
  void FindHandlers(const std::string& event);
  void NoteRestPose(const AnimationState& state);
  void Apply();
  const AnimationState* _current = nullptr;
  float _time = 0;
  float _speed = 1;
  float _multiplier = 1;
  std::vector<Rest> _rest;  // one for each curve of the current state
  std::vector<IFadable*> _fadables;
  std::vector<Handler> _handlers;
  bool _keepsPose = false;
};

}  // namespace warfleet
