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

void ItemDetailsPanel::AddFields(Fields& fields) {
  fields.Add("details", details).Child(".");
  fields.Add("healthBar", healthBar).Child("Window/HealthBar");
  fields.Add("health", health).Child("Window/Health");
  fields.Add("repairButton", repairButton).Child("Buttons/Repair");
  fields.Add("repairKey", repairKey).Child("Buttons/Repair/Key");
  fields.Add("toggleDronesButton", toggleDronesButton).Child("Buttons/ToggleDrones");
  fields.Add("chooseTargetButton", chooseTargetButton).Child("Buttons/ChooseTarget");
  fields.Add("deleteButton", deleteButton).Child("Delete");
  fields.Add("extendButton", extendButton).Child("Buttons/Extend");
  fields.Add("closeButton", closeButton).Child("Buttons/Close");
  fields.Add("missing", missing).Child("Missing/Text");
  fields.Add("deleteProgress", deleteProgress).Child("Delete/Progress");
  fields.Add("secondsToDelete", secondsToDelete).Within(0.1, 5);
}

void ItemDetailsPanel::Initialise(const Args& args) {
  _uiManager = &args.uiManager;
  _commands = &args.commands;
  _userChosenTargetHelper = &args.userChosenTargetHelper;
  _cruiser = &args.cruiser;
  _buildMenu = &args.buildMenu;
  _rules = &args.rules;
  _isTutorial = args.isTutorial;
  repairButton->Initialise(args.soundPlayer, [this] { _commands->ToggleRepairFocus(*_selectedItem.Value()); });
  toggleDronesButton->Initialise(args.soundPlayer, [this] {
    if (auto* const buildable = dynamic_cast<IBuildable*>(_selectedItem.Value()))
      _commands->ToggleDroneFocus(*buildable);
  });
  chooseTargetButton->Initialise(args.soundPlayer, [this] { _commands->ToggleChosenTarget(*_selectedItem.Value()); });
  extendButton->Initialise(args.soundPlayer, [this] {
    details->ShowFigures(!details->AreFiguresShown());
    extendButton->SetIsSelected(details->AreFiguresShown());
  });
  closeButton->Initialise(args.soundPlayer, [this] { _uiManager->HideItemDetails(); });
  deleteButton->Initialise(args.soundPlayer);
  _soundPlayer = &args.soundPlayer;
  Listen(deleteButton->PointerDown(), [this] { BeginDelete(); });
  Listen(deleteButton->PointerUp(), [this] { ReleaseDelete(); });
}

// ---------------------------------------------------------------- details

template <class TBuildable>
void ItemDetailsPanel::ShowBuildable(TBuildable& buildable) {
  // An item in the battle is shown in its side's colours and as the variant that was built. A template is shown as the
  // player would build it.
  const bool isInScene = buildable.IsInScene();
  const Variant* const variant = isInScene ? FindVariant(buildable.VariantIndex()) : ChosenVariant(*_rules, buildable);
  details->ShowItemDetails(buildable, variant, LookOf(isInScene ? buildable.GetFaction() : _cruiser->GetFaction()));
  Select(buildable);
}

void ItemDetailsPanel::ShowDetails(ICruiser& cruiser) {
  details->ShowItemDetails(cruiser);
  Select(cruiser);
}

void ItemDetailsPanel::Select(ITarget& item) {
  EndDelete();
  _selectedItem.SetValue(&item);
  ShowFrame(0);
}

void ItemDetailsPanel::HideDetails() {
  EndDelete();
  details->Hide();
  details->ShowFigures(false);
  extendButton->SetIsSelected(false);
  _selectedItem.SetValue(nullptr);
}

void ItemDetailsPanel::ShowFrame(float) {
  if (!_selectedItem.Value()) return;
  if (_heldFor >= 0) {
    _heldFor += GetScene().GetClock().UnscaledDeltaTime();
    HoldDelete();
    if (!_selectedItem.Value()) return;
  }
  ShowHealth();
  ShowButtons();
}

// A template has no health yet, so this shows the health of the variant that the player would build.
void ItemDetailsPanel::ShowHealth() {
  const ITarget& item = *_selectedItem.Value();
  const auto* const buildable = item.IsInScene() ? nullptr : dynamic_cast<const IBuildable*>(&item);
  const std::string fullHealth = texts::Number(
      std::round(buildable ? StatsOf(*buildable, ChosenVariant(*_rules, *buildable)).maxHealth : item.MaxHealth()));
  const bool isUndamaged = !item.IsInScene() || item.Health() >= item.MaxHealth();
  health->SetText(isUndamaged ? fullHealth : texts::Number(std::ceil(item.Health())) + " / " + fullHealth);
  healthBar->SetValue(isUndamaged ? 1 : item.Health() / item.MaxHealth());
}

// ---------------------------------------------------------------- actions

void ItemDetailsPanel::ShowButtons() {
  ITarget& item = *_selectedItem.Value();
  auto* const buildable = dynamic_cast<IBuildable*>(&item);
  const bool isInScene = item.IsInScene();
  const bool isMine = isInScene && item.GetFaction() == _cruiser->GetFaction(), isEnemy = isInScene && !isMine;
  const auto show = [](ui::CanvasGroupButton& button, bool isShown) { button.GameObject().SetActive(isShown); };
  const bool canBeRepaired = isMine && !item.IsDestroyed() && _cruiser->IsAlive() && item.RepairCommand().CanExecute();
  show(*repairButton, canBeRepaired);
  show(*toggleDronesButton, isMine && buildable && buildable->ToggleDroneConsumerFocusCommand().CanExecute());
  show(*chooseTargetButton, !_isTutorial && isEnemy && CanBeChosen(item));
  show(*deleteButton, !_isTutorial && isMine && item.GetTargetType() == TargetType::Buildings);
  MakeRoomForDelete();
  // A button stays down while all builders work on the item, because the next press releases unneeded ones.
  const auto areAllAt = [this](const IDroneConsumer* work) {
    return work && work->NumOfDrones() == _cruiser->DroneManager().NumOfDrones();
  };
  repairButton->SetIsSelected(canBeRepaired && areAllAt(&_cruiser->RepairManager().GetDroneConsumer(item)));
  toggleDronesButton->SetIsSelected(areAllAt(buildable ? buildable->DroneConsumer() : nullptr));
  chooseTargetButton->SetIsSelected(_userChosenTargetHelper->UserChosenTarget() == &item);
  deleteProgress->fillAmount = std::max(0.0f, _heldFor) / secondsToDelete;
  ShowMissingBuilders(item);
}

// Moves the delete button aside when both the repair and the builder button are shown, as for a damaged factory that is
// building a unit. Return then calls builders, so the repair button shows no hotkey.
void ItemDetailsPanel::MakeRoomForDelete() {
  const bool isCrowded = repairButton->GameObject().IsActive() && toggleDronesButton->GameObject().IsActive();
  repairKey->SetActive(!isCrowded);
  const float left = isCrowded ? -76.0f : 0;
  ui::Rect& place = ui::Rect::Of(deleteButton->GameObject());
  if (place.left == left) return;
  place.left = left;
  place.Changed();
}

// Explains why a card is faded: "Needs 11 builders. You have 8."
void ItemDetailsPanel::ShowMissingBuilders(const ITarget& item) {
  const auto* const buildable = item.IsInScene() ? nullptr : dynamic_cast<const IBuildable*>(&item);
  const int needed = buildable ? StatsOf(*buildable, ChosenVariant(*_rules, *buildable)).drones : 0;
  const int present = _cruiser->DroneManager().NumOfDrones();
  missing->GameObject().Parent()->SetActive(needed > present);
  if (needed > present)
    missing->SetText(
        texts::Fill(texts::Find("BattleScene/MissingBuilders"), {std::to_string(needed), std::to_string(present)}));
}

// Disables the build menu, so that a second finger can't build anything while the delete button is held.
void ItemDetailsPanel::BeginDelete() {
  _soundPlayer->PlaySound(data::SoundKeys::UI::Delete);
  _heldFor = 0;
  _buildMenu->Get<ui::CanvasGroup>().interactable = false;
  HoldDelete();
}

void ItemDetailsPanel::HoldDeleteKey(bool isHeld) {
  if (std::exchange(_isDeleteKeyHeld, isHeld) == isHeld) return;
  if (!isHeld) {
    ReleaseDelete();
  } else if (deleteButton->GameObject().IsActiveInScene()) {
    BeginDelete();
  }
}

void ItemDetailsPanel::ToggleFigures() {
  if (extendButton->GameObject().IsActiveInScene()) extendButton->TriggerClick();
}

std::vector<IItemDetailsManager::ButtonKey> ItemDetailsPanel::KeysOfButtons() const {
  return {{*repairKey, keys::Return},
          {toggleDronesButton->GameObject(), keys::Return},
          {chooseTargetButton->GameObject(), keys::Return},
          {deleteButton->GameObject(), keys::Delete},
          {extendButton->GameObject(), keys::I},
          {closeButton->GameObject(), keys::Backspace}};
}

void ItemDetailsPanel::EndDelete() {
  _heldFor = -1;
  _buildMenu->Get<ui::CanvasGroup>().interactable = true;
}

// Tells players who only click the button to hold it.
void ItemDetailsPanel::ReleaseDelete() {
  const bool wasEarly = _heldFor >= 0;
  EndDelete();
  if (wasEarly) _releasedTooEarly.Raise();
}

// Demolishes a building only after the delete button has been held for a moment, so that a slip of the finger can't
// destroy it. A building that hasn't been started is removed at once.
void ItemDetailsPanel::HoldDelete() {
  auto* const building = dynamic_cast<IBuilding*>(_selectedItem.Value());
  if (!building || (_heldFor < secondsToDelete && building->GetBuildableState() != BuildableState::NotStarted)) return;
  EndDelete();
  _uiManager->HideItemDetails();
  _demolishing.Raise(building);
  _commands->Demolish(*building);
}

}  // namespace warfleet::battle
