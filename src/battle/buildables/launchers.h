// The launchers of two ultra weapons. On completion, one fires a nuke at the enemy cruiser, and the other launches a
// satellite that burns the enemy from above.
#pragma once

#include "battle/buildables/building.h"
#include "battle/combat/movement.h"

namespace warfleet::battle {

class INukeStats;
class NukeController;
struct ProjectileActivationArgs;

// The warning wheel on the silo's drum.
class NukeSpinner final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void ShowStep(float deltaTime) override;
  void StartRotating() { _isRotating = true; }
  void StopRotating() { _isRotating = false; }
  SpriteRenderer& Renderer() const { return *_renderer; }

 private:
  float rotateSpeedInDegreesPerS = 45;
  SpriteRenderer* _renderer = nullptr;
  bool _isRotating = false;
};

// One half of the silo's dome, hinged on the rim of the drum.
class SiloHalfController final : public RotatingController {
 public:
  SpriteRenderer& Renderer() const;
};

// When completed, opens its dome and launches its only nuke. The spent silo remains standing.
class NukeLauncherController final : public Building {
 public:
  void AddFields(Fields& fields) override;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) override;
  // Puts a nuke that the host created into the silo.
  void ApplyNuke(NukeController& nuke);

 protected:
  void OnBuildableCompleted() override;
  void ShowCompleted() override;
  void OnDestroyed() override;
  std::vector<SpriteRenderer*> GetInGameRenderers() const override;

 private:
  void CreateNuke();
  ProjectileActivationArgs NukeArgs();
  void LaunchNuke();

  NukeSpinner* _spinner = nullptr;
  SiloHalfController* leftSiloHalf = nullptr;
  SiloHalfController* rightSiloHalf = nullptr;
  const AudioClip* nukeImpactSound = nullptr;
  INukeStats* _nukeStats = nullptr;
  std::unique_ptr<IDamageCapability> _damageCapability;
  NukeController* _launchedNuke = nullptr;
  Subscription _siloOpened;
};

class VuravedivLauncherController final : public SatelliteLauncherController {
 public:
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;

 private:
  std::vector<std::unique_ptr<IDamageCapability>> _satelliteDamage;
};

}  // namespace warfleet::battle
