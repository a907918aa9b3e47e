// Fog hides the buildings of a cruiser that has a stealth generator, until an enemy spy looks.
#pragma once

#include "battle/hulls/i_cruiser.h"
#include "engine/objects/scene_object.h"

namespace warfleet::battle {

enum class FogStrength { Weak, Strong };
inline const char* NamesOf(FogStrength) { return "Weak Strong"; }

// What is seen of a fog. Its banks roll in when it rises; when it lifts, they tear open in the middle and sink back.
class FogBanks final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void Follow(const SceneObject& fog);
  // Its colours, and those of its buildings, as long as there is fog; its shields stand behind the banks.
  void Cool(ICruiser& cruiser) { _cooled = &cruiser; }
  // How much of the light of a low sun, from 0 to 1, clouds keep from the sea before this place.
  static float ShadeAt(const Scene& scene, float x);
  static void SetLight(const Scene& scene, const Colour& light);  // of the sky, on all fog
  void ShowFrame(float deltaTime) override;
  void BeforeDraw(Painter& painter) const override;

 private:
  struct Bank {
    SceneObject* object;
    Vector2 at, scale;
    float height;  // of its picture, above its place
  };
  void ShowBanks();
  void ShowCooled() const;
  float _drift = 0.9f;  // metres to both sides
  const SceneObject* _fog = nullptr;
  ICruiser* _cooled = nullptr;
  std::vector<Bank> _banks;
  float _density = 0;
  Colour _light;
};

// Whether there is fog. Its banks outlast it for a moment.
class FogOfWar final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Initialise(FogStrength fogStrength, ICruiser* cruiser = nullptr);

 private:
  FogBanks* _weakFog = nullptr;
  FogBanks* _behindWeakFog = nullptr;
  FogBanks* _strongFog = nullptr;
};

// The kinds that the fog asks for.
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
