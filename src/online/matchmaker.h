// Where players wait for a server of the operators, and those servers for players.
#pragma once

#include "online/desk.h"

namespace warfleet::online {

class MatchmakerService final : public Matchmaker::Service {
 public:
  explicit MatchmakerService(Desk& desk) : _desk(desk) {}
  grpc::Status CreateTicket(grpc::ServerContext* context, const Ticket* request, Ticket* ticket) override;
  grpc::Status GetTicket(grpc::ServerContext* context, const Ticket* request, Ticket* ticket) override;
  grpc::Status DeleteTicket(grpc::ServerContext* context, const Ticket* request, Nothing*) override;
  grpc::Status ApproveBackfill(grpc::ServerContext* context, const Backfill* request, Backfill* backfill) override;

 private:
  Desk& _desk;
};

}  // namespace warfleet::online
