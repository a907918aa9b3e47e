// Short advice during the first battles: what answers the enemy's move, and what a factory or a damaged hull needs. Each is
// given once.
#pragma once

#include <string>

namespace warfleet::battle {

class IHintDisplayer {
 public:
  virtual ~IHintDisplayer() = default;
  virtual void ShowHint(const std::string& hint) = 0;  // the words themselves
  virtual void HideHint(const std::string& hint) = 0;
  virtual void HideAllHints() = 0;
};

}  // namespace warfleet::battle
