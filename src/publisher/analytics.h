// Forwards tracked events to this edition's analytics service, if it has one.
#pragma once

#include <functional>
#include <memory>
#include <string>

namespace warfleet::publisher {

struct AdParams;

// The base class tracks nothing.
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
  // Creates the GravityEngine service. Set by builds that include the service; called only if GameSetting selects it.
  static std::function<std::unique_ptr<AnalyticsInterface>()>& OrbGravityEngine();
};

}  // namespace warfleet::publisher
