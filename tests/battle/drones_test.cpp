/*
 * Checks how a DroneManager shares a fixed number of drones among consumers that each need a
 * minimum. Consumers are served in the order in which they are added, and a change of focus moves
 * the surplus between them. A consumer has either none or at least what it needs.
 */
#include "battle/hulls/drones.h"

#include <gtest/gtest.h>

namespace warfleet::battle {
namespace {

using State = DroneConsumerState;

TEST(DroneManagerTest, SharesDronesAsTheyAreAskedForAndFocused) {
  DroneManager manager;
  manager.SetNumOfDrones(6);
  DroneConsumer a(2, manager), b(2, manager);
  manager.AddDroneConsumer(a);
  EXPECT_EQ(6, a.NumOfDrones());
  EXPECT_EQ(State::AllFocused, a.State());
  manager.AddDroneConsumer(b);
  EXPECT_EQ(0, b.NumOfDrones());
  manager.ToggleDroneConsumerFocus(b);
  // The a consumer keeps the 2 drones it needs, so 6 - 2 = 4 can move to b.
  EXPECT_EQ(4, b.NumOfDrones());
  EXPECT_EQ(State::Focused, b.State());
  EXPECT_EQ(2, a.NumOfDrones());
  EXPECT_EQ(State::Active, a.State());
  manager.RemoveDroneConsumer(b);
  EXPECT_EQ(6, a.NumOfDrones());
  EXPECT_EQ(State::Idle, b.State());
}

TEST(DroneManagerTest, TogglesBetweenAllDronesAndWhatIsNeeded) {
  DroneManager manager;
  manager.SetNumOfDrones(8);
  DroneConsumer d(1, manager), c(3, manager), b(2, manager);
  manager.AddDroneConsumer(c);
  manager.AddDroneConsumer(b);
  manager.AddDroneConsumer(d);
  manager.ToggleDroneConsumerFocus(d);
  manager.ToggleDroneConsumerFocus(d);
  manager.ToggleDroneConsumerFocus(d);
  ASSERT_EQ(8, d.NumOfDrones() + c.NumOfDrones() + b.NumOfDrones());
  // The toggles before may have left d in either focused state, so this goes on until it has all
  // drones.
  for (int i = 0; i < 3 && d.State() != State::AllFocused; ++i) manager.ToggleDroneConsumerFocus(d);
  EXPECT_EQ(8, d.NumOfDrones());
  EXPECT_EQ(0, c.NumOfDrones());
  manager.ToggleDroneConsumerFocus(d);
  // The three need 1 + 3 + 2 = 6 of the 8 drones. The 2 left over go to d, which has the focus: 1
  // + 2 = 3.
  EXPECT_EQ(3, d.NumOfDrones());
  EXPECT_EQ(3, c.NumOfDrones());
  EXPECT_EQ(2, b.NumOfDrones());
}

TEST(DroneManagerTest, NeverGivesMoreThanThereAre) {
  DroneManager manager;
  manager.SetNumOfDrones(8);
  DroneConsumer big(8, manager), small(1, manager);
  manager.AddDroneConsumer(big);
  manager.SetNumOfDrones(6);
  EXPECT_EQ(State::Idle, big.State());
  manager.SetNumOfDrones(8);
  EXPECT_EQ(0, big.NumOfDrones()) << "only the two new drones should be offered, which are too few";
  manager.RemoveDroneConsumer(big);
  manager.SetNumOfDrones(6);
  manager.AddDroneConsumer(big);  // a factory that resumes after a drone station was lost
  EXPECT_EQ(0, big.NumOfDrones());
  manager.AddDroneConsumer(small);
  EXPECT_EQ(6, small.NumOfDrones());
  // 3 is less than the 8 that this consumer needs.
  EXPECT_THROW(big.SetNumOfDrones(3), std::invalid_argument);
  EXPECT_THROW(DroneConsumer(-1, manager), std::invalid_argument);
}

}  // namespace
}  // namespace warfleet::battle
