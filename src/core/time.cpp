#include "core/time.h"

#include "engine/scenes.h"

namespace warfleet {

ITime& TimeWF::Instance() {
  static TimeWF instance(Scenes::Current().GetClock());
  return instance;
}

}  // namespace warfleet
