/*
 * Turns changes of health into hits, repairs and destruction. TakeDamage passes damage to the
 * health tracker, whose HealthGone event runs the destruction before the call returns. Repairs go
 * through the repair command to AddHealth. On a guest, ApplyHealth, ApplyHit and ApplyDestroyed
 * show what the host decided. StaticInitialise creates the tracker and the command, so damage and
 * repairs need it first.
 */
#include "battle/buildables/target.h"

#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<TargetProxy> registered;

ITarget* TargetOf(const Collider& collider) {
  const ITargetProxy* const proxy = collider.GameObject().Find<ITargetProxy>();
  return proxy ? proxy->GetTarget() : nullptr;
}

void HealthTracker::SetHealth(float health) {
  if (health >= _maxHealth) {
    _health = _maxHealth;
  } else if (health <= 0) {
    _health = 0;
    // Runs the whole destruction before HealthChanged is raised. With 30 health, removing 50 asks
    // for -20, which ends here as 0.
    _healthGone.Raise();
  } else {
    _health = health;
  }
  _healthChanged.Raise();
}

bool HealthTracker::RemoveHealth(float amount) {
  if (!CanRemoveHealth(amount)) return false;
  SetHealth(_health - amount);
  return true;
}

bool HealthTracker::AddHealth(float amount) {
  // Zero health isn't refused, so a depleted target can recover.
  if (!(amount > 0) || _health >= _maxHealth || _state == HealthTrackerState::Immutable) return false;
  SetHealth(_health + amount);
  return true;
}

namespace {

class TargetRepairCommand final : public ParameterisedCommand<float>, public virtual IRepairCommand {
 public:
  TargetRepairCommand(std::function<void(float)> repair, std::function<bool()> canExecute, IRepairable& repairable)
      : ParameterisedCommand(std::move(repair), std::move(canExecute)), _repairable(repairable) {}
  IRepairable& Repairable() const override { return _repairable; }

 private:
  IRepairable& _repairable;
};

}  // namespace

void Target::AddFields(Fields& fields) { fields.Add("maxHealth", maxHealth).Within(1, 1e6); }

bool Target::NeedsSize(const BoxCollider& collider) {
  const BoxCollider untouched;
  return collider.size == untouched.size;
}

void Target::OnLoaded() {
  BoxCollider* const collider = GameObject().Find<BoxCollider>();
  if (!collider || !NeedsSize(*collider)) return;
  const SpriteRenderer* const drawing = GameObject().FindBelow<SpriteRenderer>();
  if (!drawing || !drawing->sprite) return;
  const Bounds bounds = drawing->WorldBounds();
  collider->size = bounds.Size();
  // Relative to the object: a drawing centred at x = 3 on an object at x = 2 gives 1.
  collider->offset = bounds.Centre() - GameObject().WorldPosition();
}

void Target::StaticInitialise(const ILocTable& commonStrings) {
  constexpr float defaultHealthGainPerDroneS = 0.667f;
  _commonStrings = &commonStrings;
  // Starts again at full, mutable health. A repair command that was kept looks up the tracker when
  // it runs, so it works with the new one.
  _healthTracker = std::make_unique<HealthTracker>(maxHealth);
  _healthGone = _healthTracker->HealthGone().Subscribe([this] { OnHealthGone(); });
  _attackCapabilities.clear();
  _healthGainPerDroneS = defaultHealthGainPerDroneS;
  // Each scene or launcher that uses a template initialises it again, but the template keeps its command.
  if (!_repairCommand) _repairCommand = &MakeRepairCommand();
}

IRepairCommand& Target::MakeRepairCommand() {
  const auto repair = [this](float amount) {
    const bool isRepaired = _healthTracker->AddHealth(amount);
    // Reaching full health ends repairability, so partial repairs stay silent. The exact
    // comparison works because SetHealth stops at the maximum.
    if (isRepaired && IsFullHealth()) _repairCommand->EmitCanExecuteChanged();
  };
  const auto canExecute = [this] { return CanRepairCommandExecute(); };
  return GetScene().Make<TargetRepairCommand>(repair, canExecute, *this);
}

void Target::SetPosition(Vector2 position) {
  GameObject().SetWorldPosition(position);
  RaiseFactChanged(Fact::Place);
}

void Target::AddAttackCapability(TargetType type) {
  if (std::find(_attackCapabilities.begin(), _attackCapabilities.end(), type) == _attackCapabilities.end()) {
    _attackCapabilities.push_back(type);
  }
}

void Target::TakeDamage(float damageAmount, ITarget* damageSource, bool ignoreImmuneStatus) {
  if (IsBuildingImmune() && !ignoreImmuneStatus) return;
  _lastDamagedSource = damageSource;
  if (!_healthTracker->CanRemoveHealth(damageAmount)) return;
  // Read before the damage, because leaving full health is what makes repair possible: 100 to 80
  // signals, 80 to 50 doesn't.
  const bool wasFullHealth = IsFullHealth();
  RaiseFactChanged(Fact::Hit);  // tells a guest of the hit before the destruction that it may cause
  _healthTracker->RemoveHealth(damageAmount);
  // After a fatal hit, this runs when InternalDestroy has already been called, so the target's
  // members must outlive that call.
  ReportHit(damageSource);
  if (wasFullHealth) _repairCommand->EmitCanExecuteChanged();
}

void Target::ReportHit(ITarget* source) {
  OnTakeDamage();
  _damaged.Raise({source});
}

void Target::ApplyHealth(float health) {
  const bool wasFull = Health() == maxHealth;
  const bool isFull = health == maxHealth;
  _healthTracker->SetState(HealthTrackerState::Immutable);
  // Raises no HealthGone even at 0, so the destruction waits for ApplyDestroyed.
  _healthTracker->ApplyHealth(health);
  if (isFull != wasFull) _repairCommand->EmitCanExecuteChanged();
}

void Target::Destroy() {
  // Removing the maximum empties whatever health is left, but immutable health refuses it.
  // Building immunity isn't checked.
  if (Health() != 0) _healthTracker->RemoveHealth(_healthTracker->MaxHealth());
}

void Target::EndEvents() {
  _destroyed.End();
  _factChanged.End();
}

void Target::OnHealthGone() {
  OnDestroyed();
  ApplyDestroyed();
}

void Target::ApplyDestroyed() {
  ShowDestroyed();
  RaiseFactChanged(Fact::Destroyed);
  _destroyed.Raise({*this});
  // Comes last, as it may remove the object that the effects and listeners still use.
  InternalDestroy();
}

}  // namespace warfleet::battle
