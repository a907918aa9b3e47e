// How two devices keep the same things alike. The host decides: its objects write what has changed into one stream, and
// the guest's objects of the same numbers apply it, in the same order.
#pragma once

#include <functional>

#include "engine/objects/scene.h"
#include "network/match/message.h"
#include "network/service/link.h"

namespace warfleet::network {

class NetworkBehaviour;
class NetworkObject;
class Stream;

// Something that one device can tell the other about an object: a variable or a call.
class Member {
 public:
  enum class From { Host, Guest };
  Member(NetworkBehaviour& owner, From from);
  Member(const Member&) = delete;
  virtual ~Member() = default;
  virtual void Receive(Reader& reader) = 0;
  virtual void WriteValue(Writer&) {}  // of a variable that waits

 protected:
  NetworkObject& Object() const;
  void Wait();  // until the next frame goes out, or a call of the same object
  Writer BeginCall();

 private:
  friend class NetworkObject;
  NetworkBehaviour& _owner;
  const From _from;
  uint8_t _number = 0;
  bool _isWaiting = false;
};

// The host writes it, the guest applies it. Between two frames only the last value travels, and none that is known.
template <class T>
class NetVar final : public Member {
 public:
  NetVar(NetworkBehaviour& owner, std::function<void(const T&)> apply, T value = {})
      : Member(owner, From::Host), _apply(std::move(apply)), _value(value), _known(value) {}
  const T& Value() const { return _value; }
  void Set(const T& value) {
    _value = value;
    if (!(_value == _known)) Wait();
  }
  // Both devices have come to this value by themselves.
  void Know(const T& value) { _value = _known = value; }
  void WriteValue(Writer& writer) override {
    Put(writer, _value);
    _known = _value;
  }
  void Receive(Reader& reader) override {
    Take(reader, _value);
    _apply(_value);
  }

 private:
  std::function<void(const T&)> _apply;
  T _value;
  T _known;  // what the guest has
};

template <Member::From from, class... Args>
class Call final : public Member {
 public:
  Call(NetworkBehaviour& owner, std::function<void(const Args&...)> handle)
      : Member(owner, from), _handle(std::move(handle)) {}
  void operator()(const Args&... args) {
    Writer writer = BeginCall();
    (Put(writer, args), ...);
  }
  void Receive(Reader& reader) override {
    std::tuple<Args...> args;
    std::apply([&](Args&... each) { (Take(reader, each), ...); }, args);
    std::apply(_handle, args);
  }

 private:
  std::function<void(const Args&...)> _handle;
};
template <class... Args>
using ClientCall = Call<Member::From::Host, Args...>;
template <class... Args>
using ServerCall = Call<Member::From::Guest, Args...>;

// Stands beside a component of the battle: it watches that one on the host, and changes it on the guest.
class NetworkBehaviour : public Listener {
 public:
  explicit NetworkBehaviour(NetworkObject& object) : _object(object) {}
  virtual void Sample() {}        // on the host, before each frame is sent: for what changes all the time
  virtual void Advance(float) {}  // on the guest, once a frame: what goes on by itself

 protected:
  NetworkObject& Object() const { return _object; }
  bool IsHost() const;

 private:
  friend class Member;
  NetworkObject& _object;
};

// Both devices know it by the same number.
class NetworkObject final : public Component {
 public:
  void Initialise(Stream& stream, uint32_t number) {
    _stream = &stream;
    _number = number;
  }
  template <class T, class... Args>
  T& Make(Args&&... args) {
    T& behaviour = GetScene().GetArena().Make<T>(*this, std::forward<Args>(args)...);
    _behaviours.push_back(&behaviour);
    return behaviour;
  }
  // Throws when it has none.
  template <class T>
  T& Get() const {
    for (NetworkBehaviour* behaviour : _behaviours) {
      if (T* const found = dynamic_cast<T*>(behaviour)) return *found;
    }
    throw Malformed("an object that is something else");
  }
  uint32_t Number() const { return _number; }
  Stream& GetStream() const { return *_stream; }
  const std::vector<NetworkBehaviour*>& Behaviours() const { return _behaviours; }
  void Receive(Reader& reader);
  void WriteWaiting();

 private:
  friend class Member;
  Stream* _stream = nullptr;
  uint32_t _number = 0;
  std::vector<NetworkBehaviour*> _behaviours;
  std::vector<Member*> _members;
  std::vector<Member*> _waiting;
};

// How much somebody may do: so often at once, and more with time.
class Allowance {
 public:
  Allowance(double mostAtOnce, double perSecond) : _most(mostAtOnce), _perSecond(perSecond), _left(mostAtOnce) {}
  bool Take(double now) {
    _left = std::min(_most, _left + _perSecond * (now - std::exchange(_at, now)));
    if (_left < 1) return false;
    _left -= 1;
    return true;
  }

 private:
  double _most, _perSecond, _left, _at = 0;
};

// One ordered stream over a link: frames of entries, each an object's number, a member's, and its value.
class Stream final {
 public:
  Stream(Link& link, bool isHost) : _links{&link}, _isHost(isHost) {}
  void AddGuest(Link& link) { _links.push_back(&link); }  // of a host who serves several; all hear the same
  size_t Guests() const { return _links.size(); }
  size_t Speaker() const { return _speaker; }  // the guest, by number, whose call is being carried out

  bool IsHost() const { return _isHost; }
  // Numbers follow the order of registration, which is the same on both devices.
  NetworkObject& Register(SceneObject& object);
  NetworkObject* Find(uint32_t number) const { return number < _objects.size() ? _objects[number] : nullptr; }
  const std::vector<NetworkObject*>& Objects() const { return _objects; }

  // Sends what has changed since the last time; also an empty frame, which says that this device still runs.
  void Flush();
  // Applies all frames that have come from the other side, or from this guest; false when there was none. Throws
  // Malformed.
  bool Receive(size_t guest = 0);
  void Advance(float deltaTime);

  size_t BytesSent() const { return _bytesSent; }
  const Lies* lies = nullptr;  // this device's, in tests

 private:
  friend class Member;
  friend class NetworkObject;
  std::vector<Link*> _links;
  const bool _isHost;
  size_t _speaker = 0;
  std::vector<NetworkObject*> _objects;
  std::vector<NetworkObject*> _waiting;
  std::string _frame, _received;
  // That a guest takes in. While sixty Zedovavudos meet, a host has 2700 in a second. Those of ten may come at once.
  Allowance _entries{50000, 5000};
  size_t _bytesSent = 0;
};

}  // namespace warfleet::network
