/*
 * Turns changes to members into entries of one shared frame, and received entries back into calls
 * on the members with the same numbers. Changed variables wait in two levels of queues, objects in
 * the stream and members in each object, until Flush() or a call of the same object writes them.
 * Calls go into the frame at once, so they keep their order.
 */
#include "network/match/stream.h"

#include "engine/objects/component_type.h"

namespace warfleet::network {

Member::Member(NetworkBehaviour& owner, From from) : _owner(owner), _from(from) {
  std::vector<Member*>& members = owner._object._members;
  // Numbers must fit into a byte: 256 members get 0 to 255, and the next one throws.
  if (members.size() > std::numeric_limits<uint8_t>::max())
    throw std::length_error("an object has too many variables and calls");
  _number = static_cast<uint8_t>(members.size());
  members.push_back(this);
}

NetworkObject& Member::Object() const { return _owner._object; }

void Member::QueueForSending() {
  // A variable that is set twice before it is written has one entry, with the later value.
  if (std::exchange(_isQueued, true)) return;
  NetworkObject& object = Object();
  // If a call has emptied the object's queue since, the object is added again. Flush() then finds
  // nothing left to write the second time.
  if (object._queued.empty()) object._stream->_queued.push_back(&object);
  object._queued.push_back(this);
}

// Writes which member the value belongs to, and returns a writer for the value. Tests falsify only the value.
Writer Member::BeginValue() {
  const NetworkObject& object = Object();
  Writer writer(object._stream->_frame);
  writer.Number(object._number);
  writer.Byte(_number);
  return Writer(object._stream->_frame, object._stream->lies);
}

// Writes the object's changed variables first, because the call may depend on them.
Writer Member::BeginCall() {
  Object().WriteQueued();
  return BeginValue();
}

bool NetworkBehaviour::IsHost() const { return _object.GetStream().IsHost(); }
double NetworkBehaviour::Now() const { return _object.GetScene().GetClock().UnscaledTime(); }

void NetworkObject::WriteQueued() {
  for (Member* member : _queued) {
    Writer writer = member->BeginValue();
    member->WriteValue(writer);
    member->_isQueued = false;
  }
  _queued.clear();
}

void NetworkObject::Receive(Reader& reader) {
  Member& member = *_members[reader.NumberBelow(_members.size())];
  // Variables are always From::Host, so a guest can't set one on the host.
  const Member::From sender = _stream->IsHost() ? Member::From::Guest : Member::From::Host;
  if (member._from != sender) throw Malformed("a call that the sender may not make");
  try {
    member.Receive(reader);
  } catch (const std::exception& exception) {
    throw Malformed(GameObject().name + ", member " + std::to_string(member._number) + ": " + exception.what());
  }
}

NetworkObject& Stream::Register(SceneObject& sceneObject) {
  NetworkObject& object = sceneObject.Add<NetworkObject>();
  // The number is the object's index in `_objects`, which Receive() uses to find it.
  object.Initialise(*this, static_cast<uint32_t>(_objects.size()));
  _objects.push_back(&object);
  return object;
}

void Stream::Flush() {
  if (_isHost) {
    // By index, because sampling may create new objects.
    for (size_t i = 0; i < _objects.size(); ++i) {
      // Sampling comes before the queues are written, so that new values still go into this frame.
      for (NetworkBehaviour* behaviour : _objects[i]->Behaviours()) behaviour->Sample();
    }
  }
  for (NetworkObject* object : _queued) object->WriteQueued();  // into _frame, which may already hold calls
  _queued.clear();
  _bytesSent += _frame.size();
  for (Link* link : _links) link->Send(_frame);
  _frame.clear();
}

void Stream::Advance(float deltaTime) {
  for (size_t i = 0; i < _objects.size(); ++i) {
    for (NetworkBehaviour* behaviour : _objects[i]->Behaviours()) behaviour->Advance(deltaTime);
  }
}

bool Stream::Receive(size_t sender) {
  bool hasCome = false;
  // Set before any entry is applied, because handlers may ask for Sender().
  _sender = sender;
  while (_links[sender]->Receive(_received)) {
    hasCome = true;
    Reader reader(_received);
    while (!reader.IsAtEnd()) {
      NetworkObject& object = *_objects[reader.NumberBelow(_objects.size())];
      // A host limits its guests' orders instead.
      if (!_isHost && !_changeAllowance.Take(object.GetScene().GetClock().UnscaledTime()))
        throw Malformed("too many changes in a short time");
      object.Receive(reader);
    }
  }
  return hasCome;
}

}  // namespace warfleet::network
