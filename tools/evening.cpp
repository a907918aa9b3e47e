// Simulates an evening of play on a phone. Measures the processor time that idle menus use, how long levels take to
// load, and the memory in use after each of 31 levels. Everything except loading runs as fast as possible. An argument
// limits the number of levels.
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

// Returns the peak memory use since the last call, including peaks within a frame.
static double PeakMegabytes() {
  std::ifstream status("/proc/self/status");
  std::string word;
  while (status >> word && word != "VmHWM:") {
  }
  double kilobytes = 0;
  status >> kilobytes;
  std::ofstream("/proc/self/clear_refs") << 5;
  return kilobytes / 1024;
}

// Works like `Application::Run`, but doesn't sleep between frames. Draws only one frame in `framesPerPicture`, which is
// enough if only memory is measured.
static void Run(Application& application, double seconds, int framesPerPicture = 1) {
  int number = 0;
  for (double passed = 0; passed < seconds;) {
    const double frame = application.FrameLength();
    application.Frame(frame, number++ % framesPerPicture == 0);
    passed += frame;
  }
}

static double Since(std::chrono::steady_clock::time_point start) {
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

struct Way {
  double seconds = 0, longestFrame = 0;
};

// Runs in real time and draws every frame, so that pictures load in the background as in the game.
template <class IsOver>
static Way Watch(Application& application, const IsOver& isOver) {
  using std::chrono::steady_clock;
  constexpr double frame = 1.0 / 60, maxStepInS = 0.1, timeoutInS = 60;
  const steady_clock::time_point start = steady_clock::now();
  Way way;
  double passed = frame;
  do {
    const steady_clock::time_point begun = steady_clock::now();
    application.Frame(std::min(passed, maxStepInS));
    way.longestFrame = std::max(way.longestFrame, Since(begun));
    std::this_thread::sleep_for(std::chrono::duration<double>(frame - Since(begun)));
    passed = Since(begun);
  } while (!isOver() && Since(start) < timeoutInS);
  way.seconds = Since(start);
  return way;
}

// Changes the scene as a player does, loading screen included.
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
  Run(application, 0.5);  // lets the transitions of the new screen end
  constexpr double seconds = 1;
  const double before = MillisecondsOfProcessor();
  Run(application, seconds);
  std::printf("%-10s %8.1f ms of processor time per second  %.1f MB\n", where,
              (MillisecondsOfProcessor() - before) / seconds, Megabytes());
}

static void VisitMenus(Application& application) {
  GoTo(application, "ScreensScene");
  scenes::ScreensSceneGod* menus = Scenes::Current().FindFirst<scenes::ScreensSceneGod>();
  Rest(application, "Title");
  menus->GotoHubScreen();
  Rest(application, "Harbour");
  menus->GoToLoadoutScreen();
  Rest(application, "Shipyard");
  menus->GoToSettingsScreen();
  Rest(application, "Settings");
}

// Returns how the level loaded.
static Way PlayLevel(Application& application, int level) {
  data::ApplicationModel& model = data::ApplicationModelProvider::ApplicationModel();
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
  return way;
}

static void Play(const std::string& folder, int lastLevel) {
  files::SetSavedData(folder);
  const network::Online online;
  const double before = Megabytes();
  Application application({.title = "Evening", .width = 1600, .height = 720, .isHidden = true});
  std::printf("Driver     %8.1f MB are used by the driver that draws in place of a graphics card\n",
              Megabytes() - before);
  Audio::Device().Open();
  Random::Shared().Seed(1);
  data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel().HasAttemptedTutorial = true;

  VisitMenus(application);
  double peak = PeakMegabytes(), afterThird = 0;
  std::printf("Menus      %8.1f MB at most\n", peak);

  for (int level = 1; level <= lastLevel; ++level) {
    const Way way = PlayLevel(application, level);
    if (level == 3) afterThird = Megabytes();
    const double levelPeak = PeakMegabytes();
    peak = std::max(peak, levelPeak);
    if (level == 1 || level % 4 == 3) {
      std::printf("Level %2d   %8.1f MB afterwards, %.1f MB at most, %zu MB of textures, %zu MB of sounds; ", level,
                  Megabytes(), levelPeak, application.GetRenderer().GetTextures().Megabytes(),
                  Audio::Device().BytesDecoded() >> 20);
      std::printf("loaded in %.2f s, longest frame %.0f ms\n", way.seconds, way.longestFrame * 1e3);
    }
  }
  std::printf("%-10s %8.1f MB at most, %.1f MB more after the last level than after the third\n", "Evening", peak,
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
