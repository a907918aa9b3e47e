// Two great weapons that act as soon as they stand: a nuke for the enemy cruiser, and a burning eye above it.
#pragma once

#include "battle/buildables/building.h"
#include "battle/combat/movement.h"

namespace warfleet::battle {

class INukeStats;
class NukeController;
struct ProjectileActivationArgs;

// The warning wheel on the drum. It turns while it is told to.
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

// Half of the silo's dome, hinged on the rim of the drum.
class SiloHalfController final : public RotatingController {
 public:
  SpriteRenderer& Renderer() const;
};

// Opens its dome, sends off its one nuke, and is a ruin of concrete from then on.
class NukeLauncherController final : public Building {
 public:
  void AddFields(Fields& fields) override;
  using Building::StaticInitialise;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) override;
  // Stands a nuke in the drum that another device has made.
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
  using SatelliteLauncherController::StaticInitialise;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;

 private:
  std::vector<std::unique_ptr<IDamageCapability>> _satelliteDamage;
};

}  // namespace warfleet::battle
