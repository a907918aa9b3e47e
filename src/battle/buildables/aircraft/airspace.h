// Aircraft that are after the same target all fly to the same point. Here each gets room of its own, for the eye only:
// rules, guns and the other device know nothing of it.
#pragma once

#include "battle/updaters.h"

namespace warfleet {
class DrawnAside;
class Rigidbody;
class Scene;
}  // namespace warfleet

namespace warfleet::battle {

constexpr int InTheAir = 30;  // how far in front it is drawn; other rows are behind that

class Airspace final : public Listener {
 public:
  Airspace(const Scene& scene, IUpdater& perFrameUpdater);

  // While it flies: `aside` says how far from its place it is drawn. `room` is what it takes up in the air, `heights`
  // between which its kind keeps in a crowd, from 0 right above the masts to 1 just below the upper bar.
  void Enter(DrawnAside& aside, const Rigidbody& body, Vector2 room, Vector2 heights);
  void Leave(const DrawnAside& aside);
  // Whoever rams is seen to hit: it is drawn nearer and nearer to its place, whoever is in the way.
  void GoHome(const DrawnAside& aside);

  // Where it looks as if a shot had struck that struck here: on the aircraft whose place it is.
  Vector2 FindSeenPlace(Vector2 position) const;

 private:
  struct Plane {
    DrawnAside* aside;
    const Rigidbody* body;
    Vector2 room;
    float height;    // in a crowd, from 0 to 1
    Vector2 at;      // at this moment
    Vector2 place;   // where it is drawn
    Vector2 wanted;  // metres a second
    bool goesHome = false;
    int row = 0;           // in a crowd some fly behind the others
    float sideways = 0;    // its own place in a crowd, in shares of its room; the same on both devices of a match
    float neighbours = 0;  // at this moment
    float company = 0;     // how many are really near it, and how near
    Vector2 PlaceInCrowd(float ceiling, float seenWhole) const;
  };
  void MoveApart(float deltaTime);
  void LookAround();
  void PushApart();
  void FallBehind(Plane& plane, float deltaTime) const;
  const Scene& _scene;
  std::vector<Plane> _planes;
  std::vector<float> _lanes;  // memory for LookAround
  int _numOfEntered = 0;
};

}  // namespace warfleet::battle
