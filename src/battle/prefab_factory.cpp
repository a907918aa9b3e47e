/*
 * Turns keys into templates through the cache, and templates into objects by cloning them into the
 * scene. For buildings, units and cruisers this takes two calls: the caller gets the template's
 * component by key, then passes it to the matching Create method, which clones the object that the
 * component belongs to. Create does both at once for other objects.
 */
#include "battle/prefab_factory.h"

#include "battle/buildables/buildable.h"
#include "battle/buildables/variants.h"
#include "battle/hulls/bodykits.h"
#include "battle/hulls/cruiser.h"
#include "core/prefab.h"
#include "data/content/captain_exo.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"

namespace warfleet::battle {

// What a new object creates must last as long as the scene, so it isn't allocated in the caller's arena. That also
// holds for CreateBuildable.
SceneObject& PrefabFactory::Create(const IPrefabKey& key) {
  // Is in force before Prefab is called, because Prefab may have to load a template that the cache
  // lacks.
  const Scene::MakingIn untilReturn(_scene, _scene.GetArena());
  const SceneObject& prefab = Prefab(key);
  SceneObject& object = Templates::Clone(prefab, _scene);
  // An object without an IPrefab on its root is valid here and gets no initialisation.
  if (IPrefab* const root = object.Find<IPrefab>()) root->StaticInitialise(_commonStrings);
  // Raised last, so that listeners receive an initialised object, together with the template it
  // came from.
  _objectMade.Raise({object, prefab});
  return object;
}

// Shared by CreateBuilding and CreateUnit. Unlike Create, it requires an IPrefab on the root and a
// Buildable on the root or below it, and activates the clone before initialising it.
SceneObject& PrefabFactory::CreateBuildable(const SceneObject& prefab, IUIManager& uiManager,
                                            IFactoryProvider& factoryProvider) {
  const Scene::MakingIn untilReturn(_scene, _scene.GetArena());
  SceneObject& object = Templates::Clone(prefab, _scene);
  object.SetActive(true);
  object.Get<IPrefab>().StaticInitialise(_commonStrings);
  object.GetBelow<Buildable>().Initialise(uiManager, factoryProvider);
  _objectMade.Raise({object, prefab});
  return object;
}

const IBuildableWrapper<IBuilding>& PrefabFactory::GetBuildingWrapperPrefab(const IPrefabKey& key) {
  return Prefab(key).Get<IBuildableWrapper<IBuilding>>();
}

IBuilding& PrefabFactory::CreateBuilding(const IBuildableWrapper<IBuilding>& wrapper, IUIManager& uiManager,
                                         IFactoryProvider& factoryProvider) {
  SceneObject& object = CreateBuildable(wrapper.GameObject(), uiManager, factoryProvider);
  return object.Get<IBuildableWrapper<IBuilding>>().Buildable();
}

const IBuildableWrapper<IUnit>& PrefabFactory::GetUnitWrapperPrefab(const IPrefabKey& key) {
  return Prefab(key).Get<IBuildableWrapper<IUnit>>();
}

IUnit& PrefabFactory::CreateUnit(const IBuildableWrapper<IUnit>& wrapper, IUIManager& uiManager,
                                 IFactoryProvider& factoryProvider) {
  return CreateBuildable(wrapper.GameObject(), uiManager, factoryProvider).Get<IBuildableWrapper<IUnit>>().Buildable();
}

const Cruiser& PrefabFactory::GetCruiserPrefab(const IPrefabKey& key) { return Prefab(key).Get<Cruiser>(); }

// Raises no ObjectMade event, so listeners to that event don't hear of cruisers.
Cruiser& PrefabFactory::CreateCruiser(const Cruiser& prefab) {
  Cruiser& cruiser = Templates::Clone(prefab.GameObject(), _scene).Get<Cruiser>();
  cruiser.GameObject().SetActive(true);
  cruiser.StaticInitialise(_commonStrings);
  return cruiser;
}

// This getter and the two below belong to the interface and rely on its virtual Prefab, so a
// factory that overrides Prefab gets them without further code.
const CaptainExo& IPrefabFactory::GetCaptainExo(const IPrefabKey& captainKey) {
  return Prefab(captainKey).Get<CaptainExo>();
}
const Bodykit& IPrefabFactory::GetBodykit(const IPrefabKey& bodykitKey) { return Prefab(bodykitKey).Get<Bodykit>(); }
const VariantPrefab& IPrefabFactory::GetVariant(const IPrefabKey& variantKey) {
  return Prefab(variantKey).Get<VariantPrefab>();
}

}  // namespace warfleet::battle
