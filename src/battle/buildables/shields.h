// Shields absorb shots and protect the buildings that they cover. A depleted shield recovers by itself.
#pragma once

#include "battle/buildables/building.h"

namespace warfleet {
class Animator;
class ISoundPlayer;
}  // namespace warfleet

namespace warfleet::battle {

class ShieldStats final : public Component, public virtual IBoostable {
 public:
  void AddFields(Fields& fields) override;
  float ShieldRadiusInM() const { return shieldRadiusInM; }
  float ShieldRechargeDelayInS() const { return shieldRechargeDelayInS + shieldRechargeDelayModifier; }
  float ShieldRechargeRatePerS() const {
    return _boostMultiplier * (shieldRechargeRatePerS + shieldRechargeRateModifier);
  }
  float BoostMultiplier() const override { return _boostMultiplier; }
  void SetBoostMultiplier(float multiplier) override { _boostMultiplier = multiplier; }

  // These are added to the template's values, for example by variants.
  float shieldRechargeDelayModifier = 0;
  float shieldRechargeRateModifier = 0;

 private:
  float shieldRadiusInM = 5;
  float shieldRechargeDelayInS = 10;  // from depletion until the shield is up again
  float shieldRechargeRatePerS = 10;
  float _boostMultiplier = 1;
};

enum class ShieldSound { Hit, FullyCharged };

// A target in its own right. A shield without health counts as destroyed, and nothing can hit it. After a delay, it
// comes up again and recharges. Hits don't interrupt recharging.
class Shield : public Target {
 public:
  void AddFields(Fields& fields) override;
  void StaticInitialise(const ILocTable& commonStrings) override;
  void SimulateStep(float deltaTime) override;
  void ShowFrame(float deltaTime) override;
  void OnSwitchedOff() override;

  TargetType GetTargetType() const override { return _targetType; }
  Vector2 Size() const override { return _size; }
  bool IsShield() const override { return true; }
  ShieldStats& Stats() const { return *_stats; }

  // Prepares the shield when its owner enters play on this side. Hits count as hits on a target of the given type.
  virtual void Initialise(Faction faction, IFactoryProvider& factoryProvider, TargetType targetType);
  // Lets a shield cover buildings even while its owner is still under construction.
  void SetIsCovering(bool isCovering) { CoverBuildings(isCovering); }
  // TurnOn activates the shield when its owner is completed. TurnOff deactivates it.
  virtual void TurnOn() { GameObject().SetActive(true); }
  void TurnOff();
  // Applies the variant of the building that carries the shield.
  void ApplyVariantStats(const IBuilding& building);
  // Called by a barrier to adjust its shield's health. Does nothing on a guest, which gets that from the host.
  void MirrorHealth(float health);
  void ShowHit();
  // Not every hit is heard. The host decides which ones are, so that both players hear the same.
  void Sound(ShieldSound sound);
  const Event<ShieldSound>& SoundPlayed() const { return _soundPlayed; }
  void ShowHealth() const;                             // turns on the shield's own health bar
  virtual bool HasHullPerks() const { return false; }  // whether some hulls make it recharge faster
  virtual void SetIsInFog(bool) {}

 protected:
  virtual void FindCoveredBuildings(std::vector<Collider*>& covered) const = 0;
  void FindBuildingsWithin(float reachInM, std::vector<Collider*>& covered) const;
  void OnTakeDamage() override { ShowHit(); }
  void OnDestroyed() override;
  void ShowDestroyed() override;
  void InternalDestroy() override {}
  Collider& GetCollider() const { return *_collider; }
  HealthBarController& HealthBar() const { return *healthBar; }

  SceneObject* visuals = nullptr;

 private:
  void Recharge(float deltaTime);
  void EnableShield();
  void UpdateSounds();
  void CoverBuildings(bool isUp);
  void ListCoveredBuildings();

  HealthBarController* healthBar = nullptr;
  SpriteRenderer* flash = nullptr;  // lights up when the shield is hit
  ShieldStats* _stats = nullptr;
  Collider* _collider = nullptr;
  ISoundPlayer* _soundPlayer = nullptr;
  TargetType _targetType = TargetType::Buildings;
  Vector2 _size;
  float _timeSinceDamageInS = 0;  // since the shield was last depleted; other damage doesn't count
  bool _isHit = false;            // whether the shield was hit since the last step
  bool _wasFull = true;
  double _lastDamageSound = -1;
  Event<ShieldSound> _soundPlayed;
  int shieldUpdateCnt = 0;
  std::vector<ITarget*> _covered, _coveredBefore;

  std::vector<SpriteRenderer*> _films;
  float _brightness = 0;
  float _flashBrightness = 0;
};

// A bubble around a building. It is drawn over everything that stands on the deck.
class ShieldController final : public Shield {
 public:
  void StaticInitialise(const ILocTable& commonStrings) override;
  void Initialise(Faction faction, IFactoryProvider& factoryProvider, TargetType targetType) override;
  void TurnOn() override;
  bool HasHullPerks() const override { return true; }
  void SetIsInFog(bool isInFog) override;  // whether to draw the bubble behind the fog banks

 protected:
  void FindCoveredBuildings(std::vector<Collider*>& covered) const override;
};

// A section of a bubble. Barriers and turtles hold it in front of them.
class SectorShieldController : public Shield {
 public:
  void Initialise(Faction faction, IFactoryProvider& factoryProvider, TargetType targetType) override;

 protected:
  void FindCoveredBuildings(std::vector<Collider*>& covered) const override;

 private:
  float _reachInM = 0;
};

class GrapheneSectorShieldController final : public SectorShieldController {
 public:
  const Event<>& ShieldDepleted() const { return _shieldDepleted; }
  const Event<>& ShieldDamaged() const { return _shieldDamaged; }

 protected:
  void OnTakeDamage() override;
  void InternalDestroy() override { _shieldDepleted.Raise(); }

 private:
  Event<> _shieldDepleted, _shieldDamaged;
};

// A building that carries one shield. Local boosters and the perks of some hulls make the shield recharge faster.
class ShieldGenerator : public Building {
 public:
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void SetIsInFog(bool isInFog) { _shield->SetIsInFog(isInFog); }

 protected:
  void OnActivated(const BuildingActivationArgs& args) override;
  void ShowCompleted() override;
  void ShowDestroyed() override;

 private:
  Shield* _shield = nullptr;
};

// A wall of light that shares its health with its shield: the wall is destroyed when the shield is depleted, and
// repairs restore both.
class GrapheneBarrier final : public ShieldGenerator {
 public:
  void AddFields(Fields& fields) override;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) override;
  bool IsBoostable() const override;

 protected:
  void ShowCompleted() override;

 private:
  bool HasExtendedReach() const;
  void PrepareExtendedReach();
  void OnShieldDamaged();
  void OnHealthChanged();
  Animator* animator = nullptr;
  float rechargeRateWhenCovered = 0;  // added to its shield's recharge rate, only in a match
  float _lastHealth = 0;
  GrapheneSectorShieldController* _shieldController = nullptr;
};

}  // namespace warfleet::battle
