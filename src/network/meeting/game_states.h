// State that outlives the scenes of a match: the state of the game, who has won, and the players' characters. A match
// of two cruisers needs little of it; the rest is for game modes that have more to remember.
#pragma once

#include <map>
#include <set>

#include "network/match/stream.h"
#include "network/meeting/session_players.h"

namespace warfleet::network {

enum class GameState {
  MultiplayScreenScene,
  MatchmakingScreenScene,
  MatchmakingLoadingScene,
  MultiplayBattleScene,
  OnlineArena
};

// Only one state is active at a time: a state that starts replaces the previous one.
class GameStateBehaviour : public Component {
 public:
  // Returns whether this object survives scene changes. Such an object also stays when its state starts again.
  virtual bool Persists() const { return false; }
  virtual GameState ActiveState() const = 0;
  void OnStart() override;
};

enum class WinState { Invalid, Win, Loss };
struct PersistentGameState {
  network::WinState WinState = WinState::Invalid;
  void SetWinState(network::WinState winState) { WinState = winState; }
  void Reset() { WinState = WinState::Invalid; }
};

enum class LifeState { Alive, Fainted, Dead };
enum class CharacterTypeEnum { Cruiser };

// A value that the host sets and every guest receives.
template <class T>
class NetworkState : public NetworkBehaviour {
 public:
  explicit NetworkState(NetworkObject& object) : NetworkBehaviour(object), _value(*this, [](const T&) {}) {}
  const T& Value() const { return _value.Value(); }
  void Set(const T& value) { _value.Set(value); }

 private:
  NetVar<T> _value;
};
using NetworkLifeState = NetworkState<LifeState>;
using NetworkNameState = NetworkState<FixedPlayerName>;
using NetworkAvatarGuidState = NetworkState<NetworkGuid>;

struct DoorStateChangedEventMessage {
  bool IsDoorOpen = false;
};
struct LifeStateChangedEventMessage {
  LifeState NewLifeState = LifeState::Alive;
  CharacterTypeEnum CharacterType = CharacterTypeEnum::Cruiser;
  FixedPlayerName CharacterName;
};
void Put(Writer& writer, const LifeStateChangedEventMessage& message);
void Take(Reader& reader, LifeStateChangedEventMessage& message);

// Loads templates that a match needs in addition to those of every battle. Players can only meet if all of them have
// loaded the same ones.
using AssetGUID = std::string;  // a template's name
class DynamicPrefabLoadingUtilities {
 public:
  static constexpr int EmptyDynamicPrefabHash = -1;

  SceneObject& LoadDynamicPrefab(const AssetGUID& guid);
  void UnloadAndReleasePrefab(const AssetGUID& guid) { _loaded.erase(guid); }
  void UnloadAndReleaseAllDynamicPrefabs() { _loaded.clear(); }
  size_t LoadedPrefabCount() const { return _loaded.size(); }
  int HashOfDynamicPrefabGUIDs() const;  // doesn't depend on the order of loading, so devices can compare it

  void RecordThatClientHasLoadedAllPrefabs(uint64_t clientId);
  bool HasClientLoadedPrefab(uint64_t clientId, const AssetGUID& guid) const;

  std::string GenerateRequestPayload() const;        // from a guest to the host
  std::string GenerateDisconnectionPayload() const;  // for a guest who must load these templates first

 private:
  std::set<AssetGUID> _loaded;
  std::map<AssetGUID, std::set<uint64_t>> _clientsWith;
};

}  // namespace warfleet::network
