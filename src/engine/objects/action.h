// Something that a file has done by naming an object and one of its operations: "/.Hide" is Hide of the top object,
// "Details.Show" that of the child Details, ".Close" one of the object itself. See Fields::Operation.
#pragma once

#include <string>

#include "engine/objects/scene_object.h"

namespace warfleet {

struct Action {
  SceneObject* target = nullptr;
  std::string operation;

  void AddFields(Fields& fields);
  explicit operator bool() const { return target != nullptr; }
  // Does nothing when it is empty or its object has gone.
  void Run() const;
  bool Exists() const;  // whether a component of the target offers it
};

}  // namespace warfleet
