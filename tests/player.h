// What tests that play the game share: a player's input over some time, and a player who has just begun.
#pragma once

#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/input/input.h"
#include "engine/input/script.h"
#include "engine/objects/scenes.h"

namespace warfleet {

inline void PlayFor(double seconds, InputScript&& script = InputScript("")) {
  Input& input = Input::Current();
  for (int i = 0; i < seconds * 60; ++i) {
    script.Run(i / 60.0, input);
    if (input.router) input.router->Route(input.changes);
    Scenes::Current().Frame(1.0 / 60);
    input.EndFrame();
  }
}

// Whatever other tests have saved.
inline data::ApplicationModel& BeginAnew() {
  Scenes::Current().GetClock().SetTimeScale(1);
  data::ApplicationModelProvider::Reset();
  data::ApplicationModelProvider::ApplicationModel().GetDataProvider().Reset();
  data::ApplicationModelProvider::Reset();
  return data::ApplicationModelProvider::ApplicationModel();
}

}  // namespace warfleet
