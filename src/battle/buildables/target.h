// The common base of everything that can be hit, and the tracking of its health.
#pragma once

#include "battle/buildables/i_target.h"
#include "core/commands.h"
#include "core/prefab.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class BoxCollider;
}

namespace warfleet::battle {

enum class HealthTrackerState { Mutable, Immutable };

// Keeps health between 0 and its maximum, refuses changes while immutable, and reports changes and depletion.
class HealthTracker {
 public:
  explicit HealthTracker(float maxHealth) : _maxHealth(maxHealth), _health(maxHealth) {}

  float Health() const { return _health; }
  float MaxHealth() const { return _maxHealth; }
  void SetMaxHealth(float maxHealth) { _maxHealth = maxHealth; }
  void SetState(HealthTrackerState state) { _state = state; }
  const Event<>& HealthChanged() const { return _healthChanged; }
  const Event<>& HealthGone() const { return _healthGone; }  // raised before HealthChanged

  // Returns whether RemoveHealth would accept this amount.
  bool CanRemoveHealth(float amount) const {
    return amount > 0 && _health > 0 && _state == HealthTrackerState::Mutable;
  }
  // RemoveHealth and AddHealth return false if they change nothing, for example because health is immutable.
  bool RemoveHealth(float amount);
  bool AddHealth(float amount);
  void SetMinHealth() { SetHealth(1); }
  void SetHealth(float health);  // even while immutable
  // These skip all checks. The Override... functions are for variants and raise no events. ApplyHealth is for guests.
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

// Restores an amount of health. Can only be executed while the target may be repaired.
class IRepairCommand : public virtual IParameterisedCommand<float> {
 public:
  virtual IRepairable& Repairable() const = 0;
};

// Destruction applies the rules (OnDestroyed), shows the effects (ShowDestroyed), raises the Destroyed event and
// removes the target (InternalDestroy), in this order.
class Target : public Component, public virtual IPrefab, public virtual ITarget, public virtual ITargetProxy {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;  // gives the collider the drawing's size, unless the template sets one
  // Call this on the template and on every copy before anything else.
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

  // Raised for every Fact, whether local rules or the host decided it.
  const Event<Fact>& FactChanged() const { return _factChanged; }

  // Sets the health that the host reported to a guest. From the first call on, local rules can no longer change it.
  void ApplyHealth(float health);
  // Shows a hit that the host reported. A drop in health isn't always a hit: it may only correct extrapolated repairs.
  void ApplyHit() { ReportHit(nullptr); }
  // Shows and reports the destruction and removes the target, without applying any rules.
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
  void ReportHit(ITarget* source);
  // Ends the events of a target that is never reused. Damaged and HealthChanged stay open, because the fatal hit raises
  // them after the destruction.
  virtual void EndEvents();
  virtual bool CanRepairCommandExecute() const { return Health() < maxHealth; }
  virtual void OnTakeDamage() {}
  virtual void OnDestroyed() {}
  virtual void ShowDestroyed() {}
  virtual void InternalDestroy() { GameObject().Remove(); }
  const ILocTable& CommonStrings() const { return *_commonStrings; }
  static bool NeedsSize(const BoxCollider& collider);  // whether the template leaves the size to the drawing

  float maxHealth = 100;

 private:
  IRepairCommand& MakeRepairCommand();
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

// Attached to a child object whose collider belongs to the target.
class TargetProxy final : public Component, public virtual ITargetProxy {
 public:
  void Initialise(ITarget& target) { _target = &target; }
  ITarget* GetTarget() const override { return _target; }

 private:
  ITarget* _target = nullptr;
};

}  // namespace warfleet::battle
