// An online service for one test: it runs in its own process, on a free port, and ends with the test.
#pragma once

#include <arpa/inet.h>
#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <set>
#include <thread>

#include "engine/files/document.h"
#include "engine/files/files.h"
#include "engine/objects/scenes.h"
#include "network/service/online_service.h"

namespace warfleet::network {

inline sockaddr_in PlaceOf(const std::string& address) {
  sockaddr_in place{};
  place.sin_family = AF_INET;
  ::inet_pton(AF_INET, "127.0.0.1", &place.sin_addr);
  place.sin_port = htons(static_cast<uint16_t>(std::stoi(address.substr(address.rfind(':') + 1))));
  return place;
}

// Reserves a port that several programs can use one after another. In between, neither the service of a parallel test
// nor an outgoing connection can take it.
class OwnPort {
 public:
  // Never chooses the same port twice, because gRPC remembers for a while that an earlier test's service has stopped
  // listening on it.
  OwnPort() {
    static std::set<uint16_t> used;
    do {
      if (_socket >= 0) ::close(_socket);
      _socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
      const int on = 1;
      ::setsockopt(_socket, SOL_SOCKET, SO_REUSEADDR, &on, sizeof(on));
      sockaddr_in place = PlaceOf(":0");
      socklen_t length = sizeof(place);
      if (::bind(_socket, reinterpret_cast<const sockaddr*>(&place), length) != 0 ||
          ::getsockname(_socket, reinterpret_cast<sockaddr*>(&place), &length) != 0)
        throw std::runtime_error("there is no free port");
      number = ntohs(place.sin_port);
    } while (!used.insert(number).second);
    address = "127.0.0.1:" + std::to_string(number);
  }
  ~OwnPort() { ::close(_socket); }
  OwnPort(const OwnPort&) = delete;
  uint16_t number;
  std::string address;

 private:
  int _socket = -1;
};

// A program that a test starts, and that ends with the test. Its output can be searched line by line.
class Process {
 public:
  Process(std::vector<std::string> command, std::vector<std::string> environment = {}) {
    // Starts a new session. Otherwise, the system would resume the processes that a test has frozen as soon as the
    // shell that started the tests ends.
    command.insert(command.begin(), {"setsid", "setpriv", "--pdeathsig", "KILL"});
    int ends[2];
    if (::pipe2(ends, O_CLOEXEC) != 0) throw std::runtime_error("no pipe");
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, ends[1], 1);
    posix_spawn_file_actions_adddup2(&files, ends[1], 2);
    std::vector<char*> arguments, variables;
    for (std::string& argument : command) arguments.push_back(argument.data());
    for (std::string& variable : environment) variables.push_back(variable.data());
    for (char** inherited = environ; *inherited; ++inherited) variables.push_back(*inherited);
    arguments.push_back(nullptr);
    variables.push_back(nullptr);
    if (::posix_spawnp(&_id, arguments[0], &files, nullptr, arguments.data(), variables.data()) != 0)
      throw std::runtime_error("cannot start " + command[4]);
    posix_spawn_file_actions_destroy(&files);
    ::close(ends[1]);
    _output = ends[0];
  }
  ~Process() {
    Signal(SIGKILL);
    Wait();
    ::close(_output);
  }
  Process(const Process&) = delete;

  // Returns the path of a program in the same build folder as the tests.
  static std::string Built(const std::string& name) {
    return std::filesystem::read_symlink("/proc/self/exe").parent_path() / name;
  }

  void Signal(int signal) {
    if (_id > 0) ::kill(_id, signal);
  }
  void Freeze() {
    Signal(SIGSTOP);
    siginfo_t stopped;
    ::waitid(P_PID, static_cast<id_t>(_id), &stopped, WSTOPPED | WNOWAIT);
  }
  int Wait() {
    int status = 0;
    if (_id > 0) ::waitpid(std::exchange(_id, 0), &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }
  // Waits for a line that contains `part`, and returns the rest of that line. Returns an empty string on timeout.
  std::string Hear(const std::string& part, int longestMs = 20000) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(longestMs);
    while (true) {
      for (size_t line = 0, next; (next = heard.find('\n', line)) != std::string::npos; line = next + 1) {
        const size_t found = heard.find(part, line);
        if (found < next) return heard.substr(found + part.size(), next - found - part.size());
      }
      const auto left =
          std::chrono::duration_cast<std::chrono::milliseconds>(end - std::chrono::steady_clock::now()).count();
      pollfd readable{_output, POLLIN, 0};
      if (left <= 0 || ::poll(&readable, 1, static_cast<int>(left)) <= 0) return {};
      char text[4096];
      const ssize_t read = ::read(_output, text, sizeof(text));
      if (read <= 0) return {};
      heard.append(text, static_cast<size_t>(read));
    }
  }
  std::string heard;  // the program's output so far

 private:
  pid_t _id = 0;
  int _output = -1;
};

class TestService {
 public:
  // `settings` are JSON fields that differ from the defaults, each followed by a comma.
  // `limits` are shell commands that limit the service's process.
  explicit TestService(const std::string& settings = "", const std::string& values = R"({"CURRENT_VERSION": "1.0.0"})",
                       std::string limits = "", int callsPerSecond = 1000)
      : _settings(settings), _limits(std::move(limits)), _callsPerSecond(callsPerSecond) {
    static int count = 0;
    folder = std::filesystem::temp_directory_path() /
             ("warfleet-service-" + std::to_string(::getpid()) + "-" + std::to_string(++count));
    std::filesystem::create_directories(folder);
    SetValues(values);
    Start();
  }

  ~TestService() {
    process.reset();
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);
  }

  void Start() {
    std::ofstream(folder + "/settings.json")
        << R"({"serversKey": "test", )" << _settings << R"("listen": ")" << address
        << R"(", "signInsPerSecond": 1000, "callsPerSecond": )" << _callsPerSecond << "}";
    process = std::make_unique<Process>(std::vector<std::string>{
        "bash", "-c", _limits + "exec \"$0\" \"$1\"", Process::Built("warfleet-online"), folder + "/settings.json"});
    constexpr int longestMs = 60000;  // on a busy machine
    if (process->Hear("listens at ", longestMs).empty())
      throw std::runtime_error("the service does not start: " + process->heard);
  }
  void Restart() {
    process.reset();
    Start();
  }
  void SetValues(const std::string& values) { std::ofstream(folder + "/values.json") << values; }
  // Updates the service's database, for example to simulate that time has passed or that a clock is wrong. Also works
  // while the service is running.
  void Change(const std::string& records) const { Execute("UPDATE " + records); }
  // Simulates that the players in the queue for match servers have waited longer. Their tickets don't expire meanwhile,
  // however slow the machine is.
  void LetPlayersWait(int seconds) const {
    Change("tickets SET expires = expires + 60000, created = created - 1000 * " + std::to_string(seconds));
  }
  void Execute(const std::string& statement) const {
    const char* const execute =
        "import sqlite3, sys; sqlite3.connect(sys.argv[1], isolation_level=None).execute(sys.argv[2])";
    if (Process({"python3", "-c", execute, folder + "/online.db", statement}).Wait() != 0)
      throw std::runtime_error("the database refuses: " + statement);
  }

  std::string folder;
  const OwnPort port;
  const std::string& address = port.address;
  std::unique_ptr<Process> process;

 private:
  const std::string _settings, _limits;
  const int _callsPerSecond;
};

// Runs frames until `isSo` returns true, and returns whether it did before the timeout. Frames follow real time, so
// that delays in the game take no longer on a busy machine. But each one counts as 50 ms at most, so that a long pause
// doesn't use up the timeout.
template <class Condition>
bool RunUntil(Condition isSo, int longestMs = 20000) {
  using Clock = std::chrono::steady_clock;
  constexpr std::chrono::duration<double> shortestFrame{0.001}, longestFrame{0.05};
  std::chrono::duration<double> waited{};
  for (Clock::time_point last = Clock::now(); !isSo();) {
    const Clock::time_point now = Clock::now();
    const std::chrono::duration<double> frame = std::min(longestFrame, {now - std::exchange(last, now)});
    waited += frame;
    if (waited > std::chrono::milliseconds(longestMs)) return false;
    Scenes::Current().Frame(std::max(shortestFrame, frame).count());
    std::this_thread::sleep_for(std::chrono::microseconds(200));
  }
  return true;
}

// Waits until the call has completed, and returns its result or throws its error.
template <class T>
T Answer(const Completion<T>& completion) {
  if (!RunUntil([&] { return completion.IsDone(); })) throw std::runtime_error("no answer");
  return completion.await_resume();
}
template <class T>
int ReasonOf(const Completion<T>& completion) {
  try {
    Answer(completion);
  } catch (const ServiceError& error) {
    return error.Reason;
  }
  return -1;
}

// Connects as a stranger would, from another address of this machine. Returns the socket, or -1 on failure.
inline int Connect(const std::string& to, const char* from = "127.0.0.9") {
  const int connection = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  sockaddr_in own{};
  own.sin_family = AF_INET;
  ::inet_pton(AF_INET, from, &own.sin_addr);
  ::bind(connection, reinterpret_cast<sockaddr*>(&own), sizeof(own));
  const sockaddr_in place = PlaceOf(to);
  if (::connect(connection, reinterpret_cast<const sockaddr*>(&place), sizeof(place)) == 0) return connection;
  ::close(connection);
  return -1;
}

// Joins a host's match as players do, through a lobby that contains the join code.
inline Allocation Join(OnlineService& guest, OnlineService& host, const std::string& joinCode) {
  const Lobby lobby = Answer(host.CreateLobby("match", 2, false, {}, {{"RelayJoinCode", {joinCode}}}));
  Answer(guest.JoinLobbyById(lobby.Id, {}));
  return Answer(guest.JoinAllocation(joinCode));
}

constexpr const char* Board = "WF-PvP1v1Leaderboard";
inline double BestScore(OnlineService& asks) {
  const auto scores = Answer(asks.GetScores(Board));
  return scores.empty() ? 0 : scores[0].Value;
}

// Registers a match that counts for the leaderboard, and returns its id. Without a winner, both players may claim the
// victory.
inline std::string Play(OnlineService& player, const std::string& opponent, const std::string& winner = {}) {
  static int count = 0;
  const std::string name = "match " + std::to_string(++count);
  Answer(player.ApproveBackfill({.Key = "test", .Id = name, .Played = {player.PlayerId(), opponent}, .Won = winner}));
  return name;
}
// The first victory is worth 15 points.
inline void Win(OnlineService& player) { Play(player, "nobody", player.PlayerId()); }

// Lets three players play each other. Both players of each match claim the victory, all at the same time.
inline void AllClaimToHaveWon(const std::array<OnlineService*, 3>& players) {
  std::vector<Completion<>> claims;
  for (size_t i = 0; i < players.size(); ++i) {
    OnlineService &one = *players[i], &other = *players[(i + 1) % players.size()];
    const std::string match = Play(one, other.PlayerId());
    for (OnlineService* const player : {&one, &other}) claims.push_back(player->AddScore(Board, 1000, match));
  }
  for (const Completion<>& claim : claims) Answer(claim);
}

}  // namespace warfleet::network
