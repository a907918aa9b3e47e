// The two bosses. Each hull carries a great ship, which is drawn, shoots and takes hits in place of the hull. The
// hull's health follows the ship's.
#pragma once

#include "battle/hulls/cruiser.h"

namespace warfleet::battle {

class GreatShip;
class LaserTurretStats;
class ProjectileStats;

class BossHull : public Cruiser {
 public:
  void AddFields(Fields& fields) override;
  void StaticInitialise(const ILocTable& commonStrings) override;
  void Initialise(const CruiserArgs& args) override;
  void MakeInvincible() override;
  void MakeDamagable() override;
  void SetColor(Colour colour) override;
  const Picture* VisibleSprite() const override;
  const SceneObject& VisibleObject() const override;

 protected:
  void CopyUnitHealth();
  void SetFullHealth(float health);  // of the hull and the ship
  GreatShip& Body() const { return *unit; }
  bool IsUnitActive() const { return isUnitActive; }

 private:
  SceneObject* parentWrapper = nullptr;
  GreatShip* unit = nullptr;
  HealthBarController* healthBar = nullptr;
  bool isUnitActive = false;
};

// The hull's health is lowered to the great ship's, but never raised, which would undo direct hits on the hull.
class HuntressBoss final : public BossHull {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const CruiserArgs& args) override;
  void SimulateStep(float deltaTime) override;
  void AdjustStatsByDifficulty(Difficulty difficulty) override;

 private:
  struct Strength {
    float health;
    float damageFactor = 1;  // for the minigun
  };
  void Apply(const Strength& strength);
  SceneObject* shipBlocker = nullptr;  // moves aft when the Huntress rears up, which lets enemy ships come closer
  ProjectileStats* minigunStats = nullptr;
};

class ManOfWarBoss final : public BossHull {
 public:
  void AddFields(Fields& fields) override;
  void SimulateStep(float deltaTime) override;
  void AdjustStatsByDifficulty(Difficulty difficulty) override;

 private:
  // Factors for the template's stats.
  struct Strength {
    float health = 1, fireRate = 1, damage = 1;
  };
  void Apply(const Strength& strength);
  LaserTurretStats* laserTurretStats = nullptr;
};

}  // namespace warfleet::battle
