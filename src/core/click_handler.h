// Tells single clicks from double clicks on an object in the battle.
#pragma once

#include <functional>
#include <limits>

#include "engine/base/event.h"
#include "engine/objects/scene_object.h"

namespace warfleet {

class ClickHandler {
 public:
  explicit ClickHandler(float doubleClickThresholdInS) : _doubleClickThresholdInS(doubleClickThresholdInS) {}
  const Event<>& SingleClick() const { return _singleClick; }
  const Event<>& DoubleClick() const { return _doubleClick; }
  void OnClick(double timeSinceGameStartInS);
  bool IsDoubleClick(double timeSinceGameStartInS) const {  // whether a click at this time would be a double click
    return timeSinceGameStartInS - _lastClickTime <= _doubleClickThresholdInS;
  }
  float DoubleClickThresholdInS() const { return _doubleClickThresholdInS; }

 private:
  float _doubleClickThresholdInS;
  double _lastClickTime = std::numeric_limits<float>::lowest();
  Event<> _singleClick;
  Event<> _doubleClick;
};

// Receives the clicks on its object. Measures real time, so that slow motion doesn't affect double clicks.
class ClickHandlerWrapper final : public Component {
 public:
  ClickHandler& GetClickHandler(float doubleClickThresholdInS);
  // Ignores clicks for which `isMeantForOthers` returns true.
  void IgnoreIf(std::function<bool(const PointerEvent&)> isMeantForOthers) {
    _isMeantForOthers = std::move(isMeantForOthers);
  }
  bool OnPointer(const PointerEvent& event) override;

 private:
  std::unique_ptr<ClickHandler> _clickHandler;
  std::function<bool(const PointerEvent&)> _isMeantForOthers;
};

}  // namespace warfleet
