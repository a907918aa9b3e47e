// Compares what is heard on two devices: whatever sounds on one of them only is told. The guest may hear it a moment
// later.
#pragma once

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <map>
#include <string>
#include <vector>

#include "engine/sound/audio.h"
#include "network/two_devices.h"

namespace warfleet::network {

class SameSound {
 public:
  explicit SameSound(const TwoDevices& devices) : _devices(devices), _since(Now()) {
    Audio::Device().onStart = [this](const AudioClip& clip) {
      _heard[clip.name][_devices.isGuestsTurn].push_back(Now());
    };
  }
  ~SameSound() { Audio::Device().onStart = nullptr; }
  SameSound(const SameSound&) = delete;

  // Is told to one player, and never while another word is.
  static bool IsWord(const std::string& name) {
    return name.starts_with("Completed/") || name.starts_with("Placement/") || name.starts_with("Events/");
  }
  // When each sound began, on the host's device and on the guest's.
  const std::map<std::string, std::array<std::vector<double>, 2>>& Heard() const { return _heard; }

  std::string Differences() const {
    static constexpr double longestWayInS = 0.4;
    std::string differences;
    for (const auto& [name, times] : _heard) {
      if (IsWord(name)) continue;
      const auto& [hosts, guests] = times;
      // Some were on their way to the guest as this began. In rapid fire one can't tell which.
      auto wereOnTheirWay =
          std::ranges::count_if(guests, [this](double time) { return time < _since + longestWayInS; });
      for (size_t i = 0, j = 0; i < hosts.size() || j < guests.size();) {
        if (i == hosts.size() || (j < guests.size() && guests[j] < hosts[i])) {
          if (--wereOnTheirWay < 0)
            differences += fmt::format("{} is heard by the guest only, at {:.2f} s\n", name, guests[j]);
          ++j;
        } else if (j == guests.size() || guests[j] > hosts[i] + longestWayInS) {
          if (hosts[i] < Now() - longestWayInS)
            differences += fmt::format("{} is heard by the host only, at {:.2f} s\n", name, hosts[i]);
          ++i;
        } else {
          ++i;
          ++j;
        }
      }
    }
    return differences;
  }

 private:
  double Now() const { return _devices.hostScene.GetClock().UnscaledTime(); }
  const TwoDevices& _devices;
  const double _since;
  std::map<std::string, std::array<std::vector<double>, 2>> _heard;
};

}  // namespace warfleet::network
