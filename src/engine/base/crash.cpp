#include "engine/base/crash.h"

#include <execinfo.h>
#include <fmt/format.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>

#include "engine/base/log.h"

extern "C" const char __executable_start[];  // from the linker

namespace warfleet {

static constexpr int maxCalls = 64;
static void* s_calls[maxCalls];
static char s_buildId[64];

// Interrupts the program wherever it has crashed, so it must neither allocate memory nor wait for a lock.
static void WriteTrace(int signal) {
  ::alarm(5);  // ends the program even if the crash has left something locked
  const int count = ::backtrace(s_calls, maxCalls);
  constexpr int crashed = 2;  // the first two are this function and the system's code that calls it
  // The rest are return addresses, which may already belong to the next line or function.
  for (int i = crashed + 1; i < count; ++i) s_calls[i] = static_cast<char*>(s_calls[i]) - 1;

  const char* const heading[] = {log::CrashHeading, ::sigdescr_np(signal), " in build ", s_buildId, "\n"};
  for (const int file : {log::File(), STDERR_FILENO}) {
    for (const char* const text : heading) (void)!::write(file, text, std::strlen(text));
    ::backtrace_symbols_fd(s_calls + crashed, count - crashed, file);
  }
  ::raise(signal);  // takes effect when this function returns, and ends the program as if there were no handler
}

// Logs an exception that nobody catches. The program then ends with SIGABRT, so the call stack follows.
[[noreturn]] static void LogUncaught() {
  try {
    if (std::current_exception()) throw;
  } catch (const std::exception& exception) {
    log::Exception(exception, "Uncaught");
  } catch (...) {
    log::Error("Uncaught exception of an unknown type");
  }
  std::abort();
}

void TraceCrashes() {
  ::backtrace(s_calls, maxCalls);  // the first call loads a library, which is impossible during a crash
  BuildId().copy(s_buildId, sizeof(s_buildId) - 1);
  std::set_terminate(LogUncaught);

  static char spareStack[1 << 16];  // for a crash because the main thread's stack is full
  const stack_t spare{.ss_sp = spareStack, .ss_flags = 0, .ss_size = sizeof(spareStack)};
  for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}) {
    struct sigaction action{};
    ::sigaction(signal, nullptr, &action);
    if (action.sa_handler != SIG_DFL) continue;
    if (signal == SIGSEGV) ::sigaltstack(&spare, nullptr);
    action.sa_handler = WriteTrace;
    action.sa_flags = SA_ONSTACK | SA_RESETHAND;
    ::sigaction(signal, &action, nullptr);
  }
}

std::string BuildId() {
  using namespace std::literals;
  constexpr std::string_view heading = "\4\0\0\0\x14\0\0\0\3\0\0\0GNU\0"sv;  // of a note with 20 bytes of this kind
  const std::string_view firstPage(__executable_start, 4096);
  const size_t note = firstPage.find(heading);
  if (note == std::string_view::npos) return "unknown";
  std::string id;
  for (const char byte : firstPage.substr(note + heading.size(), 20))
    id += fmt::format("{:02x}", static_cast<uint8_t>(byte));
  return id;
}

}  // namespace warfleet
