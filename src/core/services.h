// Interfaces to the online services. By default none is connected, and every call completes immediately with a default
// value or an error. A file can take the place of the remote configuration, and tests install their own services.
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

// Values that the operators of the online service can change without a new release of the game.
class IRemoteConfiguration {
 public:
  virtual ~IRemoteConfiguration() = default;
  // Requests the current values. Completes with the origin of the values that are now in use.
  virtual Completion<ConfigOrigin> Fetch() = 0;
  virtual const Event<ConfigOrigin>& FetchCompleted() const = 0;
  // These functions read the values that were received last, which may date from an earlier run of the game.
  virtual std::string GetJson(std::string_view key, std::string_view fallback) const = 0;
  virtual std::string GetString(std::string_view key, std::string_view fallback) const = 0;
  virtual bool GetBool(std::string_view key, bool fallback) const = 0;
};

// Stores the values that were received last, each as JSON text. Subclasses fetch them.
class HeldConfiguration : public IRemoteConfiguration, public TaskOwner {
 public:
  const Event<ConfigOrigin>& FetchCompleted() const override { return _fetchCompleted; }
  std::string GetJson(std::string_view key, std::string_view fallback) const override;
  std::string GetString(std::string_view key, std::string_view fallback) const override;
  bool GetBool(std::string_view key, bool fallback) const override;

 protected:
  using Values = std::map<std::string, std::string, std::less<>>;
  // Reads the members of a JSON object. Returns nullopt if the text is anything else, too long or too deeply nested.
  static std::optional<Values> Read(const std::string& object);
  void Answer(const Completion<ConfigOrigin>& answer, bool isRemote);
  Values _values;

 private:
  Event<ConfigOrigin> _fetchCompleted;
};

// The player's account with the online services. A failed completion holds a std::runtime_error that gives the reason.
class IAuthentication {
 public:
  virtual ~IAuthentication() = default;
  virtual bool IsSignedIn() const = 0;
  virtual std::string PlayerId() const = 0;  // empty when signed out
  virtual Completion<> SignInAnonymously() = 0;
  virtual Completion<> SetPlayerName(std::string_view name) = 0;
  virtual void SignOut() = 0;
  virtual void SwitchProfile(std::string_view profile) = 0;  // selects a profile on this device; only while signed out
  virtual Completion<> DeleteAccount() = 0;                  // also deletes the player's data from the services

  virtual const Event<>& SignedIn() const = 0;
  virtual const Event<>& SignedOut() const = 0;
  virtual const Event<>& Expired() const = 0;
  virtual const Event<std::string>& SignInFailed() const = 0;  // passes on the reason
};

// The player's balances as stored by the online service. The currencies are "COIN" and "CREDIT".
class IEconomy {
 public:
  virtual ~IEconomy() = default;
  virtual Completion<> SetBalance(std::string_view currencyId, int64_t balance) = 0;
  virtual Completion<std::optional<int64_t>> GetBalance(std::string_view currencyId) = 0;  // nullopt when not connected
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
  // `won` is the service's ID of the match that the player claims to have won, or empty if there is none.
  virtual Completion<> AddScore(std::string_view leaderboard, double value, std::string_view won) = 0;
};

class IInternet {
 public:
  virtual ~IInternet() = default;
  // Sends one web request. Completes with true on any response and with false on any error; never fails.
  virtual Completion<bool> IsReachable(int timeoutMs) = 0;
  // Returns whether there is a service to reach, even if it doesn't answer at the moment.
  virtual bool IsSet() const { return false; }
  // Returns true if the last request failed because this device lacks the right certificate.
  virtual bool IsUntrusted() const { return false; }
};

struct Services {
  std::unique_ptr<IRemoteConfiguration> remoteConfiguration;
  std::unique_ptr<IAuthentication> authentication;
  std::unique_ptr<IEconomy> economy;
  std::unique_ptr<ILeaderboards> leaderboards;
  std::unique_ptr<IInternet> internet;

  // Returns the services in use. Any that haven't been set are not connected.
  static Services& Current();
  Services();
};

// Reads the values from a JSON file: an object with one member per key. Fetch completes in the next frame.
std::unique_ptr<IRemoteConfiguration> ConfigurationFromFile(std::string path);

}  // namespace warfleet
