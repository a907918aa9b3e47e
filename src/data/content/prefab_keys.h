// Typed keys of all templates. A key only stores the template's name, and the key's class determines the folder.
#pragma once

#include <functional>

#include "core/i_prefab_key.h"
#include "data/content/game_kinds.h"

namespace warfleet {
class Fields;
}

namespace warfleet::data {

// Keys are equal if their paths are, even if their classes differ. They are small and immutable: copy them freely.
class PrefabKey : public IPrefabKey {
 public:
  static constexpr const char* PREFABS_BASE_PATH = "Prefabs/BattleScene/";
  static constexpr char PATH_SEPARATOR = '/';

  std::string PrefabPath() const final { return PrefabPathPrefix() + _prefabName; }
  const std::string& PrefabName() const final { return _prefabName; }

  bool Equals(const IPrefabKey* other) const;
  size_t GetHashCode() const { return std::hash<std::string>()(PrefabPath()); }
  std::string ToString() const;  // for the log
  // Returns the name of the key's class in saved games, such as "Warfleet.Data.Models.PrefabKeys.HullKey".
  virtual std::string_view SavedClass() const = 0;

  void AddFields(Fields& fields);

 protected:
  explicit PrefabKey(std::string prefabName) : _prefabName(std::move(prefabName)) {}
  virtual std::string PrefabPathPrefix() const { return PREFABS_BASE_PATH; }

 private:
  std::string _prefabName;
};

inline bool operator==(const PrefabKey& a, const PrefabKey& b) { return a.Equals(&b); }

// Use this only for maps that are never iterated, because the order of their entries is undefined.
struct PrefabKeyHash {
  size_t operator()(const PrefabKey& key) const { return key.GetHashCode(); }
};

enum class BuildableType { Building, Unit };

class BuildableKey : public PrefabKey {
 public:
  static constexpr const char* BUILDABLES_FOLDER_NAME = "Buildables";
  void AddFields(Fields& fields);

 protected:
  BuildableKey(std::string prefabName, BuildableType buildableType)
      : PrefabKey(std::move(prefabName)), _buildableType(buildableType) {}
  std::string PrefabPathPrefix() const override;

 private:
  BuildableType _buildableType;
};

class BuildingKey final : public BuildableKey {
 public:
  BuildingKey() : BuildingKey(BuildingCategory{}, "") {}
  BuildingKey(BuildingCategory category, std::string prefabFileName)
      : BuildableKey(std::move(prefabFileName), BuildableType::Building), _buildingCategory(category) {}
  BuildingCategory GetBuildingCategory() const { return _buildingCategory; }
  static constexpr std::string_view SavedName = "Warfleet.Data.Models.PrefabKeys.BuildingKey";
  std::string_view SavedClass() const override { return SavedName; }
  void AddFields(Fields& fields);

 private:
  std::string PrefabPathPrefix() const override;
  BuildingCategory _buildingCategory;
};

class UnitKey final : public BuildableKey {
 public:
  UnitKey() : UnitKey(UnitCategory{}, "") {}
  UnitKey(UnitCategory category, std::string prefabFileName)
      : BuildableKey(std::move(prefabFileName), BuildableType::Unit), _unitCategory(category) {}
  UnitCategory GetUnitCategory() const { return _unitCategory; }
  static constexpr std::string_view SavedName = "Warfleet.Data.Models.PrefabKeys.UnitKey";
  std::string_view SavedClass() const override { return SavedName; }
  void AddFields(Fields& fields);

 private:
  std::string PrefabPathPrefix() const override;
  UnitCategory _unitCategory;
};

// Defines a class of keys that differs from the others only in its folder.
#define WARFLEET_KEY(Kind, folder)                                                                    \
  class Kind final : public PrefabKey {                                                               \
   public:                                                                                            \
    Kind() : Kind("") {}                                                                              \
    explicit Kind(std::string prefabName) : PrefabKey(std::move(prefabName)) {}                       \
    static constexpr std::string_view SavedName = "Warfleet.Data.Models.PrefabKeys." #Kind;           \
    std::string_view SavedClass() const override { return SavedName; }                                \
                                                                                                      \
   private:                                                                                           \
    std::string PrefabPathPrefix() const override { return std::string(PREFABS_BASE_PATH) + folder; } \
  }
WARFLEET_KEY(HullKey, "Hulls/");
WARFLEET_KEY(CaptainExoKey, "CaptainExos/");
WARFLEET_KEY(HeckleKey, "Heckles/");
WARFLEET_KEY(BodykitKey, "Bodykits/");
WARFLEET_KEY(VariantKey, "Variants/");
WARFLEET_KEY(EffectKey, "Effects/");
WARFLEET_KEY(ExplosionKey, "Effects/Explosions/");
WARFLEET_KEY(ProjectileKey, "Projectiles/");
WARFLEET_KEY(ShipDeathKey, "Buildables/Units/Naval/ShipDeaths/");
WARFLEET_KEY(UIKey, "UI/");
#undef WARFLEET_KEY

// For the few templates whose folder has no key class of its own.
class GenericKey final : public PrefabKey {
 public:
  GenericKey(std::string prefabFileName, std::string prefabPath)
      : PrefabKey(std::move(prefabFileName)), _prefabPath(std::move(prefabPath)) {}
  std::string_view SavedClass() const override { return "Warfleet.Data.Models.PrefabKeys.GenericKey"; }

 private:
  std::string PrefabPathPrefix() const override { return PREFABS_BASE_PATH + _prefabPath + PATH_SEPARATOR; }
  std::string _prefabPath;
};

// Key of the template that arranges the clouds, mist and islands behind a battle.
class LevelBackgroundImageStatsKey final : public PrefabKey {
 public:
  explicit LevelBackgroundImageStatsKey(int levelNum)
      : PrefabKey("BackgroundStatsLevel (" + std::to_string(levelNum) + ") Variant") {}
  std::string_view SavedClass() const override {
    return "Warfleet.Data.Models.PrefabKeys.LevelBackgroundImageStatsKey";
  }

 private:
  std::string PrefabPathPrefix() const override { return std::string(PREFABS_BASE_PATH) + "Clouds/Background/"; }
};

class SideQuestBackgroundImageStatsKey final : public PrefabKey {
 public:
  explicit SideQuestBackgroundImageStatsKey(int levelNum)
      : PrefabKey("BackgroundStatsSideQuest (" + std::to_string(levelNum) + ") Variant") {}
  std::string_view SavedClass() const override {
    return "Warfleet.Data.Models.PrefabKeys.SideQuestBackgroundImageStatsKey";
  }

 private:
  std::string PrefabPathPrefix() const override { return std::string(PREFABS_BASE_PATH) + "Clouds/Background/"; }
};

// Key of the template with the captains' trash talk before a battle.
class LevelTrashTalkKey final : public PrefabKey {
 public:
  LevelTrashTalkKey(int levelNum, bool isSideQuest)
      : PrefabKey((isSideQuest ? "SideQuestTrashTalkData (" : "TrashTalkData (") + std::to_string(levelNum) +
                  ") Variant") {}
  std::string_view SavedClass() const override { return "Warfleet.Data.Models.PrefabKeys.LevelTrashTalkKey"; }

 private:
  std::string PrefabPathPrefix() const override { return "Prefabs/ScreensScene/TrashScreen/"; }
};

}  // namespace warfleet::data
