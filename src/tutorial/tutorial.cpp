/*
 * Runs the tutorial battle as one coroutine, Play, whose steps show a text, highlight something
 * and then wait for the player, the camera or the battle. A step sets _highlighted to a function
 * that computes an area on the screen. ShowLate calls this function again in each frame, so the
 * highlight follows moving objects, and Return or Space press its centre. Filters and permitters
 * open just the controls that a step needs, and FadeButtons derives from some of them which
 * buttons are visible. The script needs _parts and _highlighter, so it starts when the battle
 * scene raises TutorialBegins.
 */
#include "tutorial/tutorial.h"

#include "battle/battle.h"
#include "battle/buildables/boosts.h"
#include "battle/buildables/build_speed.h"
#include "battle/buildables/units/unit_factories.h"
#include "battle/factories.h"
#include "battle/hulls/slots.h"
#include "battle/scene/battle_menu.h"
#include "battle/scene/battle_scene_god.h"
#include "battle/scene/click_handlers.h"
#include "battle/scene/explanation_panel.h"
#include "battle/scene/hud_panels.h"
#include "battle/scene/navigation_buttons.h"
#include "battle/scene/waiting_marks.h"
#include "core/input.h"
#include "core/string_tables.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/drawing/sprites.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/texts.h"
#include "tutorial/highlighters.h"
#include "ui/panels.h"

namespace warfleet::tutorial {

using namespace battle;
using Buildings = data::StaticPrefabKeys::Buildings;
using Units = data::StaticPrefabKeys::Units;

static const RegisterComponents<Tutorial> registered;

Tutorial::Tutorial() = default;
Tutorial::~Tutorial() {
  for (const Wait& wait : _waits) wait.raised.Abandon();  // the player may leave the battle at any step
}

void Tutorial::AddFields(Fields& fields) {
  fields.Add("battleScene", battleScene).Optional();
  fields.Add("highlighterInitialiser", highlighterInitialiser).Child("Highlighter");
  fields.Add("speeds", speeds).Optional();
  fields.Add("views", views).Optional();
  fields.Add("buildMenu", buildMenu).Optional();
  fields.Add("menuButton", menuButton).Optional();
}

void Tutorial::OnCreated() {
  Listen(battleScene->TutorialBegins(), [this](const TutorialParts& parts) {
    // Keeps its own copy of the parts, because the script goes on long after this handler has
    // returned. _parts and _highlighter have to be set before Play, which uses the parts
    // immediately in Prepare.
    _parts = std::make_unique<TutorialParts>(parts);
    _highlighter = &highlighterInitialiser->CreateHighlighter(parts.camera.MainCamera);
    Play();
  });
}

// ---------------------------------------------------------------- the script

Task<> Tutorial::Play() {
  Prepare();
  co_await LookAround();
  co_await ConstructDroneStation();
  // Both enemies go through the same steps. RepelEnemy tells them apart by the type of the unit,
  // not by these arguments.
  co_await MeetEnemy({.factory = Buildings::NavalFactory,
                      .unit = Units::AttackBoat,
                      .defence = Buildings::AntiShipTurret,
                      .slot = {SlotType::Deck, BuildingFunction::AntiShip, /*PreferFromFront=*/true},
                      .focus = &ICameraFocuser::FocusOnEnemyNavalFactory});
  co_await MeetEnemy({.factory = Buildings::AirFactory,
                      .unit = Units::Bomber,
                      .defence = Buildings::AntiAirTurret,
                      .slot = {SlotType::Deck, BuildingFunction::AntiAir, /*PreferFromFront=*/true},
                      .focus = &ICameraFocuser::FocusOnEnemyCruiser});
  // Has to come before Win, which waits for the artillery that is started here.
  co_await FocusDrones();
  co_await ChangeSpeed();
  co_await Win();
  End();
  // Differs from _hasEnded, which is also set when either cruiser is destroyed while a step is
  // still waiting. This line is only reached after the last step.
  _isCompleted = true;
}

void Tutorial::Prepare() {
  data::DataProvider& provider = data::ApplicationModelProvider::ApplicationModel().GetDataProvider();
  provider.GetGameModel().HasAttemptedTutorial = true;  // set now, because the player may leave early
  provider.SaveGame();

  // Start invisible, so that FadeButtons can fade them in when they are needed.
  for (ui::CanvasGroup* const buttons : {speeds, views, buildMenu}) buttons->alpha = 0;
  _panel = &_parts->hud.Explanation();
  Cruiser& player = _parts->battle.Mine();
  constexpr int extraDrones = 4;
  // Adds to what the cruiser has already: 6 drones would become 10.
  player.DroneManager().SetNumOfDrones(player.DroneManager().NumOfDrones() + extraDrones);
  // Follows each building that the player starts, so it has to be connected before the first
  // order. SelectLastStarted and Win rely on _lastStarted.
  Listen(player.BuildingStarted(),
         [this](const BuildingStartedEventArgs& args) { _lastStarted = &args.StartedBuilding; });
  Listen(player.Destroyed(), [this] { End(); });
  Listen(_parts->battle.Theirs().Destroyed(), [this] { End(); });
}

// Doesn't cancel the step that is waiting. Say and Explain check _hasEnded instead, so that a
// script that continues doesn't bring back a text or a highlight. May run more than once, first
// for a destroyed cruiser and then at the end of Play, which changes nothing further.
void Tutorial::End() {
  _hasEnded = true;
  _highlighted = nullptr;
  _panel->SetIsVisible(false);
}

Task<> Tutorial::LookAround() {
  // Stays off until ChangeSpeed. In between, steps open single kinds of navigation through the
  // more specific filters.
  _parts->navigation.NavigationFilter.SetIsMatch(false);
  co_await Next(_parts->camera.CameraAdjuster.CompletedAdjustment());
  co_await Explain("Steps/YourCruiser", On(_parts->battle.Mine()));

  Say("Steps/MainMenu");
  _highlighted = On(_parts->menu.OpenButton());
  // Waits until the menu is closed rather than opened, so that the next explanation doesn't appear
  // behind it. There is no OK button in this step, which is why it doesn't use Explain.
  co_await Next(_parts->menu.Dismissed());
  _highlighted = nullptr;

  co_await TryNavigationButtons();
  co_await MoveCamera();

  co_await LookAt(&ICameraFocuser::FocusOnEnemyCruiser);
  co_await Explain("Steps/EnemyCruiser", On(_parts->battle.Theirs()));
  co_await LookAt(&ICameraFocuser::FocusOnPlayerCruiser);
  const data::DataProvider& data = data::ApplicationModelProvider::ApplicationModel().GetDataProvider();
  const std::string protagonist = data::DisplayName(data.GetGameModel().PlayerName);
  co_await Explain("Steps/PlayerCruiserWidgets/PlayerHealthBar", On(_parts->hud.PlayerCruiserHealthBar()), Dismiss::Ok,
                   {protagonist});
  co_await Explain("Steps/PlayerCruiserWidgets/Builders", On(_parts->hud.NumberOfDronesHighlightable()));
  co_await Explain("Steps/PlayerCruiserWidgets/MoreBuilders", On(_parts->hud.NumberOfDronesHighlightable()));
}

// Permits the buttons and hotkeys just for this step. FadeButtons reads NavigationButtonsFilter,
// so switching it also fades the buttons in and out.
Task<> Tutorial::TryNavigationButtons() {
  NavigationPermitters& navigation = _parts->navigation;
  const bool isHandheld = SystemInfoWF::Instance().IsHandheld();
  navigation.NavigationButtonsFilter.SetIsMatch(true);
  navigation.HotkeyFilter.SetIsMatch(true);
  co_await Explain("Steps/NavigationButtons/Buttons", On(_parts->navigationButtons));
  co_await LetTry(isHandheld ? "Steps/NavigationButtons/TouchInstructions"
                             : "Steps/NavigationButtons/MouseInstructions");
  navigation.NavigationButtonsFilter.SetIsMatch(false);
  navigation.HotkeyFilter.SetIsMatch(false);

  // The player may have pressed other hotkeys, too, and opened a build menu or changed the speed.
  _parts->uiManager.HideCurrentlyShownMenu();  // otherwise, the next click on its category would only close it
  _parts->hud.Speeds().SpeedButtonGroup().SelectDefaultButton();
}

// The camera can't move in the widest view, so the script zooms in before it asks the player to swipe or drag.
Task<> Tutorial::MoveCamera() {
  BroadcastingFilter& swipes = _parts->navigation.SwipeFilter;
  BroadcastingFilter& zooms = _parts->navigation.ScrollWheelAndPinchZoomFilter;
  if (SystemInfoWF::Instance().IsHandheld()) {
    co_await LookAt(&ICameraFocuser::FocusOnPlayerCruiser);
    swipes.SetIsMatch(true);
    co_await LetTry("Steps/TouchSwipe");
    zooms.SetIsMatch(true);
    co_await LetTry("Steps/PinchZoom");
  } else {
    // Zooming comes first here, because it works from any view. The player may end up in the
    // widest view, so the script zooms in again before it asks for dragging. Zooming stays
    // permitted meanwhile.
    zooms.SetIsMatch(true);
    co_await LetTry("Steps/ScrollWheel");
    co_await LookAt(&ICameraFocuser::FocusOnPlayerCruiser);
    swipes.SetIsMatch(true);
    co_await LetTry("Steps/MousePan");
  }
  swipes.SetIsMatch(false);
  zooms.SetIsMatch(false);
}

Task<> Tutorial::ConstructDroneStation() {
  co_await Build(BuildingCategory::Factory, Buildings::DroneStation,
                 {.Type = SlotType::Utility, .PreferFromFront = true},
                 texts::Fill(WordsOf("Steps/ConstructDroneStation/Prompt"), {NameOf(Buildings::DroneStation)}));
  co_await Explain("Steps/ConstructDroneStation/CompletionMessage");
}

// The localised text already contains the "a" before the name, so this returns "n Attack Boat" or " Frigate".
static std::string WithArticle(const std::string& name) {
  return (IndefiniteyArticleHelper::AddN(name) ? "n " : " ") + name;
}

// Lets the enemy send one unit after the player has built a defence against it.
Task<> Tutorial::MeetEnemy(EnemyUnit enemy) {
  IBuildSpeedController& speed = _parts->battle.BuildSpeedOf(Faction::Reds);
  // The enemy's build speed drives this scene: very fast until the factory stands, then almost
  // halted so that the unit stays unfinished while the player builds the defence, and very fast
  // again to release it. The slow speed has to be set before the unit is started, or the unit
  // could be finished too early. The player's own speed isn't touched.
  speed.SetBuildSpeed(BuildSpeed::VeryFast);
  IFactory& factory = *co_await BuildEnemyFactory(enemy.factory);
  speed.SetBuildSpeed(BuildSpeed::InfinitelySlow);
  IUnit& unit = *co_await StartEnemyUnit(factory, enemy.unit);

  co_await LookAt(enemy.focus);
  co_await Explain("Steps/UnitDefence/BuildingUnit", On(unit), Dismiss::Ok, {WithArticle(unit.Name())});
  co_await LookAt(&ICameraFocuser::FocusOnPlayerCruiser);
  co_await Build(BuildingCategory::Defence, enemy.defence, enemy.slot,
                 texts::Fill(WordsOf("Steps/UnitDefence/BuildingDefence"), {WithArticle(NameOf(enemy.defence))}));
  co_await LookAt(&ICameraFocuser::FocusMidLeft);

  speed.SetBuildSpeed(BuildSpeed::VeryFast);
  co_await RepelEnemy(factory, unit);
}

Task<> Tutorial::RepelEnemy(IFactory& factory, IUnit& unit) {
  const bool isAircraft = unit.GetTargetType() == TargetType::Aircraft;
  const Completion<> destroyed = Next(unit.Destroyed());  // may happen during any of the following steps
  co_await WaitUntilCompleted(unit);
  // The script is made for a single unit, so the factory stops as soon as that one is finished.
  factory.StopBuildingUnit();
  if (isAircraft) {
    Say("Steps/UnitDefence/EnemyAircraftComing", {unit.Name()});
    co_await HurryAircraft(unit);
    co_await destroyed;
    co_await Explain("Steps/UnitDefence/SuccessfulAirDefense");
  } else {
    Say("Steps/UnitDefence/EnemyUnitComing", {unit.Name()});
    co_await destroyed;
    co_await Explain("Steps/UnitDefence/SuccessfulDefense");
  }
}

// The key has to belong to a factory, as the cast at the end throws std::bad_cast for another
// building, and the enemy needs a free slot that fits it.
Task<IFactory*> Tutorial::BuildEnemyFactory(const IPrefabKey& key) {
  Cruiser& opponent = _parts->battle.Theirs();
  const auto& prefab = _parts->battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(key);
  ISlot& slot = *opponent.SlotAccessor().GetFreeSlot(prefab.Buildable().GetSlotSpecification());
  IBuilding& building = opponent.ConstructBuilding(prefab, slot);
  co_await WaitUntilCompleted(building);
  co_return &dynamic_cast<IFactory&>(building);
}

Task<IUnit*> Tutorial::StartEnemyUnit(IFactory& factory, const IPrefabKey& key) {
  // The unit may not exist yet when this call returns, so the loop looks for it once per frame.
  factory.StartBuildingUnit(_parts->battle.Factories().PrefabFactory().GetUnitWrapperPrefab(key));
  while (!factory.UnitUnderConstruction()) co_await GetScene().NextFrame(*this);
  co_return factory.UnitUnderConstruction();
}

// Speeds up an enemy aircraft that comes from far away, and damages it, so that the player doesn't have to watch it for
// a minute.
Task<> Tutorial::HurryAircraft(IUnit& unit) {
  constexpr float boost = 8, boostInS = 3.2f, damageFraction = 0.85f;
  // Takes 85% of the full health: an aircraft with 200 points loses 170, so that a few hits are
  // enough. The unit isn't used again after the wait below, since it may have been destroyed by
  // then.
  unit.TakeDamage(damageFraction * unit.MaxHealth(), nullptr);
  auto& provider = GetScene().Make<BoostProvider>(boost);
  GlobalBoostProviders& boosts = _parts->battle.Theirs().CruiserSpecificFactories().GlobalBoostProviders();
  // The list belongs to the whole enemy cruiser and not to this unit, so the boost is taken out
  // again after 3.2 seconds.
  boosts.AircraftBoostProviders.Add(&provider);
  co_await GetScene().Seconds(*this, boostInS);
  boosts.AircraftBoostProviders.Remove(&provider);
}

Task<> Tutorial::FocusDrones() {
  const std::string station = NameOf(Buildings::DroneStation);
  const std::string artillery = NameOf(Buildings::Artillery);
  co_await LookAt(&ICameraFocuser::FocusOnPlayerCruiser);
  co_await Explain("Steps/DroneFocus/IntroMessage");
  // Keeps both buildings unfinished, so that the player can try out moving builders between them.
  _parts->battle.BuildSpeedOf(Faction::Blues).SetBuildSpeed(BuildSpeed::InfinitelySlow);
  // Uses Order instead of Build, because Build would wait for a completion that can't come at this
  // build speed.
  co_await Order(BuildingCategory::Factory, Buildings::DroneStation, {.Type = SlotType::Utility},
                 texts::Fill(WordsOf("Steps/DroneFocus/ConstructBuilderBay"), {station}));
  // Has to be the last building ordered, because the next steps and Win find the artillery through
  // _lastStarted.
  co_await Order(BuildingCategory::Offence, Buildings::Artillery, {.Type = SlotType::Platform},
                 texts::Fill(WordsOf("Steps/DroneFocus/ConstructArtillery"), {artillery}));
  co_await Explain("Steps/DroneFocus/BuildSpeedExplanation");
  co_await ShowBuildersButton();

  // From here on, the hotkeys stay permitted until the end of the tutorial, unlike in
  // TryNavigationButtons.
  _parts->navigation.HotkeyFilter.SetIsMatch(true);
  co_await LetTry("Steps/DroneFocus/SwitchBuilderFocus", {artillery, station});
  _parts->uiManager.HideCurrentlyShownMenu();
}

// Shows the player the button that calls builders to a selected building. Everything in the highlighted area can be
// pressed, so the waiting marks are hidden.
Task<> Tutorial::ShowBuildersButton() {
  // Without this permission, the player couldn't select the building that SelectLastStarted waits
  // for.
  _parts->uiManagerPermissions = {.CanShowItemDetails = true, .CanDismissItemDetails = true};
  SceneObject& marks = _parts->hud.GetWaitingMarks().GameObject();
  marks.SetActive(false);
  co_await SelectLastStarted();
  co_await Explain("Steps/DroneFocus/ClickBuildersButton", On(_parts->hud.ItemDetails().ToggleDronesButton()),
                   Dismiss::Ok, {texts::Find("BattleScene/ToggleDronesButton")});
  marks.SetActive(true);
}

// Makes the player select the building that was started last.
Task<> Tutorial::SelectLastStarted() {
  Say("Steps/DroneFocus/ClickBuilding");
  _highlighted = On(*_lastStarted);
  // The player may select other buildings first, so each change is compared with the wanted one.
  // If that one is selected already, there is no wait.
  const ObservableValue<ITarget*>& selected = _parts->hud.ItemDetails().SelectedItem();
  while (selected.Value() != _lastStarted) co_await Next(selected.ValueChanged());
  _highlighted = nullptr;
}

Task<> Tutorial::ChangeSpeed() {
  // Closes the details that the player opened while moving builders.
  _parts->uiManager.HideItemDetails();
  // Also makes FadeButtons show the speed buttons.
  _parts->hud.Filters().SpeedButtons().SetIsMatch(true);
  _parts->navigation.NavigationFilter.SetIsMatch(true);
  co_await Explain("Steps/GameSpeed/Buttons", On(_parts->hud.Speeds().SpeedButtonPanel()));
  co_await LetTry("Steps/GameSpeed/TryButtons");
}

Task<> Tutorial::Win() {
  constexpr float accuracyBoost = 20, fireRateBoost = 3;  // let the artillery win soon
  const std::string artillery = NameOf(Buildings::Artillery);
  // FocusDrones had all but stopped the player's construction, and the artillery would never be
  // finished without this.
  _parts->battle.BuildSpeedOf(Faction::Blues).SetBuildSpeed(BuildSpeed::Normal);
  co_await LookAt(&ICameraFocuser::FocusOnPlayerCruiser);
  Say("Steps/Endgame/WaitForArtillery", {artillery});
  co_await WaitUntilCompleted(*_lastStarted);  // the artillery from FocusDrones

  GlobalBoostProviders& boosts = _parts->battle.Mine().CruiserSpecificFactories().GlobalBoostProviders();
  // These two boosts stay until the battle is over, so nothing removes them, unlike the one in
  // HurryAircraft.
  boosts.TurretAccuracyBoostProviders.Add(&GetScene().Make<BoostProvider>(accuracyBoost));
  boosts.OffenseFireRateBoostProviders.Add(&GetScene().Make<BoostProvider>(fireRateBoost));
  co_await LookAt(&ICameraFocuser::FocusOnOverview);
  Say("Steps/Endgame/WaitForVictory", {artillery});
  // The enemy may have been destroyed while the camera was still moving. Its event wouldn't come
  // again, so the state is checked first.
  if (!_parts->battle.Theirs().IsDestroyed()) co_await Next(_parts->battle.Theirs().Destroyed());
}

// ---------------------------------------------------------------- steps

template <class... Events>
Completion<> Tutorial::EitherOf(const Events&... events) {
  // Each handler holds a copy of this completion, and the copies share one state. The first event
  // sets it, and later ones find it done and do nothing. The subscriptions stay in _waits until
  // ShowLate removes them.
  Completion<> raised;
  const auto set = [raised] {
    if (!raised.IsDone()) raised.Set();
  };
  (_waits.push_back({events.Subscribe(set), raised}), ...);
  return raised;
}

void Tutorial::Say(const std::string& key, const std::vector<std::string>& names) {
  // Remembers the key and the names, so that ShowFrame can say the same again in the words for
  // another input device. FadeButtons also reads _step.
  _step = key;
  _names = names;
  _saidFor = Input::Current().LastInputDevice();
  std::string text = WordsOf(key);
  // Fills in one or two names. With any other number, the text is shown as it was found.
  if (names.size() == 1) text = texts::Fill(text, {names[0]});
  if (names.size() == 2) text = texts::Fill(text, {names[0], names[1]});
  if (!_hasEnded) _panel->DisplayText(text);
}

// Shows a text that stays the same when the player switches to another input device.
void Tutorial::SayWords(const std::string& words) {
  // An empty _saidFor keeps ShowFrame from repeating the text. These words are already filled in,
  // so there is no key from which to look them up for another device.
  _saidFor.reset();
  _panel->DisplayText(words);
}

std::string Tutorial::WordsOf(const std::string& key) {
  return texts::FindFor(Input::Current().LastInputDevice(), "Tutorial/" + key);
}

// Takes its arguments by value, because a coroutine may continue after the caller's temporaries
// are gone. An empty place highlights nothing.
Task<> Tutorial::Explain(std::string key, Place what, Dismiss dismiss, std::vector<std::string> names) {
  Say(key, names);
  if (!_hasEnded) _highlighted = std::move(what);  // not after the end, when it would cover the sinking cruiser
  ui::ClickableTogglable& button = dismiss == Dismiss::Ok ? _panel->OkButton() : _panel->DoneButton();
  button.SetEnabled(true);
  co_await Next(button.Clicked());
  Input::Current().Consume(keys::Space);  // otherwise, the same press would also activate the next highlight
  button.SetEnabled(false);
  _highlighted = nullptr;
  _panel->SetIsVisible(false);
}

Task<> Tutorial::LetTry(std::string key, std::vector<std::string> names) {
  // Not a coroutine itself: it hands over the task of Explain, with an empty place, so that the
  // player can try things out with nothing darkened.
  return Explain(std::move(key), nullptr, Dismiss::Done, std::move(names));
}

Task<> Tutorial::LookAt(Focus focus) {
  (_parts->camera.CameraFocuser.*focus)();
  co_await GetScene().NextFrame(*this);  // the camera has to start moving first
  co_await Next(_parts->camera.CameraAdjuster.CompletedAdjustment());
}

Task<> Tutorial::WaitUntilCompleted(IBuildable& buildable) {
  // A building that is already complete wouldn't raise the event again, and the script would wait
  // forever.
  if (buildable.GetBuildableState() != BuildableState::Completed) co_await Next(buildable.CompletedBuildable());
}

Task<> Tutorial::Build(BuildingCategory category, const IPrefabKey& key, SlotSpecification wanted, std::string text) {
  IBuilding& building = *co_await Order(category, key, wanted, std::move(text));
  Say("Steps/ConstructBuliding/WaitStep", {NameOf(key)});
  co_await WaitUntilCompleted(building);
}

// Has the player order a building, and returns it. Only permits the given category, building and slot.
Task<IBuilding*> Tutorial::Order(BuildingCategory category, const IPrefabKey& key, SlotSpecification wanted,
                                 std::string text) {
  SayWords(text);
  // Keeps the build menu visible in FadeButtons, even before a category is open.
  _isOrdering = true;
  co_await OpenCategory(category);

  // The script chooses the slot, not the player. The same slot is then permitted, highlighted and
  // finally asked for its building.
  ISlot& slot = *_parts->battle.Mine().SlotAccessor().GetFreeSlot(wanted);
  Permit(&key, &slot);
  co_await PlaceBuilding(CardOf(category, key), slot);
  Permit(nullptr, nullptr);
  _isOrdering = false;
  // The slot has its building by now, because PlaceBuilding waits for that.
  co_return slot.Building().Value();
}

void Tutorial::Permit(const IPrefabKey* building, const ISlot* slot) {
  _parts->slotPermitter.SetPermittedSlot(slot);
  _parts->hud.Filters().TutorialBuilding()->SetPermittedBuilding(building);
}

// Highlights the building's card and then the slot, until the player has placed the building there.
Task<> Tutorial::PlaceBuilding(IBuildableButton& card, ISlot& slot) {
  _highlighted = On(card);
  co_await EitherOf(card.Clicked(), slot.Building().ValueChanged());  // the player may also drag the card to the slot
  // Still empty after a click on the card, so the slot is next. If the card was dragged, the
  // building is already there, and this part is skipped.
  if (!slot.Building().Value()) {
    _highlighted = On(slot);
    co_await Next(slot.Building().ValueChanged());
  }
  _highlighted = nullptr;
}

IBuildableButton& Tutorial::CardOf(BuildingCategory category, const IPrefabKey& key) const {
  for (IBuildableButton* card : _parts->hud.GetBuildMenu().GetBuildingButtons(category)) {
    // Cards are matched by their displayed name, so two buildings in one category mustn't share a
    // name.
    if (card->Buildable()->Name() == NameOf(key)) return *card;
  }
  throw std::runtime_error("The build menu lacks " + NameOf(key));
}

// Makes the player open a category of the build menu.
Task<> Tutorial::OpenCategory(BuildingCategory category) {
  IBuildMenu& menu = _parts->hud.GetBuildMenu();
  IBuildingCategoryButton& button = *menu.GetBuildingCategoryButton(category);
  _parts->hud.Filters().Categories().AllowSingleCategory(category);
  _highlighted = On(button);
  co_await Next(button.Clicked());
  // From now on the player can't switch to another category, which would take away the card that
  // is highlighted next. The loop then waits until the panel has finished opening.
  _parts->hud.Filters().Categories().AllowNoCategories();
  while (menu.SelectorPanel().State().Value() != ui::PanelState::Shown) co_await GetScene().NextFrame(*this);
}

std::string Tutorial::NameOf(const IPrefabKey& building) const {
  return _parts->battle.Factories().PrefabFactory().GetBuildingWrapperPrefab(building).Buildable().Name();
}

// ---------------------------------------------------------------- highlights

Tutorial::Place Tutorial::On(IHighlightable& element) const {
  // Holds a reference to the element, which therefore has to exist for as long as it is
  // highlighted. This is true of the other overloads, too.
  return [this, &element] {
    HighlightArgsFactory factory(_parts->camera.MainCamera);
    return element.CreateHighlightArgs(factory);
  };
}

Tutorial::Place Tutorial::On(const SceneObject& element) const {
  return [this, &element] {
    return HighlightArgsFactory(_parts->camera.MainCamera).CreateForOnCanvasObject(element.Get<ui::Rect>(), 1);
  };
}

// Returns the box around everything that is drawn: a single picture, like that of a cruiser with its masts, or several
// parts, like a gun and its barrel.
static Bounds FindBox(const ITarget& target) {
  if (const auto* const whole = target.GameObject().Find<SpriteRenderer>()) return whole->WorldBounds();
  std::optional<Bounds> all;
  // Inactive parts aren't drawn, so they mustn't widen the box. Parts from (0, 0) to (2, 1) and
  // from (1, 0) to (4, 3) give a box from (0, 0) to (4, 3).
  for (const auto* part : target.GameObject().FindAllBelow<SpriteRenderer>(SceneObject::Inactive::LeftOut)) {
    const Bounds bounds = part->WorldBounds();
    // Starts with the first part instead of a default box, which could include a point where
    // nothing is drawn.
    if (!all) all = bounds;
    all->Include(bounds.min);
    all->Include(bounds.max);
  }
  // With nothing drawn, the target's own position and size have to do.
  return all.value_or(Bounds::Around(target.Position(), target.Size()));
}

Tutorial::Place Tutorial::On(const ITarget& target) const {
  return [this, &target] {
    const Bounds box = FindBox(target);
    return HighlightArgsFactory(_parts->camera.MainCamera).CreateForInGameObject(box.Centre(), box.Size());
  };
}

Tutorial::Place Tutorial::On(const ISlot& slot) const {
  return [this, &slot] {
    // Moves the area up by one unit and enlarges it by a fifth: a slot of 1 by 0.5 is framed as
    // 1.2 by 0.6.
    return HighlightArgsFactory(_parts->camera.MainCamera)
        .CreateForInGameObject(slot.Position() + Vector2{0, 1}, slot.Size() * 1.2f);
  };
}

std::optional<Vector2> Tutorial::PlaceToPress() const {
  return _highlighted ? std::optional(_highlighted().CenterPosition()) : std::nullopt;
}

// Return and Space press the highlighted object, unless they answer an explanation or the menu is open.
void Tutorial::ShowFrame(float) {
  const Input& input = Input::Current();
  const bool hasDeviceChanged = _saidFor && _saidFor != input.LastInputDevice();
  // Only a visible text is repeated, as Say would otherwise bring back one that has been
  // dismissed. Passes a copy of the names, because Say assigns to _names while it still reads its
  // argument.
  if (hasDeviceChanged && _panel->IsVisible()) Say(_step, std::vector(_names));

  const bool isPressed = input.WasReleased(keys::Return) || input.WasReleased(keys::Space);
  // A time scale of 0 means that the game is paused, which is taken as a sign of the open menu.
  const bool isMenuOpen = GetScene().GetClock().TimeScale() == 0;
  if (isPressed && _highlighted && !isMenuOpen && !IsAnswerShown()) PressHighlighted();
}

bool Tutorial::IsAnswerShown() const {
  return _panel->OkButton().GameObject().IsActiveInScene() || _panel->DoneButton().GameObject().IsActiveInScene();
}

// Clicks the highlighted object, and then returns the pointer to where it was.
void Tutorial::PressHighlighted() {
  using Kind = PointerChange::Kind;
  Input& input = Input::Current();
  input.Consume(keys::Return);  // nothing else may react to the same press
  input.Consume(keys::Space);
  if (!input.router) return;
  // Computed at the moment of the press, since the object may have moved.
  const Vector2 place = _highlighted().CenterPosition();
  // The pointer first has to be over the object, and pressing and releasing in the same place
  // makes a click. All four changes are passed on together.
  input.router->Route(
      {{Kind::Move, place}, {Kind::Down, place}, {Kind::Up, place}, {Kind::Move, input.pointerPosition}});
}

static void Fade(ui::CanvasGroup& buttons, float wantedAlpha, float maxChange) {
  // Moves towards the goal by at most maxChange and never beyond it: from 0.9 to 1 with a limit of
  // 0.2, it adds 0.1.
  buttons.alpha += Clamp(wantedAlpha - buttons.alpha, -maxChange, maxChange);
  // Depends on the goal and not on the current alpha, so buttons that are fading out let clicks
  // through at once.
  buttons.blocksPointer = wantedAlpha > 0;
}

// Hides buttons that the player can't use yet. They appear when a step needs them, or when the player presses a key
// that does the same as one of them.
void Tutorial::FadeButtons() {
  constexpr float fadeTimeInS = 0.25f, shown = 1, dimmed = 0.5f, hidden = 0;
  // A complete fade takes a quarter of a second: at 60 frames per second, each frame changes alpha
  // by about 0.067. Unscaled time lets it go on while the game is paused.
  const float maxChange = GetScene().GetClock().UnscaledDeltaTime() / fadeTimeInS;
  Hud& hud = _parts->hud;
  const bool isSpeedChanged = !hud.Speeds().NormalSpeedButton().IsSelected();
  // Also true while the panel is sliding in or out, so the menu doesn't vanish around it.
  const bool isCategoryOpen = hud.GetBuildMenu().SelectorPanel().State().Value() != ui::PanelState::Hidden;
  const bool canChangeSpeed = hud.Filters().SpeedButtons().IsMatch();
  const bool canChangeView = _parts->navigation.NavigationButtonsFilter.IsMatch();
  Fade(*speeds, canChangeSpeed || isSpeedChanged ? shown : hidden, maxChange);
  Fade(*views, canChangeView ? shown : hidden, maxChange);
  Fade(*buildMenu, _isOrdering || isCategoryOpen ? shown : hidden, maxChange);

  // The menu can be opened at any time, but shouldn't outshine what is highlighted.
  const bool isMenuExplained = _step == "Steps/MainMenu";
  // Stays at full strength in the step that highlights the menu button itself.
  Fade(*menuButton, _highlighted && !isMenuExplained ? dimmed : shown, maxChange);
}

void Tutorial::ShowLate(float) {
  // Drops waits that are over, along with their subscriptions. This happens here and not in the
  // handlers, which are still running when they set the completion.
  std::erase_if(_waits, [](const Wait& wait) { return wait.raised.IsDone(); });
  // Before the tutorial begins there is no highlighter, and the parts that FadeButtons reads are
  // missing, too.
  if (!_highlighter) return;
  FadeButtons();
  if (_highlighted) {
    _highlighter->Highlight(_highlighted());
  } else {
    _highlighter->Unhighlight();
  }
}

}  // namespace warfleet::tutorial
