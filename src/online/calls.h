// Keeps track of pending calls. They don't occupy threads, so a client that never reads its responses can't block other
// clients. But they do use memory, so each address may only have a limited number of them, and old ones are cancelled.
#pragma once

#include <grpcpp/grpcpp.h>

#include <chrono>
#include <list>
#include <map>
#include <mutex>
#include <string>

namespace warfleet::online {

class Calls {
 public:
  // Deletes itself when the call is complete.
  class Call final : public grpc::ServerUnaryReactor {
   public:
    bool IsOverLimit() const { return _isOverLimit; }  // its address has too many unanswered calls
    void Answer(const grpc::Status& status);           // the call and its context may be gone afterwards

   private:
    friend Calls;
    Call(Calls& calls, grpc::CallbackServerContext& context) : _calls(calls), _context(context) {}
    void OnDone() override;

    Calls& _calls;
    grpc::CallbackServerContext& _context;
    const std::chrono::steady_clock::time_point _since = std::chrono::steady_clock::now();
    std::map<std::string, std::list<Call*>>::iterator _address;
    std::list<Call*>::iterator _place;
    bool _isAnswered = false, _isCancelled = false, _isOverLimit = false;
  };

  Call& Begin(grpc::CallbackServerContext& context, const std::string& address);
  void End(std::chrono::seconds age);  // cancels all calls of at least this age

 private:
  std::mutex _mutex;
  std::map<std::string, std::list<Call*>> _byAddress;  // oldest first
};

}  // namespace warfleet::online
