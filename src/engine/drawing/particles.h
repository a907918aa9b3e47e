// Particles for smoke, fire, foam and sparks. Unless `follows` is set, they stay behind when their source moves on.
#pragma once

#include <span>
#include <vector>

#include "engine/drawing/sprites.h"
#include "engine/objects/scene_object.h"

namespace warfleet {

struct FloatRange {
  float min = 0;
  float max = 0;
  void AddFields(Fields& fields);
};

// One of the colour layers of a cloud of particles. All particles are drawn in the first shade, then all in the next,
// so that they merge into one shape, such as a red fire with a white core.
struct Shade {
  Colour colour;
  float endAlpha = 1;
  float size = 1;  // multiplies the particle's size; changes to endSize over time
  float endSize = 1;
  float lasts = 1;     // fraction of a particle's life after which the shade has vanished
  Vector2 offset;      // in world directions, as a multiple of the particle's size
  bool joins = false;  // drawn together with the previous shade, one particle at a time, so that particles don't merge
  Light light = Light::Sky;
  void AddFields(Fields& fields);
};

class ParticleSystem final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnSwitchedOn() override;
  void OnSwitchedOff() override;
  void ShowLate(float deltaTime) override;
  void Draw(Painter& painter) const override {
    if (!isDrawnExternally) DrawParticles(painter);
  }
  void DrawParticles(Painter& painter) const;

  void Play();
  void Pause();
  void Stop();  // stops emitting; existing particles live to their end
  void StopAndClear();
  bool IsPlaying() const { return _state == State::Playing; }
  bool IsAlive() const { return _state != State::Stopped; }
  // Raised when the last particle has died, after Stop or at the natural end, but not when the object is hidden.
  const Event<>& Stopped() const { return _stopped; }
  // Call this while the system is stopped. The same seed always gives the same picture.
  void SetSeed(uint32_t seed) { _seed = seed; }

  // These fields are set in templates; the game may change them.
  const Picture* texture = nullptr;
  Light light = Light::Sky;
  bool playOnAwake = true;
  bool looping = false;
  bool prewarm = false;  // starts as if it had been playing for a long time
  float startDelay = 0;  // seconds until it begins
  float duration = 1;    // seconds of emission, unless it loops
  FloatRange startLifetime{1, 1};
  FloatRange startSpeed{1, 1};
  FloatRange startSize{1, 1};     // metres
  float startSizeMultiplier = 1;  // sizes and speeds also grow with the object's scale
  FloatRange startTurn{0, 0};     // degrees in the object's frame; 0 points along its x axis
  FloatRange spin{0, 0};          // degrees per second
  float rateOverTime = 0;
  float rateOverDistance = 0;  // particles per metre moved
  float puffsEachS = 0;        // above 0: particles are emitted in puffs, this many seconds apart
  float dwindlesFrom = 1;      // fraction of the duration after which new particles get smaller, as in a dying fire
  int burstCount = 0;          // emitted at once at the start
  float direction = 90;        // degrees; 90 is up in the object's frame
  float spread = 0;            // largest deviation from `direction`, in degrees
  float shapeRadius = 0;
  float shapeWidth = 0;  // length of the horizontal line where particles start; with `follows`, turns with the object
  float gravityScale = 0;
  bool fallsInUnits = false;  // gravity also grows with the object's scale, for canvases of any size
  float drag = 0;
  float wind = 0;  // acceleration to the right, in metres per second squared: smoke leans and drifts off
  float noiseStrength = 0;
  float velocityYFactor = 1;
  float endSize = 1;      // size at the end of a particle's life, relative to its start
  bool swells = false;    // grows fast at first, then slowly
  float shrinksFrom = 1;  // fraction of its life after which a particle begins to shrink to nothing
  // Until this fraction of a particle's life, its picture grows upwards; then it sinks again. 0: constant height.
  float highestAt = 0;
  Colour startColour;
  Colour endColour{1, 1, 1, 0};
  float fadesFrom = 0;                         // fraction of a particle's life after which its colour begins to change
  std::vector<const Picture*> fadesThrough;    // shown in turn while a particle fades, such as a splash that sinks back
  std::vector<const Picture*> tumblesThrough;  // pictures shown in a loop instead of `texture`, such as a spinning coin
  float tumbles = 2;                           // loops per second
  // Particles that fall to the height of this other system end there, and it emits a burst: a splash on the sea.
  ParticleSystem* splash = nullptr;
  float splashDepth = 0;  // some particles fall up to this much lower, as if nearer to the viewer, with larger splashes
  std::vector<Shade> shades;
  bool follows = false;            // particles move with the object, like a muzzle flash or a fire on deck
  bool pointsAhead = false;        // particles point in the direction of their flight, like sparks
  bool upright = false;            // directions and turns are relative to the world, not to the object
  bool isDrawnExternally = false;  // another component draws the particles by calling DrawParticles

  struct Particle {
    Vector2 at, velocity;
    float age, lifetime, size, turn, spin;  // `turn` is the initial angle
  };
  const std::vector<Particle>& Particles() const { return _particles; }

 private:
  enum class State { Stopped, Playing, Paused, Ending };
  // The line along which the particles of one emission start.
  struct Path {
    Vector2 from, to;
    float shareAtLast = 1;  // where the last particle starts, as a fraction of the path
    float spacing = 0;      // between two particles, as a fraction of the path; 0: spread over the whole path
  };
  // Emits particles along a path that the object has covered in the last `duringSeconds`.
  void Emit(int count, const Path& path, float duringSeconds);
  void EmitBurst(Vector2 at) { Emit(burstCount, {at, at}, 0); }
  void WaitForStart(Vector2 at, float seconds);
  void EmitDue(Vector2 at, float seconds);
  void EmitPuffOrTrail(Vector2 at, float newlyDue, float seconds);
  void BurstAt(Vector2 at, float sizeFactor);
  float Dwindled() const;   // how far new particles have dwindled, 0 to 1; see dwindlesFrom
  void Follow(Vector2 at);  // moves and turns the particles with the object
  float FallScale() const;  // factor for gravity and splashDepth
  // Move and SplashBelow return true if any particle has reached the end of its life.
  bool Move(std::span<Particle> particles, float seconds) const;
  bool SplashBelow(float height);
  struct Ages {  // as fractions of the particles' lifetimes
    float from = 0, to = 1;
  };
  static constexpr int AnyPose = -1;
  // Draws the particles in a range of ages. If `pose` is set, only those that now show this item of tumblesThrough.
  void DrawSome(Painter& painter, const Picture* picture, Ages ages, int pose = AnyPose) const;
  void Advance(float seconds);
  void Prewarm();
  State _state = State::Stopped;
  std::vector<Particle> _particles;
  float _time = 0;
  float _due = 0;  // number of particles that should have been emitted by now, but haven't yet
  Vector2 _lastAt;
  float _lastAngle = 0;  // the object's angle in degrees, for `follows`
  uint32_t _seed = 0;
  uint32_t _lastRandom = 1;
  Event<> _stopped;
};

}  // namespace warfleet
