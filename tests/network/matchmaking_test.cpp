#include "network/matchmaking.h"

#include <gmock/gmock.h>

#include "network/connection_manager.h"
#include "network/online.h"
#include "network/test_service.h"
#include "player.h"

namespace warfleet::network {

// While the service was away for long, the lobby in which he waits has ended.
TEST(MatchmakingTest, WhoeverWaitsCanAlwaysBeFound) {
  BeginAnew();
  const TestService service;
  const Online game(std::make_unique<OnlineService>(ServicePlace{service.address, ""}, "ann"));
  OnlineService bob({service.address, ""}, "bob");
  Answer(bob.SignIn());
  Scenes::Current().Load("PvPInitializeScene");
  Scenes::Current().Frame(0.02);
  Scenes::Current().LoadBeside("PvPBootScene");
  std::vector<Lobby> open;
  const auto isFoundAfter = [&](const std::string& last) {
    return RunUntil([&] {
      for (int i = 0; i < 5; ++i) Scenes::Current().Frame(0.02);
      open = Answer(bob.QueryLobbies({16, 1}));
      return open.size() == 1 && open[0].Id != last && open[0].ValueOf("RelayJoinCode");
    });
  };
  ASSERT_TRUE(isFoundAfter(""));
  EXPECT_EQ("PracticeWreckyards", open[0].ValueOf("GameMap"));
  const std::string first = open[0].Id;
  Answer(OnlineService::Current().DeleteLobby(first));
  EXPECT_TRUE(isFoundAfter(first));
  EndNetworkedPlay();
  Scenes::Current().RemoveAll();
}

}  // namespace warfleet::network
