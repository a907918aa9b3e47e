/*
 * Turns keys and names into asset addresses under one root folder and looks the assets up there. A
 * template, sprite or material that can't be found ends in std::invalid_argument, whereas a
 * missing sound yields a silent clip, so a battle goes on without it. Results come back as Ready,
 * which already holds its value: the lookup and any exception happen inside the call, not at a
 * later co_await.
 */
#include "core/fetchers.h"

#include "core/i_prefab_key.h"
#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/files/audio_clip.h"
#include "engine/files/picture.h"
#include "engine/objects/templates.h"

namespace warfleet {

static const std::string Root = "Assets/Resources_moved/";

std::string IPrefabFetcher::AddressOf(const IPrefabKey& prefabKey) { return Root + prefabKey.PrefabPath() + ".prefab"; }

std::string IPrefabFetcher::LacksComponent(const IPrefabKey& prefabKey, std::string_view type) {
  return "There is no " + std::string(type) + " on the prefab: " + AddressOf(prefabKey);
}

SceneObject& IPrefabFetcher::GetPrefab(const IPrefabKey& prefabKey) {
  const std::string address = AddressOf(prefabKey);
  try {
    return Templates::Load(address);
  } catch (const std::exception& fault) {
    // The log entry is only for templates that exist but fail to load. For a missing one, the
    // address in the exception says enough.
    if (Templates::Exists(address)) log::Exception(fault);  // unlike the exception below, names the faulty line
    throw std::invalid_argument("Failed to retrieve prefab: " + address);
  }
}

static void WriteSoundPath(const SoundKey& soundKey, std::string& path) {
  // Assigning first and then appending lets the string keep its capacity, which is what makes the
  // reused buffer in GetSoundAsync worthwhile. The path gets no file extension.
  path = Root;
  path += "Sounds/";
  path += NameOf(soundKey.Type());
  path += '/';
  path += soundKey.Name();
}

std::string ISoundFetcher::CreateSoundPath(const SoundKey& soundKey) {
  std::string path;
  WriteSoundPath(soundKey, path);
  return path;
}

Ready<const AudioClip*> ISoundFetcher::GetSoundAsync(const SoundKey& soundKey) {
  // Static, because the caller receives a pointer to it that must stay valid after the return.
  static const AudioClip silence{.name = "", .lengthInS = 0, .isStandIn = true};
  static std::string address;  // static to reuse its memory, since battles play many sounds
  WriteSoundPath(soundKey, address);
  return clips::Exists(address) ? clips::Find(address) : &silence;
}

Ready<const Picture*> SpriteFetcher::GetSpriteAsync(std::string_view spritePath) {
  // The path is used as it stands, so callers pass the full address including the root folder and
  // ".png", as GetSpritePath builds it.
  if (!pictures::Exists(spritePath))
    throw std::invalid_argument("Failed to retrieve sprite for path: " + std::string(spritePath));
  return pictures::Find(spritePath);
}

Ready<std::vector<const Picture*>> SpriteFetcher::GetMultiSpritesAsync(std::string_view spritePath) {
  std::vector<const Picture*> sprites = pictures::Sheet(spritePath);
  if (sprites.empty()) throw std::invalid_argument("Failed to retrieve sprites for path: " + std::string(spritePath));
  return sprites;
}

std::string PvPArenaBackgroundSpriteProvider::GetSpritePath(int map) {
  static constexpr const char* names[] = {"Wreckyards", "Oz",  "FightClub",   "UACBattleNight", "NuclearDome",
                                          "UACArena",   "Rio", "UACUltimate", "MercenaryOne"};
  // The position in the list is the map's number, so reordering the names changes which picture a
  // map gets. Valid numbers are 0 to 8: map 1 gives "PvPBackgroundOz.png", while -1 and 9 throw
  // before the array is read.
  if (map < 0 || map >= static_cast<int>(std::size(names)))
    throw std::invalid_argument("Unknown map " + std::to_string(map));
  return Root + "Sprites/Skies/Backgrounds/PvPBackground" + names[map] + ".png";
}

Ready<const Picture*> MaterialFetcher::GetMaterialAsync(std::string_view materialName) {
  const std::string picture = Root + "Sprites/Skies/" + std::string(materialName) + ".png";
  if (!pictures::Exists(picture))
    throw std::invalid_argument("Failed to retrieve material: " + std::string(materialName));
  return pictures::Find(picture);
}

}  // namespace warfleet
