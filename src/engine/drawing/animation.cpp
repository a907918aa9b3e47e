#include "engine/drawing/animation.h"

#include "engine/base/log.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet {

static const RegisterComponents<Animator> registered;

void Curve::AddFields(Fields& fields) {
  fields.Add("of", of);
  fields.Add("track", track);
  fields.Add("keys", keys);
  fields.Add("smooth", smooth);
}

void AnimationEvent::AddFields(Fields& fields) {
  fields.Add("at", at);
  fields.Add("call", call);
}

void AnimationState::AddFields(Fields& fields) {
  fields.Add("name", name);
  fields.Add("length", length).Within(0.01, 1000);
  fields.Add("looping", looping);
  fields.Add("curves", curves);
  fields.Add("events", events);
}

void Animator::AddFields(Fields& fields) {
  fields.Add("states", states);
  fields.Add("startsByItself", startsByItself);
  fields.Add("realTime", realTime);
}

void Animator::OnLoaded() {
  for (const AnimationState& state : states) {
    for (const Curve& curve : state.curves) {
      if (!curve.of.empty()) GameObject().Child(curve.of);
    }
  }
}

void Animator::OnSwitchedOn() {
  const bool keepsPose = std::exchange(_keepsPose, false);
  if (keepsPose) return;
  if (startsByItself && !states.empty()) Play(states.front().name);
}

void Animator::OnSwitchedOff() { _keepsPose = GameObject().IsActiveInScene() && _current; }

static const AnimationState* FindState(const std::vector<AnimationState>& states, std::string_view name) {
  for (const AnimationState& state : states) {
    if (state.name == name) return &state;
  }
  return nullptr;
}

float Animator::LengthOf(std::string_view state) const {
  const AnimationState* const found = FindState(states, state);
  return found ? found->length : 0;
}

std::string_view Animator::Current() const { return _current ? std::string_view(_current->name) : std::string_view(); }

void Animator::SetFloat(std::string_view parameter, float value) {
  if (parameter == "SpeedMultiplier") _multiplier = value;
}

// Appends to a list that the caller reuses, to save allocations: many small objects replay their states all the time.
static void AddFadables(const SceneObject& object, std::vector<IFadable*>& found) {
  for (Component* component : object.Components()) {
    if (component->IsRemoved()) continue;
    if (auto* const fadable = dynamic_cast<IFadable*>(component)) found.push_back(fadable);
  }
  for (const SceneObject* child : object.Children()) {
    if (!child->IsRemoved()) AddFadables(*child, found);
  }
}

bool Animator::Play(std::string_view name, float normalisedTime) {
  const AnimationState* const state = FindState(states, name);
  if (!state) return false;

  // Every state starts from the rest pose.
  for (const Rest& rest : _rest) {
    rest.object->at = rest.at;
    rest.object->scale = rest.scale;
    rest.object->turn = rest.turn;
  }
  NoteRestPose(*state);  // this state may move other objects than the last one; all of them are at rest now

  _current = state;
  _time = normalisedTime * state->length;
  Apply();
  return true;
}

// Each curve has an entry in `_rest`, which also says where its section of `_fadables` begins and ends.
void Animator::NoteRestPose(const AnimationState& state) {
  _rest.clear();
  _fadables.clear();
  for (const Curve& curve : state.curves) {
    SceneObject& object = curve.of.empty() ? GameObject() : GameObject().Child(curve.of);
    Rest& rest = _rest.emplace_back();
    rest.object = &object;
    rest.at = object.at;
    rest.scale = object.scale;
    rest.turn = object.turn;
    rest.renderer = object.Find<SpriteRenderer>();
    rest.firstFadable = _fadables.size();
    if (curve.track == Track::Alpha) AddFadables(object, _fadables);  // otherwise, its section is empty
    rest.endOfFadables = _fadables.size();
  }
}

static float ValueAt(const Curve& curve, float time) {
  const std::vector<Vector2>& keys = curve.keys;
  if (keys.empty()) return 0;
  const auto next = std::find_if(keys.begin(), keys.end(), [time](Vector2 key) { return time < key.x; });
  if (next == keys.begin()) return keys.front().y;
  if (next == keys.end()) return keys.back().y;

  const Vector2 before = *std::prev(next);
  const Vector2 after = *next;
  float share = (time - before.x) / (after.x - before.x);
  if (curve.smooth) share = Eased(share);
  return Lerp(before.y, after.y, share);
}

void Animator::Apply() {
  for (size_t i = 0; i < _current->curves.size(); ++i) {
    const Curve& curve = _current->curves[i];
    const Rest& rest = _rest[i];
    SceneObject& object = *rest.object;
    const float value = ValueAt(curve, _time);
    switch (curve.track) {
      case Track::X: object.at.x = rest.at.x + value; break;
      case Track::Y: object.at.y = rest.at.y + value; break;
      case Track::Turn: object.turn = rest.turn + value; break;
      case Track::ScaleX: object.scale.x = rest.scale.x * value; break;
      case Track::ScaleY: object.scale.y = rest.scale.y * value; break;
      case Track::Scale: object.scale = rest.scale * value; break;
      case Track::Active: object.SetActive(value > 0.5f); break;
      case Track::Alpha:
        for (size_t f = rest.firstFadable; f < rest.endOfFadables; ++f) _fadables[f]->SetAlpha(value);
        break;
      case Track::Built:
        if (rest.renderer) rest.renderer->built = value;
        break;
    }
  }
}

void Animator::Call(const AnimationEvent& event) {
  const auto isMatch = [&](const Handler& handler) { return handler.event == event.call; };
  if (std::ranges::none_of(_handlers, isMatch)) FindHandlers(event.call);
  for (size_t i = 0; i < _handlers.size(); ++i) {
    if (!isMatch(_handlers[i]) || _handlers[i].component->IsRemoved()) continue;
    const std::function<void()> call = _handlers[i].call;  // a copy, because the call may change the list
    call();
  }
}

// Finds the operations with this name, which components list among their fields.
void Animator::FindHandlers(const std::string& event) {
  const size_t before = _handlers.size();
  for (Component* component : GameObject().FindAllBelow<Component>()) {
    Fields fields;
    component->AddFields(fields);
    for (const Operation& operation : fields.Operations()) {
      if (operation.name == event) _handlers.push_back({event, component, operation.call});
    }
  }
  if (_handlers.size() == before) log::Warning(GameObject().name + " has no operation \"" + event + "\"");
}

void Animator::ShowFrame(float deltaTime) {
  if (!_current || _time >= _current->length) return;  // the state has ended and keeps its last pose
  const float elapsed = realTime ? GetScene().GetClock().UnscaledDeltaTime() : deltaTime;
  float remaining = elapsed * _speed * _multiplier;

  // A long frame may span several loops of a state. A state that doesn't loop stops at its full length.
  while (remaining > 0 && _time < _current->length) {
    const AnimationState& state = *_current;
    const float from = _time;
    _time = std::min(state.length, from + remaining);
    const bool isAtEnd = _time >= state.length;
    const bool continues = CallEvents(from, isAtEnd);
    if (!continues) return;  // a new state has been applied already; a disabled animator keeps its pose
    if (!isAtEnd || !state.looping) break;
    remaining -= _time - from;
    _time = 0;
  }
  Apply();
}

// Calls the events that the current state has reached since the time `from`, including those at its very end. Returns
// false if one of them started another state or disabled this animator.
bool Animator::CallEvents(float from, bool isAtEnd) {
  const AnimationState& state = *_current;
  const float to = _time;
  for (const AnimationEvent& event : state.events) {
    const bool isReached = event.at >= from && (event.at < to || isAtEnd);
    if (!isReached) continue;
    Call(event);
    const bool isRestarted = _time != to;  // the call has played the same state again
    const bool isInterrupted = _current != &state || isRestarted || !IsActiveAndEnabled();
    if (isInterrupted) return false;
  }
  return true;
}

}  // namespace warfleet
