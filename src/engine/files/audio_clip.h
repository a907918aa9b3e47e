// A sound as the asset build made it. Nothing is decoded before it is first played.
#pragma once

#include <string>
#include <string_view>

namespace warfleet {

class AudioClip {
 public:
  std::string name;  // "Firing/anti-air"
  float lengthInS = 0;
  bool isStandIn = false;  // no such sound was found: silent
};

namespace clips {

// The sound of that name or fixed address ("Assets/Resources_moved/Sounds/Firing/anti-air"). A missing one is silent,
// with one log line.
const AudioClip* Find(std::string_view name);
bool Exists(std::string_view name);
void FindAll();  // so that none has to be looked for later

}  // namespace clips
}  // namespace warfleet
