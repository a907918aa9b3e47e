// The buttons of the build menu: categories, and cards for buildings and units. A card that the player can't afford is
// faded, but pressing it still explains why.
#pragma once

#include "battle/buildables/i_unit.h"
#include "battle/hulls/i_slots.h"
#include "battle/scene/i_battle_scene.h"
#include "ui/buttons.h"

namespace warfleet {
class Camera;
}

namespace warfleet::battle {

class BuildingClickHandler;
class IUIManager;
class UnitClickHandler;

class BuildableButtonController : public ui::ElementWithClickSound, public virtual IBuildableButton {
 public:
  void AddFields(Fields& fields) override;
  bool OnPointer(const PointerEvent& event) override;

  const IBuildable* Buildable() const override { return _buildable; }
  void SetIsSelected(bool isSelected) override;
  bool IsSelected() const { return _isSelected; }
  void TriggerClick() override { ClickableTogglable::TriggerClick(); }
  virtual bool IsMatch() const;

 protected:
  void InitialiseButton(ISingleSoundPlayer& soundPlayer, const IBuildable& buildable, const SceneObject& look,
                        const Variant* variant, IBuildableFilter& shouldBeEnabledFilter);
  void UpdateEnabled();
  bool CanBuild() const { return IsMatch(); }
  bool Disable() const override { return false; }
  void OnClicked() override;
  virtual void HandleClick(bool isButtonEnabled) = 0;
  virtual void HandleHover() = 0;
  virtual void HandleHoverExit() = 0;
  const SceneObject* Shown() const;

 private:
  ui::ObjectView* buildableImage = nullptr;
  ui::Text* buildableName = nullptr;
  ui::Text* droneLevel = nullptr;
  ui::Image* variantIcon = nullptr;

  const IBuildable* _buildable = nullptr;
  const Variant* _variant = nullptr;
  IBuildableFilter* _shouldBeEnabledFilter = nullptr;
  bool _isSelected = false;
  bool _isHovered = false;
};

// Selects its building when pressed, not when released, so that the building can be dragged onto a slot right away.
class BuildingButtonController final : public BuildableButtonController {
 public:
  using ElementWithClickSound::Initialise;
  void Initialise(ISingleSoundPlayer& soundPlayer, const IBuildableWrapper<IBuilding>& building, const Variant* variant,
                  BuildingClickHandler& clickHandler, IBuildableFilter& shouldBeEnabledFilter,
                  ui::ObjectView& clickAndDragIcon);
  void OnSwitchedOff() override;
  bool OnPointer(const PointerEvent& event) override;
  void TriggerClick() override;

 protected:
  void OnClicked() override;
  void HandleClick(bool isButtonEnabled) override;
  void HandleHover() override;
  void HandleHoverExit() override;

 private:
  void Drag(const PointerEvent& event);
  void Drop();
  void AimAt(ISlot* slot);  // null: stops aiming
  void ShowDraggedPicture(Vector2 position, const Camera* camera) const;
  ISlot* FindPlace(Vector2 pointer, Vector2 picture, const Camera* camera) const;
  const IBuildableWrapper<IBuilding>* _buildingWrapper = nullptr;
  BuildingClickHandler* _clickHandler = nullptr;
  ui::ObjectView* _clickAndDragIcon = nullptr;
  ISlot* _aimedAt = nullptr;
  bool _isDragged = false;
  bool _isChosenByPress = false;  // true: releasing the button only plays the click sound
};

// Makes the factory whose menu is open build a unit, and shows the progress on that unit.
class UnitButtonController final : public BuildableButtonController {
 public:
  void AddFields(Fields& fields) override;
  using ElementWithClickSound::Initialise;
  void Initialise(ISingleSoundPlayer& soundPlayer, const IBuildableWrapper<IUnit>& unit, const Variant* variant,
                  UnitClickHandler& clickHandler, IBuildableFilter& shouldBeEnabledFilter);
  void SetCurrentFactory(IFactory* factory);
  bool IsMatch() const override;
  void ShowFrame(float deltaTime) override;

 protected:
  void HandleClick(bool isButtonEnabled) override;
  void HandleHover() override;
  void HandleHoverExit() override;

 private:
  ui::Image* buildProgress = nullptr;
  SceneObject *repeatsFeedback = nullptr, *pausedFeedback = nullptr;
  const IBuildableWrapper<IUnit>* _unitWrapper = nullptr;
  UnitClickHandler* _unitClickHandler = nullptr;
  IFactory* _currentFactory = nullptr;
  Subscription _factoryCompleted;
};

class BuildingCategoryButton final : public ui::CanvasGroupButton, public virtual IBuildingCategoryButton {
 public:
  void AddFields(Fields& fields) override;
  using CanvasGroupButton::Initialise;
  void Initialise(ISingleSoundPlayer& soundPlayer, IUIManager& uiManager,
                  IElementFilter<BuildingCategory>& shouldBeEnabledFilter);
  BuildingCategory Category() const override { return category; }
  void SetIsActiveFeedbackVisible(bool isVisible) override { SetIsSelected(isVisible); }
  void TriggerClick() override { ClickableTogglable::TriggerClick(); }

 private:
  BuildingCategory category = BuildingCategory::Factory;
};

// Highlights the card of the item whose details are shown.
class BuildableButtonColourController final : public Listener {
 public:
  BuildableButtonColourController(const ObservableValue<ITarget*>& selectedItem,
                                  std::vector<IBuildableButton*> buttons);

 private:
  IBuildableButton* FindButtonOf(const ITarget* item) const;  // null if no card shows the item
  std::vector<IBuildableButton*> _buttons;
  IBuildableButton* _selectedButton = nullptr;
};

}  // namespace warfleet::battle
