// Runs a match server: simulates one match at a time, without a window.
//
// Usage: warfleet-server [-ip ADDRESS] [-port NUMBER] [-listen ADDRESS:NUMBER] [-proxy ADDRESS]
//
// Players connect to the address in -ip and -port, by starting the game with "-Join ADDRESS:NUMBER". If
// WARFLEET_SERVICE and WARFLEET_SERVERS_KEY are set, the online service sends players from its queue instead. Behind a
// proxy, -proxy is the proxy's address and -listen the server's own, by default 127.0.0.1 and its port plus 10000. See
// docs/operating.md.
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <random>
#include <thread>

#include "engine/base/crash.h"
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

static volatile std::sig_atomic_t s_endSignals = 0;
static void CountEndSignal(int) { s_endSignals = s_endSignals + 1; }

using namespace warfleet;

static network::MatchplayNetworkServer::Place ReadPlace() {
  const network::ApplicationData arguments;
  network::MatchplayNetworkServer::Place place;
  place.ip = network::Route().WithPlace(arguments.IP()).address;  // without the port; by default, this device's address
  place.port = arguments.Port();
  place.listen = Device::Argument("-listen").value_or("");
  place.proxy = Device::Argument("-proxy").value_or("");
  constexpr int fromPublicPort = 10000;  // as in matches.conf
  if (place.listen.empty() && !place.proxy.empty())
    place.listen = "127.0.0.1:" + std::to_string(place.port + fromPublicPort);
  // The key isn't passed as an argument, because other users of the machine can see those.
  if (const char* const key = std::getenv("WARFLEET_SERVERS_KEY")) place.key = key;
  return place;
}

// Runs until the first signal, and then lets a running match finish. A second signal ends the match immediately.
static void Serve(const network::MatchplayNetworkServer::Place& place) {
  using Clock = std::chrono::steady_clock;
  constexpr std::chrono::microseconds frameLength{16'667};
  network::OnlineService service(network::ServicePlace::FromEnvironment());
  network::MatchplayNetworkServer server(service, place);

  Clock::time_point last = Clock::now();
  while (s_endSignals == 0 || (s_endSignals == 1 && server.IsPlaying())) {
    const Clock::time_point now = Clock::now();
    const std::chrono::duration<double> passed = now - last;
    last = now;
    server.Advance();
    Scenes::Current().Frame(passed.count());
    std::this_thread::sleep_until(now + frameLength);
  }
  Scenes::Current().RemoveAll();
}

int main() {
  for (const int signal : {SIGTERM, SIGINT}) std::signal(signal, CountEndSignal);
  std::signal(SIGPIPE, SIG_IGN);
  TraceCrashes();
  // Keeps the server's saved data apart from that of the operator's own game and of other servers.
  files::SetSavedData(files::SavedData() + "/servers/" + Device::Argument("-port").value_or(""));
  const bool isComplete = Templates::SceneExists("PvPBattleScene") && files::Exists(files::Content() + "/pictures.txt");
  if (!isComplete) {
    std::fprintf(stderr, "Parts of the game are missing. Build or install it again.\n");
    return 1;
  }
  pictures::All();  // reads the list of pictures now, before an update of the project can change it
  Random::Shared().Seed(std::random_device()());

  const network::MatchplayNetworkServer::Place place = ReadPlace();
  try {
    Serve(place);
  } catch (const std::exception& exception) {
    std::fprintf(stderr, "The match server stopped: %s\n", exception.what());
    return 1;
  }
  network::FinishLinks();
  return 0;
}
