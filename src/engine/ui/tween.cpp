/*
 * Animates an object's scale and offset with a component that ScaleTo and MoveTo add to the object
 * on first use. Start takes the current value as the origin, and ShowFrame brings it to the target
 * in unscaled time. Callers can await the Completion, which is set when the tween ends or is
 * replaced.
 */
#include "engine/ui/tween.h"

#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"
#include "engine/ui/rect.h"

namespace warfleet::ui {

namespace {

class Tweens final : public Component {
 public:
  enum Kind { Scale, Move };

  Completion<> Start(Kind kind, Vector2 to, float seconds) {
    Tween& tween = _tweens[kind];
    Complete(tween);  // the new animation replaces the previous one
    // Also sets `passed` back to 0. The least duration avoids a division by zero in ShowFrame.
    tween = {.isRunning = true, .from = Value(kind), .to = to, .seconds = std::max(0.001f, seconds)};
    return tween.done;
  }

  void ShowFrame(float) override {
    const float elapsed = GetScene().GetClock().UnscaledDeltaTime();
    for (const Kind kind : {Scale, Move}) {
      Tween& tween = _tweens[kind];
      if (!tween.isRunning) continue;
      tween.passed = std::min(tween.seconds, tween.passed + elapsed);
      const float timeLeft = 1 - tween.passed / tween.seconds;
      // After half the time, 0.5 cubed or an eighth of the way is left.
      const float wayLeft = timeLeft * timeLeft * timeLeft;  // slows down towards the end
      SetValue(kind, Lerp(tween.to, tween.from, wayLeft));
      if (tween.passed < tween.seconds) continue;
      // Cleared before Complete, because a resumed task may start a new tween in this same slot,
      // which must keep running.
      tween.isRunning = false;
      Complete(tween);
    }
  }

  void OnRemoved() override {
    for (const Tween& tween : _tweens) tween.done.Abandon();
  }

 private:
  struct Tween {
    bool isRunning = false;
    Vector2 from, to;
    float passed = 0, seconds = 1;
    Completion<> done;
  };

  // Resumes the tasks that await the tween. They may start the next one, which needs a new Completion.
  static void Complete(Tween& tween) {
    const Completion<> done = std::exchange(tween.done, {});
    done.Set();
  }

  Vector2 Value(Kind kind) const { return kind == Scale ? GameObject().scale : Rect::Of(GameObject()).Offset(); }
  void SetValue(Kind kind, Vector2 value) {
    if (kind == Scale) GameObject().scale = value;
    if (kind == Move) Rect::Of(GameObject()).SetOffset(value);
  }

  // One slot per Kind, indexed by its value, so a scale and a move can run side by side.
  Tween _tweens[2];
};

Tweens& Of(SceneObject& object) {
  Tweens* const known = object.Find<Tweens>();
  return known ? *known : object.Add<Tweens>();
}

}  // namespace

Completion<> ScaleTo(SceneObject& object, Vector2 scale, float seconds) {
  return Of(object).Start(Tweens::Scale, scale, seconds);
}
Completion<> MoveTo(SceneObject& object, Vector2 offset, float seconds) {
  return Of(object).Start(Tweens::Move, offset, seconds);
}

}  // namespace warfleet::ui
