/*
 * Builds the two cruisers of a battle and connects each to its drones, fog, repairs and user
 * interface. CreateCruiser places and paints a hull; InitialiseCruiser then makes the side's
 * objects in the cruiser's scene and hands them over in one set of arguments. What a side gets
 * depends on its faction, on whether it belongs to the local player and on whether a person
 * controls it. During the battle, the helpers react to started buildings, and DoubleClickHandler
 * turns a double click into a command.
 */
#include "battle/hulls/cruiser_factory.h"

#include "battle/buildables/repair_manager.h"
#include "battle/buildables/target.h"
#include "battle/combat/i_targeting.h"
#include "battle/factories.h"
#include "battle/factory_provider.h"
#include "battle/hulls/drones.h"
#include "battle/hulls/fog.h"
#include "battle/hulls/visible_drones.h"
#include "battle/i_ui_manager.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

// The cruisers stand at x = -35 and x = 35, so they are 70 apart.
constexpr float CruiserDistanceFromMiddle = 35;

Cruiser& CruiserFactory::CreateCruiser(const IPrefabKey& hullKey, Faction faction) {
  IPrefabFactory& prefabFactory = _factoryProvider.PrefabFactory();
  Cruiser& cruiser = prefabFactory.CreateCruiser(prefabFactory.GetCruiserPrefab(hullKey));
  const bool isLeft = faction == Faction::Blues;
  // The Blues stand on the left and face right. The Reds' hull is mirrored to face them.
  cruiser.GameObject().mirrored = !isLeft;
  cruiser.GameObject().Get<PaintBelow>().paint.look = LookOf(faction);
  cruiser.SetPosition({isLeft ? -CruiserDistanceFromMiddle : CruiserDistanceFromMiddle, cruiser.YAdjustmentInM()});
  return cruiser;
}

// Changes of focus are announced only for the local player's drones.
IDroneFocuser& CruiserFactory::MakeDroneFocuser(Faction faction, IDroneManager& droneManager) const {
  const BattleContext& context = _factoryProvider.Context();
  if (!context.localSide.IsMine(faction)) return context.scene.Make<SilentDroneFocuser>(droneManager);
  return context.scene.Make<PlayerCruiserDroneFocuser>(droneManager, _factoryProvider.Sound().PrioritisedSoundPlayer());
}

void CruiserFactory::InitialiseCruiser(Cruiser& cruiser, Cruiser& enemyCruiser, Faction faction,
                                       const CruiserParts& parts) {
  Scene& scene = cruiser.GetScene();
  const BattleContext& context = _factoryProvider.Context();
  const bool isMine = context.localSide.IsMine(faction);
  auto& factories = scene.Make<battle::CruiserSpecificFactories>(_factoryProvider, cruiser, enemyCruiser,
                                                                 parts.UserChosenTargetTracker, faction);
  // The manager asks this scene whether it simulates. Without a scene, it would assign drones on
  // every device.
  auto& droneManager = scene.Make<DroneManager>(&scene);
  auto& consumerProvider = scene.Make<DroneConsumerProvider>(droneManager, scene);
  scene.Make<FogOfWarManager>(cruiser.Fog(), cruiser.BuildingMonitor(), enemyCruiser.BuildingMonitor(),
                              enemyCruiser.UnitMonitor());
  auto& repairManager = scene.Make<RepairManager>(factories.DroneFeedbackFactory(), consumerProvider, cruiser);
  // This is not the opposite of isMine: a human opponent's hull is repaired too, although that
  // side has strong fog on this device.
  const bool isComputer = !context.rules.Of(faction).isPerson;
  if (isComputer) repairManager.RemoveCruiser();  // the computer repairs its buildings, but not its hull

  // Comes last because it takes references to everything made above. Designated initialisers must
  // stay in the order in which the members are declared.
  cruiser.Initialise({
      .Faction = faction,
      .EnemyCruiser = enemyCruiser,
      .UiManager = _uiManager,
      .DroneManager = droneManager,
      .DroneFocuser = MakeDroneFocuser(faction, droneManager),
      .DroneConsumerProvider = consumerProvider,
      .FactoryProvider = _factoryProvider,
      .CruiserSpecificFactories = factories,
      .FacingDirection = faction == Faction::Blues ? Direction::Right : Direction::Left,
      .RepairManager = repairManager,
      .FogStrength = isMine ? FogStrength::Weak : FogStrength::Strong,
      .Helper = parts.Helper,
      .HighlightableFilter = _highlightableFilter,
      .BuildProgressCalculator = parts.BuildProgressCalculator,
      .Commands = parts.Commands,
      .DoubleClickHandler = parts.DoubleClickHandler,
      .HasActiveDrones = _factoryProvider.DroneMonitor().HasActiveDrones(faction),
  });
}

// Needs no cruiser, so it can run before InitialiseCruiser, which expects the finished helper in
// its parts.
ICruiserHelper& CruiserFactory::MakeHelper(Faction faction, ICameraFocuser& cameraFocuser) {
  Scene& scene = _factoryProvider.Context().scene;
  const bool isTutorial = _factoryProvider.Context().rules.mode == GameMode::Tutorial;
  if (_factoryProvider.Context().localSide.IsMine(faction)) {
    if (isTutorial) return scene.Make<TutorialPlayerCruiserHelper>(_uiManager);
    return scene.Make<PlayerCruiserHelper>(_uiManager, cameraFocuser);
  }
  if (isTutorial) return scene.Make<TutorialEnemyCruiserHelper>();
  return scene.Make<EnemyCruiserHelper>(cameraFocuser);
}

// In a match, construction may start a moment after the order. If the player has moved on to something else by then,
// the menu stays as it is.
void PlayerCruiserHelper::OnBuildingConstructionStarted(IBuilding& building, ISlotAccessor& slotAccessor,
                                                        ISlotHighlighter& slotHighlighter) {
  // Highlighted slots of the building's type are the sign that the player has not moved on.
  if (!slotHighlighter.AreHighlighted(building.GetSlotSpecification().Type)) return;
  if (slotAccessor.IsSlotAvailableForPlayer(building.GetSlotSpecification())) {
    slotHighlighter.HighlightAvailableSlots(building.GetSlotSpecification());
  } else {
    _uiManager.HideCurrentlyShownMenu();
  }
}

void TutorialPlayerCruiserHelper::OnBuildingConstructionStarted(IBuilding&, ISlotAccessor&, ISlotHighlighter&) {
  // Unlike PlayerCruiserHelper, checks neither the highlights nor the free slots.
  _uiManager.HideCurrentlyShownMenu();
}

void DoubleClickHandler::OnDoubleClick(ITarget& target) {
  // The cast gives null for a target that cannot be built, which then skips the drone command.
  auto* const buildable = dynamic_cast<IBuildable*>(&target);
  // The commands are tried in order, and the first that returns true ends the chain: drone focus,
  // then repair focus, then the chosen target. Changing the order would change what a click does
  // on a target that several commands accept.
  if (buildable && _mine.ToggleDroneFocus(*buildable)) return;
  if (!_mine.ToggleRepairFocus(target)) _mine.ToggleChosenTarget(target);
}

}  // namespace warfleet::battle
