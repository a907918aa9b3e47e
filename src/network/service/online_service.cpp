/*
 * Carries calls to the online service over gRPC and turns the answers into the game's own records.
 * A public method fills in a request and hands it to Wires, which stores the pending call, starts
 * it and returns a Completion at once. gRPC's threads only note that a call has ended. A loop on
 * the main thread looks for ended calls once per frame and completes them, so readers and waiting
 * tasks run there. The methods share the player's key and the player ID, which a successful
 * sign-in sets and a rejected key clears.
 */
#include "network/service/online_service.h"

#include <grpcpp/grpcpp.h>

#include <condition_variable>
#include <cstdlib>

#include "engine/base/log.h"
#include "engine/base/mutex.h"
#include "engine/files/document.h"
#include "engine/objects/scenes.h"
#include "network/service/player_key.h"
#include "network/service/secure_channel.h"
#include "online/online.grpc.pb.h"

namespace warfleet::network {

namespace contract = warfleet::online;

namespace {

// An ordinary call may take ten seconds. At shutdown, all pending calls together get two seconds
// before they are cancelled.
constexpr std::chrono::seconds callTimeout{10}, goodbyeTimeout{2};

struct CallOptions {
  std::chrono::milliseconds timeout = callTimeout;
  bool sendsKey = true;
};

// Reports an error that is known before anything is sent. The caller gets a completion that has
// already failed, and so handles it like an error from the service.
template <class Result>
Completion<Result> Failed(const ServiceError& error) {
  const Completion<Result> done;
  done.Fail(std::make_exception_ptr(error));
  return done;
}

ServiceError NotConnected() {
  return {ServiceError::Kind::Unreachable, ServiceError::ServiceFailure, "The online services are not connected."};
}

// Maps a gRPC status to the kinds that callers act on: Unreachable and TimedOut mean that no
// answer came, and the other kinds count as a refusal when signing in.
ServiceError ErrorOf(const grpc::Status& status) {
  using Kind = ServiceError::Kind;
  const int reason = std::atoi(status.error_details().c_str());  // the service sends its reason's number, or nothing
  switch (status.error_code()) {
    case grpc::StatusCode::UNAUTHENTICATED:
      return {Kind::NotSignedIn, ServiceError::Unauthorized, status.error_message()};
    case grpc::StatusCode::RESOURCE_EXHAUSTED:
      // atoi returns 0 for an empty or non-numeric text, so a missing reason becomes the general
      // RateLimit, while a reason of 7 would be passed on as 7.
      return {Kind::TooMany, reason ? reason : ServiceError::RateLimit, status.error_message()};
    case grpc::StatusCode::DEADLINE_EXCEEDED:
      return {Kind::TimedOut, ServiceError::RequestTimedOut, "The online service did not answer in time."};
    case grpc::StatusCode::UNAVAILABLE:
      // Keep gRPC's own message in this text, because IsCausedByCertificate searches it for signs
      // of a certificate problem.
      return {Kind::Unreachable, ServiceError::ServiceFailure,
              "The online service can't be reached (" + status.error_message() + ")."};
    case grpc::StatusCode::INTERNAL:
    case grpc::StatusCode::UNKNOWN: return {Kind::Failed, ServiceError::ServiceFailure, status.error_message()};
    default: return {Kind::Refused, reason, status.error_message()};
  }
}

// Conversions between the game's records and the protocol's messages.

void Write(const DataMap& data, google::protobuf::Map<std::string, contract::LobbyValue>& to) {
  for (const auto& [key, entry] : data) {
    contract::LobbyValue& value = to[key];
    // An entry without a value is still sent with its visibility and index. Read turns it back
    // into nullopt, so "no value" stays distinct from an empty text.
    if (entry.Value) value.set_value(*entry.Value);
    // The casts here and in Read copy bare numbers, so the game's enums and the protocol's must
    // use the same values.
    value.set_visibility(static_cast<contract::Visibility>(entry.Visibility));
    value.set_index(static_cast<contract::Index>(entry.Index));
  }
}

DataMap Read(const google::protobuf::Map<std::string, contract::LobbyValue>& from) {
  DataMap data;
  for (const auto& [key, value] : from) {
    data[key] = {value.has_value() ? std::optional(value.value()) : std::nullopt,
                 static_cast<Visibility>(value.visibility()), static_cast<DataIndex>(value.index())};
  }
  return data;
}

Lobby Read(const contract::Lobby& from) {
  // The fields are filled by position, so their order must match the declaration of Lobby. The
  // empty braces are the player list, which the loop below fills.
  Lobby lobby{from.lobby_id(), from.lobby_code(), from.name(), from.max_players(), from.is_private(), from.is_locked(),
              from.host_id(),  from.created(),    {},          Read(from.data())};
  for (const contract::LobbyPlayer& player : from.players()) {
    lobby.Players.push_back(
        {player.player_id(), Read(player.data()), player.allocation_id(), player.connection_info()});
  }
  return lobby;
}

Allocation Read(const contract::Allocation& from) {
  return {.AllocationId = from.allocation_id(),
          .Region = from.region(),
          .Address = from.address(),
          .JoinCode = from.join_code(),
          .Key = from.key(),
          .ConnectionData = from.connection_data(),
          .HostConnectionData = from.host_connection_data(),
          .Others = {from.others().begin(), from.others().end()}};
}

MatchTicket Read(const contract::Ticket& from) {
  return {.Id = from.ticket_id(),
          .Map = from.map(),
          .Status = static_cast<MatchTicket::Assignment>(from.status()),
          .Ip = from.ip(),
          .Port = static_cast<uint16_t>(from.port()),
          .Message = from.message(),
          .PlayerId = from.player_id(),
          .Rating = from.has_rating() ? std::optional(from.rating()) : std::nullopt};
}

std::vector<MatchTicket> Read(const contract::Backfill& from) {
  std::vector<MatchTicket> players;
  for (const contract::Ticket& player : from.players()) players.push_back(Read(player));
  return players;
}

// Gives calls without a result the type NoArgs, so that Ask can treat them like all others. Ask
// picks the overload of Read by the type of the answer.
NoArgs Read(const contract::Nothing&) { return {}; }

}  // namespace

ServicePlace ServicePlace::FromEnvironment() {
  ServicePlace place;
  if (const char* const address = std::getenv("WARFLEET_SERVICE")) place.address = address;
  const char* const file = std::getenv("WARFLEET_SERVICE_CERTIFICATE");
  // Without a certificate file, the text stays empty. OpenChannel then uses the default root
  // certificates, or no encryption if the service is on this machine.
  if (!file || !*file) return place;

  try {
    place.certificate = ReadWholeFile(file);
  } catch (const std::exception& exception) {
    log::Exception(exception, "The online service's certificate is missing");
  }
  constexpr const char* trustsNobody = "missing";  // an empty text would make the game trust the system's certificates
  // Covers both a file that can't be read and an empty one. Because the text isn't empty,
  // OpenChannel also keeps encryption on for a service on this machine, and the connection fails
  // instead of going ahead unchecked.
  if (place.certificate.empty()) place.certificate = trustsNobody;
  return place;
}

// A pending call. gRPC's threads only mark it as ended; the rest happens on the main thread.
struct OpenCall {
  virtual ~OpenCall() = default;
  virtual void Complete() = 0;
  virtual void Abandon() = 0;  // ends the tasks that wait for the answer, because none will come
  grpc::ClientContext context;
  grpc::Status status;
  std::chrono::steady_clock::time_point begun, ended;
};

// Completes with what `reader` makes of the answer.
template <class Request, class Answer, class Reader>
struct TypedCall final : OpenCall {
  using Result = std::invoke_result_t<Reader&, const Answer&, const OpenCall&>;
  TypedCall(Request request, Reader reader) : request(std::move(request)), reader(std::move(reader)) {}
  void Complete() override {
    // The reader runs only after a success, so side effects inside a reader, such as storing the
    // player ID, don't happen when a call fails.
    if (status.ok()) {
      done.Set(reader(answer, *this));
    } else {
      done.Fail(std::make_exception_ptr(ErrorOf(status)));
    }
  }
  void Abandon() override { done.Abandon(); }

  Request request;
  Answer answer;
  Reader reader;
  Completion<Result> done;
};

// Everything behind OnlineService: the pending calls, the connections and the player's key. Except
// for End, which gRPC's threads call, its methods belong to the main thread. The mutex guards only
// what both sides touch.
struct OnlineService::Wires final : TaskOwner {
  explicit Wires(ServicePlace place, std::string profile) : place(std::move(place)), key(std::move(profile)) {}

  ~Wires() override {
    // The callbacks hold pointers to this object and to the calls, so all of them must have run
    // before any member is destroyed.
    WaitForLastCalls();
    for (const std::unique_ptr<OpenCall>& call : calls) call->Abandon();  // nobody delivers their answers any more
  }

  // Gives the calls a moment to reach the service, and cancels them after that.
  void WaitForLastCalls() EXCLUDES(mutex) {
    MutexLock lock(mutex);
    // `endedCalls` lists those of `calls` that have ended, so equal sizes mean that none is still
    // running: with 3 pending and 2 ended, the wait goes on.
    const auto allEnded = [this]() REQUIRES(mutex) { return endedCalls.size() == calls.size(); };
    const bool haveEnded = callEnded.wait_for(lock.ForWaiting(), goodbyeTimeout, allEnded);
    if (haveEnded) return;
    for (const std::unique_ptr<OpenCall>& call : calls) call->context.TryCancel();
    // Has no time limit, because gRPC still runs the callback of a cancelled call, and that
    // callback uses the call's memory and this object. Waiting releases the mutex, which End
    // needs.
    callEnded.wait(lock.ForWaiting(), allEnded);
  }

  // Spells out the signature that takes a callback, because the generated classes overload each of
  // these methods and the compiler couldn't choose between them otherwise.
  template <class Service, class Request, class Answer>
  using Method = void (Service::*)(grpc::ClientContext*, const Request*, Answer*, std::function<void(grpc::Status)>);

  // `Ask(&contract::Lobbies::Stub::async::Join, change)` completes with the answer as the game's record.
  template <class Service, class Request, class Answer>
  auto Ask(Method<Service, Request, Answer> method, Request request) {
    return AskAt(place.address, method, std::move(request),
                 [](const Answer& answer, const OpenCall&) { return Read(answer); });
  }
  template <class Service, class Request, class Answer, class Reader>
  auto AskAt(const std::string& address, Method<Service, Request, Answer> method, Request request, Reader reader,
             const CallOptions& options = {}) {
    using Call = TypedCall<Request, Answer, Reader>;
    // Fails before a call is created, so without an address nothing is stored, no channel is
    // opened and no delivery starts.
    if (address.empty()) return Failed<typename Call::Result>(NotConnected());

    // The call must be in the list before it starts, because its callback may run on another
    // thread straight away.
    Call& call = Begin(std::make_unique<Call>(std::move(request), std::move(reader)), options);
    Service& service = *ClientOf<Service>(StubsOf(address));
    (service.*method)(&call.context, &call.request, &call.answer,
                      [this, &call](const grpc::Status& status) { End(call, status); });
    // One loop serves all calls. If a task that the loop has just resumed makes another call,
    // isDelivering is still true, and the loop finds the new call when it checks the list again.
    if (!isDelivering) DeliverAnswers();  // delivers from the next frame on, so `call` still exists below
    return call.done;
  }

  // Adds the call to the pending ones, where it stays in place until its answer has been delivered.
  template <class Call>
  Call& Begin(std::unique_ptr<Call> created, const CallOptions& options) {
    // The reference stays valid after the move below, because only the pointer changes owner. gRPC
    // relies on that too, since it keeps the addresses of the context, the request and the answer.
    Call& call = *created;
    // Uses the steady clock, because Ping computes a duration from it and changes to the system
    // time must not distort it. The deadline is a point in real time and uses the system clock.
    call.begun = std::chrono::steady_clock::now();
    call.context.set_deadline(std::chrono::system_clock::now() + options.timeout);
    // gRPC accepts arbitrary bytes as metadata only under names that end in "-bin".
    if (options.sendsKey && key.IsKnown()) call.context.AddMetadata("key-bin", key.Secret());
    calls.push_back(std::move(created));
    return call;
  }

  // Runs on one of gRPC's threads. It touches only this call and the guarded list, and leaves the
  // completion to DeliverAnswers.
  void End(OpenCall& call, const grpc::Status& status) EXCLUDES(mutex) {
    const MutexLock lock(mutex);
    call.status = status;
    call.ended = std::chrono::steady_clock::now();
    endedCalls.push_back(&call);
    // Notifies while holding the mutex. Otherwise the destructor could see the last call as ended
    // and destroy the condition variable before this line uses it.
    callEnded.notify_all();
  }

  // Delivers answers on the main thread. Runs only while calls are pending.
  Task<> DeliverAnswers() {
    isDelivering = true;
    while (!calls.empty()) {
      co_await Scenes::Current().NextFrame();
      // Takes the calls out of the shared list before completing them. A resumed task may start
      // new calls, which changes `calls` but not this vector, and the mutex isn't held while
      // foreign code runs.
      const std::vector<std::unique_ptr<OpenCall>> ended = TakeEnded();
      for (const std::unique_ptr<OpenCall>& call : ended) {
        // Checking the player ID makes the event fire once per sign-in. If two calls come back
        // unauthenticated in the same frame, the first clears the ID and the second raises
        // nothing. A refused sign-in raises nothing either if nobody was signed in.
        if (call->status.error_code() == grpc::StatusCode::UNAUTHENTICATED && !playerId.empty()) {
          playerId.clear();
          // Comes before Complete, so the tasks that wait for this call already find the player
          // signed out.
          keyRefused.Raise();
        }
        call->Complete();  // resumes the waiting tasks, whose exceptions don't reach this loop
      }
    }
    isDelivering = false;
  }

  // Removes the calls that have ended from `calls`, and returns them in the order in which they ended.
  std::vector<std::unique_ptr<OpenCall>> TakeEnded() EXCLUDES(mutex) {
    std::vector<std::unique_ptr<OpenCall>> ended;
    const MutexLock lock(mutex);
    for (const OpenCall* const call : endedCalls) {
      // The search can't fail: a call enters `calls` before it starts, ends once, and leaves both
      // lists together here.
      const auto found = std::ranges::find_if(calls, [call](const auto& other) { return other.get() == call; });
      ended.push_back(std::move(*found));
      // Erasing shifts only the pointers; calls that are still running keep their addresses.
      calls.erase(found);
    }
    endedCalls.clear();
    return ended;
  }

  // The clients for one address, which share a single channel. A new service needs a member here,
  // a stub in StubsOf and a branch in ClientOf.
  struct Stubs {
    std::unique_ptr<contract::Players::Stub> players;
    std::unique_ptr<contract::Boards::Stub> boards;
    std::unique_ptr<contract::Lobbies::Stub> lobbies;
    std::unique_ptr<contract::Allocations::Stub> allocations;
    std::unique_ptr<contract::Matchmaker::Stub> matchmaker;
  };
  Stubs& StubsOf(const std::string& address) {
    // Creates an empty entry for a new address, recognized by its missing `players`. Later calls
    // reuse the open connection, which is what lets Probe leave the time to connect out of its
    // result. References into a std::map stay valid when entries are added.
    Stubs& found = stubs[address];
    if (!found.players) {
      const std::shared_ptr<grpc::Channel> channel = OpenChannel(address, place.certificate);
      found = {contract::Players::NewStub(channel), contract::Boards::NewStub(channel),
               contract::Lobbies::NewStub(channel), contract::Allocations::NewStub(channel),
               contract::Matchmaker::NewStub(channel)};
    }
    return found;
  }
  template <class Client>
  static Client* ClientOf(Stubs& stubs) {
    // The word `class` is needed because the generated Stub has both a nested class and a method
    // named `async`.
    if constexpr (std::is_same_v<Client, class contract::Players::Stub::async>) return stubs.players->async();
    if constexpr (std::is_same_v<Client, class contract::Boards::Stub::async>) return stubs.boards->async();
    if constexpr (std::is_same_v<Client, class contract::Lobbies::Stub::async>) return stubs.lobbies->async();
    if constexpr (std::is_same_v<Client, class contract::Allocations::Stub::async>) return stubs.allocations->async();
    if constexpr (std::is_same_v<Client, class contract::Matchmaker::Stub::async>) return stubs.matchmaker->async();
  }

  Task<> Reach(std::chrono::milliseconds timeout, Completion<bool> done);
  Task<> Measure(std::vector<std::string> wanted, Completion<std::vector<LatencyResult>> done);
  Task<std::optional<LatencyResult>> Probe(contract::Region region);
  Task<std::optional<double>> TryPing(std::string address, std::chrono::milliseconds timeout);
  Completion<std::vector<contract::Region>> ListRegions() {
    const auto read = [](const contract::Regions& answer, const OpenCall&) {
      return std::vector<contract::Region>(answer.regions().begin(), answer.regions().end());
    };
    return AskAt(place.address, &contract::Allocations::Stub::async::ListRegions, contract::Nothing(), read);
  }
  // Completes with the time that one call takes, in ms.
  Completion<double> Ping(const std::string& address, std::chrono::milliseconds timeout) {
    const auto duration = [](const contract::Nothing&, const OpenCall& call) {
      // `ended` is set on gRPC's thread, so the wait for the next frame doesn't count: a call that
      // begins at 0 ms, ends at 30 ms and is delivered at 45 ms gives 30.
      return std::chrono::duration<double, std::milli>(call.ended - call.begun).count();
    };
    // Leaves the key out, because the address may belong to a relay region rather than to the
    // service itself.
    return AskAt(address, &contract::Allocations::Stub::async::Echo, contract::Nothing(), duration,
                 {.timeout = timeout, .sendsKey = false});
  }

  const ServicePlace place;
  PlayerKey key;
  std::string playerId;
  Event<> keyRefused;
  std::map<std::string, Stubs> stubs;
  bool isDelivering = false;
  // The result of the latest Reach. It starts as reachable, so that a failure of the very first
  // check is logged as a new outage.
  struct {
    bool isReachable = true;
    bool isUntrusted = false;
  } lastCheck;

  std::vector<std::unique_ptr<OpenCall>> calls;  // used only on the main thread

  Mutex mutex;
  std::condition_variable callEnded;
  // The pointers don't own anything. Each one refers to a call that `calls` keeps alive until
  // TakeEnded removes both.
  std::vector<OpenCall*> endedCalls GUARDED_BY(mutex);  // those of `calls` that wait for delivery
};

OnlineService::OnlineService(ServicePlace place, std::string profile)
    : _wires(std::make_unique<Wires>(std::move(place), std::move(profile))) {}
OnlineService::~OnlineService() = default;

bool OnlineService::IsConnected() const { return !_wires->place.address.empty(); }
const std::string& OnlineService::PlayerId() const { return _wires->playerId; }
bool OnlineService::IsUntrusted() const { return _wires->lastCheck.isUntrusted; }
const Event<>& OnlineService::KeyRefused() const { return _wires->keyRefused; }

Completion<bool> OnlineService::IsReachable(int timeoutMs) {
  const Completion<bool> done;
  // The task finishes by itself and stores its findings in `lastCheck`, where IsUntrusted reads
  // them.
  _wires->Reach(std::chrono::milliseconds(timeoutMs), done);
  return done;
}

// gRPC has no status code for a wrong certificate, so this checks the error message. "empty address list" means that
// the certificate file is invalid. "Socket closed" means that the game has no certificate and tried to connect without
// encryption to a service on this machine that requires it.
static bool IsCausedByCertificate(const ServiceError& error, bool hasCertificate) {
  const auto says = [&error](const char* words) { return std::strstr(error.what(), words) != nullptr; };
  if (says("certificate") || says("empty address list")) return true;
  return !hasCertificate && says("failed to connect") && says("Socket closed");
}

Task<> OnlineService::Wires::Reach(std::chrono::milliseconds timeout, Completion<bool> done) {
  const AbandonAtEnd atEnd(done);
  bool isReachable = true;
  // Clears the result of the previous check, because a successful ping never reaches the handler
  // below.
  lastCheck.isUntrusted = false;
  try {
    co_await Ping(place.address, timeout);
  } catch (const ServiceError& error) {
    // Any answer proves that the service is there, even a refusal such as too many calls. Only
    // silence and a failed connection count as unreachable.
    isReachable = error.kind != ServiceError::Kind::Unreachable && error.kind != ServiceError::Kind::TimedOut;
    lastCheck.isUntrusted = IsCausedByCertificate(error, !place.certificate.empty());
    const bool wasReachable = lastCheck.isReachable;
    // Logs only the change from reachable to unreachable. If checks fail, fail, succeed and fail,
    // the first and the last failure are logged.
    const bool isNewOutage = wasReachable && !isReachable;
    if (isNewOutage && !place.address.empty()) log::Warning(error.what());
  }
  // Must come after the comparison above, which needs the previous result.
  lastCheck.isReachable = isReachable;
  done.Set(isReachable);
}

// Players.

Completion<OnlineService::Player> OnlineService::SignIn() {
  // Checked before loading the key, so that a game without a service doesn't touch the player's
  // key.
  if (!IsConnected()) return Failed<Player>(NotConnected());
  try {
    _wires->key.Load();
  } catch (const std::exception& exception) {
    // A key that can't be loaded is reported as Failed, which counts as a refusal, so
    // AuthenticationWrapper doesn't try again.
    return Failed<Player>({ServiceError::Kind::Failed, ServiceError::Unknown, exception.what()});
  }
  contract::SignInRequest request;
  request.set_key(_wires->key.Secret());
  return _wires->AskAt(_wires->place.address, &contract::Players::Stub::async::SignIn, request,
                       [this](const contract::Player& player, const OpenCall&) {
                         // Runs on the main thread before the completion is set, so a task that
                         // waits for SignIn already sees the new ID when it resumes.
                         _wires->playerId = player.player_id();
                         return Player{player.player_id(), player.player_name()};
                       });
}

// Works on this device only and sends nothing to the service.
void OnlineService::SignOut() {
  _wires->playerId.clear();
  _wires->key.Forget();
}

void OnlineService::SetProfile(std::string profile) {
  // Ends the old profile's session first, so that its player ID is never paired with the new
  // profile's key. The caller has to sign in again afterwards.
  SignOut();
  _wires->key = PlayerKey(std::move(profile));
}

Completion<> OnlineService::SetPlayerName(std::string name) {
  contract::Player player;
  player.set_player_name(std::move(name));
  return _wires->Ask(&contract::Players::Stub::async::SetPlayerName, player);
}

Completion<> OnlineService::DeleteAccount() {
  return _wires->AskAt(_wires->place.address, &contract::Players::Stub::async::DeleteAccount, contract::Nothing(),
                       [this](const contract::Nothing&, const OpenCall&) {
                         // Deletes the key only once the service has confirmed. If the call fails,
                         // this doesn't run, and the player stays signed in with the key intact.
                         _wires->key.Delete();
                         SignOut();
                         return NoArgs();
                       });
}

// Boards.

Completion<std::map<std::string, std::string>> OnlineService::FetchConfiguration() {
  return _wires->AskAt(_wires->place.address, &contract::Boards::Stub::async::FetchConfiguration, contract::Nothing(),
                       [](const contract::Configuration& configuration, const OpenCall&) {
                         // Copies the values, because the answer is destroyed with its call once
                         // it has been delivered.
                         return std::map<std::string, std::string>(configuration.values().begin(),
                                                                   configuration.values().end());
                       });
}

Completion<std::vector<ILeaderboards::Score>> OnlineService::GetScores(std::string leaderboard) {
  contract::ScoreRequest request;
  request.set_leaderboard(std::move(leaderboard));
  return _wires->AskAt(_wires->place.address, &contract::Boards::Stub::async::GetScores, request,
                       [](const contract::Scores& scores, const OpenCall&) {
                         std::vector<ILeaderboards::Score> all;
                         for (const contract::Score& score : scores.scores())
                           all.push_back({score.player_name(), score.value(), score.rank()});
                         return all;
                       });
}

Completion<> OnlineService::AddScore(std::string leaderboard, double value, std::string won) {
  contract::ScoreRequest request;
  request.set_leaderboard(std::move(leaderboard));
  request.set_value(value);
  request.set_won(std::move(won));
  return _wires->Ask(&contract::Boards::Stub::async::AddScore, request);
}

// Lobbies.

static contract::LobbyChange ChangeOf(std::string lobbyId) {
  contract::LobbyChange change;
  change.set_lobby_id(std::move(lobbyId));
  return change;
}

Completion<Lobby> OnlineService::CreateLobby(std::string name, int maxPlayers, bool isPrivate, DataMap playerData,
                                             DataMap lobbyData) {
  contract::LobbyChange change;
  change.set_name(std::move(name));
  change.set_max_players(maxPlayers);
  change.set_is_private(isPrivate);
  Write(lobbyData, *change.mutable_data());
  // The creator's own data travels with the request, so the lobby and its first player are set up
  // in one call.
  Write(playerData, *change.mutable_player()->mutable_data());
  return _wires->Ask(&contract::Lobbies::Stub::async::Create, change);
}

Completion<Lobby> OnlineService::JoinLobbyById(std::string lobbyId, DataMap playerData) {
  contract::LobbyChange change = ChangeOf(std::move(lobbyId));
  Write(playerData, *change.mutable_player()->mutable_data());
  return _wires->Ask(&contract::Lobbies::Stub::async::Join, change);
}

Completion<Lobby> OnlineService::JoinLobbyByCode(std::string lobbyCode, DataMap playerData) {
  contract::LobbyChange change;
  // Uses the same remote method as JoinLobbyById; the request differs only in carrying a code
  // instead of an ID.
  change.set_lobby_code(std::move(lobbyCode));
  Write(playerData, *change.mutable_player()->mutable_data());
  return _wires->Ask(&contract::Lobbies::Stub::async::Join, change);
}

Completion<std::vector<Lobby>> OnlineService::QueryLobbies(LobbyQuery query) {
  contract::LobbyQuery request;
  request.set_count(query.Count);
  request.set_available_slots(query.AvailableSlots);
  // Sends the sort criteria in the order given by the caller.
  for (const LobbyOrder& order : query.Orders) {
    contract::LobbyOrder& added = *request.add_orders();
    added.set_index(static_cast<contract::Index>(order.Index));
    added.set_ascending(order.IsAscending);
  }
  // Calls AskAt with its own reader, because Read has no overload for a list of lobbies.
  return _wires->AskAt(_wires->place.address, &contract::Lobbies::Stub::async::Query, request,
                       [](const contract::LobbyList& list, const OpenCall&) {
                         std::vector<Lobby> lobbies;
                         for (const contract::Lobby& lobby : list.lobbies()) lobbies.push_back(Read(lobby));
                         return lobbies;
                       });
}

Completion<Lobby> OnlineService::GetLobby(std::string lobbyId) {
  return _wires->Ask(&contract::Lobbies::Stub::async::Get, ChangeOf(std::move(lobbyId)));
}

Completion<Lobby> OnlineService::UpdateLobby(std::string lobbyId, LobbyChange change) {
  contract::LobbyChange request = ChangeOf(std::move(lobbyId));
  // Only the settings that the caller has given are set, so the request tells "not given" apart
  // from a value such as false.
  if (change.Name) request.set_name(*change.Name);
  if (change.MaxPlayers) request.set_max_players(*change.MaxPlayers);
  if (change.IsPrivate) request.set_is_private(*change.IsPrivate);
  if (change.IsLocked) request.set_is_locked(*change.IsLocked);
  Write(change.Data, *request.mutable_data());
  return _wires->Ask(&contract::Lobbies::Stub::async::Update, request);
}

Completion<Lobby> OnlineService::UpdatePlayer(std::string lobbyId, LobbyPlayer player) {
  contract::LobbyChange request = ChangeOf(std::move(lobbyId));
  contract::LobbyPlayer& changed = *request.mutable_player();
  // Unlike the optional settings in UpdateLobby, these three fields are set in every request. The
  // caller must therefore fill in the current values, and not only those that change.
  changed.set_player_id(std::move(player.Id));
  changed.set_allocation_id(std::move(player.AllocationId));
  changed.set_connection_info(std::move(player.ConnectionInfo));
  Write(player.Data, *changed.mutable_data());
  return _wires->Ask(&contract::Lobbies::Stub::async::UpdatePlayer, request);
}

Completion<> OnlineService::PingLobby(std::string lobbyId) {
  // Goes to the lobby service with the player's key. Wires::Ping is something else: it measures
  // how long an echo takes.
  return _wires->Ask(&contract::Lobbies::Stub::async::Ping, ChangeOf(std::move(lobbyId)));
}

Completion<> OnlineService::RemovePlayer(std::string lobbyId, std::string playerId) {
  contract::LobbyChange request = ChangeOf(std::move(lobbyId));
  request.mutable_player()->set_player_id(std::move(playerId));
  return _wires->Ask(&contract::Lobbies::Stub::async::RemovePlayer, request);
}

Completion<> OnlineService::DeleteLobby(std::string lobbyId) {
  return _wires->Ask(&contract::Lobbies::Stub::async::Delete, ChangeOf(std::move(lobbyId)));
}

// Cleans up after a lobby that was requested but is no longer wanted. The request can't be taken
// back once sent, so this waits for its outcome and then undoes it.
Task<> OnlineService::GiveBack(Completion<Lobby> lobby) {
  try {
    const Lobby obtained = co_await lobby;
    // As the host, the player removes the whole lobby; as a guest, only their own entry, so the
    // others can go on.
    if (obtained.HostId == PlayerId()) {  // neither branch waits for the answer
      DeleteLobby(obtained.Id);
    } else {
      RemovePlayer(obtained.Id, PlayerId());
    }
  } catch (const std::exception&) {
    // No lobby was obtained, so there is nothing to give back.
  }
}

// Tickets: the players' places in the queue for match servers.

static contract::Ticket TicketOf(std::string id) {
  contract::Ticket ticket;
  ticket.set_ticket_id(std::move(id));
  return ticket;
}

Completion<MatchTicket> OnlineService::CreateTicket(std::string queue, int map) {
  contract::Ticket ticket;
  ticket.set_queue(std::move(queue));
  ticket.set_map(map);
  return _wires->Ask(&contract::Matchmaker::Stub::async::CreateTicket, ticket);
}

Completion<MatchTicket> OnlineService::GetTicket(std::string ticketId) {
  return _wires->Ask(&contract::Matchmaker::Stub::async::GetTicket, TicketOf(std::move(ticketId)));
}

Completion<> OnlineService::DeleteTicket(std::string ticketId) {
  return _wires->Ask(&contract::Matchmaker::Stub::async::DeleteTicket, TicketOf(std::move(ticketId)));
}

// Does for a ticket what the overload above does for a lobby, so that no abandoned place stays in
// the queue.
Task<> OnlineService::GiveBack(Completion<MatchTicket> ticket) {
  try {
    const MatchTicket created = co_await ticket;
    DeleteTicket(created.Id);  // nobody waits for the answer
  } catch (const std::exception&) {
    // No ticket was created, so there is nothing to give back.
  }
}

// Reports a match server's state and asks for players to fill its free places. The completion
// holds one ticket for each player that the service returns.
Completion<std::vector<MatchTicket>> OnlineService::ApproveBackfill(FreePlaces places) {
  contract::Backfill backfill;
  // Identifies the server by its own key inside the message, separately from the player's key that
  // Begin may add to the call.
  backfill.set_servers_key(std::move(places.Key));
  backfill.set_backfill_id(std::move(places.Id));
  backfill.set_queue(std::move(places.Queue));
  backfill.set_ip(std::move(places.Ip));
  backfill.set_port(places.Port);
  backfill.set_room(places.Count);
  // Without a map, the field stays unset, which is different from asking for map 0.
  if (places.Map) backfill.set_map(*places.Map);
  for (std::string& ticket : places.Arrived) backfill.add_arrived(std::move(ticket));
  for (std::string& player : places.Played) backfill.add_played(std::move(player));
  backfill.set_won(std::move(places.Won));
  for (std::string& player : places.Absent) backfill.add_absent(std::move(player));
  return _wires->Ask(&contract::Matchmaker::Stub::async::ApproveBackfill, backfill);
}

// The relay.

Completion<Allocation> OnlineService::CreateAllocation(int connections) {
  contract::AllocationRequest request;
  request.set_connections(connections);
  return _wires->Ask(&contract::Allocations::Stub::async::Create, request);
}

// Takes the code that another player's allocation carries in JoinCode.
Completion<Allocation> OnlineService::JoinAllocation(std::string joinCode) {
  contract::AllocationRequest request;
  request.set_join_code(std::move(joinCode));
  return _wires->Ask(&contract::Allocations::Stub::async::Join, request);
}

std::shared_ptr<grpc::Channel> OnlineService::ChannelTo(const std::string& address) {
  // An empty address stands for the service itself, as it does for the regions in Probe. The same
  // certificate is used for either.
  return OpenMatchChannel(address.empty() ? _wires->place.address : address, _wires->place.certificate);
}

Completion<std::vector<LatencyResult>> OnlineService::MeasureLatency(std::vector<std::string> regions) {
  const Completion<std::vector<LatencyResult>> done;
  _wires->Measure(std::move(regions), done);
  return done;
}

// Returns the wanted regions, or all if none are named.
static std::vector<contract::Region> Choose(std::vector<contract::Region> all, const std::vector<std::string>& wanted) {
  constexpr size_t maxRegions = 16;  // otherwise a hostile service could make all games flood a third party
  std::vector<contract::Region> chosen;
  for (contract::Region& region : all) {
    // Names that the service doesn't list are ignored. If none of the wanted names is listed, the
    // result is empty and Measure fails.
    const bool isWanted = wanted.empty() || std::ranges::find(wanted, region.name()) != wanted.end();
    // Keeps the service's order: if it lists 20 regions and none are named, the first 16 are
    // chosen.
    if (isWanted && chosen.size() < maxRegions) chosen.push_back(std::move(region));
  }
  return chosen;
}

Task<> OnlineService::Wires::Measure(std::vector<std::string> wanted, Completion<std::vector<LatencyResult>> done) {
  const AbandonAtEnd atEnd(done);
  try {
    const std::vector<contract::Region> regions = co_await ListRegions();
    std::vector<Task<std::optional<LatencyResult>>> probes;  // they run at the same time
    for (const contract::Region& region : Choose(regions, wanted)) probes.push_back(Probe(region));

    std::vector<LatencyResult> results;
    for (Task<std::optional<LatencyResult>>& probe : probes) {
      // Waits for the probes one after another, but since they all run already, the total time is
      // about that of the slowest. A probe without a result is left out.
      const std::optional<LatencyResult> result = co_await probe;
      if (result) results.push_back(*result);
    }
    if (results.empty())
      throw ServiceError(ServiceError::Kind::Unreachable, ServiceError::Unknown,
                         "The relay has none of the requested regions.");
    // Sorts by rising latency, so the first result is the fastest region.
    std::ranges::sort(results, {}, &LatencyResult::AverageLatencyMs);
    done.Set(results);
  } catch (...) {
    done.Fail(std::current_exception());
  }
}

// A region that doesn't answer in time gets a latency too high to play. Completes with nullopt if the service is busy,
// which says nothing about the latency.
Task<std::optional<LatencyResult>> OnlineService::Wires::Probe(contract::Region region) {
  constexpr int numOfProbes = 3;
  constexpr std::chrono::milliseconds openingTimeout{1200}, probeTimeout{500};
  const std::string address = region.address().empty() ? place.address : region.address();
  int answers = 0;
  double sumInMs = 0;
  try {
    // The first ping isn't counted, because it includes the time to connect.
    const std::optional<double> opening = co_await TryPing(address, openingTimeout);
    // If the opening ping fails, the counted pings are skipped, so a dead region costs about 1200
    // ms instead of up to 2700 ms.
    if (opening) {
      for (int i = 0; i < numOfProbes; ++i) {
        const std::optional<double> elapsedInMs = co_await TryPing(address, probeTimeout);
        // A lost ping lowers the number of answers but adds nothing to the sum, so it affects the
        // loss and not the average.
        if (!elapsedInMs) continue;
        ++answers;
        sumInMs += *elapsedInMs;
      }
    }
  } catch (const ServiceError&) {
    co_return std::nullopt;
  }

  // If two of three pings answer, in 40 and 50 ms, the latency is 45 and the loss about 0.33.
  // Without any answer, the latency is 1200 and the loss 1, and the check also avoids a division
  // by zero.
  const double latency = answers > 0 ? sumInMs / answers : static_cast<double>(openingTimeout.count());
  const float loss = 1 - static_cast<float>(answers) / numOfProbes;
  co_return LatencyResult{region.name(), static_cast<int>(std::lround(latency)), loss};
}

// Completes with nullopt if there is no answer. Throws only if the service refuses further calls.
Task<std::optional<double>> OnlineService::Wires::TryPing(std::string address, std::chrono::milliseconds timeout) {
  try {
    co_return co_await Ping(address, timeout);
  } catch (const ServiceError& error) {
    // Passes on only TooMany, which makes Probe give up without a result. Every other service
    // error counts as a lost ping.
    if (error.kind == ServiceError::Kind::TooMany) throw;
  }
  co_return std::nullopt;
}

}  // namespace warfleet::network
