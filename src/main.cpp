// Starts the game: in the scene named on the command line, or else where players come in.
#include "core/string_tables.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/app.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/templates.h"

#include <random>

static warfleet::ISettingsManager& Settings() {
  return warfleet::data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetSettingsManager();
}

int main(int count, char** arguments) {
  using namespace warfleet;
  Random::Shared().Seed(std::random_device()());  // no two days at sea are alike
  LocTableFactory::Instance().SetLanguageSetting(
      {[] { return Settings().Language(); }, [](const std::string& language) { Settings().SetLanguage(language); }});
  try {
    Application application({});
    std::string scene = count > 1 ? arguments[1] : "";
    for (const char* first : {"LandingScene", "SandboxScene"}) {
      if (scene.empty() && Templates::SceneExists(first)) scene = first;
    }
    Scenes::Current().Load(scene);
    application.Run();
  } catch (const std::exception& exception) {
    log::Exception(exception, "Warfleet has ended");
    return 1;
  }
  return 0;
}
