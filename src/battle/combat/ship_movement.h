// Decides when a ship moves. It stops when something blocks its way, when it has reached the enemy cruiser, or when a
// target is in range.
#pragma once

#include "battle/combat/target_chain.h"

namespace warfleet::battle {

class StaticTargetProvider final : public ITargetProvider {
 public:
  explicit StaticTargetProvider(ITarget& target) : _target(target) {}
  ITarget* GetTarget() const override { return &_target; }

 private:
  ITarget& _target;
};

class BroadcastingTargetProvider : public IBroadcastingTargetProvider {
 public:
  ITarget* GetTarget() const override { return _target; }
  const Event<>& TargetChanged() const override { return _targetChanged; }

 protected:
  void Change(ITarget* target);

 private:
  ITarget* _target = nullptr;
  Event<> _targetChanged;
};

class ShipBlockingEnemyProvider final : public BroadcastingTargetProvider, public ITargetConsumer {
 public:
  ShipBlockingEnemyProvider(CruiserTargetFactoriesProvider& cruiserTargets, TargetFactoriesProvider& targets,
                            ITargetDetector& enemyDetector, IUnit& parentUnit);
  void SetTarget(ITarget* target) override { Change(target); }
  void DisposeManagedState() override;

 private:
  ITargetFinder* _finder;
  ITargetProcessor* _targetProcessor;
};

class ShipBlockingFriendlyProvider final : public BroadcastingTargetProvider, public Listener {
 public:
  ShipBlockingFriendlyProvider(TargetFactoriesProvider& targets, ITargetDetector& friendDetector, IUnit& parentUnit);
  void DisposeManagedState() override;

 private:
  ITargetFinder* _friendFinder;
};

// Decides whether a target is close enough for the ship to stop and fight. Only detected targets are checked, and ships
// only detect targets within their OptimalArmamentRangeInM. To make a ship stop farther away, also increase its
// detection range (ShipController::CreateTargetProcessor).
class ShipRangeHelper final : public ITargetRangeHelper {
 public:
  explicit ShipRangeHelper(IShip& ship);
  bool IsTargetInRange(const ITarget& target) const override;

 private:
  IShip& _ship;
  const float _leewayInM;
};

class IMovementDecider : public virtual ITargetConsumer {
 public:
  virtual void GiveWay() = 0;
  virtual void DisposeManagedState() = 0;
};

class ShipMovementDecider final : public IMovementDecider, public Listener {
 public:
  ShipMovementDecider(IShip& ship, IBroadcastingTargetProvider& blockingEnemyProvider,
                      IBroadcastingTargetProvider& blockingFriendlyProvider, ITargetTracker& inRangeTargetTracker,
                      ITargetTracker& shipBlockerTargetTracker, ITargetRangeHelper& rangeHelper, IUpdater& updater);
  void SetTarget(ITarget* target) override;
  void GiveWay() override;
  void DisposeManagedState() override;

 private:
  void OnTick(float deltaTime);
  void DecideMovement();
  bool MustHalt() const;
  bool IsInFightingPosition() const;
  IShip& _ship;
  IBroadcastingTargetProvider& _blockingEnemyProvider;
  IBroadcastingTargetProvider& _blockingFriendlyProvider;
  ITargetTracker& _inRangeTargetTracker;
  ITargetTracker& _shipBlockerTargetTracker;
  ITargetRangeHelper& _rangeHelper;
  ITarget* _highestPriorityTarget = nullptr;
  float _givesWayForS = 0;
};

}  // namespace warfleet::battle
