// Anything that raises an event when it is clicked: a button, a slot, a cruiser or the sea behind them.
#pragma once

#include "engine/base/event.h"

namespace warfleet {

class IClickableEmitter {
 public:
  virtual ~IClickableEmitter() = default;
  virtual const Event<>& Clicked() const = 0;
};

}  // namespace warfleet
