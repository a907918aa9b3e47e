// Keeps the objects on two devices in sync. The host's objects write their changes into one stream, and the guest's
// objects with the same numbers apply them in the same order.
#pragma once

#include <functional>

#include "engine/objects/scene.h"
#include "network/match/message.h"
#include "network/service/link.h"

namespace warfleet::network {

class NetworkBehaviour;
class NetworkObject;
class Stream;

// A variable or a call that belongs to an object and is sent from one device to the other.
class Member {
 public:
  enum class From { Host, Guest };
  Member(NetworkBehaviour& owner, From from);
  Member(const Member&) = delete;
  virtual ~Member() = default;
  virtual void Receive(Reader& reader) = 0;
  virtual void WriteValue(Writer&) {}  // only for variables

 protected:
  NetworkObject& Object() const;
  void QueueForSending();  // with the next frame, or before the next call of the same object if that comes first
  Writer BeginCall();

 private:
  friend class NetworkObject;
  Writer BeginValue();
  NetworkBehaviour& _owner;
  const From _from;
  uint8_t _number = 0;
  bool _isQueued = false;
};

// A variable that the host sets and the guest applies. Each frame contains only the latest value, and only if the guest
// doesn't have it yet.
template <class T>
class NetVar final : public Member {
 public:
  NetVar(NetworkBehaviour& owner, std::function<void(const T&)> apply, T value = {})
      : Member(owner, From::Host), _apply(std::move(apply)), _value(value), _known(value) {}
  const T& Value() const { return _value; }
  void Set(const T& value) {
    _value = value;
    if (!(_value == _known)) QueueForSending();
  }
  // Sets a value that both devices have worked out by themselves, so that it isn't sent.
  void SetKnown(const T& value) { _value = _known = value; }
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
  T _known;  // the value on the guest
};

template <Member::From from, class... Args>
class Call final : public Member {
 public:
  Call(NetworkBehaviour& owner, std::function<void(const Args&...)> handle)
      : Member(owner, from), _handle(std::move(handle)) {}
  void Send(const Args&... args) {
    [[maybe_unused]] Writer writer = BeginCall();  // a call without arguments only begins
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

// Replicates a part of the battle: watches it on the host, and updates its copy on the guest.
class NetworkBehaviour : public Listener {
 public:
  explicit NetworkBehaviour(NetworkObject& object) : _object(object) {}
  virtual void Sample() {}        // called on the host before each frame is sent, for values that change all the time
  virtual void Advance(float) {}  // called on the guest once per drawn frame, for values that change between messages

 protected:
  NetworkObject& Object() const { return _object; }
  bool IsHost() const;
  double Now() const;  // in real time

 private:
  friend class Member;
  NetworkObject& _object;
};

// A scene object that has the same number on both devices.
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
  // Throws Malformed if the object has no behaviour of this type.
  template <class T>
  T& Get() const {
    for (NetworkBehaviour* behaviour : _behaviours) {
      if (T* const found = dynamic_cast<T*>(behaviour)) return *found;
    }
    throw Malformed("an object of the wrong type");
  }
  uint32_t Number() const { return _number; }
  Stream& GetStream() const { return *_stream; }
  const std::vector<NetworkBehaviour*>& Behaviours() const { return _behaviours; }
  void Receive(Reader& reader);
  void WriteQueued();

 private:
  friend class Member;
  Stream* _stream = nullptr;
  uint32_t _number = 0;
  std::vector<NetworkBehaviour*> _behaviours;
  std::vector<Member*> _members;
  std::vector<Member*> _queued;
};

// A rate limit: allows bursts of `mostAtOnce` actions, and `perSecond` in the long run.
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

// The ordered stream of changes between the devices. Each frame is a list of entries: the number of an object, the
// number of one of its members, and a value.
class Stream final {
 public:
  Stream(Link& link, bool isHost) : _links{&link}, _isHost(isHost) {}
  void AddGuest(Link& link) { _links.push_back(&link); }  // for servers; all guests receive the same frames
  size_t Guests() const { return _links.size(); }
  size_t Sender() const { return _sender; }  // the index of the guest whose call is being carried out

  bool IsHost() const { return _isHost; }
  // Numbers follow the order of registration, which is the same on both devices.
  NetworkObject& Register(SceneObject& object);
  NetworkObject* Find(uint32_t number) const { return number < _objects.size() ? _objects[number] : nullptr; }
  const std::vector<NetworkObject*>& Objects() const { return _objects; }

  // Sends all changes since the last call. If there are none, an empty frame shows that this device is still running.
  void Flush();
  // Applies all frames that have arrived from `sender`: a guest's index on the host, and 0 for the host on a guest.
  // Returns false if there were none. Throws Malformed if a frame is invalid.
  bool Receive(size_t sender = 0);
  void Advance(float deltaTime);

  size_t BytesSent() const { return _bytesSent; }
  const Lies* lies = nullptr;  // only set in tests

 private:
  friend class Member;
  friend class NetworkObject;
  std::vector<Link*> _links;
  const bool _isHost;
  size_t _sender = 0;
  std::vector<NetworkObject*> _objects;
  std::vector<NetworkObject*> _queued;
  std::string _frame, _received;
  // Limits the changes that a guest accepts from the host. While sixty Zedovavudos fight, a host sends 2700 a second,
  // and after a stall the changes of ten seconds may arrive at once.
  Allowance _changeAllowance{50000, 5000};
  size_t _bytesSent = 0;
};

}  // namespace warfleet::network
