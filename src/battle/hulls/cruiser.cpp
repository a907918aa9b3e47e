/*
 * Runs one side's ship in a battle, from its template to its wreck. OnLoaded checks the template
 * and fits the colliders to the hull's picture, StaticInitialise finds the parts and makes the
 * monitors, and Initialise stores the arguments and applies health, drones, bodykit, perks and
 * tempo. Initialise relies on the parts that StaticInitialise has found, and getters that read
 * _args need Initialise first. Afterwards, a click goes either to a slot that it has nearly hit or
 * to the cruiser, and each new building passes through ApplyBuildingPlaced and
 * ApplyBuildingStarted, which connect it to the cruiser's events.
 */
#include "battle/hulls/cruiser.h"

#include "battle/buildables/variants.h"
#include "battle/combat/effects.h"
#include "battle/combat/target_chain.h"
#include "battle/factories.h"
#include "battle/hulls/bodykits.h"
#include "battle/hulls/fog.h"
#include "battle/hulls/hull_damage.h"
#include "battle/hulls/monitors.h"
#include "battle/hulls/slots.h"
#include "battle/hulls/visible_drones.h"
#include "battle/i_ui_manager.h"
#include "core/click_handler.h"
#include "core/collections.h"
#include "core/i_loc_table.h"
#include "core/i_sound_players.h"
#include "data/content/static_prefab_keys.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/sprites.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/physics.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

static const RegisterComponents<Cruiser, CruiserTouchArea, EnemyShipBlockerInitialiser> registered;

void Cruiser::AddFields(Fields& fields) {
  Target::AddFields(fields);
  fields.Add("stringKeyBase", stringKeyBase);
  fields.Add("numOfDrones", numOfDrones).Within(1, 1000);
  fields.Add("yAdjustmentInM", yAdjustmentInM);
  fields.Add("trashTalkScreenPosition", trashTalkScreenPosition);
  fields.Add("hullType", hullType);
  fields.Add("deathPrefab", deathPrefab).Optional();
  fields.Add("ownBand", _sideColourBand).Child("OwnBand").Optional();
  fields.Add("perks", perks);
  fields.Add("ultraLevels", ultraLevels);
}

void HullPerk::AddFields(Fields& fields) {
  fields.Add("boosts", boosts);
  // The lower limit also keeps out zero, which would stop whatever the perk boosts.
  fields.Add("by", by).Within(0.1, 10);
  fields.Add("growsOnUltraLevels", growsOnUltraLevels);
  fields.Add("opponentLacksItOnLevel", opponentLacksItOnLevel);
}

std::optional<float> FindDeckHeight(const Picture& hull) {
  std::optional<float> lowest;
  for (const auto& [name, at] : hull.points) {
    // The first deck slot is compared with itself, which starts the minimum. Slots at 3 and 1.2
    // give 1.2.
    if (name.starts_with("slot-Deck")) lowest = std::min(at.y, lowest.value_or(at.y));
  }
  return lowest;
}

static void PlaceOnForemostPlatform(SceneObject& band, const Picture& hull) {
  for (const auto& [name, at] : hull.points) {
    // The search starts at the band's own place, so the band only ever moves forward. Without a
    // platform farther forward, it stays where the template puts it.
    if (name.starts_with("slot-Platform") && at.x > band.at.x) band.at = at;
  }
}

// The collider ends at the deck, so that projectiles between masts and funnels miss.
static void FitToHull(BoxCollider& collider, const Picture& hull) {
  constexpr float overhang = 1.2f;  // metres of bow and of stern that the collider leaves out
  const std::optional<float> deck = FindDeckHeight(hull);
  // Without deck slots, the collider keeps the template's size.
  if (!deck) return;
  // A picture from -5 to 5 across and from -1 to 4 in height, with its deck at 1.5, gives a
  // collider of 7.6 by 2.5, centred at a height of 0.25.
  collider.size = {hull.box.Size().x - 2 * overhang, *deck - hull.box.min.y};
  collider.offset = {hull.box.Centre().x, (*deck + hull.box.min.y) / 2};
}

void Cruiser::OnLoaded() {
  Target::OnLoaded();
  // An empty hull type is allowed. Any other must be known, because ApplyBodykit compares it with
  // the bodykit's type.
  if (!hullType.empty() && !data::StaticPrefabKeys::Hulls::Find(hullType))
    throw std::runtime_error("there is no hull called \"" + hullType + '"');

  BoxCollider* const collider = GameObject().Find<BoxCollider>();
  _drawing = GameObject().Find<SpriteRenderer>();  // set before StaticInitialise, for code that only reads the template
  if (!collider || !_drawing || !_drawing->sprite) return;
  const Picture& hull = *_drawing->sprite;
  if (_sideColourBand) PlaceOnForemostPlatform(*_sideColourBand, hull);
  FitToHull(*collider, hull);
}

void CruiserTouchArea::OnLoaded() {
  constexpr float roomForBuilding = 2;  // above the highest slot on deck
  constexpr float maxDeckHeight = 6;    // higher slots are on masts, for example
  const Picture* const hull = PictureOf(GameObject().Parent());
  if (!hull) return;

  const Bounds& box = hull->box;
  // Starts at the keel and rises with each suitable slot. Slots at 1.5, 5 and 8 give a top of 7: 5
  // plus the room for building, while 8 is above the limit.
  float top = box.min.y;
  for (const auto& [name, at] : hull->points) {
    const bool isForDeck = name.starts_with("slot-Deck") || name.starts_with("slot-Utility");
    if (isForDeck && at.y < maxDeckHeight) top = std::max(top, at.y + roomForBuilding);
  }

  BoxCollider& collider = GameObject().Get<BoxCollider>();
  collider.size = {box.Size().x, top - box.min.y};
  collider.offset = {box.Centre().x, (top + box.min.y) / 2};
}

void Cruiser::StaticInitialise(const ILocTable& commonStrings) {
  Target::StaticInitialise(commonStrings);
  // Size() reads this collider, so it must be set before the drone area is computed below.
  _collider = &GameObject().Get<Collider>();
  _drawing = &GameObject().Get<SpriteRenderer>();
  _outline = &GameObject().GetBelow<Outline>();
  _outline->pictures = {_drawing};
  _slotWrapper = &GameObject().GetBelow<SlotWrapperController>();
  _slotWrapper->StaticInitialise();
  _fog = &GameObject().GetBelow<FogOfWar>();
  _name = commonStrings.GetString("Cruisers/" + stringKeyBase + "Name");
  _description = commonStrings.GetString("Cruisers/" + stringKeyBase + "Description");
  constexpr float droneAreaHeight = 0.8f;  // as a fraction of the hull's height
  _droneAreaSize = {Size().x, droneAreaHeight * Size().y};
  if (!IsInScene()) return;  // a template is never clicked, and builds nothing

  constexpr float doubleClickThresholdInS = 0.5f;
  _clickHandler = &GameObject().Get<ClickHandlerWrapper>().GetClickHandler(doubleClickThresholdInS);
  Scene& scene = GetScene();
  // The order matters: the unit monitor takes the building monitor, and the last two take the unit
  // monitor. On a template all four stay null.
  _buildingMonitor = &scene.Make<CruiserBuildingMonitor>(*this);
  _unitMonitor = &scene.Make<CruiserUnitMonitor>(*_buildingMonitor);
  _populationLimitMonitor = &scene.Make<battle::PopulationLimitMonitor>(*_unitMonitor);
  _unitTargets = &scene.Make<battle::UnitTargets>(*_unitMonitor);
}

void Cruiser::Initialise(const CruiserArgs& args) {
  // Stored first, because the steps below read _args. The copy still holds references, so what
  // they refer to must outlive the cruiser's use of it.
  _args.emplace(args);
  SetFaction(args.Faction);
  const BattleRules& rules = args.FactoryProvider.Context().rules;
  const SideSetup& own = rules.Of(args.Faction);
  // Only the computer's cruiser can be ultra, and only on the listed levels.
  const bool isUltra = !own.isPerson && Contains(ultraLevels, rules.level);
  SetUpHealth(own.healthMultiplier, isUltra);
  constexpr int richModeFactor = 4;
  // In rich mode, a hull with 4 drones starts with 16.
  args.DroneManager.SetNumOfDrones(numOfDrones * (rules.isRich ? richModeFactor : 1));

  SetUpParts();
  ApplyBodykit(own.bodykit);
  ApplyPerks(isUltra);
  // A tempo of 1 would change nothing, so no boost providers are made for it.
  if (own.tempo != 1) ApplyTempo();
  // PassToSlot does more than test: it may press the slot itself. A click that it claims must not
  // select the cruiser as well.
  GameObject().Get<ClickHandlerWrapper>().IgnoreIf([this](const PointerEvent& click) { return PassToSlot(click); });
  Listen(_clickHandler->SingleClick(), [this] { OnSingleClick(); });
  Listen(_clickHandler->DoubleClick(), [this] { _args->DoubleClickHandler.OnDoubleClick(*this); });
}

void Cruiser::SetUpHealth(float multiplier, bool isUltra) {
  // The tracker gets the new maximum before the health is filled up to it. Otherwise the cruiser
  // would be filled only to the old one.
  if (multiplier != 1) {
    maxHealth *= multiplier;
    Tracker().SetMaxHealth(maxHealth);
    SetHealthToMax();
  }
  constexpr float ultraHealthFactor = 1.25f;
  if (isUltra) Tracker().SetMaxHealth(ultraHealthFactor * maxHealth);
}

void Cruiser::SetUpParts() {
  _fog->Initialise(_args->FogStrength, this);
  _slotWrapper->Initialise(*this);
  _slotHighlighter = &GetScene().Make<battle::SlotHighlighter>(*_slotWrapper, _args->HighlightableFilter);
  // The blocker looks for the other side's ships, hence the opposite faction.
  _blockedShipsTracker = &GameObject().GetBelow<EnemyShipBlockerInitialiser>().Initialise(
      _args->FactoryProvider, _args->CruiserSpecificFactories, Opposite(_args->Faction));
  GameObject().GetBelow<UnitReadySignalInitialiser>().Initialise(*this);
  const bool playsStopSound = _args->FactoryProvider.Context().rules.combat.playsDroneStopSound;
  GameObject().GetBelow<DroneSoundFeedbackInitialiser>().Initialise(_args->HasActiveDrones, playsStopSound);
}

// On the level that introduces what a perk boosts, the computer's hull lacks the perk.
void Cruiser::ApplyPerks(bool isUltra) {
  constexpr float ultraFactor = 2;
  const BattleRules& rules = _args->FactoryProvider.Context().rules;
  const SideSetup& own = rules.Of(GetFaction());
  for (const HullPerk& perk : perks) {
    // A person's hull keeps all its perks on every level. With the default of -1, the comparison
    // fails on ordinary levels.
    const bool isLacking = !own.isPerson && perk.opponentLacksItOnLevel == rules.level;
    if (isLacking) continue;
    const bool grows = isUltra && perk.growsOnUltraLevels;
    // On an ultra level, a perk of 1.5 that grows becomes 3.
    ApplyPerk(perk.boosts, grows ? ultraFactor * perk.by : perk.by);
  }
}

void Cruiser::ApplyTempo() {
  const SideSetup& own = _args->FactoryProvider.Context().rules.Of(GetFaction());
  ApplyPerk({Boost::AllBuildings}, own.tempo);
  // A human player's units are not built faster. Otherwise a beginner's bombers would win the battle alone.
  if (!own.isPerson) ApplyPerk({Boost::Aircraft, Boost::Ships}, own.tempo);
}

void Cruiser::ApplyPerk(const std::vector<Boost>& boosts, float factor) {
  // One provider serves all the boosts in the list. Each call makes another, so a perk and the
  // tempo on the same boost are separate entries.
  IBoostProvider& provider = _args->FactoryProvider.BoostFactory().CreateBoostProvider(factor);
  for (const Boost boost : boosts) _args->CruiserSpecificFactories.GlobalBoostProviders().Of(boost).Add(&provider);
}

void Cruiser::ApplyBodykit(int index) {
  const Bodykit* const bodykit = FindBodykit(index);
  // A bodykit for another hull is ignored, as is an index without a bodykit, so a wrong choice
  // leaves the cruiser as it was.
  if (!bodykit || bodykit->cruiserType != hullType) return;
  if (bodykit->bodykitImage) _drawing->sprite = bodykit->bodykitImage;
  if (!bodykit->look.empty()) _drawing->paint.look = bodykit->look;
  if (_sideColourBand) _sideColourBand->SetActive(true);
  // Replaces the hull's own name and description, which StaticInitialise has looked up.
  _name = CommonStrings().GetString(bodykit->nameKey);
  _description = CommonStrings().GetString(bodykit->descriptionKey);
}

static float DistanceBetween(const Slot& slot, Vector2 place) {
  const Bounds box = slot.GameObject().Get<Collider>().WorldBounds();
  // Clamping gives the point of the box that is nearest to the place. For a box from 0 to 2 across
  // and 0 to 1 in height, the place (3, 1) is 1 away, and a place inside is 0 away.
  return Distance(place, {Clamp(place.x, box.min.x, box.max.x), Clamp(place.y, box.min.y, box.max.y)});
}

// Returns the nearest slot for the chosen building that a click, in pixels, has just missed, or null.
Slot* Cruiser::FindMissedSlot(Vector2 click) const {
  constexpr float reachOfView = 0.045f;  // as a fraction of the view's height: 3 mm on a phone
  const Camera* const camera = Camera::Main(GetScene());
  if (!camera) return nullptr;
  const Vector2 place = camera->ScreenToWorld(click);
  // The orthographic size is half the view's height, hence the 2. At a size of 10, the reach is
  // 0.9 in world units. As the reach is also the first distance to beat, slots beyond it drop out,
  // and zooming in shrinks it.
  float nearestDistance = reachOfView * 2 * camera->orthographicSize;
  Slot* nearest = nullptr;
  for (Slot* slot : _slotWrapper->AllSlots()) {
    if (!slot->IsOffered()) continue;  // as on a wreck, whose slots have no colliders
    const float distance = DistanceBetween(*slot, place);
    if (distance >= nearestDistance) continue;
    nearest = slot;
    nearestDistance = distance;
  }
  return nearest;
}

// Returns whether a click, in pixels, is nearer to a slot with a building than to the one that it has missed.
bool Cruiser::IsNearerToBuilding(Vector2 click, const Slot& missed) const {
  // The camera isn't checked, because a missed slot exists only if FindMissedSlot has found a
  // camera.
  const Vector2 place = Camera::Main(GetScene())->ScreenToWorld(click);
  const float distance = DistanceBetween(missed, place);
  return std::ranges::any_of(_slotWrapper->AllSlots(), [place, distance](const Slot* slot) {
    // At equal distances the missed slot wins.
    return !slot->IsFree() && DistanceBetween(*slot, place) < distance;
  });
}

bool Cruiser::PassToSlot(const PointerEvent& click) const {
  Slot* const missed = FindMissedSlot(click.position);
  const bool isFinger = click.pointer != PointerChange::Mouse;
  // A mouse is precise enough to hit a slot, so its near miss is claimed but presses nothing. The
  // same goes for a finger that is nearer to a building.
  if (missed && isFinger && !IsNearerToBuilding(click.position, *missed)) missed->OnPointer(click);
  return missed;
}

void Cruiser::OnSingleClick() {
  static const SoundKey friendly{SoundType::UI, "FriendlyCruiserSelected"};
  static const SoundKey enemy{SoundType::UI, "EnemyCruiserSelected"};
  _args->UiManager.ShowCruiserDetails(*this);
  _args->Helper.FocusCameraOnCruiser();
  const bool isMine = _args->FactoryProvider.Context().localSide.IsMine(*this);
  _args->FactoryProvider.Sound().UISoundPlayer().PlaySound(isMine ? friendly : enemy);
  _clicked.Raise();
}

IBuilding& Cruiser::ConstructBuilding(const IBuildableWrapper<IBuilding>& buildingPrefab, ISlot& slot) {
  // The choice is kept after construction, so SelectedBuildingPrefab() returns this building from
  // now on.
  _selectedBuildingPrefab = &buildingPrefab;
  return ConstructSelectedBuilding(slot);
}

// A building must have been selected, because the pointer is dereferenced without a check.
IBuilding& Cruiser::ConstructSelectedBuilding(ISlot& slot) {
  IFactoryProvider& factoryProvider = _args->FactoryProvider;
  IBuilding& building =
      factoryProvider.PrefabFactory().CreateBuilding(*_selectedBuildingPrefab, _args->UiManager, factoryProvider);
  const BattleContext& context = factoryProvider.Context();
  const SideSetup& own = context.rules.Of(GetFaction());
  // A person's variant comes from that side's setup, whereas the computer's is picked for this
  // battle.
  const int variantIndex = own.isPerson ? ChosenVariantIndex(own, building) : PickVariant(context, building);
  // The building is activated and in its slot, and its events are connected, before construction
  // starts. A completion or destruction after that can't be missed.
  ApplyBuildingPlaced(building, slot, variantIndex);
  building.StartConstruction();
  ApplyBuildingStarted(building, slot);
  return building;
}

void Cruiser::ApplyBuildingPlaced(IBuilding& building, ISlot& slot, int variantIndex) {
  building.Activate(
      {{*this, _args->EnemyCruiser, _args->CruiserSpecificFactories, variantIndex}, slot, _args->DoubleClickHandler});
  slot.SetBuilding(&building);
  // Buildings are never reused, so these subscriptions needn't end.
  Listen(building.CompletedBuildable(), [this, &building] { _buildingCompleted.Raise({building}); });
  Listen(building.Destroyed(), [this, &building] { _buildingDestroyed.Raise({building}); });
}

void Cruiser::ApplyBuildingStarted(IBuilding& building, ISlot& slot) {
  _args->Helper.OnBuildingConstructionStarted(building, *_slotWrapper, *_slotHighlighter);
  // Raised after the helper has run, so listeners find its changes to the slots already made.
  _buildingStarted.Raise({building});
  slot.HideOutline();
  slot.SetPlacementFeedbackActive(true);
}

void Cruiser::SimulateStep(float deltaTime) {
  // A cruiser without arguments, such as one that isn't initialised yet, has nothing to repair or
  // count.
  if (!_args) return;
  _args->RepairManager.Repair(deltaTime);
  const BattleContext& context = _args->FactoryProvider.Context();
  // Only the local player's cruiser counts the time, or two cruisers would count each step twice.
  // The count stops when the enemy has sunk.
  if (context.localSide.IsMine(*this) && _args->EnemyCruiser.IsAlive())
    context.score.AddPlayedTime(TargetType::PlayedTime, deltaTime);
}

void Cruiser::OnDestroyed() {
  Target::OnDestroyed();
  // A cruiser that is destroyed before Initialise has no score to report to. Otherwise the maximum
  // health is recorded, with its fraction cut off.
  if (_args)
    _args->FactoryProvider.Context().score.AddDeadBuildable(GetFaction(), TargetType::Cruiser,
                                                            static_cast<int>(MaxHealth()));
}

void Cruiser::ShowDestroyed() {
  Target::ShowDestroyed();
  _fog->GameObject().Remove();
  GameObject().GetBelow<HullDamage>().LeaveSmoke();
}

// Measures the collider, not the picture, so masts above the deck don't count once FitToHull has
// run. It needs StaticInitialise, which sets the collider.
Vector2 Cruiser::Size() const { return _collider->WorldBounds().Size(); }
void Cruiser::SetColor(Colour colour) { _outline->colour = TargetColours::OutlineOf(colour); }
// After ApplyBodykit, this can be the bodykit's picture.
const Picture* Cruiser::Sprite() const { return _drawing->sprite; }
ISlotAccessor& Cruiser::SlotAccessor() const { return *_slotWrapper; }
ISlotNumProvider& Cruiser::SlotNumProvider() const { return *_slotWrapper; }
SceneObject& Cruiser::Fog() const { return _fog->GameObject(); }

// Ships that enter this object's detector pass a filter for the enemy's ships, and the finder
// reports them to the tracker. The tracker comes from the cruiser's own factories, while filter
// and finder come from the shared ones.
ITargetTracker& EnemyShipBlockerInitialiser::Initialise(IFactoryProvider& factoryProvider,
                                                        ICruiserSpecificFactories& factories, Faction enemyFaction) {
  TargetFactoriesProvider& targets = factoryProvider.Targets();
  ITargetFilter& filter = targets.CreateTargetFilter(enemyFaction, {TargetType::Ships});
  ITargetFinder& finder = targets.CreateRangedTargetFinder(GameObject().Get<ITargetDetector>(), filter);
  return factories.Targets().CreateTargetTracker(finder);
}

}  // namespace warfleet::battle
