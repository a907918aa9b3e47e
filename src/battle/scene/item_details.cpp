/*
 * Fills the details panel for one selected target and turns button presses and keys into player
 * commands on it. Each ShowDetails overload fills in the details and then goes through Select,
 * which stores the target and refreshes the panel at once. From then on ShowFrame updates health,
 * buttons and the missing-builders notice for as long as a target is selected. The delete hold is
 * shared state: the pointer or the key starts it, ShowFrame advances it, and it ends in a
 * demolition, an early release or a change of selection. Initialise has to run before any of this,
 * because it stores the pointers that the other methods use.
 */
#include "battle/scene/item_details.h"

#include "battle/battle_context.h"
#include "battle/buildables/target.h"
#include "battle/buildables/variants.h"
#include "battle/combat/i_targeting.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/i_ui_manager.h"
#include "battle/player_commands.h"
#include "battle/scene/item_facts.h"
#include "core/commands.h"
#include "core/i_sound_players.h"
#include "data/content/static_sound_keys.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"

namespace warfleet::battle {

static const RegisterComponents<ItemDetailsPanel, ToggleDroneButtonController, DeleteButtonController> registered;

const SoundKey* DeleteButtonController::ClickSound() const { return &data::SoundKeys::UI::Delete; }

// The paths have to match the names of the child objects, so renaming a child means changing its
// path here too.
void ItemDetailsPanel::AddFields(Fields& fields) {
  fields.Add("details", details).Child(".");
  fields.Add("window", window).Child("Window");
  fields.Add("healthBar", healthBar).Child("Window/HealthBar");
  fields.Add("health", health).Child("Window/Health");
  fields.Add("figures", figures).Child("Figures");
  fields.Add("actions", actions).Child("Actions");
  fields.Add("repairButton", repairButton).Child("Actions/Repair");
  fields.Add("repairKey", repairKey).Child("Actions/Repair/Key");
  fields.Add("toggleDronesButton", toggleDronesButton).Child("Actions/ToggleDrones");
  fields.Add("chooseTargetButton", chooseTargetButton).Child("Actions/ChooseTarget");
  fields.Add("deleteButton", deleteButton).Child("Actions/Delete");
  fields.Add("extendButton", extendButton).Child("Buttons/Extend");
  fields.Add("closeButton", closeButton).Child("Buttons/Close");
  fields.Add("missing", missing).Child("Missing");
  fields.Add("deleteProgress", deleteProgress).Child("Actions/Delete/Progress");
  // Has to stay above zero, because ShowPressedButtons divides by it.
  fields.Add("secondsToDelete", secondsToDelete).Within(0.1, 5);
}

// Keeps the addresses of what the arguments refer to, so all of those objects have to outlive the
// panel.
void ItemDetailsPanel::Initialise(const Args& args) {
  _uiManager = &args.uiManager;
  _commands = &args.commands;
  _userChosenTargetHelper = &args.userChosenTargetHelper;
  _cruiser = &args.cruiser;
  _buildMenu = &args.buildMenu;
  _rules = &args.rules;
  _filters = &args.filters;
  _soundPlayer = &args.soundPlayer;

  repairButton->Initialise(args.soundPlayer, [this] { _commands->ToggleRepairFocus(*_selectedItem.Value()); });
  // Does nothing if the selected item isn't an IBuildable; the cast also yields null when nothing
  // is selected.
  toggleDronesButton->Initialise(args.soundPlayer, [this] {
    auto* const buildable = dynamic_cast<IBuildable*>(_selectedItem.Value());
    if (buildable) _commands->ToggleDroneFocus(*buildable);
  });
  chooseTargetButton->Initialise(args.soundPlayer, [this] { _commands->ToggleChosenTarget(*_selectedItem.Value()); });
  extendButton->Initialise(args.soundPlayer, [this] { ShowFigures(!figures->IsActive()); });
  closeButton->Initialise(args.soundPlayer, [this] { _uiManager->HideItemDetails(); });

  // Gets no click handler, because deleting depends on how long the button is held, so the press
  // and the release are handled separately.
  deleteButton->Initialise(args.soundPlayer);
  Listen(deleteButton->PointerDown(), [this] { BeginDelete(); });
  Listen(deleteButton->PointerUp(), [this] { ReleaseDelete(); });
}

void ItemDetailsPanel::SetPlace(const Picture& sky, const Colour& sea) {
  window->SetSprite(&sky);
  details->sea = sea;
}

// ---------------------------------------------------------------- details

template <class TBuildable>
void ItemDetailsPanel::ShowBuildable(TBuildable& buildable) {
  // An item in the battle is shown in its side's colours and as the variant that was built. A template is shown as the
  // player would build it.
  const bool isInScene = buildable.IsInScene();
  const Variant* const variant = isInScene ? FindVariant(buildable.VariantIndex()) : ChosenVariant(*_rules, buildable);
  // Filled in once per selection. Later frames refresh only the health, the buttons and the
  // missing-builders notice.
  details->ShowItemDetails(buildable, variant, LookOf(isInScene ? buildable.GetFaction() : _cruiser->GetFaction()));
  Select(buildable);
}

void ItemDetailsPanel::ShowDetails(ICruiser& cruiser) {
  details->ShowItemDetails(cruiser);
  Select(cruiser);
}

// The panel keeps a plain pointer that ShowFrame dereferences, so the selection has to be cleared
// before the item goes away.
void ItemDetailsPanel::Select(ITarget& item) {
  // Comes before the change of item, so that time held for the previous item can't count towards
  // demolishing the new one.
  EndDelete();
  _selectedItem.SetValue(&item);
  ShowFrame(0);
}

// Also closes the figures, so that the next item starts without them. Going straight from one item
// to another leaves them as they are.
void ItemDetailsPanel::HideDetails() {
  EndDelete();
  details->Hide();
  ShowFigures(false);
  _selectedItem.SetValue(nullptr);
}

// Unlike HideDetails, leaves the selection, the figures and a running hold untouched.
void ItemDetailsPanel::FoldDetails() { details->Hide(); }

// Returns the stats of a card in the build menu, as the player would build it, or nothing for an item in the battle.
static std::optional<ItemStats> StatsOfCard(const ITarget& item, const SideSetup& rules) {
  // With an empty result, ShowFrame falls back to the item's own maximum health and to 0 needed
  // builders, which hides the notice.
  const auto* const card = item.IsInScene() ? nullptr : dynamic_cast<const IBuildable*>(&item);
  if (!card) return {};
  return StatsOf(*card, ChosenVariant(rules, *card));
}

void ItemDetailsPanel::ShowFrame(float) {
  if (!_selectedItem.Value()) return;
  // Counts unscaled time, so that the hold takes equally long at every battle speed.
  if (_deleteHeldFor) {
    *_deleteHeldFor += GetScene().GetClock().UnscaledDeltaTime();
    DemolishIfDue();
    // Demolishing hides the details and so clears the selection, which the rest of this method
    // dereferences.
    const bool isDemolished = !_selectedItem.Value();
    if (isDemolished) return;
  }
  const ITarget& item = *_selectedItem.Value();
  const std::optional<ItemStats> card = StatsOfCard(item, *_rules);
  ShowHealth(card ? card->maxHealth : item.MaxHealth());
  ShowButtons();
  ShowMissingBuilders(card ? card->drones : 0);
}

void ItemDetailsPanel::ShowHealth(float maxHealth) {
  const ITarget& item = *_selectedItem.Value();
  const float shownMax = std::round(maxHealth);
  const bool isDamaged = item.IsInScene() && item.Health() < maxHealth;
  if (isDamaged) {
    // With 400.2 of 400.4 health, rounding up gives 401, and the cap turns it into 400/400. With
    // 0.3 left, the text reads 1/400.
    const float shown = std::min(std::ceil(item.Health()), shownMax);  // rounded up, because 0 would look destroyed
    health->SetText(texts::Number(shown) + "/" + texts::Number(shownMax));
    healthBar->SetValue(item.Health() / maxHealth);
  } else {
    health->SetText(texts::Number(shownMax));
    healthBar->SetValue(1);
  }
}

// Shows exact figures below the rest of the details.
void ItemDetailsPanel::ShowFigures(bool areShown) {
  figures->SetActive(areShown);
  extendButton->SetIsSelected(areShown);
}

// ---------------------------------------------------------------- actions

void ItemDetailsPanel::ShowButtons() {
  ITarget& item = *_selectedItem.Value();
  auto* const buildable = dynamic_cast<IBuildable*>(&item);
  const bool isMine = item.IsInScene() && item.GetFaction() == _cruiser->GetFaction();
  const bool canBeRepaired = isMine && !item.IsDestroyed() && _cruiser->IsAlive() && item.RepairCommand().CanExecute();
  const bool canCallBuilders = isMine && buildable && buildable->ToggleDroneConsumerFocusCommand().CanExecute();

  bool hasActions = false;
  // Also records whether at least one button is shown, so that the container can be hidden when
  // there is none.
  const auto show = [&hasActions](ui::CanvasGroupButton& button, bool isShown) {
    button.GameObject().SetActive(isShown);
    hasActions |= isShown;
  };
  show(*repairButton, canBeRepaired);
  show(*toggleDronesButton, canCallBuilders);
  show(*chooseTargetButton, _filters->ChooseTargetButtonVisiblityFilter.IsMatch(item));
  show(*deleteButton, _filters->DeletButtonVisiblityFilter.IsMatch(item));
  actions->SetActive(hasActions);
  repairKey->SetActive(!canCallBuilders);  // with both buttons, Return only calls builders
  ShowPressedButtons(item, buildable, canBeRepaired);
}

// A button looks pressed while all builders work on the item, because the next press releases unneeded builders.
void ItemDetailsPanel::ShowPressedButtons(const ITarget& item, const IBuildable* buildable, bool canBeRepaired) {
  const auto areAllAt = [this](const IDroneConsumer* work) {
    return work && work->NumOfDrones() == _cruiser->DroneManager().NumOfDrones();
  };
  // The drone consumer is only requested once the item is known to be repairable.
  repairButton->SetIsSelected(canBeRepaired && areAllAt(&_cruiser->RepairManager().GetDroneConsumer(item)));
  toggleDronesButton->SetIsSelected(buildable && areAllAt(buildable->DroneConsumer()));
  chooseTargetButton->SetIsSelected(_userChosenTargetHelper->UserChosenTarget() == &item);
  // After 0.3 of 0.75 seconds, the fill is 0.4.
  deleteProgress->fillAmount = _deleteHeldFor.value_or(0) / secondsToDelete;
}

// Explains why a card is faded: "Needs 11 builders. You have 8."
void ItemDetailsPanel::ShowMissingBuilders(int needed) {
  const int present = _cruiser->DroneManager().NumOfDrones();
  // Exactly enough is fine: 8 needed and 8 present shows no notice.
  const bool areMissing = needed > present;
  missing->GameObject().SetActive(areMissing);
  if (!areMissing) return;
  const std::string words = texts::Find("BattleScene/MissingBuilders");
  missing->SetText(texts::Fill(words, {std::to_string(needed), std::to_string(present)}));
}

// Disables the build menu, so that a second finger can't build anything while the delete button is held.
void ItemDetailsPanel::BeginDelete() {
  _soundPlayer->PlaySound(data::SoundKeys::UI::Delete);
  // Has to be set before DemolishIfDue, which reads it without checking that it is there.
  _deleteHeldFor = 0;
  _buildMenu->Get<ui::CanvasGroup>().interactable = false;
  DemolishIfDue();
}

// Acts only when the key's state changes, so repeated calls with the same state don't restart the
// hold. After a new selection, the key must be released and pressed again.
void ItemDetailsPanel::HoldDeleteKey(bool isHeld) {
  if (isHeld == _isDeleteKeyHeld) return;
  _isDeleteKeyHeld = isHeld;
  if (!isHeld) {
    ReleaseDelete();
  } else if (deleteButton->GameObject().IsActiveInScene()) {
    BeginDelete();
  }
}

// Clicks the button instead of calling ShowFigures, so that the key takes the same path as a
// click.
void ItemDetailsPanel::ToggleFigures() {
  if (extendButton->GameObject().IsActiveInScene()) extendButton->TriggerClick();
}

std::vector<IItemDetailsManager::ButtonKey> ItemDetailsPanel::KeysOfButtons() const {
  const auto key = [](const ui::CanvasGroupButton& action) -> SceneObject& { return action.GameObject().Child("Key"); };
  // The repair button is represented by repairKey, which ShowButtons hides while builders can be
  // called.
  return {{*repairKey, keys::Return},
          {key(*toggleDronesButton), keys::Return},
          {key(*chooseTargetButton), keys::Return},
          {key(*deleteButton), keys::Delete},
          {extendButton->GameObject(), keys::I},
          {closeButton->GameObject(), keys::Backspace}};
}

// Every way out of a hold goes through here; otherwise the build menu would stay disabled. Calling
// it without a hold is harmless.
void ItemDetailsPanel::EndDelete() {
  _deleteHeldFor.reset();
  _buildMenu->Get<ui::CanvasGroup>().interactable = true;
}

// Tells players who only click the delete button to hold it.
void ItemDetailsPanel::ReleaseDelete() {
  // Read before EndDelete clears it. It is already empty if the building was demolished or the
  // selection changed, and then no hint is due.
  const bool wasEarly = _deleteHeldFor.has_value();
  EndDelete();
  if (wasEarly) _releasedTooEarly.Raise();
}

// A building is only demolished after the delete button has been held for a moment, so that a slip of the finger can't
// destroy it. A building that hasn't been started is removed immediately.
void ItemDetailsPanel::DemolishIfDue() {
  auto* const building = dynamic_cast<IBuilding*>(_selectedItem.Value());
  if (!building) return;
  const bool isStarted = building->GetBuildableState() != BuildableState::NotStarted;
  // In frames of 0.25 seconds, a limit of 0.75 is reached in the third frame.
  const bool isHeldLongEnough = *_deleteHeldFor >= secondsToDelete;
  if (isStarted && !isHeldLongEnough) return;

  // Ends the hold first, so that letting go afterwards doesn't count as releasing too early.
  EndDelete();
  // Clears the selection before the building is demolished; the local pointer still serves the two
  // calls below.
  _uiManager->HideItemDetails();
  _demolishing.Raise(building);
  _commands->Demolish(*building);
}

}  // namespace warfleet::battle
