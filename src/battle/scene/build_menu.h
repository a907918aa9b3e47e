// The build menu on the left of the display: a row of categories, and next to it the cards of the open category or
// factory. This file only shows and hides the cards; click_handlers.h and ui_manager.h handle presses.
#pragma once

#include <map>

#include "battle/scene/buildable_buttons.h"
#include "engine/objects/template.h"

namespace warfleet {
class IPrioritisedSoundPlayer;
}
namespace warfleet::data {
class StaticData;
}
namespace warfleet::ui {
class SlidingPanel;
}

namespace warfleet::battle {

class IPlayerCommands;
class IPrefabFactory;
struct SideSetup;

// What the player may build, in menu order.
struct Buildables {
  std::map<BuildingCategory, std::vector<const IBuildableWrapper<IBuilding>*>> buildings;
  std::map<UnitCategory, std::vector<const IBuildableWrapper<IUnit>*>> units;
};

class PrefabOrganiser {
 public:
  PrefabOrganiser(const SideSetup& side, IPrefabFactory& prefabFactory, const data::StaticData& staticData)
      : _side(side), _prefabFactory(prefabFactory), _staticData(staticData) {}
  // Leaves out empty categories.
  Buildables GetBuildables() const;

 private:
  const SideSetup& _side;
  IPrefabFactory& _prefabFactory;
  const data::StaticData& _staticData;
};

class BuildMenu final : public Component, public virtual IBuildMenu {
 public:
  struct Args {
    IUIManager& uiManager;
    IPlayerCommands& commands;
    const Buildables& buildables;
    const SideSetup& rules;  // includes the player's variants
    const ButtonVisibilityFilters& filters;
    IPlayerCruiserFocusHelper& playerCruiserFocusHelper;
    IPrioritisedSoundPlayer& eventSoundPlayer;
    ISingleSoundPlayer& uiSoundPlayer;
    const ICruiser& playerCruiser;
  };

  void AddFields(Fields& fields) override;
  void Initialise(const Args& args);
  void InviteToBegin();  // makes the factories' button golden until the player opens a menu

  std::vector<IBuildableButton*> BuildableButtons() const override;
  std::vector<IBuildableButton*> ShownButtons() const override;
  IBuildingCategoryButton* GetBuildingCategoryButton(BuildingCategory category) const override;
  std::vector<IBuildableButton*> GetBuildingButtons(BuildingCategory category) const override;
  ui::ISlidingPanel& SelectorPanel() const override;
  void ShowBuildingGroupMenu(BuildingCategory buildingCategory) override;
  bool ShowUnitsMenu(IFactory& factory) override;
  void HideCurrentlyShownMenu() override;
  bool IsOpen() const { return _currentMenu != nullptr; }
  bool OffersUnits() const { return _currentMenu && !_currentMenu->categoryButton; }   // the units of a factory
  bool IsInvisible() const { return GameObject().Get<ui::CanvasGroup>().alpha == 0; }  // during parts of the tutorial
  Vector2 LowerRightCorner() const;  // of the categories and the open cards, in display units

 private:
  struct Menu {
    SceneObject* object = nullptr;
    std::vector<BuildableButtonController*> buttons;
    BuildingCategoryButton* categoryButton = nullptr;  // null in unit menus
  };
  template <class TButton, class TBuildable, class TInitialise>
  Menu CreateMenu(const std::string& name, const Template<TButton>& card,
                  const std::vector<const IBuildableWrapper<TBuildable>*>& buildables, TInitialise initialiseButton);
  void CreateBuildingMenus(const Args& args);
  void CreateUnitMenus(const Args& args);
  void ConnectDismissButton(const Args& args);
  void ConnectCategoryButtons(const Args& args);
  void ShowFactoriesLike(const ui::ButtonLook& look);
  void FitBackground();
  void FitPanel();
  void ShowMenu(Menu& newMenu, IFactory* factory);  // factory: null if the menu shows buildings
  static void SetFactory(const Menu& menu, IFactory* factory);

  ui::SlidingPanel* selectorPanel = nullptr;
  SceneObject* dismissButton = nullptr;
  SceneObject* menus = nullptr;
  ui::Rect *ground = nullptr, *categories = nullptr;
  ui::ObjectView* clickAndDragIcon = nullptr;
  ui::ButtonLook *goldenLook = nullptr, *usualLook = nullptr;
  Template<Component> menu;
  Template<BuildingButtonController> buildingCard;
  Template<UnitButtonController> unitCard;
  const AudioClip* buildingButtonSelectedSound = nullptr;
  const AudioClip* selectorOpeningSound = nullptr;

  IUIManager* _uiManager = nullptr;
  ISingleSoundPlayer* _uiSoundPlayer = nullptr;
  std::unique_ptr<BuildingClickHandler> _buildingClickHandler;
  std::unique_ptr<UnitClickHandler> _unitClickHandler;
  std::unique_ptr<ui::FilterToggler> _dismissToggler;
  std::map<BuildingCategory, Menu> _buildingMenus;
  std::map<UnitCategory, Menu> _unitMenus;
  Menu* _currentMenu = nullptr;
  Menu* _lastShownMenu = nullptr;  // stays visible while the panel slides away
  Subscription _factoryDestroyed;
};

}  // namespace warfleet::battle
