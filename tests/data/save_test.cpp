/*
 * Checks how saved games outlive the program: a DataProvider is started on a file in a scratch
 * folder, dropped, and started again on whatever the file holds by then. Most tests put a game
 * there, through a first Start() or with Leave(), sometimes harm the file, and compare what the
 * next Start() loads. Nothing is handed from one provider to the next in memory, so a value that
 * reappears has come through storage. The later tests cover the selections, the next campaign
 * level, the record of victories and the defaults for hotkeys and graphics; those that alter the
 * global device or screen put the old values back.
 */
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "data/content/static_prefab_keys.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/nrbf.h"
#include "engine/base/device.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/drawing/screen.h"
#include "engine/files/files.h"
#include "engine/objects/fields.h"
#include "player.h"

namespace warfleet::data {

namespace {

using namespace StaticPrefabKeys;

// Gives a test its own folder, which exists before the test begins and is removed with everything
// in it afterwards. The constructor creates no game file, so the first Start() of a test that
// hasn't written one begins a new game.
class SaveTest : public testing::Test {
 protected:
  SaveTest() { std::filesystem::create_directories(folder); }
  ~SaveTest() override { std::filesystem::remove_all(folder); }

  // Loads the saved game as the program does when it starts.
  std::unique_ptr<DataProvider> Start() {
    // Static data and serializer are made afresh for every call, so two providers share nothing
    // but the path of the file.
    return std::make_unique<DataProvider>(std::make_shared<StaticData>(), Serializer(ModelFilePathProvider(file)));
  }
  // Writes a game to the file as an earlier version may have left it.
  void Leave(GameModel& game) { files::WriteAtomically(file, nrbf::Write(game)); }
  // The game exists in memory only. Tests alter it until it looks like the save they need and then
  // pass it to Leave().
  std::shared_ptr<GameModel> NewGame() { return StaticData().CreateInitialGameModel(); }

  // Must stay above the file's path, which is built from it: members are initialised in the order
  // of their declaration.
  const std::string folder = files::SavedData() + "/save_test";
  const std::string file = folder + "/GameModel.wfms";
};

}  // namespace

// Sets values that differ from those of a new game in many parts of the model, then reads them
// back through a second provider.
TEST_F(SaveTest, WhatThePlayerDoesSurvivesARestart) {
  {
    // The block ends the first provider's life before the second one starts, as quitting the
    // program would.
    const auto provider = Start();
    ASSERT_TRUE(files::Exists(file)) << "a new game should be saved at once";
    GameModel& game = provider->GetGameModel();
    game.AddCompletedLevel({1, Difficulty::Hard});
    game.AddCompletedLevel({2, Difficulty::Harder});
    game.AddCompletedSideQuest({9, Difficulty::Normal});
    game.LastBattleResult = BattleResult{2, true};
    // Ownership is kept twice, as a flag in the record and as a number in the list that
    // GetHeckles() returns. Both are set here and both are checked after the restart.
    game.Heckles[279]->isOwned = true;
    game.AddHeckle(279);
    // Puts the same pointer into a second list. The file has to keep that identity, because a
    // reloaded copy would no longer follow changes to the record in Heckles.
    game.OutstandingHeckleTransactions.push_back(game.Heckles[279]);
    // More than a signed 32-bit integer can hold (2,147,483,647), so a narrower type anywhere on
    // the way to the file and back would show.
    game.Coins = 3'000'000'000;
    game.PlayerLoadout->Hull = Hulls::Raptor;
    game.PlayerLoadout->AddSelectedVariant(12);
    game.PlayerLoadout->RemoveBuildItem(BuildingCategory::Factory, Buildings::AirFactory);
    game.Hotkeys->AttackRIB = keys::F7;
    game.Skirmish =
        SkirmishModel{Difficulty::Easy, true, Hulls::Flea, false, Hulls::Yeti, true, StrategyType::Boom, 12};
    // A quarter has an exact binary representation, so the volume can be compared with EXPECT_EQ
    // after loading.
    provider->GetSettingsManager().SetMasterVolume(0.25f);
    provider->GetSettingsManager().Save();
  }
  const auto provider = Start();
  const GameModel& game = provider->GetGameModel();
  EXPECT_THAT(game.CompletedLevels(),
              testing::ElementsAre(CompletedLevel{1, Difficulty::Hard}, CompletedLevel{2, Difficulty::Harder}));
  EXPECT_TRUE(game.IsSideQuestCompleted(9));
  EXPECT_TRUE(game.LastBattleResult->WasVictory);
  EXPECT_EQ(279, game.GetHeckles().back());
  EXPECT_TRUE(game.Heckles[279]->isOwned);
  EXPECT_EQ(game.Heckles[279], game.OutstandingHeckleTransactions.at(0)) << "should be the same record, not a copy";
  EXPECT_EQ(3'000'000'000, game.Coins);
  EXPECT_EQ(Hulls::Raptor, game.PlayerLoadout->Hull);
  EXPECT_EQ(std::vector{12}, game.PlayerLoadout->SelectedVariants);
  EXPECT_FALSE(game.PlayerLoadout->IsBuildingInList(BuildingCategory::Factory, Buildings::AirFactory));
  EXPECT_EQ(keys::F7, game.Hotkeys->AttackRIB);
  EXPECT_EQ(Difficulty::Normal, game.Skirmish->Difficulty) << "Easy is no longer offered for skirmishes";
  EXPECT_EQ(Hulls::Yeti, game.Skirmish->AICruiser);
  EXPECT_EQ(0.25f, provider->GetSettingsManager().MasterVolume());
  EXPECT_EQ(GameModel::ModelVersion::RemovedShowHelpLabel, game.Version);
  EXPECT_TRUE(game.IsBuildingUnlocked(Buildings::ShieldGenerator)) << "completing level 1 should unlock it";
  EXPECT_FALSE(game.IsBuildingUnlocked(Buildings::Mortar))
      << "the loot of the last victory should stay locked until the results screen shows it";
}

// Version 1.0.0 saved this game, whose player had won eight levels. A renamed field or a renumbered level would cost
// players their progress, although everything that is saved from then on would still be read.
TEST_F(SaveTest, AGameOfVersion1IsStillRead) {
  // Has to come before Start(): copy_file() fails when the target exists, and starting without a
  // file would create one.
  std::filesystem::copy_file(files::Assets() + "/../tests/data/first_game.wfms", file);
  const auto provider = Start();
  const GameModel& game = provider->GetGameModel();
  EXPECT_TRUE(game.HasAttemptedTutorial);
  // An assertion that ends the test, because the next line calls back(), which is undefined for an
  // empty list.
  ASSERT_EQ(8, game.NumOfLevelsCompleted());
  EXPECT_EQ((CompletedLevel{8, Difficulty::Hard}), game.CompletedLevels().back());
  EXPECT_TRUE(game.IsSideQuestCompleted(9));
  EXPECT_TRUE(game.IsHullUnlocked(Hulls::Bullshark));
  EXPECT_TRUE(game.IsBuildingUnlocked(Buildings::Railgun));
  EXPECT_TRUE(game.IsUnitUnlocked(Units::StratBomber));
  EXPECT_EQ("Ada", game.PlayerName);
  EXPECT_EQ(45, game.Coins);
  EXPECT_EQ(5200, game.Credits);
  EXPECT_EQ(8'500'000, game.LifetimeDestructionScore);
  EXPECT_EQ((std::vector{0, 7}), game.GetExos());
  EXPECT_EQ((std::vector{54, 159, 272, 279}), game.GetHeckles());
  EXPECT_EQ(std::vector{3}, game.GetBodykits());
  EXPECT_EQ(std::vector{12}, game.GetVariants());
  const Loadout& loadout = *game.PlayerLoadout;
  EXPECT_EQ(Hulls::Bullshark, loadout.Hull);
  EXPECT_EQ("CaptainExo007", loadout.CaptainName());
  EXPECT_EQ(3, loadout.SelectedBodykit);
  EXPECT_EQ(std::vector{12}, loadout.SelectedVariants);
  EXPECT_TRUE(loadout.IsUnitInList(UnitCategory::Aircraft, Units::StratBomber));
  EXPECT_EQ(keys::F7, game.Hotkeys->AttackRIB);
  EXPECT_EQ(0.25f, provider->GetSettingsManager().MasterVolume());
}

// Damages the file twice, to show that the second damaged file gets a number of its own instead of
// replacing the first.
TEST_F(SaveTest, ADamagedFileIsKeptAndANewGameBegins) {
  Start();
  // Taken while the file is whole. Both rounds cut to half of this size, and the second can do so
  // only because the start in the first round has put a new game in the place of the damaged one.
  const auto size = std::filesystem::file_size(file);
  for (int i = 1; i <= 2; ++i) {
    std::filesystem::resize_file(file, size / 2);
    // A new recorder for each round, so that the entry found below was logged by this start.
    log::Recorder log;
    const auto provider = Start();
    EXPECT_EQ(50, provider->GetGameModel().Coins);
    EXPECT_TRUE(log.Has("damaged" + std::to_string(i)));
    EXPECT_EQ(size / 2, std::filesystem::file_size(file + ".damaged" + std::to_string(i)));
    EXPECT_EQ("GameModel.wfms.damaged" + std::to_string(i), provider->TakeDamagedFile())
        << "the player should be told about the damaged file";
    EXPECT_EQ("", provider->TakeDamagedFile()) << "the player should be told only once";
  }
  // After two rounds of damage the file is whole again, so a further start has nothing to report
  // to the player or to the log.
  log::Recorder log;
  EXPECT_EQ("", Start()->TakeDamagedFile());
  EXPECT_TRUE(log.Lines().empty());
}

// The tutorial uses a new player's loadout, whatever the player has changed in their own.
TEST_F(SaveTest, ANewGameIsTheOnlyOneThatItsPlayerChanges) {
  const auto provider = Start();
  provider->GetGameModel().PlayerLoadout->RemoveBuildItem(BuildingCategory::Factory, Buildings::AirFactory);
  provider->GetGameModel().Coins = 3;
  // The provider's own game was changed above, but the initial model in its static data must still
  // have the factory and the 50 coins. Sharing a loadout between the two would fail here.
  const GameModel& initial = *provider->GetStaticData().InitialGameModel();
  EXPECT_TRUE(initial.PlayerLoadout->IsBuildingInList(BuildingCategory::Factory, Buildings::AirFactory));
  EXPECT_EQ(50, initial.Coins);
}

// Plants numbers outside the shop's range in the records, the owned list and the loadout, and
// expects each place to be cleaned up on loading.
TEST_F(SaveTest, WhatTheShopDoesNotSellIsDropped) {
  const auto old = NewGame();
  // The record stays in slot 7 but claims another number. After loading, slot 7 must carry index 7
  // again.
  old->Heckles[7]->index = 32767;
  old->Heckles[7]->isOwned = true;
  old->AddHeckle(32767);
  // Only 7 is a valid choice among these, so {32767, 7, -2} should come back as {7}: bad entries
  // go, and good ones between them stay.
  old->PlayerLoadout->CurrentHeckles = {32767, 7, -2};
  old->Bodykits.push_back(std::make_shared<BodykitData>());
  // The shop's 46 bodykits are numbered 0 to 45, which makes 46 the first number past the end. It
  // is replaced by -1 on loading.
  old->PlayerLoadout->SelectedBodykit = 46;
  Leave(*old);
  const auto provider = Start();
  const GameModel& game = provider->GetGameModel();
  EXPECT_EQ(46u, game.Bodykits.size()) << "bodykits that the shop doesn't know must be dropped";
  EXPECT_EQ(7, game.Heckles[7]->index);
  EXPECT_EQ(3u, game.GetHeckles().size());
  EXPECT_EQ(std::vector{7}, game.PlayerLoadout->CurrentHeckles);
  EXPECT_EQ(-1, game.PlayerLoadout->SelectedBodykit);
}

// Shortens two lists at their end, as if the game had been saved when the shop sold less, and
// expects them to be filled up without disturbing the records before the gap.
TEST_F(SaveTest, NewGoodsOfTheShopAreAdded) {
  const auto old = NewGame();
  old->Heckles.pop_back();
  old->Bodykits.pop_back();
  old->Bodykits[7]->isOwned = true;
  // The player's own key survives here, whereas the same key is replaced by Q in
  // OlderGamesAreCarriedOver.
  old->Hotkeys->Bomber = keys::P;
  Leave(*old);
  const auto provider = Start();
  const GameModel& game = provider->GetGameModel();
  ASSERT_EQ(280u, game.Heckles.size());
  EXPECT_EQ(279, game.Heckles.back()->index);
  EXPECT_EQ(46u, game.Bodykits.size());
  EXPECT_TRUE(game.Bodykits[7]->isOwned);
  EXPECT_EQ(keys::P, game.Hotkeys->Bomber);
}

// Loads 300 randomly damaged copies of a good file. Each may be refused with an exception or load
// with odd contents, but neither may crash the process.
TEST_F(SaveTest, NoDamageBringsTheGameDown) {
  Start();
  std::ifstream stream(file, std::ios::binary);
  const std::string saved{std::istreambuf_iterator<char>(stream), {}};
  const StaticData data;
  // The fixed seed yields the same damage in every run, so a failure can be repeated.
  Random random(3);
  int read = 0;
  for (int i = 0; i < 300; ++i) {
    std::string damaged = saved;
    // Overwrites up to three bytes. Fewer may change, since a position can be drawn twice or
    // receive the value it already had.
    for (int flips = 0; flips < 3; ++flips)
      damaged[random.Below(static_cast<int>(damaged.size()))] = static_cast<char>(random.Below(256));
    // The stream is a temporary that is closed at the end of this statement, so the whole content
    // is in the file before it is loaded.
    std::ofstream(file, std::ios::binary) << damaged;
    try {
      // Calls the serializer directly rather than through Start(), so that a refused file shows up
      // as an exception here.
      const auto game = Serializer(ModelFilePathProvider(file)).LoadGame(*data.InitialGameModel()->PlayerLoadout);
      ++read;
      // A damaged file may load without its build lists. They are created first because unlocking
      // loot below works on the loaded game.
      if (game->PlayerLoadout->Is_buildsNull()) game->PlayerLoadout->Create_buildsAnd_units();
      data.GetLevelLoot(2).Items().at(1)->UnlockItem(*game);
    } catch (const std::exception&) {
    }
  }
  // Keeps the test meaningful: if nearly every copy were refused, the steps after loading would
  // hardly run.
  EXPECT_GT(read, 20);
}

// Follows one provider through failed saves and a recovery: the old file stays as it was, and the
// unsaved coins stay in memory until saving works again.
TEST_F(SaveTest, AFailedSaveLeavesTheOldOne) {
  const auto provider = Start();
  const auto written = std::filesystem::last_write_time(file);
  std::filesystem::create_directory(file + ".new");  // makes saving fail
  log::Recorder log;
  EXPECT_FALSE(provider->TakeSaveFailure());
  provider->GetGameModel().Coins = 51;
  EXPECT_FALSE(provider->SaveGame());
  // Fails a second time on purpose. Two failures before anyone asks still make one report, so the
  // first call of TakeSaveFailure() gives true and the next one false.
  provider->SaveGame();
  EXPECT_TRUE(provider->TakeSaveFailure());
  EXPECT_FALSE(provider->TakeSaveFailure()) << "the player should be told only once";
  EXPECT_EQ(written, std::filesystem::last_write_time(file));
  std::filesystem::remove(file + ".new");
  // Another start sees the 50 coins of the old save, while the first provider still holds 51.
  EXPECT_EQ(50, Start()->GetGameModel().Coins);
  std::filesystem::remove_all(folder);
  provider->SaveGame();
  EXPECT_EQ(51, Start()->GetGameModel().Coins) << "saving should create the missing folder again";
}

// Stands in for a failing disk or missing permissions: a folder can't be read as a file.
TEST_F(SaveTest, AFileThatCannotBeReadIsLeftAlone) {
  std::filesystem::create_directory(file);
  log::Recorder log;
  const auto provider = Start();
  // The player gets a new game to play, although it can't be stored while the path is blocked.
  EXPECT_EQ(50, provider->GetGameModel().Coins);
  EXPECT_EQ("GameModel.wfms", provider->TakeUnreadableFile()) << "the player should be told about the unreadable file";
  EXPECT_FALSE(provider->TakeSaveFailure()) << "the file must not be replaced, so there is no failed save to report";
  EXPECT_TRUE(std::filesystem::is_directory(file));
  // Unlike a file that was read and found damaged, this one isn't set aside under another name
  // either.
  EXPECT_FALSE(files::Exists(file + ".damaged1"));
}

// Uses a building and a hull that the static keys don't contain, and expects the building to
// vanish and the hull to fall back to Trident.
TEST_F(SaveTest, WhatOnlyAnotherVersionHasIsDropped) {
  const auto old = NewGame();
  const BuildingKey unknown{BuildingCategory::Offence, "Catapult"};
  old->AddUnlockedBuilding(unknown);
  old->PlayerLoadout->AddBuilding(unknown);
  old->PlayerLoadout->Hull = HullKey("Galleon");
  Leave(*old);
  const auto provider = Start();
  const GameModel& game = provider->GetGameModel();
  EXPECT_FALSE(game.IsBuildingUnlocked(unknown));
  // Unlocking also bears on the list of new buildings, so the unknown key mustn't linger there
  // when it is gone from the unlocked ones.
  EXPECT_TRUE(game.NewBuildings.Items().Items().empty());
  EXPECT_FALSE(game.PlayerLoadout->IsBuildingInList(BuildingCategory::Offence, unknown));
  EXPECT_EQ(Hulls::Trident, game.PlayerLoadout->Hull);
}

// A child process keeps adding a coin and saving, and records the last number that was saved for certain. Whenever it
// is killed, the file must hold that number or the next one.
TEST_F(SaveTest, KilledInMidSaveItLosesNoMoreThanThatSave) {
  Start();
  // The mapping is shared so that the parent sees what the child writes. Ordinary memory would be
  // copied at the fork, and the parent's value would never change.
  void* const memory = mmap(nullptr, sizeof(int64_t), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  ASSERT_NE(MAP_FAILED, memory);
  // Volatile makes the waiting loop below read the memory again each time, since the other process
  // changes it without the compiler's knowledge.
  volatile int64_t* const saved = static_cast<int64_t*>(memory);
  Random random(11);
  for (int i = 0; i < 25; ++i) {
    *saved = Start()->GetGameModel().Coins;
    const pid_t child = fork();
    ASSERT_GE(child, 0);
    // The child never leaves this loop, so it can't return into the test framework and run the
    // remaining tests a second time. Its only way out is the signal.
    if (child == 0) {
      const auto provider = Start();
      for (;;) {
        ++provider->GetGameModel().Coins;
        // Saving must come before recording. If the child is killed between the two with 50
        // recorded, the file holds 51, which the check below allows; in the reverse order the
        // record could run ahead of the file.
        provider->SaveGame();
        *saved = provider->GetGameModel().Coins;
      }
    }
    // Waits for the child's first completed save, so that the signal falls into the saving loop
    // and not into the child's start.
    for (const int64_t before = *saved; *saved == before;) usleep(500);
    // A random delay of up to 12 milliseconds lets the signal hit different moments of a save over
    // the 25 rounds.
    usleep(random.Int(0, 12000));
    kill(child, SIGKILL);
    // Waits until the child is gone. Otherwise it might still be writing, or still raising the
    // number, while the file is checked.
    waitpid(child, nullptr, 0);
    log::Recorder log;
    const int64_t coins = Start()->GetGameModel().Coins;
    EXPECT_TRUE(coins == *saved || coins == *saved + 1) << coins << " coins loaded, last saved for certain: " << *saved;
    // A save that was cut off must not look like damage at the next start, so nothing may be
    // logged.
    EXPECT_TRUE(log.Lines().empty());
  }
  munmap(memory, sizeof(int64_t));
}

// Collects many traits of older saves in one game, expects a single load to bring them up to date,
// and checks that saving and loading the result changes nothing more.
TEST_F(SaveTest, OlderGamesAreCarriedOver) {
  const auto old = NewGame();
  // One variant fewer than the 131 expected after loading, so the list has to grow while the owned
  // record 5 keeps its place.
  old->Variants.resize(130);
  old->Variants[5]->isOwned = true;
  old->Captains.push_back(std::make_shared<CaptainData>(CaptainData{"CaptainExo051", "", 0, true, 51}));
  // Records one level more than the campaign's 31. The surplus victory must not count after
  // loading.
  for (int level = 1; level <= 32; ++level) old->AddCompletedLevel({level, Difficulty::Hard});
  old->AddUnlockedBuilding(Buildings::NovaArtillery);
  old->AddUnlockedHull(Hulls::Yeti);
  old->PlayerName.clear();
  old->Coins = 77;
  old->Credits = 5;
  old->SetBattleWinScore(300);
  old->LifetimeDestructionScore = 9000;
  // Leaves three choices of the loadout unset. Loading fills them with the first captain, heckles
  // 0 to 2 and an empty list of variants.
  old->PlayerLoadout->CurrentCaptain.reset();
  old->PlayerLoadout->CurrentHeckles.reset();
  old->PlayerLoadout->SelectedVariants.reset();
  old->Hotkeys->Bomber = keys::P;
  Leave(*old);

  const auto provider = Start();
  const GameModel& game = provider->GetGameModel();
  EXPECT_EQ(131u, game.Variants.size());
  EXPECT_TRUE(game.Variants[5]->isOwned);
  // Only the flag in the record was set above, so the list of owned variants has to be worked out
  // from the records.
  EXPECT_EQ(std::vector{5}, game.GetVariants());
  EXPECT_EQ(51u, game.Captains.size()) << "a captain that no longer exists should be dropped";
  EXPECT_EQ(31, game.NumOfLevelsCompleted());
  // No side quest was added above, so loading has to derive these two from what else the old game
  // contains.
  EXPECT_TRUE(game.IsSideQuestCompleted(0));
  EXPECT_TRUE(game.IsSideQuestCompleted(7));
  EXPECT_EQ(2, game.NumOfSideQuestsCompleted());
  EXPECT_EQ(Difficulty::Hard, game.CompletedSideQuests()[0].HardestDifficulty);
  EXPECT_TRUE(game.HasAttemptedTutorial);
  EXPECT_EQ("Charlie", game.PlayerName);
  EXPECT_EQ(77, game.Coins);
  EXPECT_EQ(5, game.Credits);
  EXPECT_EQ(300, game.BattleWinScore());
  EXPECT_EQ(9000, game.LifetimeDestructionScore);
  EXPECT_EQ("CaptainExo000", game.PlayerLoadout->CurrentCaptain->PrefabName());
  EXPECT_TRUE(game.PlayerLoadout->OwnsExo("CaptainExo000"));
  EXPECT_EQ((std::vector{0, 1, 2}), game.PlayerLoadout->CurrentHeckles);
  EXPECT_TRUE(game.PlayerLoadout->SelectedVariants->empty());
  EXPECT_EQ(keys::Q, game.Hotkeys->Bomber);

  provider->SaveGame();
  const auto again = Start();
  EXPECT_EQ(31, again->GetGameModel().NumOfLevelsCompleted());
  // Compares the entire model. A conversion that ran again on an already converted game would make
  // the two differ.
  EXPECT_EQ(provider->GetGameModel(), again->GetGameModel());
}

// The game is saved without a loadout, hotkeys or settings, and loading must supply defaults
// before anything dereferences them.
TEST_F(SaveTest, AGameWithoutLoadoutOrRecordsGetsNewOnes) {
  GameModel bare(Blank{});
  Leave(bare);
  const auto provider = Start();
  const GameModel& game = provider->GetGameModel();
  EXPECT_EQ(Hulls::Trident, game.PlayerLoadout->Hull);
  EXPECT_EQ(keys::Z, game.Hotkeys->PlayerCruiser);
  EXPECT_EQ(Difficulty::Hard, game.Settings->AIDifficulty);
  EXPECT_EQ(-1, game.SelectedLevel());
  EXPECT_EQ(280u, game.Heckles.size());
}

TEST_F(SaveTest, ALoadoutFromBeforeTheBuildMenuCouldBeChosenOffersAll) {
  const auto old = NewGame();
  const auto loadout = std::make_shared<Loadout>();  // without lists for the build menu
  loadout->Hull = Hulls::Trident;
  loadout->CurrentCaptain = CaptainExo::CaptainExo000;
  // Makes the list present but empty, so that the build menu lists are what this loadout lacks,
  // not the variants.
  loadout->SelectedVariants.emplace();
  old->PlayerLoadout = loadout;
  Leave(*old);
  EXPECT_EQ(0, Start()->GetGameModel().PlayerLoadout->GetBuildingListSize(BuildingCategory::Ultra));
}

TEST_F(SaveTest, EachLoadUpgradesTheSettingsByOneVersion) {
  const auto old = NewGame();
  old->Settings->AIDifficulty = Difficulty::Easy;
  Leave(*old);
  {
    const auto provider = Start();
    // The first load leaves Easy as it was. The change to Normal belongs to the next step and
    // shows only after another load.
    EXPECT_EQ(Difficulty::Easy, provider->GetSettingsManager().AIDifficulty());
    // Stores the outcome of the first load, from which the second one carries on.
    provider->SaveGame();
  }
  EXPECT_EQ(Difficulty::Normal, Start()->GetSettingsManager().AIDifficulty());
}

TEST_F(SaveTest, ResetForgetsTheFileNotTheGame) {
  const auto provider = Start();
  provider->GetGameModel().Coins = 9;
  provider->SaveGame();
  // Deletes the file but leaves the model in memory, so this provider still has 9 coins and can
  // write them back below, over the new game that another start has created meanwhile.
  provider->Reset();
  EXPECT_FALSE(files::Exists(file));
  EXPECT_EQ(50, Start()->GetGameModel().Coins);
  provider->SaveGame();
  EXPECT_EQ(9, Start()->GetGameModel().Coins);
}

// Selects values beyond both ends of the ranges: 40 becomes 31, 9 becomes 8 and -3 becomes 0. The
// selections outlast the reset of the global model, but the mode returns to Campaign.
TEST(ApplicationModelTest, SelectionsKeepWithinTheGameAndAreSaved) {
  ApplicationModel& model = BeginAnew();
  EXPECT_EQ(GameMode::Campaign, model.Mode);
  EXPECT_EQ(-1, model.SelectedLevel());
  model.Mode = GameMode::Tutorial;
  EXPECT_TRUE(model.IsTutorial());
  model.SetSelectedLevel(40);
  model.SetSelectedPvPLevel(9);
  model.SetSelectedSideQuestID(-3);
  ApplicationModelProvider::Reset();

  const ApplicationModel& again = ApplicationModelProvider::ApplicationModel();
  EXPECT_EQ(31, again.SelectedLevel());
  EXPECT_EQ(8, again.SelectedPvPLevel());
  EXPECT_EQ(0, again.SelectedSideQuestID());
  EXPECT_EQ(GameMode::Campaign, again.Mode);
  // The saved game is deleted while the model is still there to do it. Then the model is dropped
  // too, so that later users start anew.
  again.GetDataProvider().Reset();
  ApplicationModelProvider::Reset();
}

// One helper is kept throughout, so its answers must follow the changing game. After levels 1 to 9
// it offers 10, and neither selecting nor winning level 3 again alters that.
TEST_F(SaveTest, TheMenusOfferTheCampaignsNextLevelWhateverWasFoughtSince) {
  ApplicationModel model(Start());
  GameModel& game = model.GetDataProvider().GetGameModel();
  const NextLevelHelper helper(model);
  EXPECT_EQ(1, helper.FindNextLevel());
  for (int level = 1; level <= 9; ++level) game.AddCompletedLevel({level, Difficulty::Hard});
  EXPECT_EQ(10, helper.FindNextLevel());
  model.SetSelectedLevel(3);
  game.LastBattleResult = BattleResult{3, true};
  EXPECT_EQ(10, helper.FindNextLevel());
  // With the whole campaign won there is no level 32 to offer, so the answer stays at the last
  // one.
  for (int level = 10; level <= 31; ++level) game.AddCompletedLevel({level, Difficulty::Hard});
  EXPECT_EQ(31, helper.FindNextLevel());
}

// Level 1 is won on Normal and later on Harder, which replaces the entry in its place. Level 3 is
// won on Hard and then on Normal, which changes nothing. No level is listed twice.
TEST(GameModelTest, RemembersTheHardestVictory) {
  GameModel game;
  for (const CompletedLevel& won : {CompletedLevel{1, Difficulty::Normal},
                                    {2, Difficulty::Normal},
                                    {3, Difficulty::Hard},
                                    {3, Difficulty::Normal},
                                    {1, Difficulty::Harder}}) {
    game.AddCompletedLevel(won);
  }
  EXPECT_THAT(game.CompletedLevels(),
              testing::ElementsAre(CompletedLevel{1, Difficulty::Harder}, CompletedLevel{2, Difficulty::Normal},
                                   CompletedLevel{3, Difficulty::Hard}));
  game.AddCompletedSideQuest({7, Difficulty::Normal});
  game.AddCompletedSideQuest({7, Difficulty::Hard});
  EXPECT_THAT(game.CompletedSideQuests(), testing::ElementsAre(CompletedLevel{7, Difficulty::Hard}));
}

TEST(HotkeysModelTest, TheKeyForTheOwnCruiserIsBesideTheOthersOnAGermanKeyboard) {
  // Keeps the old language for the last line of the test. The checks between are EXPECT rather
  // than ASSERT, so a failure still gets as far as restoring it.
  const std::string language = std::exchange(Device::Current().language, "de");
  EXPECT_EQ(keys::Y, HotkeysModel::CreateDefault().PlayerCruiser);
  EXPECT_TRUE(SettingsModel().AltDroneSounds);
  Device::Current().language = "en";
  EXPECT_EQ(keys::Z, HotkeysModel::CreateDefault().PlayerCruiser);
  EXPECT_FALSE(SettingsModel().AltDroneSounds);
  Device::Current().language = language;
}

// The limit is a width of 600. At 599 the game gets a window with a resolution width of 600; from
// 600 on it fills the screen at the screen's own width.
TEST(SettingsModelTest, TinyScreensGetAWindow) {
  // A copy, not a reference, so it still has the original values when the global screen is
  // restored at the end.
  const Screen before = Screen::Current();
  const struct {
    int width;
    int resolution;
    bool isFull;
  } cases[] = {{599, 600, false}, {600, 600, true}, {1920, 1920, true}};
  for (const auto& [width, resolution, isFull] : cases) {
    Screen::Current().width = width;
    SettingsModel settings;
    settings.InitialiseGraphicsSettings();
    EXPECT_EQ(isFull, settings.FullScreen) << width;
    EXPECT_EQ(resolution, settings.ResolutionWidth);
  }
  Screen::Current() = before;
}

}  // namespace warfleet::data
