// Turtles: slow ships that hold a section of a shield in front of them.
#pragma once

#include "battle/buildables/units/ships.h"

namespace warfleet::battle {

class SectorShieldController;

class TurtleController final : public ShipController {
 public:
  void AddFields(Fields& fields) override;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void ApplyUnfolding() override;
  // Replaces the distance that ShipController derives from the guns, so neither the deciding gun
  // nor extraDistanceInM affects the range in which a turtle looks for targets.
  float OptimalArmamentRangeInM() const override { return armamentRange; }

 protected:
  void OnBuildableCompleted() override;
  void OnUpdate(float deltaTime) override;
  void ShowConstruction() override;
  void ShowCompleted() override;
  void OnLifeEnded() override;

 private:
  float TimeSinceBeatInS() const;
  float armamentRange = 10;
  SectorShieldController* _shield = nullptr;
  Animator* _animator = nullptr;
  // Falls back to 0 whenever the turtle moves or isn't completed, so short halts don't add up.
  float _timeSinceStopInS = 0;
};

}  // namespace warfleet::battle
