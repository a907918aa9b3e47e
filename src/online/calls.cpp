#include "online/calls.h"

#include <algorithm>

namespace warfleet::online {

void Calls::Call::Answer(const grpc::Status& status) {
  {
    const std::lock_guard lock(_calls._mutex);
    _isAnswered = true;
  }
  Finish(status);
}

void Calls::Call::OnDone() {
  {
    const std::lock_guard lock(_calls._mutex);
    _address->second.erase(_place);
    if (_address->second.empty()) _calls._byAddress.erase(_address);
  }
  delete this;
}

// Limits the number of calls per address. Above the limit, cancels the oldest call whose response hasn't been read yet.
// If there is none, the new call is over the limit.
Calls::Call& Calls::Begin(grpc::CallbackServerContext& context, const std::string& address) {
  constexpr std::ptrdiff_t maxAtOnce = 64;
  Call& call = *new Call(*this, context);
  const std::lock_guard lock(_mutex);
  call._address = _byAddress.try_emplace(address).first;
  std::list<Call*>& all = call._address->second;
  call._place = all.insert(all.end(), &call);
  if (static_cast<std::ptrdiff_t>(all.size()) <= maxAtOnce) return call;
  const auto pending = std::count_if(all.begin(), all.end(), [](const Call* other) { return !other->_isCancelled; });
  if (pending <= maxAtOnce) return call;

  const auto oldest = std::find_if(all.begin(), all.end(),
                                   [](const Call* other) { return other->_isAnswered && !other->_isCancelled; });
  if (oldest == all.end()) {
    call._isOverLimit = true;
  } else {
    (*oldest)->_isCancelled = true;
    (*oldest)->_context.TryCancel();
  }
  return call;
}

void Calls::End(std::chrono::seconds age) {
  const std::lock_guard lock(_mutex);
  for (const auto& [address, all] : _byAddress) {
    for (Call* const call : all) {
      if (std::chrono::steady_clock::now() - call->_since >= age) call->_context.TryCancel();
    }
  }
}

}  // namespace warfleet::online
