/*
 * Plugs the online service into the game's Services, through small adapters that forward to one
 * shared OnlineService. Online owns that service and swaps the adapters in when it is created, if
 * an address is configured, and out again when it is destroyed. The configuration adapter also
 * keeps a copy of its values on disk, and the authentication adapter turns changes of the player
 * ID into events. The adapters hold plain references, so they must be gone before the service is.
 */
#include "network/service/online.h"

#include <nlohmann/json.hpp>

#include "engine/base/log.h"
#include "engine/files/document.h"
#include "engine/files/files.h"
#include "engine/files/preferences.h"
#include "network/service/authentication.h"
#include "network/service/relay_link.h"

namespace warfleet::network {

namespace {

// The configuration that the online service sends, such as prices. While the service can't be reached, the last values
// received stay in use.
class Configuration final : public HeldConfiguration {
 public:
  // Starts with the values saved earlier. If the file is missing, unreadable or can't be parsed,
  // the values stay empty and the game starts anyway.
  explicit Configuration(OnlineService& service) : _service(service) {
    if (!files::Exists(_file)) return;
    try {
      _values = Read(ReadWholeFile(_file)).value_or(Values());
    } catch (const std::exception& exception) {
      log::Warning(std::string("Cannot read the operators' values of the last session: ") + exception.what());
    }
  }

  Completion<ConfigOrigin> Fetch() override {
    const Completion<ConfigOrigin> done;
    // Runs on after this method has returned; `done` is shared with the caller, who waits on it.
    Ask(done);
    return done;
  }

 private:
  Task<> Ask(Completion<ConfigOrigin> done) {
    const AbandonAtEnd atEnd(done);
    bool hasFetched = false;
    try {
      const std::map<std::string, std::string> values = co_await _service.FetchConfiguration();
      hasFetched = true;
      Keep(Values(values.begin(), values.end()));
    } catch (const std::exception& exception) {
      log::Message(std::string("Cannot update the operators' values: ") + exception.what());
    }
    Answer(done, hasFetched);  // completes `done` with the origin of the values now in use
  }

  static std::string ToJson(const Values& values) {
    std::string members;
    for (const auto& [key, value] : values) {
      if (!members.empty()) members += ",\n";
      // Values are JSON already and are inserted as they are, while dump() quotes and escapes the
      // key: the key price with the value 5 gives {"price": 5}.
      members += nlohmann::json(key).dump() + ": " + value;
    }
    return "{" + members + "}";
  }

  // Saves the values for the next start. Throws if they can't be parsed, because they could crash every later start.
  void Keep(Values values) {
    // Unchanged values cost neither parsing nor a write to the disk.
    if (values == _values) return;
    const std::string object = ToJson(values);
    if (!Read(object)) throw std::runtime_error("the service sent values that cannot be parsed");
    // Replaces the values only after the check above, and saves exactly the text that has just
    // been parsed.
    _values = std::move(values);
    files::WriteAtomically(_file, object);
  }

  OnlineService& _service;
  const std::string _file = files::SavedData() + "/configuration.json";
};

class Authentication final : public IAuthentication, public TaskOwner {
 public:
  explicit Authentication(OnlineService& service) : _service(service) {
    // The service has already cleared the player ID when this runs, so subscribers to Expired see
    // the player as signed out.
    _refused = service.KeyRefused().Subscribe([this] {
      log::Message("The online service does not know this player any more.");
      _expired.Raise();
    });
  }

  bool IsSignedIn() const override { return !_service.PlayerId().empty(); }
  std::string PlayerId() const override { return _service.PlayerId(); }
  Completion<> SignInAnonymously() override {
    const Completion<> done;
    SignIn(done);
    return done;
  }
  Completion<> SetPlayerName(std::string_view name) override { return _service.SetPlayerName(std::string(name)); }
  void SignOut() override {
    // Raises SignedOut only for a player who was signed in, so repeated calls cause no further
    // events.
    if (!IsSignedIn()) return;
    _service.SignOut();
    log::Message("Signed out.");
    _signedOut.Raise();
  }
  void SwitchProfile(std::string_view profile) override { _service.SetProfile(std::string(profile)); }
  Completion<> DeleteAccount() override { return _service.DeleteAccount(); }

  const Event<>& SignedIn() const override { return _signedIn; }
  const Event<>& SignedOut() const override { return _signedOut; }
  const Event<>& Expired() const override { return _expired; }
  const Event<std::string>& SignInFailed() const override { return _signInFailed; }

 private:
  Task<> SignIn(Completion<> done) {
    const AbandonAtEnd atEnd(done);
    // Must be read before the call, because the service sets the player ID before this task
    // resumes. Signing in again while signed in therefore raises no second SignedIn.
    const bool wasSignedIn = IsSignedIn();
    try {
      const OnlineService::Player player = co_await _service.SignIn();
      if (player.Name.empty()) Preferences::Current().Set("SETNAME", 0);  // makes the menus send a new account's name
    } catch (const std::exception& exception) {
      // Subscribers hear of the failure first, then the waiting caller gets the same exception.
      _signInFailed.Raise(exception.what());
      co_return done.Fail(std::current_exception());
    }

    if (!wasSignedIn) {
      log::Message("Signed in as player " + PlayerId());
      _signedIn.Raise();
    }
    done.Set();
  }

  OnlineService& _service;
  Subscription _refused;
  Event<> _signedIn, _signedOut, _expired;
  Event<std::string> _signInFailed;
};

class Leaderboards final : public ILeaderboards {
 public:
  explicit Leaderboards(OnlineService& service) : _service(service) {}
  Completion<std::vector<Score>> GetScores(std::string_view leaderboard) override {
    // Copies the text, because the view may not outlive the caller's string while the call is
    // pending.
    return _service.GetScores(std::string(leaderboard));
  }
  Completion<> AddScore(std::string_view leaderboard, double value, std::string_view won) override {
    return _service.AddScore(std::string(leaderboard), value, std::string(won));
  }

 private:
  OnlineService& _service;
};

// The game counts as online if its own service answers.
class Internet final : public IInternet {
 public:
  explicit Internet(OnlineService& service) : _service(service) {}
  Completion<bool> IsReachable(int timeoutMs) override { return _service.IsReachable(timeoutMs); }
  bool IsSet() const override { return true; }
  // Tells the result of the latest IsReachable check and doesn't start one itself.
  bool IsUntrusted() const override { return _service.IsUntrusted(); }

 private:
  OnlineService& _service;
};

}  // namespace

static OnlineService* s_current = nullptr;

// While no Online exists, this returns a service built from a default ServicePlace, so callers
// need no null check.
OnlineService& OnlineService::Current() {
  static OnlineService none{ServicePlace()};
  return s_current ? *s_current : none;
}

Online::Online()
    : Online(std::make_unique<OnlineService>(ServicePlace::FromEnvironment(), ProfileManager::GetProfile())) {}

Online::Online(std::unique_ptr<OnlineService> service) : _service(std::move(service)) {
  s_current = _service.get();
  // Without an address, the offline services stay in place, and the destructor makes the same
  // check before it swaps.
  if (!_service->IsConnected()) return;
  Services& services = Services::Current();
  _before = std::exchange(services, {});  // the destructor restores the previous services
  // A developer's own file takes precedence over the service's values.
  const bool hasOwnConfiguration = std::getenv("WARFLEET_CONFIGURATION");
  // Setting the variable is enough, even to an empty text. The field then keeps what a new
  // Services object holds.
  if (!hasOwnConfiguration) services.remoteConfiguration = std::make_unique<Configuration>(*_service);
  services.authentication = std::make_unique<Authentication>(*_service);
  services.leaderboards = std::make_unique<Leaderboards>(*_service);
  services.internet = std::make_unique<Internet>(*_service);
}

Online::~Online() {
  FinishLinks();
  // The swap moves the adapters into `_before`. That member is declared after `_service` and so is
  // destroyed first, while the service that the adapters refer to still exists.
  if (_service->IsConnected()) std::swap(_before, Services::Current());
  s_current = nullptr;
}

}  // namespace warfleet::network
