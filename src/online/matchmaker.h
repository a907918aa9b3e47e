// Matches waiting players with each other, and assigns them to match servers.
#pragma once

#include "online/desk.h"

namespace warfleet::online {

class MatchmakerService final : public Matchmaker::CallbackService {
 public:
  explicit MatchmakerService(Desk& desk) : _desk(desk) {}
  Reactor* CreateTicket(Context* context, const Ticket* request, Ticket* ticket) override;
  Reactor* GetTicket(Context* context, const Ticket* request, Ticket* ticket) override;
  Reactor* DeleteTicket(Context* context, const Ticket* request, Nothing*) override;
  Reactor* ApproveBackfill(Context* context, const Backfill* request, Backfill* backfill) override;

 private:
  void RememberAddress(const std::string& player, const std::string& address);  // for RecordNoShow()
  // Records that a player didn't reach the assigned server, or never started the match there.
  void RecordNoShow(const std::string& player);
  int StatusWhileWaiting(const std::string& address);
  void UpdateArrivals(const Records::Session& session, const Backfill& request, int64_t now);

  Desk& _desk;
  Visits _noShows;  // by address
  Mutex _mutex;
  // Addresses by player id. Players who have recently stopped waiting are still included.
  std::unordered_map<std::string, std::string> _addresses GUARDED_BY(_mutex);
};

}  // namespace warfleet::online
