// Aircraft that are after the same target all fly to the same point. Here each gets room of its own, for the eye only:
// rules, guns and the other device know nothing of it.
#pragma once

#include "battle/updaters.h"

namespace warfleet {
class DrawnAside;
class Rigidbody;
}  // namespace warfleet

namespace warfleet::battle {

constexpr int InTheAir = 30;  // how far in front it is drawn; in a crowd some are behind that

class Airspace final : public Listener {
 public:
  explicit Airspace(IUpdater& perFrameUpdater);

  // While it flies: `aside` says how far from its place it is drawn. `room` is what it takes up in the air.
  void Enter(DrawnAside& aside, const Rigidbody& body, Vector2 room);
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
    Vector2 at;      // at this moment
    Vector2 place;   // where it is drawn
    Vector2 wanted;  // metres a second
    bool goesHome = false;
    int row = 0;         // in a crowd some fly behind the others
    int neighbours = 0;  // at this moment
    int number = 0;      // the same on both devices of a match
    float company = 0;   // how many are really near it, and how near
    Vector2 PlaceInCrowd() const;
  };
  void MoveApart(float deltaTime);
  static void FallBehind(Plane& plane, float deltaTime);
  std::vector<Plane> _planes;
  int _numOfEntered = 0;
};

}  // namespace warfleet::battle
