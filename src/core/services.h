// What the game asks of services on the net. None is connected by default: each then answers at once that there is
// nothing. A file can stand in for the remote configuration, and tests put in their own.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/event.h"
#include "engine/base/task.h"

namespace warfleet {

enum class ConfigOrigin { Default, Cached, Remote };

// Values that the game's operators can change without a new release.
class IRemoteConfiguration {
 public:
  virtual ~IRemoteConfiguration() = default;
  // Asks for the present values. The answer comes later, and tells where it is from.
  virtual Completion<ConfigOrigin> Fetch() = 0;
  virtual const Event<ConfigOrigin>& FetchCompleted() const = 0;
  // Of what was last fetched, which may have been in an earlier run.
  virtual std::string GetJson(std::string_view key, std::string_view fallback) const = 0;
  virtual std::string GetString(std::string_view key, std::string_view fallback) const = 0;
  virtual bool GetBool(std::string_view key, bool fallback) const = 0;
};

// One that holds the last values as JSON texts, however it comes by them.
class HeldConfiguration : public IRemoteConfiguration, public TaskOwner {
 public:
  const Event<ConfigOrigin>& FetchCompleted() const override { return _fetchCompleted; }
  std::string GetJson(std::string_view key, std::string_view fallback) const override;
  std::string GetString(std::string_view key, std::string_view fallback) const override;
  bool GetBool(std::string_view key, bool fallback) const override;

 protected:
  using Values = std::map<std::string, std::string, std::less<>>;
  // Of a JSON object; nothing when it is none.
  static std::optional<Values> Read(const std::string& object);
  void Answer(const Completion<ConfigOrigin>& answer, bool isRemote);
  Values _values;

 private:
  Event<ConfigOrigin> _fetchCompleted;
};

// Who the player is to the services. Whoever asks for more than that must expect a std::runtime_error with the reason.
class IAuthentication {
 public:
  virtual ~IAuthentication() = default;
  virtual bool IsSignedIn() const = 0;
  virtual std::string PlayerId() const = 0;  // empty when nobody is signed in
  virtual Completion<> SignInAnonymously() = 0;
  virtual Completion<> SetPlayerName(std::string_view name) = 0;
  virtual void SignOut() = 0;
  virtual void SwitchProfile(std::string_view profile) = 0;  // one of several players of this device; while signed out
  virtual Completion<> DeleteAccount() = 0;                  // with all that the services know of him

  virtual const Event<>& SignedIn() const = 0;
  virtual const Event<>& SignedOut() const = 0;
  virtual const Event<>& Expired() const = 0;
  virtual const Event<std::string>& SignInFailed() const = 0;  // with the reason
};

// The player's balances, "COIN" and "CREDIT", as the service knows them.
class IEconomy {
 public:
  virtual ~IEconomy() = default;
  virtual Completion<> SetBalance(std::string_view currencyId, int64_t balance) = 0;
  virtual Completion<std::optional<int64_t>> GetBalance(std::string_view currencyId) = 0;  // nothing: not connected
};

class ILeaderboards {
 public:
  struct Score {
    std::string PlayerName;
    double Value;
    int Rank;  // from 0
  };
  virtual ~ILeaderboards() = default;
  virtual Completion<std::vector<Score>> GetScores(std::string_view leaderboard) = 0;  // the first page
  // `won`: the match that the player claims to have won, as the service calls it, if any.
  virtual Completion<> AddScore(std::string_view leaderboard, double value, std::string_view won) = 0;
};

class IInternet {
 public:
  virtual ~IInternet() = default;
  // One web request: true as soon as any answer comes, false on every error. Never fails.
  virtual Completion<bool> IsReachable(int timeoutMs) = 0;
  // It was not last time, for want of the right certificate.
  virtual bool IsStranger() const { return false; }
};

struct Services {
  std::unique_ptr<IRemoteConfiguration> remoteConfiguration;
  std::unique_ptr<IAuthentication> authentication;
  std::unique_ptr<IEconomy> economy;
  std::unique_ptr<ILeaderboards> leaderboards;
  std::unique_ptr<IInternet> internet;

  // What is not given is not connected.
  static Services& Current();
  Services();
};

// Serves the values of a file: an object with one member for each key. It answers in the next frame.
std::unique_ptr<IRemoteConfiguration> ConfigurationFromFile(std::string path);

}  // namespace warfleet
