// Where players wait for a server of the operators, and those servers for players.
#pragma once

#include "online/desk.h"

namespace warfleet::online {

class MatchmakerService final : public Matchmaker::CallbackService {
 public:
  explicit MatchmakerService(Desk& desk) : _desk(desk) {}
  grpc::ServerUnaryReactor* CreateTicket(grpc::CallbackServerContext* context, const Ticket* request,
                                         Ticket* ticket) override;
  grpc::ServerUnaryReactor* GetTicket(grpc::CallbackServerContext* context, const Ticket* request,
                                      Ticket* ticket) override;
  grpc::ServerUnaryReactor* DeleteTicket(grpc::CallbackServerContext* context, const Ticket* request,
                                         Nothing*) override;
  grpc::ServerUnaryReactor* ApproveBackfill(grpc::CallbackServerContext* context, const Backfill* request,
                                            Backfill* backfill) override;

 private:
  int StatusOf(const grpc::CallbackServerContext& context, const std::string& player);  // of one who waits
  void KeepVisit(const std::string& player);  // of one who has not come to his server, or never begun there

  Desk& _desk;
  Visits _visits;  // by address
  std::mutex _mutex;
  std::unordered_map<std::string, std::string> _homes;  // of players who wait, or did lately
};

}  // namespace warfleet::online
