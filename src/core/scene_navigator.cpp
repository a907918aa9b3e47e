/*
 * Holds the navigator that the whole program uses and, while none is set, answers with one that
 * ignores scene changes but still logs messages and errors.
 */
#include "core/i_scene_navigator.h"
#include "engine/base/log.h"

namespace warfleet {
namespace {

class NoNavigator final : public ISceneNavigator {
 public:
  void GoToScene(const std::string&, bool) override {}
  void SceneLoaded(const std::string&) override {}
  void Tell(const std::string& message) override { log::Message(message); }
  void SceneFailed(const std::exception& reason) override { log::Exception(reason); }
};

ISceneNavigator* s_current = nullptr;

}  // namespace

ISceneNavigator& ISceneNavigator::Current() {
  static NoNavigator noNavigator;
  return s_current ? *s_current : noNavigator;
}

bool ISceneNavigator::IsThere() { return s_current; }

// Doesn't take ownership: the navigator must stay alive until another one or null is set.
void ISceneNavigator::SetCurrent(ISceneNavigator* navigator) { s_current = navigator; }

}  // namespace warfleet
