// A call to an operation of an object. In files, "/.Hide" calls Hide on the root object, "Details.Show" calls Show on
// the child Details, and ".Close" calls Close on the object itself. See Fields::Operation.
#pragma once

#include <string>

#include "engine/objects/scene_object.h"

namespace warfleet {

struct Action {
  SceneObject* target = nullptr;
  std::string operation;

  void AddFields(Fields& fields);
  explicit operator bool() const { return target != nullptr; }
  // Does nothing if there is no target or it has been removed.
  void Run() const;
  bool Exists() const;  // whether a component of the target has this operation
};

}  // namespace warfleet
