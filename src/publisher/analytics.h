// Where the events go that a publisher has counted: to the service of this edition, if it has one.
#pragma once

#include <functional>
#include <memory>
#include <string>

namespace warfleet::publisher {

struct AdParams;

// By itself it counts nothing.
class AnalyticsInterface {
 public:
  virtual ~AnalyticsInterface() = default;
  virtual void Init() {}
  virtual void setRegister(const std::string& message) {}
  virtual void Login(const std::string& message) {}
  virtual void setCustom(const std::string& eventId, const std::string& eventData) {}
  virtual void TrackAdEvent(const AdParams&) {}
  virtual void setUserProperty(const std::string& user) {}
  virtual void setUserSetOnce(const std::string& user) {}
  virtual void setTrackUserAdd(const std::string& user) {}
};

struct AnalyticsManager {
  static AnalyticsInterface& Instance();
  // Set by a build that comes with this service, and asked for when the edition's settings name it.
  static std::function<std::unique_ptr<AnalyticsInterface>()>& OrbGravityEngine();
};

}  // namespace warfleet::publisher
