/*
 * Answers for online services that aren't connected, and can read the remote configuration from a
 * file instead. The first call to Services::Current builds one instance for the whole program,
 * whose pointers can be replaced afterwards. The unconnected services return completions that are
 * already settled, whereas the file is read a frame after the request. Its values are held as JSON
 * text from Read onwards, and the getters convert them when asked.
 */
#include "core/services.h"

#include <cstdlib>
#include <nlohmann/json.hpp>

#include "engine/files/document.h"
#include "engine/files/files.h"
#include "engine/objects/scenes.h"

namespace warfleet {

namespace {

template <class T>
Completion<T> Answer(T value) {
  Completion<T> answer;
  answer.Set(std::move(value));
  return answer;
}

// The completion has already failed when the caller receives it, so the error appears where the
// result is handled and isn't thrown by the call itself.
template <class T = NoArgs>
Completion<T> NotConnected() {
  Completion<T> answer;
  answer.Fail(std::make_exception_ptr(std::runtime_error("The online services are not connected.")));
  return answer;
}

class NoConfiguration final : public IRemoteConfiguration {
 public:
  Completion<ConfigOrigin> Fetch() override {
    // Subscribers are told before the caller receives its completion, so a handler can't rely on
    // having it.
    _fetchCompleted.Raise(ConfigOrigin::Default);
    return Answer(ConfigOrigin::Default);
  }
  const Event<ConfigOrigin>& FetchCompleted() const override { return _fetchCompleted; }
  std::string GetJson(std::string_view, std::string_view fallback) const override { return std::string(fallback); }
  std::string GetString(std::string_view, std::string_view fallback) const override { return std::string(fallback); }
  bool GetBool(std::string_view, bool fallback) const override { return fallback; }

 private:
  Event<ConfigOrigin> _fetchCompleted;
};

class FileConfiguration final : public HeldConfiguration {
 public:
  explicit FileConfiguration(std::string path) : _path(std::move(path)) {}

  Completion<ConfigOrigin> Fetch() override {
    const Completion<ConfigOrigin> answer;
    ReadFile(answer);
    return answer;
  }

 private:
  // Takes the completion by value because the coroutine outlives the call: a reference to the
  // local variable in Fetch would dangle after the wait.
  Task<> ReadFile(Completion<ConfigOrigin> answer) {
    co_await Scenes::Current().NextFrame();
    // A missing file, or one that Read rejects, gives nullopt and leaves the values of an earlier
    // fetch in use.
    const std::optional<Values> values = files::Exists(_path) ? Read(ReadWholeFile(_path)) : std::nullopt;
    if (values) _values = *values;
    // Calls the inherited member, which hides the function template of the same name above.
    Answer(answer, values.has_value());
  }

  const std::string _path;
};

class NoAuthentication final : public IAuthentication {
 public:
  bool IsSignedIn() const override { return false; }
  std::string PlayerId() const override { return {}; }
  Completion<> SignInAnonymously() override { return NotConnected(); }
  Completion<> SetPlayerName(std::string_view) override { return NotConnected(); }
  void SignOut() override {}
  void SwitchProfile(std::string_view) override {}
  Completion<> DeleteAccount() override { return NotConnected(); }
  const Event<>& SignedIn() const override { return _never; }
  const Event<>& SignedOut() const override { return _never; }
  const Event<>& Expired() const override { return _never; }
  const Event<std::string>& SignInFailed() const override { return _neverTried; }

 private:
  // One event serves for SignedIn, SignedOut and Expired, since this class raises none of them.
  Event<> _never;
  Event<std::string> _neverTried;
};

class NoEconomy final : public IEconomy {
 public:
  // Reports success although nothing is stored. GetBalance completes without a value, which
  // callers must tell apart from a balance of 0.
  Completion<> SetBalance(std::string_view, int64_t) override { return Answer(NoArgs{}); }
  Completion<std::optional<int64_t>> GetBalance(std::string_view) override { return Answer(std::optional<int64_t>()); }
};

class NoLeaderboards final : public ILeaderboards {
 public:
  Completion<std::vector<Score>> GetScores(std::string_view) override { return NotConnected<std::vector<Score>>(); }
  Completion<> AddScore(std::string_view, double, std::string_view) override { return NotConnected(); }
};

class NoInternet final : public IInternet {
 public:
  Completion<bool> IsReachable(int) override { return Answer(false); }
};

}  // namespace

std::string HeldConfiguration::GetJson(std::string_view key, std::string_view fallback) const {
  const auto found = _values.find(key);
  return found == _values.end() ? std::string(fallback) : found->second;
}
std::string HeldConfiguration::GetString(std::string_view key, std::string_view fallback) const {
  // A held string still has its JSON quotes, so it must be parsed to get the plain text. A missing
  // key gives empty text, which isn't valid JSON; with exceptions off, that yields a value that is
  // no string, and so the fallback.
  const nlohmann::json value = nlohmann::json::parse(GetJson(key, ""), nullptr, /*allow_exceptions=*/false);
  return value.is_string() ? value.get<std::string>() : std::string(fallback);
}
bool HeldConfiguration::GetBool(std::string_view key, bool fallback) const {
  const std::string value = GetJson(key, "");
  // Compares JSON text, so only a real boolean matches: the string "true" is held with its quotes
  // and gives the fallback.
  if (value == "true") return true;
  if (value == "false") return false;
  return fallback;
}

std::optional<HeldConfiguration::Values> HeldConfiguration::Read(const std::string& object) {
  constexpr size_t maxSize = 256 * 1024;
  constexpr int maxDepth = 32;  // dump() is recursive: deeper nesting could overflow the stack
  if (object.size() > maxSize) return std::nullopt;

  bool isTooDeep = false;
  const auto checkDepth = [&isTooDeep](int depth, nlohmann::json::parse_event_t, const nlohmann::json&) {
    // Only records the excess and lets the parser finish; the result is refused below, before
    // dump() is called.
    if (depth > maxDepth) isTooDeep = true;
    return true;  // keeps the value
  };
  constexpr bool throwsErrors = false, allowsComments = true;
  const nlohmann::json json = nlohmann::json::parse(object, checkDepth, throwsErrors, allowsComments);
  // Text with a syntax error yields a discarded value, which isn't an object and so is refused
  // here too.
  if (isTooDeep || !json.is_object()) return std::nullopt;

  Values values;
  for (const auto& [key, value] : json.items()) values[key] = value.dump();
  return values;
}

void HeldConfiguration::Answer(const Completion<ConfigOrigin>& answer, bool isRemote) {
  ConfigOrigin origin = isRemote ? ConfigOrigin::Remote : ConfigOrigin::Cached;
  // An empty object can be read successfully and still leave nothing to look up. The getters then
  // return their fallbacks, so the origin is Default even if isRemote is true.
  if (_values.empty()) origin = ConfigOrigin::Default;
  _fetchCompleted.Raise(origin);
  answer.Set(origin);
}

std::unique_ptr<IRemoteConfiguration> ConfigurationFromFile(std::string path) {
  return std::make_unique<FileConfiguration>(std::move(path));
}

Services::Services()
    : authentication(std::make_unique<NoAuthentication>()),
      economy(std::make_unique<NoEconomy>()),
      leaderboards(std::make_unique<NoLeaderboards>()),
      internet(std::make_unique<NoInternet>()) {
  const char* const file = std::getenv("WARFLEET_CONFIGURATION");
  if (file) {
    remoteConfiguration = ConfigurationFromFile(file);
  } else {
    remoteConfiguration = std::make_unique<NoConfiguration>();
  }
}

Services& Services::Current() {
  static Services services;
  return services;
}

}  // namespace warfleet
