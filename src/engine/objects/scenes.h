// The loaded scenes: a single one, or several side by side. They all share one clock.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/objects/scene.h"

namespace warfleet {

class Scenes {
 public:
  static Scenes& Current();

  // Load a scene file at the end of the current frame. `Load` first removes all other scenes, except for objects passed
  // to `Keep`. `co_await Scenes::Current().Load("ScreensScene")` resumes before the first frame of the new scene.
  Completion<Scene*> Load(std::string name);
  Completion<Scene*> LoadBeside(std::string name);
  void Unload(Scene& scene);  // at the end of the frame
  // Adds an empty scene that code can fill, as tools/stage and tests do.
  Scene& Make(std::string name);

  // For tasks outside any scene: `co_await Scenes::Current().NextFrame()` resumes before the next frame of the scenes.
  Completion<> NextFrame() { return _nextFrame; }

  // Moves an object to the top level of the hierarchy, and keeps it and its descendants when their scene is removed.
  void Keep(SceneObject& object);

  // Returns the main scene, usually the one that `Load` loaded last; null if it has been removed.
  Scene* Active() const { return _active; }
  int ChangeCount() const { return _changeCount; }  // number of scenes loaded with `Load`
  bool IsLoaded(std::string_view name) const { return Find(name) != nullptr; }
  Scene* Find(std::string_view name) const;
  const std::vector<Scene*>& All() const { return _shown; }
  Clock& GetClock() { return _clock; }

  // Search the active objects of all scenes.
  SceneObject* FindObject(std::string_view name) const;
  template <class T>
  T* FindFirst() const {
    for (const Scene* scene : _shown) {
      if (T* const found = scene->FindFirst<T>()) return found;
    }
    return nullptr;
  }

  void Frame(double realSeconds);
  void Pause(bool paused);
  void Quit();
  void RemoveAll();

 private:
  struct Request {
    std::string name;
    bool isAlone;
    Completion<Scene*> loaded;
  };
  void Fulfil(const Request& request);
  void Leave(Scene& scene);

  Clock _clock;
  std::vector<std::unique_ptr<Scene>> _scenes;
  std::vector<Scene*> _shown;
  std::vector<Scene*> _leaving;
  std::vector<Request> _requests;
  Completion<> _nextFrame;
  std::vector<Ref<SceneObject>> _kept;
  Scene* _active = nullptr;
  int _changeCount = 0;
};

// For tasks outside any scene. The pause is in real time.
Task<> Pause(TaskOwner& owner, double seconds);

}  // namespace warfleet
