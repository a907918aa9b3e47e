#include "engine/objects/scenes.h"

#include "engine/base/log.h"
#include "engine/input/input.h"
#include "engine/objects/templates.h"

namespace warfleet {

Scenes& Scenes::Current() {
  static Scenes& scenes = *new Scenes;  // never destroyed: losing the display ends the program in the middle of a frame
  return scenes;
}

Completion<Scene*> Scenes::Load(std::string name) {
  _requests.push_back({.name = std::move(name), .isAlone = true});
  return _requests.back().loaded;
}

Completion<Scene*> Scenes::LoadBeside(std::string name) {
  _requests.push_back({.name = std::move(name), .isAlone = false});
  return _requests.back().loaded;
}

void Scenes::Unload(Scene& scene) { _leaving.push_back(&scene); }

Scene& Scenes::Make(std::string name) {
  Scene& scene = *_scenes.emplace_back(std::make_unique<Scene>(std::move(name), &_clock));
  _shown.push_back(&scene);
  if (!_active) _active = &scene;
  return scene;
}

void Scenes::Keep(SceneObject& object) {
  object.SetParent(nullptr);
  _kept.emplace_back(object);
}

Scene* Scenes::Find(std::string_view name) const {
  for (Scene* scene : _shown) {
    if (scene->name == name) return scene;
  }
  return nullptr;
}

SceneObject* Scenes::FindObject(std::string_view name) const {
  for (const Scene* scene : _shown) {
    if (SceneObject* const found = scene->FindObject(name)) return found;
  }
  return nullptr;
}

// Removes a scene. If some of its objects are kept, the scene continues to exist for them alone, without its name.
void Scenes::Leave(Scene& scene) {
  std::erase_if(_kept, [](const Ref<SceneObject>& object) { return !object; });
  std::vector<SceneObject*> survivors;
  for (const Ref<SceneObject>& object : _kept) {
    if (&object->GetScene() == &scene) survivors.push_back(object.Get());
  }

  scene.RemoveAllBut(survivors);
  if (_active == &scene) _active = nullptr;
  scene.name.clear();
  if (!survivors.empty()) return;
  std::erase(_shown, &scene);
  std::erase_if(_scenes, [&](const std::unique_ptr<Scene>& other) { return other.get() == &scene; });
}

void Scenes::Fulfil(const Request& request) {
  if (!Templates::SceneExists(request.name)) {
    const std::string reason = "There is no scene \"" + request.name + "\".";
    log::Error(reason);
    request.loaded.Fail(std::make_exception_ptr(std::runtime_error(reason)));
    return;
  }

  if (request.isAlone) {
    for (Scene* scene : std::vector(_shown)) Leave(*scene);  // a copy, because Leave() changes the list
    _active = nullptr;                                       // so that Make() makes the new scene the active one
    Input::Current().ForgetHeldKeys();
    ++_changeCount;
  }
  Scene& scene = Make(request.name);
  try {
    Templates::Fill(scene, request.name);
  } catch (const std::exception& exception) {
    log::Exception(exception, "loading " + request.name);
    request.loaded.Fail(std::current_exception());  // the incomplete scene stays until the next Load()
    return;
  }
  request.loaded.Set(&scene);
}

// Runs a frame of each scene, even if another one has failed. Returns the first error.
static std::exception_ptr RunFrames(const std::vector<Scene*>& scenes) {
  std::exception_ptr error;
  for (Scene* scene : scenes) {
    try {
      scene->FrameAfterClock();
    } catch (...) {
      if (!error) error = std::current_exception();
    }
  }
  return error;
}

void Scenes::Frame(double realSeconds) {
  _clock.BeginFrame(realSeconds);
  const Completion<> thisFrame = std::exchange(_nextFrame, {});  // tasks that resume may await the next frame
  thisFrame.Set();
  const std::exception_ptr error = RunFrames(std::vector(_shown));  // a copy, because callbacks may call Make()
  for (Scene* scene : std::exchange(_leaving, {})) {
    const bool isShown = std::find(_shown.begin(), _shown.end(), scene) != _shown.end();
    if (isShown) Leave(*scene);
  }
  for (const Request& request : std::exchange(_requests, {})) Fulfil(request);
  if (error) std::rethrow_exception(error);  // last, so that requested scenes are loaded even after an error
}

void Scenes::Pause(bool paused) {
  for (Scene* scene : std::vector(_shown)) scene->Pause(paused);
}

void Scenes::Quit() {
  for (Scene* scene : std::vector(_shown)) scene->Quit();
}

void Scenes::RemoveAll() {
  for (const Request& request : std::exchange(_requests, {})) request.loaded.Abandon();
  _kept.clear();
  for (Scene* scene : std::vector(_shown)) Leave(*scene);
}

Task<> Pause(TaskOwner& owner, double seconds) {
  const Clock& clock = Scenes::Current().GetClock();
  const double end = clock.UnscaledTime() + seconds;
  while (clock.UnscaledTime() < end) co_await Scenes::Current().NextFrame();
}

}  // namespace warfleet
