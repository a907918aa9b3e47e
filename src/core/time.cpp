#include "core/time.h"

#include "engine/scenes.h"

namespace warfleet {

ITime& ITime::Instance() {
  static ITime instance(Scenes::Current().GetClock());
  return instance;
}

}  // namespace warfleet
