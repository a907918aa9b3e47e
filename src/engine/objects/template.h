// A reference from one template to another.
#pragma once

#include "engine/objects/scene_object.h"

namespace warfleet {

// Another template, named in a file by the end of its path.
template <class T>
struct Template {
  SceneObject* root = nullptr;
  explicit operator bool() const { return root != nullptr; }
  T& Get() const { return root->GetBelow<T>(); }
};

}  // namespace warfleet
