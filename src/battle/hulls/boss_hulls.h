// The two bosses. Each hull carries a great ship, which is what is seen, shoots and is shot at; the hull's health
// follows it.
#pragma once

#include "battle/hulls/cruiser.h"

namespace warfleet::battle {

class GreatShip;
class HuntressUnit;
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
  const Picture* SeenSprite() const override;
  const SceneObject& SeenObject() const override;

 protected:
  void FollowUnit();
  void SetFullHealth(float health);  // of both
  GreatShip& Body() const { return *unit; }
  bool IsStarted() const { return started; }

 private:
  SceneObject* parentWrapper = nullptr;
  GreatShip* unit = nullptr;
  HealthBarController* healthBar = nullptr;
  bool started = false;
};

// Her health never rises again: what hits the hull directly counts as well.
class HuntressBoss final : public BossHull {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(const CruiserArgs& args) override;
  void SimulateStep(float deltaTime) override;
  void AdjustStatsByDifficulty(Difficulty difficulty) override;

 private:
  SceneObject* shipBlocker = nullptr;  // moves out of her way when she rears
  ProjectileStats* minigunStats = nullptr;
};

class ManOfWarBoss final : public BossHull {
 public:
  void AddFields(Fields& fields) override;
  void SimulateStep(float deltaTime) override;
  void AdjustStatsByDifficulty(Difficulty difficulty) override;

 private:
  LaserTurretStats* laserTurretStats = nullptr;
};

}  // namespace warfleet::battle
