// The common base of aircraft: patrolling, turning towards the viewer when slow, ramming, and crashing.
#pragma once

#include "battle/buildables/units/unit.h"
#include "battle/combat/i_movement.h"
#include "battle/combat/i_targeting.h"

namespace warfleet {
class DrawnAside;
}  // namespace warfleet

namespace warfleet::battle {

class AircraftProvider;
class KamikazeController;
class ParticleSystemGroup;

// Hovers during construction, then patrols until its subclass steers it elsewhere. Each aircraft has its own top speed,
// which differs slightly from the template's and stays the same when the pool reuses the aircraft.
class AircraftController : public Unit, public virtual IVelocityProvider {
 public:
  void AddFields(Fields& fields) override;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) override;
  void Activate(const BuildableActivationArgs& args) override;
  void ShowStep(float deltaTime) override;
  void ShowFrame(float deltaTime) override;

  TargetType GetTargetType() const override { return TargetType::Aircraft; }
  Vector2 Velocity() const override;
  // Returns the top speed with all boosts. A guest doesn't know the boosts and receives this speed from the host.
  float VelocityInMPerS() const override;
  void ApplyTopSpeed(float speedInMPerS) { _fuzziedMaxVelocityInMPerS = speedInMPerS; }

  // Rams the target, which turns the aircraft's health into damage. An aircraft of the target's own side changes sides.
  void Kamikaze(ITarget& kamikazeTarget);
  bool IsInKamikazeMode() const;

  // Show a decision of the local rules or of the host: that the aircraft starts to ram targets for this side, or that
  // it has just hit one.
  void ApplyRamming(Faction faction);
  void ApplyRamExplosion();

 protected:
  virtual std::vector<PatrolPoint> GetPatrolPoints() = 0;
  virtual float PatrollingVelocityMultiplier() const { return 1; }
  virtual float PositionEqualityMarginInM() const { return 0.5f; }
  virtual void OnBoostChanged() {}
  // Releases targets and guns. Called when the aircraft starts to ram, and when its life ends.
  virtual void CleanUp() {}

  void OnBuildableCompleted() override;
  void ShowCompleted() override;
  void OnFixedUpdate(float deltaTime) override;
  void OnLifeEnded() override;
  using Unit::AddBuildRateBoostProviders;
  void AddBuildRateBoostProviders(battle::GlobalBoostProviders& global) override;
  bool ShowSmokeWhenDestroyed() const override { return true; }
  bool ShouldShowDeathEffects() const override { return Unit::ShouldShowDeathEffects() && !IsInKamikazeMode(); }
  void ShowDeathEffects() override;
  void ShowDestroyed() override;
  void Deactivate() override;

  // Null makes the aircraft hover.
  void SetActiveMovementController(IMovementController* controller);
  void Patrol() { SetActiveMovementController(_patrollingMovementController); }
  battle::AircraftProvider& AircraftProvider() const;
  static std::vector<PatrolPoint> ProcessPatrolPoints(std::span<const Vector2> positions,
                                                      std::function<void()> onFirstReached = {});
  float CruisingAltitudeInM() const { return cruisingAltitudeInM; }
  DrawnAside* Aside() const { return _drawnAside; }  // null: always drawn at its real position
  // Points the nose in the direction of flight and keeps the aircraft the right way up. Does nothing while it hovers.
  virtual void FaceVelocityDirection();
  // Returns the aircraft's offset from a target that it shares with others, so that they don't all meet at one point.
  Vector2 PlaceInFormation() const { return _placeInFormation; }

 private:
  // Child objects that stick out of the drawing, such as guns, trails and chimneys.
  struct Fitting {
    SceneObject* object;
    float x;
  };
  void ForgetLastLife();
  void ShowSprite(size_t index);

  enum class Fall { None, ThroughAir, ThroughWater, Ended };
  void ContinueFall(float deltaTime);
  void DrawFallAside(float y, float surfaceY);
  void TurnIntoFall(float deltaTime);
  void OnHitWater();
  void HoldSplash();
  void OnHitSeabed();

  float cruisingAltitudeInM = 15;
  float seabedParkTimeInS = 10;
  Vector2 heightsInCrowd{0, 1};  // see Airspace::Enter
  KamikazeController* _kamikazeController = nullptr;
  ParticleSystemGroup* _splash = nullptr;
  float _splashX = 0;
  AudioSource* _splashSound = nullptr;
  Collider* _collider = nullptr;

  DrawnAside* _drawnAside = nullptr;
  SpriteRenderer* _spriteRenderer = nullptr;
  const Picture* _sideView = nullptr;
  std::vector<const Picture*> _sprites;  // from the front view (hovering) to the side view (full speed)
  std::vector<Fitting> _fittings;

  IBoostable* _velocityBoostable = nullptr;
  float _fuzziedMaxVelocityInMPerS = 0;
  Vector2 _placeInFormation;
  Subscription _boostChanged, _directionChanged;
  IMovementController* _patrollingMovementController = nullptr;
  IMovementController* _activeMovementController = nullptr;
  Fall _fall = Fall::None;
  float _fallStartY = 0;
  Vector2 _drawnOffsetAtFallStart;
};

// Attached to a child object of every aircraft, together with a trigger. Active while the aircraft rams.
class KamikazeController final : public Component {
 public:
  void Initialise(AircraftController& parentAircraft, IFactoryProvider& factoryProvider, ITarget& target);
  void OnTriggerEnter(Collider& other) override;
  void SimulateStep(float deltaTime) override;
  void OnSwitchedOff() override;

 private:
  float Hit(const ITarget& target);
  void PayForHit(float dealtDamage);

  AircraftController* _parentAircraft = nullptr;
  ITargetFilter* _targetFilter = nullptr;
  ITarget* _targetToDamage = nullptr;
  float _remainingPotentialDamage = 0;
  Subscription _initialTargetDestroyed;
};

}  // namespace warfleet::battle
