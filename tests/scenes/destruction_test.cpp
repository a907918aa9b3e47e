/*
 * Follows the outcome of a battle from the rules that turn damage and time into rewards to the
 * scene that shows them. The application model records a result, pays for it and leaves a
 * description of the reward, which the scene only displays. The model and the battle's statistics
 * are shared by the whole program, so the scene tests fill both before they create the scene, and
 * renew the model when they are done. Time passes only when a test runs its scene, which is how
 * the tests can look between two steps of the display. The remaining tests cover the texts, the
 * ranks and the fireworks.
 */
#include <gmock/gmock.h>

#include "battle/scene/destruction_statistics.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/rewards.h"
#include "engine/drawing/particles.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"
#include "player.h"
#include "scenes/destruction_scene.h"
#include "ui/buttons.h"
#include "ui/destruction_ranker.h"

namespace warfleet::scenes {

using data::RewardRules;

TEST(RewardRulesTest, PayForMuchDestructionInLittleTime) {
  const RewardRules rules(data::ShopCatalogue::GameConfigs());
  // The same damage is worth more in less time: 1600 after 300 seconds, but twelve million after a
  // hundredth of a second. Without damage the score is zero.
  EXPECT_EQ(1600, rules.CalculateScore(300, 12000));
  EXPECT_EQ(12000 * 1000, rules.CalculateScore(0.01f, 12000));
  EXPECT_EQ(0, rules.CalculateScore(300, 0));
  // Coins come in whole steps, so a score of 999 is still worth nothing and 1000 is worth the
  // first coin.
  EXPECT_EQ(0, rules.CalculateCoins(999));
  EXPECT_EQ(1, rules.CalculateCoins(1000));
  EXPECT_EQ(5, rules.CalculateCoins(5000));
  EXPECT_EQ(120, rules.CalculateCredits(12000));
  // Credits stop at 1250 however great the damage is. The 64-bit value also shows that large
  // numbers are not cut to 32 bits on the way.
  EXPECT_EQ(1250, rules.CalculateCredits(int64_t{1} << 40));
  // Rules without any configuration pay nothing, even for damage that earned 120 credits above.
  EXPECT_EQ(0, RewardRules({}).CalculateCredits(12000));
}

TEST(RewardRulesTest, CampaignLevelsPayOnceAndSkirmishesNever) {
  data::ApplicationModel& application = BeginAnew();
  // The first level that has not been won yet, and so one that still pays.
  const int next = application.GetDataProvider().GetGameModel().NumOfLevelsCompleted() + 1;
  application.SetSelectedLevel(next);
  EXPECT_TRUE(application.PaysRewards());
  application.Mode = GameMode::Skirmish;
  EXPECT_FALSE(application.PaysRewards());
  application.Mode = GameMode::SideQuest;
  // One level further on, a side quest pays while the campaign does not. The selection stays the
  // same for both checks, so only the mode makes the difference.
  application.SetSelectedLevel(next + 1);
  EXPECT_TRUE(application.PaysRewards());
  application.Mode = GameMode::Campaign;
  EXPECT_FALSE(application.PaysRewards());
  data::ApplicationModelProvider::Reset();
}

// The player is paid even if the game is closed right after the victory.
TEST(RewardRulesTest, AVictoryIsPaidWhenItIsDecidedAndOnce) {
  // A pointer rather than a reference, because the model is replaced halfway through the test.
  data::ApplicationModel* application = &BeginAnew();
  application->SetSelectedLevel(1);
  application->RecordResult(true, 12000, 300);
  // Drops the model from memory. Whatever the next one knows about the victory must have been
  // saved by RecordResult itself.
  data::ApplicationModelProvider::Reset();
  application = &data::ApplicationModelProvider::ApplicationModel();
  const data::GameModel& game = application->GetDataProvider().GetGameModel();
  EXPECT_EQ(1, game.NumOfLevelsCompleted());
  EXPECT_EQ(51, game.Coins);
  EXPECT_EQ(120, game.Credits);

  application->RecordResult(true, 12000, 300);
  EXPECT_FALSE(application->LastReward) << "a campaign level should pay only once";
  // Set by hand, since the second victory left no reward and the results screen needs one to show.
  application->LastReward = {1, 120};
  battle::DestructionStatistics::Last().Set(battle::TargetType::PlayedTime, 0, 0, 300);
  Scene scene("Results");
  Templates::Fill(scene, "DestructionScene");
  scene.Run(1);
  // The screen takes the reward away once it has dealt with it, so it can't be shown a second
  // time.
  EXPECT_FALSE(application->LastReward);
  EXPECT_EQ(51, game.Coins) << "the results screen should show the reward without paying it again";
  BeginAnew();
}

TEST(DestructionSceneTest, TheRewardIsShownBeforeThePlayerCanGoOn) {
  BeginAnew().LastReward = {1, 120};
  // Without damage there is no promotion, which would delay the buttons.
  battle::DestructionStatistics::Last().Reset(Difficulty::Normal, battle::Faction::Blues);
  battle::DestructionStatistics::Last().Set(battle::TargetType::PlayedTime, 0, 0, 300);
  Scene scene("Results");
  Templates::Fill(scene, "DestructionScene");
  const SceneObject& foot = scene.FindObject("Display")->Child("Report/Foot");
  scene.Run(1.5);
  // The report is still being presented after 1.5 seconds, so the player can't leave yet.
  EXPECT_FALSE(foot.Child("Next").IsActive());
  // Skipping brings up the rewards within 0.2 seconds, but the button to go on follows only during
  // the next second.
  foot.Child("Skip").Get<ui::CanvasGroupButton>().TriggerClick();
  scene.Run(0.2);
  EXPECT_TRUE(foot.Child("Rewards").IsActive());
  EXPECT_FALSE(foot.Child("Next").IsActive()) << "a second press should not skip the reward";
  scene.Run(1);
  EXPECT_TRUE(foot.Child("Next").IsActive());
  BeginAnew();
}

// The money and the notoriety have already changed, so the player learns only here what a match has brought.
TEST(DestructionSceneTest, TellsThePlayerHowAMatchEndedAndWhatItBrought) {
  const struct {
    data::ApplicationModel::MatchReward match;
    // When whyUnpaid is null, the rewards should appear. Otherwise it is a part of the sentence
    // that explains why there are none.
    const char *title, *notoriety, *whyUnpaid;
  } cases[] = {
      {{.wasVictory = true, .counts = true, .coins = 1, .notorietyGained = 15}, "Victory!", "+15", nullptr},
      {{.counts = true, .credits = 9, .entryCoins = 1, .notorietyGained = -15}, "Sunk!", "−15", nullptr},
      {{.wasVictory = true}, "Victory!", "", "within a minute"},
      {{.wasCutOff = true}, "Connection lost", "", "costs nothing"},
      {{.notorietyGained = -15, .wasCutOff = true}, "Connection lost", "−15", "only notoriety"},
      {{.entryCoins = 100, .notorietyGained = -15, .hasSlept = true}, "Sunk!", "−15", "your entry fee"},
      {{.notorietyGained = -15, .hasSlept = true}, "Sunk!", "−15", "your opponent won"},
  };
  // Each case gets its own model, statistics and scene, so nothing is carried over from the one
  // before.
  for (const auto& [match, title, notoriety, whyUnpaid] : cases) {
    BeginAnew().LastMatchReward = match;
    battle::DestructionStatistics::Last().Reset(Difficulty::Normal, battle::Faction::Blues);
    battle::DestructionStatistics::Last().Set(battle::TargetType::PlayedTime, 0, 0, 300);
    Scene scene("Results");
    Templates::Fill(scene, "DestructionScene");
    const SceneObject& report = scene.FindObject("Display")->Child("Report");
    const auto text = [&report](const char* place) { return report.Child(place).Get<ui::Text>().GetText(); };
    scene.Run(1.5);
    report.Child("Foot/Skip").Get<ui::CanvasGroupButton>().TriggerClick();
    scene.Run(0.2);
    EXPECT_EQ(title, text("Title/Label"));
    // The expected text has a real minus sign, not the hyphen of a number printed in the usual
    // way.
    EXPECT_EQ(notoriety, text("Ledger/Rank/Notoriety/Gained"));
    EXPECT_EQ(!whyUnpaid, report.Child("Foot/Rewards").IsActive());
    // Compares only the telling words, so the rest of the sentence can be reworded freely.
    if (whyUnpaid) EXPECT_THAT(text("Foot/Unpaid/Text"), testing::HasSubstr(whyUnpaid));
  }
  BeginAnew();
}

TEST(DestructionSceneTest, DamageCountsOnAboveTheHighestRank) {
  // The lifetime score already includes this battle. With 5,000 for the ships below, the display
  // has to start at 3,000,000 − 5,000 = 2,995,000 and count up to the full sum. The highest rank
  // begins at 2,562,500, so all of this happens above it.
  BeginAnew().GetDataProvider().GetGameModel().LifetimeDestructionScore = 3000000;
  battle::DestructionStatistics& statistics = battle::DestructionStatistics::Last();
  statistics.Reset(Difficulty::Normal, battle::Faction::Blues);
  statistics.Set(battle::TargetType::Ships, 1, 5000);
  statistics.Set(battle::TargetType::PlayedTime, 0, 0, 300);
  Scene scene("Results");
  Templates::Fill(scene, "DestructionScene");
  const SceneObject& report = scene.FindObject("Display")->Child("Report");
  const auto damage = [&] { return report.Child("Ledger/Rank/XP").Get<ui::Text>().GetText(); };
  scene.Run(0.5);
  EXPECT_EQ("2,995,000", damage());
  report.Child("Foot/Skip").Get<ui::CanvasGroupButton>().TriggerClick();
  scene.Run(2);
  EXPECT_EQ("3,000,000", damage());
  BeginAnew();
}

TEST(DestructionNumbersTest, AreShortWords) {
  EXPECT_EQ("0", FormatNumber(0));
  // The argument counts millions. Digits are cut off rather than rounded: 1239 gives 1.23 billion,
  // not 1.24, and 999999 stays below a trillion.
  EXPECT_EQ("1 million", FormatNumber(1));
  EXPECT_EQ("1.23 billion", FormatNumber(1239));
  EXPECT_EQ("999 billion", FormatNumber(999999));
  EXPECT_EQ("1 trillion", FormatNumber(1000000));
  // Half seconds are dropped, hours appear only when there are any, and a full day is no longer
  // written as a time at all.
  EXPECT_EQ("00:59", FormatTime(59.5f));
  EXPECT_EQ("01:00:00", FormatTime(3600));
  EXPECT_EQ("Owwww", FormatTime(86400));
}

TEST(DestructionRankerTest, RanksEndWhereTheNextBegin) {
  using ui::DestructionRanker;
  // The pairs lie on both sides of a limit: 2499 is still rank 0 and 2500 is rank 1. The last one
  // shows that the rank stays at 33 however high the score is.
  const std::pair<int64_t, int> cases[] = {{0, 0},    {2499, 0},     {2500, 1},     {4999, 1},
                                           {5000, 2}, {2562499, 32}, {2562500, 33}, {int64_t{1} << 50, 33}};
  for (const auto& [score, rank] : cases) EXPECT_EQ(rank, DestructionRanker::CalculateRank(score)) << score;
  EXPECT_EQ(2500, DestructionRanker::CalculateXpToNextLevel(0));
  // There is no next rank above the highest, so nothing remains to be earned.
  EXPECT_EQ(0, DestructionRanker::CalculateXpToNextLevel(3000000));
}

TEST(FireworksTest, BurnOnUntilThePlayerGoesOn) {
  Scene scene("Test");
  SceneObject& stage = scene.AddObject("Stage");
  const auto& particles = Templates::Clone(Templates::Load("_Firework"), stage).Get<ParticleSystem>();
  auto& next = scene.AddObject("Next").Add<ui::CanvasGroupButton>();
  // The component sits on the button's own object, not on the stage with the fireworks, and has to
  // find the particles from there.
  next.GameObject().Add<StopParticlesOnStage>();
  scene.Run(20);
  // Still burning after 20 seconds, so it is the click that ends them and not their age.
  EXPECT_TRUE(particles.IsAlive());
  next.TriggerClick();
  // Leaves time for the particles that are already in the air to burn out.
  scene.Run(5);
  EXPECT_FALSE(particles.IsAlive());
}

}  // namespace warfleet::scenes
