// Particles: smoke, fire, foam, sparks. They live in the world and go on when their source moves away.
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

// One of the colours in which a cloud is drawn. All particles are drawn in the first one, then all in the next, so that
// they melt into one shape: a white heart in a red fire.
struct Shade {
  Colour colour;
  float endAlpha = 1;
  float size = 1;  // share of the particle's own, and what it grows to
  float endSize = 1;
  float lasts = 1;     // share of a life; then it has gone
  Vector2 offset;      // in the world, in sizes of the particle
  bool joins = false;  // drawn with the one before, particle by particle: each stands out from those behind it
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
    if (!isDrawnByAnother) DrawParticles(painter);
  }
  void DrawParticles(Painter& painter) const;

  void Play();
  void Pause();
  void Stop();  // emits no more; those alive finish
  void StopAndClear();
  bool IsPlaying() const { return _state == State::Playing; }
  bool IsAlive() const { return _state != State::Stopped; }
  // Raised once the last particle has died, whether the system was stopped or came to its end. Not when it was hidden.
  const Event<>& Stopped() const { return _stopped; }
  // While it is stopped: equal seeds give equal pictures.
  void SetSeed(uint32_t seed) { _seed = seed; }

  // What the designer sets and the game may change.
  const Picture* texture = nullptr;
  Light light = Light::Sky;
  bool playOnAwake = true;
  bool looping = false;
  bool prewarm = false;  // starts as if it had been playing for long
  float startDelay = 0;  // seconds until it begins
  float duration = 1;    // of the emission, when it does not loop
  FloatRange startLifetime{1, 1};
  FloatRange startSpeed{1, 1};
  FloatRange startSize{1, 1};     // metres
  float startSizeMultiplier = 1;  // sizes and speeds grow with the object's scale
  FloatRange startTurn{0, 0};     // degrees, in the object's frame: 0 lies along it
  FloatRange spin{0, 0};          // degrees a second
  float rateOverTime = 0;
  float rateOverDistance = 0;  // a metre moved
  float puffsEachS = 0;        // above 0 they come together, in puffs so many seconds apart
  float dwindlesFrom = 1;      // share of the duration, after which new ones are ever smaller: a fire goes out
  int burstCount = 0;          // at once when it starts
  float direction = 90;        // degrees; 90 is up in the object's frame
  float spread = 0;            // degrees to both sides
  float shapeRadius = 0;
  float shapeWidth = 0;  // they begin anywhere along a level line as long as this, which turns with whom they follow
  float gravityScale = 0;
  bool fallsInUnits = false;  // gravity grows with the object's scale, like speeds do: on a canvas of any size
  float drag = 0;
  float wind = 0;  // metres a second that each gains in every second, towards the right: smoke leans and drifts off
  float noiseStrength = 0;
  float velocityYFactor = 1;
  float endSize = 1;      // share of the starting size at the end of a life
  bool swells = false;    // it grows fast at first, then hardly
  float shrinksFrom = 1;  // share of a life, after which it dwindles to nothing
  float highestAt = 0;    // share of a life, until which it rises from its foot; then it falls back. 0: it does neither
  Colour startColour;
  Colour endColour{1, 1, 1, 0};
  float fadesFrom = 0;                         // share of a life, until which it keeps its first colour
  std::vector<const Picture*> fadesThrough;    // one after another, while it fades: smoke loses its edges
  std::vector<const Picture*> tumblesThrough;  // instead of the texture, again and again: coins that turn as they fly
  float tumbles = 2;                           // times a second
  // At its height they end, and each gives a burst of it there: what falls into the sea splashes.
  ParticleSystem* splash = nullptr;
  float splashDepth = 0;  // some meet it nearer to the viewer, by up to so much lower, and splash higher
  std::vector<Shade> shades;
  bool follows = false;           // whoever has it takes them along: a flash at a muzzle, a fire on deck
  bool pointsAhead = false;       // turned along its way: sparks
  bool upright = false;           // directions and turns are those of the world, whatever its parents do
  bool isDrawnByAnother = false;  // who calls DrawParticles when its turn has come

  struct Particle {
    Vector2 at, velocity;
    float age, lifetime, size, turn, spin;  // turned as it was at first
  };
  const std::vector<Particle>& Particles() const { return _particles; }

 private:
  enum class State { Stopped, Playing, Paused, Ending };
  // New particles are spread over the time and way since the last ones.
  void Emit(int count, Vector2 from, float duringSeconds) {
    Emit(count, from, GameObject().WorldPosition(), duringSeconds);
  }
  // The last one comes at that share of the way, those before it so much earlier each; 0: evenly spread.
  void Emit(int count, Vector2 from, Vector2 to, float duringSeconds, float last = 1, float apart = 0);
  float Fall() const;  // metres a unit
  // Both are true when a life has come to its end.
  bool Move(std::span<Particle> particles, float seconds) const;
  bool SplashBelow(float height);
  // Those of that age, in shares of their lives.
  void DrawParticles(Painter& painter, const Picture* picture, float fromAge, float toAge, int pose = -1) const;
  void Advance(float seconds);
  void Prewarm();
  State _state = State::Stopped;
  std::vector<Particle> _particles;
  float _time = 0;
  float _owed = 0;
  Vector2 _lastAt;
  float _lastTurn = 0;  // degrees, of the object that they follow
  uint32_t _seed = 0;
  uint32_t _chance = 1;
  Event<> _stopped;
};

}  // namespace warfleet
