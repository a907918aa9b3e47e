// The scenes that are loaded: one alone, or several side by side, all on one clock.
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

  // Loads a scene file once the present frame has ended. Alone: all others are removed first, but for the objects that
  // are kept. `co_await Scenes::Current().Load("ScreensScene")` goes on when it stands, before its first frame.
  Completion<Scene*> Load(std::string name);
  Completion<Scene*> LoadBeside(std::string name);
  void Unload(Scene& scene);  // at the end of the frame
  // An empty scene made by code: for the stage, and for tests.
  Scene& Make(std::string name);

  // For whoever has no scene: `co_await Scenes::Current().NextFrame()` goes on before the scenes' next frame.
  Completion<> NextFrame() { return _nextFrame; }

  // The object, put at the top of the hierarchy, and all below it stay when their scene is left.
  void Keep(SceneObject& object);

  // The scene that was last loaded alone, and whether one of that name stands.
  Scene* Active() const { return _active; }
  int TimesChanged() const { return _timesChanged; }  // how many have been loaded alone
  bool IsLoaded(std::string_view name) const { return Find(name) != nullptr; }
  Scene* Find(std::string_view name) const;
  const std::vector<Scene*>& All() const { return _shown; }
  Clock& GetClock() { return _clock; }

  // Active objects of all scenes.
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
  int _timesChanged = 0;
};

}  // namespace warfleet
