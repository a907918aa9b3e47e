// Aircraft with the same target all fly to the same point, so the airspace draws them apart. This only changes what
// players see, not the rules, the aim of guns, or anything on the other device.
#pragma once

#include "battle/updaters.h"

namespace warfleet {
class DrawnAside;
class Rigidbody;
class Scene;
}  // namespace warfleet

namespace warfleet::battle {

constexpr int InTheAir = 30;  // drawing order of the front row; other rows of a crowd are behind it

class Airspace final : public Listener {
 public:
  Airspace(const Scene& scene, IUpdater& perFrameUpdater);

  // Adds an aircraft in flight. `drawing` receives the offset at which the aircraft is drawn. `heightRange` holds the
  // limits between which this kind of aircraft flies in a crowd, from 0 (right above the masts) to 1 (just below the
  // bar at the top of the screen).
  void Enter(DrawnAside& drawing, const Rigidbody& body, Vector2 size, Vector2 heightRange);
  void Leave(const DrawnAside& aside);
  // Gradually moves the drawing of a ramming aircraft to its real position, so that players see it hit. Neighbours no
  // longer push it away.
  void FadeOffset(const DrawnAside& aside);

  // Returns where to draw an impact at this position, so that it appears on the aircraft that was hit.
  Vector2 FindDrawnPosition(Vector2 position) const;

 private:
  struct Ceilings {
    float inCrowd, whenAlone;  // the highest y at which an aircraft may be drawn
  };
  struct Plane {
    DrawnAside* aside;
    const Rigidbody* body;
    Vector2 room;  // the space that it keeps free from others
    float height;  // in a crowd, from 0 to 1 as in Enter
    Vector2 realPosition, drawnPosition;
    Vector2 wantedVelocity;  // of its drawing, relative to the aircraft
    bool fadesOffset = false;
    int row = 0;                // in a crowd, rows are drawn one behind the other
    float sideways = 0;         // x offset in a crowd, in multiples of its room; the same on both devices of a match
    float drawnNeighbours = 0;  // number of other aircraft that are drawn near it
    float crowding = 0;         // how crowded its real position is; each neighbour adds between 0 and 1
    Vector2 FindOffsetInCrowd(const Ceilings& ceilings) const;
    float FindDepthInCrowd() const;
  };
  void MoveApart(float deltaTime);
  Ceilings FindCeilings() const;
  void PullToPlaces(const Ceilings& ceilings);
  static void Move(const Plane& plane, float ceiling, float deltaTime);
  void CountNeighbours();
  void PushApart();
  static Vector2 FindPush(const Plane& one, const Plane& other, float angleIfSamePlace);
  void UpdateDepth(Plane& plane, float deltaTime) const;
  const Scene& _scene;
  std::vector<Plane> _planes;
  std::vector<float> _lanes;  // scratch memory of CountNeighbours
  int _numOfEntered = 0;
};

}  // namespace warfleet::battle
