// A variant's template, as far as one must know which building or unit it belongs to.
#pragma once

#include <memory>

#include "core/i_prefab_key.h"

namespace warfleet {

class IVariantPrefab {
 public:
  virtual ~IVariantPrefab() = default;
  virtual bool IsUnit() const = 0;
  // None for a parent whose building cannot have variants.
  virtual std::shared_ptr<const IPrefabKey> GetPrefabKey() const = 0;
};

}  // namespace warfleet
