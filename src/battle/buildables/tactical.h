// Tactical buildings, which support, hide or spy instead of shooting.
#pragma once

#include "battle/buildables/building.h"
#include "battle/hulls/fog.h"

namespace warfleet::battle {

// Speeds up the buildings on neighbouring slots, such as guns, shields and factories.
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

// Makes its cruiser's aircraft faster.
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

// While it stands, fog hides its cruiser, unless an enemy spy satellite or spy plane is watching.
class StealthGenerator final : public Building, public virtual IStealthGenerator {};

class SpySatelliteLauncherController final : public SatelliteLauncherController,
                                             public virtual ISpySatelliteLauncher {};

}  // namespace warfleet::battle
