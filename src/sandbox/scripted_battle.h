// A battle that plays itself: each side either follows a list of buildings or is played by the computer opponent. Used
// to watch, balance and test battles.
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

// Returns the saved game of a player who has reached a level of the campaign without playing side quests.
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
  // Template names of buildings, in the order in which they are constructed. Destroyed buildings are rebuilt.
  std::vector<std::string> playerBuildings;
  std::vector<std::string> opponentBuildings;
  // The units that each side's factories build. If empty, the factories build nothing.
  std::string playerShip, playerAircraft, opponentShip, opponentAircraft;
  // The campaign level whose computer opponent plays the side. If 0, the side follows the lists above.
  int playerAI = 0;
  int opponentAI = 0;
  Difficulty difficulty = Difficulty::Normal;
  float buildSpeed = 1;
  float buildsForS = 0;  // for how long the lists are followed; 0: no limit
  int seed = 1;          // 0: random
  bool isRich = false;
  bool isEndless = false;  // neither cruiser can sink
  bool reports = true;     // plays radio messages; false if the scene plays its own

 private:
  struct Side {
    battle::Faction faction;
    std::vector<std::string> buildings;
    std::string ship, aircraft;
  };
  void OnCruiserDestroyed(const battle::Cruiser& cruiser);
  std::vector<std::string> BuildingsByPriority(const Side& side);
  void AddPlayer(const Side& side, int levelOfAI);
  void AddAI(battle::Faction faction, int level);
  void BuildNext(const Side& side);
  void StartNextBuilding(const Side& side);
  void StartFactories(const Side& side);

  std::unique_ptr<battle::Battle> _battle;
  std::vector<Side> _sides;  // only the sides that follow their lists
  std::vector<std::unique_ptr<data::GameModel>> _gameModels;
  float _timeUntilNext = 0;
};

}  // namespace warfleet::sandbox
