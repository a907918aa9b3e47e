// The sky between two cruisers, as one of them uses it.
#pragma once

#include <vector>

#include "engine/base/maths.h"

namespace warfleet {
class Random;
}

namespace warfleet::battle {

// Tells aircraft where to patrol, from the places of both cruisers at the start of the battle. All are points of the
// world; altitudes stray a little, so that no two planes fly the same line.
class AircraftProvider final {
 public:
  AircraftProvider(Vector2 parentCruiserPosition, Vector2 enemyCruiserPosition, Random& random, bool isTutorial);

  // Fighters leave it for nobody: over the own cruiser and most of the way across, but not near the enemy's guns.
  const Bounds& FighterSafeZone() const { return _fighterSafeZone; }

  std::vector<Vector2> FindBomberPatrolPoints(float cruisingAltitudeInM) const;
  std::vector<Vector2> FindGunshipPatrolPoints(float cruisingAltitudeInM) const;
  std::vector<Vector2> FindFighterPatrolPoints(float cruisingAltitudeInM) const;
  // Clear of the launcher, up, and to both sides of the enemy cruiser.
  std::vector<Vector2> FindVuravedivPatrolPoints(Vector2 vuravedivPosition, float cruisingAltitudeInM) const;
  // Up, and about the middle of the battle.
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
