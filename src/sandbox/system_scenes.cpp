// Scenes that test the game's infrastructure: delayed calls, the template cache and the online account.
#include "battle/prefab_factory.h"
#include "core/fetchers.h"
#include "core/services.h"
#include "core/string_tables.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/ui/graphics.h"
#include "sandbox/test_god.h"

namespace warfleet::sandbox {

namespace {

// Waits five seconds in three ways, to show which of them stop while the game is paused.
class InvokeTestGod final : public Component {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("invoked", invoked);
    fields.Add("coroutine", coroutine);
    fields.Add("task", task);
    fields.Operation("Invoke5s", [this] { Invoke5s(); });
    fields.Operation("PauseGame", [this] { PauseGame(); });
    fields.Operation("ResumeGame", [this] { GetScene().GetClock().SetTimeScale(_previousGameSpeed); });
  }
  void OnStart() override { Invoke5s(); }

 private:
  static constexpr float delayInS = 5;

  // Hides all three marks before starting the waits, so that each mark shows the end of its own
  // wait.
  void Invoke5s() {
    for (SceneObject* done : {invoked, coroutine, task}) done->SetActive(false);
    GetScene().Defer(*this, delayInS, [this] { invoked->SetActive(true); });
    GetScene().DeferReal(*this, delayInS, [this] { coroutine->SetActive(true); });
    // Not awaited, so the method returns at once and the three waits run side by side.
    Wait();
  }
  Task<> Wait() {
    co_await GetScene().RealSeconds(*this, delayInS);
    task->SetActive(true);
  }
  // Remembers the game's speed, even if the button is pressed twice.
  void PauseGame() {
    Clock& clock = GetScene().GetClock();
    // A second press finds a speed of 0 and leaves the remembered one alone. At speed 2, pausing
    // twice still keeps 2, which ResumeGame then restores; without this check it would restore 0
    // and the game would stay paused.
    if (clock.TimeScale() > 0) _previousGameSpeed = clock.TimeScale();
    clock.SetTimeScale(0);
  }

  SceneObject *invoked = nullptr, *coroutine = nullptr, *task = nullptr;  // shown when their wait is over
  // Starts at 1, so that ResumeGame has a usable speed even if the game has not been paused.
  float _previousGameSpeed = 1;
};

// Loads every template of the battle into one cache.
class PrefabCacheTestGod final : public Component {
 public:
  void AddFields(Fields& fields) override { fields.Add("finished", finished); }
  void OnStart() override {
    log::Message("About to load the world :D");
    // Static, so it is created on the first start and outlives the local cache that refers to it,
    // as well as this component.
    static PrefabFetcher fetcher;
    PrefabCache cache(fetcher, LocTableFactory::Instance().LoadTable(LocTableFactory::TableName::COMMON));
    cache.Fill(data::StaticPrefabKeys::AllBattleKeys());
    log::Message("Finished loading the world :)");
    // The text is set and shown only after Fill has returned, so a visible number means that
    // loading came to its end. The cache itself is local and goes when this method returns.
    finished->SetText(std::to_string(cache.Count()) + " templates");
    finished->GameObject().SetActive(true);
  }

 private:
  ui::Text* finished = nullptr;
};

// Signs in, shows the player's currencies, and saves and loads the player's game in the cloud.
class CloudSaveLoadTestGod final : public Component {
 public:
  void AddFields(Fields& fields) override {
    fields.Add("idTextBox", idTextBox);
    fields.Add("coinsTextBox", coinsTextBox);
    fields.Add("creditsTextBox", creditsTextBox);
    fields.Operation("Save", [] { Data().CloudSave(); });
    fields.Operation("Load", [this] { Load(); });
  }
  // Shows the amounts that are already in memory first, because signing in can take a while. Login
  // isn't awaited; it updates the display itself once the cloud save has been loaded.
  void OnStart() override {
    DisplayCurrency();
    Login();
  }

 private:
  static data::DataProvider& Data() { return data::ApplicationModelProvider::ApplicationModel().GetDataProvider(); }

  // Goes through its steps in order: test the connection, sign in, show the player's ID, load the
  // save, refresh the amounts. Without a connection it ends early, and the amounts shown by
  // OnStart remain.
  Task<> Login() {
    // 10000 ms are 10 seconds.
    constexpr int timeoutInMs = 10000;
    IAuthentication& authentication = *Services::Current().authentication;
    const bool isReachable = co_await Services::Current().internet->IsReachable(timeoutInMs);
    if (!isReachable) {
      ShowId("No online service");
      co_return;
    }
    try {
      // Signs in only if there is no session yet. The ID is read afterwards, when there is a
      // signed-in player it can belong to.
      if (!authentication.IsSignedIn()) co_await authentication.SignInAnonymously();
      ShowId(authentication.PlayerId());
      log::Message("=====> PlayerInfo --->" + authentication.PlayerId());
      co_await Data().CloudLoad();
      DisplayCurrency();
    } catch (const std::exception& exception) {
      // OnStart doesn't wait for this task, so errors are logged here instead of being left to a
      // caller. If only the loading fails, the ID is already visible and the earlier amounts stay.
      log::Exception(exception, "Login broke.");
    }
  }
  void ShowId(const std::string& id) {
    idTextBox->SetText(id);
    idTextBox->GameObject().SetActive(true);
  }
  Task<> Load() {
    co_await Data().CloudLoad();
    // Fetched after the wait, so that the logged amounts are those of the loaded game.
    const data::GameModel& game = Data().GetGameModel();
    log::Message("Loaded Coins: " + std::to_string(game.Coins) + ", Credits: " + std::to_string(game.Credits));
    DisplayCurrency();
  }
  // Asks for the game model on each call instead of keeping it, so the texts match the state after
  // a load. They don't follow later changes by themselves; whoever changes the game has to call
  // this again.
  void DisplayCurrency() {
    const data::GameModel& game = Data().GetGameModel();
    coinsTextBox->SetText("Coins: " + std::to_string(game.Coins));
    creditsTextBox->SetText("Credits: " + std::to_string(game.Credits));
  }

  ui::Text *idTextBox = nullptr, *coinsTextBox = nullptr, *creditsTextBox = nullptr;
};

const RegisterComponents<InvokeTestGod, PrefabCacheTestGod, CloudSaveLoadTestGod> registered;

}  // namespace

}  // namespace warfleet::sandbox
