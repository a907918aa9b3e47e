// The secret that identifies a device as the same player each time: 32 random bytes in a file that only the device's
// user can read.
#pragma once

#include <string>

namespace warfleet::network {

class PlayerKey {
 public:
  explicit PlayerKey(std::string profile) : _profile(std::move(profile)) {}

  // Loads the key, or creates it. Throws if it can't be saved, because the player would lose the account.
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
