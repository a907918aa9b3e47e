// Shows how a destroyed building explodes and collapses into the deck, and how its rubble smokes for a while.
#pragma once

#include <array>

#include "engine/objects/scene_object.h"

namespace warfleet {
class ParticleSystem;
class SpriteRenderer;
}  // namespace warfleet

namespace warfleet::battle {

class Buildable;
class ExplosionPoolProvider;
class IBuilding;

// Each slot has a ruin. It disappears as soon as the next building is started there, except for debris that is still
// flying overboard.
class Ruin final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void Fall(const IBuilding& building, ExplosionPoolProvider& explosions);
  void Clear();
  void ShowFrame(float deltaTime) override;
  void Draw(Painter& painter) const override;

 private:
  // The largest part is the building's body, which collapses. Parts that were mounted on it are thrown off.
  struct Part {
    const SpriteRenderer* drawing;
    Affine frame;  // relative to the ruin
    bool isInWater = false;
  };
  bool StandsHigh() const;
  bool GatherParts(const Buildable& building);
  Bounds FindBodyArea() const;
  void BeginFire(float width);
  void PlaceRubble(float width);
  void Explode();
  float FindRubbleAlpha() const;
  static void DrawPart(Painter& painter, const Part& part, const Affine& motion);
  void DrawDebris(Painter& painter) const;
  void DrawCollapse(Painter& painter, float progress) const;
  size_t FirstDebris() const { return _bodyFallsOverboard ? 0 : 1; }  // index of the first part that flies overboard
  Affine BodyMotion() const;
  Affine DebrisMotion(size_t part) const;  // the part's motion so far, on its way into the sea
  Vector2 PlaceOf(size_t part) const;
  float SizeOf(size_t part) const;
  void Splash();
  void SplashOnce(size_t part);
  std::array<Part, 12> _parts{};
  size_t _numOfParts = 0;
  ExplosionPoolProvider* _explosions = nullptr;
  std::string_view _look;
  Bounds _area;  // of the body, relative to the ruin
  float _time = 0;
  size_t _blastsSoFar = 0;
  bool _isBuiltOver = false;
  bool _bodyFallsOverboard = false;  // without a deck below to collapse into, the body falls into the sea

  SpriteRenderer* _rubble = nullptr;
  ParticleSystem* _fire = nullptr;
  ParticleSystem* _smoke = nullptr;
  ParticleSystem* _shards = nullptr;
};

}  // namespace warfleet::battle
