// Shared update events. They let objects update once per frame, once per physics step or less often, and can be
// switched off for all subscribers at once.
#pragma once

#include "engine/base/event.h"
#include "engine/objects/scene_object.h"

namespace warfleet::battle {

class IUpdater {
 public:
  virtual ~IUpdater() = default;
  virtual float DeltaTime() const = 0;  // game time that the tick covers, in seconds
  virtual const Event<>& Updated() const = 0;
};

class ISwitchableUpdater : public virtual IUpdater {
 public:
  virtual bool Enabled() const = 0;
  virtual void SetEnabled(bool enabled) = 0;
};

class IUpdaterProvider {
 public:
  virtual ~IUpdaterProvider() = default;
  // For presentation. It also ticks on a guest's device, where the scene doesn't simulate.
  virtual IUpdater& PerFrameUpdater() const = 0;
  // For keyboard and mouse wheel input. It is disabled until the player sees the battle.
  virtual ISwitchableUpdater& SwitchableUpdater() const = 0;
  // For game logic.
  virtual IUpdater& PhysicsUpdater() const = 0;
  virtual IUpdater& SlowUpdater() const = 0;      // every 0.1 s of game time
  virtual IUpdater& VerySlowUpdater() const = 0;  // every 0.2 s
  virtual IUpdater& BarrelControllerUpdater() const = 0;
};

// Forwards every tick while it is enabled.
class Updater final : public ISwitchableUpdater {
 public:
  float DeltaTime() const override { return _deltaTime; }
  const Event<>& Updated() const override { return _updated; }
  bool Enabled() const override { return _enabled; }
  void SetEnabled(bool enabled) override { _enabled = enabled; }
  void Tick(float deltaTime) {
    if (!_enabled) return;
    _deltaTime = deltaTime;
    _updated.Raise();
  }

 private:
  float _deltaTime = 0;
  bool _enabled = true;
  Event<> _updated;
};

// Ticks once per interval. Time beyond the interval is not carried over to the next one.
class MultiFrameUpdater final : public IUpdater {
 public:
  explicit MultiFrameUpdater(float intervalInS) : _intervalInS(intervalInS) {}
  float DeltaTime() const override { return _deltaTime; }
  const Event<>& Updated() const override { return _updated; }
  void Tick(float deltaTime) {
    _deltaTime += deltaTime;
    if (_deltaTime < _intervalInS) return;
    _updated.Raise();
    _deltaTime = 0;
  }

 private:
  const float _intervalInS;
  float _deltaTime = 0;
  Event<> _updated;
};

class UpdaterProvider final : public Component, public IUpdaterProvider {
 public:
  static constexpr float SLOW_UPDATER_INTERVAL_IN_S = 0.1f;
  static constexpr float VERY_SLOW_UPDATER_INTERVAL_IN_S = 0.2f;

  void SimulateStep(float deltaTime) override;
  void ShowFrame(float deltaTime) override;

  IUpdater& PerFrameUpdater() const override { return _perFrameUpdater; }
  IUpdater& PhysicsUpdater() const override { return _physicsUpdater; }
  ISwitchableUpdater& SwitchableUpdater() const override { return _switchableUpdater; }
  IUpdater& SlowUpdater() const override { return _slowUpdater; }
  IUpdater& VerySlowUpdater() const override { return _verySlowUpdater; }
  IUpdater& BarrelControllerUpdater() const override { return _physicsUpdater; }

 private:
  mutable Updater _perFrameUpdater, _physicsUpdater, _switchableUpdater;
  mutable MultiFrameUpdater _slowUpdater{SLOW_UPDATER_INTERVAL_IN_S}, _verySlowUpdater{VERY_SLOW_UPDATER_INTERVAL_IN_S};
};

}  // namespace warfleet::battle
