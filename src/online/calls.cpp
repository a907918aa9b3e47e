/*
 * Lists the calls of each address from Begin() until gRPC runs OnDone(), all under one mutex.
 * Answering a call doesn't remove it, so responses that a client leaves unread still count towards
 * its address's limit.
 */
#include "online/calls.h"

#include <algorithm>

namespace warfleet::online {

void Calls::Call::Answer(const grpc::Status& status) {
  {
    const MutexLock lock(_calls._mutex);
    _isAnswered = true;
  }
  // Comes last and outside the lock, because OnDone() may then delete this call and takes the same
  // mutex.
  Finish(status);
}

void Calls::Call::OnDone() {
  {
    const MutexLock lock(_calls._mutex);
    _address->second.erase(_place);
    if (_address->second.empty()) _calls._byAddress.erase(_address);
  }
  delete this;
}

Calls::Call& Calls::Begin(Context& context, const std::string& address) {
  Call& call = *new Call(*this, context);  // deletes itself in OnDone()
  const MutexLock lock(_mutex);
  call._address = _byAddress.try_emplace(address).first;
  std::list<Call*>& all = call._address->second;
  call._place = all.insert(all.end(), &call);
  // The new call is already in the list and counts too: the 65th pending one makes room or is over
  // the limit.
  call._isOverLimit = !MakeRoom(all);
  return call;
}

// If there are too many calls, cancels the oldest one whose response hasn't been read. Returns false if there is none.
bool Calls::MakeRoom(const std::list<Call*>& all) {
  constexpr size_t maxAtOnce = 64;
  size_t pending = 0;
  Call* oldestAnswered = nullptr;
  for (Call* const call : all) {
    // Cancelled calls stay listed until OnDone(), so they are neither counted nor cancelled again.
    if (call->_isCancelled) continue;
    ++pending;
    if (call->_isAnswered && !oldestAnswered) oldestAnswered = call;
  }
  if (pending <= maxAtOnce) return true;
  if (!oldestAnswered) return false;
  oldestAnswered->_isCancelled = true;
  oldestAnswered->_context.TryCancel();
  return true;
}

void Calls::End(std::chrono::seconds age) {
  const MutexLock lock(_mutex);
  for (const auto& [address, all] : _byAddress) {
    for (Call* const call : all) {
      // An age of zero cancels every listed call.
      if (std::chrono::steady_clock::now() - call->_since >= age) call->_context.TryCancel();
    }
  }
}

}  // namespace warfleet::online
