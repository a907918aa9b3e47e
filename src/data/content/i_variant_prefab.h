// Interface of a variant's template that says which building or unit the variant is for.
#pragma once

#include <memory>

#include "core/i_prefab_key.h"

namespace warfleet {

class IVariantPrefab {
 public:
  virtual ~IVariantPrefab() = default;
  virtual bool IsUnit() const = 0;
  // Returns the key of the building or unit.
  virtual std::shared_ptr<const IPrefabKey> GetPrefabKey() const = 0;
};

}  // namespace warfleet
