// A server for matches, one at a time, without a window: warfleet-server [-ip ADDRESS] [-port NUMBER], as players reach
// it. Whoever starts his game with "-Join ADDRESS:NUMBER" plays there. With WARFLEET_SERVICE and WARFLEET_SERVERS_KEY
// players come from the online service's queue; with [-listen ADDRESS:NUMBER] [-proxy ADDRESS] they come through a
// proxy. docs/operating.md says how.
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <random>
#include <thread>

#include "engine/base/device.h"
#include "engine/base/random.h"
#include "engine/files/files.h"
#include "engine/files/picture.h"
#include "engine/objects/scenes.h"
#include "engine/objects/templates.h"
#include "network/meeting/application_data.h"
#include "network/meeting/matchplay_server.h"
#include "network/service/online_service.h"
#include "network/service/relay_link.h"

static volatile std::sig_atomic_t s_ends = 0;

int main() {
  using namespace warfleet;
  for (const int signal : {SIGTERM, SIGINT}) std::signal(signal, [](int) { s_ends = s_ends + 1; });
  std::signal(SIGPIPE, SIG_IGN);
  // Apart from the operator's own game, and from other servers.
  files::SetSavedData(files::SavedData() + "/servers/" + Device::Argument("-port").value_or(""));
  if (!Templates::SceneExists("PvPBattleScene") || !files::Exists(files::Content() + "/pictures.txt")) {
    std::fprintf(stderr, "Parts of the game are missing: tools/build-art makes them.\n");
    return 1;
  }
  pictures::Find("hull-Trident");  // reads the list of all, before somebody brings the project up to date
  Random::Shared().Seed(std::random_device()());
  network::MatchplayNetworkServer::Place place;
  const network::ApplicationData started;
  place.ip = network::Route().At(started.IP()).address;
  place.port = started.Port();
  place.listen = Device::Argument("-listen").value_or("");
  place.proxy = Device::Argument("-proxy").value_or("");
  if (const char* const key = std::getenv("WARFLEET_SERVERS_KEY")) place.key = key;
  try {
    network::OnlineService service(network::ServicePlace::FromEnvironment(), "arena");
    network::MatchplayNetworkServer server(service, place);
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::microseconds frame{16'667};
    Clock::time_point last = Clock::now();
    // A match under way is played to its end; a second signal ends it.
    while (s_ends == 0 || (s_ends == 1 && server.IsPlaying())) {
      const Clock::time_point now = Clock::now();
      server.Advance();
      Scenes::Current().Frame(std::chrono::duration<double>(now - std::exchange(last, now)).count());
      std::this_thread::sleep_until(now + frame);
    }
    Scenes::Current().RemoveAll();
  } catch (const std::exception& exception) {
    std::fprintf(stderr, "The server has ended: %s\n", exception.what());
    return 1;
  }
  network::FinishLinks();
  return 0;
}
