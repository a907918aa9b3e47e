// Starts the online service: warfleet-online SETTINGS.
#include <absl/synchronization/mutex.h>
#include <sys/stat.h>

#include <csignal>

#include "online/server.h"

int main(int count, char** arguments) {
  using namespace warfleet::online;
  if (count != 2) {
    std::fprintf(
        stderr,
        "warfleet-online SETTINGS: the file says where to listen and where to keep records; ./serve makes one.\n");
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
    Server server(Settings::Read(arguments[1]));
    Log("The online service listens at " + server.Address());
    int signal = 0;
    sigwait(&ends, &signal);
    if (signal == SIGTERM && server.Links() > 0) {
      constexpr int longestWait = 36'000;  // tenths of a second
      Log("Told to end. Matches under way may go on for an hour; a second signal ends them.");
      server.Drain();
      for (int i = 0; i < longestWait && server.Links() > 0; ++i) {
        const timespec tenth{0, 100'000'000};
        if (sigtimedwait(&ends, nullptr, &tenth) > 0) break;
      }
    }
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
