/*
 * Sets up and updates the display around a battle: health bars, builder counts, build menu, item
 * details, notices, help and hints. Hud::Initialise stores the battle, hands its cruisers, rules
 * and sounds to the panels and links them through events, so that later changes travel from a
 * monitor or an observable value to the panel that shows them. DronesPanel polls its cruiser in
 * ShowFrame instead. The selected item, held by the item details, drives both the highlighting and
 * the choice of whether a hint may appear. GiveHints is a separate call that needs the battle
 * stored by Initialise.
 */
#include "battle/scene/hud_panels.h"

#include <fmt/format.h>

#include "battle/battle.h"
#include "battle/factories.h"
#include "battle/hulls/monitors.h"
#include "battle/hulls/visible_drones.h"
#include "battle/scene/attackers.h"
#include "battle/scene/build_menu.h"
#include "battle/scene/click_handlers.h"
#include "battle/scene/explanation_panel.h"
#include "battle/scene/game_speed.h"
#include "battle/scene/help_labels.h"
#include "battle/scene/hints.h"
#include "battle/scene/item_details.h"
#include "battle/scene/losses.h"
#include "battle/scene/navigation_buttons.h"
#include "battle/scene/ui_manager.h"
#include "battle/scene/waiting_marks.h"
#include "engine/base/enums.h"
#include "engine/base/random.h"
#include "engine/drawing/camera.h"
#include "engine/input/input.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/texts.h"
#include "ui/figure.h"

namespace warfleet::battle {

// UserTargetTracker isn't listed, because it is no component of a scene object: HighlightSelected
// creates it with make_unique.
static const RegisterComponents<CruiserHealthBar, DronesPanel, InformatorDismisser, TargetIndicatorController, Hud>
    registered;

// Divides pixels per metre by pixels per display unit, which leaves units per metre. With 50
// pixels to a metre and 2 pixels to a unit, a metre is 25 units long on the display.
float UnitsPerMetre(const ui::Rect& display, const Camera& camera) {
  constexpr float minPixelsPerUnit = 0.01f;  // avoids a division by 0 if the window has no height
  return camera.PixelsPerMetre() / std::max(minPixelsPerUnit, display.PixelsPerUnit());
}

HighlightArgs HighlightablePanel::CreateHighlightArgs(IHighlightArgsFactory& factory) {
  return factory.CreateForOnCanvasObject(ui::Rect::Of(GameObject()), 1);
}

// ---------------------------------------------------------------- health

void CruiserHealthBar::AddFields(Fields& fields) {
  fields.Add("name", name).Child("Name");
  fields.Add("health", health).Child("Health");
  fields.Add("dial", dial).Child("Bar/Fill");
  fields.Add("captain", captain).Child("Captain/Portrait");
  fields.Add("mark", mark).Child("Mark");
  fields.Add("damageTakenIndicator", damageTakenIndicator).Child("DamageTaken");
  fields.Add("lowHealthFeedback", lowHealthFeedback).Child("LowHealth");
}

// Both indicators are switched off first, so they stay hidden until an event shows them. The last
// call fills the bar at once, as the listeners only react to later changes.
void CruiserHealthBar::Initialise(ICruiser& cruiser, const Commander& commander) {
  _cruiser = &cruiser;
  name->SetText(commander.name);
  captain->GameObject().Get<ui::Image>().SetSprite(commander.portrait);
  mark->SetActive(commander.isMarked);
  damageTakenIndicator->SetActive(false);
  lowHealthFeedback->SetActive(false);
  const IHealthStateMonitor& monitor = GetScene().Make<HealthStateMonitor>(cruiser);
  // Runs on each change of state, so the warning also disappears when the cruiser leaves the
  // severely damaged state. The lambda keeps a reference to the monitor, which therefore has to
  // live as long as this subscription.
  Listen(monitor.HealthStateChanged(),
         [this, &monitor] { lowHealthFeedback->SetActive(monitor.HealthState() == HealthState::SeverelyDamaged); });
  Listen(cruiser.HealthChanged(), [this] { Update(); });
  Listen(cruiser.Damaged(), [this] { Flash(); });
  Update();
}

void CruiserHealthBar::Update() {
  // The dial takes a fraction: 450 of 600 health gives 0.75.
  dial->fillAmount = _cruiser->Health() / _cruiser->MaxHealth();
  // Rounded up, so a cruiser that barely survives with 0.3 health shows 1 and not 0.
  health->SetText(texts::Number(std::ceil(_cruiser->Health())));
}

void CruiserHealthBar::Flash() {
  // A hit during a flash neither restarts nor extends it. With hits at 0 s and 0.3 s the indicator
  // goes out at 0.5 s, and only a hit after that lights it again. Without this check, each hit
  // under heavy fire would schedule another switch-off, and an early one could cut a later flash
  // short.
  if (damageTakenIndicator->IsActive()) return;
  constexpr float flashInS = 0.5f;
  damageTakenIndicator->SetActive(true);
  GetScene().Defer(*this, flashInS, [this] { damageTakenIndicator->SetActive(false); });
}

// ---------------------------------------------------------------- drones

void DronesPanel::AddFields(Fields& fields) {
  fields.Add("numOfDrones", numOfDrones).Child("Number");
  fields.Add("numOfFreeDrones", numOfFreeDrones).Child("Parts/Free");
  fields.Add("repairers", repairers).Child("Parts/Repairing");
  fields.Add("numOfRepairers", numOfRepairers).Child("Parts/Repairing/Number");
  fields.Add("highlight", highlight).Child("Parts/Highlight");
  fields.Add("icon", icon).Child("Icon");
  fields.Add("pauseButton", pauseButton);
}

void DronesPanel::Initialise(const ICruiser& cruiser, const IDroneManagerMonitor& droneManagerMonitor) {
  _cruiser = &cruiser;
  _monitor = &droneManagerMonitor;
  ShowFrame(0);
}

// Compares the current numbers with those shown last and touches the texts only if something
// differs.
void DronesPanel::ShowFrame(float) {
  // Frames can come before Initialise has set the cruiser.
  if (!_cruiser) return;
  // Has to come before the comparison below, since the pause button can appear or vanish while the
  // numbers stay the same.
  MakeRoomForPauseButton();
  const IDroneManager& drones = _cruiser->DroneManager();
  const int all = drones.NumOfDrones();
  const int repairing = _cruiser->RepairManager().NumOfDrones();
  int free = all;
  // Free builders are those that no consumer holds: of 10 builders, with consumers holding 4 and
  // 2, 4 are free. The number of repairers is read separately and isn't subtracted here.
  for (const IDroneConsumer* consumer : drones.DroneConsumers().Items()) free -= consumer->NumOfDrones();

  // Both conditions are needed. Without the second, the panel would still be highlighted as idle
  // just after builders were given work.
  const bool areIdle = _monitor->AreDronesIdle() && free == all;  // the monitor notices new work a moment later

  // Everything that the lines below display must be part of this value. A new number that is left
  // out of it would not be refreshed when it alone changes.
  const Shown shown{all, free, repairing, areIdle};
  if (shown == _shown) return;
  _shown = shown;

  constexpr int maxShown = 99;  // there is only room for two digits
  // At least two digits and at most 99: 7 is shown as 07 and 120 as 99. The limit applies to this
  // text only, so the free builders and repairers keep their real numbers.
  numOfDrones->SetText(fmt::format("{:02}", std::min(all, maxShown)));
  numOfFreeDrones->SetText(texts::Fill(texts::Find("BattleScene/FreeBuilders"), {std::to_string(free)}));
  numOfRepairers->SetText(std::to_string(repairing));
  repairers->SetActive(repairing > 0);
  highlight->SetActive(areIdle);
  numOfFreeDrones->SetColour(areIdle ? ui::DarkInk : ui::Brass);
}

// The pause button isn't always shown. It needs a part of the panel's place, so the icon shrinks.
void DronesPanel::MakeRoomForPauseButton() {
  const bool isBesideButton = pauseButton->IsActiveInScene();
  const float width = isBesideButton ? 244 : 322, iconSize = isBesideButton ? 40 : 64;
  ui::Rect& rect = ui::Rect::Of(GameObject());
  // The exact comparison of floats works because the width is set from the same two whole numbers.
  // The icon is resized only together with the width, so a panel that starts at 322 must already
  // have an icon of 64, and one that starts at 244 an icon of 40.
  if (rect.width == width) return;
  rect.SetWidth(width);
  icon->SetSize({iconSize, iconSize});
}

// ---------------------------------------------------------------- small panels

bool InformatorDismisser::OnPointer(const PointerEvent& event) {
  if (event.kind != PointerEvent::Kind::Click || event.button != 0 || !_uiManager) return false;
  if (!_player->PassToSlot(event)) _uiManager->HideItemDetails();
  return true;
}

void TargetIndicatorController::Show(Vector2 position) {
  // Moved before the restart, so the animation begins at the new position.
  GameObject().SetWorldPosition(position);
  GameObject().SetActive(false);  // restarts its animation
  GameObject().SetActive(true);
}

// Both values share one update, because the colour depends on the two together: an item selected
// in the battle takes precedence over the building that waits for builders. Nothing is coloured
// until one of the values changes. The lambda keeps references to both values, so they must
// outlive this tracker.
UserTargetTracker::UserTargetTracker(const ObservableValue<ITarget*>& itemShownInInformator,
                                     const ObservableValue<ITarget*>& awaitedBuilding) {
  const auto update = [this, &itemShownInInformator, &awaitedBuilding] {
    ITarget* const shown = itemShownInInformator.Value();
    // The selected item can also be a card of the build menu, which isn't in the scene. The
    // awaited building then keeps its highlight, just as when nothing is selected.
    if (shown && shown->IsInScene()) {
      Highlight(shown, TargetColours::Selected);
    } else {
      Highlight(awaitedBuilding.Value(), TargetColours::Awaited);
    }
  };
  Listen(itemShownInInformator.ValueChanged(), update);
  Listen(awaitedBuilding.ValueChanged(), update);
}

void UserTargetTracker::Highlight(ITarget* target, Colour colour) {
  // The old target is reset before the new one is coloured. If both are the same, as when the
  // player selects the awaited building, it ends up in the new colour. A null target only removes
  // the highlight.
  if (_highlighted) _highlighted->SetColor(TargetColours::Default);
  _highlighted = target;
  if (_highlighted) _highlighted->SetColor(colour);
}

// ---------------------------------------------------------------- the whole display

Hud::Hud() = default;
Hud::~Hud() = default;

void Hud::AddFields(Fields& fields) {
  fields.Add("leftCruiser", cruiserHealth[0]).Child("LeftCruiser");
  fields.Add("rightCruiser", cruiserHealth[1]).Child("RightCruiser");
  fields.Add("waitingMarks", waitingMarks).Child("WaitingMarks");
  fields.Add("attackers", attackers).Child("Attackers");
  fields.Add("notice", notice).Child("Notice");
  fields.Add("losses", losses).Child("Losses");
  fields.Add("captains", captains).Child("Captains");
  fields.Add("drones", drones).Child("Drones");
  fields.Add("buildMenu", buildMenu).Child("BuildMenu");
  fields.Add("popLimitReachedFeedback", popLimitReachedFeedback).Child("PopLimitReached");
  fields.Add("itemDetails", itemDetails).Child("Details");
  fields.Add("speeds", speeds).Child("Speeds");
  fields.Add("explanation", explanation).Child("Explanation");
  fields.Add("helpButton", helpButton).Child("Buttons/Help");
  fields.Add("helpLabels", helpLabels).Child("HelpLabels");
}

// The order matters. The battle comes first because IsTutorial, IsMatch and the steps below read
// it. The filters must exist before the build menu, the details and the speeds receive them. The
// build menu is filled before its buttons and selector panel are passed on, and the UI manager
// comes last, when the build menu and details that it receives have been initialised.
void Hud::Initialise(const Args& args) {
  _battle = &args.battle;
  _filters = std::make_unique<HudFilters>(_battle->Mine(), IsTutorial());
  popLimitReachedFeedback->SetActive(false);

  ShowCruisers(args);
  ShowWarnings(args);
  FillBuildMenu(args);
  ConnectDetails(args);
  explanation->Initialise(_battle->Factories().Sound().UISoundPlayer());
  ConnectSpeeds(args);
  HighlightSelected();
  ConnectHelp(args);
  TellWhenNoSlotIsFree(args.uiManager);
  ConnectUIManager(args.uiManager);
}

bool Hud::IsTutorial() const { return _battle->Context().rules.mode == GameMode::Tutorial; }
bool Hud::IsMatch() const { return _battle->Context().rules.IsMatch(); }

void Hud::ShowCruisers(const Args& args) {
  Cruiser& player = _battle->Mine();
  Cruiser& enemy = _battle->Theirs();
  HealthBarOf(player.GetFaction()).Initialise(player, args.mine);
  HealthBarOf(enemy.GetFaction()).Initialise(enemy, args.theirs);
  // Created before the drones panel is initialised, because the panel keeps a pointer to it.
  _droneManagerMonitor = &GetScene().Make<DroneManagerMonitor>(player.DroneManager(), GetScene());
  drones->Initialise(player, *_droneManagerMonitor);
  for (const Cruiser* cruiser : {&player, &enemy}) {
    const char* const news = cruiser == &player ? "BattleScene/YouSink" : "BattleScene/EnemySinks";
    // Runs when either cruiser sinks, with the news chosen from the player's point of view. The
    // help label manager is created only later, in ConnectHelp, so no cruiser may be destroyed
    // before Initialise has finished.
    Listen(cruiser->Destroyed(), [this, news] {
      // The battle is over, and the sinking cruiser has the stage.
      notice->ShowLastMessage(texts::Find(news));
      drones->GameObject().SetActive(false);
      waitingMarks->GameObject().SetActive(false);
      buildMenu->GameObject().SetActive(false);
      losses->GameObject().SetActive(false);
      _helpLabelManager->HideHelpLabels();
      helpButton->SetEnabled(false);  // there is nothing left to explain
    });
  }
}

void Hud::ShowWarnings(const Args& args) {
  Cruiser& player = _battle->Mine();
  Cruiser& enemy = _battle->Theirs();
  ISingleSoundPlayer& soundPlayer = _battle->Factories().Sound().UISoundPlayer();
  waitingMarks->Initialise(player, _battle->CommandsOf(player.GetFaction()), args.uiManager, soundPlayer);
  // The tutorial leaves the attackers panel uninitialised, so code that uses it beyond showing,
  // hiding or moving it has to check the mode first.
  if (!IsTutorial()) attackers->Initialise(player, enemy, args.uiManager, args.cameraFocuser, soundPlayer);
  losses->Initialise({*_battle, *notice, *explanation, soundPlayer});
  if (IsMatch()) {
    LetCaptainsReact(player);
    LetCaptainsReact(enemy);
  }
}

void Hud::FillBuildMenu(const Args& args) {
  Cruiser& player = _battle->Mine();
  ISoundFactoryProvider& sound = _battle->Factories().Sound();
  const SideSetup& side = _battle->Context().rules.Of(player.GetFaction());
  const PrefabOrganiser organiser(side, _battle->Factories().PrefabFactory(), args.staticData);
  buildMenu->Initialise({.uiManager = args.uiManager,
                         .commands = _battle->CommandsOf(player.GetFaction()),
                         .buildables = organiser.GetBuildables(),
                         .rules = side,
                         .filters = _filters->All(),
                         .playerCruiserFocusHelper = args.playerCruiserFocusHelper,
                         .eventSoundPlayer = IsTutorial() ? sound.DummySoundPlayer() : sound.PrioritisedSoundPlayer(),
                         .uiSoundPlayer = sound.UISoundPlayer(),
                         .playerCruiser = player});
  if (!IsTutorial()) buildMenu->InviteToBegin();
}

void Hud::ConnectDetails(const Args& args) {
  Cruiser& player = _battle->Mine();
  itemDetails->Initialise({.uiManager = args.uiManager,
                           .commands = _battle->CommandsOf(player.GetFaction()),
                           .userChosenTargetHelper = _battle->UserChosenTargetHelper(),
                           .cruiser = player,
                           .buildMenu = buildMenu->GameObject(),
                           .rules = _battle->Context().rules.Of(player.GetFaction()),
                           .filters = _filters->All(),
                           .soundPlayer = _battle->Factories().Sound().UISoundPlayer()});
  Listen(itemDetails->Demolishing(), [this](const IBuilding* building) { losses->Expect(*building); });
  // A demolition requires holding the button, so a short press gets a tip instead of no response.
  Listen(itemDetails->ReleasedTooEarly(), [this] { notice->ShowMessage(texts::Find("BattleScene/Tips/Delete")); });
  itemDetails->HideDetails();
}

void Hud::ConnectSpeeds(const Args& args) {
  // A match is passed on as PvP_1VS1 whatever mode its rules contain. The speeds are initialised
  // even in a match, where they are hidden, as Speeds() returns them in every mode.
  const GameMode mode = IsMatch() ? GameMode::PvP_1VS1 : _battle->Context().rules.mode;
  speeds->Initialise(_battle->Factories().Sound().UISoundPlayer(), _filters->SpeedButtons(), args.time, mode);
  if (IsMatch()) speeds->GameObject().SetActive(false);  // neither player of a match may change the speed
}

void Hud::ConnectHelp(const Args& args) {
  _helpLabelManager =
      std::make_unique<HelpLabelManager>(args.navigationPermitterManager, *helpLabels, buildMenu->SelectorPanel(),
                                         [this] { return itemDetails->GameObject().IsActive(); });
  // The speeds themselves are hidden in a match, so their labels would point at nothing.
  if (IsMatch()) helpLabels->HideSpeeds();
  helpButton->Initialise(_battle->Factories().Sound().UISoundPlayer(), *_helpLabelManager);
  // The tutorial explains the display step by step, and a help label could cover what is being highlighted.
  helpButton->GameObject().SetActive(!IsTutorial());
  Listen(args.uiManager.SelectionChanged(),
         [this] { _helpLabelManager->HideHelpLabels(); });  // also on a press on the sea
  const ObservableValue<bool>& isHelpShown = _helpLabelManager->IsShown();
  // Help and attackers take turns: the attackers disappear while the labels are shown and return
  // when the labels go. Whatever hides the labels, be it a new selection or the end of the battle,
  // changes this value and so restores the display too.
  Listen(isHelpShown.ValueChanged(), [this, &isHelpShown] {
    explanation->MakeRoomForLabel(isHelpShown.Value());
    attackers->GameObject().SetActive(!isHelpShown.Value());
  });
}

// Highlights the selected item in the battle, or its card in the build menu.
void Hud::HighlightSelected() {
  _colourController =
      std::make_unique<BuildableButtonColourController>(itemDetails->SelectedItem(), buildMenu->BuildableButtons());
  _userTargetTracker =
      std::make_unique<UserTargetTracker>(itemDetails->SelectedItem(), waitingMarks->AwaitedBuilding());
}

void Hud::ConnectUIManager(UIManager& uiManager) {
  Cruiser& player = _battle->Mine();
  ISoundFactoryProvider& sound = _battle->Factories().Sound();
  // Until this call, the dismisser has no UI manager and lets clicks pass.
  GameObject().Get<InformatorDismisser>().Initialise(uiManager, player);
  uiManager.Initialise({.PlayerCruiser = player,
                        .EnemyCruiser = _battle->Theirs(),
                        .BuildMenu = *buildMenu,
                        .DetailsManager = *itemDetails,
                        .SoundPlayer = sound.PrioritisedSoundPlayer(),
                        .UISoundPlayer = sound.UISoundPlayer(),
                        .Commands = _battle->CommandsOf(player.GetFaction())});
}

void Hud::TellWhenNoSlotIsFree(UIManager& uiManager) {
  Listen(uiManager.NoSlotIsFree(), [this](SlotType type) {
    // The text is kept so that the next change of selection can withdraw this very message. Each
    // slot type needs its own text, as its name completes the key.
    _noPlace = texts::Find("BattleScene/NoPlace/" + NameOf(type));
    notice->ShowMessage(_noPlace);
  });
  Listen(uiManager.SelectionChanged(), [this] { notice->Withdraw(_noPlace); });
}

// Mirrors the panels by exchanging their left and right values: 20 and 300 become 300 and 20. A
// second call therefore puts these panels back.
void Hud::SwapSides(SceneObject& menuButton) {
  captains->SwapSides();
  helpLabels->SwapSides();
  // The parent of the help button is moved, so whatever else lies in that group moves along with
  // it.
  for (SceneObject* const object : {&drones->GameObject(), &attackers->GameObject(), popLimitReachedFeedback,
                                    helpButton->GameObject().Parent(), &menuButton}) {
    ui::Rect& rect = ui::Rect::Of(*object);
    std::swap(rect.left, rect.right);
    // The two values were written directly, so the rectangle has to be told about the change.
    rect.Changed();
  }
}

void Hud::SetPlace(const Picture& sky, const Colour& sea) { itemDetails->SetPlace(sky, sea); }

void Hud::ShowUltraWarning() { losses->Tell(texts::Find("BattleScene/EnemyUltra")); }

// Handles the losses of one cruiser: its captain gets angry and the opponent is pleased.
// ShowWarnings calls it once for each cruiser, so each captain can appear in both roles.
void Hud::LetCaptainsReact(Cruiser& cruiser) {
  ui::Figure& captain = CaptainOf(cruiser.GetFaction());
  ui::Figure& opponent = CaptainOf(Opposite(cruiser.GetFaction()));
  const auto reactToLoss = [this, &captain, &opponent] {
    if (_battle->IsDecided()) return;  // what sinks with its cruiser doesn't count as a loss
    // Below(2) yields 0 or 1, so the opponent taunts after about half of the losses and looks
    // happy after the others.
    const bool taunts = Random::Shared().Below(2) == 1;
    if (taunts) {
      opponent.Taunt();
    } else {
      opponent.Happy();
    }
    captain.Angry();
  };
  Listen(cruiser.BuildingMonitor().BuildingDestroyed(), reactToLoss);
  Listen(cruiser.UnitMonitor().UnitDestroyed(), [reactToLoss](const UnitDestroyedEventArgs& args) {
    // Of the units, only ships count. Buildings have no such condition.
    if (args.DestroyedUnit.GetTargetType() == TargetType::Ships) reactToLoss();
  });
  // Doesn't use reactToLoss, which does nothing once the battle is decided. The winner is always
  // happy here and never taunts.
  Listen(cruiser.Destroyed(), [&captain, &opponent] {
    opponent.Happy();
    captain.Angry();
  });
}

// Hints pass from the HintManager, or from the reminder below, through the displayer that drops
// repetitions to the one that uses the explanation panel. Must be called after Initialise, which
// sets the battle.
void Hud::GiveHints(UIManager& uiManager, const Event<>& gameEnded, Preferences* readHints) {
  Scene& scene = GetScene();
  Cruiser& player = _battle->Mine();
  auto& repeatingDisplayer = scene.Make<HintDisplayer>(*explanation, itemDetails->SelectedItem(), scene, readHints);
  IHintDisplayer& displayer = scene.Make<NonRepeatingHintDisplayer>(repeatingDisplayer);  // shows each hint only once
  uiManager.SetHintDisplayer(displayer);
  Listen(waitingMarks->ReminderDue(), [this, &displayer] {
    // A reminder doesn't interrupt a player who has an explanation or a selected item open. It is
    // dropped before it reaches the displayer, which therefore doesn't count the hint as shown,
    // and a later reminder can still bring it up.
    const bool isReading = explanation->IsVisible() || itemDetails->SelectedItem().Value();
    if (!isReading) displayer.ShowHint(CALL_BUILDERS_HINT);
  });
  Listen(waitingMarks->ReminderObsolete(), [&displayer] { displayer.HideHint(CALL_BUILDERS_HINT); });
  auto& damage = scene.Make<CruiserDamageMonitor>(player);
  scene.Make<HintManager>(player, _battle->Theirs(), damage, _battle->UserChosenTargetHelper(), gameEnded, displayer);
}

// Finds the bar by faction, as ShowCruisers does, so it is the one that was initialised with the
// player's cruiser.
IHighlightable& Hud::PlayerCruiserHealthBar() const { return HealthBarOf(_battle->Mine().GetFaction()); }
IHighlightable& Hud::NumberOfDronesHighlightable() const { return *drones; }
IBuildMenu& Hud::GetBuildMenu() const { return *buildMenu; }
IItemDetailsManager& Hud::ItemDetails() const { return *itemDetails; }
ISpeedComponents& Hud::Speeds() const { return *speeds; }
IExplanationPanel& Hud::Explanation() const { return *explanation; }

}  // namespace warfleet::battle
