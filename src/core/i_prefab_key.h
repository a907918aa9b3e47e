// Identifies a template by its path.
#pragma once

#include <string>

namespace warfleet {

class IPrefabKey {
 public:
  virtual ~IPrefabKey() = default;
  virtual std::string PrefabPath() const = 0;         // "Prefabs/BattleScene/Hulls/Longbow"
  virtual const std::string& PrefabName() const = 0;  // "Longbow"
};

}  // namespace warfleet
