/*
 * Follows OnlineStart through a whole session: the first start, changed values, a service that
 * goes away, and one that returns without its records. Begin returns at once and reports through
 * Refreshed, so the test starts it, waits for the signal and then looks at the state of the
 * matches, the prices and the player. Each part continues from the state that the previous one
 * left, so their order can't be changed.
 */
#include "data/model/online_start.h"

#include <gmock/gmock.h>

#include "data/model/data_provider.h"
#include "engine/base/log.h"
#include "engine/files/preferences.h"
#include "network/service/online.h"
#include "network/test_service.h"

namespace warfleet::network {

using data::MatchService;

// The game adopts the configuration that the service sends.
TEST(OnlineStartTest, TheMenusLearnWhatTheServiceSaysWithoutWaitingForIt) {
  log::Recorder log;
  const std::string values = R"("ECO_CONFIG": {"categories": [{"items": [{"coins": "12"}]}, {}, {}, {}]}, )";
  TestService service("", "{" + values + R"("CURRENT_VERSION": "1.0.0", "PVP_SERVER_AVAILABLE": true})");
  // The saved configuration can't be read, which must not keep anybody from playing.
  const std::string kept = files::SavedData() + "/configuration.json";
  // Whatever an earlier run left here has to go first, or the directory could not be created under
  // this name.
  std::filesystem::remove(kept);
  std::filesystem::create_directory(kept);
  auto player = std::make_unique<OnlineService>(ServicePlace{service.address, ""}, "menus");
  // Taken before the pointer is moved into the game. The move hands over the ownership but leaves
  // the object where it is, so the reference stays valid as long as the game keeps it.
  const OnlineService& online = *player;
  const Online game(std::move(player));
  const std::string file = files::SavedData() + "/online_start.wfms";
  data::DataProvider provider(std::make_shared<data::StaticData>(),
                              data::Serializer(data::ModelFilePathProvider(file)));
  data::OnlineStart start(provider);
  int refreshed = 0;
  const Subscription heard = start.Refreshed().Subscribe([&] { ++refreshed; });
  // Begins twice in a row, because a second call during a running start must do no harm. An
  // unchanged count directly afterwards shows that Begin didn't wait.
  const auto begin = [&] {
    const int before = refreshed;
    start.Begin();
    start.Begin();
    EXPECT_EQ(before, refreshed) << "the start should not wait for the service";
    EXPECT_TRUE(RunUntil([&] { return refreshed > before; }));
    for (int i = 0; i < 5; ++i) Scenes::Current().Frame(0.01);
  };

  begin();
  EXPECT_EQ(MatchService::Available, start.Matches().Value());
  EXPECT_FALSE(online.PlayerId().empty());
  // The price comes as the text "12" in the first category and must reach the model as a number.
  EXPECT_EQ(12, provider.GetGameModel().Captains[0]->captainCost);

  // None of these values say that servers are available, so the result is Unavailable unless the
  // version asks for an update. A needed update comes first, as 99.0 shows.
  for (const auto& [version, expected] :
       {std::pair("99.0", MatchService::UpdateNeeded), std::pair("0.99.5", MatchService::Unavailable),
        std::pair("EDITOR", MatchService::Unavailable)}) {
    service.SetValues("{" + values + R"("CURRENT_VERSION": ")" + version + "\"}");
    begin();
    EXPECT_EQ(expected, start.Matches().Value()) << version;
  }

  // The service is away at the moment of a victory, and is told later.
  const std::string match = Play(OnlineService::Current(), "nobody");
  const auto goAway = [&] {
    service.process.reset();
    start.Begin();
    EXPECT_TRUE(RunUntil([&] { return start.Matches().Value() == MatchService::Offline; }));
  };
  goAway();
  start.SendPoints(15, match);
  // The game remembers in its preferences that a rating has still to be sent.
  const auto isRatingUntold = [] { return Preferences::Current().Int("RATINGUNTOLD") == 1; };
  EXPECT_TRUE(isRatingUntold());
  service.Restart();
  // The new process needs a moment until it answers, and a start before that would only find the
  // service offline again.
  EXPECT_TRUE(RunUntil([&] { return Answer(Services::Current().internet->IsReachable(1000)); }));
  begin();
  EXPECT_TRUE(RunUntil([&] { return !isRatingUntold(); }));
  EXPECT_EQ(15, BestScore(OnlineService::Current()));

  // The service comes back with an empty database. The player gets a new account, and everything else stays as it was.
  goAway();
  start.SendPoints(0, "");
  EXPECT_TRUE(isRatingUntold());
  // The database may be removed only while the process is stopped, as it is here. A running
  // service would keep using the file that it has open.
  std::filesystem::remove(service.folder + "/online.db");
  const std::string before = online.PlayerId();
  service.Restart();
  EXPECT_TRUE(RunUntil([&] { return Answer(Services::Current().internet->IsReachable(1000)); }));
  // The new database doesn't know the old account, so calls are refused until the next start signs
  // the player in again.
  EXPECT_EQ(ServiceError::Unauthorized, ReasonOf(OnlineService::Current().SetPlayerName("Ann")));
  begin();
  EXPECT_NE(before, online.PlayerId());
  EXPECT_TRUE(RunUntil([&] { return Answer(OnlineService::Current().SignIn()).Name == "Charlie#CaptainExo000"; }))
      << "the new account should have the player's name, which leaderboards show";
  EXPECT_TRUE(RunUntil([&] { return !isRatingUntold(); }));
  // The values that were set last are still in force, and they don't offer any servers.
  EXPECT_EQ(MatchService::Unavailable, start.Matches().Value());
  std::filesystem::remove(file);
  std::filesystem::remove(kept);
}

}  // namespace warfleet::network
