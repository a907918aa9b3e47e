/*
 * Turns the sinking of a cruiser, or the player's departure, into one recorded result and one
 * change of scene. When a cruiser sinks, GameEndMonitor calls GameEndHandler, which decides the
 * result, freezes the battlefield and defers CompleteBattle. If the player leaves first,
 * CompleteBattle decides the result itself. Either way it raises BattleCompleted, on which the
 * monitor makes the handler clean up before the scene changes. Throughout the battle, WorstEnemy
 * follows the health of the player's cruiser, so that a defeat can be explained.
 */
#include "battle/scene/game_end.h"

#include "battle/buildables/i_unit.h"
#include "battle/buildables/launchers.h"
#include "battle/combat/projectiles.h"
#include "battle/combat/user_target.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser.h"
#include "battle/hulls/cruiser_deaths.h"
#include "battle/i_ui_manager.h"
#include "battle/scene/destruction_statistics.h"
#include "battle/scene/i_camera.h"
#include "core/deferrers.h"
#include "core/i_scene_navigator.h"
#include "core/i_sound_players.h"
#include "core/time.h"
#include "data/model/application_model.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

void BattleCompletionHandler::Decide(bool wasVictory, int64_t destructionScore, const data::Downfall& downfall) {
  // Tests whether there is a result at all, not whether it was a victory: a stored defeat also
  // blocks later calls.
  if (_wasVictory) return;
  _wasVictory = wasVictory;
  _applicationModel.LastDownfall = downfall;
  _applicationModel.RecordResult(wasVictory, destructionScore,
                                 DestructionStatistics::Last().Of(TargetType::PlayedTime).GetPlayedTime());
}

// Copies what it needs as values, so the description doesn't depend on the hull or its buildings
// afterwards. A hull without its own paint gets the look of its fleet.
static data::FittedOutCruiser FittedOut(const ICruiser& cruiser) {
  const SceneObject& hull = cruiser.GameObject();
  const std::string& hullName = cruiser.FactoryProvider().Context().rules.Of(cruiser.GetFaction()).hull.PrefabName();
  const std::string& paint = hull.Get<SpriteRenderer>().paint.look;
  const std::string fleet = LookOf(cruiser.GetFaction());
  data::FittedOutCruiser fittedOut{.Hull = hullName, .Look = paint.empty() ? fleet : paint, .Fleet = fleet};

  for (const IBuilding* building : cruiser.BuildingMonitor().AliveBuildings()) {
    if (building->GetBuildableState() != BuildableState::Completed) continue;
    // Converts to the hull's own coordinates. On an unrotated, unscaled hull at (100, 0), a
    // building at (105, 3) is stored as (5, 3).
    const Vector2 positionOnHull = hull.ToWorld().Inverse().Point(building->GameObject().WorldPosition());
    fittedOut.Buildings.emplace_back(building->PrefabName(), positionOnHull);
  }
  return fittedOut;
}

// Has to run while the buildings still stand, because only completed buildings that are alive are
// stored.
void BattleCompletionHandler::RememberCruisers(const ICruiser& mine, const ICruiser& theirs) {
  _applicationModel.LastCruiser = FittedOut(mine);
  _applicationModel.LastOpponent = FittedOut(theirs);
}

// The arguments for the result count only if nothing was decided before. If the player has already
// sunk the enemy and leaves during the wait, the victory stands even if wasVictory is false here.
void BattleCompletionHandler::CompleteBattle(bool wasVictory, bool retryLevel, int64_t destructionScore) {
  if (_isCompleted) return;
  // Set before the event is raised, so a listener that calls CompleteBattle again has no effect.
  _isCompleted = true;
  const bool isFleeing = !IsDecided();
  if (isFleeing) Decide(wasVictory, destructionScore, {.kind = data::Downfall::Fled});
  _battleCompleted.Raise();
  LeaveScene(retryLevel);
}

// Needs a decided result, because value() throws without one. After a victory, retryLevel makes no
// difference.
void BattleCompletionHandler::LeaveScene(bool retryLevel) {
  _applicationModel.ShowPostBattleScreen = _applicationModel.Mode != GameMode::CoinBattle;
  // The player may leave while the battle is paused or running at another speed.
  _time.SetTimeScale(1);
  const char* const sceneAfterDefeat = retryLevel ? "BattleScene" : "ScreensScene";
  _sceneNavigator.GoToScene(_wasVictory.value() ? "DestructionScene" : sceneAfterDefeat, /*stopMusic=*/true);
}

// Returns the kind of advice that the player gets after a defeat. Some enemies need their own advice: for example, two
// turrets stop attack boats, but not larger ships.
static std::string KindOf(const ITarget& enemy) {
  // These names take precedence over the target type, so a "Destroyer" yields "Destroyers" even if
  // its type is Ships.
  static const std::map<std::string, const char*> known{
      {"AttackBoat", "Boats"},        {"Destroyer", "Destroyers"}, {"SiegeDestroyer", "Destroyers"},
      {"ArchonBattleship", "Archon"}, {"Railgun", "Beams"},        {"IonCannon", "Beams"}};
  if (dynamic_cast<const NukeLauncherController*>(&enemy)) return "Nuke";
  if (const auto* const buildable = dynamic_cast<const IBuildable*>(&enemy)) {
    const auto found = known.find(buildable->PrefabName());
    if (found != known.end()) return found->second;
  }
  switch (enemy.GetTargetType()) {
    case TargetType::Aircraft: return "Aircraft";
    case TargetType::Satellite: return "Satellite";
    case TargetType::Ships: return "Ships";
    default: return "Guns";
  }
}

WorstEnemy::WorstEnemy(const ICruiser& cruiser) : _cruiser(cruiser), _health(cruiser.Health()) {
  // Only ever raises the remembered health, which accounts for repairs but leaves losses for
  // Remember to measure. If health falls from 1000 to 900, this keeps 1000, and Remember then
  // finds 100 lost. A repair to 950 afterwards makes 950 the new starting point.
  Listen(cruiser.HealthChanged(), [this] { _health = std::max(_health, _cruiser.Health()); });
  Listen(cruiser.Damaged(), [this](const DamagedEventArgs& args) {
    Remember(args.DamageSource);
    // Updated at every hit, not at the end: once the cruiser has sunk, repairs stop and their builders move to other
    // buildings.
    NoteLateBuildings();
  });
}

void WorstEnemy::Remember(const ITarget* source) {
  const float lost = _health - _cruiser.Health();
  // Updated even if the source is null or not a buildable, so that this loss isn't charged to the
  // next enemy.
  _health = _cruiser.Health();
  const auto* const buildable = dynamic_cast<const IBuildable*>(source);
  if (!buildable || lost <= 0) return;

  // Damage is added up by name, not by individual enemy: two bombers of one name that do 40 each
  // outweigh a single ship that does 60.
  auto enemy = std::ranges::find(_enemies, buildable->Name(), &Enemy::name);
  if (enemy == _enemies.end()) enemy = _enemies.insert(enemy, {buildable->Name(), KindOf(*source)});
  enemy->damage += lost;
}

// The cruiser raises Destroyed before it raises Damaged for the last hit, so the last hit still has to be added here.
data::Downfall WorstEnemy::GetDownfall() {
  // If Damaged follows for the same hit, Remember finds no further loss, so the hit isn't counted
  // twice.
  Remember(_cruiser.LastDamagedSource());
  // If two enemies did equal damage, the one that hit first is chosen.
  const auto worst = std::ranges::max_element(_enemies, {}, &Enemy::damage);
  if (worst == _enemies.end()) return {.kind = "Guns"};

  const IBuilding* const late = FindLateBuilding(worst->kind);
  return {.kind = worst->kind, .by = worst->name, .late = late ? late->Name() : ""};
}

// Returns the building, still waiting for builders, that could have helped most against this enemy, or null.
const IBuilding* WorstEnemy::FindLateBuilding(const std::string& kindOfEnemy) const {
  // A late defence against this very enemy comes first. Where no defence applies, as with "Nuke",
  // or where one already stands, the building held up by repairs is named instead.
  const Defence* const defence = DefenceAgainst(kindOfEnemy);
  if (!defence) return _lateForRepairs;
  if (defence->late) return defence->late;
  // If the player had no defence against this enemy at all, advice on building one is more useful.
  return defence->stands ? _lateForRepairs : nullptr;
}

// Compares the kinds returned by KindOf, so "Destroyers" and "Archon" don't count as "Ships" here
// and yield null.
const WorstEnemy::Defence* WorstEnemy::DefenceAgainst(const std::string& kindOfEnemy) const {
  if (kindOfEnemy == "Aircraft") return &_againstAircraft;
  if (kindOfEnemy == "Boats" || kindOfEnemy == "Ships") return &_againstShips;
  return nullptr;
}

WorstEnemy::Defence* WorstEnemy::DefenceOf(const IBuilding& building) {
  switch (building.GetSlotSpecification().Function) {
    case BuildingFunction::AntiShip: return &_againstShips;
    case BuildingFunction::AntiAir: return &_againstAircraft;
    default: return nullptr;
  }
}

// Notes which defences are complete, and which buildings the player has left waiting for builders.
void WorstEnemy::NoteLateBuildings() {
  // Everything is rebuilt from the buildings alive at this hit, so nothing noted at an earlier hit
  // remains.
  _againstShips = _againstAircraft = {};
  _lateForRepairs = nullptr;
  const int numOfDrones = _cruiser.DroneManager().NumOfDrones();
  // Strictly more than half: of 8 drones, 5 must be repairing (10 > 8), while 4 aren't enough (8 >
  // 8 is false).
  const bool areMostRepairing = 2 * _cruiser.RepairManager().NumOfDrones() > numOfDrones;

  for (const IBuilding* building : _cruiser.BuildingMonitor().AliveBuildings()) {
    const bool stands = building->GetBuildableState() == BuildableState::Completed;
    const bool isLate = !stands && IsLate(*building);
    // If several buildings are late, the last one in the list is kept.
    if (isLate && areMostRepairing) _lateForRepairs = building;

    Defence* const defence = DefenceOf(*building);  // _againstShips, _againstAircraft or null
    if (defence && stands) defence->stands = true;
    if (defence && isLate) defence->late = building;
  }
}

// Returns whether an unfinished building is waiting for builders that the player could have called.
bool WorstEnemy::IsLate(const IBuilding& building) const {
  const IDroneConsumer* const builders = building.DroneConsumer();
  if (!builders || builders->State() != DroneConsumerState::Idle) return false;
  // With 6 drones in total, an idle building that needs 4 is late. One that needs 8 isn't, since
  // no reassignment could have supplied it.
  return builders->NumOfDronesRequired() <= _cruiser.DroneManager().NumOfDrones();
}

// Loops over copies, because destroying something can change the lists of what is alive. The
// checks skip whatever was already destroyed along the way.
static void DestroyFleet(const ICruiser& cruiser) {
  for (IBuilding* building : std::vector(cruiser.BuildingMonitor().AliveBuildings())) {
    if (!building->IsDestroyed()) building->Destroy();
  }
  for (IUnit* unit : std::vector(cruiser.UnitMonitor().AliveUnits())) {
    if (!unit->IsDestroyed()) unit->Destroy();
  }
}

// Searches the whole scene, so the missiles of both sides are disabled.
static void StopMissiles(const Scene& scene) {
  for (const SceneObject* root : scene.Roots()) {
    for (SmartMissileController* missile : root->FindAllBelow<SmartMissileController>()) missile->SetEnabled(false);
  }
}

// Affects only ships; the winner's other units are left as they are.
static void StopShips(const ICruiser& cruiser) {
  for (IUnit* unit : cruiser.UnitMonitor().AliveUnits()) {
    if (IShip* const ship = dynamic_cast<IShip*>(unit)) {
      ship->DisableMovement();
      ship->StopMoving();
    }
  }
}

void FreezeBattlefield(ICruiser& winner, const ICruiser& loser) {
  Scene& scene = loser.GameObject().GetScene();
  StopMissiles(scene);
  winner.MakeInvincible();
  DestroyFleet(loser);
  StopShips(winner);
  if (winner.FactoryProvider().Context().rules.IsMatch()) {  // in a match, neither fleet outlives the battle
    scene.Defer(winner.GameObject().Get<Cruiser>(), VictorsFleetStaysForS, [&winner] { DestroyFleet(winner); });
  }
}

// The order matters. The downfall and both cruisers are recorded before FreezeBattlefield destroys
// the loser's buildings, which those records are drawn from.
void GameEndHandler::HandleCruiserDestroyed(bool wasPlayerVictory, int64_t destructionScore) {
  _handledCruiserDeath = true;
  ICruiser& winner = wasPlayerVictory ? _args.playerCruiser : _args.enemyCruiser;
  ICruiser& loser = wasPlayerVictory ? _args.enemyCruiser : _args.playerCruiser;
  const data::Downfall downfall = wasPlayerVictory ? data::Downfall() : _worstEnemy.GetDownfall();
  _args.battleCompletionHandler.Decide(wasPlayerVictory, destructionScore, downfall);
  _args.battleCompletionHandler.RememberCruisers(_args.playerCruiser, _args.enemyCruiser);

  _args.playerCruiser.FactoryProvider().Sound().PrioritisedSoundPlayer().SetEnabled(false);
  _args.ai.DisposeManagedState();
  FreezeBattlefield(winner, loser);
  _args.navigation.EndNavigation();
  _args.cameraFocuser.FocusOnLosingCruiser(loser);
  _args.uiManager.HideCurrentlyShownMenu();
  _args.uiManager.HideItemDetails();
  _args.targetIndicator.Hide();
  _args.windManager.Stop();
  _args.buildingCategoryPermitter.AllowNoCategories();
  // Returns to normal speed where the buttons control time. The deferrer below runs in game time,
  // so at a time scale of 0 its wait would never end.
  _args.speedButtonGroup.SelectDefaultButton();

  constexpr float postGameWaitTimeInS = 10;
  // If the player leaves during the wait, CompleteBattle has already run, and a later call from
  // here is ignored.
  _args.deferrer.Defer(
      *this,
      [&handler = _args.battleCompletionHandler, wasPlayerVictory, destructionScore] {
        handler.CompleteBattle(wasPlayerVictory, /*retryLevel=*/false, destructionScore);
      },
      postGameWaitTimeInS);
}

// After a sinking, the AI is already disposed of and the cruisers are remembered. Remembering them
// again would record the loser without its buildings.
void GameEndHandler::HandleGameEnd() {
  if (!_handledCruiserDeath) {
    _args.ai.DisposeManagedState();
    _args.battleCompletionHandler.RememberCruisers(_args.playerCruiser, _args.enemyCruiser);
  }
  _args.windManager.DisposeManagedState();
}

GameEndMonitor::GameEndMonitor(ICruiserDestroyedMonitor& cruiserDestroyedMonitor,
                               IBattleCompletionHandler& battleCompletionHandler, GameEndHandler& gameEndHandler,
                               const DestructionStatistics& statistics) {
  // The score is read at the moment of sinking, so whatever FreezeBattlefield destroys afterwards
  // can't change the value passed on.
  Listen(cruiserDestroyedMonitor.CruiserDestroyed(),
         [this, &gameEndHandler, &statistics](const CruiserDestroyedEventArgs& args) {
           gameEndHandler.HandleCruiserDestroyed(args.WasPlayerVictory, statistics.TotalScore());
           _gameEnded.Raise();  // will be raised again after BattleCompleted
         });
  Listen(battleCompletionHandler.BattleCompleted(), [this, &gameEndHandler] {
    gameEndHandler.HandleGameEnd();
    _gameEnded.Raise();
    // Comes last, so this monitor reacts to nothing after the battle is completed.
    StopListening();
  });
}

}  // namespace warfleet::battle
