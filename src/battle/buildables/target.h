// The common base of everything that can be hit, and the health that it has.
#pragma once

#include "battle/buildables/i_target.h"
#include "core/commands.h"
#include "core/prefab.h"
#include "engine/objects/scene_object.h"

namespace warfleet::battle {

enum class HealthTrackerState { Mutable, Immutable };

// Keeps health between 0 and its maximum, refuses changes while immutable, and tells of every change and of the end.
class HealthTracker {
 public:
  explicit HealthTracker(float maxHealth) : _maxHealth(maxHealth), _health(maxHealth) {}

  float Health() const { return _health; }
  float MaxHealth() const { return _maxHealth; }
  void SetMaxHealth(float maxHealth) { _maxHealth = maxHealth; }
  void SetState(HealthTrackerState state) { _state = state; }
  const Event<>& HealthChanged() const { return _healthChanged; }
  const Event<>& HealthGone() const { return _healthGone; }  // before HealthChanged

  // Otherwise a loss is refused.
  bool CanLose(float amount) const { return amount > 0 && _health > 0 && _state == HealthTrackerState::Mutable; }
  // False when refused: nothing to change, or immutable.
  bool RemoveHealth(float amount);
  bool AddHealth(float amount);
  void SetMinHealth() { SetHealth(1); }
  void SetHealth(float health);  // whatever the state
  // Written and told without any rule: for variants, and for what another device decided.
  void OverrideHealth(float health) { _health = health; }
  void OverrideMaxHealth(float maxHealth) { _maxHealth = maxHealth; }
  void ApplyHealth(float health) {
    _health = health;
    _healthChanged.Raise();
  }

 private:
  float _maxHealth;
  float _health;
  HealthTrackerState _state = HealthTrackerState::Mutable;
  Event<> _healthChanged;
  Event<> _healthGone;
};

// Restores an amount of health; it can be executed while its target may be repaired.
class IRepairCommand : public virtual IParameterisedCommand<float> {
 public:
  virtual IRepairable& Repairable() const = 0;
};

// Its steps of destruction decide (OnDestroyed), show (ShowDestroyed) and tell (Destroyed), then take it away.
class Target : public Component, public virtual IPrefab, public virtual ITarget, public virtual ITargetProxy {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;  // a collider without a size of its own gets that of the drawing
  // Once an object, in a template and in every copy, before anything else is asked of it.
  void StaticInitialise(const ILocTable& commonStrings) override;

  SceneObject& GameObject() const override { return Component::GameObject(); }
  bool IsInScene() const override { return Component::IsInScene(); }
  ITarget* GetTarget() const override { return const_cast<Target*>(this); }

  bool IsDestroyed() const override { return Health() == 0; }
  float Health() const override { return _healthTracker ? _healthTracker->Health() : maxHealth; }
  float MaxHealth() const override { return maxHealth; }
  bool IsFullHealth() const { return Health() == maxHealth; }
  ITarget* LastDamagedSource() const override { return _lastDamagedSource; }
  const Event<DamagedEventArgs>& Damaged() const override { return _damaged; }
  const Event<>& HealthChanged() const override { return _healthTracker->HealthChanged(); }
  const Event<DestroyedEventArgs>& Destroyed() const override { return _destroyed; }
  void TakeDamage(float damageAmount, ITarget* damageSource, bool ignoreImmuneStatus = false) override;
  void Destroy() override;

  float HealthGainPerDroneS() const override { return _healthGainPerDroneS; }
  IRepairCommand& RepairCommand() override { return *_repairCommand; }
  Vector2 DroneAreaSize() const override { return Size(); }
  Vector2 DroneAreaPosition() const override { return Position(); }

  Faction GetFaction() const override { return _faction; }
  TargetValue GetTargetValue() const override { return TargetValue::Low; }
  Vector2 Velocity() const override { return {}; }
  const std::vector<TargetType>& AttackCapabilities() const override { return _attackCapabilities; }
  void SetColor(Colour) override {}
  Vector2 Position() const override { return GameObject().WorldPosition(); }
  void SetPosition(Vector2 position) override;
  bool IsShield() const override { return false; }
  void SetBuildingImmunity(bool) override {}
  bool IsBuildingImmune() const override { return false; }

  // A fact was set, by a rule or by the other device.
  const Event<Fact>& FactChanged() const { return _factChanged; }

  // For a guest's object, whose health another device decides: from the first call on no rule here changes it.
  void ApplyHealth(float health);
  // Where it seemed to be repaired for longer than it was, its health falls without one.
  void ApplyHit() { TellHit(nullptr); }
  // What follows health's end for all to see, without the rules.
  void ApplyDestroyed();

  std::string ToString() const { return GameObject().name; }

 protected:
  void SetFaction(Faction faction) { _faction = faction; }
  void SetHealthGainPerDroneS(float gain) { _healthGainPerDroneS = gain; }
  void AddAttackCapability(TargetType type);
  void ClearAttackCapabilities() { _attackCapabilities.clear(); }
  void SetHealthToMax() { _healthTracker->SetHealth(maxHealth); }
  HealthTracker& Tracker() const { return *_healthTracker; }
  void RaiseFactChanged(Fact fact) { _factChanged.Raise(fact); }
  void TellHit(ITarget* source);
  // For what is never used again. The blow that ended it may still be told.
  virtual void EndEvents();
  virtual bool CanRepairCommandExecute() const { return Health() < maxHealth; }
  virtual void OnTakeDamage() {}
  virtual void OnDestroyed() {}
  virtual void ShowDestroyed() {}
  virtual void InternalDestroy() { GameObject().Remove(); }
  const ILocTable& CommonStrings() const { return *_commonStrings; }

  float maxHealth = 100;

 private:
  void OnHealthGone();

  const ILocTable* _commonStrings = nullptr;
  std::unique_ptr<HealthTracker> _healthTracker;
  Subscription _healthGone;
  IRepairCommand* _repairCommand = nullptr;
  Faction _faction = Faction::Blues;
  float _healthGainPerDroneS = 0;
  std::vector<TargetType> _attackCapabilities;
  ITarget* _lastDamagedSource = nullptr;
  Event<DamagedEventArgs> _damaged;
  Event<DestroyedEventArgs> _destroyed;
  Event<Fact> _factChanged;
};

// Sits on a child whose collider stands for a target.
class TargetProxy final : public Component, public virtual ITargetProxy {
 public:
  void Initialise(ITarget& target) { _target = &target; }
  ITarget* GetTarget() const override { return _target; }

 private:
  ITarget* _target = nullptr;
};

}  // namespace warfleet::battle
