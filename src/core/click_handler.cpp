#include "core/click_handler.h"

#include "engine/component_type.h"
#include "engine/input.h"
#include "engine/scene.h"

namespace warfleet {

static const RegisterComponents<ClickHandlerWrapper> registered;

void ClickHandler::OnClick(double timeSinceGameStartInS) {
  if (timeSinceGameStartInS - _lastClickTime <= _doubleClickThresholdInS) {
    _lastClickTime = std::numeric_limits<float>::lowest();  // a third click is a single one again
    _doubleClick.Raise();
  } else {
    _lastClickTime = timeSinceGameStartInS;
    _singleClick.Raise();
  }
}

ClickHandler& ClickHandlerWrapper::GetClickHandler(float doubleClickThresholdInS) {
  if (!_clickHandler) _clickHandler = std::make_unique<ClickHandler>(doubleClickThresholdInS);
  return *_clickHandler;
}

bool ClickHandlerWrapper::OnPointer(const PointerEvent& event) {
  if (event.kind != PointerEvent::Kind::Click || !_clickHandler) return false;
  _clickHandler->OnClick(GetScene().GetClock().UnscaledTime());
  return true;
}

}  // namespace warfleet
