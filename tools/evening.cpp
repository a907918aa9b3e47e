// An evening on a phone, as fast as it goes: what menus at rest cost, and what the memory is after each of 31 levels.
#include <algorithm>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <fstream>

#include "battle/scene/battle_scene_god.h"
#include "core/i_scene_navigator.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/app.h"
#include "engine/audio.h"
#include "engine/files.h"
#include "engine/preferences.h"
#include "engine/random.h"
#include "network/service/online.h"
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
  return resident * 4096 / (1 << 20);
}

static double s_most = 0;

// As `Application::Run`, without the sleep between two frames. Where only the memory is asked for, few are drawn.
static void Run(Application& application, double seconds, int drawn = 1) {
  int number = 0;
  for (double passed = 0; passed < seconds;) {
    const double frame = application.FrameLength();
    application.Frame(frame, number++ % drawn == 0);
    s_most = std::max(s_most, Megabytes());
    passed += frame;
  }
}

// The way that a player goes, loading screen included.
static void GoTo(Application& application, const char* scene) {
  if (ISceneNavigator::IsThere()) {
    ISceneNavigator::Current().GoToScene(scene, true);
  } else {
    Scenes::Current().Load("BootScene");
  }
  for (int frame = 0; frame < 600; ++frame) {
    if (Scenes::Current().Active() && Scenes::Current().Active()->name == scene) break;
    application.Frame(1.0 / 60, frame % 30 == 0);
    s_most = std::max(s_most, Megabytes());
  }
  Run(application, 1, 15);
}

static void Rest(Application& application, const char* where) {
  Run(application, 6, 60);
  Run(application, 0.5);  // whatever came with it has ended, and is seen
  constexpr double seconds = 1;
  const double before = MillisecondsOfProcessor();
  Run(application, seconds);
  std::printf("%-10s %8.1f ms of processor time a second  %.1f MB\n", where,
              (MillisecondsOfProcessor() - before) / seconds, Megabytes());
}

static void Play(const std::string& folder) {
  files::SetSavedData(folder);
  const network::Online online;
  Application application({.title = "Evening", .width = 1600, .height = 720, .isHidden = true});
  application.GetRenderer().GetTextures().SetWaits(true);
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

  double afterThird = 0;
  for (int level = 1; level <= 31; ++level) {
    model.Mode = GameMode::Campaign;
    model.SetSelectedLevel(level);
    GoTo(application, "BattleScene");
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
    if (level == 1 || level % 4 == 3)
      std::printf("Level %2d   %8.1f MB afterwards, %zu MB of textures, %zu MB of sounds\n", level, Megabytes(),
                  application.GetRenderer().GetTextures().Megabytes(), Audio::Device().BytesDecoded() >> 20);
  }
  std::printf("%-10s %8.1f MB at most, %.1f MB more after the last level than after the third\n", "Evening", s_most,
              Megabytes() - afterThird);
}

int main() {
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  char folder[] = "/tmp/warfleet-evening-XXXXXX";
  if (!mkdtemp(folder)) return 1;
  Play(folder);
  std::error_code ignored;
  std::filesystem::remove_all(folder, ignored);
  return 0;
}
