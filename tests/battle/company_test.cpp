// Units and buildings that work alone must also work together.
#include <gtest/gtest.h>

#include "test_battle.h"

namespace warfleet::battle {
namespace {

using Buildings = data::StaticPrefabKeys::Buildings;
using Units = data::StaticPrefabKeys::Units;
using Hulls = data::StaticPrefabKeys::Hulls;

class Company {
 public:
  explicit Company(const data::HullKey& own = Hulls::Trident) : battle({}, own) {
    for (const Faction side : {Faction::Blues, Faction::Reds}) {
      battle.battle->Of(side).MakeInvincible();
      battle.battle->Of(side).DroneManager().SetNumOfDrones(12);
    }
  }
  int LostIn(double seconds, Faction side) {
    int lost = 0;
    const Subscription losses = battle.battle->Of(side).UnitMonitor().UnitDestroyed().Subscribe([&] { ++lost; });
    battle.Run(seconds);
    return lost;
  }
  TestBattle battle;
};

// Copters hover over the middle of the ship, and the gun's barrel can't be lowered to what is beside it.
TEST(CompanyTest, AnAntiAirGunReachesCoptersFromTheHighestPlace) {
  Company company(Hulls::Eagle);
  Cruiser& cruiser = *company.battle.player;
  const auto places = cruiser.SlotAccessor().GetFreeSlots(SlotType::Deck);
  const auto height = [](const ISlot* place) { return place->Position().y; };
  cruiser.ConstructBuilding(company.battle.Prefab(Buildings::AntiAirTurret),
                            **std::ranges::max_element(places, {}, height));
  company.battle.Produce(Units::SteamCopter, Faction::Reds);
  EXPECT_GT(company.LostIn(180, Faction::Reds), 0);
}

TEST(CompanyTest, AnAntiAirGunSparesItsOwnFighters) {
  Company company;
  company.battle.Build(Buildings::FlakTurret);
  company.battle.Produce(Units::Fighter, Faction::Blues);
  company.battle.Produce(Units::Bomber, Faction::Reds);
  EXPECT_EQ(company.LostIn(240, Faction::Blues), 0);
}

}  // namespace
}  // namespace warfleet::battle
