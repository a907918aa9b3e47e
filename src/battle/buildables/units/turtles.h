// Turtles: slow ships with a piece of shield held out in front of them.
#pragma once

#include "battle/buildables/units/ships.h"

namespace warfleet::battle {

class SectorShieldController;

class TurtleController : public ShipController {
 public:
  using ShipController::ShipController;
  void AddFields(Fields& fields) override;
  using ShipController::StaticInitialise;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  float OptimalArmamentRangeInM() const override { return armamentRange; }

 protected:
  void ShowCompleted() override;
  void OnLifeEnded() override;

 private:
  float armamentRange = 10;
  SectorShieldController* _shield = nullptr;
};

class RocketTurtleController final : public TurtleController { public: RocketTurtleController(); };

// It shoots at aircraft only, so it may be told to halt before the enemy cruiser instead of running up to it.
class FlakTurtleController final : public TurtleController {
 public:
  FlakTurtleController();
  void AddFields(Fields& fields) override;
  bool KeepDistanceFromEnemyCruiser() const override { return keepDistanceFromEnemyCruiser; }

 private:
  bool keepDistanceFromEnemyCruiser = false;
};

}  // namespace warfleet::battle
