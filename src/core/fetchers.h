// Finds templates, sounds and pictures by their keys or addresses.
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

// A result that is available immediately, but can also be awaited.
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
  // Returns the shared template, not a copy. If it cannot be loaded, throws an exception that names its address.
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
  // Never throws and never returns null: if the sound doesn't exist, returns a silent clip.
  Ready<const AudioClip*> GetSoundAsync(const SoundKey& soundKey);
  static std::string CreateSoundPath(const SoundKey& soundKey);
};
using SoundFetcher = ISoundFetcher;

class SpriteFetcher final {
 public:
  Ready<const Picture*> GetSpriteAsync(std::string_view spritePath);
  Ready<std::vector<const Picture*>> GetMultiSpritesAsync(std::string_view spritePath);
};

// Finds the background picture of an arena by the number of its `Map`.
class PvPArenaBackgroundSpriteProvider final {
 public:
  explicit PvPArenaBackgroundSpriteProvider(SpriteFetcher& spriteFetcher) : _spriteFetcher(spriteFetcher) {}
  Ready<const Picture*> GetSpriteAsync(int map) { return _spriteFetcher.GetSpriteAsync(GetSpritePath(map)); }
  static std::string GetSpritePath(int map);

 private:
  SpriteFetcher& _spriteFetcher;
};

// Finds sky pictures by name, such as "Skybox4-Cold".
class MaterialFetcher final {
 public:
  Ready<const Picture*> GetMaterialAsync(std::string_view materialName);
};

}  // namespace warfleet
