// The settings of one process of the online service, and the configuration that games fetch from it, which can be
// edited while it runs.
#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <string>

#include "engine/base/mutex.h"
#include "online/agreed.h"

namespace warfleet::online {

struct Settings {
  std::string listen = "127.0.0.1:7700";  // port 0: any free port
  std::string publicAddress;              // the address for players; empty: where this process listens
  std::string region = "home";
  std::map<std::string, std::string> otherRegions;  // addresses by name
  std::string proxy;                                // the IP address of a proxy in front of this process
  std::string certificate, privateKey;              // PEM files; without them only this machine may connect
  std::string database = "sqlite3://online.db";     // or "postgresql://host=... dbname=..."
  std::string values = "values.json";
  std::string serversKey;           // the secret that match servers have to send; empty: there are none
  int connectionsPerAddress = 128;  // a player in a match uses two
  double callsPerSecond = 10;       // for each player
  double signInsPerSecond = 5;      // for each address
  // How many players from one address may host lobbies at the same time. The same number may be guests.
  int lobbiesPerAddress = 12;
  int matchCountsAfterInS = MatchCountsAfterInS;  // shorter matches don't change the leaderboard
  int databaseConnections = 16;

  // Resolves relative paths against the file's folder. Throws if the file contains an unknown setting.
  static Settings Read(const std::filesystem::path& file);
};

// Logs one line; may be called from any thread. Recurring lines are logged only a few times and then counted. Lines
// recur if they have the same `kind` or, without a kind, the same text.
void Log(const std::string& text, const std::string& kind = {});
void SetLogPrefix(const char* mark);  // for all following lines

class OperatorValues {
 public:
  explicit OperatorValues(std::filesystem::path file) : _file(std::move(file)) {}
  // Returns the file's current values as JSON text by key. If the file can't be read, returns its last valid values, or
  // throws if there are none. Games then keep the values that they have.
  std::map<std::string, std::string> Get();
  void Refresh() EXCLUDES(_mutex);  // rereads the file if it has changed; logs the change or any mistake
  void Check() const;               // throws if the file exists and has a mistake

 private:
  const std::filesystem::path _file;
  Mutex _mutex;
  std::filesystem::file_time_type _lastChange GUARDED_BY(_mutex);
  std::optional<std::map<std::string, std::string>> _values GUARDED_BY(_mutex);
  std::string _loggedMistake GUARDED_BY(_mutex);
};

}  // namespace warfleet::online
