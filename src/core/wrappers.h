// The game's names for engine classes, and a base class for singleton components.
#pragma once

#include "engine/base/log.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scenes.h"

namespace warfleet {

class Animator;
class AudioClip;
class FillImage;
class Picture;
class WorldText;
struct PointerEvent;
struct Screen;

using ITransform = SceneObject;
using IGameObject = SceneObject;
using IAnimator = Animator;
using IScreen = Screen;
using IPointerEventData = PointerEvent;
using IFillableImage = FillImage;
using ISpriteWrapper = const Picture;
using IAudioClipWrapper = const AudioClip;
using ITextMesh = WorldText;

// A component with only one instance, which `Instance` finds or creates. Any further instance removes itself.
template <class T>
class SingletonMonoBehaviour : public Component {
 public:
  static T& Instance() {
    if (T* const found = Find()) return *found;
    const std::string& name = TypeOf<T>().name;
    log::Error(name + "is nothing");
    Scenes& scenes = Scenes::Current();
    Scene& scene = scenes.Active() ? *scenes.Active() : scenes.Make(name);
    return scene.AddObject(name).template Add<T>();
  }
  static T* Find() {  // null when there is none
    if (!s_instance) s_instance = Scenes::Current().FindFirst<T>();
    return s_instance.Get();
  }
  void OnCreated() override { CheckInstance(); }

 protected:
  bool CheckInstance() {
    if (!s_instance) s_instance = static_cast<T&>(*this);
    if (s_instance.Get() == this) return true;
    Remove();
    return false;
  }

 private:
  inline static Ref<T> s_instance;
};

}  // namespace warfleet
