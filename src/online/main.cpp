// Starts the online service: warfleet-online SETTINGS. A second argument selects another command:
// - "check" tests whether the service could start;
// - "door" prints the settings that the proxy's configuration needs;
// - "remove-player NAME" deletes a player and all their scores, even while the service is running.
#include <absl/synchronization/mutex.h>
#include <sys/stat.h>

#include <csignal>

#include "engine/base/crash.h"
#include "online/certificate.h"
#include "online/server.h"

namespace warfleet::online {

// If several players have the same name, only an id is accepted.
static int Remove(const Settings& settings, const std::string& nameOrId) {
  Records records(settings);
  const Records::Session session(records);
  const std::vector<NamedPlayer> players = PlayersNamed(session, nameOrId);
  const bool isUnique = players.size() == 1;
  if (isUnique) {
    RemovePlayer(session, players[0].id);
    std::printf("This player has been removed:\n");
  } else if (players.empty()) {
    std::printf("There is no such player.\n");
  } else {
    std::printf("Several players have this name. Use an ID instead:\n");
  }
  for (const NamedPlayer& player : players)
    std::printf("%s  %s  %.0f points\n", player.id.c_str(), player.name.c_str(), player.score);
  return isUnique ? 0 : 1;
}

static void TellHowToPlay(const Server& server, const Settings& settings) {
  const std::string address = server.AddressForPlayers();
  const std::string& certificate = settings.certificate;
  if (certificate.empty()) {
    std::printf("To play:  WARFLEET_SERVICE=%s ./play\n", address.c_str());
  } else {
    if (!Certificate::Read(certificate, settings.privateKey).Holds(address))
      Log("Players can't connect to " + address + ": the certificate in " + certificate +
          " is for other addresses. operating.md explains how to create a new one.");
    std::printf(
        "To play:  WARFLEET_SERVICE=%s WARFLEET_SERVICE_CERTIFICATE='%s' ./play\n"
        "On other machines, players need a copy of that certificate, and must give the path of their copy.\n",
        address.c_str(), certificate.c_str());
  }
  std::fflush(stdout);
}

// Prints what the proxy's configuration needs, in the order in which tools/door reads it.
static void PrintSettingsForDoor(const Settings& settings) {
  if (settings.proxy.empty()) return;
  const size_t colon = settings.publicAddress.rfind(':');
  if (colon == std::string::npos || settings.certificate.empty())
    throw std::runtime_error(
        "With a proxy, \"publicAddress\" must be the address and port for players, and \"certificate\" must be set.");
  const std::string port = settings.publicAddress.substr(colon + 1);
  std::printf("%s\n%s\n%s\n%s\n", port.c_str(), settings.listen.c_str(), settings.certificate.c_str(),
              settings.privateKey.c_str());
}

// Blocks the signals that end the service in all threads, so that Serve() can wait for them with sigwait().
static sigset_t BlockEndSignals() {
  sigset_t endSignals;
  sigemptyset(&endSignals);
  for (const int signal : {SIGTERM, SIGINT}) sigaddset(&endSignals, signal);
  pthread_sigmask(SIG_BLOCK, &endSignals, nullptr);
  return endSignals;
}

// Lets running matches finish, unless SIGINT arrives.
static void Drain(Server& server, const sigset_t& endSignals) {
  using Clock = std::chrono::steady_clock;
  constexpr std::chrono::seconds drainTimeout{3600};
  constexpr timespec pause{0, 100'000'000};  // a tenth of a second
  SetLogPrefix("[ending] ");                 // the next process may be writing to the same log
  Log("Stopping. Running matches may go on for up to an hour.");
  server.Drain(drainTimeout);  // continues in the background
  const Clock::time_point begin = Clock::now();
  while (true) {
    const Clock::duration elapsed = Clock::now() - begin;
    const bool isHandedOver = elapsed >= 2 * Server::Handover;  // redirected players need a moment to leave
    if (isHandedOver && server.Links() == 0) return;
    if (elapsed >= drainTimeout) return;
    const int signal = sigtimedwait(&endSignals, nullptr, &pause);  // or -1 after the pause
    if (signal == SIGINT) return;
  }
}

// Ends the program after a few seconds, in case some clients don't respond. Everything important is in the database.
static void ExitAfterTimeout() {
  std::thread([] {
    constexpr std::chrono::seconds goodbyeTimeout{5};
    std::this_thread::sleep_for(goodbyeTimeout);
    Log("The online service has ended, although some clients were still connected.");
    std::_Exit(0);
  }).detach();
}

static void Serve(const Settings& settings, const sigset_t& endSignals) {
  Server server(settings);
  Log("The online service listens at " + server.Address());
  TellHowToPlay(server, settings);
  int signal = 0;
  sigwait(&endSignals, &signal);
  if (signal == SIGTERM) Drain(server, endSignals);
  ExitAfterTimeout();  // in case the server's destructor blocks
}

// Returns the program's exit status. main() has already refused unknown commands.
static int Run(const Settings& settings, const std::string& command, const std::string& player,
               const sigset_t& endSignals) {
  if (command == "remove-player") return Remove(settings, player);
  if (command == "door") {
    PrintSettingsForDoor(settings);
  } else if (command == "check") {
    Server::Check(settings);
  } else {
    Serve(settings, endSignals);
    Log("The online service has ended.");
  }
  return 0;
}

static bool AreValid(const std::vector<std::string>& arguments) {
  const std::string command = arguments.size() > 1 ? arguments[1] : "";
  if (command == "remove-player") return arguments.size() == 3;
  if (command == "check" || command == "door") return arguments.size() == 2;
  return arguments.size() == 1;
}

}  // namespace warfleet::online

int main(int count, char** words) {
  using namespace warfleet::online;
  std::vector<std::string> arguments(words + 1, words + count);  // without the program's name
  if (!AreValid(arguments)) {
    std::fprintf(stderr,
                 "Usage: warfleet-online SETTINGS [check | door | remove-player NAME]\n"
                 "SETTINGS is the file with the service's settings, such as /etc/warfleet/settings.json.\n");
    return 2;
  }
  arguments.resize(3);  // those that weren't given are empty
  const std::string &settings = arguments[0], &command = arguments[1], &player = arguments[2];

  warfleet::TraceCrashes();
  const sigset_t endSignals = BlockEndSignals();
  std::signal(SIGPIPE, SIG_IGN);
  umask(077);                                                           // other users must not read the database
  std::signal(SIGXFSZ, SIG_IGN);                                        // treats a limit on file sizes like a full disk
  absl::SetMutexDeadlockDetectionMode(absl::OnDeadlockCycle::kIgnore);  // detection takes 10% of the processing time
  try {
    return Run(Settings::Read(settings), command, player, endSignals);
  } catch (const soci::soci_error& error) {
    Log("The database can't be used: " + ReasonOf(error));
  } catch (const std::exception& error) {
    Log(std::string("The online service can't start: ") + error.what());
  }
  return 1;
}
