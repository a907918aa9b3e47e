#include <gtest/gtest.h>

#include "network/two_devices.h"

namespace warfleet::network {

using battle::Faction;
using Buildings = data::StaticPrefabKeys::Buildings;
using Units = data::StaticPrefabKeys::Units;
using Hulls = data::StaticPrefabKeys::Hulls;

TEST(MatchTest, BothDevicesSeeTheSameWar) {
  battle::BattleRules rules = RulesOfMatch(Hulls::Longbow, Hulls::Rockjaw);
  rules.isRich = true;
  for (battle::SideSetup& side : rules.sides) side.buildSpeedMultiplier = 5;
  TwoDevices devices(rules);
  devices.Run(0.5);
  ASSERT_TRUE(devices.host->HasBegun() && devices.guest->HasBegun());
  TestPlayer left(devices, Faction::Blues, {Buildings::NavalFactory, Buildings::AirFactory, Buildings::Artillery, Buildings::AntiAirTurret, Buildings::ShieldGenerator},
                  Units::Frigate, Units::Bomber);
  TestPlayer right(devices, Faction::Reds, {Buildings::AirFactory, Buildings::NavalFactory, Buildings::Mortar, Buildings::SamSite, Buildings::RocketLauncher},
                   Units::AttackBoat, Units::Fighter);
  for (int part = 0; part < 4; ++part) {
    for (int second = 0; second < 30; ++second) {
      devices.Run(1);
      left.Play();
      right.Play();
    }
    EXPECT_EQ("", devices.Differences()) << "after " << 30 * (part + 1) << " s";
  }
  EXPECT_GT(devices.host->GetStream().Objects().size(), 30u);
  RecordProperty("bytesASecond", static_cast<int>(devices.host->GetStream().BytesSent() / 120));
}

}  // namespace warfleet::network
