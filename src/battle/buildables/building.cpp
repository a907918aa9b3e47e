/*
 * Sets up buildings in two stages and lets a launcher own a satellite. Static initialisation
 * derives values that don't depend on a slot: the touch area, the slot specification, the puzzle
 * root point and the texts. Activation then ties the building to a slot and a double-click
 * handler, and construction starts after that, since showing it may read the slot. Most overrides
 * run the base class step first and add their own part to its result.
 */
#include "battle/buildables/building.h"

#include "battle/buildables/health_bar.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/i_ui_manager.h"
#include "core/i_loc_table.h"
#include "core/i_sound_players.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<BuildingWrapper, BuildingTouchArea> registered;

template <>
void BuildableWrapper<IBuilding>::StaticInitialise(const ILocTable& commonStrings) {
  GameObject().GetBelow<Building>().StaticInitialise(GameObject(), GameObject().GetBelow<HealthBarController>(),
                                                     commonStrings);
}

void Building::AddFields(Fields& fields) {
  Buildable::AddFields(fields);
  fields.Add("touchArea", touchArea).Child("TouchArea");
  fields.Add("placementSound", placementSound);
  fields.Add("function", function);
  fields.Add("preferCruiserFront", preferCruiserFront);
  fields.Add("slotType", slotType);
  fields.Add("category", category);
  fields.Add("targetValue", targetValue);
  fields.Add("isBoostable", isBoostable);
}

// The touch area includes the body, because the body's own collider is disabled while the building is only a plan.
static Bounds FindTouchBounds(const Building& building) {
  Bounds touchBounds = building.Area();
  const Bounds body = building.GameObject().Get<Collider>().WorldBounds();
  // Collider bounds are in world space, while the touch area is relative to the building. For a
  // building at x = 10, a body from 8 to 11 widens the area to cover at least -2 to 1.
  touchBounds.Include(body.min - building.Position());
  touchBounds.Include(body.max - building.Position());
  return touchBounds;
}

void Building::StaticInitialise(SceneObject& parent, HealthBarController& healthBar, const ILocTable& commonStrings) {
  Buildable::StaticInitialise(parent, healthBar, commonStrings);
  const Bounds touchBounds = FindTouchBounds(*this);
  touchArea->size = touchBounds.Size();
  touchArea->offset = touchBounds.Centre();

  _slotSpecification = {slotType, function, preferCruiserFront};
  const SceneObject* const puzzleRoot = GameObject().FindChild("PuzzleRootPoint");
  // Without a marker object, the building's own position serves as the puzzle root point.
  _puzzleRootPoint = puzzleRoot ? puzzleRoot->WorldPosition() : GameObject().WorldPosition();

  // The suffixes follow the key name with no separator: "AirFactory" looks up
  // "Buildables/Buildings/AirFactoryName" and "Buildables/Buildings/AirFactoryDescription".
  const std::string key = "Buildables/Buildings/" + stringKeyName;
  SetName(commonStrings.GetString(key + "Name"), commonStrings.GetString(key + "Description"));
}

// The slot and handler are kept as plain pointers, so both must outlive their use here. They are
// set before OnActivated, so that overrides can call ParentSlot(), and the fact is raised last,
// when listeners find the slot, boosts and variant in place.
void Building::Activate(const BuildingActivationArgs& args) {
  ActivateBuildable(args);
  _parentSlot = &args.ParentSlot;
  _doubleClickHandler = &args.DoubleClickHandler;
  LocalBoosterBoostableGroup().AddBoostProvidersList(_parentSlot->BoostProviders());
  HealthBar().ShowVariant(nullptr);  // no badge, unless ApplyVariant shows one
  ApplyVariant(args.VariantIndex);
  OnActivated(args);
  RaiseFactChanged(Fact::Activated);
}

// Until the first drone starts work, a building is only a plan that nothing can hit.
void Building::StartConstruction() {
  Buildable::StartConstruction();
  // If the base class has already moved the state on, the body stays enabled; disabling it now
  // would leave it waiting for a further state change.
  if (GetBuildableState() != BuildableState::NotStarted) return;
  Collider& body = GameObject().Get<Collider>();
  body.SetEnabled(false);
  Listen(FactChanged(), [&body](Fact fact) {
    if (fact == Fact::BuildableState) body.SetEnabled(true);
  });
}

void Building::AddBuildRateBoostProviders(battle::GlobalBoostProviders& global) {
  Buildable::AddBuildRateBoostProviders(global);
  BuildRateBoostableGroup().AddBoostProvidersList(global.BuildingBuildRate.AllBuildingsProviders);
}

void Building::ShowConstruction() {
  Buildable::ShowConstruction();
  // The slot is read only if there is a sound to play, and is null before Activate.
  if (!placementSound || _parentSlot->HasOutline()) return;
  if (FactoryProvider().Context().localSide.IsMine(*this)) {
    FactoryProvider().Sound().UISoundPlayer().PlaySound(*placementSound);
  }
}

void Building::OnSingleClick() { UIManager().SelectBuilding(*this); }

void Building::OnDoubleClick() {
  Buildable::OnDoubleClick();
  // The handler is null until Activate has run.
  if (_doubleClickHandler) _doubleClickHandler->OnDoubleClick(*this);
}

// Buildings are never reused, so that a delayed order cannot reach the wrong building. Their events can therefore end
// here.
void Building::Deactivate() {
  Buildable::Deactivate();
  // Comes last, so that anything the base class raises while deactivating still reaches its
  // listeners.
  EndEvents();
}

void SatelliteLauncherController::AddFields(Fields& fields) {
  Building::AddFields(fields);
  fields.Add("satellitePrefab", _satellitePrefab);
  fields.Add("launchPoint", _launchPoint).Child("LaunchPoint");
}

void SatelliteLauncherController::OnBuildableCompleted() {
  Building::OnBuildableCompleted();
  const auto& wrapper = _satellitePrefab.root->Get<IBuildableWrapper<IUnit>>();
  _satellite = &FactoryProvider().PrefabFactory().CreateUnit(wrapper, UIManager(), FactoryProvider());
  _satellite->SetPosition(_launchPoint->WorldPosition());

  // The satellite takes over the launcher's variant index only if the combat rules allow it;
  // otherwise it keeps its usual stats.
  const int variant = FactoryProvider().Context().rules.combat.satellitesHaveVariants ? VariantIndex() : NoVariant;
  _satellite->Activate({ParentCruiser(), EnemyCruiser(), CruiserSpecificFactories(), variant});
  _satellite->StartConstruction();
}

void SatelliteLauncherController::OnDestroyed() {
  Building::OnDestroyed();
  // The satellite is null if the launcher falls before completion, and it may have been destroyed
  // earlier on its own.
  if (_satellite && !_satellite->IsDestroyed()) _satellite->Destroy();
}

}  // namespace warfleet::battle
