// Components that put together the targeting chain of one shooter, each kind in its way.
#pragma once

#include "battle/combat/target_chain.h"
#include "engine/objects/scene_object.h"

namespace warfleet::battle {

class TargetProcessorWrapper : public Component {
 public:
  // The caller registers its consumers with what it gets.
  ITargetProcessor& CreateTargetProcessor(const TargetProcessorArgs& args);
  virtual void DisposeManagedState();

 protected:
  virtual ITargetProcessor& CreateTargetProcessorInternal(const TargetProcessorArgs& args) = 0;

 private:
  ITargetProcessor* _targetProcessor = nullptr;
};

// Says which ranker a wrapper beside it uses.
class ITargetRankerWrapper {
 public:
  virtual ~ITargetRankerWrapper() = default;
  virtual ITargetRanker& CreateTargetRanker(TargetFactoriesProvider& rankerFactory) = 0;
};
class EqualTargetRankerWrapper final : public Component, public ITargetRankerWrapper {
 public:
  ITargetRanker& CreateTargetRanker(TargetFactoriesProvider& factory) override { return factory.EqualTargetRanker(); }
};
class ShipTargetRankerWrapper final : public Component, public ITargetRankerWrapper {
 public:
  ITargetRanker& CreateTargetRanker(TargetFactoriesProvider& factory) override { return factory.ShipTargetRanker(); }
};
class OffensiveBuildableTargetRankerWrapper final : public Component, public ITargetRankerWrapper {
 public:
  ITargetRanker& CreateTargetRanker(TargetFactoriesProvider& factory) override {
    return factory.OffensiveBuildableTargetRanker();
  }
};

// Whatever comes within a circle of the shooter's range.
class ProximityTargetProcessorWrapper : public TargetProcessorWrapper {
 public:
  void AddFields(Fields& fields) override;
  void DisposeManagedState() override;

 protected:
  ITargetProcessor& CreateTargetProcessorInternal(const TargetProcessorArgs& args) override;
  virtual ITargetFinder& CreateTargetFinder(const TargetProcessorArgs& args);
  ITargetRanker& CreateTargetRanker(TargetFactoriesProvider& rankerFactory);

 private:
  bool considerUserChosenTarget = false;
  ITargetFinder* _targetFinder = nullptr;
  IRankedTargetTracker* _targetTracker = nullptr;
};

// Whatever comes into the collider as the template has it.
class CircleProximityTargetProcessorWrapper : public ProximityTargetProcessorWrapper {
 protected:
  ITargetFinder& CreateTargetFinder(const TargetProcessorArgs& args) override;
};
class SquareProximityTargetProcessorWrapper final : public CircleProximityTargetProcessorWrapper {};

// Enemy ships, by polling.
class ManualProximityTargetProcessorWrapper final : public ProximityTargetProcessorWrapper {
 public:
  void DisposeManagedState() override;

 protected:
  ITargetFinder& CreateTargetFinder(const TargetProcessorArgs& args) override;

 private:
  IManualDetectorProvider* _manualDetectorProvider = nullptr;
};

// Not too near.
class MinRangeProximityTargetProcessorWrapper final : public ProximityTargetProcessorWrapper {
 protected:
  ITargetFinder& CreateTargetFinder(const TargetProcessorArgs& args) override;
};

// A ship turns on whoever damages it before anything that is merely in range.
class ShipTargetProcessorWrapper final : public ProximityTargetProcessorWrapper {
 public:
  ITargetFinder& InRangeTargetFinder() const { return *_inRangeTargetFinder; }
  void DisposeManagedState() override;

 protected:
  ITargetProcessor& CreateTargetProcessorInternal(const TargetProcessorArgs& args) override;

 private:
  ITargetFinder* _inRangeTargetFinder = nullptr;
  ITargetFinder* _attackingTargetFinder = nullptr;
  std::vector<IRankedTargetTracker*> _trackers;
};

// The enemy cruiser and its buildings, wherever they are.
class GlobalTargetProcessorWrapper final : public TargetProcessorWrapper {
 public:
  void DisposeManagedState() override {}

 protected:
  ITargetProcessor& CreateTargetProcessorInternal(const TargetProcessorArgs& args) override;
};
// The enemy cruiser.
class StaticTargetProcessorWrapper final : public TargetProcessorWrapper {
 public:
  void DisposeManagedState() override {}

 protected:
  ITargetProcessor& CreateTargetProcessorInternal(const TargetProcessorArgs& args) override;
};

}  // namespace warfleet::battle
