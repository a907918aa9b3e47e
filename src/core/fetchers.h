// The road from keys and addresses to templates, sounds and pictures.
#pragma once

#include <coroutine>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "core/sound_keys.h"
#include "engine/objects/component_type.h"

namespace warfleet {

class AudioClip;
class IPrefabKey;
class Picture;

// An answer that is there at once, also for those who would wait for it.
template <class T>
class Ready {
 public:
  Ready(T value) : _value(std::move(value)) {}
  operator const T&() const { return _value; }
  const T& operator->() const { return _value; }
  auto& operator*() const { return *_value; }

  bool await_ready() const { return true; }
  void await_suspend(std::coroutine_handle<>) const {}
  T await_resume() const { return _value; }

 private:
  T _value;
};

class IPrefabFetcher final {
 public:
  // The shared template; throws with its address when it cannot be had.
  SceneObject& GetPrefab(const IPrefabKey& prefabKey);
  static std::string AddressOf(const IPrefabKey& prefabKey);

  template <class TPrefab>
  Ready<TPrefab*> GetPrefabAsync(const IPrefabKey& prefabKey) {
    SceneObject& root = GetPrefab(prefabKey);
    if (TPrefab* const prefab = root.Find<TPrefab>()) return prefab;
    throw std::invalid_argument(LacksComponent(prefabKey, detail::ClassName<TPrefab>()));
  }

 private:
  static std::string LacksComponent(const IPrefabKey& prefabKey, std::string_view type);
};
using PrefabFetcher = IPrefabFetcher;

class ISoundFetcher final {
 public:
  // Never fails and never gives null: a sound that does not exist is a silent clip.
  Ready<const AudioClip*> GetSoundAsync(const SoundKey& soundKey);
  static std::string CreateSoundPath(const SoundKey& soundKey);
};
using SoundFetcher = ISoundFetcher;

class SpriteFetcher final {
 public:
  Ready<const Picture*> GetSpriteAsync(std::string_view spritePath);
  Ready<std::vector<const Picture*>> GetMultiSpritesAsync(std::string_view spritePath);
};

// The background of each arena, by the number of its map.
class PvPArenaBackgroundSpriteProvider final {
 public:
  explicit PvPArenaBackgroundSpriteProvider(SpriteFetcher& spriteFetcher) : _spriteFetcher(spriteFetcher) {}
  Ready<const Picture*> GetSpriteAsync(int map) { return _spriteFetcher.GetSpriteAsync(GetSpritePath(map)); }
  static std::string GetSpritePath(int map);

 private:
  SpriteFetcher& _spriteFetcher;
};

// Skies: "Skybox4-Cold".
class MaterialFetcher final {
 public:
  Ready<const Picture*> GetMaterialAsync(std::string_view materialName);
};

}  // namespace warfleet
