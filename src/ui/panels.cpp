/*
 * Switches interface objects on and off at once, by device or by pointer, or slides them between
 * two positions. For a SlidingPanel, Initialise records the hidden position and works out the
 * shown one, and Show and Hide then merely choose a target. ShowFrame does the moving, a step per
 * frame, and publishes the target as the new state on arrival. Until Initialise has run, ShowFrame
 * does nothing.
 */
#include "ui/panels.h"

#include "engine/base/device.h"
#include "engine/input/input.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/rect.h"

namespace warfleet::ui {

static const RegisterComponents<Panel, DisableGameObjectOnMobile, ShowOnHover, SlidingPanel> registered;

void Panel::AddFields(Fields& fields) {
  fields.Operation("Show", [this] { Show(); });
  fields.Operation("Hide", [this] { Hide(); });
}

void Panel::Show() { GameObject().SetActive(true); }
void Panel::Hide() { GameObject().SetActive(false); }

void DisableGameObjectOnMobile::OnStart() {
  if (Device::Current().isHandheld) GameObject().SetActive(false);
}

void ShowOnHover::AddFields(Fields& fields) { fields.Add("hoverRect", hoverRect).Main(); }
void ShowOnHover::OnStart() { hoverRect->SetActive(false); }

bool ShowOnHover::OnPointer(const PointerEvent& event) {
  if (event.kind == PointerEvent::Kind::Enter) hoverRect->SetActive(true);
  if (event.kind == PointerEvent::Kind::Exit) hoverRect->SetActive(false);
  return false;
}

void SlidingPanel::AddFields(Fields& fields) {
  // The inherited operations call the virtual Show and Hide, so here they slide the panel instead
  // of switching its object.
  Panel::AddFields(fields);
  fields.Add("shownPositionYDelta", shownPositionYDelta).Main();
  fields.Add("showSmoothTimeInS", showSmoothTimeInS).Within(0.001, 10);
  fields.Add("hideSmoothTimeInS", hideSmoothTimeInS).Within(0.001, 10);
  fields.Add("positionEqualityMarginInPixels", positionEqualityMarginInPixels);
  fields.Add("ignoreLocalScale", ignoreLocalScale);
  fields.Add("changeScale", changeScale);
  fields.Add("shownScale", shownScale);
  fields.Add("scaleEqualityMargin", scaleEqualityMargin);
  fields.Add("blocker", blocker).Optional();
}

// Offsets are in canvas units, so only the scales of objects below the canvas count.
static float ScaleInCanvas(const SceneObject& panel) {
  float scale = 1;
  // The panel's own scale counts, too. With 0.5 on the panel and 0.8 on its parent, the result is
  // 0.4, and a delta of 500 becomes 200 units.
  for (const SceneObject* object = &panel; object && !object->Find<Canvas>(); object = object->Parent())
    scale *= object->scale.y;
  return scale;
}

void SlidingPanel::Initialise() {
  _rect = &Rect::Of(GameObject());
  // The panel must be in its hidden position now. Calling this while it is shown would make the
  // shown position the hidden one.
  _hiddenPosition = _rect->Offset();
  const float scale = ignoreLocalScale ? 1 : ScaleInCanvas(GameObject());
  _shownPosition = _hiddenPosition + Vector2{0, shownPositionYDelta * scale};
  _hiddenScale = GameObject().scale;
  _state.SetValue(PanelState::Sliding);
  // The panel is already there, so the first frame finds nothing to move, and the second publishes
  // Hidden and switches the blocker off.
  SetTargetState(PanelState::Hidden);
}

void SlidingPanel::SetTargetState(PanelState state) {
  // The velocities are not reset, so a panel that is turned round halfway slows down and reverses
  // instead of jerking.
  _targetState = state;
  _state.SetValue(PanelState::Sliding);
  _positionDone = _scaleDone = false;
  const bool isShown = state == PanelState::Shown;
  _targetPosition = isShown ? _shownPosition : _hiddenPosition;
  _targetScale = isShown ? shownScale : _hiddenScale;
  _smoothTimeInS = isShown ? showSmoothTimeInS : hideSmoothTimeInS;
}

void SlidingPanel::ShowFrame(float) {
  if (!_rect || _state.Value() != PanelState::Sliding) return;
  // The panel has arrived once the player has seen a frame in which its position and scale were final.
  const bool hasArrived = _positionDone && _scaleDone;
  if (hasArrived) {
    if (blocker) blocker->SetActive(false);
    _state.SetValue(_targetState);
    return;
  }
  if (!_positionDone && blocker) blocker->SetActive(true);
  // The unscaled time replaces the parameter, so that the slide doesn't depend on the speed of the
  // game's clock.
  const float deltaTime = GetScene().GetClock().UnscaledDeltaTime();
  _positionDone = AdjustPosition(deltaTime);
  _scaleDone = AdjustScale(deltaTime);
}

constexpr float NoSpeedLimit = std::numeric_limits<float>::infinity();

bool SlidingPanel::AdjustPosition(float deltaTime) {
  // The panel isn't snapped to its target: with a margin of 2 it may rest 1.5 away. These errors
  // don't add up, because the targets are fixed positions. A frame that moves the panel returns
  // false even if it lands within the margin, so arrival is noticed in a later frame.
  if (_positionDone || Distance(_rect->Offset(), _targetPosition) <= positionEqualityMarginInPixels) return true;
  _rect->SetOffset(
      SmoothDamp(_rect->Offset(), _targetPosition, _slidePositionVelocity, _smoothTimeInS, NoSpeedLimit, deltaTime));
  return false;
}

bool SlidingPanel::AdjustScale(float deltaTime) {
  // Without `changeScale` the scale counts as done at once, and the position alone decides when
  // the panel has arrived.
  if (!changeScale || _scaleDone || Distance(GameObject().scale, _targetScale) <= scaleEqualityMargin) return true;
  GameObject().scale =
      SmoothDamp(GameObject().scale, _targetScale, _slideScaleVelocity, _smoothTimeInS, NoSpeedLimit, deltaTime);
  return false;
}

}  // namespace warfleet::ui
