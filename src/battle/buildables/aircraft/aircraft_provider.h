// Finds patrol routes for the aircraft of one cruiser.
#pragma once

#include <vector>

#include "engine/base/maths.h"

namespace warfleet {
class Random;
}

namespace warfleet::battle {

// Patrol points depend on the positions of both cruisers at the start of the battle, and are in world coordinates.
// Altitudes vary a little, so that no two aircraft fly along the same line.
class AircraftProvider final {
 public:
  AircraftProvider(Vector2 parentCruiserPosition, Vector2 enemyCruiserPosition, Random& random, bool isTutorial);

  // Fighters never leave this area: above their own cruiser and most of the way across, but not near the enemy's guns.
  const Bounds& FighterSafeZone() const { return _fighterSafeZone; }

  std::vector<Vector2> FindBomberPatrolPoints(float cruisingAltitudeInM) const;
  std::vector<Vector2> FindGunshipPatrolPoints(float cruisingAltitudeInM) const;
  std::vector<Vector2> FindFighterPatrolPoints(float cruisingAltitudeInM) const;
  // The route first leads clear of the launcher, then up, then back and forth above the enemy cruiser.
  std::vector<Vector2> FindVuravedivPatrolPoints(Vector2 vuravedivPosition, float cruisingAltitudeInM) const;
  // The route first leads up, then back and forth above the middle of the battle.
  std::vector<Vector2> FindSpySatellitePatrolPoints(Vector2 satellitePosition, float cruisingAltitudeInM) const;

 private:
  float FuzzCruisingAltitude(float cruisingAltitudeInM, bool onlyDownwards) const;

  const float _parentX, _enemyX;
  const float _side;  // 1 when the enemy is to the right, else -1
  Random& _random;
  const bool _isTutorial;
  Bounds _fighterSafeZone;
};

}  // namespace warfleet::battle
