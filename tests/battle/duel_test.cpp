// Whole battles between two scripted sides.
#include <gtest/gtest.h>

#include "battle/hulls/cruiser.h"
#include "engine/base/log.h"
#include "engine/objects/scene.h"
#include "sandbox/scripted_battle.h"

namespace warfleet::sandbox {

// In each duel the player builds the first list and the opponent the second, so the two sides
// fight with different weapons.
static const std::vector<std::string> Heavy{"EngineeringBay", "Artillery", "AntiShipTurret",
                                            "AntiAirTurret",  "IonCannon", "MissilePod"};
static const std::vector<std::string> Mixed{"EngineeringBay", "RocketLauncher", "Coastguard",
                                            "FlakTurret",     "TeslaCoil",      "Railgun"};

// Any two hulls fight to the end within 15 minutes.
TEST(Duel, EndsWithOneCruiserSunk) {
  // Four hulls give 4 * 4 = 16 duels. Each pair is fought with the sides swapped, too, and each
  // hull also meets its own kind.
  const std::array<std::string, 4> hulls{"Trident", "Raptor", "Longbow", "Rockjaw"};
  for (const std::string& playerHull : hulls) {
    for (const std::string& opponentHull : hulls) {
      // Created before the scene, so that it also records what is logged while the battle is set
      // up.
      log::Recorder log;
      Scene scene("Duel");
      ScriptedBattle& script = scene.AddObject("Battle").Add<ScriptedBattle>();
      script.playerHull = playerHull;
      script.opponentHull = opponentHull;
      script.playerBuildings = Heavy;
      script.opponentBuildings = Mixed;
      int seconds = 0;
      // Runs one second at a time and stops at the end of the battle, or after 900 steps. The
      // check below then tells the two cases apart.
      do {
        scene.Run(1);
      } while (++seconds < 900 && !script.IsOver());
      EXPECT_TRUE(script.IsOver()) << playerHull << " against " << opponentHull;
      // The sinking goes on after the battle is decided, and warnings from these five seconds
      // count, too.
      scene.Run(5);
      for (const log::Line& line : log.Lines()) {
        if (line.level != log::Level::Message) ADD_FAILURE() << line.text;
      }
    }
  }
}

// Fights with every kind of aircraft for two minutes. Aircraft that are reused must be hunted again, and nothing may
// log a warning.
TEST(Duel, FillsTheSkyWithEveryKindOfAircraft) {
  // The player's aircraft comes first in each pair, the opponent's second.
  const std::array<std::pair<const char*, const char*>, 3> kinds{
      {{"Bomber", "Fighter"}, {"SteamCopter", "Gunship"}, {"Zedovavudo", "StratBomber"}}};
  for (const auto& [playerAircraft, opponentAircraft] : kinds) {
    log::Recorder log;
    Scene scene("Sky");
    ScriptedBattle& script = scene.AddObject("Battle").Add<ScriptedBattle>();
    script.isRich = true;
    script.buildSpeed = 4;
    script.playerAircraft = playerAircraft;
    script.opponentAircraft = opponentAircraft;
    script.playerShip = script.opponentShip = "AttackBoat";
    script.playerBuildings = {"AirFactory", "AirFactory", "NavalFactory", "VuravedivLauncher", "FlakTurret"};
    script.opponentBuildings = {"AirFactory", "AntiAirTurret", "NavalFactory", "SpySatelliteLauncher",
                                "KamikazeSignal"};
    scene.Run(120);
    // The log is read while the scene still exists, so messages from its destruction don't count.
    for (const log::Line& line : log.Lines()) {
      if (line.level != log::Level::Message) ADD_FAILURE() << line.text;
    }
  }
}

}  // namespace warfleet::sandbox
