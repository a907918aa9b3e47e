// Searches a whole scene, including its inactive objects.
#pragma once

#include "engine/objects/scene.h"

namespace warfleet::sandbox {

// Returns all components of a type, in the order of the scene file.
template <class T>
std::vector<T*> FindAll(const Scene& scene) {
  std::vector<T*> all;
  for (const SceneObject* root : scene.Roots()) {
    const std::vector<T*> found = root->FindAllBelow<T>();
    all.insert(all.end(), found.begin(), found.end());
  }
  return all;
}
template <class T>
T& FindFirst(const Scene& scene) {
  const std::vector<T*> all = FindAll<T>(scene);
  if (all.empty()) throw std::runtime_error(scene.name + " has no component of the type that it needs");
  return *all.front();
}

}  // namespace warfleet::sandbox
