// The service's database: a SQLite file, or a PostgreSQL database that several processes share.
#pragma once

#include <google/protobuf/message.h>
#include <soci/soci.h>

#include <string>

#include "online/settings.h"

namespace warfleet::online {

class Records {
 public:
  explicit Records(const Settings& settings);

  // Borrows a connection from the pool until the end of the scope. Reopens it if the connection to the database was
  // lost.
  class Session {
   public:
    explicit Session(Records& records);
    Session(const Session&) = delete;
    ~Session() { _records._connections.give_back(_place); }
    soci::session& operator*() const { return _records._connections.at(_place); }
    soci::session* operator->() const { return &**this; }

   private:
    Records& _records;
    size_t _place = 0;
  };

  void RemoveExpired();
  static constexpr int64_t Day = int64_t{24} * 3600 * 1000, LongestAbsence = 30 * Day;
  void RemoveInactive();  // takes a while

 private:
  void Open(soci::session& session) const;
  void SyncClock(const Session& session) const;
  const std::string _database;
  soci::connection_pool _connections;
};

// Messages are stored as JSON text.
std::string ToJson(const google::protobuf::Message& message);
void ParseJson(const std::string& json, google::protobuf::Message& message);

// Executes a statement, and returns whether it has changed any record.
template <class... Uses>
bool TryChange(const Records::Session& session, const char* statement, const Uses&... uses) {
  soci::statement change = ((session->prepare << statement), ..., uses);
  change.execute(true);
  return change.get_affected_rows() > 0;
}

std::string ReasonOf(const std::exception& error);  // for the log: contains no secrets

int64_t Now();  // ms since 1970, by the clock that all processes with the same database share

}  // namespace warfleet::online
