// Animations: named states of an animator, each a set of curves for the object and those below it, with events.
#pragma once

#include <string>
#include <vector>

#include "engine/objects/scene_object.h"

namespace warfleet {

class IFadable;
class SpriteRenderer;

// What a curve moves.
enum class Track { X, Y, Turn, ScaleX, ScaleY, Scale, Alpha, Active, Built };
inline const char* NamesOf(Track) { return "X Y Turn ScaleX ScaleY Scale Alpha Active Built"; }

struct Curve {
  std::string of;  // the child that is moved; empty: the object itself
  Track track = Track::X;
  std::vector<Vector2> keys;  // (seconds, value); values of X, Y and Turn are added to the place at rest
  bool smooth = true;
  void AddFields(Fields& fields);
};

struct AnimationEvent {
  float at = 0;      // seconds
  std::string call;  // an operation that a component here or below offers
  void AddFields(Fields& fields);
};

struct AnimationState {
  std::string name;
  float length = 1;
  bool looping = false;
  std::vector<Curve> curves;
  std::vector<AnimationEvent> events;  // each once a pass, however long a frame is
  void AddFields(Fields& fields);
};

class Animator final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;  // throws when a curve moves a child that is not there
  // With its object it starts the first state anew, unless startsByItself is off; switched off and on by itself it
  // keeps its pose and goes on.
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void ShowFrame(float deltaTime) override;

  // From there on: 0 is the start of the state, 1 its end. False when there is no such state.
  bool Play(std::string_view state, float normalisedTime = 0);
  float LengthOf(std::string_view state) const;
  std::string_view Current() const;
  float Speed() const { return _speed; }
  void SetSpeed(float speed) { _speed = speed; }           // 0 freezes
  void SetFloat(std::string_view parameter, float value);  // "SpeedMultiplier" multiplies the speed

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
  // What an event calls, found at its first time.
  struct Answer {
    std::string event;
    Component* component;
    std::function<void()> call;
  };
  void Call(const AnimationEvent& event);
  void FindAnswers(const std::string& event);
  void Apply();
  const AnimationState* _current = nullptr;
  float _time = 0;
  float _speed = 1;
  float _multiplier = 1;
  std::vector<Rest> _rest;  // one a curve of the present state
  std::vector<IFadable*> _fadables;
  std::vector<Answer> _answers;
  bool _keepsPose = false;
};

}  // namespace warfleet
