// Shields swallow what is shot at them and keep harm from the buildings they cover. A broken one comes back by itself.
#pragma once

#include "battle/buildables/building.h"

namespace warfleet {
class Animator;
class Collider;
class CircleCollider;
class ISoundPlayer;
class SpriteRenderer;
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

  // What a variant adds.
  float shieldRechargeDelayModifier = 0;
  float shieldRechargeRateModifier = 0;

 private:
  float shieldRadiusInM = 5;
  float shieldRechargeDelayInS = 10;  // from its breaking until it stands again
  float shieldRechargeRatePerS = 10;
  float _boostMultiplier = 1;
};

enum class ShieldSound { Hit, FullyCharged };
inline const char* NamesOf(ShieldSound) { return "Hit FullyCharged"; }

// A target of its own. Without health it is not destroyed but down: nothing hits it, and after a while it stands again
// and fills up. Hits do not keep it from filling.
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

  // Before its owner is finished.
  void CoverBeforehand(bool isUp) { CoverBuildings(isUp); }
  // Its owner is finished, and begins or ends its work.
  virtual void PutUp() { GameObject().SetActive(true); }
  void TakeAway();
  // Of the variant that the building has.
  void ApplyVariantStats(const IBuilding& building);
  // For the barrier, whose health is its shield's. A guest hears of both from his host.
  void MirrorHealth(float health);
  void ShowHit();
  // Of many hits some are heard. Which ones is decided once, for both players.
  void Sound(ShieldSound sound);
  const Event<ShieldSound>& Sounded() const { return _sounded; }
  void ShowHealth() const;  // a bar of its own

 protected:
  void Initialise(Faction faction, ISoundPlayer& soundPlayer, TargetType targetType);
  virtual void FindCoveredBuildings(std::vector<Collider*>& covered) const = 0;
  void FindBuildingsWithin(float reachInM, std::vector<Collider*>& covered) const;
  void OnTakeDamage() override;
  void OnDestroyed() override;
  void ShowDestroyed() override;
  void InternalDestroy() override {}
  Collider& GetCollider() const { return *_collider; }
  HealthBarController& HealthBar() const { return *healthBar; }

  SceneObject* visuals = nullptr;

 private:
  void EnableShield();
  void DecideWhatIsHeard();
  void CoverBuildings(bool isUp);

  HealthBarController* healthBar = nullptr;
  SpriteRenderer* flash = nullptr;  // lights up when it is hit
  ShieldStats* _stats = nullptr;
  Collider* _collider = nullptr;
  ISoundPlayer* _soundPlayer = nullptr;
  TargetType _targetType = TargetType::Buildings;
  Vector2 _size;
  float _timeSinceDamageInS = 0;
  bool _isHit = false;  // since the last step
  bool _wasFull = true;
  double _lastDamageSound = -1;
  Event<ShieldSound> _sounded;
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
  void Initialise(Faction faction, ISoundPlayer& soundPlayer);
  void PutUp() override;
  void StandInFog(bool isInFog);  // behind its banks

 protected:
  void FindCoveredBuildings(std::vector<Collider*>& covered) const override;
};

// A part of a bubble, held out in front: by the barrier, and by turtles.
class SectorShieldController : public Shield {
 public:
  void Initialise(Faction faction, IFactoryProvider& factoryProvider, TargetType targetType);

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

// A building that carries one shield. Boosters beside it make the shield fill faster, and so do some hulls.
class ShieldGenerator : public Building {
 public:
  using Building::StaticInitialise;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void StandInFog(bool isInFog);

 protected:
  void OnActivated(const BuildingActivationArgs& args) override;
  void ShowCompleted() override;
  void ShowDestroyed() override;

 private:
  Shield* _shield = nullptr;
};

// A wall of light. It is as healthy as its light: it falls when that breaks, and drones who mend it mend both.
class GrapheneBarrier final : public ShieldGenerator {
 public:
  void AddFields(Fields& fields) override;
  using ShieldGenerator::StaticInitialise;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) override;
  bool IsBoostable() const override;

 protected:
  void ShowCompleted() override;

 private:
  bool ReachesFar() const;
  void OnShieldDamaged();
  void OnHealthChanged();
  Animator* animator = nullptr;
  float rechargeRateWhenCovered = 0;  // of its light, between two players
  float _lastHealth = 0;
  GrapheneSectorShieldController* _shieldController = nullptr;
};

}  // namespace warfleet::battle
