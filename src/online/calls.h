// Keeps track of pending calls. They don't occupy threads, so a client that never reads its responses can't block other
// clients. But they do use memory, so each address may only have a limited number of them, and old ones are cancelled.
#pragma once

#include <grpcpp/grpcpp.h>

#include <chrono>
#include <list>
#include <map>
#include <string>

#include "engine/base/mutex.h"

namespace warfleet::online {

using Context = grpc::CallbackServerContext;
using Reactor = grpc::ServerUnaryReactor;

class Calls {
 public:
  // Deletes itself when the call is complete.
  class Call final : public grpc::ServerUnaryReactor {
   public:
    bool IsOverLimit() const { return _isOverLimit; }  // its address has too many unanswered calls
    void Answer(const grpc::Status& status);           // the call and its context may be gone afterwards

   private:
    friend Calls;
    Call(Calls& calls, Context& context) : _calls(calls), _context(context) {}
    void OnDone() override;

    Calls& _calls;
    Context& _context;
    const std::chrono::steady_clock::time_point _since = std::chrono::steady_clock::now();
    std::map<std::string, std::list<Call*>>::iterator _address;
    std::list<Call*>::iterator _place;
    bool _isOverLimit = false;
    bool _isAnswered GUARDED_BY(&Calls::_mutex) = false;
    bool _isCancelled GUARDED_BY(&Calls::_mutex) = false;
  };

  Call& Begin(Context& context, const std::string& address);
  void End(std::chrono::seconds age);  // cancels all calls of at least this age

 private:
  bool MakeRoom(const std::list<Call*>& all) REQUIRES(_mutex);

  Mutex _mutex;
  std::map<std::string, std::list<Call*>> _byAddress GUARDED_BY(_mutex);  // each address's oldest call is first
};

}  // namespace warfleet::online
