// Starts the online service: warfleet-online SETTINGS. With "remove-player NAME" behind it only takes that player from
// the records, his scores and all, beside a service that runs; with "check" it only says whether it could start, and
// with "door" what the proxy before it has to know.
#include <absl/synchronization/mutex.h>
#include <sys/stat.h>

#include <csignal>

#include "online/certificate.h"
#include "online/server.h"

namespace warfleet::online {

// Names are free, so several may bear it: then only an id will do.
static int Remove(const Settings& settings, const std::string& nameOrId) {
  Records records(settings);
  const Records::Session session(records);
  const std::vector<NamedPlayer> players = PlayersNamed(session, nameOrId);
  if (players.size() == 1) RemovePlayer(session, players[0].id);
  std::printf("%s\n", players.empty()       ? "There is no such player."
                      : players.size() == 1 ? "This player has been removed:"
                                            : "Several have this name. Nobody was removed: say the id of one.");
  for (const NamedPlayer& player : players)
    std::printf("%s  %s  %.0f points\n", player.id.c_str(), player.name.c_str(), player.score);
  return players.size() == 1 ? 0 : 1;
}

static void TellHowToPlay(const Server& server, const Settings& settings) {
  const std::string address = server.AddressForPlayers();
  if (!settings.certificate.empty() && !Certificate::Read(settings.certificate, settings.privateKey).Holds(address)) {
    Log("Players can't connect to " + address + ": the certificate in " + settings.certificate +
        " is for other names. docs/operating.md says how to make one.");
  }
  std::printf("To play:  WARFLEET_SERVICE=%s", address.c_str());
  if (!settings.certificate.empty()) std::printf(" WARFLEET_SERVICE_CERTIFICATE=%s", settings.certificate.c_str());
  std::printf(" ./play\n");
  if (!settings.certificate.empty())
    std::printf("On other machines players need a copy of that certificate, and its place there.\n");
  std::fflush(stdout);
}

}  // namespace warfleet::online

int main(int count, char** arguments) {
  using namespace warfleet::online;
  const bool removes = count == 4 && std::string_view(arguments[2]) == "remove-player";
  const bool checks = count == 3 && std::string_view(arguments[2]) == "check";
  const bool tellsOfDoor = count == 3 && std::string_view(arguments[2]) == "door";
  if (count != 2 && !removes && !checks && !tellsOfDoor) {
    std::fprintf(
        stderr,
        "warfleet-online SETTINGS [check | door | remove-player NAME]: the file says where to listen and where to keep "
        "records; ./serve makes one.\n");
    return 2;
  }
  // Signals are taken by this thread alone, one after the other.
  sigset_t ends;
  sigemptyset(&ends);
  for (const int signal : {SIGTERM, SIGINT}) sigaddset(&ends, signal);
  pthread_sigmask(SIG_BLOCK, &ends, nullptr);
  std::signal(SIGPIPE, SIG_IGN);
  umask(077);                                                           // its records are nobody else's business
  std::signal(SIGXFSZ, SIG_IGN);                                        // a file that may not grow is a full disk
  absl::SetMutexDeadlockDetectionMode(absl::OnDeadlockCycle::kIgnore);  // it costs a tenth of the time
  try {
    const Settings settings = Settings::Read(arguments[1]);
    if (removes) return Remove(settings, arguments[3]);
    if (tellsOfDoor) {
      if (settings.proxy.empty()) return 0;
      const size_t colon = settings.publicAddress.rfind(':');
      if (colon == std::string::npos || settings.certificate.empty())
        throw std::runtime_error(
            "Behind a proxy \"publicAddress\" must say how players reach it, and \"certificate\" what they trust.");
      std::printf("%s\n%s\n%s\n%s\n", settings.publicAddress.c_str() + colon + 1, settings.listen.c_str(),
                  settings.certificate.c_str(), settings.privateKey.c_str());
      return 0;
    }
    if (checks) {
      Server::Check(settings);
      return 0;
    }
    Server server(settings);
    Log("The online service listens at " + server.Address());
    TellHowToPlay(server, settings);
    int signal = 0;
    sigwait(&ends, &signal);
    if (signal == SIGTERM) {
      constexpr std::chrono::seconds longestWait{3600};
      constexpr timespec tenth{0, 100'000'000};
      MarkLog("[ending] ");  // the next service may write into the same log
      Log("Told to end. Matches under way may go on for an hour; \"./serve stop now\" breaks them off.");
      server.Drain(longestWait);
      using Clock = std::chrono::steady_clock;
      const Clock::time_point begun = Clock::now();
      const auto isNeeded = [&] {
        const Clock::duration passed = Clock::now() - begun;
        return passed < 2 * Server::Handover || (server.Links() > 0 && passed < longestWait);
      };
      while (isNeeded() && sigtimedwait(&ends, nullptr, &tenth) != SIGINT) {
      }
    }
    // Nobody is waited for who does not answer to a goodbye. Whatever counts is in the database.
    std::thread([] {
      constexpr std::chrono::seconds longestGoodbye{5};
      std::this_thread::sleep_for(longestGoodbye);
      Log("The online service has ended, and left some who did not answer.");
      std::_Exit(0);
    }).detach();
  } catch (const soci::soci_error& error) {
    const std::string reason = error.get_error_message();
    // Whoever can't read its place quotes it, with the password in it.
    const bool isQuoted = reason.find("connection option") != std::string::npos ||
                          reason.find("connection info") != std::string::npos ||
                          reason.find("URI") != std::string::npos;
    Log("The database can't be used: " + (isQuoted ? "the setting \"database\" is wrong." : reason));
    return 1;
  } catch (const std::exception& exception) {
    Log(std::string("The online service can't start: ") + exception.what());
    return 1;
  }
  Log("The online service has ended.");
  return 0;
}
