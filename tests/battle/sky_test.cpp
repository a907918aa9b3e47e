/*
 * These cases place the background image for a given aspect ratio, move and replace clouds, choose
 * a camera's sky, and decide when music starts, swells or counts as dangerous. Time passes only
 * where a case ticks a MultiFrameUpdater or runs its scene, so waits are exact and need no
 * sleeping. The danger cases share a fixture in which two health monitors and a DangerMonitor
 * watch one TestBattle. The other cases build what they need locally.
 */
#include "battle/scene/sky.h"

#include <gtest/gtest.h>

#include "battle/scene/battle_audio.h"
#include "core/fetchers.h"
#include "core/i_sound_players.h"
#include "data/content/static_prefab_keys.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/drawing/camera.h"
#include "engine/objects/templates.h"
#include "engine/sound/audio.h"
#include "test_battle.h"

namespace warfleet::battle {

TEST(BackgroundImageStatsTest, StandsAtTheHeightThatSuitsTheScreen) {
  BackgroundImageStats stats;
  stats.positionAt4to3 = {50, 100};
  // (189 - 100) / (1.778 - 1.333) = 89 / 0.445 = 200.
  stats.yPositionAt16to9 = 189;  // so y rises by 200 per unit of the aspect ratio
  const struct {
    // The last two rows leave that straight line: it would give about -17 at 0.75 and 233.4 at 2,
    // where 140 less is expected.
    float aspect, y;
  } screens[] = {{1.333f, 100}, {1.778f, 189}, {0.75f, -300}, {2, 189 + 44.4f - 140}};
  for (const auto& screen : screens) {
    const Vector2 position = stats.FindPosition(screen.aspect);
    EXPECT_EQ(50, position.x);
    EXPECT_NEAR(screen.y, position.y, 0.01f);
  }
}

TEST(CloudTeleporterTest, ACloudThatHasDriftedOutOfSightComesBackOnTheLeft) {
  Scene scene("Test");
  auto& first = scene.AddObject("First").Add<CloudController>();
  auto& second = scene.AddObject("Second").Add<CloudController>();
  first.SetX(-500);
  second.SetX(1500);
  MultiFrameUpdater updater(0.2f);
  // The teleporter is never called directly; the updater's ticks drive it, and a tick of 0.2 fills
  // the updater's interval.
  const CloudTeleporter teleporter(updater, first, second);
  updater.Tick(0.2f);
  EXPECT_EQ(1500, second.X());
  // The limit is exclusive: 1500 stays and 1501 jumps. The gap of 2001 to the other cloud at -500
  // reappears on its left, -500 - 2001 = -2501.
  second.SetX(1501);
  updater.Tick(0.2f);
  EXPECT_EQ(-2501, second.X());

  first.SetX(1501);
  second.SetX(-500);
  updater.Tick(0.2f);
  EXPECT_EQ(-2501, first.X());
  EXPECT_EQ(-500, second.X());
}

TEST(CloudControllerTest, AnotherSkyReplacesItsClouds) {
  Scene scene("Test");
  auto& cloud = scene.AddObject("Cloud").Add<CloudController>();
  SkyStats sky;
  for (const char* clouds : {"FairClouds", "StormClouds"}) {
    sky.clouds.root = &Templates::Load(clouds);
    cloud.Initialise(sky);
  }
  // Clouds are counted only after the scene has run, so the replaced ones may linger until then.
  scene.Run(0.1);
  ASSERT_EQ(1u, cloud.GameObject().Children().size());
  EXPECT_EQ("StormClouds(Clone)", cloud.GameObject().Children().front()->name);
}

TEST(CloudInitialiserTest, AnUnknownSkyIsReportedAndTheFirstOneShown) {
  const auto skyOf = [](const char* name) {
    Scene scene("Test");
    auto& camera = scene.AddObject("Camera").Add<Camera>();
    auto& clouds = Templates::Clone(Templates::Load("BattleScene/Sky"), scene.AddObject("Sky")).Get<CloudInitialiser>();
    MultiFrameUpdater updater(1);
    Random weather(1);
    clouds.Initialise(camera, name, {}, updater, weather);
    // The scene ends with this call, so callers may compare the returned pointer but not follow
    // it.
    return camera.sky;
  };
  log::Recorder log;
  const auto* const first = skyOf("Skybox1-Morning");
  // This must come before the unknown name is tried, which adds a line to the same log.
  EXPECT_TRUE(log.Lines().empty());
  EXPECT_EQ(first, skyOf("Skybox9-Eclipse"));
  EXPECT_TRUE(log.Has("Skybox9-Eclipse"));
}

TEST(BackgroundImageStatsTest, EveryBattleHasItsCoast) {
  PrefabFetcher fetcher;
  // Levels count from 1 and side quests from 0, both ends included: 40 + 24 = 64 keys.
  for (int level = 1; level <= 40; ++level)
    EXPECT_NO_THROW(fetcher.GetPrefab(data::LevelBackgroundImageStatsKey(level)));
  for (int quest = 0; quest <= 23; ++quest)
    EXPECT_NO_THROW(fetcher.GetPrefab(data::SideQuestBackgroundImageStatsKey(quest)));
}

// ---------------------------------------------------------------- music

class DangerTest : public testing::Test {
 protected:
  DangerTest()
      : playerHealth(*battle.player, 0.3f),
        opponentHealth(*battle.opponent, 0.3f),
        monitor(battle.scene->AddObject("Deferrer").Add<TimeScaleDeferrer>(), *battle.player, *battle.opponent,
                playerHealth, opponentHealth) {}
  bool IsInDanger() const { return monitor.IsInDanger().Value(); }

  // Members are initialised in this order, so the battle must stay above the monitors that refer
  // to its cruisers.
  TestBattle battle{{.isRich = true, .isTurbo = true}};
  HealthThresholdMonitor playerHealth, opponentHealth;
  DangerMonitor monitor;
};

TEST_F(DangerTest, LastsForAWhileAfterTheLastGreatWeapon) {
  using Buildings = data::StaticPrefabKeys::Buildings;
  // Undamaged cruisers keep low health from raising the alarm, which leaves the weapons as its
  // only cause.
  battle.player->MakeInvincible();
  battle.opponent->MakeInvincible();
  battle.Build(Buildings::AntiShipTurret);
  EXPECT_FALSE(IsInDanger());
  battle.Build(Buildings::Artillery, Faction::Reds).Destroy();
  EXPECT_TRUE(IsInDanger());
  battle.Run(20);
  battle.Build(Buildings::Artillery);
  // At least 75 seconds have passed since the first artillery but 55 since the second, so the
  // second has prolonged the danger. It ends before 61.
  battle.Run(55);
  EXPECT_TRUE(IsInDanger());
  battle.Run(6);
  EXPECT_FALSE(IsInDanger());
}

TEST_F(DangerTest, LastsUntilTheCruiserIsRepaired) {
  Cruiser& player = *battle.player;
  // Health falls to 25%, below the threshold of 30%, and the repair lifts it to 35%.
  player.TakeDamage(0.75f * player.MaxHealth(), nullptr);
  EXPECT_TRUE(IsInDanger());
  player.RepairCommand().Execute(0.1f * player.MaxHealth());
  EXPECT_FALSE(IsInDanger());
}

// Scenes ask for their music without knowing whether it is still playing, for example after a battle that was left.
TEST(MusicPlayerTest, ATrackBeginsAgainOnlyAfterAStop) {
  struct Player final : ISingleSoundPlayer {
    // With this answer MusicPlayer can't learn from the player that its track is on, and has to
    // remember it.
    bool IsPlayingSound() const override { return false; }
    void PlaySound(const SoundKey&, bool) override { ++started; }
    void PlaySound(const AudioClip&, bool) override {}
    void Stop() override {}
    int started = 0;
  } player;
  MusicPlayer music(player);
  for (int again = 0; again < 2; ++again) music.PlayScreensSceneMusic();
  EXPECT_EQ(1, player.started);
  music.Stop();
  music.PlayScreensSceneMusic();
  EXPECT_EQ(2, player.started);
}

TEST(LayeredMusicPlayerTest, TheSecondLayerFadesInAndOut) {
  Scene scene("Test");
  SceneObject& object = scene.AddObject("Music");
  auto& music = object.Add<LayeredMusicPlayer>();
  music.primarySource = &object.AddChild("Calm").Add<AudioSource>();
  music.secondarySource = &object.AddChild("Danger").Add<AudioSource>();
  music.Initialise({{SoundType::Music, "zarro-base"}, {SoundType::Music, "zarro-danger"}});
  music.Play();
  // Both layers run from the start, the second one silently, so that a fade need only change its
  // volume.
  EXPECT_TRUE(music.primarySource->IsPlaying() && music.secondarySource->IsPlaying());
  EXPECT_EQ(0, music.secondarySource->volume);
  music.PlaySecondary();
  scene.Run(1);
  // Half the volume after one second means a fade of two seconds; after 2.1 it must rest at
  // exactly 1.
  EXPECT_NEAR(0.5f, music.secondarySource->volume, 0.02f);
  scene.Run(1.1);
  EXPECT_EQ(1, music.secondarySource->volume);
  music.StopSecondary();
  scene.Run(2.1);
  EXPECT_EQ(0, music.secondarySource->volume);
  EXPECT_EQ(1, music.primarySource->volume);
}

}  // namespace warfleet::battle
