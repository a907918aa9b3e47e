// Starts the game, in the scene named by the first argument or else in BootScene. With "-AuthProfile Ann", several
// players can use one device, each with their own account.
#include <SDL.h>
#include <fmt/chrono.h>
#include <unistd.h>

#include <chrono>
#include <random>
#include <thread>

#include "core/string_tables.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/app.h"
#include "engine/base/crash.h"
#include "engine/base/device.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/drawing/screen.h"
#include "engine/files/files.h"
#include "engine/objects/templates.h"
#include "network/service/online.h"

static constexpr const char* FirstScene = "BootScene";

static warfleet::ISettingsManager& Settings() {
  return warfleet::data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetSettingsManager();
}

// Reports why the game can't start: in the log and, unless it was started from a terminal, in a message box.
// Returns the program's exit code.
static int Refuse(const std::string& reason) {
  warfleet::log::Error(reason);
  if (isatty(STDERR_FILENO)) return EXIT_FAILURE;
  // Ends the program even if nobody closes the message box.
  std::thread([] {
    constexpr std::chrono::seconds timeToRead{30};
    std::this_thread::sleep_for(timeToRead);
    std::_Exit(EXIT_FAILURE);
  }).detach();
  SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, "Warfleet", reason.c_str(), nullptr);
  return EXIT_FAILURE;
}

// Applies the display settings. Called at startup and whenever the settings are saved.
static void SetDisplay() {
  using warfleet::Screen;
  const warfleet::data::SettingsModel& chosen = Settings().Values();
  int width = chosen.ResolutionWidth, height = chosen.ResolutionHeight;
  if (width <= 0 || height <= 0) Screen::DisplaySize(width, height);
  Screen::SetVerticalSync(chosen.VSync);

  static std::tuple<bool, int, int> lastApplied{false, 0, 0};
  const std::tuple wanted{chosen.FullScreen, width, height};
  if (wanted == lastApplied) return;  // keeps the size if the player has resized the window since then
  lastApplied = wanted;

  if (chosen.FullScreen) {
    Screen::SetFullScreen(width, height);
  } else {
    constexpr double titleBarFraction = 0.06;
    Screen::SetWindowed(width, height - static_cast<int>(height * titleBarFraction));
  }
}

static bool IsContentComplete() {
  const std::string content = warfleet::files::Content();
  return warfleet::Templates::SceneExists(FirstScene) && warfleet::files::Exists(content + "/pictures.txt") &&
         warfleet::files::Exists(content + "/pictures");
}

// Loads the first scene immediately, so that it can open the next one before anything is drawn.
static void LoadFirstScene(const std::string& sceneName) {
  using namespace warfleet;
  const Completion<Scene*> loaded = Scenes::Current().Load(sceneName);
  Scenes::Current().Frame(0);  // scenes are loaded between frames
  try {
    loaded.await_resume();  // throws if loading has failed
  } catch (const std::exception& exception) {
    Application::FailAsDamaged(exception);
  }
}

// Starts the log file with everything that developers must know to make sense of it.
static void BeginLogFile() {
  using namespace warfleet;
  log::KeepIn(files::SavedData());
  log::Message(fmt::format("Warfleet {}, build {}, {:%F %T %z}", Device::applicationVersion, BuildId(),
                           fmt::localtime(std::time(nullptr))));
  TraceCrashes();
}

static void Run(const std::string& sceneName) {
  using namespace warfleet;
  network::Online online;
  Application application({});
  SetDisplay();
  const Subscription saved = Settings().SettingsSaved().Subscribe(SetDisplay);
  LoadFirstScene(sceneName);
  application.Run();
}

int main(int count, char** arguments) {
  using namespace warfleet;
  Random::Shared().Seed(std::random_device()());  // otherwise every run would be the same
  LocTableFactory::Instance().SetLanguageSetting(
      {[] { return Settings().Language(); }, [](const std::string& language) { Settings().SetLanguage(language); }});
  if (!files::LockSavedData()) return Refuse("The game is already running.");
  BeginLogFile();
  if (!IsContentComplete()) return Refuse("Parts of the game are missing. Please install it again.");

  const bool isSceneChosen = count > 1 && arguments[1][0] != '-';
  const std::string scene = isSceneChosen ? arguments[1] : FirstScene;
  if (!Templates::SceneExists(scene)) return Refuse("There is no scene \"" + scene + "\". Options begin with a dash.");

  try {
    Run(scene);
  } catch (const std::exception& exception) {
    return Refuse(exception.what());
  }
  return 0;
}
