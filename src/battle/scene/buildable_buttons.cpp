/*
 * Turns presses, hovers and drags on the build menu's buttons into calls to the click handlers and
 * the UI manager. BuildableButtonController fills a card from a buildable, listens to a filter
 * that helps decide whether the card is faded, and leaves the reaction to clicks and hovers to its
 * subclasses. Building cards also run a drag that can end with a drop on a slot, while unit cards
 * act on the factory last passed to SetCurrentFactory. BuildableButtonColourController marks the
 * card of the selected item, and a building card can't be dragged until it is marked.
 */
#include "battle/scene/buildable_buttons.h"

#include "battle/buildables/units/unit_factories.h"
#include "battle/buildables/variants.h"
#include "battle/i_ui_manager.h"
#include "battle/scene/click_handlers.h"
#include "battle/scene/hud_panels.h"
#include "engine/drawing/camera.h"
#include "engine/drawing/screen.h"
#include "engine/input/input.h"
#include "engine/objects/fields.h"
#include "engine/ui/graphics.h"
#include "engine/ui/pointer.h"

namespace warfleet::battle {

static const RegisterComponents<BuildingButtonController, UnitButtonController, BuildingCategoryButton> registered;

using Kind = PointerEvent::Kind;

// ---------------------------------------------------------------- cards

void BuildableButtonController::AddFields(Fields& fields) {
  ElementWithClickSound::AddFields(fields);
  fields.Add("buildableImage", buildableImage).Child("Picture");
  fields.Add("buildableName", buildableName).Child("Name").Optional();
  fields.Add("droneLevel", droneLevel).Child("Price/Number");
  fields.Add("variantIcon", variantIcon).Child("Variant");
}

// Keeps pointers to the buildable, the variant and the filter, so these must outlive the card. The
// variant may be null; then the card shows no icon.
void BuildableButtonController::InitialiseButton(ISingleSoundPlayer& soundPlayer, const IBuildable& buildable,
                                                 const SceneObject& look, const Variant* variant,
                                                 IBuildableFilter& shouldBeEnabledFilter) {
  Initialise(soundPlayer);
  _buildable = &buildable;
  _variant = variant;
  _shouldBeEnabledFilter = &shouldBeEnabledFilter;

  buildableImage->shows = &look;
  if (buildableName) buildableName->SetText(buildable.Name());
  droneLevel->SetText(std::to_string(DronesFor(buildable, variant)));
  const bool hasIcon = variant && variant->icon;
  variantIcon->GameObject().SetActive(hasIcon);
  if (hasIcon) variantIcon->SetSprite(variant->icon);

  Listen(shouldBeEnabledFilter.PotentialMatchChange(), [this] { UpdateEnabled(); });
  // The event reports later changes only, so this direct call sets the first state.
  UpdateEnabled();
}

const SceneObject* BuildableButtonController::Shown() const { return buildableImage->shows; }

bool BuildableButtonController::IsMatch() const { return _shouldBeEnabledFilter->IsMatch(*_buildable, _variant); }

// Fades the card if it can't be used, and turns the number of drones red if the cruiser doesn't have that many.
void BuildableButtonController::UpdateEnabled() {
  static constexpr Colour red{1, 0.42f, 0.3f, 2.2f};  // the high alpha keeps the number bright on a faded card
  SetEnabled(CanBuild());
  // The two tests differ: a unit card without a completed factory is faded, but its number stays
  // cream if there are enough drones.
  droneLevel->SetColour(_shouldBeEnabledFilter->HasDronesFor(*_buildable, _variant) ? ui::Cream : red);
}

void BuildableButtonController::SetIsSelected(bool isSelected) {
  _isSelected = isSelected;
  ClickableTogglable::SetIsSelected(isSelected);
}

void BuildableButtonController::OnClicked() {
  ElementWithClickSound::OnClicked();
  HandleClick(CanBuild());
}

// Shows a card's details while the mouse hovers over it. Fingers can't hover, and dragging a card past others doesn't
// count as hovering.
bool BuildableButtonController::OnPointer(const PointerEvent& event) {
  const bool isMouse = event.pointer == 0;
  if (event.kind == Kind::Enter && isMouse && !event.dragged) {
    _isHovered = true;
    HandleHover();
  } else if (event.kind == Kind::Exit && _isHovered) {
    // An Exit counts only after an Enter that counted, so each end of a hover follows a start.
    _isHovered = false;
    HandleHoverExit();
  }
  return ElementWithClickSound::OnPointer(event);
}

// ---------------------------------------------------------------- buildings

void BuildingButtonController::Initialise(ISingleSoundPlayer& soundPlayer, const IBuildableWrapper<IBuilding>& building,
                                          const Variant* variant, BuildingClickHandler& clickHandler,
                                          IBuildableFilter& shouldBeEnabledFilter, ui::ObjectView& clickAndDragIcon) {
  _buildingWrapper = &building;
  _clickHandler = &clickHandler;
  _clickAndDragIcon = &clickAndDragIcon;
  InitialiseButton(soundPlayer, building.Buildable(), building.GameObject(), variant, shouldBeEnabledFilter);
}

// Ends a drag when another menu replaces this one, because a hidden card doesn't receive the end of the drag.
void BuildingButtonController::OnSwitchedOff() {
  // The building cards share one icon, so a card that isn't being dragged must leave it alone.
  if (_isDragged) _clickAndDragIcon->GameObject().SetActive(false);
  _isDragged = false;
  // Switches off the beacon without dropping, so nothing is built.
  AimAt(nullptr);
}

// Chooses the building as soon as the button is pressed, so that it can be dragged.
bool BuildingButtonController::OnPointer(const PointerEvent& event) {
  // The press before the drag has asked the handler to choose this building. If the card isn't
  // marked as selected by now, or the building can't be built, the drag is refused.
  if (event.kind == Kind::BeginDrag) return IsSelected() && CanBuild();
  if (event.kind == Kind::Drag || event.kind == Kind::EndDrag) {
    Drag(event);
    return true;
  }

  const bool isTaken = BuildableButtonController::OnPointer(event);
  const bool isPressed = event.kind == Kind::Down && event.button == 0;
  if (isPressed) {
    HandleClick(CanBuild());
    _isChosenByPress = true;  // the click that follows must not choose it again
  }
  return isTaken;
}

void BuildingButtonController::TriggerClick() {
  // No press comes before a triggered click. A flag left over from a press whose click never came
  // would make this one only play the sound.
  _isChosenByPress = false;
  BuildableButtonController::TriggerClick();
}

void BuildingButtonController::OnClicked() {
  // Reading the flag also clears it, so one press absorbs one click.
  const bool wasChosenByPress = std::exchange(_isChosenByPress, false);
  if (wasChosenByPress) {
    ElementWithClickSound::OnClicked();
  } else {
    BuildableButtonController::OnClicked();
  }
}

// Returns how high the dragged picture floats above the pointer, in pixels. A finger covers more than the mouse
// pointer.
static float HeightAbove(const PointerEvent& pointer) {
  // On a screen 1000 pixels high, the picture floats 200 pixels above a finger and 100 above the
  // mouse pointer.
  const auto screenHeight = static_cast<float>(Screen::Current().height);
  const bool isFinger = pointer.pointer > 0;
  return isFinger ? screenHeight / 5 : screenHeight / 10;
}

void BuildingButtonController::Drag(const PointerEvent& event) {
  const Vector2 picture = event.position + Vector2{0, HeightAbove(event)};
  const Camera* const camera = Camera::Main(GetScene());
  // Set first, because ShowDraggedPicture uses it to show or hide the picture. The end of the drag
  // still aims once more, so the drop uses the place where the pointer was released.
  _isDragged = event.kind != Kind::EndDrag;
  ShowDraggedPicture(picture, camera);
  AimAt(FindPlace(event.position, picture, camera));
  if (!_isDragged) Drop();
}

void BuildingButtonController::Drop() {
  // Copied before AimAt clears _aimedAt. Without a slot, the drop has no effect.
  ISlot* const slot = _aimedAt;
  AimAt(nullptr);
  if (slot) _clickHandler->HandleDrop(*_buildingWrapper, *slot);
}

void BuildingButtonController::AimAt(ISlot* slot) {
  // The card aims at one slot at a time: moving from slot A to slot B switches A's beacon off,
  // then B's on. Aiming at the same slot again doesn't switch it off in between.
  if (_aimedAt && _aimedAt != slot) _aimedAt->ShowPlacementBeacon(false);
  _aimedAt = slot;
  if (slot) slot->ShowPlacementBeacon(true);
}

void BuildingButtonController::ShowDraggedPicture(Vector2 position, const Camera* camera) const {
  _clickAndDragIcon->GameObject().SetActive(_isDragged);
  _clickAndDragIcon->shows = Shown();
  const ui::Rect& display = ui::Rect::Of(*_clickAndDragIcon->GameObject().Parent());
  _clickAndDragIcon->GetRect().SetOffset(display.FromScreen(position));
  // This scale belongs to the view, apart from the object's own scale, which BuildMenu mirrors for
  // Reds. Without a camera, the previous scale stays.
  if (camera) _clickAndDragIcon->scale = UnitsPerMetre(display, *camera);  // as large as the building will be
}

// Returns the slot that the player is aiming at, or null. Always returns null over the interface, so that a drop there
// builds nothing.
ISlot* BuildingButtonController::FindPlace(Vector2 pointer, Vector2 picture, const Camera* camera) const {
  if (!camera) return nullptr;
  const SceneObject* const below = ui::PointerRouter::Instance().Hit(pointer);
  const bool isOverInterface = below && below->FindAbove<ui::Canvas>();
  if (isOverInterface) return nullptr;
  return _clickHandler->FindPlace(*_buildingWrapper, camera->ScreenToWorld(pointer), camera->ScreenToWorld(picture));
}

void BuildingButtonController::HandleClick(bool isButtonEnabled) {
  _clickHandler->HandleClick(isButtonEnabled, *_buildingWrapper);
}
void BuildingButtonController::HandleHover() { _clickHandler->HandleHover(*_buildingWrapper); }
void BuildingButtonController::HandleHoverExit() { _clickHandler->HandleHoverExit(); }

// ---------------------------------------------------------------- units

void UnitButtonController::AddFields(Fields& fields) {
  BuildableButtonController::AddFields(fields);
  fields.Add("buildProgress", buildProgress).Child("Picture/Progress");
  fields.Add("repeatsFeedback", repeatsFeedback).Child("Picture/Repeats");
  fields.Add("pausedFeedback", pausedFeedback).Child("Picture/Paused");
}

void UnitButtonController::Initialise(ISingleSoundPlayer& soundPlayer, const IBuildableWrapper<IUnit>& unit,
                                      const Variant* variant, UnitClickHandler& clickHandler,
                                      IBuildableFilter& shouldBeEnabledFilter) {
  _unitWrapper = &unit;
  _unitClickHandler = &clickHandler;
  InitialiseButton(soundPlayer, unit.Buildable(), unit.GameObject(), variant, shouldBeEnabledFilter);
}

// Called with null when the menu closes; the card then can't build and shows no progress.
// Assigning _factoryCompleted replaces the subscription to the previous factory.
void UnitButtonController::SetCurrentFactory(IFactory* factory) {
  _currentFactory = factory;
  _factoryCompleted = factory ? factory->CompletedBuildable().Subscribe([this] { UpdateEnabled(); }) : Subscription();
  UpdateEnabled();
  ShowFrame(0);
}

bool UnitButtonController::IsMatch() const {
  // The order matters: a null factory ends the test at once, and the filter is asked only if the
  // factory itself is completed.
  return _currentFactory && _currentFactory->GetBuildableState() == BuildableState::Completed &&
         BuildableButtonController::IsMatch();
}

void UnitButtonController::ShowFrame(float) {
  // Compares wrapper addresses, so a card is marked if the factory is set to build exactly its
  // unit. If no unit is under construction yet, the progress image is on but empty.
  const bool isChosen = _currentFactory && _currentFactory->UnitWrapper() == _unitWrapper;
  const IUnit* const unit = isChosen ? _currentFactory->UnitUnderConstruction() : nullptr;
  buildProgress->SetEnabled(isChosen);
  buildProgress->fillAmount = unit ? unit->BuildProgress() : 0;
  // A chosen unit shows one of two signs, paused or repeating. Other cards show neither.
  const bool isPaused = isChosen && _currentFactory->IsUnitPaused().Value();
  repeatsFeedback->SetActive(isChosen && !isPaused);
  pausedFeedback->SetActive(isPaused);
}

void UnitButtonController::HandleClick(bool isButtonEnabled) {
  if (_currentFactory) _unitClickHandler->HandleClick(isButtonEnabled, *_unitWrapper, *_currentFactory);
}
void UnitButtonController::HandleHover() { _unitClickHandler->HandleHover(*_unitWrapper); }
void UnitButtonController::HandleHoverExit() { _unitClickHandler->HandleHoverExit(); }

// ---------------------------------------------------------------- categories and selection

void BuildingCategoryButton::AddFields(Fields& fields) {
  CanvasGroupButton::AddFields(fields);
  fields.Add("category", category).Main();
}

void BuildingCategoryButton::Initialise(ISingleSoundPlayer& soundPlayer, IUIManager& uiManager,
                                        IElementFilter<BuildingCategory>& shouldBeEnabledFilter) {
  CanvasGroupButton::Initialise(soundPlayer, [this, &uiManager] { uiManager.SelectBuildingGroup(category); });
  // The lambda keeps a reference to the filter and runs on each change, so the filter must outlive
  // the button's listening. Calling it once below sets the first state.
  const auto update = [this, &shouldBeEnabledFilter] { SetEnabled(shouldBeEnabledFilter.IsMatch(category)); };
  Listen(shouldBeEnabledFilter.PotentialMatchChange(), update);
  update();
}

BuildableButtonColourController::BuildableButtonColourController(const ObservableValue<ITarget*>& selectedItem,
                                                                 std::vector<IBuildableButton*> buttons)
    : _buttons(std::move(buttons)) {
  // The old card is unmarked before the new one is marked, so a card that is both ends up marked.
  // The buttons are kept as plain pointers and must outlive this controller.
  Listen(selectedItem.ValueChanged(), [this, &selectedItem] {
    if (_selectedButton) _selectedButton->SetIsSelected(false);
    _selectedButton = FindButtonOf(selectedItem.Value());
    if (_selectedButton) _selectedButton->SetIsSelected(true);
  });
}

IBuildableButton* BuildableButtonColourController::FindButtonOf(const ITarget* item) const {
  if (!item) return nullptr;
  // Finds the card whose buildable is this very object, not merely one of the same kind.
  const auto found = std::ranges::find(_buttons, item, &IBuildableButton::Buildable);
  return found == _buttons.end() ? nullptr : *found;
}

}  // namespace warfleet::battle
