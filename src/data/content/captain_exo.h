// A captain's figure, as menus and battles show it.
#pragma once

#include <string>

#include "core/prefab.h"

namespace warfleet {

class Picture;

// Its picture and the key of its name are those of the template, unless it says otherwise.
class CaptainExo final : public Prefab {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;

  const Picture* captainExoImage = nullptr;
  std::string captainName;  // in the "Common" texts
  const std::string& NameKeyBase() const { return captainName; }
};

}  // namespace warfleet
