// A battle that plays itself: each side builds down its list, or is played by the computer opponent. For looking at,
// balancing and testing battles.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "battle/battle.h"
#include "engine/objects/scene_object.h"

namespace warfleet::data {
class GameModel;
}

namespace warfleet::sandbox {

// What somebody has unlocked who reaches a level of the campaign without side quests.
std::unique_ptr<data::GameModel> MakeGameModelAtLevel(int level);

class ScriptedBattle final : public Component {
 public:
  ScriptedBattle();
  ~ScriptedBattle() override;
  void AddFields(Fields& fields) override;
  void OnStart() override;
  void SimulateFrame(float deltaTime) override;

  battle::Battle& GetBattle() const { return *_battle; }
  bool IsOver() const {
    return _battle->Of(battle::Faction::Blues).IsDestroyed() || _battle->Of(battle::Faction::Reds).IsDestroyed();
  }

  std::string playerHull = "Longbow";
  std::string opponentHull = "Rockjaw";
  // Names of templates, in the order in which they are built, and built again when they are lost.
  std::vector<std::string> playerBuildings;
  std::vector<std::string> opponentBuildings;
  // The units that its factories make.
  std::string playerShip, playerAircraft, opponentShip, opponentAircraft;
  // The level of the campaign whose opponent plays this side; 0: the lists above.
  int playerAI = 0;
  int opponentAI = 0;
  Difficulty difficulty = Difficulty::Normal;
  float buildSpeed = 1;
  float buildsForS = 0;  // then what is lost stays so; 0: it is always built again
  int seed = 1;          // 0: left to chance
  bool isRich = false;
  bool isEndless = false;  // neither cruiser ever sinks
  bool reports = true;     // over the ship's radio; false where somebody else speaks

 private:
  struct Side {
    battle::Faction faction;
    std::vector<std::string> buildings;
    std::string ship, aircraft;
  };
  std::vector<std::string> Wishes(const Side& side);
  void AddAI(battle::Faction faction, int level);
  void BuildNext(const Side& side);
  void StartFactories(const Side& side);

  std::unique_ptr<battle::Battle> _battle;
  std::vector<Side> _sides;  // that follow their lists
  std::vector<std::unique_ptr<data::GameModel>> _gameModels;
  float _timeUntilNext = 0;
};

}  // namespace warfleet::sandbox
