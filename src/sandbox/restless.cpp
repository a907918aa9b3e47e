// A player who looks for opponents and leaves each of them before the battle, again and again.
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
    if (!network::OnlineService::Current().IsConnected())
      return log::Message("Nobody can be met here: WARFLEET_SERVICE names no online service.");
    Scenes::Current().Keep(GameObject());
    ComeAndGo();
  }

 private:
  Task<> ComeAndGo() {
    constexpr float patienceInS = 10, longestIntroductionInS = 4;
    data::OnlineStart& online = data::ApplicationModelProvider::ApplicationModel().Online();
    online.Begin();
    while (online.Matches().Value() != data::MatchService::Available) co_await GetScene().NextFrame(*this);
    while (true) {
      co_await Scenes::Current().Load("PvPInitializeScene");
      co_await GetScene().NextFrame(*this);
      co_await Scenes::Current().LoadBeside("PvPBootScene");
      Clock& clock = GetScene().GetClock();
      const auto isMet = [] {
        const network::ConnectionManager* const connection = network::ConnectionManager::Instance();
        return connection && connection->Record();
      };
      for (const double due = clock.UnscaledTime() + patienceInS; !isMet() && clock.UnscaledTime() < due;)
        co_await GetScene().NextFrame(*this);
      if (isMet()) {
        log::Message("He has met " + Opponent());
        co_await GetScene().RealSeconds(*this, Random::Shared().Uniform(0, longestIntroductionInS));
      }
      network::EndNetworkedPlay();
      if (SceneObject* const screen = scenes::Curtain().Get()) screen->Remove();  // it would still load the battle
      clock.SetTimeScale(1);
    }
  }
  static std::string Opponent() {
    const network::MatchRecord& record = *network::ConnectionManager::Instance()->Record();
    return record.Of(battle::Opposite(record.mine)).playerName;
  }
};

static const RegisterComponents<RestlessPlayer> registered;

}  // namespace warfleet::sandbox
