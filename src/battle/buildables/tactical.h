// Tactical buildings change the battle around them instead of shooting.
#pragma once

#include "battle/buildables/building.h"
#include "battle/hulls/fog.h"

namespace warfleet {
class ParticleSystem;
}

namespace warfleet::battle {

// Speeds up whatever stands on the slots beside it: guns, shields, factories.
class LocalBoosterController final : public Building {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) override;

 protected:
  void ShowCompleted() override;
  void ShowDestroyed() override;

 private:
  float boostMultiplier = 1.5f;
  ParticleSystem* _boosterGlow = nullptr;
  IBoostProvider* _boostProvider = nullptr;
};

// Clears the way for its cruiser's aircraft.
class ControlTowerController final : public Building {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) override;

 protected:
  void OnBuildableCompleted() override;
  void OnDestroyed() override;

 private:
  float boostMultiplier = 1.5f;
  IBoostProvider* _boostProvider = nullptr;
};

// While it stands, fog hides its cruiser, until the enemy looks from above.
class StealthGenerator final : public Building, public virtual IStealthGenerator {};

class SpySatelliteLauncherController final : public SatelliteLauncherController,
                                             public virtual ISpySatelliteLauncher {};

}  // namespace warfleet::battle
