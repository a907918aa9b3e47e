// Starts the game: in the scene named on the command line, or else where players come in. "-AuthProfile Ann" says which of
// several players of this device is there.
#include "core/string_tables.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/app.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/templates.h"
#include "network/online.h"

#include <random>

static warfleet::ISettingsManager& Settings() {
  return warfleet::data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetSettingsManager();
}

static std::string SceneOf(int count, char** arguments) {
  for (int i = 1; i < count; ++i) {
    if (std::string_view(arguments[i]) == "-AuthProfile") {
      ++i;
    } else {
      return arguments[i];
    }
  }
  return {};
}

int main(int count, char** arguments) {
  using namespace warfleet;
  Random::Shared().Seed(std::random_device()());  // no two days at sea are alike
  LocTableFactory::Instance().SetLanguageSetting(
      {[] { return Settings().Language(); }, [](const std::string& language) { Settings().SetLanguage(language); }});
  try {
    network::Online online;
    Application application({});
    std::string scene = SceneOf(count, arguments);
    for (const char* first : {"BootScene", "SandboxScene"}) {
      if (scene.empty() && Templates::SceneExists(first)) scene = first;
    }
    Scenes::Current().Load(scene);
    Scenes::Current().Frame(0);  // the first scene is on its way to the next one before anything is drawn
    application.Run();
  } catch (const std::exception& exception) {
    log::Exception(exception, "Warfleet has ended");
    return 1;
  }
  return 0;
}
