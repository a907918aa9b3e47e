// A captain's picture and name, as shown in menus and battles.
#pragma once

#include <string>

#include "core/prefab.h"

namespace warfleet {

class Picture;

// By default, the picture and the key of the name are derived from the template's name.
class CaptainExo final : public Prefab {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;

  const Picture* captainExoImage = nullptr;
  std::string captainName;  // key of the name in the "Common" texts
  const std::string& NameKeyBase() const { return captainName; }
};

}  // namespace warfleet
