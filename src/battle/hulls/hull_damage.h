// Shows the damage to a cruiser: scorch marks, smoke, fires and a tilted hull.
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
  // When ablaze, the wound has black smoke that is visible from the other end of the sea.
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

// Draws a hull, or a building on its deck, tilted by the waves and by the water inside the hull. Aiming and hits are
// not affected. Ships with a sway ride the waves on their own, short ones faster than long ones.
class Leaning final : public DrawnElsewhere {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;
  void BeforeDraw(Painter& painter) const override;
  void Lean(const Affine& lean) { _leanOfHull = lean; }
  // `way` is the ship's speed from 0 to 1: a faster ship lifts its bow higher and pitches more. `bowAngle` is an
  // additional angle in degrees: positive (bow up) while the ship speeds up, and negative while it slows down.
  void SetMotion(float way, float bowAngle) { _way = way, _extraBowAngle = bowAngle; }
  void Blacken(float soot) { _soot = soot; }  // 0 to 1
  void Jolt(float strength);                  // 1 for a small shell; negative for a hit from the right
  Affine LeanNow() const;
  float Soot() const { return _soot; }
  static Affine Turned(float degrees, Vector2 about);

 protected:
  Vector2 OffsetAt(Vector2 at) const override;
  float Reach() const override;

 private:
  struct Swing {
    float durationInS = 1, numOfSwings = 0, maxDegrees = 0, maxShiftInM = 0;
  };
  Swing FindSwing() const;
  float FindBowAngle(float slopeOfWave, float inertia) const;
  Affine Jolted(const Affine& lean) const;

  float sway = 0;  // degrees to either side, for a ship of usual length; 0: doesn't ride the waves on its own
  float _length = 8;
  float _way = 0;
  float _extraBowAngle = 0;
  Affine _leanOfHull;
  float _soot = 0;
  float _jolt = 0;
  double _joltedAt = -100;
  Swing _swing;  // after the latest jolt
};

// Makes a cruiser's state visible from afar. Below four fifths of its health the hull is scorched, below half it burns,
// and below a third there is a great fire amidships. Below a tenth, fire runs along the deck, the hull is black with
// soot and its windows are dark. The bow sinks deeper at each stage. Repairs undo all this. Every hull also heaves and
// pitches slowly.
class HullDamage final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnLoaded() override;  // places the wounds between the water line and the deck of the hull's drawing
  void OnCreated() override;
  void ShowFrame(float deltaTime) override;
  void BeforeDraw(Painter& painter) const override;  // draws fire and smoke on the tilted deck
  // Shows a nuke's hit: a broad patch of the hull's side is black and burns for a while, and the hull is pressed down.
  void Burn(Vector2 at);
  void LeaveSmoke();  // leaves the smoke in the air after the hull has gone

 private:
  void PlaceWounds(const Picture& hull, float deck);
  void ShowStage(size_t stage);
  void ShowSoot(float deltaTime);
  void ShowBurntPatch(Vector2 at);
  Affine FindTilt() const;
  Affine TiltByNuke(const Affine& tilt) const;
  void TiltHull();
  void UpdateBuildings();
  void Clean(Leaning& building) const;
  void Blacken();
  std::vector<HullWound*> _wounds;
  std::vector<ParticleSystem*> _deckFires;
  SceneObject* _burnt = nullptr;
  std::vector<SpriteRenderer*> _drawings;
  const Cruiser* _cruiser = nullptr;
  size_t _stage = 0;  // index in Stages; 0: looks undamaged
  float _bowDownInDegrees = 0;
  float _sinceNuke = 1000;  // seconds
  bool _wasStruckRight = false;
  float _soot = 0;
  Affine _tilt;  // current tilt of the hull, including waves and hits
};

}  // namespace warfleet::battle
