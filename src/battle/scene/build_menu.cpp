/*
 * Collects what one side may build, turns it into menus of cards, and opens and closes those menus
 * inside one sliding panel. PrefabOrganiser fills a Buildables, from which BuildMenu::Initialise
 * makes a hidden menu for each category. ShowBuildingGroupMenu and ShowUnitsMenu both open menus
 * through ShowMenu, which first closes the open one. _currentMenu is the open menu, or null when
 * the panel is closed, and _lastShownMenu is the one closed last. Initialise must run before a
 * menu is opened, since it sets the pointers and fills the maps used for that.
 */
#include "battle/scene/build_menu.h"

#include "battle/buildables/units/unit_factories.h"
#include "battle/buildables/variants.h"
#include "battle/factories.h"
#include "battle/hulls/i_cruiser.h"
#include "battle/i_ui_manager.h"
#include "battle/scene/buildable_sorters.h"
#include "battle/scene/click_handlers.h"
#include "core/i_sound_players.h"
#include "data/model/loadout.h"
#include "engine/base/enums.h"
#include "engine/objects/fields.h"
#include "ui/panels.h"

namespace warfleet::battle {

static const RegisterComponents<BuildMenu> registered;

// A category gets its map entry when its first key arrives, so one without keys has no entry at
// all. BuildMenu relies on this: it removes the buttons of categories it can't find.
Buildables PrefabOrganiser::GetBuildables() const {
  Buildables all;
  for (const data::BuildingKey& key : _side.buildings) {
    all.buildings[key.GetBuildingCategory()].push_back(&_prefabFactory.GetBuildingWrapperPrefab(key));
  }
  for (const data::UnitKey& key : _side.units) {
    all.units[key.GetUnitCategory()].push_back(&_prefabFactory.GetUnitWrapperPrefab(key));
  }

  const BuildableSorterFactory sorterFactory(_staticData);
  for (auto& [category, buildings] : all.buildings) buildings = sorterFactory.CreateBuildingSorter().Sort(buildings);
  for (auto& [category, units] : all.units) units = sorterFactory.CreateUnitSorter().Sort(units);
  return all;
}

void BuildMenu::AddFields(Fields& fields) {
  fields.Add("selectorPanel", selectorPanel).Child("SelectorPanel");
  fields.Add("dismissButton", dismissButton).Child("SelectorPanel/Dismiss");
  fields.Add("ground", ground).Child("Ground");
  fields.Add("categories", categories).Child("Categories");
  fields.Add("menus", menus).Child("SelectorPanel/Menus");
  fields.Add("clickAndDragIcon", clickAndDragIcon).Child("ClickAndDragIcon");
  fields.Add("goldenLook", goldenLook).Child("GoldenLook");
  fields.Add("usualLook", usualLook).Child("UsualLook");
  fields.Add("menu", menu);
  fields.Add("buildingCard", buildingCard);
  fields.Add("unitCard", unitCard);
  fields.Add("buildingButtonSelectedSound", buildingButtonSelectedSound);
  fields.Add("selectorOpeningSound", selectorOpeningSound);
}

// Clones an empty menu, then one card per buildable into it. initialiseButton hides the difference
// between building and unit cards, which need different arguments. The returned Menu points at
// scene objects, so copying it into a map leaves the pointers valid.
template <class TButton, class TBuildable, class TInitialise>
BuildMenu::Menu BuildMenu::CreateMenu(const std::string& name, const Template<TButton>& card,
                                      const std::vector<const IBuildableWrapper<TBuildable>*>& buildables,
                                      TInitialise initialiseButton) {
  Menu created{.object = &Templates::Clone(*menu.root, *menus)};  // an empty menu beside the others
  created.object->name = name;
  for (const IBuildableWrapper<TBuildable>* buildable : buildables) {
    SceneObject& object = Templates::Clone(*card.root, *created.object);
    object.name = buildable->Buildable().PrefabName() + "Button";
    TButton& button = object.Get<TButton>();
    initialiseButton(button, *buildable);
    created.buttons.push_back(&button);
  }
  created.object->SetActive(false);
  return created;
}

// The order matters: the category buttons look for their menus, so those come first. The pictures
// get the side's look after the cards exist, because the search covers what is already below this
// object. The background is fitted last, once the buttons of empty categories have been removed.
void BuildMenu::Initialise(const Args& args) {
  _uiManager = &args.uiManager;
  _uiSoundPlayer = &args.uiSoundPlayer;
  const Faction side = args.playerCruiser.GetFaction();
  clickAndDragIcon->GameObject().SetActive(false);
  if (side == Faction::Reds) clickAndDragIcon->GameObject().scale = {-1, 1};  // mirrored, like the buildings of Reds
  selectorPanel->Initialise();
  ConnectDismissButton(args);
  CreateBuildingMenus(args);
  CreateUnitMenus(args);
  ConnectCategoryButtons(args);
  for (ui::ObjectView* picture : GameObject().FindAllBelow<ui::ObjectView>()) picture->look = LookOf(side);
  FitBackground();
}

// Shrinks the background to the unlocked categories, so that it hides less of the sea. The cards follow them, and leave
// room for a fourth one, which is unlocked after the first battle and would otherwise move them.
void BuildMenu::FitBackground() {
  // The gap on the left is repeated on the right. With the ground at 10, the categories at 18 and
  // a natural width of 100, the margin is 8 and the ground becomes 116 wide.
  const float margin = categories->left - ground->left;
  ground->SetWidth(categories->NaturalWidth() + 2 * margin);
  ui::Rect& cards = ui::Rect::Of(*menus);
  cards.left = std::max(cards.left, ground->width);
  cards.Changed();
}

// Makes the panel end after the last card and the button that closes it.
void BuildMenu::FitPanel() {
  constexpr float gap = 8;  // as between the cards
  const float margin = categories->left - ground->left;
  // Dereferences _currentMenu, so ShowMenu must set it before the call.
  const float widthOfCards = ui::Rect::Of(*_currentMenu->object).NaturalWidth();
  const float widthOfDismissButton = ui::Rect::Of(*dismissButton).width;
  // With menus at 140, cards 300 wide, a dismiss button of 40 and a margin of 8, the panel becomes
  // 140 + 300 + 8 + 40 + 8 = 496 wide.
  const float width = ui::Rect::Of(*menus).left + widthOfCards + gap + widthOfDismissButton + margin;
  ui::Rect::Of(selectorPanel->GameObject()).SetWidth(width);
}

void BuildMenu::ConnectDismissButton(const Args& args) {
  auto& dismiss = dismissButton->Get<ui::CanvasGroupButton>();
  dismiss.Initialise(args.uiSoundPlayer, [this] { _uiManager->HideCurrentlyShownMenu(); });
  _dismissToggler = std::make_unique<ui::FilterToggler>(args.filters.DismissButtonVisibilityFilter,
                                                        std::vector<ui::ITogglable*>{&dismiss});
}

void BuildMenu::CreateBuildingMenus(const Args& args) {
  // The handler must exist before the cards, which keep a pointer to it. It is a member so that it
  // lives on after this method.
  _buildingClickHandler = std::make_unique<BuildingClickHandler>(
      args.uiManager, args.commands, args.playerCruiser, args.eventSoundPlayer, args.uiSoundPlayer,
      args.playerCruiserFocusHelper, buildingButtonSelectedSound);
  const auto initialiseBuilding = [&](BuildingButtonController& button, const IBuildableWrapper<IBuilding>& building) {
    const Variant* const variant = ChosenVariant(args.rules, building.Buildable());
    button.Initialise(args.uiSoundPlayer, building, variant, *_buildingClickHandler,
                      args.filters.BuildableButtonVisibilityFilter, *clickAndDragIcon);
  };
  for (const auto& [category, buildings] : args.buildables.buildings) {
    _buildingMenus[category] = CreateMenu(NameOf(category), buildingCard, buildings, initialiseBuilding);
  }
}

void BuildMenu::CreateUnitMenus(const Args& args) {
  _unitClickHandler =
      std::make_unique<UnitClickHandler>(args.uiManager, args.commands, args.eventSoundPlayer, args.uiSoundPlayer,
                                         args.playerCruiser.PopulationLimitMonitor());
  const auto initialiseUnit = [&](UnitButtonController& button, const IBuildableWrapper<IUnit>& unit) {
    const Variant* const variant = ChosenVariant(args.rules, unit.Buildable());
    button.Initialise(args.uiSoundPlayer, unit, variant, *_unitClickHandler,
                      args.filters.BuildableButtonVisibilityFilter);
  };
  // No categoryButton is set here. Its absence marks a unit menu, which is what OffersUnits tests.
  for (const auto& [category, units] : args.buildables.units) {
    _unitMenus[category] = CreateMenu(NameOf(category), unitCard, units, initialiseUnit);
  }
}

// Connects each category's button to its menu, and removes the buttons of categories without anything to build.
void BuildMenu::ConnectCategoryButtons(const Args& args) {
  for (BuildingCategoryButton* button : GameObject().FindAllBelow<BuildingCategoryButton>()) {
    const auto found = _buildingMenus.find(button->Category());
    if (found == _buildingMenus.end()) {
      button->DestroySelf();
      continue;
    }
    button->Initialise(args.uiSoundPlayer, args.uiManager, args.filters.CategoryButtonVisibilityFilter);
    found->second.categoryButton = button;
  }
}

void BuildMenu::InviteToBegin() { ShowFactoriesLike(*goldenLook); }

void BuildMenu::ShowFactoriesLike(const ui::ButtonLook& look) {
  const auto factories = _buildingMenus.find(BuildingCategory::Factory);
  if (factories == _buildingMenus.end()) return;
  factories->second.categoryButton->GameObject().Get<ui::ButtonLook>().LookLike(look);
}

Vector2 BuildMenu::LowerRightCorner() const {
  // Both widths count from the ground's left edge. With that edge at 10, an open panel of 496
  // gives x = 506, and a ground of 116 gives 126 when closed.
  const float width = IsOpen() ? ui::Rect::Of(selectorPanel->GameObject()).width : ground->width;
  return {ground->left + width, ground->bottom};
}

std::vector<IBuildableButton*> BuildMenu::BuildableButtons() const {
  std::vector<IBuildableButton*> all;
  const auto addButtonsOf = [&all](const auto& menusByCategory) {
    for (const auto& [category, shown] : menusByCategory) {
      all.insert(all.end(), shown.buttons.begin(), shown.buttons.end());
    }
  };
  addButtonsOf(_buildingMenus);
  addButtonsOf(_unitMenus);
  return all;
}

std::vector<IBuildableButton*> BuildMenu::ShownButtons() const {
  if (!_currentMenu) return {};
  return {_currentMenu->buttons.begin(), _currentMenu->buttons.end()};
}

IBuildingCategoryButton* BuildMenu::GetBuildingCategoryButton(BuildingCategory category) const {
  const auto found = _buildingMenus.find(category);
  return found == _buildingMenus.end() ? nullptr : found->second.categoryButton;
}

std::vector<IBuildableButton*> BuildMenu::GetBuildingButtons(BuildingCategory category) const {
  const auto found = _buildingMenus.find(category);
  if (found == _buildingMenus.end()) return {};
  return {found->second.buttons.begin(), found->second.buttons.end()};
}

ui::ISlidingPanel& BuildMenu::SelectorPanel() const { return *selectorPanel; }

void BuildMenu::ShowBuildingGroupMenu(BuildingCategory buildingCategory) {
  const auto found = _buildingMenus.find(buildingCategory);
  if (found == _buildingMenus.end()) return;
  // Choosing the open category again closes it, so its button works as a toggle. Comparing
  // addresses is enough because std::map doesn't move its elements.
  if (_currentMenu == &found->second) {
    HideCurrentlyShownMenu();
  } else {
    ShowMenu(found->second, nullptr);
  }
}

// Returns false, and leaves the open menu as it is, if no menu matches the factory's units. There
// is no toggle here: opening the same menu for another factory hands its cards over to that
// factory.
bool BuildMenu::ShowUnitsMenu(IFactory& factory) {
  const auto found = _unitMenus.find(factory.GetUnitCategory());
  if (found == _unitMenus.end()) return false;
  ShowMenu(found->second, &factory);
  return true;
}

void BuildMenu::SetFactory(const Menu& menu, IFactory* factory) {
  for (BuildableButtonController* button : menu.buttons) {
    if (UnitButtonController* const unitButton = dynamic_cast<UnitButtonController*>(button))
      unitButton->SetCurrentFactory(factory);
  }
}

void BuildMenu::ShowMenu(Menu& newMenu, IFactory* factory) {
  // Must come before the hiding, which clears _currentMenu. The sound plays when the panel opens,
  // not when one menu replaces another.
  if (!_currentMenu && selectorOpeningSound) _uiSoundPlayer->PlaySound(*selectorOpeningSound);
  HideCurrentlyShownMenu();
  ShowFactoriesLike(*usualLook);
  selectorPanel->Show();
  if (_lastShownMenu) _lastShownMenu->object->SetActive(false);  // otherwise, the old menu would still be visible

  SetFactory(newMenu, factory);
  // A destroyed factory can't build, so its menu closes. The subscription to the previous factory
  // has already been ended by HideCurrentlyShownMenu.
  if (factory) _factoryDestroyed = factory->Destroyed().Subscribe([this] { _uiManager->HideCurrentlyShownMenu(); });
  if (newMenu.categoryButton) newMenu.categoryButton->SetIsActiveFeedbackVisible(true);
  // Comes after the old menu was switched off: if a menu is reopened, both are the same object,
  // and the reverse order would leave it hidden.
  newMenu.object->SetActive(true);
  _currentMenu = &newMenu;
  FitPanel();
}

// Does nothing when the panel is closed. _currentMenu is cleared before the rest, so IsOpen is
// already false while the cards are reset.
void BuildMenu::HideCurrentlyShownMenu() {
  if (!_currentMenu) return;
  _lastShownMenu = _currentMenu;
  _currentMenu = nullptr;

  // Otherwise the later loss of this factory would close whichever menu is open by then.
  _factoryDestroyed.End();
  // The unit cards must let go of the factory, because it may be destroyed while they are hidden.
  SetFactory(*_lastShownMenu, nullptr);
  for (BuildableButtonController* button : _lastShownMenu->buttons) button->Reset();
  if (_lastShownMenu->categoryButton) _lastShownMenu->categoryButton->SetIsActiveFeedbackVisible(false);
  selectorPanel->Hide();
}

}  // namespace warfleet::battle
