/*
 * Binds the shared clock to the current scenes' clock at the first call, and keeps it.
 */
#include "core/time.h"

#include "engine/objects/scenes.h"

namespace warfleet {

ITime& ITime::Instance() {
  static ITime instance(Scenes::Current().GetClock());
  return instance;
}

}  // namespace warfleet
