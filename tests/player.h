// Helpers for tests that play the game: they run it with scripted input, and start it as a new player.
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

// Discards everything that earlier tests have saved, and returns the model of a new game.
inline data::ApplicationModel& BeginAnew() {
  Scenes::Current().GetClock().SetTimeScale(1);
  data::ApplicationModelProvider::Reset();
  data::ApplicationModelProvider::ApplicationModel().GetDataProvider().Reset();
  data::ApplicationModelProvider::Reset();
  return data::ApplicationModelProvider::ApplicationModel();
}

}  // namespace warfleet
