// A bound method that can be compared, so that subscribers can unsubscribe by naming the same method again.
#pragma once

namespace warfleet::network {

// Handler<float>::Of<&LobbyServiceFacade::UpdateLobby>(*this)
template <class Argument>
class Handler {
 public:
  Handler() = default;
  template <auto Method, class Object>
  static Handler Of(Object& object) {
    return Handler(&object, [](void* target, Argument argument) { (static_cast<Object*>(target)->*Method)(argument); });
  }

  explicit operator bool() const { return _call != nullptr; }
  void operator()(Argument argument) const { _call(_object, argument); }
  bool operator==(const Handler&) const = default;

 private:
  using Call = void (*)(void*, Argument);
  Handler(void* object, Call call) : _object(object), _call(call) {}
  void* _object = nullptr;
  Call _call = nullptr;
};

}  // namespace warfleet::network
