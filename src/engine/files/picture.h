// A picture as the asset build describes it. Its size and named points are known before any pixel is loaded.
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
  Bounds box;  // relative to the pivot, in metres; interface pictures: in units
  std::vector<std::pair<std::string, Vector2>> points;
  std::vector<std::string> looks;  // "player", "opponent", "blueprint" or a bodykit; empty if there is only one look
  std::vector<float> scales;       // pixels per metre of each available file
  float edge = 0;                  // width of a nine-slice picture's unstretched border, in units
  bool isStandIn = false;          // there is no picture of this name, so a placeholder is drawn
  int number = 0;                  // index among all pictures, for tables with one entry per picture

  const Vector2* FindPoint(std::string_view point) const {
    for (const auto& [label, at] : points) {
      if (label == point) return &at;
    }
    return nullptr;
  }
};

namespace pictures {

// Returns the picture with this name ("bld-AirFactory") or address ("Sprites/Skies/Skybox1-Morning.png"). If it is
// missing, logs a warning once and returns a plain placeholder.
const Picture* Find(std::string_view name);
bool Exists(std::string_view name);
// Returns the pictures of a sprite sheet, in order.
std::vector<const Picture*> Sheet(std::string_view name);
std::vector<const Picture*> All();

}  // namespace pictures
}  // namespace warfleet
