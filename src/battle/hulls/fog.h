// Fog hides the buildings of a cruiser with a stealth generator, unless the enemy has a spy satellite or a spy plane.
#pragma once

#include "battle/hulls/i_cruiser.h"
#include "engine/objects/scene_object.h"

namespace warfleet::battle {

enum class FogStrength { Weak, Strong };

// Draws the banks of a fog. They roll in when the fog rises. When it lifts, they part in the middle and sink back.
class FogBanks final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void Follow(const SceneObject& fog);
  // While there is fog, cools the colours of the cruiser and its buildings, and draws its shields behind the banks.
  void Tint(ICruiser& cruiser) { _tinted = &cruiser; }
  // Returns the fraction of a low sun's light that the fog blocks above the sea at x.
  static float ShadeAt(const Scene& scene, float x);
  static void SetLight(const Scene& scene, const Colour& light);  // sets the sky's light for all fog of a scene
  void ShowFrame(float deltaTime) override;
  void BeforeDraw(Painter& painter) const override;

 private:
  struct Bank {
    SceneObject* object;
    Vector2 at, scale;
    float height;  // from the bank's position to the top of its picture
  };
  void ShowBanks();
  void ShowBank(const Bank& bank, float nearness, float time) const;
  void ShowTint() const;
  float _drift = 0.9f;  // metres to either side
  const SceneObject* _fog = nullptr;
  ICruiser* _tinted = nullptr;
  std::vector<Bank> _banks;
  float _density = 0;
  Colour _light;
};

// This component's object is active while there is fog. The banks stay visible for a moment longer.
class FogOfWar final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(FogStrength fogStrength, ICruiser* cruiser = nullptr);

 private:
  FogBanks* _weakFog = nullptr;
  FogBanks* _behindWeakFog = nullptr;
  FogBanks* _strongFog = nullptr;
};

// Buildings and units that raise fog, or see through it.
class IStealthGenerator : public virtual IBuilding {};
class ISpySatelliteLauncher : public virtual IBuilding {};
class ISpyPlaneController : public virtual IUnit {};

class FogOfWarManager final : public Listener {
 public:
  FogOfWarManager(SceneObject& fog, ICruiserBuildingMonitor& friendlyBuildingMonitor,
                  ICruiserBuildingMonitor& enemyBuildingMonitor, ICruiserUnitMonitor& enemyUnitMonitor);
  static bool ShouldFogBeVisible(int numOfFriendlyStealthGenerators, int numOfEnemySpySatellites,
                                 int numOfEnemySpyPlanes);

 private:
  struct Counted {
    const ITarget* target;
    Subscription destroyed;
  };
  void Count(std::vector<Counted>& list, ITarget& target);
  void Update();
  SceneObject& _fog;
  std::vector<Counted> _stealthGenerators, _spySatellites, _spyPlanes;
};

}  // namespace warfleet::battle
