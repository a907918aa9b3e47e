// A reference from one template to another.
#pragma once

#include "engine/objects/scene_object.h"

namespace warfleet {

// A template that another template refers to by name. Its root object or a descendant has a component T.
template <class T>
struct Template {
  SceneObject* root = nullptr;
  explicit operator bool() const { return root != nullptr; }
  T& Get() const { return root->GetBelow<T>(); }
};

}  // namespace warfleet
