// Single and double clicks on something in the battle.
#pragma once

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
  bool IsSecond(double timeSinceGameStartInS) const {  // a click then would be a double one
    return timeSinceGameStartInS - _lastClickTime <= _doubleClickThresholdInS;
  }
  float DoubleClickThresholdInS() const { return _doubleClickThresholdInS; }

 private:
  float _doubleClickThresholdInS;
  double _lastClickTime = std::numeric_limits<float>::lowest();
  Event<> _singleClick;
  Event<> _doubleClick;
};

// Hears the pointer on its object. The clock is the real one: a double click is as quick in slow motion.
class ClickHandlerWrapper final : public Component {
 public:
  ClickHandler& GetClickHandler(float doubleClickThresholdInS);
  bool OnPointer(const PointerEvent& event) override;

 private:
  std::unique_ptr<ClickHandler> _clickHandler;
};

}  // namespace warfleet
