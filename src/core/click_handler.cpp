/*
 * Turns pointer clicks on an object into single or double click events by the real time between
 * them.
 */
#include "core/click_handler.h"

#include "engine/input/input.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"
#include "engine/ui/pointer.h"

namespace warfleet {

static const RegisterComponents<ClickHandlerWrapper> registered;

void ClickHandler::OnClick(double timeSinceGameStartInS) {
  // With a threshold of 0.3 s, clicks at 10.0, 10.2 and 10.3 raise single, double and single. The
  // first click of a pair has thus already raised SingleClick.
  if (IsDoubleClick(timeSinceGameStartInS)) {
    _lastClickTime = std::numeric_limits<float>::lowest();  // so that a third click counts as a single click again
    _doubleClick.Raise();
  } else {
    _lastClickTime = timeSinceGameStartInS;
    _singleClick.Raise();
  }
}

ClickHandler& ClickHandlerWrapper::GetClickHandler(float doubleClickThresholdInS) {
  // Later calls return the same handler, and their threshold is ignored.
  if (!_clickHandler) _clickHandler = std::make_unique<ClickHandler>(doubleClickThresholdInS);
  return *_clickHandler;
}

bool ClickHandlerWrapper::OnPointer(const PointerEvent& event) {
  if (event.kind != PointerEvent::Kind::Click || !_clickHandler) return false;
  if (_isMeantForOthers && _isMeantForOthers(event)) return true;
  const double now = GetScene().GetClock().UnscaledTime();
  // Must be asked before OnClick, which stores this click's time.
  const bool isFirstClick = !_clickHandler->IsDoubleClick(now);
  if (isFirstClick) {
    const float secondsToWait = _clickHandler->DoubleClickThresholdInS();
    ui::PointerRouter::Instance().AwaitSecondClick(GameObject(), event.position, secondsToWait);
  }
  _clickHandler->OnClick(now);
  return true;
}

}  // namespace warfleet
