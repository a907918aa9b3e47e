// Looks through a whole scene, also through what is switched off.
#pragma once

#include "engine/objects/scene.h"

namespace warfleet::sandbox {

// All components of a kind in a scene, in the order of its file.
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
  if (all.empty()) throw std::runtime_error(scene.name + " lacks what it is about");
  return *all.front();
}

}  // namespace warfleet::sandbox
