// What all aircraft share: they patrol, turn towards us as they slow down, ram what they are sent at, and fall.
#pragma once

#include "battle/buildables/units/unit.h"
#include "battle/combat/i_movement.h"
#include "battle/combat/i_targeting.h"

namespace warfleet {
class AudioSource;
class Collider;
class DrawnAside;
}  // namespace warfleet

namespace warfleet::battle {

class AircraftProvider;
class KamikazeController;
class ParticleSystemGroup;

// While it is built it stands still in the air; then it patrols, until its kind finds something better to do. Each has
// a top speed of its own, a little more or less than its template says, for all its lives.
class AircraftController : public Unit, public virtual IVelocityProvider {
 public:
  void AddFields(Fields& fields) override;
  using Unit::StaticInitialise;
  void StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) override;
  void Initialise(IUIManager& uiManager, IFactoryProvider& factoryProvider) override;
  void Activate(const BuildableActivationArgs& args) override;
  void ShowStep(float deltaTime) override;
  void ShowFrame(float deltaTime) override;

  TargetType GetTargetType() const override { return TargetType::Aircraft; }
  Vector2 Velocity() const override;
  // Its top speed, with all boosts. A guest, who knows of no boosts, is told the whole.
  float VelocityInMPerS() const override;
  void ApplyTopSpeed(float speedInMPerS) { _fuzziedMaxVelocityInMPerS = speedInMPerS; }

  // Flies into the target and spends its own health as damage. It fights for the side that wants this target gone.
  void Kamikaze(ITarget& kamikazeTarget);
  bool IsInKamikazeMode() const;

  // What is seen of it, whoever decided it: the side that a rammer fights for, each of its hits, and its unfolding
  // parts.
  void ApplyRamming(Faction faction);
  void ApplyRam();

 protected:
  virtual std::vector<PatrolPoint> GetPatrolPoints() = 0;
  virtual float PatrollingVelocityMultiplier() const { return 1; }
  virtual float PositionEqualityMarginInM() const { return 0.5f; }
  virtual void OnBoostChanged() {}
  // Lets go of targets and guns: when it dives at its last target, and at the latest when it dies.
  virtual void CleanUp() {}

  void OnBuildableCompleted() override;
  void ShowCompleted() override;
  void OnFixedUpdate(float deltaTime) override;
  void OnLifeEnded() override;
  using Unit::AddBuildRateBoostProviders;
  void AddBuildRateBoostProviders(battle::GlobalBoostProviders& global, std::vector<BoostProviders*>& lists) override;
  bool ShowSmokeWhenDestroyed() const override { return true; }
  bool ShouldShowDeathEffects() const override { return Unit::ShouldShowDeathEffects() && !IsInKamikazeMode(); }
  void ShowDeathEffects() override;
  void ShowDestroyed() override;
  void Deactivate() override;

  // None: it stands still.
  void SetActiveMovementController(IMovementController* controller);
  void Patrol() { SetActiveMovementController(_patrollingMovementController); }
  battle::AircraftProvider& AircraftProvider() const;
  static std::vector<PatrolPoint> ProcessPatrolPoints(std::span<const Vector2> positions,
                                                      std::function<void()> onFirstReached = {});
  float CruisingAltitudeInM() const { return cruisingAltitudeInM; }
  DrawnAside* Aside() const { return _aside; }  // none: it is always drawn where it is
  // Nose first, the right way up. Standing still, it stays as it was.
  virtual void FaceVelocityDirection();
  // Where it flies when others are after the same target, so that they do not all meet in one point.
  Vector2 PlaceInFormation() const { return _placeInFormation; }

 private:
  // What sticks out of the drawing: guns, trails, chimneys.
  struct Fitting {
    SceneObject* object;
    float x;
  };
  void ShowSprite(size_t index);

  enum class Fall { None, ThroughAir, ThroughWater, Ended };
  void FallOn(float deltaTime);
  void TurnIntoFall(float deltaTime);
  void OnHitSeabed();

  float cruisingAltitudeInM = 15;
  float seabedParkTimeInS = 10;
  Vector2 heightsInCrowd{0, 1};  // see Airspace
  KamikazeController* _kamikazeController = nullptr;
  ParticleSystemGroup* _splash = nullptr;
  float _splashX = 0;
  AudioSource* _splashSound = nullptr;
  Collider* _collider = nullptr;

  DrawnAside* _aside = nullptr;
  SpriteRenderer* _spriteRenderer = nullptr;
  const Picture* _sideView = nullptr;
  std::vector<const Picture*> _sprites;  // from standing still, seen from ahead, to full speed, seen from the side
  std::vector<Fitting> _fittings;

  IBoostable* _velocityBoostable = nullptr;
  float _fuzziedMaxVelocityInMPerS = 0;
  Vector2 _placeInFormation;
  Subscription _boostChanged, _directionChanged;
  IMovementController* _patrollingMovementController = nullptr;
  IMovementController* _activeMovementController = nullptr;
  Fall _fall = Fall::None;
  float _fallsFrom = 0;
  Vector2 _fallsFromAside;
};

// On a child of every aircraft, with a trigger of its own; active while the aircraft rams.
class KamikazeController final : public Component {
 public:
  void Initialise(AircraftController& parentAircraft, IFactoryProvider& factoryProvider, ITarget& target);
  void OnTriggerEnter(Collider& other) override;
  void SimulateStep(float deltaTime) override;
  void OnSwitchedOff() override;

 private:
  AircraftController* _parentAircraft = nullptr;
  ITargetFilter* _targetFilter = nullptr;
  ITarget* _targetToDamage = nullptr;
  float _remainingPotentialDamage = 0;
  Subscription _initialTargetDestroyed;
};

}  // namespace warfleet::battle
