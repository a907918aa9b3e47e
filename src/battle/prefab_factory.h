// Copies templates into a battle and sets each copy up, once.
#pragma once

#include <unordered_map>

#include "battle/factories.h"

namespace warfleet {
class ILocTable;
class IPrefabFetcher;
}  // namespace warfleet

namespace warfleet::battle {

class PrefabFactory final : public IPrefabFactory {
 public:
  PrefabFactory(Scene& scene, IPrefabFetcher& prefabFetcher, const ILocTable& commonStrings)
      : _scene(scene), _prefabFetcher(prefabFetcher), _commonStrings(commonStrings) {}

  const IBuildableWrapper<IBuilding>& GetBuildingWrapperPrefab(const IPrefabKey& key) override;
  IBuilding& CreateBuilding(const IBuildableWrapper<IBuilding>& wrapper, IUIManager& uiManager, IFactoryProvider& factoryProvider) override;
  const IBuildableWrapper<IUnit>& GetUnitWrapperPrefab(const IPrefabKey& key) override;
  IUnit& CreateUnit(const IBuildableWrapper<IUnit>& wrapper, IUIManager& uiManager, IFactoryProvider& factoryProvider) override;
  const Cruiser& GetCruiserPrefab(const IPrefabKey& key) override;
  Cruiser& CreateCruiser(const Cruiser& prefab) override;
  SceneObject& Create(const IPrefabKey& key) override;
  SceneObject& Prefab(const IPrefabKey& key) override;

 private:
  SceneObject& CreateBuildable(const SceneObject& prefab, IUIManager& uiManager, IFactoryProvider& factoryProvider);
  Scene& _scene;
  IPrefabFetcher& _prefabFetcher;
  const ILocTable& _commonStrings;
  std::unordered_map<std::string, SceneObject*> _prefabs;  // those that this battle has set up
};

}  // namespace warfleet::battle
