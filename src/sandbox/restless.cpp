// Simulates a player who keeps looking for opponents, but leaves each match before the battle begins.
#include "data/model/application_model.h"
#include "data/model/online_start.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/objects/component_type.h"
#include "engine/objects/scenes.h"
#include "network/meeting/connection_manager.h"
#include "network/service/online_service.h"
#include "scenes/loading_screen.h"

namespace warfleet::sandbox {

class RestlessPlayer final : public Component {
 public:
  void OnStart() override {
    // Without a service, the wait in KeepSearching could go on forever, so the search isn't even
    // started.
    if (!network::OnlineService::Current().IsConnected())
      return log::Message("No online service is set (WARFLEET_SERVICE), so there are no opponents to find.");
    // Each round loads another scene, and this object must survive that to go on.
    Scenes::Current().Keep(GameObject());
    KeepSearching();
  }

 private:
  // Has no end of its own. Its waits are tied to this component, and OnStart doesn't wait for it.
  Task<> KeepSearching() {
    data::OnlineStart& online = data::ApplicationModelProvider::ApplicationModel().Online();
    online.Begin();
    while (online.Matches().Value() != data::MatchService::Available) co_await GetScene().NextFrame(*this);
    while (true) co_await SearchAndLeave();
  }

  // Plays one round: load the scenes, wait for an opponent, stay a moment, and leave. The clean-up
  // at the end also runs when nobody was found.
  Task<> SearchAndLeave() {
    constexpr float searchTimeoutInS = 10, maxIntroductionInS = 4;
    co_await Scenes::Current().Load("PvPInitializeScene");
    co_await GetScene().NextFrame(*this);
    co_await Scenes::Current().LoadBeside("PvPBootScene");

    Clock& clock = GetScene().GetClock();
    // Uses unscaled time, so that a slowed or stopped game can't stretch the 10 s.
    const double searchEnd = clock.UnscaledTime() + searchTimeoutInS;
    while (!HasMetOpponent() && clock.UnscaledTime() < searchEnd) co_await GetScene().NextFrame(*this);
    if (HasMetOpponent()) {
      log::Message("Connected to opponent " + Opponent());
      // Leaves after a random 0 to 4 real seconds, so that successive rounds break off at
      // different points of the introduction.
      co_await GetScene().RealSeconds(*this, Random::Shared().Uniform(0, maxIntroductionInS));
    }

    network::EndNetworkedPlay();
    SceneObject* const loadingScreen = scenes::Curtain().Get();
    if (loadingScreen) loadingScreen->Remove();  // otherwise, the loading screen would still load the battle
    // The next round should start at normal speed, whatever this one has left behind.
    clock.SetTimeScale(1);
  }
  static bool HasMetOpponent() {
    const network::ConnectionManager* const connection = network::ConnectionManager::Instance();
    return connection && connection->Record();
  }
  // Call this only after HasMetOpponent has returned true, because neither pointer is checked
  // here.
  static std::string Opponent() {
    const network::MatchRecord& record = *network::ConnectionManager::Instance()->Record();
    return record.Of(battle::Opposite(record.mine)).playerName;
  }
};

static const RegisterComponents<RestlessPlayer> registered;

}  // namespace warfleet::sandbox
