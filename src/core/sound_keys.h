// Names of sounds, and priorities of announcements.
#pragma once

#include <string>

namespace warfleet {

// Each type of sound has a folder of the same name.
enum class SoundType { Deaths, Engines, Explosions, Firing, Completed, Events, Music, UI, Shields };

class SoundKey {
 public:
  SoundKey() = default;
  SoundKey(SoundType type, std::string name) : _type(type), _name(std::move(name)) {}
  SoundType Type() const { return _type; }
  const std::string& Name() const { return _name; }
  const std::string& ToString() const { return _name; }
  bool operator==(const SoundKey&) const = default;

 private:
  SoundType _type = SoundType::Deaths;
  std::string _name;
};

enum class SoundPriority { VeryLow = 1, Low, Normal, High, VeryHigh };

struct PrioritisedSoundKey {
  SoundKey Key;
  SoundPriority Priority;
};

// The music of a battle: a calm layer, and a second one for danger.
struct SoundKeyPair {
  SoundKey PrimaryKey;
  SoundKey SecondaryKey;
  // "fortress" for "fortress-base"
  std::string ToString() const { return PrimaryKey.Name().substr(0, PrimaryKey.Name().find('-')); }
};

}  // namespace warfleet
