// Components that create a shooter's targeting chain. Each class selects its targets in a different way.
#pragma once

#include "battle/combat/target_chain.h"
#include "engine/objects/scene_object.h"

namespace warfleet::battle {

// Disposes of a part of a chain, if there is one, and clears the pointer to it.
template <class TPart>
void Dispose(TPart*& part) {
  TPart* const disposed = std::exchange(part, nullptr);
  if (disposed) disposed->DisposeManagedState();
}

class TargetProcessorWrapper : public Component {
 public:
  // Creates the chain. The caller adds its consumers to the returned processor.
  ITargetProcessor& CreateTargetProcessor(const TargetProcessorArgs& args);
  virtual void DisposeManagedState();

 protected:
  virtual ITargetProcessor& CreateTargetProcessorInternal(const TargetProcessorArgs& args) = 0;

 private:
  ITargetProcessor* _targetProcessor = nullptr;
};

// Chooses the ranker for the target processor wrapper on the same object.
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

// Targets enemies within the shooter's range.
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

// Targets enemies inside a trigger collider, whose size comes from the template instead of the shooter's range.
class CircleProximityTargetProcessorWrapper : public ProximityTargetProcessorWrapper {
 protected:
  ITargetFinder& CreateTargetFinder(const TargetProcessorArgs& args) override;
};
class SquareProximityTargetProcessorWrapper final : public CircleProximityTargetProcessorWrapper {};

// Targets enemy ships within range, which it finds by polling.
class ManualProximityTargetProcessorWrapper final : public ProximityTargetProcessorWrapper {
 public:
  void DisposeManagedState() override;

 protected:
  ITargetFinder& CreateTargetFinder(const TargetProcessorArgs& args) override;

 private:
  IManualDetectorProvider* _manualDetectorProvider = nullptr;
};

// Ignores targets that are closer than the shooter's minimum range.
class MinRangeProximityTargetProcessorWrapper final : public ProximityTargetProcessorWrapper {
 protected:
  ITargetFinder& CreateTargetFinder(const TargetProcessorArgs& args) override;
};

// Makes a ship prefer its attackers to anything that is merely in range.
class ShipTargetProcessorWrapper final : public ProximityTargetProcessorWrapper {
 public:
  ITargetFinder& InRangeTargetFinder() const { return *_inRangeTargetFinder; }
  void DisposeManagedState() override;

 protected:
  ITargetProcessor& CreateTargetProcessorInternal(const TargetProcessorArgs& args) override;

 private:
  IRankedTargetTracker& TrackTargetsInRange(const TargetProcessorArgs& args);
  IRankedTargetTracker& TrackAttackers(const TargetProcessorArgs& args);
  ITargetFinder* _inRangeTargetFinder = nullptr;
  ITargetFinder* _attackingTargetFinder = nullptr;
  std::vector<IRankedTargetTracker*> _ownTrackers;
};

// Targets the enemy cruiser and its buildings at any distance.
class GlobalTargetProcessorWrapper final : public TargetProcessorWrapper {
 public:
  void DisposeManagedState() override {}

 protected:
  ITargetProcessor& CreateTargetProcessorInternal(const TargetProcessorArgs& args) override;
};
// Targets only the enemy cruiser.
class StaticTargetProcessorWrapper final : public TargetProcessorWrapper {
 public:
  void DisposeManagedState() override {}

 protected:
  ITargetProcessor& CreateTargetProcessorInternal(const TargetProcessorArgs& args) override;
};

}  // namespace warfleet::battle
