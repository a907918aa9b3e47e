// Starts the game: in the scene named on the command line, or else where players come in. "-AuthProfile Ann" says which
// of several players of this device is there.
#include <SDL.h>
#include <unistd.h>

#include <chrono>
#include <random>
#include <thread>

#include "core/string_tables.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/app.h"
#include "engine/base/random.h"
#include "engine/drawing/screen.h"
#include "engine/files/files.h"
#include "engine/objects/templates.h"
#include "network/service/online.h"

static warfleet::ISettingsManager& Settings() {
  return warfleet::data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetSettingsManager();
}

// Says why there is no game: in one line, and in a window for whoever did not start it from a terminal.
static int Refuse(const std::string& reason) {
  std::fprintf(stderr, "Warfleet: %s\n", reason.c_str());
  if (isatty(STDERR_FILENO)) return 1;
  std::thread([] {
    std::this_thread::sleep_for(std::chrono::seconds(30));
    std::_Exit(1);  // nobody is there to close it
  }).detach();
  SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, "Warfleet", reason.c_str(), nullptr);
  return 1;
}

// As the settings have it: when the game starts, and when they are saved.
static void SetDisplay() {
  using warfleet::Screen;
  const warfleet::data::SettingsModel& chosen = Settings().Values();
  static std::tuple<bool, int, int> shown{false, 0, 0};
  int width = chosen.ResolutionWidth, height = chosen.ResolutionHeight;
  if (width <= 0 || height <= 0) Screen::DisplaySize(width, height);
  const std::tuple wanted{chosen.FullScreen, width, height};
  Screen::SetVerticalSync(chosen.VSync);
  if (std::exchange(shown, wanted) == wanted) return;  // the player may have sized the window by hand
  constexpr double shareOfTitleBar = 0.06;
  chosen.FullScreen ? Screen::SetFullScreen(width, height)
                    : Screen::SetWindowed(width, height - static_cast<int>(height * shareOfTitleBar));
}

int main(int count, char** arguments) {
  using namespace warfleet;
  Random::Shared().Seed(std::random_device()());  // no two days at sea are alike
  LocTableFactory::Instance().SetLanguageSetting(
      {[] { return Settings().Language(); }, [](const std::string& language) { Settings().SetLanguage(language); }});
  if (!files::LockSavedData()) return Refuse("The game is running already.");
  const std::string entrance = "BootScene", scene = count > 1 && arguments[1][0] != '-' ? arguments[1] : entrance;
  if (!Templates::SceneExists(entrance) || !files::Exists(files::Content() + "/pictures.txt") ||
      !files::Exists(files::Content() + "/pictures")) {
    return Refuse("Parts of the game are missing. Please install it again.");
  }
  if (!Templates::SceneExists(scene)) return Refuse("There is no scene " + scene + ": options begin with a dash.");
  try {
    network::Online online;
    Application application({});
    SetDisplay();
    const Subscription saved = Settings().SettingsSaved().Subscribe(SetDisplay);
    const Completion<Scene*> first = Scenes::Current().Load(scene);
    Scenes::Current().Frame(0);  // the first scene is on its way to the next one before anything is drawn
    try {
      first.await_resume();
    } catch (const std::exception& exception) {
      Application::FailAsDamaged(exception);
    }
    application.Run();
  } catch (const std::exception& exception) {
    return Refuse(exception.what());
  }
  return 0;
}
