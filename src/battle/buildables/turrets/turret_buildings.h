// Buildings that shoot. What one kind of turret has of its own stands in its template.
#pragma once

#include "battle/buildables/building.h"

namespace warfleet::battle {

class IBarrelWrapper;

class TurretController final : public Building {
 public:
  void AddFields(Fields& fields) override;
  using Building::StaticInitialise;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void ApplyVariantStats(const StatVariant& variant) override;
  bool IsBoostable() const override { return true; }
  // The computer answers it with what shoots down rockets.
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
