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

// From one address only so many at once: the answer that has been lying there longest goes.
Calls::Call& Calls::Begin(grpc::CallbackServerContext& context, const std::string& address) {
  constexpr std::ptrdiff_t mostAtOnce = 64;
  Call& call = *new Call(*this, context);
  const std::lock_guard lock(_mutex);
  call._address = _byAddress.try_emplace(address).first;
  std::list<Call*>& all = call._address->second;
  call._place = all.insert(all.end(), &call);
  if (static_cast<std::ptrdiff_t>(all.size()) <= mostAtOnce) return call;
  if (std::count_if(all.begin(), all.end(), [](const Call* other) { return !other->_isSentAway; }) <= mostAtOnce)
    return call;
  const auto oldest =
      std::find_if(all.begin(), all.end(), [](const Call* other) { return other->_isAnswered && !other->_isSentAway; });
  if (oldest == all.end()) {
    call._isTooMany = true;
  } else {
    (*oldest)->_isSentAway = true;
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
