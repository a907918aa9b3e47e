// What is seen of a building that was destroyed: it bursts, breaks down into the deck, and its heap smokes for a while.
#pragma once

#include <array>

#include "engine/objects/scene_object.h"

namespace warfleet {
class ParticleSystem;
class SpriteRenderer;
}  // namespace warfleet

namespace warfleet::battle {

class ExplosionPoolProvider;
class IBuilding;

// One a slot. It is gone as soon as the next building is begun there, but for what still flies overboard.
class Ruin final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Fall(const IBuilding& building, ExplosionPoolProvider& explosions);
  void Clear();
  void ShowFrame(float deltaTime) override;
  void Draw(Painter& painter) const override;

 private:
  // The body goes down; what was mounted on it is thrown off.
  struct Part {
    const SpriteRenderer* drawing;
    Affine frame;  // within the slot
    bool isInWater = false;
  };
  void Explode();
  Affine ThrownAway(size_t part) const;  // on its way into the sea
  Vector2 PlaceOf(size_t part) const;
  float SizeOf(size_t part) const;
  void Splash();
  std::array<Part, 12> _parts{};
  size_t _numOfParts = 0;
  ExplosionPoolProvider* _explosions = nullptr;
  std::string_view _look;
  Bounds _area;  // of the body, within the slot
  float _time = 0;
  int _numOfBlasts = 0;
  bool _isBuiltOver = false;
  bool _stoodHigh = false;  // with nothing below that it could sink into: it falls whole

  SpriteRenderer* _rubble = nullptr;
  ParticleSystem* _fire = nullptr;
  ParticleSystem* _smoke = nullptr;
  ParticleSystem* _shards = nullptr;
};

}  // namespace warfleet::battle
