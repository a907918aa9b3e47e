// What a scene is there to show, told as one number that it must reach in time. The log says when it has, or that it
// has not.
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
  Hits,       // taken by targets
  Ends,       // targets destroyed
  Built,      // buildings and units finished
  Returns,    // units built again that had come back from their pool
  Halts,      // ships that sailed, and stand still
  Waits,      // factories that have no room for their next unit
  Metres,     // between an object and where it was first seen
  Objects,    // that are shown
  Particles,  // in the air at once
  Sounds,     // that play at once
};
inline const char* NamesOf(Sight) { return "Hits Ends Built Returns Halts Waits Metres Objects Particles Sounds"; }

class Subject final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void OnStart() override;
  void ShowFrame(float deltaTime) override;  // also where a battle is only shown

  bool HasHappened() const { return _hasHappened; }
  // The scene's time is over, and it has not happened.
  bool IsOverdue() const { return !_hasHappened && _time >= withinS; }

 private:
  struct Ship {
    battle::ITarget* target;
    bool hasSailed = false;
    float stoodForS = 0;
  };
  bool Bears(const SceneObject& object) const;  // the name that is asked for
  bool IsMeant(const SceneObject& object) const;
  void Watch(battle::ITarget& target);
  void WatchUnit(battle::IUnit& unit);
  float Look(float sinceLastS);
  void Count(float amount);
  std::string State() const;  // for the log

  Sight sight = Sight::Hits;
  std::string of;  // the name of whatever counts, or of its template; empty: all
  float atLeast = 1;
  float withinS = 20;
  Action does;  // soon after the beginning, for what only happens at the press of a button

  std::set<const battle::ITarget*> _watched;
  std::vector<Ship> _ships;
  std::optional<Vector2> _startedAt;
  float _count = 0;
  float _time = 0, _untilNextLook = 0;
  bool _hasHappened = false;
};

}  // namespace warfleet::sandbox
