// A sound from the asset build. It isn't decoded until it is first played.
#pragma once

#include <string>
#include <string_view>

namespace warfleet {

class AudioClip {
 public:
  std::string name;  // "Firing/anti-air"
  float lengthInS = 0;
  bool isStandIn = false;  // the sound file is missing, so the clip is silent
};

namespace clips {

// Returns the sound with this name or address ("Assets/Resources_moved/Sounds/Firing/anti-air"). If it is missing, logs
// a warning once and returns a silent clip.
const AudioClip* Find(std::string_view name);
bool Exists(std::string_view name);
void FindAll();  // reads the properties of all sounds now instead of on first use

}  // namespace clips
}  // namespace warfleet
