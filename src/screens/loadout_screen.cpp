#include "screens/loadout_screen.h"

#include "battle/buildables/variants.h"
#include "battle/hulls/bodykits.h"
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
Cases(T...) -> Cases<T...>;

void LoadoutCard::AddFields(Fields& fields) {
  CanvasGroupButton::AddFields(fields);
  fields.Add("picture", picture).Child("Window/Picture");
  fields.Add("words", words).Child("Words");
  fields.Add("sizeOfWords", sizeOfWords);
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
  fields.Add("categoryName", categoryName).Child("CategoryName");
  fields.Add("card", card);
  fields.Add("hullCard", hullCard);
  fields.Add("plan", plan);
  fields.Add("details", details).Child("Details");
  fields.Add("hullDetails", hullDetails).Child("HullDetails");
  fields.Add("comparedDetails", comparedDetails).Child("Compared");
  fields.Add("compareButton", compareButton).Child("Compare");
  fields.Add("heckleDetails", heckleDetails).Child("Heckle");
  fields.Add("heckleText", heckleText).Child("Heckle/Bubble/Text");
  fields.Add("browser", browser).Child("Browser");
  fields.Add("leftNav", leftNav).Child("Browser/Left");
  fields.Add("rightNav", rightNav).Child("Browser/Right");
  fields.Add("optionName", optionName).Child("Browser/Name");
  fields.Add("optionDescription", optionDescription).Child("Browser/Description");
  fields.Add("selectButton", selectButton).Child("Select");
  fields.Add("deselectButton", deselectButton).Child("Deselect");
  fields.Add("coloursButton", coloursButton).Child("Colours");
  fields.Add("selectText", selectText).Child("Select/Label");
  fields.Add("limitText", limitText).Child("Limit");
  fields.Operation("Cancel", [this] { Cancel(); });
  fields.Operation("ToggleSelected", [this] { ToggleSelected(); });
  fields.Operation("BrowseLeft", [this] { Browse(-1); });
  fields.Operation("BrowseRight", [this] { Browse(1); });
  fields.Operation("Compare", [this] { Compare(); });
  fields.Operation("GoToBodykitsShop", [this] { God().GoToBodykitsShop(std::get<HullKey>(_items[_selected].key)); });
}

void InfiniteLoadoutScreenController::OnInitialise() {
  const ui::Rect& listed = ui::Rect::Of(*list->Parent());
  _top = listed.top;
  _bottom = listed.bottom;
  _right = listed.right;

  _prefabFactory = std::make_unique<battle::PrefabFactory>(GetScene(), Services().prefabs, Services().commonStrings);
  Listen(categories->Changed(), [this](int category) {
    changeCategorySlider->SetValue(static_cast<float>(category));
    ShowItems(static_cast<ItemType>(category));
  });
  Listen(changeCategorySlider->Changed(), [this](float position) {
    const auto category = static_cast<size_t>(std::lrint(position));
    const SceneObject& tab = *categories->GameObject().Children().at(category);
    if (tab.Get<ui::ButtonLook>().IsInteractable()) categories->Select(static_cast<int>(category));
  });
}

// Reopens the last tab and item, including everything that was won or bought since then.
void InfiniteLoadoutScreenController::OnPresenting() {
  ShowCategories();
  std::optional<Key> shown;
  if (_selected < _items.size()) shown = _items[_selected].key;
  ShowItems(static_cast<ItemType>(categories->Selected()), shown);
}

// Disables tabs that are empty or whose items can't be compared with the pinned item, and marks tabs with new items.
void InfiniteLoadoutScreenController::ShowCategories() {
  for (int i = 0; i < static_cast<int>(ItemType::Heckle); ++i) {
    const std::vector<Key> owned = Owned(static_cast<ItemType>(i));
    const bool canOpen = !owned.empty() && (!_compared || _compared->index() == owned.front().index());
    const bool hasNew = std::ranges::any_of(owned, [this](const Key& key) { return IsNew(key); });
    const SceneObject& tab = *categories->GameObject().Children()[i];
    tab.Get<ui::ButtonLook>().SetInteractable(canOpen);
    tab.Child("New").SetActive(hasNew);
  }
}

void InfiniteLoadoutScreenController::Cancel() {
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
    case ItemType::Ship: add(game.GetUnlockedUnits(UnitCategory::Naval)); break;
    case ItemType::Aircraft: add(game.GetUnlockedUnits(UnitCategory::Aircraft)); break;
    case ItemType::Heckle:
      for (const auto& heckle : game.Heckles) {
        if (heckle->isOwned) owned.push_back(heckle->index);
      }
      break;
    default: {
      // The tabs for buildings are in the order of the building categories.
      const int category = static_cast<int>(type) - static_cast<int>(ItemType::Factory);
      add(game.GetUnlockedBuildings(static_cast<BuildingCategory>(category)));
    }
  }
  return owned;
}

std::string InfiniteLoadoutScreenController::NameOfItem(const Key& key) const {
  return std::visit(
      Cases{[&](const HullKey& hull) { return _prefabFactory->GetCruiserPrefab(hull).Name(); },
            [&](const BuildingKey& building) {
              return _prefabFactory->GetBuildingWrapperPrefab(building).Buildable().Name();
            },
            [&](const UnitKey& unit) { return _prefabFactory->GetUnitWrapperPrefab(unit).Buildable().Name(); },
            [&](Heckle heckle) {
              return texts::Find("Heckles/" + Services().data.GetGameModel().Heckles.at(heckle)->stringKeyBase);
            }},
      key);
}

const SceneObject* InfiniteLoadoutScreenController::PictureOf(const Key& key) const {
  return std::visit(Cases{[&](const HullKey& hull) -> const SceneObject* {
                            return &_prefabFactory->GetCruiserPrefab(hull).GameObject();
                          },
                          [&](const BuildingKey& building) -> const SceneObject* {
                            return &_prefabFactory->GetBuildingWrapperPrefab(building).GameObject();
                          },
                          [&](const UnitKey& unit) -> const SceneObject* {
                            return &_prefabFactory->GetUnitWrapperPrefab(unit).GameObject();
                          },
                          [&](Heckle) -> const SceneObject* { return nullptr; }},
                    key);
}

void InfiniteLoadoutScreenController::ShowItems(ItemType type, const std::optional<Key>& wanted) {
  for (const Item& item : _items) item.card->GameObject().Remove();
  _items.clear();
  if (_compared) {
    _compared.reset();
    ShowCategories();
  }

  const std::vector<Key> owned = Owned(type);
  const SceneObject& tab = *categories->GameObject().Children().at(static_cast<size_t>(type));
  compareButton->GameObject().SetActive(type != ItemType::Heckle);
  compareButton->SetEnabled(owned.size() > 1);
  categoryName->SetText(texts::Find("ScreensScene/UI/LoadoutScreen/Tabs/" + tab.name));
  for (const Key& key : owned) AddCard(key);
  Arrange();

  if (_items.empty()) return ShowNothing();
  const size_t shown = FirstToShow(type, wanted);
  ShowDetails(shown);
  list->Parent()->Get<ui::ScrollView>().Show(ui::Rect::Of(_items[shown].card->GameObject()));
}

void InfiniteLoadoutScreenController::AddCard(const Key& key) {
  const bool isHull = std::holds_alternative<HullKey>(key);
  const bool isHeckle = std::holds_alternative<Heckle>(key);
  auto& added = Templates::Clone(*(isHull ? hullCard : card).root, *list).Get<LoadoutCard>();
  const size_t place = _items.size();
  added.Initialise(Services().soundPlayer, [this, place] { ShowDetails(place); });
  added.chosen->Initialise(Services().soundPlayer, [this, place] {
    ShowDetails(place);
    ToggleSelected();
  });
  _items.push_back({key, &added});

  if (isHeckle) {
    ui::Rect::Of(added.GameObject()).SetSize(added.sizeOfWords);
    added.GameObject().name = Services().data.GetGameModel().Heckles.at(std::get<Heckle>(key))->stringKeyBase;
  }
  added.picture->shows = PictureOf(key);
  added.picture->GameObject().Parent()->SetActive(!isHeckle);
  added.words->GameObject().SetActive(isHeckle);
  ui::Text& label = isHeckle ? *added.words : *added.itemName;
  label.SetText(NameOfItem(key));
  UpdateCard(_items.back());
}

// Returns the position of the wanted item. If none is wanted, returns that of the player's hull, or of the first new
// item.
size_t InfiniteLoadoutScreenController::FirstToShow(ItemType type, const std::optional<Key>& wanted) const {
  const bool areHulls = type == ItemType::Hull;
  const auto isWanted = [&](const Item& item) {
    if (wanted) return item.key == *wanted;
    return !areHulls && IsNew(item.key);
  };
  const auto isOwnHull = [&](const Item& item) { return areHulls && IsChosen(item.key); };

  auto found = std::ranges::find_if(_items, isWanted);
  if (found == _items.end()) found = std::ranges::find_if(_items, isOwnHull);
  return found == _items.end() ? 0 : static_cast<size_t>(found - _items.begin());
}

void InfiniteLoadoutScreenController::ShowNothing() {
  details->Hide();
  hullDetails->Hide();
  for (SceneObject* object :
       {heckleDetails, browser, selectButton, deselectButton, coloursButton, &limitText->GameObject()})
    object->SetActive(false);
  ShowComparison();
}

constexpr float ScrollBarSize = 30;

void InfiniteLoadoutScreenController::Arrange() {
  for (SceneObject* const old : _plans) old->Remove();
  _plans.clear();
  const bool areHulls = !_items.empty() && std::holds_alternative<HullKey>(_items.front().key);
  const bool isWide = areHulls && !_compared;  // a comparison needs the room beside the list
  SpreadList(isWide);
  _arrangedFor = ui::Rect::Of(GameObject()).Size();

  ui::Rect& content = ui::Rect::Of(*list);
  list->Parent()->Get<ui::ScrollView>().SetSideways(areHulls);
  list->Get<ui::Grid>().columns = 0;  // 0: as many as fit
  content.right = areHulls ? ui::None : ScrollBarSize;
  slip->SetActive(false);
  if (!_items.empty()) MakeRoomForSlip(areHulls);

  content.Changed();
  ui::Rect::Of(*list->Parent()).Changed();
  ArrangeSlip(isWide);
}

// Gives the list the whole height, and both the list and the slip their width.
void InfiniteLoadoutScreenController::SpreadList(bool isWide) {
  constexpr float groundBorder = 22;
  ui::Rect& listed = ui::Rect::Of(*list->Parent());
  listed.top = _top;
  listed.bottom = _bottom;
  listed.right = isWide ? listed.left : _right;
  ui::Rect::Of(*slip).right = listed.right;
  ground->right = listed.right - groundBorder;
  ground->Changed();
  listed.Changed();
  if (ui::Canvas* const canvas = listed.GetCanvas()) canvas->Layout();
}

// Divides the height between the list and the slip. Hides the slip if too little is left for it.
void InfiniteLoadoutScreenController::MakeRoomForSlip(bool areHulls) {
  constexpr float gap = 14, minSlipHeight = 230;  // gap: between list and slip
  ui::Rect& listed = ui::Rect::Of(*list->Parent());
  ui::Rect& place = ui::Rect::Of(*slip);
  const ui::Rect& cell = ui::Rect::Of(_items.front().card->GameObject());
  const float between = list->Get<ui::Grid>().gap;
  const float cardsThatFit = (listed.Size().x + between) / (cell.width + between);
  const auto cardsPerRow = static_cast<size_t>(std::max(1.0f, cardsThatFit));
  const float room = ui::Rect::Of(GameObject()).Size().y - _top - _bottom - gap;

  if (areHulls) {
    constexpr size_t minPlans = 2;  // always shows a few cruisers that can still be won
    AddPlans(std::max(cardsPerRow, _items.size() + minPlans));
    list->Get<ui::Grid>().columns = static_cast<int>(_items.size() + _plans.size());
    place.top = _top;
    place.height = room - cell.height - ScrollBarSize;
    listed.top = _top + place.height + gap;
  } else {
    const size_t rows = (_items.size() + cardsPerRow - 1) / cardsPerRow;
    const float height = static_cast<float>(rows) * (cell.height + between) - between;
    place.top = _top + height + gap;
    place.height = room - height;
    if (place.height >= minSlipHeight) listed.bottom = _bottom + place.height + gap;
  }
  slip->SetActive(place.height >= minSlipHeight);
  place.Changed();
}

// Places the ship beside her details, and scales the yard so that the crane above her is fully visible.
void InfiniteLoadoutScreenController::ArrangeSlip(bool isWide) {
  constexpr float padding = 16, minYardScale = 0.1f;
  const ui::Rect& place = ui::Rect::Of(*slip);
  const ui::Rect& facts = ui::Rect::Of(hullDetails->GameObject());
  const float widthOfFacts = facts.width * hullDetails->GameObject().scale.x;
  quay->right = isWide ? facts.right - place.right + widthOfFacts : 0;
  berth->right = quay->right + 1.5f * padding;
  const float yardScale = std::min(1.0f, std::max(minYardScale, (place.height - yard->bottom) / yard->height));
  yard->GameObject().scale = Vector2{1, 1} * yardScale;
  quay->Changed();
  berth->Changed();

  // On a wide slip, the select button is below the details, and the colours are above the slip.
  ui::Rect& choice = ui::Rect::Of(*selectButton);
  ui::Rect& colours = ui::Rect::Of(*browser);
  const ui::Rect& usual = ui::Rect::Of(*deselectButton);
  if (isWide) {
    choice.right = facts.right;
    choice.width = widthOfFacts;
    choice.bottom = ui::Rect::Of(GameObject()).Size().y - place.top - place.height + padding;
    colours.top = ui::Rect::Of(categories->GameObject()).top;
  } else {
    choice.right = usual.right;
    choice.width = usual.width;
    choice.bottom = usual.bottom;
    colours.top = ui::Rect::Of(comparedDetails->GameObject()).top;
  }
  choice.Changed();
  colours.Changed();
}

void InfiniteLoadoutScreenController::AddPlans(size_t maxCards) {
  const std::vector<Key> owned = Owned(ItemType::Hull);
  for (const HullKey& hull : Services().data.GetStaticData().HullKeys()) {
    if (_items.size() + _plans.size() >= maxCards) break;
    const std::string prize = WhereToWin(hull);
    if (Contains(owned, Key(hull)) || prize.empty()) continue;
    SceneObject& made = Templates::Clone(*plan.root, *list);
    made.Child("Window/Picture").Get<ui::ObjectView>().shows = PictureOf(hull);
    made.Child("Name").Get<ui::Text>().SetText(NameOfItem(hull));
    made.Child("Place").Get<ui::Text>().SetText(prize);
    _plans.push_back(&made);
  }
}

// Adapts to a resized window, and moves the slider back if the player let go of it at a disabled category.
void InfiniteLoadoutScreenController::ShowFrame(float) {
  if (ui::Rect::Of(GameObject()).Size() != _arrangedFor) Arrange();
  if (!changeCategorySlider->IsInUse()) changeCategorySlider->SetValue(static_cast<float>(categories->Selected()));
}

void InfiniteLoadoutScreenController::UpdateCard(const Item& item) {
  LoadoutCard& updated = *item.card;
  const bool isChosen = IsChosen(item.key);
  updated.chosen->GameObject().Get<ui::Image>().SetSprite(pictures::Find(isChosen ? "tick-on" : "tick-off"));
  updated.chosen->SetEnabled(isChosen || CanToggle(item.key));

  constexpr float atEdge = 18, besideMark = 54;
  const bool isNew = IsNew(item.key);
  updated.newItemMark->SetActive(isNew);
  ui::Rect& name = ui::Rect::Of(updated.itemName->GameObject());
  name.left = isNew ? besideMark : atEdge;
  name.Changed();

  const int option = ChosenOption(item.key);
  const bool isHull = std::holds_alternative<HullKey>(item.key);
  const battle::Bodykit* const paint = isHull ? battle::FindBodykit(option) : nullptr;
  const battle::Variant* const variant = isHull ? nullptr : battle::FindVariant(option);
  const bool hasIcon = variant && variant->icon;
  updated.picture->look = paint ? paint->look : "player";
  updated.variantIcon->GameObject().SetActive(hasIcon);
  if (hasIcon) updated.variantIcon->SetSprite(variant->icon);
}

bool InfiniteLoadoutScreenController::IsNew(const Key& key) const {
  const data::GameModel& game = Services().data.GetGameModel();
  return std::visit(
      Cases{[&](const HullKey& hull) { return game.NewHulls.Items().Contains(hull); },
            [&](const BuildingKey& building) { return game.NewBuildings.Items().Contains(building); },
            [&](const UnitKey& unit) { return game.NewUnits.Items().Contains(unit); }, [](Heckle) { return false; }},
      key);
}

void InfiniteLoadoutScreenController::MakeOld(const Key& key) {
  data::GameModel& game = Services().data.GetGameModel();
  std::visit(Cases{[&](const HullKey& hull) { game.NewHulls.RemoveItem(hull); },
                   [&](const BuildingKey& building) { game.NewBuildings.RemoveItem(building); },
                   [&](const UnitKey& unit) { game.NewUnits.RemoveItem(unit); }, [](Heckle) {}},
             key);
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
    AddToLoadout(key);
  }
  Services().data.SaveGame();
  for (const Item& item : _items) UpdateCard(item);
  ShowChoice();
}

void InfiniteLoadoutScreenController::AddToLoadout(const Key& key) {
  data::Loadout& loadout = Loadout();
  std::visit(
      Cases{[&](const HullKey& hull) {
              loadout.Hull = hull;
              loadout.SelectedBodykit = _options[_option];
            },
            [&](const BuildingKey& building) { loadout.AddBuildingItem(building.GetBuildingCategory(), building); },
            [&](const UnitKey& unit) { loadout.AddUnitItem(unit.GetUnitCategory(), unit); },
            [&](Heckle heckle) {
              if (!loadout.CurrentHeckles) loadout.CurrentHeckles.emplace();
              loadout.CurrentHeckles->push_back(heckle);
            }},
      key);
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

// Returns -1 for the plain item, followed by the variants or colours that the player owns.
std::vector<int> InfiniteLoadoutScreenController::FindOptions(const Key& key) const {
  const data::GameModel& game = Services().data.GetGameModel();
  std::vector<int> options{-1};
  const auto addVariantsOf = [&](const std::string& prefabName) {
    const std::vector<int> all = battle::FindVariantsOf(prefabName);
    for (const int variant : game.GetVariants()) {
      if (Contains(all, variant)) options.push_back(variant);
    }
  };
  std::visit(Cases{[&](const HullKey& hull) {
                     for (const auto& record : game.Bodykits) {
                       if (!record->isOwned) continue;
                       const battle::Bodykit* const bodykit = battle::FindBodykit(record->index);
                       if (bodykit && bodykit->cruiserType == hull.PrefabName()) options.push_back(record->index);
                     }
                   },
                   [&](const BuildingKey& building) { addVariantsOf(building.PrefabName()); },
                   [&](const UnitKey& unit) { addVariantsOf(unit.PrefabName()); }, [](Heckle) {}},
             key);
  return options;
}

int InfiniteLoadoutScreenController::ChosenOption(const Key& key) const {
  const data::Loadout& loadout = Loadout();
  if (const HullKey* const hull = std::get_if<HullKey>(&key))
    return loadout.Hull == *hull ? loadout.SelectedBodykit : -1;
  if (!loadout.SelectedVariants) return -1;
  return std::visit(Cases{[](const HullKey&) { return -1; },
                          [&](const BuildingKey& building) {
                            return loadout.GetSelectedBuildingVariantIndex(Services().prefabs, building.PrefabName());
                          },
                          [&](const UnitKey& unit) {
                            return loadout.GetSelectedUnitVariantIndex(Services().prefabs, unit.PrefabName());
                          },
                          [](Heckle) { return -1; }},
                    key);
}

void InfiniteLoadoutScreenController::Browse(int steps) {
  if (_selected >= _items.size()) return;
  const int newIndex = static_cast<int>(_option) + steps;
  if (newIndex < 0 || newIndex >= static_cast<int>(_options.size())) return;
  _option = static_cast<size_t>(newIndex);

  const Item& item = _items[_selected];
  if (!std::holds_alternative<HullKey>(item.key)) {
    SelectVariant(item.key, _options[_option]);
    Services().data.SaveGame();
  } else if (IsChosen(item.key)) {  // for other hulls this is only a preview
    Loadout().SelectedBodykit = _options[_option];
    Services().data.SaveGame();
  }
  UpdateCard(item);
  ShowItemDetails();
}

void InfiniteLoadoutScreenController::SelectVariant(const Key& key, int variant) {
  data::Loadout& loadout = Loadout();
  if (!loadout.SelectedVariants) loadout.SelectedVariants.emplace();
  // Games saved by an earlier version may have two variants selected for this item, because one of them used to belong
  // to another building.
  int before = ChosenOption(key);
  while (before >= 0) {
    loadout.RemoveCurrentSelectedVariant(before);
    before = ChosenOption(key);
  }
  if (variant >= 0) loadout.AddSelectedVariant(variant);
}

// ---------------------------------------------------------------- details

void InfiniteLoadoutScreenController::ShowDetails(size_t place) {
  _selected = place;
  const Item& item = _items.at(place);
  if (IsNew(item.key)) {
    MakeOld(item.key);
    ShowCategories();
  }
  for (const Item& other : _items) other.card->SetIsSelected(&other == &item);
  UpdateCard(item);

  _options = FindOptions(item.key);
  const auto chosen = std::find(_options.begin(), _options.end(), ChosenOption(item.key));
  _option = chosen == _options.end() ? 0 : static_cast<size_t>(chosen - _options.begin());
  ShowItemDetails();
  ShowChoice();
}

void InfiniteLoadoutScreenController::ShowIn(battle::ItemDetails& view, const Key& key, int option) const {
  const battle::Variant* const variant = battle::FindVariant(option);
  std::visit(Cases{[&](const HullKey& hull) {
                     const battle::Bodykit* const bodykit = battle::FindBodykit(option);
                     view.ShowItemDetails(_prefabFactory->GetCruiserPrefab(hull),
                                          bodykit ? bodykit->look.c_str() : nullptr);
                   },
                   [&](const BuildingKey& building) {
                     view.ShowItemDetails(_prefabFactory->GetBuildingWrapperPrefab(building).Buildable(), variant);
                   },
                   [&](const UnitKey& unit) {
                     view.ShowItemDetails(_prefabFactory->GetUnitWrapperPrefab(unit).Buildable(), variant);
                   },
                   [&](Heckle) { view.Hide(); }},
             key);
}

void InfiniteLoadoutScreenController::Compare() {
  if (_selected >= _items.size()) return;
  size_t shown = _selected;
  if (_compared) {
    _compared.reset();
  } else {
    _compared = _items[_selected].key;
    const auto own = std::ranges::find(_items, Key(Loadout().Hull), &Item::key);
    if (own != _items.end()) shown = static_cast<size_t>(own - _items.begin());
  }
  ShowCategories();
  ShowDetails(shown);
  Arrange();
}

// The pinned item's details take the place of the browser for variants and colours.
void InfiniteLoadoutScreenController::ShowComparison() {
  compareButton->SetIsSelected(_compared.has_value());
  if (!_compared) return comparedDetails->Hide();
  ShowIn(*comparedDetails, *_compared, ChosenOption(*_compared));
  comparedDetails->ShowFigures(true);
  browser->SetActive(false);
}

void InfiniteLoadoutScreenController::ShowItemDetails() {
  const Key& key = _items[_selected].key;
  const int option = _options[_option];
  const HullKey* const hull = std::get_if<HullKey>(&key);
  ShowHeckle(key);

  const bool isHullAlone = hull && !_compared;
  battle::ItemDetails& shown = isHullAlone ? *hullDetails : *details;
  battle::ItemDetails& hidden = isHullAlone ? *details : *hullDetails;
  hidden.Hide();
  ShowIn(shown, key, option);
  details->ShowFigures(_compared.has_value());

  const data::Loadout& loadout = Loadout();
  const HullKey& hullOnSlip = hull ? *hull : loadout.Hull;
  const int bodykit = hull ? option : loadout.SelectedBodykit;
  cruiser->Show({.Hull = hullOnSlip.PrefabName(), .Look = LookOfHull(bodykit, "player")});
  ShowOption();
  ShowComparison();
}

void InfiniteLoadoutScreenController::ShowHeckle(const Key& key) {
  const bool isHeckle = std::holds_alternative<Heckle>(key);
  heckleDetails->SetActive(false);
  heckleDetails->SetActive(isHeckle);  // off and on again, to replay the speech bubble's appearance
  if (!isHeckle) return;
  heckleText->SetText(NameOfItem(key));
  heckleDetails->Child("Window/Image").Get<ui::Image>().SetSprite(PlayersCaptain());
}

// Shows the chosen variant or colour of the selected item.
void InfiniteLoadoutScreenController::ShowOption() {
  browser->SetActive(_options.size() > 1);
  leftNav->SetActive(_option > 0);
  rightNav->SetActive(_option + 1 < _options.size());

  const int option = _options[_option];
  const bool isHull = std::holds_alternative<HullKey>(_items[_selected].key);
  const battle::Variant* const variant = isHull ? nullptr : battle::FindVariant(option);
  const battle::Bodykit* const bodykit = isHull ? battle::FindBodykit(option) : nullptr;
  std::string nameKey, descriptionKey;
  if (variant) {
    nameKey = variant->nameKey;
    descriptionKey = variant->descriptionKey;
  } else if (bodykit) {
    nameKey = bodykit->nameKey;
    descriptionKey = bodykit->descriptionKey;
  }

  const auto show = [this](ui::Text& text, const std::string& key, const char* plainKey) {
    text.SetText(key.empty() ? texts::Find(plainKey) : Services().commonStrings.GetString(key));
  };
  show(*optionName, nameKey, "ScreensScene/UI/LoadoutScreen/Plain");
  show(*optionDescription, descriptionKey, "ScreensScene/UI/LoadoutScreen/PlainDescription");
}

void InfiniteLoadoutScreenController::ShowChoice() {
  const Key& key = _items[_selected].key;
  const bool isChosen = IsChosen(key);
  const bool isHull = std::holds_alternative<HullKey>(key);
  const bool canToggle = !_compared && CanToggle(key);
  selectButton->SetActive(canToggle && !isChosen);
  deselectButton->SetActive(canToggle && isChosen);
  coloursButton->SetActive(!_compared && isHull);
  selectText->SetText(texts::Find(std::string("ScreensScene/UI/LoadoutScreen/") + (isHull ? "SelectHull" : "Select")));

  const int maxChosen = std::holds_alternative<Heckle>(key) ? HeckleLimit : BuildableLimit;
  limitText->GameObject().SetActive(!isHull && !_compared);
  limitText->SetText(texts::Fill(texts::Find("ScreensScene/UI/LoadoutScreen/Limit"),
                                 {std::to_string(NumOfChosen(key)), std::to_string(maxChosen)}));
}

}  // namespace warfleet::screens
