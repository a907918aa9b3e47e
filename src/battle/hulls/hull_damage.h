// What a cruiser has been through can be seen on it: scorch marks, smoke, fires, and a list.
#pragma once

#include "engine/drawing/sprites.h"
#include "engine/objects/scene_object.h"

namespace warfleet {
class ParticleSystem;
}

namespace warfleet::battle {

class Cruiser;

// A place where the hull was hit: scorched and smoking, and later on fire.
class HullWound final : public Component {
 public:
  // The last with black smoke that is seen from the other end of the sea.
  enum class State { Whole, Scorched, OnFire, Ablaze };
  void AddFields(Fields& fields) override;
  void Show(State state);
  ParticleSystem& Blaze() const { return *_blaze; }

 private:
  SceneObject* _scorch = nullptr;
  ParticleSystem* _smoke = nullptr;
  ParticleSystem* _fire = nullptr;
  ParticleSystem* _blaze = nullptr;
};

// Draws a hull, or a building on its deck, as the waves and the water within move the ship. Nothing is aimed or hit
// otherwise for it. Whatever floats by itself rides the waves about its own water line, the shorter the quicker.
class Leaning final : public DrawnElsewhere {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;
  void BeforeDraw(Painter& painter) const override;
  void Lean(const Affine& lean) { _lean = lean; }
  // 0 to 1: the faster a ship sails, the higher its bow, and the more it pitches. By `rises` degrees its bow is higher
  // still while it gathers way, and lower while it stops.
  void SetWay(float way, float rises) { _way = way, _rises = rises; }
  void Blacken(float soot) { _soot = soot; }  // 0 to 1
  void Jolt(float strength);                  // of a hit: 1 is a small shell's, below 0 it comes from the right
  Affine Now() const;
  float Soot() const { return _soot; }
  static Affine Turned(float degrees, Vector2 about);

 protected:
  Vector2 WayFrom(Vector2 at) const override;
  float Reach() const override;

 private:
  Affine Jolted(const Affine& lean) const;

  float sway = 0;  // degrees to both sides, for a ship of usual length
  float _length = 8;
  float _way = 0;
  float _rises = 0;
  Affine _lean;
  float _soot = 0;
  float _jolt = 0;
  double _joltedAt = -100;
};

// From afar one sees how a cruiser fares. Below four fifths of its health it is scorched, below half it burns,
// at one third a great fire stands amidships; at one tenth fire runs along the deck, the hull is black with soot and
// its windows dark. All the while its bow sinks deeper. Repairs undo it. All of them heave and pitch slowly.
class HullDamage final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;  // the wounds lie between water and deck of the hull's drawing
  void OnCreated() override;
  void ShowFrame(float deltaTime) override;
  void BeforeDraw(Painter& painter) const override;  // fire and smoke begin where the leaning deck is seen
  // A nuke has struck there: a broad patch of the side is black and burns for a while, and the hull is pressed down.
  void Burn(Vector2 at);
  void LeaveSmoke();  // in the air, when the hull is no more

 private:
  void Lean();
  void Clean(Leaning& building) const;
  void Blacken();
  std::vector<HullWound*> _wounds;
  std::vector<ParticleSystem*> _deckFires;
  SceneObject* _burnt = nullptr;
  std::vector<SpriteRenderer*> _drawings;
  const Cruiser* _cruiser = nullptr;
  size_t _stage = 0;  // from whole to nearly lost
  float _list = 0;
  float _sinceNuke = 1000;  // seconds
  bool _wasStruckRight = false;
  float _soot = 0;
  Affine _leans;  // with the waves
};

}  // namespace warfleet::battle
