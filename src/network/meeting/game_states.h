// What stays the same between the scenes of a match: in which state the game is, who has won, and how the players'
// characters are. A match of two cruisers gets by without most of it; it is there for modes that have more to remember.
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

// One state is active at a time: the next one that starts takes the place of the last.
class GameStateBehaviour : public Component {
 public:
  virtual bool Persists() const { return false; }  // stays when its state begins once more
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
inline const char* NamesOf(LifeState) { return "Alive Fainted Dead"; }
enum class CharacterTypeEnum { Cruiser };
inline const char* NamesOf(CharacterTypeEnum) { return "Cruiser"; }

// Facts that the host settles and each guest knows.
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

// Templates that a match needs beyond those of every battle. Players can only meet when all of them have the same ones.
using AssetGUID = std::string;  // as templates are called
class DynamicPrefabLoadingUtilities {
 public:
  static constexpr int EmptyDynamicPrefabHash = -1;

  SceneObject& LoadDynamicPrefab(const AssetGUID& guid);
  void UnloadAndReleasePrefab(const AssetGUID& guid) { _loaded.erase(guid); }
  void UnloadAndReleaseAllDynamicPrefabs() { _loaded.clear(); }
  size_t LoadedPrefabCount() const { return _loaded.size(); }
  int HashOfDynamicPrefabGUIDs() const;  // the same on each device, in whatever order they were loaded

  void RecordThatClientHasLoadedAllPrefabs(uint64_t clientId);
  bool HasClientLoadedPrefab(uint64_t clientId, const AssetGUID& guid) const;

  std::string GenerateRequestPayload() const;        // of a guest, for his host
  std::string GenerateDisconnectionPayload() const;  // for a guest who has to load something first

 private:
  std::set<AssetGUID> _loaded;
  std::map<AssetGUID, std::set<uint64_t>> _clientsWith;
};

}  // namespace warfleet::network
