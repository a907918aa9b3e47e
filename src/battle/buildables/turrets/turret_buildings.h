// Buildings that shoot.
#pragma once

#include "battle/buildables/building.h"

namespace warfleet::battle {

class IAnimation;
class IBarrelWrapper;

// What one kind of turret has of its own: sounds, and the boosts that it listens to.
struct TurretKind {
  const SoundKey* firingSound;
  const PrioritisedSoundKey* completedSound;
  BoostProviders GlobalBoostProviders::*fireRate;
  std::vector<BoostProviders BuildingBuildRateBoostProviders::*> buildRate;
  bool hasSingleSprite = false;
};

class TurretController : public Building {
 public:
  explicit TurretController(const TurretKind& kind) : _kind(kind) {}
  using Building::StaticInitialise;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void ApplyVariantStats(const StatVariant& variant) override;
  bool IsBoostable() const override { return true; }

 protected:
  void ShowCompleted() override;
  void ShowDestroyed() override;
  std::vector<SpriteRenderer*> GetInGameRenderers() const override;
  BoostProviders& TurretFireRateBoostProviders() const override;
  void AddBuildRateBoostProviders(battle::GlobalBoostProviders& global, std::vector<BoostProviders*>& lists) override;
  const PrioritisedSoundKey* ConstructionCompletedSoundKey() const override { return _kind.completedSound; }

 private:
  const TurretKind& _kind;
  IBarrelWrapper* _barrelWrapper = nullptr;
};

class DefenseTurret : public TurretController { using TurretController::TurretController; };
class OffenseTurret : public TurretController { using TurretController::TurretController; };

class AntiAirTurret : public DefenseTurret { public: AntiAirTurret(); protected: explicit AntiAirTurret(const TurretKind& kind) : DefenseTurret(kind) {} };
class UltraCIWS final : public AntiAirTurret { public: UltraCIWS(); };
class AntiShipTurret final : public DefenseTurret { public: AntiShipTurret(); };
class CoastGuard final : public DefenseTurret { public: CoastGuard(); };
class Mortar final : public DefenseTurret { public: Mortar(); };
class SamSite final : public DefenseTurret { public: SamSite(); };
class TeslaCoil final : public DefenseTurret { public: TeslaCoil(); };
class Artillery final : public OffenseTurret { public: Artillery(); };
class Broadsides final : public OffenseTurret { public: Broadsides(); };
class GatlingMortar final : public OffenseTurret { public: GatlingMortar(); };
class IonCannon final : public OffenseTurret { public: IonCannon(); };
class MissileLauncher final : public OffenseTurret { public: MissileLauncher(); };
class MLRS final : public OffenseTurret { public: MLRS(); };
class NovaArtillery final : public OffenseTurret { public: NovaArtillery(); };
class Railgun final : public OffenseTurret { public: Railgun(); };
class RocketLauncherController final : public OffenseTurret { public: RocketLauncherController(); };

}  // namespace warfleet::battle
