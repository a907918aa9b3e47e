// The service's database: a SQLite file, or a PostgreSQL database that several processes share.
#pragma once

#include <google/protobuf/message.h>
#include <soci/soci.h>

#include <string>

#include "online/settings.h"

namespace warfleet::online {

class Records {
 public:
  class Session;
  // Changes the tables from one version to the next. A database's version is the number of steps that it has taken.
  using Step = void (*)(const Session& session);
  static const std::vector<Step> Steps;

  // Upgrades the database, or throws if a newer version of the service has already upgraded it further.
  explicit Records(const Settings& settings, std::vector<Step> steps = Steps);

  // Takes the steps that the database lacks.
  void Upgrade();

  // Borrows a connection from the pool until the end of the scope, and reopens it if it was lost.
  class Session {
   public:
    explicit Session(Records& records);
    Session(const Session&) = delete;
    ~Session() { _records._connections.give_back(_place); }
    soci::session& operator*() const { return _records._connections.at(_place); }
    soci::session* operator->() const { return &**this; }

    // These execute a statement with the given values, in the order of their names in the statement.
    template <class... Values>
    void Execute(const std::string& statement, const Values&... values) const {
      ((**this << statement), ..., soci::use(values));
    }
    // Returns whether any record has changed.
    template <class... Values>
    bool TryChange(const std::string& statement, const Values&... values) const {
      soci::statement change = (((*this)->prepare << statement), ..., soci::use(values));
      change.execute(true);
      return change.get_affected_rows() > 0;
    }
    // Returns the value in the first row, or nullopt if there is none.
    template <class Value, class... Values>
    std::optional<Value> Read(const std::string& query, const Values&... values) const {
      Value value{};
      ((**this << query), ..., soci::use(values)), soci::into(value);
      return (*this)->got_data() ? std::optional(value) : std::nullopt;
    }
    template <class... Columns, class... Values>
    std::vector<std::tuple<Columns...>> ReadRows(const std::string& query, const Values&... values) const {
      std::vector<std::tuple<Columns...>> rows;
      std::tuple<Columns...> row;
      soci::statement statement(**this);
      (statement.exchange(soci::use(values)), ...);
      std::apply([&](Columns&... columns) { (statement.exchange(soci::into(columns)), ...); }, row);
      statement.alloc();
      statement.prepare(query);
      statement.define_and_bind();
      statement.execute();
      while (statement.fetch()) rows.push_back(row);
      return rows;
    }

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
  const std::vector<Step> _steps;
  soci::connection_pool _connections;
};

// Messages are stored as JSON text.
std::string ToJson(const google::protobuf::Message& message);
void ParseJson(const std::string& json, google::protobuf::Message& message);

std::string ReasonOf(const std::exception& error);  // for the log: contains no secrets

int64_t Now();  // ms since 1970, by the clock that all processes with the same database share

}  // namespace warfleet::online
