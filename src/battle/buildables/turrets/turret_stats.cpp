/*
 * Turns the stats of a template into those that a barrel fires with, in two layers. A variant
 * changes the fields for good: ApplyVariantStats lets it through once, and each Change handles its
 * base class before its own fields. Initialise has to follow, because burst stats cache values
 * derived from the fields. Boosts are the second layer: the factory wraps the stats in an object
 * that applies multipliers whenever it is asked and leaves the fields alone, so that boosts can
 * come and go during a battle.
 */
#include "battle/buildables/turrets/turret_stats.h"

#include "battle/assembly.h"
#include "battle/buildables/stat_variant.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<TurretStats, BurstFireTurretStats, LaserTurretStats> registered;

constexpr float FallbackRate = 0.1f;
// Pauses are calculated as 1 / rate, so a rate of zero or less must not get through. The fallback
// of 0.1 gives a pause of ten seconds.
static float PositiveOr(float fallback, float value) { return value <= 0 ? fallback : value; }

void BasicTurretStats::AddFields(Fields& fields) {
  fields.Add("fireRatePerS", fireRatePerS).Within(0.01, 100);
  fields.Add("rangeInM", rangeInM).Within(0.1, 500);
  fields.Add("minRangeInM", minRangeInM).Within(0, 500);
  fields.Add("attackCapabilities", attackCapabilities);
}

void BasicTurretStats::ApplyVariantStats(const StatVariant& variant) {
  // The flag is set before the change and stays set. A second pass would compound the factors: a
  // range of 10 with a factor of 1.5 would become 22.5 instead of 15.
  if (!std::exchange(_isAppliedVariant, true)) Change(variant);
}

float BasicTurretStats::MeanFireRateWith(const StatVariant& variant) const {
  // Uses the same formula as Change, so that a preview agrees with the rate after the variant is
  // applied. Keep the two in step.
  return PositiveOr(FallbackRate, fireRatePerS * variant.fire_rate);
}

void BasicTurretStats::Change(const StatVariant& variant) {
  rangeInM *= variant.range;
  minRangeInM += variant.min_range;
  fireRatePerS = PositiveOr(FallbackRate, fireRatePerS * variant.fire_rate);
  // Comes last, because both ranges may have changed. If the range stays 10 while the minimum
  // rises from 8 to 12, the range becomes 12 and isn't below the minimum.
  rangeInM = std::max(rangeInM, minRangeInM);
}

void TurretStats::AddFields(Fields& fields) {
  BasicTurretStats::AddFields(fields);
  fields.Add("accuracy", accuracy).Within(0.05, 1);
  fields.Add("turretRotateSpeedInDegrees", turretRotateSpeedInDegrees).Within(0.1, 10000);
}

void TurretStats::Change(const StatVariant& variant) {
  BasicTurretStats::Change(variant);
  // Accuracy and rotation speed are changed by addition, unlike the fire rate and the range. An
  // accuracy of 0.9 with a bonus of 0.3 ends at 1.
  accuracy = Clamp(accuracy + variant.accuracy, 0, 1);
  turretRotateSpeedInDegrees = PositiveOr(FallbackRate, turretRotateSpeedInDegrees + variant.rotate_speed);
}

void BurstFireTurretStats::AddFields(Fields& fields) {
  TurretStats::AddFields(fields);
  fields.Add("burstFireRatePerS", burstFireRatePerS).Within(0.1, 200);
  fields.Add("burstSize", burstSize).Within(1, 1000);
}

// Caches what the getters return, so it has to run after a variant is applied; otherwise the short
// pause and the mean rate would still be the old ones. Resetting the index makes the next shot the
// first of a full burst.
void BurstFireTurretStats::Initialise() {
  _shortDurationInS = 1 / burstFireRatePerS;
  // The fields already contain an applied variant, so a default one is passed here rather than the
  // same one again.
  _meanFireRatePerS = MeanFireRateWith({});
  _queryIndex = 0;
}

// A burst of n shots is followed by one long pause and contains n - 1 short ones.
float BurstFireTurretStats::MeanFireRateWith(const StatVariant& variant) const {
  // With 3 shots, 5 per second within a burst and a basic rate of 1, the pauses add up to 1 + 2 /
  // 5 = 1.4 seconds, which gives about 2.14 shots per second. With a single shot, the short pauses
  // vanish and the basic rate remains.
  const int shots = std::max(1, burstSize + variant.burst_size);
  const float rateInBurst = PositiveOr(FallbackRate, burstFireRatePerS + variant.burst_fire_rate);
  const float longPauseInS = 1 / TurretStats::MeanFireRateWith(variant);
  const float shortPausesInS = (shots - 1) / rateInBurst;
  return shots / (longPauseInS + shortPausesInS);
}

void BurstFireTurretStats::Change(const StatVariant& variant) {
  TurretStats::Change(variant);
  burstFireRatePerS = PositiveOr(FallbackRate, burstFireRatePerS + variant.burst_fire_rate);
  // At least one shot must remain, because MoveToNextDuration takes the index modulo burstSize.
  burstSize = std::max(1, burstSize + variant.burst_size);
}

void LaserTurretStats::AddFields(Fields& fields) {
  TurretStats::AddFields(fields);
  fields.Add("damagePerS", damagePerS).Within(0, 100000);
  fields.Add("laserDurationInS", laserDurationInS).Within(0.05, 100);
}

void LaserTurretStats::Change(const StatVariant& variant) {
  TurretStats::Change(variant);
  // The factor applies before the flat bonus: 50 with a factor of 1.2 and a bonus of 10 becomes
  // 70, not 72.
  damagePerS = damagePerS * variant.damage + variant.damagePerS;
  laserDurationInS += variant.laser_duration;
}

namespace {

// Boosts to the fire rate shorten every pause of the cycle. Accuracy has its own boosts.
class BoostedTurretStats final : public ITurretStats {
 public:
  BoostedTurretStats(ITurretStats& baseStats, IBoostFactory& boostFactory, BoostProviders& localBoostProviders,
                     BoostProviders& globalFireRateBoostProviders, BoostProviders& accuracyBoostProviders)
      : _baseStats(baseStats),
        _fireRate(boostFactory.CreateBoostable()),
        _accuracy(boostFactory.CreateBoostable()),
        _fireRateGroup(boostFactory.CreateBoostableGroup()),
        _accuracyGroup(boostFactory.CreateBoostableGroup()) {
    _fireRateGroup.AddBoostable(_fireRate);
    _fireRateGroup.AddBoostProvidersList(globalFireRateBoostProviders);
    // Local providers feed only the fire rate; accuracy depends on its global list alone.
    _fireRateGroup.AddBoostProvidersList(localBoostProviders);
    _accuracyGroup.AddBoostable(_accuracy);
    _accuracyGroup.AddBoostProvidersList(accuracyBoostProviders);
  }
  float FireRatePerS() const override { return _fireRate.BoostMultiplier() * _baseStats.FireRatePerS(); }
  float MeanFireRatePerS() const override { return _fireRate.BoostMultiplier() * _baseStats.MeanFireRatePerS(); }
  // Divides where the rates multiply: a multiplier of 2 turns a pause of 1 second into 0.5.
  // FireIntervalManager asks again in each tick, so a changed multiplier also affects a pause that
  // has already begun.
  float DurationInS() const override { return _baseStats.DurationInS() / _fireRate.BoostMultiplier(); }
  // The position within a burst is kept in the base stats, so boosting doesn't restart a burst.
  void MoveToNextDuration() override { _baseStats.MoveToNextDuration(); }
  float RangeInM() const override { return _baseStats.RangeInM(); }
  float MinRangeInM() const override { return _baseStats.MinRangeInM(); }
  const std::vector<TargetType>& AttackCapabilities() const override { return _baseStats.AttackCapabilities(); }
  // Clamped after the boost, so 0.8 with a multiplier of 1.5 counts as 1.
  float Accuracy() const override { return Clamp(_accuracy.BoostMultiplier() * _baseStats.Accuracy(), 0, 1); }
  float TurretRotateSpeedInDegrees() const override { return _baseStats.TurretRotateSpeedInDegrees(); }
  bool IsInBurst() const override { return _baseStats.IsInBurst(); }
  int BurstSize() const override { return _baseStats.BurstSize(); }
  void DisposeManagedState() override {
    _fireRateGroup.CleanUp();
    _accuracyGroup.CleanUp();
  }

 private:
  ITurretStats& _baseStats;
  IBoostable& _fireRate;
  IBoostable& _accuracy;
  IBoostableGroup& _fireRateGroup;
  IBoostableGroup& _accuracyGroup;
};

class TurretStatsFactory final : public ITurretStatsFactory {
 public:
  TurretStatsFactory(Scene& scene, IBoostFactory& boostFactory, GlobalBoostProviders& global)
      : _scene(scene), _boostFactory(boostFactory), _global(global) {}
  ITurretStats& CreateBoostedTurretStats(ITurretStats& baseStats, BoostProviders& local,
                                         BoostProviders& globalFireRate) override {
    return _scene.Make<BoostedTurretStats>(baseStats, _boostFactory, local, globalFireRate,
                                           _global.TurretAccuracyBoostProviders);
  }

 private:
  Scene& _scene;
  IBoostFactory& _boostFactory;
  GlobalBoostProviders& _global;
};

}  // namespace

ITurretStatsFactory* MakeTurretStatsFactory(Scene& scene, IBoostFactory& boostFactory, GlobalBoostProviders& global) {
  return &scene.Make<TurretStatsFactory>(scene, boostFactory, global);
}

}  // namespace warfleet::battle
