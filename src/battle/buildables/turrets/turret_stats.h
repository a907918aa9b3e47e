// The stats of a barrel, and how boosts and variants change them.
#pragma once

#include "battle/buildables/turrets/i_turrets.h"
#include "engine/objects/scene_object.h"

namespace warfleet::battle {

// Fires at a steady pace: all pauses are equally long, so there is no position to advance, and the
// mean rate is simply the fire rate. Subclasses with a more complex cycle override these methods
// together.
class BasicTurretStats : public Component, public virtual IBasicTurretStats {
 public:
  void AddFields(Fields& fields) override;
  // For values that subclasses derive from the fields. Call it after ApplyVariantStats.
  virtual void Initialise() {}
  // Only the first call has an effect.
  void ApplyVariantStats(const StatVariant& variant);
  virtual float MeanFireRateWith(const StatVariant& variant) const;  // only calculates; doesn't apply the variant

  float FireRatePerS() const override { return fireRatePerS; }
  float RangeInM() const override { return rangeInM; }
  float MinRangeInM() const override { return minRangeInM; }
  float MeanFireRatePerS() const override { return fireRatePerS; }
  const std::vector<TargetType>& AttackCapabilities() const override { return attackCapabilities; }
  // A rate of 0.5 gives a pause of 2 seconds.
  float DurationInS() const override { return 1 / fireRatePerS; }
  void MoveToNextDuration() override {}

  float fireRatePerS = 1;
  float rangeInM = 10;
  float minRangeInM = 0;
  std::vector<TargetType> attackCapabilities;

 protected:
  // Reached through ApplyVariantStats, which guards against repetition. An override has to call
  // its base class, or the inherited stats miss the variant.
  virtual void Change(const StatVariant& variant);

 private:
  bool _isAppliedVariant = false;
};

class TurretStats : public BasicTurretStats, public virtual ITurretStats {
 public:
  void AddFields(Fields& fields) override;
  float Accuracy() const override { return accuracy; }
  float TurretRotateSpeedInDegrees() const override { return turretRotateSpeedInDegrees; }
  // Without bursts, each shot stands alone, which matches a burst size of 1.
  bool IsInBurst() const override { return false; }
  int BurstSize() const override { return 1; }

  float accuracy = 1;
  float turretRotateSpeedInDegrees = 60;

 protected:
  void Change(const StatVariant& variant) override;
};

// Several shots close together, then a long pause.
class BurstFireTurretStats final : public TurretStats {
 public:
  void AddFields(Fields& fields) override;
  void Initialise() override;
  float MeanFireRateWith(const StatVariant& variant) const override;
  float MeanFireRatePerS() const override { return _meanFireRatePerS; }
  // Index 0 selects the long pause, which depends on the basic fire rate; any other index selects
  // a short one.
  float DurationInS() const override { return _queryIndex != 0 ? _shortDurationInS : 1 / fireRatePerS; }
  // FireIntervalManager advances this after a shot and before it waits. With a burst of 3, the
  // shots move the index to 1, 2 and 0, so the pauses are short, short and long.
  void MoveToNextDuration() override { _queryIndex = (_queryIndex + 1) % burstSize; }
  // True from the first shot of a burst until its last one has been fired; false before the first
  // shot.
  bool IsInBurst() const override { return _queryIndex != 0; }
  int BurstSize() const override { return burstSize; }

  float burstFireRatePerS = 5;
  int burstSize = 3;

 protected:
  void Change(const StatVariant& variant) override;

 private:
  // This and the mean rate are only defaults until Initialise calculates them from the fields.
  float _shortDurationInS = 0.2f;
  float _meanFireRatePerS = 1;
  int _queryIndex = 0;
};

// Damage is given per second of firing rather than per shot. The fire rate sets only the pause
// after the beam: with a rate of 0.5 and a duration of 2, the laser fires for 2 seconds and then
// waits for 2.
class LaserTurretStats final : public TurretStats {
 public:
  void AddFields(Fields& fields) override;
  float damagePerS = 50;
  float laserDurationInS = 2;

 protected:
  void Change(const StatVariant& variant) override;
};

// The stats that a barrel uses: its own until the barrel is initialised, and boosted ones from then on.
class TurretStatsWrapper final : public ITurretStats {
 public:
  explicit TurretStatsWrapper(ITurretStats& turretStats) : _turretStats(&turretStats) {}
  // Whoever holds a reference to the wrapper gets the new stats without being told. The wrapper
  // doesn't own them, so they have to outlive its use.
  void SetTurretStats(ITurretStats& turretStats) { _turretStats = &turretStats; }
  float FireRatePerS() const override { return _turretStats->FireRatePerS(); }
  float RangeInM() const override { return _turretStats->RangeInM(); }
  float MinRangeInM() const override { return _turretStats->MinRangeInM(); }
  float MeanFireRatePerS() const override { return _turretStats->MeanFireRatePerS(); }
  const std::vector<TargetType>& AttackCapabilities() const override { return _turretStats->AttackCapabilities(); }
  float DurationInS() const override { return _turretStats->DurationInS(); }
  void MoveToNextDuration() override { _turretStats->MoveToNextDuration(); }
  float Accuracy() const override { return _turretStats->Accuracy(); }
  float TurretRotateSpeedInDegrees() const override { return _turretStats->TurretRotateSpeedInDegrees(); }
  bool IsInBurst() const override { return _turretStats->IsInBurst(); }
  int BurstSize() const override { return _turretStats->BurstSize(); }
  // Does nothing while the wrapper still points to the barrel's own stats, which listen to no
  // boosts.
  void DisposeManagedState() override { _turretStats->DisposeManagedState(); }

 private:
  ITurretStats* _turretStats;
};

// Keeps its own list of target types, which is fixed at construction, while the damage can be
// replaced later. A holder of the interface sees the new damage at its next call.
class DamageCapability final : public IDamageCapability {
 public:
  DamageCapability(float damagePerS, std::vector<TargetType> attackCapabilities)
      : _damagePerS(damagePerS), _attackCapabilities(std::move(attackCapabilities)) {}
  float DamagePerS() const override { return _damagePerS; }
  void SetDamagePerS(float damagePerS) { _damagePerS = damagePerS; }
  const std::vector<TargetType>& AttackCapabilities() const override { return _attackCapabilities; }

 private:
  float _damagePerS;
  const std::vector<TargetType> _attackCapabilities;
};

}  // namespace warfleet::battle
