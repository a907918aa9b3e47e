// A picture as the asset build describes it: its measures and named points are known before a pixel is loaded.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/maths.h"

namespace warfleet {

class Picture {
 public:
  std::string name;
  Bounds box;  // in metres about the pivot; in units for the interface
  std::vector<std::pair<std::string, Vector2>> points;
  std::vector<std::string> looks;  // "player", "opponent", "blueprint", a bodykit; none: one look for all
  std::vector<float> scales;       // pixels a metre of the files there are
  float edge = 0;                  // of a plate that stretches: what keeps its size, in units
  bool isStandIn = false;          // no such picture was found
  int number = 0;                  // among all pictures, for whoever keeps something about each

  const Vector2* FindPoint(std::string_view point) const {
    for (const auto& [name, at] : points) {
      if (name == point) return &at;
    }
    return nullptr;
  }
};

namespace pictures {

// The picture of that name, "bld-AirFactory", or fixed address, "Sprites/Skies/Skybox1-Morning.png". A missing one is
// a plain stand-in, with one log line.
const Picture* Find(std::string_view name);
bool Exists(std::string_view name);
// The pictures of a sheet, in its order.
std::vector<const Picture*> Sheet(std::string_view name);
std::vector<const Picture*> All();

}  // namespace pictures
}  // namespace warfleet
