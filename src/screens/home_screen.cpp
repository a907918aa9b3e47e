#include "screens/home_screen.h"

#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/app.h"
#include "engine/fields.h"

namespace warfleet::screens {

static const RegisterComponents<HomeScreenController> registered;

void HomeScreenController::AddFields(Fields& fields) {
  fields.Add("firstTimeLayout", firstTimeLayout).Child("FirstTimeLayout");
  fields.Add("firstTimeNonTutorial", firstTimeNonTutorial).Child("FirstTimeNonTutorial");
  fields.Add("defaultLayout", defaultLayout).Child("DefaultLayout");
  fields.Operation("Play", [this] { Play(); });
  fields.Operation("Continue", [this] { Continue(); });
  fields.Operation("StartTutorial", [this] { StartTutorial(); });
  fields.Operation("StartBattleHub", [this] { God().GotoHubScreen(); });
  fields.Operation("GoToLevelsScreen", [this] { God().GoToLevelsScreen(); });
  fields.Operation("GoToSettingsScreen", [this] { God().GoToSettingsScreen(); });
  fields.Operation("GoToLoadoutScreen", [this] { God().GoToLoadoutScreen(); });
  fields.Operation("GoToSkirmishScreen", [this] { God().GoToSkirmishScreen(); });
  fields.Operation("GoToMultiplayScreen", [this] { God().LoadPvPBattleScene(); });
  fields.Operation("Quit", [this] { Quit(); });
}

void HomeScreenController::OnInitialise() {
  const data::GameModel& game = Services().data.GetGameModel();
  SceneObject* const layout = !game.HasAttemptedTutorial ? firstTimeLayout : game.FirstNonTutorialBattle() ? firstTimeNonTutorial : defaultLayout;
  layout->SetActive(true);
}

void HomeScreenController::Play() {
  if (Services().data.GetGameModel().HasAttemptedTutorial) {
    God().GoToChooseDifficultyScreen();
  } else {
    StartTutorial();
  }
}

void HomeScreenController::Continue() { God().GoToTrashScreen(data::NextLevelHelper(Services().application).FindNextLevel()); }

void HomeScreenController::StartTutorial() {
  Services().application.Mode = GameMode::Tutorial;
  God().GoToTrashScreen(1);
}

void HomeScreenController::Quit() { Application::AskToQuit(); }

}  // namespace warfleet::screens
