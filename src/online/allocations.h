// Creates matches on this process's relay and gives players access to them. The database records who may take part in a
// match, so any process can stop at any time: its matches continue on the process to which their players reconnect.
#pragma once

#include "online/desk.h"
#include "online/relay.h"

namespace warfleet::online {

// Revokes the player's key to the host's match, when they leave the lobby in which the host is still waiting.
void Uninvite(const Records::Session& session, const std::string& player, const Lobby& lobby);

struct StoredMatch;

class AllocationsService final : public Allocations::CallbackService, public IGuestList {
 public:
  explicit AllocationsService(Desk& desk) : _desk(desk) {}
  Reactor* ListRegions(Context* context, const Nothing*, Regions* regions) override;
  Reactor* Echo(Context* context, const Nothing*, Nothing*) override {
    return _desk.AnswerNow(context, "Allocations.Echo", [] {});
  }
  Reactor* Create(Context* context, const AllocationRequest* request, Allocation* allocation) override;
  Reactor* Join(Context* context, const AllocationRequest* request, Allocation* allocation) override;

  Entry Admit(const Frame::Open& who, const std::string& from) override;
  bool HasMoved(const std::string& allocationId) override;
  void Remove(const std::string& allocationId) override;
  void Count(const std::string& allocationId, const std::string& host, const std::string& guest) override;

  void SetAddress(std::string address) { _address = std::move(address); }  // call this before the server starts
  void Refuse() { _isClosing = true; }                                     // accepts no new matches
  void Keep(const std::vector<std::string>& matches);  // keeps these matches and this process from expiring

 private:
  KeptMatch NewMatch(const std::string& host, const std::string& hostKey, int guests) const;
  bool MayTakeOver(const KeptMatch& match, const Frame::Open& who, bool isHost) const;
  void TakeOver(const Records::Session& session, const std::string& id, StoredMatch& stored);

  Desk& _desk;
  std::string _address;
  const std::string _process = RandomId();
  std::atomic<bool> _isClosing = false;
};

}  // namespace warfleet::online
