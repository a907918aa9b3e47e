// Calls under way hold no threads, so whoever never takes his answers keeps nobody else from theirs. What he does hold
// is memory: hence few calls at once for each address, and an end for those that last.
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
  // Ends itself, when its answer has been taken.
  class Call final : public grpc::ServerUnaryReactor {
   public:
    bool IsTooMany() const { return _isTooMany; }  // others from there are still being worked at
    void Answer(const grpc::Status& status);       // nothing may touch the call or what belongs to it afterwards

   private:
    friend Calls;
    Call(Calls& calls, grpc::CallbackServerContext& context) : _calls(calls), _context(context) {}
    void OnDone() override;

    Calls& _calls;
    grpc::CallbackServerContext& _context;
    const std::chrono::steady_clock::time_point _since = std::chrono::steady_clock::now();
    std::map<std::string, std::list<Call*>>::iterator _address;
    std::list<Call*>::iterator _place;
    bool _isAnswered = false, _isSentAway = false, _isTooMany = false;
  };

  Call& Begin(grpc::CallbackServerContext& context, const std::string& address);
  void End(std::chrono::seconds age);  // of those that have lasted so long

 private:
  std::mutex _mutex;
  std::map<std::string, std::list<Call*>> _byAddress;  // the oldest first
};

}  // namespace warfleet::online
