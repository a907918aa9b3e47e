// Checks that a developers' scene shows what it is meant to show: a measured value must reach a minimum within a time
// limit. Logs the success, or an error when the time is up.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "engine/objects/action.h"

namespace warfleet::battle {
class ITarget;
class IUnit;
}  // namespace warfleet::battle

namespace warfleet::sandbox {

enum class Sight {
  Hits,       // hits that targets have taken
  Ends,       // targets destroyed
  Built,      // buildings and units finished
  Returns,    // units that were reused from their pool
  Halts,      // ships that have stopped after moving
  Waits,      // factories that are waiting because there is no room for their next unit
  Metres,     // distance of an object from where it was first seen
  Objects,    // active objects
  Particles,  // particles that are alive at the same time
  Sounds,     // sounds that are playing at the same time
};

class Subject final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;
  void ShowFrame(float deltaTime) override;  // not SimulateFrame, which isn't called in scenes that only show a battle

  bool HasHappened() const { return _hasHappened; }
  // Returns whether time ran out before the minimum was reached.
  bool IsOverdue() const { return !_hasHappened && _time >= withinS; }

 private:
  struct Ship {
    battle::ITarget* target;
    bool hasSailed = false;
    float haltedForS = 0;
  };
  bool MatchesName(const SceneObject& object) const;
  bool IsIncluded(const SceneObject& object) const;
  void Watch(battle::ITarget& target);
  void WatchUnit(battle::IUnit& unit);
  void UpdateCount(float sinceLastS);
  double Measure(float sinceLastS);
  int UpdateAndCountHaltedShips(float sinceLastS);
  int CountWaitingFactories() const;
  float MeasureDistance();
  int CountObjects(const SceneObject& object) const;  // includes the objects below it
  int CountParticles() const;
  int CountSounds() const;
  void Count();
  void CheckCount();
  std::string State() const;  // for the log

  Sight sight = Sight::Hits;
  std::string of;  // only counts objects with this name or template name; empty: counts all
  float atLeast = 1;
  float withinS = 20;
  Action action;  // runs shortly after the start, for scenes that show something only when a button is pressed

  std::set<const battle::ITarget*> _watched;
  std::vector<Ship> _ships;
  std::optional<Vector2> _startedAt;
  double _count = 0;  // number or distance reached so far
  float _time = 0, _untilNextMeasurement = 0;
  bool _hasHappened = false;
};

}  // namespace warfleet::sandbox
