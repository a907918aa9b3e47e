// A clock for objects of networked play that stand in no scene, and what its scene objects have in common.
#pragma once

#include <deque>
#include <functional>
#include <vector>

#include "engine/objects/scene_object.h"
#include "network/meeting/handler.h"

namespace warfleet::network {

// Lives for as long as one networked match, and goes when told to.
class INetworkObject {
 public:
  virtual ~INetworkObject() = default;
  virtual void DestroyNetworkObject() = 0;
};

// Calls each subscriber at most once a period, in game time.
class UpdateRunner final : public Component, public INetworkObject {
 public:
  using Callback = Handler<float>;  // hears how long this frame is, not when it was last called

  // Both count from the next frame on.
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
