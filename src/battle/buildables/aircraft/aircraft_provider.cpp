/*
 * Turns the cruisers' x positions into patrol routes. Margins are multiplied by the side's sign,
 * so the same formulas serve a cruiser at either end. Routes with a fuzzed altitude draw a new
 * random number on each call, so asking twice gives two different routes.
 */
#include "battle/buildables/aircraft/aircraft_provider.h"

#include "engine/base/random.h"

namespace warfleet::battle {

// The side is computed from the two x members, so they must stay declared before it in the class.
AircraftProvider::AircraftProvider(Vector2 parentCruiserPosition, Vector2 enemyCruiserPosition, Random& random,
                                   bool isTutorial)
    : _parentX(parentCruiserPosition.x),
      _enemyX(enemyCruiserPosition.x),
      _side(_enemyX > _parentX ? 1.0f : -1.0f),
      _random(random),
      _isTutorial(isTutorial) {
  constexpr float parentCruiserOverlap = 10, enemyCruiserAvoidance = 25, minY = 10, maxY = 25;
  // With cruisers at -35 and 35, the left one gets a zone from -45 to 10, and the right one from
  // -10 to 45. Home is the larger x for the right one, hence min and max below.
  const float home = _parentX - _side * parentCruiserOverlap;
  const float front = _enemyX - _side * enemyCruiserAvoidance;
  _fighterSafeZone = {{std::min(home, front), minY}, {std::max(home, front), maxY}};
}

float AircraftProvider::FuzzCruisingAltitude(float altitude, bool onlyDownwards) const {
  constexpr float errorMarginInM = 1;
  // Lowering the centre by the margin keeps the result at or below the given altitude: 20 gives 18
  // to 20 instead of 19 to 21.
  const float centre = onlyDownwards ? altitude - errorMarginInM : altitude;
  return _random.Uniform(centre - errorMarginInM, centre + errorMarginInM);
}

std::vector<Vector2> AircraftProvider::FindBomberPatrolPoints(float altitude) const {
  constexpr float margin = 10, tutorialAdjustmentInM = 4;
  // The tutorial altitude is fixed and uses no random number.
  const float y =
      _isTutorial ? altitude - tutorialAdjustmentInM : FuzzCruisingAltitude(altitude, /*onlyDownwards=*/true);
  return {{_parentX + _side * margin, y}, {_enemyX - _side * margin, y}};
}

std::vector<Vector2> AircraftProvider::FindGunshipPatrolPoints(float altitude) const {
  constexpr float parentCruiserMargin = 5;
  const float y = FuzzCruisingAltitude(altitude, /*onlyDownwards=*/false);
  return {{_parentX + _side * parentCruiserMargin, y}, {(_parentX + _enemyX) / 2, y}};
}

// The first point is the one above the fighter's own cruiser.
std::vector<Vector2> AircraftProvider::FindFighterPatrolPoints(float altitude) const {
  constexpr float margin = 5;
  const float y = FuzzCruisingAltitude(altitude, /*onlyDownwards=*/false);
  const Vector2 left{_fighterSafeZone.min.x + margin, y}, right{_fighterSafeZone.max.x - margin, y};
  // The points are sorted by x, so a cruiser on the right needs them swapped.
  return _side > 0 ? std::vector<Vector2>{left, right} : std::vector<Vector2>{right, left};
}

std::vector<Vector2> AircraftProvider::FindVuravedivPatrolPoints(Vector2 position, float altitude) const {
  constexpr float launchHoverMargin = 1.5f, margin = 5;
  // The first two points share the launcher's x, so the climb is vertical. The altitude isn't
  // fuzzed.
  return {{position.x, position.y + launchHoverMargin},
          {position.x, altitude},
          {_enemyX + _side * margin, altitude},
          {_enemyX - _side * margin, altitude}};
}

std::vector<Vector2> AircraftProvider::FindSpySatellitePatrolPoints(Vector2 position, float altitude) const {
  constexpr float margin = 5;
  // Both ends are measured from x = 0, not from the cruisers, and the enemy's side comes first.
  return {{position.x, altitude}, {_side * margin, altitude}, {-_side * margin, altitude}};
}

}  // namespace warfleet::battle
