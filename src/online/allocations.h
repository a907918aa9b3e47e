// Places at this process's relay, and where else there are some.
#pragma once

#include "online/desk.h"
#include "online/relay.h"

namespace warfleet::online {

class AllocationsService final : public Allocations::Service {
 public:
  AllocationsService(Desk& desk, RelayService& relay) : _desk(desk), _relay(relay) {}
  grpc::Status ListRegions(grpc::ServerContext* context, const Nothing*, Regions* regions) override;
  grpc::Status Echo(grpc::ServerContext*, const Nothing*, Nothing*) override { return grpc::Status::OK; }
  grpc::Status Create(grpc::ServerContext* context, const AllocationRequest* request, Allocation* allocation) override;
  grpc::Status Join(grpc::ServerContext* context, const AllocationRequest* request, Allocation* allocation) override;

  void SetAddress(std::string address) { _address = std::move(address); }  // before the first call
  void Refuse() { _isClosing = true; }                                     // no new matches
  void KeepCodes();  // those of matches that go on hold, the others go

 private:
  Desk& _desk;
  RelayService& _relay;
  std::string _address;
  std::atomic<bool> _isClosing = false;
  std::mutex _mutex;
  std::map<std::string, std::string> _codes;  // as they are kept, by allocation
};

}  // namespace warfleet::online
