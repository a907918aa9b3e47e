// Periodic updates for networking objects that aren't in a scene, and the interface of those that are.
#pragma once

#include <deque>
#include <functional>
#include <vector>

#include "engine/objects/scene_object.h"
#include "network/meeting/handler.h"

namespace warfleet::network {

// An object that survives scene changes until the search or match ends.
class INetworkObject {
 public:
  virtual ~INetworkObject() = default;
  virtual void DestroyNetworkObject() = 0;
};

// Calls each subscriber at most once per period, in game time.
class UpdateRunner final : public Component, public INetworkObject {
 public:
  using Callback = Handler<float>;  // receives the length of the frame, not the time since the last call

  // Subscribing and unsubscribing take effect in the next frame.
  void Subscribe(Callback onUpdate, float updatePeriod);
  void Unsubscribe(Callback onUpdate);
  void DestroyNetworkObject() override;

  void ShowFrame(float deltaTime) override;
  void OnRemoved() override { Clear(); }

 private:
  struct Subscriber {
    Callback call;
    float period;
    double nextCallTime = 0;
  };
  std::vector<Subscriber>::iterator Find(const Callback& callback);
  void Clear();
  std::deque<std::function<void()>> _pending;
  std::vector<Subscriber> _subscribers;
};

}  // namespace warfleet::network
