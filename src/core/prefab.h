// The root component of a template that is loaded by its key.
#pragma once

#include "core/i_loc_table.h"
#include "engine/objects/scene_object.h"

namespace warfleet {

class IPrefab {
 public:
  virtual ~IPrefab() = default;
  // Called once on the template, when a PrefabCache loads it, and again on each copy that is created for a battle.
  virtual void StaticInitialise(const ILocTable& commonStrings) = 0;
};

class Prefab : public Component, public virtual IPrefab {
 public:
  void StaticInitialise(const ILocTable& commonStrings) override { _commonStrings = &commonStrings; }

 protected:
  const ILocTable* _commonStrings = nullptr;
};

}  // namespace warfleet
