// What works alone and must work in company, too.
#include <gtest/gtest.h>

#include "battle/buildables/units/unit_factories.h"
#include "test_battle.h"

namespace warfleet::battle {
namespace {

using Buildings = data::StaticPrefabKeys::Buildings;
using Units = data::StaticPrefabKeys::Units;

class Company {
 public:
  Company() {
    for (const Faction side : {Faction::Blues, Faction::Reds}) {
      battle.battle->Of(side).MakeInvincible();
      battle.battle->Of(side).DroneManager().SetNumOfDrones(12);
    }
  }
  void Make(const data::UnitKey& unit, Faction side) {
    auto& factory = dynamic_cast<IFactory&>(battle.Build(Buildings::AirFactory, side));
    factory.StartBuildingUnit(battle.battle->Factories().PrefabFactory().GetUnitWrapperPrefab(unit));
  }
  int LostIn(double seconds, Faction side) {
    int lost = 0;
    const Subscription losses = battle.battle->Of(side).UnitMonitor().UnitDestroyed().Subscribe([&] { ++lost; });
    battle.Run(seconds);
    return lost;
  }
  TestBattle battle;
};

TEST(CompanyTest, AnAntiAirGunSparesItsOwnFighters) {
  Company company;
  company.battle.Build(Buildings::FlakTurret);
  company.Make(Units::Fighter, Faction::Blues);
  company.Make(Units::Bomber, Faction::Reds);
  EXPECT_EQ(company.LostIn(240, Faction::Blues), 0);
}

}  // namespace
}  // namespace warfleet::battle
