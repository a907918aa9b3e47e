// A channel that reaches the other devices of a match.
#pragma once

#include "engine/base/log.h"
#include "network/match/stream.h"
#include "network/meeting/connection_status.h"
#include "network/meeting/message_channels.h"

namespace warfleet::network {

// The host publishes. Subscribers receive the message on the host's device and on each guest's.
template <class T>
class NetworkedMessageChannel final : public MessageChannel<T>, private NetworkBehaviour {
 public:
  explicit NetworkedMessageChannel(NetworkObject& object)
      : NetworkBehaviour(object), _toGuests(*this, [this](const T& message) { MessageChannel<T>::Publish(message); }) {}
  void Publish(const T& message) override {
    if (!IsHost()) return log::Error("Only a server can publish in a NetworkedMessageChannel");
    _toGuests.Send(message);
    MessageChannel<T>::Publish(message);
  }

 private:
  ClientCall<T> _toGuests;
};

// Reports that something has happened to a player's connection.
struct ConnectionEventMessage {
  network::ConnectStatus ConnectStatus = network::ConnectStatus::Undefined;
  FixedPlayerName PlayerName;
};
inline void Put(Writer& writer, const ConnectionEventMessage& message) {
  Put(writer, message.ConnectStatus);
  Put(writer, message.PlayerName);
}
inline void Take(Reader& reader, ConnectionEventMessage& message) {
  Take(reader, message.ConnectStatus);
  Take(reader, message.PlayerName);
}

}  // namespace warfleet::network
