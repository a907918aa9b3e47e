// The road from keys and addresses to templates, sounds and pictures.
#pragma once

#include <coroutine>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "core/sound_keys.h"
#include "engine/component_type.h"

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

  bool await_ready() const { return true; }
  void await_suspend(std::coroutine_handle<>) const {}
  T await_resume() const { return _value; }

 private:
  T _value;
};

class IPrefabFetcher {
 public:
  virtual ~IPrefabFetcher() = default;
  // The shared template; throws with its address when it cannot be had.
  virtual SceneObject& GetPrefab(const IPrefabKey& prefabKey) = 0;

  template <class TPrefab>
  Ready<TPrefab*> GetPrefabAsync(const IPrefabKey& prefabKey) {
    SceneObject& root = GetPrefab(prefabKey);
    if (TPrefab* const prefab = root.Find<TPrefab>()) return prefab;
    throw std::invalid_argument(LacksComponent(prefabKey, detail::ClassName<TPrefab>()));
  }

 private:
  static std::string LacksComponent(const IPrefabKey& prefabKey, std::string_view type);
};

class PrefabFetcher final : public IPrefabFetcher {
 public:
  SceneObject& GetPrefab(const IPrefabKey& prefabKey) override;
  static std::string AddressOf(const IPrefabKey& prefabKey);
};

class ISoundFetcher {
 public:
  virtual ~ISoundFetcher() = default;
  // Never fails and never gives null: a sound that does not exist is a silent clip.
  virtual Ready<const AudioClip*> GetSoundAsync(const SoundKey& soundKey) = 0;
};

class SoundFetcher final : public ISoundFetcher {
 public:
  Ready<const AudioClip*> GetSoundAsync(const SoundKey& soundKey) override;
  static std::string CreateSoundPath(const SoundKey& soundKey);
};

class ISpriteFetcher {
 public:
  virtual ~ISpriteFetcher() = default;
  virtual Ready<const Picture*> GetSpriteAsync(std::string_view spritePath) = 0;
  virtual Ready<std::vector<const Picture*>> GetMultiSpritesAsync(std::string_view spritePath) = 0;
};

class SpriteFetcher final : public ISpriteFetcher {
 public:
  Ready<const Picture*> GetSpriteAsync(std::string_view spritePath) override;
  Ready<std::vector<const Picture*>> GetMultiSpritesAsync(std::string_view spritePath) override;
};

// The background of each arena, by the number of its map.
class IPvPArenaBackgroundSpriteProvider {
 public:
  virtual ~IPvPArenaBackgroundSpriteProvider() = default;
  virtual Ready<const Picture*> GetSpriteAsync(int map) = 0;
};

class PvPArenaBackgroundSpriteProvider final : public IPvPArenaBackgroundSpriteProvider {
 public:
  explicit PvPArenaBackgroundSpriteProvider(ISpriteFetcher& spriteFetcher) : _spriteFetcher(spriteFetcher) {}
  Ready<const Picture*> GetSpriteAsync(int map) override { return _spriteFetcher.GetSpriteAsync(GetSpritePath(map)); }
  static std::string GetSpritePath(int map);

 private:
  ISpriteFetcher& _spriteFetcher;
};

// Skies: "Skybox4-Cold".
class IMaterialFetcher {
 public:
  virtual ~IMaterialFetcher() = default;
  virtual Ready<const Picture*> GetMaterialAsync(std::string_view materialName) = 0;
};

class MaterialFetcher final : public IMaterialFetcher {
 public:
  Ready<const Picture*> GetMaterialAsync(std::string_view materialName) override;
};

}  // namespace warfleet
