#include "screens/loadout_screen.h"

#include "battle/buildables/variants.h"
#include "battle/hulls/bodykits.h"
#include "battle/hulls/cruiser.h"
#include "battle/hulls/slots.h"
#include "battle/prefab_factory.h"
#include "battle/scene/item_facts.h"
#include "core/collections.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/base/enums.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/lists.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"
#include "screens/comparison_table.h"
#include "screens/cruiser_pictures.h"

namespace warfleet::screens {

static const RegisterComponents<LoadoutCard, InfiniteLoadoutScreenController> registered;

using data::BuildingKey;
using data::HullKey;
using data::UnitKey;

template <class... T>
struct Cases : T... {
  using T::operator()...;
};
template <class... T>
Cases(T...) -> Cases<T...>;  // clang 16 doesn't deduce this itself

void LoadoutCard::AddFields(Fields& fields) {
  CanvasGroupButton::AddFields(fields);
  fields.Add("picture", picture).Child("Window/Picture");
  fields.Add("words", words).Child("Words").Optional();
  fields.Add("itemName", itemName).Child("Name");
  fields.Add("variantIcon", variantIcon).Child("Variant");
  fields.Add("chosen", chosen).Child("Chosen");
  fields.Add("newItemMark", newItemMark).Child("New");
}

InfiniteLoadoutScreenController::InfiniteLoadoutScreenController() = default;
InfiniteLoadoutScreenController::~InfiniteLoadoutScreenController() = default;

void InfiniteLoadoutScreenController::AddFields(Fields& fields) {
  fields.Add("categories", categories).Child("Categories");
  fields.Add("changeCategorySlider", changeCategorySlider).Child("CategorySlider");
  fields.Add("list", list).Child("List/Content");
  fields.Add("slip", slip).Child("Slip");
  fields.Add("ground", ground).Child("Ground");
  fields.Add("quay", quay).Child("Slip/Quay");
  fields.Add("yard", yard).Child("Slip/Quay/Yard");
  fields.Add("berth", berth).Child("Slip/Cruiser");
  fields.Add("cruiser", cruiser).Child("Slip/Cruiser/Art");
  fields.Add("waves", waves).Child("Slip/Sea");
  fields.Add("table", table).Child("Slip/Table");
  fields.Add("card", card);
  fields.Add("hullCard", hullCard);
  fields.Add("heckleCard", heckleCard);
  fields.Add("plan", plan);
  fields.Add("details", details).Child("Details");
  fields.Add("hullDetails", hullDetails).Child("HullDetails");
  fields.Add("compared", compared).Child("Compared");
  fields.Add("selectedDetails", selectedDetails).Child("Compared/Selected");
  fields.Add("pinnedDetails", pinnedDetails).Child("Compared/Pinned");
  fields.Add("compareButton", compareButton).Child("Compare");
  fields.Add("heckleDetails", heckleDetails).Child("Slip/Heckle");
  fields.Add("heckleText", heckleText).Child("Slip/Heckle/Bubble/Text");
  fields.Add("browser", browser).Child("Browser");
  fields.Add("leftNav", leftNav).Child("Browser/Left");
  fields.Add("rightNav", rightNav).Child("Browser/Right");
  fields.Add("optionName", optionName).Child("Browser/Name");
  fields.Add("optionDescription", optionDescription).Child("Browser/Description");
  fields.Add("hullActions", hullActions).Child("HullActions");
  fields.Add("selectHullButton", selectHullButton).Child("HullActions/Select");
  fields.Add("actions", actions).Child("Actions");
  fields.Add("selectButton", selectButton).Child("Actions/Select");
  fields.Add("deselectButton", deselectButton).Child("Actions/Deselect");
  fields.Add("noPlaceText", noPlaceText).Child("Actions/NoPlace");
  fields.Add("limitText", limitText).Child("Actions/Limit/Text");
  fields.Add("places", places).Child("Actions/Limit/Places");
  fields.Operation("Cancel", [this] { Cancel(); });
  fields.Operation("ToggleSelected", [this] { ToggleSelected(); });
  fields.Operation("BrowseLeft", [this] { Browse(-1); });
  fields.Operation("BrowseRight", [this] { Browse(1); });
  fields.Operation("Compare", [this] { ToggleComparison(); });
  fields.Operation("GoToBodykitsShop", [this] { God().GoToBodykitsShop(std::get<HullKey>(_items[_selected].key)); });
}

void InfiniteLoadoutScreenController::OnInitialise() {
  const ui::Rect& listArea = ui::Rect::Of(*list->Parent());
  _usualTop = listArea.top;
  _usualBottom = listArea.bottom;
  _usualRight = listArea.right;

  _prefabFactory = std::make_unique<battle::PrefabFactory>(GetScene(), Services().prefabs, Services().commonStrings);
  // The tabs and the slider update each other, but not endlessly: neither reports a change if its value stays the same.
  Listen(categories->Changed(), [this](int category) {
    changeCategorySlider->SetValue(static_cast<float>(category));
    ShowItems(static_cast<ItemType>(category));
  });
  Listen(changeCategorySlider->Changed(), [this](float position) {
    const auto category = static_cast<int>(std::lrint(position));
    const SceneObject& tab = TabOf(static_cast<ItemType>(category));
    if (tab.Get<ui::ButtonLook>().IsInteractable()) categories->Select(category);
  });
}

// Reopens the last tab and item. The list now includes what the player has won or bought since then.
void InfiniteLoadoutScreenController::OnPresenting() {
  std::optional<Key> shown;
  if (_selected < _items.size()) shown = _items[_selected].key;
  ShowItems(static_cast<ItemType>(categories->Selected()), shown);
}

// Disables tabs that are empty or whose items can't be compared with the pinned item, and marks tabs with new items.
void InfiniteLoadoutScreenController::ShowCategories() {
  // Hulls can only be compared with hulls, buildings with buildings, and units with units.
  const auto canCompare = [this](const Key& key) { return !_compared || key.index() == _compared->index(); };
  constexpr int numOfTabs = static_cast<int>(ItemType::Heckle);  // excludes the tab for heckles, which never changes
  for (int i = 0; i < numOfTabs; ++i) {
    const auto type = static_cast<ItemType>(i);
    const std::vector<Key> owned = Owned(type);
    const bool hasNew = std::ranges::any_of(owned, [this](const Key& key) { return IsNew(key); });
    const SceneObject& tab = TabOf(type);
    tab.Get<ui::ButtonLook>().SetInteractable(!owned.empty() && canCompare(owned.front()));
    tab.Child("New").SetActive(hasNew);
  }
}

const SceneObject& InfiniteLoadoutScreenController::TabOf(ItemType type) const {
  return *categories->GameObject().Children().at(static_cast<size_t>(type));  // the types are in the order of the tabs
}

void InfiniteLoadoutScreenController::Cancel() {
  if (_compared) return ToggleComparison();
  Services().data.SaveGame();
  Services().data.CloudSave();
  God().GoBack();
}

data::Loadout& InfiniteLoadoutScreenController::Loadout() const {
  return *Services().data.GetGameModel().PlayerLoadout;
}

// ---------------------------------------------------------------- owned items

std::vector<InfiniteLoadoutScreenController::Key> InfiniteLoadoutScreenController::Owned(ItemType type) const {
  const data::GameModel& game = Services().data.GetGameModel();
  std::vector<Key> owned;
  const auto add = [&](const auto& keys) { owned.insert(owned.end(), keys.begin(), keys.end()); };
  switch (type) {
    case ItemType::Hull: add(game.UnlockedHulls()); break;
    case ItemType::Factory: add(game.GetUnlockedBuildings(BuildingCategory::Factory)); break;
    case ItemType::Defence: add(game.GetUnlockedBuildings(BuildingCategory::Defence)); break;
    case ItemType::Offence: add(game.GetUnlockedBuildings(BuildingCategory::Offence)); break;
    case ItemType::Tactical: add(game.GetUnlockedBuildings(BuildingCategory::Tactical)); break;
    case ItemType::Ultra: add(game.GetUnlockedBuildings(BuildingCategory::Ultra)); break;
    case ItemType::Ship: add(game.GetUnlockedUnits(UnitCategory::Naval)); break;
    case ItemType::Aircraft: add(game.GetUnlockedUnits(UnitCategory::Aircraft)); break;
    case ItemType::Heckle:
      for (const auto& heckle : game.Heckles) {
        if (heckle->isOwned) owned.push_back(heckle->index);
      }
  }
  return owned;
}

// Buildings and units have the same functions, but come from different functions of the factory.
static const auto& Prefab(battle::PrefabFactory& factory, const BuildingKey& key) {
  return factory.GetBuildingWrapperPrefab(key);
}
static const auto& Prefab(battle::PrefabFactory& factory, const UnitKey& key) {
  return factory.GetUnitWrapperPrefab(key);
}

std::string InfiniteLoadoutScreenController::NameOfItem(const Key& key) const {
  const auto& heckles = Services().data.GetGameModel().Heckles;
  return std::visit(Cases{[&](const HullKey& hull) { return _prefabFactory->GetCruiserPrefab(hull).Name(); },
                          [&](Heckle heckle) { return texts::Find("Heckles/" + heckles.at(heckle)->stringKeyBase); },
                          [&](const auto& buildable) { return Prefab(*_prefabFactory, buildable).Buildable().Name(); }},
                    key);
}

// Returns the object that shows what the item looks like, or null for a heckle.
const SceneObject* InfiniteLoadoutScreenController::PictureOf(const Key& key) const {
  using Picture = const SceneObject*;
  return std::visit(
      Cases{[&](const HullKey& hull) -> Picture { return &_prefabFactory->GetCruiserPrefab(hull).GameObject(); },
            [](Heckle) -> Picture { return nullptr; },
            [&](const auto& buildable) -> Picture { return &Prefab(*_prefabFactory, buildable).GameObject(); }},
      key);
}

void InfiniteLoadoutScreenController::ShowItems(ItemType type, const std::optional<Key>& wanted) {
  _compared.reset();
  ShowCategories();

  for (const Item& item : _items) item.card->GameObject().Remove();
  _items.clear();
  const std::vector<Key> owned = Owned(type);
  compareButton->GameObject().SetActive(type != ItemType::Heckle);
  compareButton->SetEnabled(owned.size() > 1);
  for (const Key& key : owned) AddCard(key);
  Arrange();

  if (_items.empty()) return ShowNothing();
  const size_t shown = FirstToShow(type, wanted);
  SelectItem(shown);
  list->Parent()->Get<ui::ScrollView>().Show(ui::Rect::Of(_items[shown].card->GameObject()));
}

const Template<LoadoutCard>& InfiniteLoadoutScreenController::CardFor(const Key& key) const {
  if (std::holds_alternative<HullKey>(key)) return hullCard;
  return std::holds_alternative<Heckle>(key) ? heckleCard : card;
}

void InfiniteLoadoutScreenController::AddCard(const Key& key) {
  auto& added = Templates::Clone(*CardFor(key).root, *list).Get<LoadoutCard>();
  const size_t index = _items.size();
  added.Initialise(Services().soundPlayer, [this, index] { SelectItem(index); });
  added.chosen->Initialise(Services().soundPlayer, [this, index] {
    SelectItem(index);
    ToggleSelected();
  });

  if (const auto* const heckle = std::get_if<Heckle>(&key)) {
    added.GameObject().name = Services().data.GetGameModel().Heckles.at(*heckle)->stringKeyBase;
    added.words->SetText(NameOfItem(key));
  } else {
    added.picture->shows = PictureOf(key);
    added.itemName->SetText(NameOfItem(key));
  }
  _items.push_back({key, &added});
  UpdateCard(_items.back());
}

std::optional<size_t> InfiniteLoadoutScreenController::IndexOf(const Key& key) const {
  const auto found = std::ranges::find(_items, key, &Item::key);
  if (found == _items.end()) return {};
  return static_cast<size_t>(found - _items.begin());
}

// Returns the index of the wanted item. If none is wanted, returns that of the player's hull or, in the other lists, of
// the first new item.
size_t InfiniteLoadoutScreenController::FirstToShow(ItemType type, const std::optional<Key>& wanted) const {
  const std::optional<size_t> found = wanted ? IndexOf(*wanted) : std::nullopt;
  if (found) return *found;
  if (type == ItemType::Hull) return IndexOf(Loadout().Hull).value_or(0);
  if (wanted) return 0;  // the player no longer owns it
  const auto firstNew = std::ranges::find_if(_items, [this](const Item& item) { return IsNew(item.key); });
  return firstNew == _items.end() ? 0 : static_cast<size_t>(firstNew - _items.begin());
}

void InfiniteLoadoutScreenController::ShowNothing() {
  details->Hide();
  hullDetails->Hide();
  for (SceneObject* object : {heckleDetails, browser, hullActions, actions}) object->SetActive(false);
  ShowComparison();
}

constexpr float ScrollBarSize = 30;

// Each step builds on the one before: how wide the list is decides whether it scrolls, and so how much height is left
// for the slip and the ship on it.
void InfiniteLoadoutScreenController::Arrange() {
  const bool areHulls = !_items.empty() && std::holds_alternative<HullKey>(_items.front().key);
  const bool areHeckles = !_items.empty() && std::holds_alternative<Heckle>(_items.front().key);
  RemovePlans();
  SetWidths(areHulls);
  _arrangedFor = ui::Rect::Of(GameObject()).Size();  // up to date only after the layout in SetWidths
  SetDirection(areHeckles);
  if (areHulls) AddPlans();
  DivideHeight(areHeckles);
  ArrangeSlip();
}

// The slip is as wide as the screen, except during a comparison, which needs the room beside it. The same goes for a
// list of hulls. Beside other lists are the buttons.
void InfiniteLoadoutScreenController::SetWidths(bool areHulls) {
  constexpr float groundBorder = 22;
  ui::Rect& listArea = ui::Rect::Of(*list->Parent());
  ui::Rect& slipArea = ui::Rect::Of(*slip);
  const float wide = listArea.left;  // the same margin on both sides
  slipArea.right = _compared ? _usualRight : wide;
  listArea.right = areHulls ? slipArea.right : _usualRight;
  ground->right = slipArea.right - groundBorder;
  for (ui::Rect* const area : {&listArea, &slipArea, ground}) area->Changed();
  if (ui::Canvas* const canvas = listArea.GetCanvas()) canvas->Layout();  // the next steps need the new width
}

// Puts heckles into a grid that scrolls down, and other items into a single row.
void InfiniteLoadoutScreenController::SetDirection(bool areHeckles) {
  ui::Rect& content = ui::Rect::Of(*list);
  list->Parent()->Get<ui::ScrollView>().SetSideways(!areHeckles);
  list->Get<ui::Grid>().columns = areHeckles ? 0 : static_cast<int>(_items.size());  // 0: as many as fit
  content.right = areHeckles ? ScrollBarSize : ui::None;
  content.Changed();
}

size_t InfiniteLoadoutScreenController::CardsPerRow() const {
  const float listWidth = ui::Rect::Of(*list->Parent()).Size().x;
  const float cardWidth = ui::Rect::Of(_items.front().card->GameObject()).width;
  const float gap = list->Get<ui::Grid>().gap;
  return static_cast<size_t>(std::max(1.0f, (listWidth + gap) / (cardWidth + gap)));
}

// A list of heckles is as high as the area beside it. Others have room for a row of cards and, if not all of them
// fit, for the scroll bar below.
float InfiniteLoadoutScreenController::HeightOfList(bool areHeckles) const {
  if (areHeckles) return ui::Rect::Of(*actions).height;
  const bool scrolls = _items.size() + _plans.size() > CardsPerRow();
  return ui::Rect::Of(_items.front().card->GameObject()).height + (scrolls ? ScrollBarSize : 0);
}

// Gives the slip the height that the list doesn't need.
void InfiniteLoadoutScreenController::DivideHeight(bool areHeckles) {
  constexpr float gap = 14;
  slip->SetActive(!_items.empty());
  if (_items.empty()) return;
  const float heightOfList = HeightOfList(areHeckles);
  ui::Rect& slipArea = ui::Rect::Of(*slip);
  slipArea.height = _arrangedFor.y - _usualTop - _usualBottom - gap - heightOfList;
  slipArea.Changed();

  ui::Rect& listArea = ui::Rect::Of(*list->Parent());
  listArea.top = _usualTop + slipArea.height + gap;
  listArea.Changed();
}

// Places the ship beside her details, and scales the yard so that the crane above her is fully visible. The yard stands
// on the quay, and the ship lies in the berth before it. The slip contains all of them.
void InfiniteLoadoutScreenController::ArrangeSlip() {
  constexpr float berthMargin = 24, minYardScale = 0.1f, maxYardScale = 1.35f;
  const ui::Rect& slipArea = ui::Rect::Of(*slip);
  const ui::Rect& detailsArea = ui::Rect::Of(hullDetails->GameObject());
  // The details cover the right end of the slip. All distances here are measured from the right.
  const float widthOfDetails = detailsArea.width * detailsArea.GameObject().scale.x;
  quay->right = detailsArea.right - slipArea.right + widthOfDetails;
  berth->right = quay->right + berthMargin;
  const float fittingScale = (slipArea.height - yard->bottom) / yard->height;
  yard->GameObject().scale = Vector2{1, 1} * Clamp(fittingScale, minYardScale, maxYardScale);
  quay->Changed();
  berth->Changed();
}

void InfiniteLoadoutScreenController::RemovePlans() {
  for (SceneObject* const old : _plans) old->Remove();
  _plans.clear();
}

// Fills the row with plans of cruisers that can still be won. Adds at least two, even if they have to be scrolled to.
void InfiniteLoadoutScreenController::AddPlans() {
  constexpr size_t minPlans = 2;
  const size_t numOfCards = std::max(CardsPerRow(), _items.size() + minPlans);
  const size_t numOfPlans = numOfCards - _items.size();
  const std::vector<Key> owned = Owned(ItemType::Hull);
  for (const HullKey& hull : Services().data.GetStaticData().HullKeys()) {
    if (_plans.size() == numOfPlans) break;
    const std::string placeToWin = WhereToWin(hull);
    if (Contains(owned, Key(hull)) || placeToWin.empty()) continue;
    SceneObject& made = Templates::Clone(*plan.root, *list);
    made.Child("Window/Picture").Get<ui::ObjectView>().shows = PictureOf(hull);
    made.Child("Name").Get<ui::Text>().SetText(NameOfItem(hull));
    made.Child("Place").Get<ui::Text>().SetText(placeToWin);
    _plans.push_back(&made);
  }
  list->Get<ui::Grid>().columns = static_cast<int>(_items.size() + _plans.size());
}

// Adapts to a resized window, and moves the slider back if the player let go of it at a disabled category.
void InfiniteLoadoutScreenController::ShowFrame(float) {
  if (ui::Rect::Of(GameObject()).Size() != _arrangedFor) Arrange();
  // The nearest waves belong to the water line, which is out of sight if the view closes in on a high building.
  waves->SetActive(!berth->GameObject().IsActive() || cruiser->ShowsWaterLine());
  if (!changeCategorySlider->IsInUse()) changeCategorySlider->SetValue(static_cast<float>(categories->Selected()));
}

void InfiniteLoadoutScreenController::UpdateCard(const Item& item) {
  LoadoutCard& updated = *item.card;
  const bool isChosen = IsChosen(item.key);
  updated.chosen->GameObject().Get<ui::Image>().SetSprite(pictures::Find(isChosen ? "tick-on" : "tick-off"));
  // The player always has one hull, so the others need no tick box.
  updated.chosen->GameObject().SetActive(isChosen || !std::holds_alternative<HullKey>(item.key));
  updated.newItemMark->SetActive(IsNew(item.key));
  ShowOptionOn(item);
}

// Paints the hull on the card, or adds the icon of the item's variant.
void InfiniteLoadoutScreenController::ShowOptionOn(const Item& item) {
  const int option = ChosenOption(item.key);
  const bool isHull = std::holds_alternative<HullKey>(item.key);
  const battle::Bodykit* const paint = isHull ? battle::FindBodykit(option) : nullptr;
  const battle::Variant* const variant = isHull ? nullptr : battle::FindVariant(option);
  const bool hasIcon = variant && variant->icon;
  item.card->picture->look = paint ? paint->look : "player";  // the usual colours of the player's fleet
  item.card->variantIcon->GameObject().SetActive(hasIcon);
  if (hasIcon) item.card->variantIcon->SetSprite(variant->icon);
}

// Returns the list of items of this kind that the player hasn't looked at yet.
static auto& UnseenItems(data::GameModel& game, const HullKey&) { return game.NewHulls; }
static auto& UnseenItems(data::GameModel& game, const BuildingKey&) { return game.NewBuildings; }
static auto& UnseenItems(data::GameModel& game, const UnitKey&) { return game.NewUnits; }

bool InfiniteLoadoutScreenController::IsNew(const Key& key) const {
  data::GameModel& game = Services().data.GetGameModel();
  const auto isNew = [&](const auto& item) { return UnseenItems(game, item).Items().Contains(item); };
  return std::visit(Cases{isNew, [](Heckle) { return false; }}, key);
}

void InfiniteLoadoutScreenController::MakeOld(const Key& key) {
  data::GameModel& game = Services().data.GetGameModel();
  const auto makeOld = [&](const auto& item) { UnseenItems(game, item).RemoveItem(item); };
  std::visit(Cases{makeOld, [](Heckle) {}}, key);
}

// ---------------------------------------------------------------- the loadout

bool InfiniteLoadoutScreenController::IsChosen(const Key& key) const {
  const data::Loadout& loadout = Loadout();
  return std::visit(
      Cases{[&](const HullKey& hull) { return loadout.Hull == hull; },
            [&](const BuildingKey& building) {
              return loadout.IsBuildingInList(building.GetBuildingCategory(), building);
            },
            [&](const UnitKey& unit) { return loadout.IsUnitInList(unit.GetUnitCategory(), unit); },
            [&](Heckle heckle) { return loadout.CurrentHeckles && Contains(*loadout.CurrentHeckles, heckle); }},
      key);
}

int InfiniteLoadoutScreenController::NumOfChosen(const Key& key) const {
  const data::Loadout& loadout = Loadout();
  return std::visit(
      Cases{[](const HullKey&) { return 1; },
            [&](const BuildingKey& building) { return loadout.GetBuildingListSize(building.GetBuildingCategory()); },
            [&](const UnitKey& unit) { return loadout.GetUnitListSize(unit.GetUnitCategory()); },
            [&](Heckle) { return loadout.CurrentHeckles ? static_cast<int>(loadout.CurrentHeckles->size()) : 0; }},
      key);
}

bool InfiniteLoadoutScreenController::CanToggle(const Key& key) const {
  const bool isChosen = IsChosen(key);
  if (std::holds_alternative<HullKey>(key)) return !isChosen;
  const int minChosen = std::holds_alternative<BuildingKey>(key) ? 0 : 1;
  const int maxChosen = std::holds_alternative<Heckle>(key) ? HeckleLimit : BuildableLimit;
  return isChosen ? NumOfChosen(key) > minChosen : NumOfChosen(key) < maxChosen;
}

void InfiniteLoadoutScreenController::ToggleSelected() {
  if (_selected >= _items.size() || !CanToggle(_items[_selected].key)) return;
  const Key key = _items[_selected].key;
  if (IsChosen(key)) {
    RemoveFromLoadout(key);
  } else {
    AddSelectedToLoadout();
  }
  Services().data.SaveGame();
  for (const Item& item : _items) UpdateCard(item);
  ShowChoice();
}

void InfiniteLoadoutScreenController::AddSelectedToLoadout() {
  data::Loadout& loadout = Loadout();
  std::visit(
      Cases{[&](const HullKey& hull) {
              loadout.Hull = hull;
              loadout.SelectedBodykit = _options[_shownOption];
            },
            [&](const BuildingKey& building) { loadout.AddBuildingItem(building.GetBuildingCategory(), building); },
            [&](const UnitKey& unit) { loadout.AddUnitItem(unit.GetUnitCategory(), unit); },
            [&](Heckle heckle) {
              if (!loadout.CurrentHeckles) loadout.CurrentHeckles.emplace();
              loadout.CurrentHeckles->push_back(heckle);
            }},
      _items[_selected].key);
}

void InfiniteLoadoutScreenController::RemoveFromLoadout(const Key& key) {
  data::Loadout& loadout = Loadout();
  std::visit(
      Cases{[](const HullKey&) {},  // the player always has a hull
            [&](const BuildingKey& building) { loadout.RemoveBuildItem(building.GetBuildingCategory(), building); },
            [&](const UnitKey& unit) { loadout.RemoveUnitItem(unit.GetUnitCategory(), unit); },
            [&](Heckle heckle) { std::erase(*loadout.CurrentHeckles, heckle); }},
      key);
}

// ---------------------------------------------------------------- variants and colours

// Returns the plain item, followed by the variants or colours that the player owns.
std::vector<int> InfiniteLoadoutScreenController::FindOptions(const Key& key) const {
  const data::GameModel& game = Services().data.GetGameModel();
  std::vector<int> options{PlainItem};
  const auto addColours = [&](const HullKey& hull) {
    for (const auto& record : game.Bodykits) {
      const battle::Bodykit* const bodykit = record->isOwned ? battle::FindBodykit(record->index) : nullptr;
      if (bodykit && bodykit->cruiserType == hull.PrefabName()) options.push_back(record->index);
    }
  };
  const auto addVariants = [&](const auto& buildable) {
    const std::vector<int> fitting = battle::FindVariantsOf(buildable.PrefabName());
    for (const int variant : game.GetVariants()) {
      if (Contains(fitting, variant)) options.push_back(variant);
    }
  };
  std::visit(Cases{addColours, addVariants, [](Heckle) {}}, key);
  return options;
}

int InfiniteLoadoutScreenController::ChosenOption(const Key& key) const {
  const data::Loadout& loadout = Loadout();
  const auto* const hull = std::get_if<HullKey>(&key);
  if (hull) return loadout.Hull == *hull ? loadout.SelectedBodykit : PlainItem;

  if (!loadout.SelectedVariants) return PlainItem;
  const auto* const building = std::get_if<BuildingKey>(&key);
  if (building) return loadout.GetSelectedBuildingVariantIndex(Services().prefabs, building->PrefabName());
  const auto* const unit = std::get_if<UnitKey>(&key);
  return unit ? loadout.GetSelectedUnitVariantIndex(Services().prefabs, unit->PrefabName()) : PlainItem;
}

void InfiniteLoadoutScreenController::Browse(int steps) {
  if (_selected >= _items.size()) return;
  const int newIndex = static_cast<int>(_shownOption) + steps;
  if (newIndex < 0 || newIndex >= static_cast<int>(_options.size())) return;
  _shownOption = static_cast<size_t>(newIndex);

  const Item& item = _items[_selected];
  const bool hasVariants = !std::holds_alternative<HullKey>(item.key);  // hulls have colours instead
  if (hasVariants) {
    SelectVariant(item.key, _options[_shownOption]);
    Services().data.SaveGame();
  } else if (IsChosen(item.key)) {  // the colours of other hulls are only a preview
    Loadout().SelectedBodykit = _options[_shownOption];
    Services().data.SaveGame();
  }
  UpdateCard(item);
  ShowItemDetails();
}

void InfiniteLoadoutScreenController::SelectVariant(const Key& key, int variant) {
  data::Loadout& loadout = Loadout();
  if (!loadout.SelectedVariants) loadout.SelectedVariants.emplace();
  // A loop, because games saved by earlier versions may contain two variants for this item: one of them used to be for
  // another building.
  int before = ChosenOption(key);
  while (before >= 0) {
    loadout.RemoveCurrentSelectedVariant(before);
    before = ChosenOption(key);
  }
  if (variant >= 0) loadout.AddSelectedVariant(variant);
}

// ---------------------------------------------------------------- details

void InfiniteLoadoutScreenController::SelectItem(size_t index) {
  _selected = index;
  const Item& item = _items.at(index);
  if (IsNew(item.key)) {
    MakeOld(item.key);
    ShowCategories();
  }
  for (const Item& other : _items) other.card->SetIsSelected(&other == &item || other.key == _compared);
  UpdateCard(item);

  _options = FindOptions(item.key);
  const auto chosen = std::find(_options.begin(), _options.end(), ChosenOption(item.key));
  _shownOption = chosen == _options.end() ? 0 : static_cast<size_t>(chosen - _options.begin());
  ShowItemDetails();
  ShowChoice();
}

// `option` is a bodykit for a hull, and a variant for a building or unit.
void InfiniteLoadoutScreenController::ShowIn(battle::ItemDetails& view, const Key& key, int option) const {
  std::visit(Cases{[&](const HullKey& hull) {
                     const battle::Bodykit* const bodykit = battle::FindBodykit(option);
                     view.ShowItemDetails(_prefabFactory->GetCruiserPrefab(hull),
                                          bodykit ? bodykit->look.c_str() : nullptr);
                   },
                   [&](Heckle) { view.Hide(); },
                   [&](const auto& buildable) {  // a building or a unit
                     view.ShowItemDetails(Prefab(*_prefabFactory, buildable).Buildable(), battle::FindVariant(option));
                   }},
             key);
}

void InfiniteLoadoutScreenController::ToggleComparison() {
  if (_selected >= _items.size()) return;
  size_t shown = _selected;
  if (_compared) {
    shown = IndexOf(*_compared).value_or(_selected);
    _compared.reset();
  } else {
    _compared = _items[_selected].key;
    // A cruiser is first compared with the player's own, and everything else with the item after it.
    shown = IndexOf(Loadout().Hull).value_or(_selected);
    if (shown == _selected) shown = (_selected + 1) % _items.size();
  }
  ShowCategories();
  Arrange();
  SelectItem(shown);
}

// Shows two pictures beside the table, which lists the stats.
void InfiniteLoadoutScreenController::ShowComparison() {
  compareButton->SetIsSelected(_compared.has_value());
  table->GameObject().SetActive(_compared.has_value());
  compared->SetActive(_compared.has_value());
  if (!_compared) return;
  ShowIn(*pinnedDetails, *_compared, ChosenOption(*_compared));
  browser->SetActive(false);
  FillTable();
}

void InfiniteLoadoutScreenController::FillTable() {
  using Figures = std::vector<battle::ComparedFigure>;
  const auto itemOf = [this](const Key& key) {
    const auto figures =
        std::visit(Cases{[&](const HullKey& hull) { return FiguresToCompare(_prefabFactory->GetCruiserPrefab(hull)); },
                         [](Heckle) { return Figures(); },
                         [&](const auto& buildable) {
                           return FiguresToCompare(Prefab(*_prefabFactory, buildable).Buildable(),
                                                   battle::FindVariant(ChosenOption(key)));
                         }},
                   key);
    return ComparisonTable::Item{NameOfItem(key), figures};
  };
  table->Show(itemOf(*_compared), itemOf(_items[_selected].key));
}

void InfiniteLoadoutScreenController::ShowItemDetails() {
  const Key& key = _items[_selected].key;
  const int option = _options[_shownOption];
  ShowHeckle(key);

  details->Hide();
  hullDetails->Hide();
  battle::ItemDetails& alone = std::holds_alternative<HullKey>(key) ? *hullDetails : *details;
  ShowIn(_compared ? *selectedDetails : alone, key, option);

  ShowOnSlip(key, option);
  ShowOption();
  ShowComparison();
  FitShipBelowBrowser();
}

// Makes room for the browser for colours and variants, which is above the item.
void InfiniteLoadoutScreenController::FitShipBelowBrowser() {
  constexpr float gap = 36;
  berth->top = gap + (browser->IsActive() ? ui::Rect::Of(*browser).height : 0);
  berth->Changed();
}

// Shows the cruiser with this key, the unit, or the building from close by on the deck of the player's cruiser.
void InfiniteLoadoutScreenController::ShowOnSlip(const Key& key, int option) {
  if (const auto* const unit = std::get_if<UnitKey>(&key))
    return cruiser->ShowAlone(Prefab(*_prefabFactory, *unit).Buildable());

  const HullKey* const hull = std::get_if<HullKey>(&key);
  const data::Loadout& loadout = Loadout();
  const HullKey& shown = hull ? *hull : loadout.Hull;
  const int bodykit = hull ? option : loadout.SelectedBodykit;
  data::FittedOutCruiser fittedOut{.Hull = shown.PrefabName(), .Look = LookOfHull(bodykit, "player")};
  const auto* const building = std::get_if<BuildingKey>(&key);
  if (building) fittedOut.Buildings.emplace_back(building->PrefabName(), PlaceOf(*building, shown));
  cruiser->Show(fittedOut);
  if (building) cruiser->CloseInOnLastBuilding();
}

// Returns where the building stands on the lowest slot for it, in the hull's frame. From close by, the deck then fills
// the lower part of the picture. Around a higher slot, there would only be the tops of funnels.
Vector2 InfiniteLoadoutScreenController::PlaceOf(const BuildingKey& building, const HullKey& hull) const {
  const battle::IBuilding& placed = Prefab(*_prefabFactory, building).Buildable();
  const battle::ISlotAccessor& allSlots = _prefabFactory->GetCruiserPrefab(hull).SlotAccessor();
  const std::vector<battle::ISlot*>& slots = allSlots.GetSlots(placed.GetSlotSpecification());  // from bow to stern
  const auto heightOf = [](const battle::ISlot* slot) { return slot->BuildingPlacementPoint().y; };
  // Of equally low slots, the last one is farthest from the bow, so the ship doesn't end within the picture.
  const battle::ISlot& lowest = **std::ranges::min_element(slots.rbegin(), slots.rend(), {}, heightOf);
  return battle::BuildingPlacer::FindSpawnPosition(placed, lowest);
}

// Lets the player's captain shout the heckle in the cruiser's place.
void InfiniteLoadoutScreenController::ShowHeckle(const Key& key) {
  const bool isHeckle = std::holds_alternative<Heckle>(key);
  berth->GameObject().SetActive(!isHeckle);
  heckleDetails->SetActive(false);
  heckleDetails->SetActive(isHeckle);  // off and on again, to replay the speech bubble's appearance
  if (!isHeckle) return;
  heckleText->SetText(NameOfItem(key));
  heckleDetails->Child("Captain").Get<ui::Image>().SetSprite(PlayersCaptain());
}

// Returns the keys of the name and the description of a colour or variant, or empty ones for the plain item.
static std::pair<std::string, std::string> TextKeysOf(int option, bool isHull) {
  const battle::Bodykit* const bodykit = isHull ? battle::FindBodykit(option) : nullptr;
  if (bodykit) return {bodykit->nameKey, bodykit->descriptionKey};
  const battle::Variant* const variant = isHull ? nullptr : battle::FindVariant(option);
  if (variant) return {variant->nameKey, variant->descriptionKey};
  return {};
}

// Shows the chosen variant or colour of the selected item.
void InfiniteLoadoutScreenController::ShowOption() {
  browser->SetActive(_options.size() > 1);
  leftNav->SetActive(_shownOption > 0);
  rightNav->SetActive(_shownOption + 1 < _options.size());

  const bool isHull = std::holds_alternative<HullKey>(_items[_selected].key);
  const auto [nameKey, descriptionKey] = TextKeysOf(_options[_shownOption], isHull);
  const auto show = [this](ui::Text& text, const std::string& key, const char* plainKey) {
    text.SetText(key.empty() ? texts::Find(plainKey) : Services().commonStrings.GetString(key));
  };
  show(*optionName, nameKey, "ScreensScene/UI/LoadoutScreen/Plain");
  show(*optionDescription, descriptionKey, "ScreensScene/UI/LoadoutScreen/PlainDescription");
}

void InfiniteLoadoutScreenController::ShowChoice() {
  const Key& key = _items[_selected].key;
  const bool isChosen = IsChosen(key);
  const bool canToggle = CanToggle(key);
  const bool isHull = std::holds_alternative<HullKey>(key);
  hullActions->SetActive(!_compared && isHull);
  selectHullButton->SetActive(canToggle);
  actions->SetActive(!_compared && !isHull);
  selectButton->SetActive(canToggle && !isChosen);
  deselectButton->SetActive(canToggle && isChosen);
  noPlaceText->SetActive(!canToggle && !isChosen);

  const int maxChosen = std::holds_alternative<Heckle>(key) ? HeckleLimit : BuildableLimit;
  limitText->SetText(texts::Fill(texts::Find("ScreensScene/UI/LoadoutScreen/Limit"),
                                 {std::to_string(NumOfChosen(key)), std::to_string(maxChosen)}));
  const std::vector<SceneObject*>& all = places->Children();
  for (int i = 0; i < static_cast<int>(all.size()); ++i) {
    all[i]->SetActive(i < maxChosen);
    all[i]->Get<ui::Image>().SetSprite(pictures::Find(i < NumOfChosen(key) ? "tick-on" : "tick-off"));
  }
}

}  // namespace warfleet::screens
