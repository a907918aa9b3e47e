// What makes a device the same player each time: 32 random bytes, made once, in a file that only its user can read.
#pragma once

#include <string>

namespace warfleet::network {

class PlayerKey {
 public:
  explicit PlayerKey(std::string profile) : _profile(std::move(profile)) {}

  // Makes the key at the first time. Throws when it can't be kept, since the player would be lost with it.
  void Load();
  bool IsKnown() const { return !_secret.empty(); }
  const std::string& Secret() const { return _secret; }
  void Forget() { _secret.clear(); }
  void Delete();

 private:
  std::string File() const;
  std::string _profile;
  std::string _secret;
};

}  // namespace warfleet::network
