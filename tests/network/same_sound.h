// Compares the sounds on two devices, and reports those that only one of them plays. The guest may hear each sound a
// moment later than the host.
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

  // Returns whether a sound is a spoken message. Only one player hears such a message, and never two at once.
  static bool IsWord(const std::string& name) {
    return name.starts_with("Completed/") || name.starts_with("Placement/") || name.starts_with("Events/");
  }
  // Returns the times at which each sound began, on the host's device and on the guest's.
  const std::map<std::string, std::array<std::vector<double>, 2>>& Heard() const { return _heard; }

  std::string Differences() const {
    static constexpr double maxDelayInS = 0.4;
    std::string differences;
    for (const auto& [name, times] : _heard) {
      if (IsWord(name)) continue;
      const auto& [hosts, guests] = times;
      // Some sounds were still on their way to the guest when the recording began. In rapid fire it is impossible to
      // tell which ones, so the first ones that only the guest hears are ignored.
      auto numOnTheirWay = std::ranges::count_if(guests, [this](double time) { return time < _since + maxDelayInS; });
      for (size_t i = 0, j = 0; i < hosts.size() || j < guests.size();) {
        if (i == hosts.size() || (j < guests.size() && guests[j] < hosts[i])) {
          if (--numOnTheirWay < 0)
            differences += fmt::format("{} is heard by the guest only, at {:.2f} s\n", name, guests[j]);
          ++j;
        } else if (j == guests.size() || guests[j] > hosts[i] + maxDelayInS) {
          if (hosts[i] < Now() - maxDelayInS)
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
