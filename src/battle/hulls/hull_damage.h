// What a cruiser has been through can be seen on it: scorch marks, smoke, fires, and a list.
#pragma once

#include "engine/scene_object.h"

namespace warfleet {
class ParticleSystem;
}

namespace warfleet::battle {

class Cruiser;

// A place where the hull was hit: scorched and smoking, and later on fire.
class HullWound final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Show(int strength);  // 0 to 2

 private:
  SceneObject* _scorch = nullptr;
  ParticleSystem* _smoke = nullptr;
  ParticleSystem* _fire = nullptr;
  ParticleSystem* _blaze = nullptr;  // the black smoke that is seen from the other end of the sea
};

// Draws a hull, or a building on its deck, as if the ship leant over. Nothing is aimed or hit otherwise for it.
// Whatever floats by itself sways about its own water line.
class Leaning final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void BeforeDraw(Painter& painter) const override;
  void Lean(float degrees, Vector2 about) { _degrees = degrees, _about = about; }

 private:
  float sway = 0;  // degrees to both sides
  float _degrees = 0;
  Vector2 _about;
};

// One more wound at two thirds, one third and one tenth of the health; from the second on all burn, and the ship
// settles by the bow. Repairs undo it. A whole one sways by a hair.
class HullDamage final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;  // the wounds lie between water and deck of the hull's drawing
  void OnCreated() override;
  void ShowFrame(float deltaTime) override;
  static int FindStage(float healthProportionRemaining);

 private:
  void Lean(float degrees);
  std::vector<HullWound*> _wounds;
  const Cruiser* _cruiser = nullptr;
  int _stage = 0;
  float _list = 0;
};

}  // namespace warfleet::battle
