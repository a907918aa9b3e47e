/*
 * Swaps the active game state when another one starts, writes and reads life-state messages, and
 * tracks the additional templates that are loaded. The set of loaded names feeds both payloads, as
 * a hash in the request and as a list in the disconnection message; a separate map remembers which
 * client has which template.
 */
#include "network/meeting/game_states.h"

#include <nlohmann/json.hpp>

#include "engine/objects/scenes.h"
#include "engine/objects/templates.h"

namespace warfleet::network {

static Ref<GameStateBehaviour> s_active;

// If the same persistent state is already active, the new object removes itself and the old one
// stays. Otherwise the old object goes and this one takes over.
void GameStateBehaviour::OnStart() {
  GameStateBehaviour* const last = s_active.Get();
  if (last && last != this) {
    if (last->Persists() && last->ActiveState() == ActiveState()) return GameObject().Remove();
    last->GameObject().Remove();
  }
  s_active = this;
  if (Persists()) Scenes::Current().Keep(GameObject());
}

void Put(Writer& writer, const LifeStateChangedEventMessage& message) {
  Put(writer, message.NewLifeState);
  Put(writer, message.CharacterType);
  Put(writer, message.CharacterName);
}

// Must read the fields in the order in which Put() writes them.
void Take(Reader& reader, LifeStateChangedEventMessage& message) {
  Take(reader, message.NewLifeState);
  Take(reader, message.CharacterType);
  Take(reader, message.CharacterName);
}

SceneObject& DynamicPrefabLoadingUtilities::LoadDynamicPrefab(const AssetGUID& guid) {
  SceneObject& prefab = Templates::Load(guid);
  _loaded.insert(guid);
  return prefab;
}

// Unsigned arithmetic lets an overflow wrap around. With "ab" as the only name, the inner loop
// gives 97 * 31 + 98 = 3105, and the result is 17 * 31 + 3105 = 3632.
int DynamicPrefabLoadingUtilities::HashOfDynamicPrefabGUIDs() const {
  constexpr uint32_t seed = 17, multiplier = 31;
  if (_loaded.empty()) return EmptyDynamicPrefabHash;
  uint32_t hash = seed;
  for (const AssetGUID& guid : _loaded) {
    uint32_t hashOfGuid = 0;
    for (const char letter : guid) hashOfGuid = hashOfGuid * multiplier + static_cast<uint8_t>(letter);
    hash = hash * multiplier + hashOfGuid;
  }
  return static_cast<int>(hash);
}

void DynamicPrefabLoadingUtilities::RecordThatClientHasLoadedAllPrefabs(uint64_t clientId) {
  for (const AssetGUID& guid : _loaded) _clientsWith[guid].insert(clientId);
}

bool DynamicPrefabLoadingUtilities::HasClientLoadedPrefab(uint64_t clientId, const AssetGUID& guid) const {
  const auto found = _clientsWith.find(guid);
  return found != _clientsWith.end() && found->second.contains(clientId);
}

std::string DynamicPrefabLoadingUtilities::GenerateRequestPayload() const {
  return nlohmann::json{{"hashOfDynamicPrefabGUIDs", HashOfDynamicPrefabGUIDs()}}.dump();
}

std::string DynamicPrefabLoadingUtilities::GenerateDisconnectionPayload() const {
  constexpr int clientNeedsToPreload = 1;
  // The ordered type keeps "reason" ahead of "guids"; the plain json type would sort the keys.
  return nlohmann::ordered_json{{"reason", clientNeedsToPreload}, {"guids", _loaded}}.dump();
}

}  // namespace warfleet::network
