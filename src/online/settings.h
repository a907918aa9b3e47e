// How one process of the online service is set up, and the values that its operators change while it runs.
#pragma once

#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "online/agreed.h"

namespace warfleet::online {

struct Settings {
  std::string listen = "127.0.0.1:7700";  // port 0: any that is free
  std::string publicAddress;              // as players reach this process; empty: as it listens
  std::string region = "home";
  std::map<std::string, std::string> otherRegions;  // name to address
  std::string proxy;                                // the address of one that stands before this process
  std::string certificate, privateKey;              // PEM files; without them only this machine may connect
  std::string database = "sqlite3://online.db";     // or "postgresql://host=... dbname=..."
  std::string values = "values.json";
  std::string serversKey;           // of the operators' own game servers; empty: there are none
  int connectionsPerAddress = 128;  // a player in a match has two
  double callsPerSecond = 10;       // of a player
  double signInsPerSecond = 5;      // from one address
  // With a host from one address, and as many with a guest.
  int lobbiesPerAddress = 12;
  int matchCountsAfterInS = MatchCountsAfterInS;  // shorter ones bring nothing on the leaderboard
  int databaseConnections = 16;

  // Files that it names lie beside it. Throws for what it doesn't know.
  static Settings Read(const std::filesystem::path& file);
};

void Log(const std::string& text);  // one line; may be called from any thread
void MarkLog(const char* mark);     // from now on each line begins with it

class OperatorValues {
 public:
  explicit OperatorValues(std::filesystem::path file) : _file(std::move(file)) {}
  // JSON text by key, as the file stands now. While it can't be read, what it last said holds; throws when there is
  // nothing yet: players keep what they know.
  std::map<std::string, std::string> Get();
  void Refresh();      // and tells the log what is new
  void Check() const;  // throws what is wrong with the file, if there is one

 private:
  const std::filesystem::path _file;
  std::mutex _mutex;
  std::filesystem::file_time_type _changed;
  std::optional<std::map<std::string, std::string>> _values;
  std::string _fault;
};

}  // namespace warfleet::online
