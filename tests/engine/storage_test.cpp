/*
 * Tries preferences, log files and crash reports on real files, including damaged, unreadable and
 * unwritable ones. Most tests work in a temporary folder, spoil something in it, and then check
 * both what the program still knows and what is left on the disk. Opening a second Preferences, or
 * calling log::KeepIn again, stands for a new start of the program. A log::Recorder catches the
 * complaints that are expected on the way.
 */
#include <gmock/gmock.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <thread>

#include "engine/base/crash.h"
#include "engine/base/log.h"
#include "engine/files/document.h"
#include "engine/files/files.h"
#include "engine/files/preferences.h"

namespace warfleet {
namespace {

class StorageTest : public testing::Test {
 protected:
  // Clears the folder first, as a run that was broken off may have left one with the same process
  // number.
  StorageTest() {
    std::filesystem::remove_all(_folder);
    std::filesystem::create_directories(_folder);
  }
  ~StorageTest() override { std::filesystem::remove_all(_folder); }
  void Write(const std::string& path, std::string_view text) { std::ofstream(path) << text; }

  const std::string _folder = testing::TempDir() + "warfleet_storage" + std::to_string(getpid());  // for parallel runs
  // Built from `_folder`, which must therefore be declared before it.
  const std::string _file = _folder + "/preferences.txt";
};

// The inner block destroys the first Preferences, so everything checked after it comes from the
// file.
TEST_F(StorageTest, PreferencesOutliveTheRun) {
  {
    Preferences preferences(_file);
    EXPECT_EQ(7, preferences.Int("PLAYED", 7));
    EXPECT_EQ(" ", preferences.Text("JOINCODE", " "));
    preferences.Set("PLAYED", 3);
    preferences.Set("MasterVolume", 0.1f);
    preferences.Set("far", 1e30f);
    // Isn't kept: Has must deny it after reading the file again.
    preferences.Set("never", std::nanf(""));
    // Quotes, a backslash and a line break must survive in both name and value. The last byte
    // isn't valid UTF-8, so only the text before it is compared.
    preferences.Set("a \"name\"\\", "two\nlines, \xD8\xB9 and a broken \xFF");
    preferences.Set("gone", "x");
    preferences.Remove("gone");
  }
  const Preferences preferences(_file);
  EXPECT_EQ(3, preferences.Int("PLAYED"));
  EXPECT_EQ(0.1f, preferences.Float("MasterVolume"));
  EXPECT_EQ(1e30f, preferences.Float("far"));
  // 1e30 doesn't fit into an int, so the given default comes back. A number that is asked for as
  // text is treated alike.
  EXPECT_EQ(5, preferences.Int("far", 5));
  EXPECT_TRUE(preferences.Text("a \"name\"\\").starts_with("two\nlines, \xD8\xB9 and a broken "));
  EXPECT_EQ("text", preferences.Text("PLAYED", "text"));
  EXPECT_FALSE(preferences.Has("gone"));
  EXPECT_FALSE(preferences.Has("never"));
}

TEST_F(StorageTest, DamagedPreferencesAreSetAside) {
  // A file that breaks off, an empty one, and a readable one that holds a list instead of named
  // values.
  for (const char* damaged : {"{\n  PLAYED: 3,\n  SETN", "", "[1]"}) {
    log::Recorder recorder;
    Write(_file, damaged);
    Preferences preferences(_file);
    EXPECT_EQ(0, preferences.Int("PLAYED"));
    preferences.Set("PLAYED", 4);
    EXPECT_TRUE(recorder.Has("preferences.txt"));
    EXPECT_TRUE(preferences.TakeDamagedFile().starts_with("preferences.txt.damaged"));
  }
  // Numbers are counted on, so damage in a later round doesn't overwrite the file set aside in the
  // first.
  EXPECT_EQ("{\n  PLAYED: 3,\n  SETN", ReadWholeFile(_file + ".damaged1"));
  EXPECT_EQ("[1]", ReadWholeFile(_file + ".damaged3"));
}

// The file may belong to another user, or the disk may fail. Replacing the file would lose the player's coupons, which
// it holds.
TEST_F(StorageTest, PreferencesThatCannotBeReadAreLeftAlone) {
  // A directory in the file's place makes reading fail whatever rights the user has.
  std::filesystem::create_directory(_file);
  log::Recorder recorder;
  Preferences preferences(_file);
  preferences.Set("PLAYED", 4);
  // The new value still counts for this run, though it can't be stored.
  EXPECT_EQ(4, preferences.Int("PLAYED"));
  EXPECT_TRUE(std::filesystem::is_directory(_file));
  EXPECT_EQ(1u, recorder.Lines().size()) << "the trouble should be logged only once";
}

TEST_F(StorageTest, AFailedWriteKeepsTheOldFile) {
  Preferences preferences(_file);
  preferences.Set("PLAYED", 1);
  const std::string before = ReadWholeFile(_file);
  // The new contents are first written beside the old file, under this name, so a failure leaves
  // the old file whole.
  std::filesystem::create_directory(_file + ".new");  // makes writing fail
  log::Recorder recorder;
  preferences.Set("PLAYED", 2);
  EXPECT_EQ(2, preferences.Int("PLAYED"));
  EXPECT_EQ(before, ReadWholeFile(_file));
  EXPECT_EQ(1u, recorder.Lines().size());
  std::filesystem::remove(_file + ".new");
  // No value has changed since the failed write, yet Save must still write the 2.
  preferences.Save();
  EXPECT_EQ(2, Preferences(_file).Int("PLAYED"))
      << "unsaved values should be written as soon as that is possible again";
}

// The log contains names that other players have chosen.
TEST(LogTest, KeepsControlCharactersFromTheTerminal) {
  testing::internal::CaptureStdout();
  // The escape, bell, delete and U+009B characters could start or end commands to a terminal, so
  // each becomes one "?", even U+009B with its two bytes. Line breaks, tabs and letters of any
  // script stay.
  log::Message("Lobbies:\n\tAnn's \x1b]0;mine\x07 \x7f \u009b2J Zoë's, يوم");
  EXPECT_EQ("Lobbies:\n\tAnn's ?]0;mine? ? ?2J Zoë's, يوم\n", testing::internal::GetCapturedStdout());
}

TEST_F(StorageTest, TheLogsOfTwoRunsAreKeptAndNeverFillTheDisk) {
  using testing::EndsWith, testing::HasSubstr;
  // Keeps the two megabytes written below out of the test's output, and allows the check at the
  // end.
  testing::internal::CaptureStdout();
  // Three starts: the third's log is the current one, the second's is the previous one, and the
  // first's is gone.
  for (const char* const run : {"first", "second", "third"}) {
    log::KeepIn(_folder);
    log::Message(run);
  }
  EXPECT_THAT(ReadWholeFile(_folder + "/previous-log.txt"), EndsWith(" second\n"));
  // 200 lines of 10,000 dots come to about 2 MB, well over the limit checked below. Both the
  // beginning and the latest lines must survive, so what is dropped lies between them.
  for (int fault = 0; fault < 200; ++fault) log::Message(std::string(10000, '.') + " " + std::to_string(fault));
  const std::string log = ReadWholeFile(_folder + "/log.txt");
  EXPECT_LT(log.size(), 1100000u);
  EXPECT_THAT(log.substr(0, 100), HasSubstr(" third\n"));
  EXPECT_THAT(log, EndsWith(" 199\n"));

  // A folder that doesn't exist must not stop messages from reaching the standard output.
  log::KeepIn(_folder + "/missing");
  log::Message("The game plays on.");
  EXPECT_THAT(testing::internal::GetCapturedStdout(), EndsWith("The game plays on.\n"));
}

// EXPECT_EXIT runs each crash in a child process, so the test itself lives on and can read the
// files left behind.
TEST_F(StorageTest, ACrashLeavesItsReasonAndCallStackInALogThatLaterStartsKeep) {
  const auto crash = [&](const std::string& reason) {
    log::KeepIn(_folder);
    TraceCrashes();
    // An exception that leaves a thread's function calls std::terminate, which aborts with
    // SIGABRT.
    std::thread([&] { throw std::runtime_error(reason); }).join();
  };
  for (const char* const reason : {"no anchor", "no rudder", "no funnel", "the engine room is flooded"})
    EXPECT_EXIT(crash(reason), testing::KilledBySignal(SIGABRT), "Crash: Aborted");
  const std::string log = ReadWholeFile(_folder + "/log.txt");
  EXPECT_THAT(log, testing::ContainsRegex("Error: Uncaught: the engine room is flooded\nCrash: Aborted in build " +
                                          BuildId() + "\n(.*\n)+.*engine_tests\\(\\+0x"));

  // Three starts without a crash must not push the reports out. The latest crash is number 1; of
  // the four, "no anchor" was the oldest and has no place among the three kept.
  for (int start = 0; start < 3; ++start) log::KeepIn(_folder);
  EXPECT_EQ(log, ReadWholeFile(_folder + "/crash-1.txt"));
  EXPECT_THAT(ReadWholeFile(_folder + "/crash-2.txt"), testing::HasSubstr("no funnel"));
  EXPECT_THAT(ReadWholeFile(_folder + "/crash-3.txt"), testing::HasSubstr("no rudder"));
}

}  // namespace
}  // namespace warfleet
