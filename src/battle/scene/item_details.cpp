#include "battle/scene/item_details.h"

#include "battle/battle_context.h"
#include "battle/buildables/target.h"
#include "battle/buildables/variants.h"
#include "battle/combat/i_targeting.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/i_ui_manager.h"
#include "battle/scene/item_facts.h"
#include "core/commands.h"
#include "core/i_sound_players.h"
#include "data/content/static_sound_keys.h"
#include "engine/fields.h"
#include "engine/scene.h"
#include "engine/texts.h"
#include "engine/ui/widgets.h"

namespace warfleet::battle {

static const RegisterComponents<ItemDetailsPanel, ToggleDroneButtonController> registered;

void ItemDetailsPanel::AddFields(Fields& fields) {
  fields.Add("details", details).Child(".");
  fields.Add("healthBar", healthBar).Child("Window/HealthBar");
  fields.Add("health", health).Child("Window/Health");
  fields.Add("repairButton", repairButton).Child("Buttons/Repair");
  fields.Add("toggleDronesButton", toggleDronesButton).Child("Buttons/ToggleDrones");
  fields.Add("chooseTargetButton", chooseTargetButton).Child("Buttons/ChooseTarget");
  fields.Add("deleteButton", deleteButton).Child("Buttons/Delete");
  fields.Add("extendButton", extendButton).Child("Buttons/Extend");
  fields.Add("deleteProgress", deleteProgress).Child("Buttons/Delete/Progress");
  fields.Add("secondsToDelete", secondsToDelete).Within(0.1, 5);
}

void ItemDetailsPanel::Initialise(const Args& args) {
  _uiManager = &args.uiManager;
  _commands = &args.commands;
  _userChosenTargetHelper = &args.userChosenTargetHelper;
  _localSide = &args.localSide;
  _rules = &args.rules;
  _isTutorial = args.isTutorial;
  repairButton->Initialise(args.soundPlayer, [this] { _commands->ToggleRepairFocus(*_selectedItem.Value()); });
  toggleDronesButton->Initialise(args.soundPlayer, [this] {
    if (auto* const buildable = dynamic_cast<IBuildable*>(_selectedItem.Value())) _commands->ToggleDroneFocus(*buildable);
  });
  chooseTargetButton->Initialise(args.soundPlayer, [this] { _commands->ToggleChosenTarget(*_selectedItem.Value()); });
  extendButton->Initialise(args.soundPlayer, [this] {
    details->ShowFigures(!details->AreFiguresShown());
    extendButton->SetIsSelected(details->AreFiguresShown());
  });
  deleteButton->Initialise(args.soundPlayer);
  Listen(deleteButton->PointerDown(), [this, &sounds = args.soundPlayer] {
    sounds.PlaySound(data::SoundKeys::UI::Delete);
    _heldFor = 0;
    HoldDelete();
  });
  Listen(deleteButton->PointerUp(), [this] { _heldFor = -1; });
}

// ---------------------------------------------------------------- what is shown

template <class TBuildable>
void ItemDetailsPanel::ShowBuildable(TBuildable& buildable) {
  // A living one keeps the variant that it was built as; a template is shown as the player would get it.
  const Variant* const variant = buildable.IsInScene() ? FindVariant(buildable.VariantIndex()) : ChosenVariant(*_rules, buildable);
  details->ShowItemDetails(buildable, variant);
  Select(buildable);
}

void ItemDetailsPanel::ShowDetails(ICruiser& cruiser) {
  details->ShowItemDetails(cruiser);
  Select(cruiser);
}

void ItemDetailsPanel::Select(ITarget& item) {
  _heldFor = -1;
  _selectedItem.SetValue(&item);
  ShowFrame(0);
}

void ItemDetailsPanel::HideDetails() {
  _heldFor = -1;
  details->Hide();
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

// Templates have no health of their own yet.
void ItemDetailsPanel::ShowHealth() {
  const ITarget& item = *_selectedItem.Value();
  const std::string most = texts::Number(std::round(item.MaxHealth()));
  const bool isWhole = !item.IsInScene() || item.Health() >= item.MaxHealth();
  health->SetText(isWhole ? most : texts::Number(std::ceil(item.Health())) + " / " + most);
  healthBar->SetValue(isWhole ? 1 : item.Health() / item.MaxHealth());
}

// ---------------------------------------------------------------- what can be done

void ItemDetailsPanel::ShowButtons() {
  ITarget& item = *_selectedItem.Value();
  auto* const buildable = dynamic_cast<IBuildable*>(&item);
  const bool isInScene = item.IsInScene();
  const bool isMine = isInScene && _localSide->IsMine(item), isEnemy = isInScene && !isMine;
  const TargetType type = item.GetTargetType();
  const auto show = [](ui::CanvasGroupButton& button, bool isShown) { button.GameObject().SetActive(isShown); };
  show(*repairButton, isMine && item.RepairCommand().CanExecute());
  show(*toggleDronesButton, isMine && buildable && buildable->ToggleDroneConsumerFocusCommand().CanExecute());
  show(*chooseTargetButton, !_isTutorial && isEnemy && (type == TargetType::Buildings || type == TargetType::Cruiser));
  show(*deleteButton, !_isTutorial && isMine && type == TargetType::Buildings);
  chooseTargetButton->SetIsSelected(_userChosenTargetHelper->UserChosenTarget() == &item);
  deleteProgress->fillAmount = std::max(0.0f, _heldFor) / secondsToDelete;
}

// A building goes when its button has been held for a moment, so that no slip of a finger costs one. What has not been
// begun goes at once.
void ItemDetailsPanel::HoldDelete() {
  auto* const building = dynamic_cast<IBuilding*>(_selectedItem.Value());
  if (!building || (_heldFor < secondsToDelete && building->GetBuildableState() != BuildableState::NotStarted)) return;
  _heldFor = -1;
  _uiManager->HideItemDetails();
  _commands->Demolish(*building);
}

}  // namespace warfleet::battle
