// An evening on a phone: what menus at rest cost, how long levels load, and what the memory is after each of 31. All
// but the loading goes as fast as it can. A number means only so many levels.
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <thread>

#include "battle/scene/battle_scene_god.h"
#include "core/i_scene_navigator.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/app.h"
#include "engine/base/random.h"
#include "engine/drawing/screen.h"
#include "engine/files/files.h"
#include "engine/files/preferences.h"
#include "engine/sound/audio.h"
#include "network/service/online.h"
#include "scenes/loading_screen.h"
#include "scenes/screens_scene.h"

using namespace warfleet;

static double MillisecondsOfProcessor() {
  timespec used{};
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &used);
  return static_cast<double>(used.tv_sec) * 1e3 + static_cast<double>(used.tv_nsec) / 1e6;
}

static double Megabytes() {
  std::ifstream statistics("/proc/self/statm");
  double total = 0, resident = 0;
  statistics >> total >> resident;
  return resident * getpagesize() / (1 << 20);
}

// Since it was asked for last, between two frames as well.
static double MostMegabytes() {
  std::ifstream status("/proc/self/status");
  std::string word;
  while (status >> word && word != "VmHWM:") {
  }
  double kilobytes = 0;
  status >> kilobytes;
  std::ofstream("/proc/self/clear_refs") << 5;
  return kilobytes / 1024;
}

// As `Application::Run`, without the sleep between two frames. Where only the memory is asked for, few are drawn.
static void Run(Application& application, double seconds, int drawn = 1) {
  int number = 0;
  for (double passed = 0; passed < seconds;) {
    const double frame = application.FrameLength();
    application.Frame(frame, number++ % drawn == 0);
    passed += frame;
  }
}

static double Since(std::chrono::steady_clock::time_point start) {
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

struct Way {
  double seconds = 0, longestFrame = 0;
};

// At a player's pace, with every frame drawn, so that pictures are read beside it as in the game.
template <class IsOver>
static Way Watch(Application& application, const IsOver& isOver) {
  using std::chrono::steady_clock;
  constexpr double frame = 1.0 / 60, longest = 0.1, patience = 60;
  const steady_clock::time_point start = steady_clock::now();
  Way way;
  double passed = frame;
  do {
    const steady_clock::time_point begun = steady_clock::now();
    application.Frame(std::min(passed, longest));
    way.longestFrame = std::max(way.longestFrame, Since(begun));
    std::this_thread::sleep_for(std::chrono::duration<double>(frame - Since(begun)));
    passed = Since(begun);
  } while (!isOver() && Since(start) < patience);
  way.seconds = Since(start);
  return way;
}

// The way that a player goes, loading screen included.
static Way GoTo(Application& application, const char* scene) {
  if (ISceneNavigator::IsThere()) {
    ISceneNavigator::Current().GoToScene(scene, true);
  } else {
    Scenes::Current().Load("BootScene");
  }
  const Way way = Watch(application, [&] { return Scenes::Current().IsLoaded(scene) && !scenes::Curtain(); });
  Run(application, 0.25);
  return way;
}

static void Rest(Application& application, const char* where) {
  Run(application, 6, 60);
  Watch(application, [] { return !Screen::Current().lacksPictures; });
  Run(application, 0.5);  // whatever came with it has ended, and is seen
  constexpr double seconds = 1;
  const double before = MillisecondsOfProcessor();
  Run(application, seconds);
  std::printf("%-10s %8.1f ms of processor time a second  %.1f MB\n", where,
              (MillisecondsOfProcessor() - before) / seconds, Megabytes());
}

static void Play(const std::string& folder, int lastLevel) {
  files::SetSavedData(folder);
  const network::Online online;
  const double before = Megabytes();
  Application application({.title = "Evening", .width = 1600, .height = 720, .isHidden = true});
  std::printf("Driver     %8.1f MB are the display's: what draws here in place of a graphics card\n",
              Megabytes() - before);
  Audio::Device().Open();
  Random::Shared().Seed(1);
  data::ApplicationModel& model = data::ApplicationModelProvider::ApplicationModel();
  model.GetDataProvider().GetGameModel().HasAttemptedTutorial = true;

  GoTo(application, "ScreensScene");
  scenes::ScreensSceneGod* menus = Scenes::Current().FindFirst<scenes::ScreensSceneGod>();
  Rest(application, "Title");
  menus->GotoHubScreen();
  Rest(application, "Harbour");
  menus->GoToLoadoutScreen();
  Rest(application, "Shipyard");
  menus->GoToSettingsScreen();
  Rest(application, "Settings");

  double most = MostMegabytes(), afterThird = 0;
  std::printf("Menus      %8.1f MB at most\n", most);
  for (int level = 1; level <= lastLevel; ++level) {
    model.Mode = GameMode::Campaign;
    model.SetSelectedLevel(level);
    const Way way = GoTo(application, "BattleScene");
    if (level == 1) {
      Run(application, 10, 60);
      Scenes::Current().GetClock().SetTimeScale(0);
      Rest(application, "Pause");
      Scenes::Current().GetClock().SetTimeScale(1);
    }
    Run(application, 30, 10);
    GoTo(application, "ScreensScene");
    model.GetDataProvider().GetGameModel().AddCompletedLevel({level, Difficulty::Normal});
    if (level == 3) afterThird = Megabytes();
    const double mostHere = MostMegabytes();
    most = std::max(most, mostHere);
    if (level == 1 || level % 4 == 3) {
      std::printf("Level %2d   %8.1f MB afterwards, %.1f MB at most, %zu MB of textures, %zu MB of sounds; ", level,
                  Megabytes(), mostHere, application.GetRenderer().GetTextures().Megabytes(),
                  Audio::Device().BytesDecoded() >> 20);
      std::printf("loaded in %.2f s, longest frame %.0f ms\n", way.seconds, way.longestFrame * 1e3);
    }
  }
  std::printf("%-10s %8.1f MB at most, %.1f MB more after the last level than after the third\n", "Evening", most,
              Megabytes() - afterThird);
}

int main(int count, char** arguments) {
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  char folder[] = "/tmp/warfleet-evening-XXXXXX";
  if (!mkdtemp(folder)) return 1;
  Play(folder, count > 1 ? std::atoi(arguments[1]) : 31);
  std::error_code ignored;
  std::filesystem::remove_all(folder, ignored);
  return 0;
}
