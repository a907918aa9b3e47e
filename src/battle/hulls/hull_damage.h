// What a cruiser has been through can be seen on it: scorch marks, smoke, fires, and a list.
#pragma once

#include "engine/scene_object.h"
#include "engine/sprites.h"

namespace warfleet {
class ParticleSystem;
}

namespace warfleet::battle {

class Cruiser;

// A place where the hull was hit: scorched and smoking, and later on fire.
class HullWound final : public Component {
 public:
  enum class State {
    Whole,
    Scorched,
    OnFire,
    Ablaze
  };  // the last with black smoke that is seen from the other end of the sea
  void AddFields(Fields& fields) override;
  void Show(State state);
  ParticleSystem& Blaze() const { return *_blaze; }

 private:
  SceneObject* _scorch = nullptr;
  ParticleSystem* _smoke = nullptr;
  ParticleSystem* _fire = nullptr;
  ParticleSystem* _blaze = nullptr;
};

// Draws a hull, or a building on its deck, as if the ship leant over. Nothing is aimed or hit otherwise for it.
// Whatever floats by itself sways about its own water line.
class Leaning final : public DrawnElsewhere {
 public:
  void AddFields(Fields& fields) override;
  void BeforeDraw(Painter& painter) const override;
  void Lean(float degrees, Vector2 about) { _degrees = degrees, _about = about; }
  void SetWay(float way) {
    _way = way;
  }  // 0 to 1: the faster a ship sails, the higher its bow, and the more it pitches
  static Affine Turned(float degrees, Vector2 about);

 protected:
  Vector2 WayFrom(Vector2 at) const override;
  float Reach() const override;

 private:
  float sway = 0;  // degrees to both sides
  float _degrees = 0;
  float _way = 0;
  Vector2 _about;
};

// From afar one sees how a cruiser fares. Below four fifths of its health it is scorched, below half it burns,
// at one third a great fire stands amidships; at one tenth fire runs along the deck, the hull is black with soot and
// its windows dark. All the while its bow sinks deeper. Repairs undo it. A whole one sways by a hair.
class HullDamage final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;  // the wounds lie between water and deck of the hull's drawing
  void OnCreated() override;
  void ShowFrame(float deltaTime) override;
  void BeforeDraw(Painter& painter) const override;  // fire and smoke begin where the leaning deck is seen
  void Burn(Vector2 at);  // a nuke has struck there: a broad patch of the side is black, and burns for a while
  void LeaveSmoke();      // in the air, when the hull is no more
  static int FindStage(float healthProportionRemaining);

 private:
  void Lean(float degrees);
  Vector2 Stern() const;
  void Blacken();
  std::vector<HullWound*> _wounds;
  std::vector<ParticleSystem*> _deckFires;
  SceneObject* _burnt = nullptr;
  std::vector<SpriteRenderer*> _drawings;
  const Cruiser* _cruiser = nullptr;
  int _stage = 0;
  float _list = 0;
  float _soot = 0;
  float _leans = 0;  // degrees, with the sway
};

}  // namespace warfleet::battle
