// Buildings that shoot. What distinguishes one kind of turret from another is defined in its template.
#pragma once

#include "battle/buildables/building.h"

namespace warfleet::battle {

class IBarrelWrapper;

class TurretController final : public Building {
 public:
  void AddFields(Fields& fields) override;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void ApplyVariantStats(const StatVariant& variant) override;
  bool IsBoostable() const override { return true; }
  // Returns whether the AI should respond to this turret with defences against rockets.
  bool IsRocketThreat() const { return isRocketThreat; }

 protected:
  void ShowCompleted() override;
  void ShowDestroyed() override;
  std::vector<SpriteRenderer*> GetInGameRenderers() const override;
  BoostProviders& TurretFireRateBoostProviders() const override;

 private:
  Boost fireRateBoost = Boost::None;
  bool isRocketThreat = false;
  IBarrelWrapper* _barrelWrapper = nullptr;
};

}  // namespace warfleet::battle
