// Creates battle objects by cloning their templates, and initialises them.
#pragma once

#include "battle/factories.h"
#include "core/prefab_cache.h"

namespace warfleet::battle {

class PrefabFactory final : public IPrefabFactory {
 public:
  PrefabFactory(Scene& scene, IPrefabFetcher& prefabFetcher, const ILocTable& commonStrings)
      : _scene(scene), _prefabCache(prefabFetcher, commonStrings), _commonStrings(commonStrings) {}

  // The cache can be filled before the battle begins. Templates that are missing from it are loaded on first use.
  warfleet::PrefabCache& PrefabCache() { return _prefabCache; }

  const IBuildableWrapper<IBuilding>& GetBuildingWrapperPrefab(const IPrefabKey& key) override;
  IBuilding& CreateBuilding(const IBuildableWrapper<IBuilding>& wrapper, IUIManager& uiManager,
                            IFactoryProvider& factoryProvider) override;
  const IBuildableWrapper<IUnit>& GetUnitWrapperPrefab(const IPrefabKey& key) override;
  IUnit& CreateUnit(const IBuildableWrapper<IUnit>& wrapper, IUIManager& uiManager,
                    IFactoryProvider& factoryProvider) override;
  const Cruiser& GetCruiserPrefab(const IPrefabKey& key) override;
  Cruiser& CreateCruiser(const Cruiser& prefab) override;
  SceneObject& Create(const IPrefabKey& key) override;
  SceneObject& Prefab(const IPrefabKey& key) override { return _prefabCache.GetPrefab(key); }
  const Event<ObjectMadeEventArgs>& ObjectMade() const override { return _objectMade; }

 private:
  SceneObject& CreateBuildable(const SceneObject& prefab, IUIManager& uiManager, IFactoryProvider& factoryProvider);
  Scene& _scene;
  warfleet::PrefabCache _prefabCache;
  const ILocTable& _commonStrings;
  Event<ObjectMadeEventArgs> _objectMade;
};

}  // namespace warfleet::battle
