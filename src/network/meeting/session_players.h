// The players of a match, as each device stores them.
#pragma once

#include "core/observable.h"
#include "engine/base/maths.h"
#include "network/match/message.h"
#include "network/meeting/connection_methods.h"

namespace warfleet::network {

// A 128-bit identifier that is sent between devices.
struct NetworkGuid {
  uint64_t FirstHalf = 0, SecondHalf = 0;
  bool operator==(const NetworkGuid&) const = default;
};
std::optional<NetworkGuid> ToNetworkGuid(std::string_view id);  // from "01234567-89ab-cdef-0123-456789abcdef"
std::string ToGuid(const NetworkGuid& networkId);
void Put(Writer& writer, const NetworkGuid& id);
void Take(Reader& reader, NetworkGuid& id);

// An observable list without duplicates.
template <class T>
class RuntimeCollection : public ObservableCollection<T> {
 public:
  void Add(T item) {
    if (!this->Contains(item)) ObservableCollection<T>::Add(std::move(item));
  }
};

class PersistentPlayerRuntimeCollection final : public RuntimeCollection<PersistentPlayer> {
 public:
  const PersistentPlayer* TryGetPlayer(uint64_t clientId) const;
};

// What a host would remember of a player who may rejoin. Not used yet, because players can't return to a match that
// they have left.
struct SessionPlayerData {
  uint64_t ClientID = 0;
  std::string PlayerName;
  NetworkGuid AvatarNetworkGuid;
  int CurrentHitPoints = 0;
  bool IsConnected = false;
  bool HasCharacterSpawned = false;
  int PlayerNumber = -1;
  Vector2 PlayerPosition;
  float PlayerRotation = 0;
  void Reinitialize() { HasCharacterSpawned = false; }  // for the next match
};

}  // namespace warfleet::network
