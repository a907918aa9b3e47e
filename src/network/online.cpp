/*
 * Puts one OnlineService behind the interfaces through which the game reaches its services. While
 * an Online with a connected service exists, its adapters stand in Services::Current() and pass
 * requests on to that service; the earlier services wait in _before and return when it is
 * destroyed. Without a connection the earlier services stay in place. The adapters hold plain
 * references, so the service must outlive them. Slow requests are coroutines that report through a
 * Completion and, for configuration and sign-in, through events as well.
 */
#include "network/online.h"

#include <nlohmann/json.hpp>

#include "engine/document.h"
#include "engine/files.h"
#include "engine/log.h"
#include "network/authentication.h"
#include "network/relay_link.h"

namespace warfleet::network {

namespace {

// The operators' values, and those of the last time while the service is away.
class Configuration final : public IRemoteConfiguration, public TaskOwner {
 public:
  explicit Configuration(OnlineService& service) : _service(service) {
    if (!files::Exists(_file)) return;
    // Parsing without exceptions turns a damaged file into a discarded value, which is no object,
    // so the values stay empty.
    nlohmann::json kept = nlohmann::json::parse(ReadWholeFile(_file), nullptr, false);
    if (kept.is_object()) _values = std::move(kept);
  }

  Completion<ConfigOrigin> Fetch() override {
    const Completion<ConfigOrigin> answer;
    Ask(answer);
    return answer;
  }
  const Event<ConfigOrigin>& FetchCompleted() const override { return _fetchCompleted; }
  std::string GetJson(std::string_view key, std::string_view fallback) const override {
    const auto found = _values.find(key);
    // A string keeps its quotes here, because the value is written back as JSON; GetString returns
    // the bare text.
    return found == _values.end() ? std::string(fallback) : found->dump();
  }
  std::string GetString(std::string_view key, std::string_view fallback) const override {
    const auto found = _values.find(key);
    return found == _values.end() || !found->is_string() ? std::string(fallback) : found->get<std::string>();
  }
  bool GetBool(std::string_view key, bool fallback) const override {
    const auto found = _values.find(key);
    return found == _values.end() || !found->is_boolean() ? fallback : found->get<bool>();
  }

 private:
  Task<> Ask(Completion<ConfigOrigin> answer) {
    // The answer if the request fails: Fetch then reports no error, only the older source. Values
    // fetched earlier in the same run count as cached too.
    ConfigOrigin origin = _values.empty() ? ConfigOrigin::Default : ConfigOrigin::Cached;
    try {
      const std::map<std::string, std::string> texts = co_await _service.FetchConfiguration();
      nlohmann::json values = nlohmann::json::object();
      for (const auto& [key, text] : texts) {
        // Text that isn't JSON is left out, so its getter gives the fallback: true and a quoted
        // "abc" are kept, a bare abc is not.
        if (nlohmann::json value = nlohmann::json::parse(text, nullptr, false); !value.is_discarded()) values[key] = std::move(value);
      }
      // The new set replaces the old one as a whole, so a key that the operators have removed
      // gives the fallback again.
      if (values != _values) {
        _values = std::move(values);
        files::WriteWhole(_file, _values.dump());
      }
      origin = ConfigOrigin::Remote;
    } catch (const std::exception& exception) {
      log::Message(std::string("The operators' values: ") + exception.what());
    }
    _fetchCompleted.Raise(origin);
    answer.Set(origin);
  }

  OnlineService& _service;
  const std::string _file = files::SavedData() + "/configuration.json";
  nlohmann::json _values = nlohmann::json::object();
  Event<ConfigOrigin> _fetchCompleted;
};

class Authentication final : public IAuthentication, public TaskOwner {
 public:
  explicit Authentication(OnlineService& service) : _service(service) {
    _refused = service.KeyRefused().Subscribe([this] { _expired.Raise(); });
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
    if (!IsSignedIn()) return;
    _service.SignOut();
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
    // Remembered before the request, so that signing in again while signed in doesn't raise
    // SignedIn a second time.
    const bool wasSignedIn = IsSignedIn();
    std::exception_ptr failure;
    std::string reason;
    try {
      co_await _service.SignIn();
    } catch (const std::exception& exception) {
      failure = std::current_exception();
      reason = exception.what();
    }
    if (failure) {
      // Listeners hear of the failure before whoever awaits the sign-in gets the exception.
      _signInFailed.Raise(reason);
      done.Fail(failure);
      co_return;
    }
    if (!wasSignedIn) _signedIn.Raise();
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
  Completion<std::vector<Score>> GetScores(std::string_view leaderboard) override { return _service.GetScores(std::string(leaderboard)); }
  Completion<> AddScore(std::string_view leaderboard, double value) override { return _service.AddScore(std::string(leaderboard), value); }

 private:
  OnlineService& _service;
};

// For this game the net is there when its own service answers.
class Internet final : public IInternet {
 public:
  explicit Internet(OnlineService& service) : _service(service) {}
  Completion<bool> IsReachable(int timeoutMs) override { return _service.IsReachable(timeoutMs); }

 private:
  OnlineService& _service;
};

}  // namespace

static OnlineService* s_current = nullptr;

OnlineService& OnlineService::Current() {
  // Stands in while there is no Online, so callers get a valid reference at any time. It is built
  // at the first call, even if s_current is set then.
  static OnlineService none{ServicePlace()};
  return s_current ? *s_current : none;
}

Online::Online() : Online(std::make_unique<OnlineService>(ServicePlace::FromEnvironment(), ProfileManager::GetProfile())) {}

Online::Online(std::unique_ptr<OnlineService> service) : _service(std::move(service)) {
  s_current = _service.get();
  if (!_service->IsConnected()) return;
  Services& services = Services::Current();
  std::swap(_before, services);
  // Only the presence of the variable counts; an empty value is enough.
  const bool hasOwnConfiguration = std::getenv("WARFLEET_CONFIGURATION");  // a developer's
  if (!hasOwnConfiguration) services.remoteConfiguration = std::make_unique<Configuration>(*_service);
  services.authentication = std::make_unique<Authentication>(*_service);
  services.leaderboards = std::make_unique<Leaderboards>(*_service);
  services.internet = std::make_unique<Internet>(*_service);
}

Online::~Online() {
  // Comes first, because streams may still be sending their goodbyes over the service's channels.
  FinishLinks();
  // Must mirror the constructor: if IsConnected() answered differently here, the services would be
  // swapped once and not twice.
  if (_service->IsConnected()) std::swap(_before, Services::Current());
  s_current = nullptr;
}

}  // namespace warfleet::network
