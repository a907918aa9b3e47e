// The shipyard, where the player chooses a hull, buildings and units for battles, variants, colours and heckles.
#pragma once

#include <memory>
#include <optional>
#include <variant>

#include "data/content/prefab_keys.h"
#include "screens/screen_controller.h"
#include "ui/buttons.h"

namespace warfleet::battle {
class ItemDetails;
class PrefabFactory;
}  // namespace warfleet::battle
namespace warfleet::data {
class Loadout;
}

namespace warfleet::screens {

// In the order of the tabs.
enum class ItemType { Hull, Factory, Defence, Offence, Tactical, Ultra, Ship, Aircraft, Heckle };

// A card in the list, for one item that the player owns.
class LoadoutCard final : public ui::CanvasGroupButton {
 public:
  void AddFields(Fields& fields) override;
  ui::ObjectView* picture = nullptr;
  ui::Text* itemName = nullptr;
  ui::Text* words = nullptr;  // text of a heckle; only on its card
  ui::Image* variantIcon = nullptr;
  ui::CanvasGroupButton* chosen = nullptr;  // tick box that adds the item to the loadout or removes it
  SceneObject* newItemMark = nullptr;
};

class ComparisonTable;
class CruiserPicture;

class InfiniteLoadoutScreenController final : public ScreenController {
 public:
  static constexpr int BuildableLimit = 5, HeckleLimit = 3;  // maximum per category of the loadout

  InfiniteLoadoutScreenController();
  ~InfiniteLoadoutScreenController() override;
  void AddFields(Fields& fields) override;
  void OnPresenting() override;
  void Cancel() override;
  void ShowFrame(float deltaTime) override;

  // Adds the selected item to the loadout, or removes it. The last unit of a category and the last heckle can't be
  // removed, and nothing can be added to a full list.
  void ToggleSelected();
  // Steps through the variants or colours that the player owns. The first one is the plain item.
  void Browse(int steps);
  // Pins the selected item's details, so that the player can compare other items with it. A pinned cruiser is first
  // compared with the player's own. A second call ends the comparison, and shows the pinned item again.
  void ToggleComparison();

 protected:
  void OnInitialise() override;

 private:
  using Heckle = int;                   // index of the heckle in the shop
  static constexpr int PlainItem = -1;  // as an option: without a variant or a bodykit
  using Key = std::variant<data::HullKey, data::BuildingKey, data::UnitKey, Heckle>;
  struct Item {
    Key key;
    LoadoutCard* card;
  };

  data::Loadout& Loadout() const;
  std::vector<Key> Owned(ItemType type) const;
  void ShowCategories();
  void ShowItems(ItemType type,
                 const std::optional<Key>& wanted = std::nullopt);  // default: the player's hull, or the first new item
  void AddCard(const Key& key);
  const Template<LoadoutCard>& CardFor(const Key& key) const;
  std::optional<size_t> IndexOf(const Key& key) const;  // in the list
  size_t FirstToShow(ItemType type, const std::optional<Key>& wanted) const;
  const SceneObject& TabOf(ItemType type) const;
  void ShowNothing();  // hides the details if the list is empty
  // Arranges the slip and the list below it.
  void Arrange();
  void RemovePlans();
  void SetWidths(bool areHulls);
  void SetDirection(bool areHeckles);
  void AddPlans();
  size_t CardsPerRow() const;
  float HeightOfList(bool areHeckles) const;
  void DivideHeight(bool areHeckles);
  void ArrangeSlip();
  void SelectItem(size_t index);
  void ShowItemDetails();
  void FitShipBelowBrowser();
  void ShowHeckle(const Key& key);
  void ShowOnSlip(const Key& key, int option);
  Vector2 PlaceOf(const data::BuildingKey& building, const data::HullKey& hull) const;
  void ShowOption();
  void ShowIn(battle::ItemDetails& view, const Key& key, int option) const;
  void ShowComparison();
  void FillTable();
  void ShowChoice();
  void UpdateCard(const Item& item);
  void ShowOptionOn(const Item& item);
  void AddSelectedToLoadout();
  void RemoveFromLoadout(const Key& key);
  void SelectVariant(const Key& key, int variant);
  void MakeOld(const Key& key);
  bool IsNew(const Key& key) const;
  bool IsChosen(const Key& key) const;
  int NumOfChosen(const Key& key) const;  // in the category of this item
  bool CanToggle(const Key& key) const;
  std::vector<int> FindOptions(const Key& key) const;
  int ChosenOption(const Key& key) const;
  std::string NameOfItem(const Key& key) const;
  const SceneObject* PictureOf(const Key& key) const;

  ui::Tabs* categories = nullptr;
  ui::Slider* changeCategorySlider = nullptr;
  SceneObject* list = nullptr;
  SceneObject* slip = nullptr;  // shows a cruiser, or the captain who shouts a heckle
  // ground: the panel behind the list and the slip; the others are parts of the slip
  ui::Rect *ground = nullptr, *quay = nullptr, *yard = nullptr, *berth = nullptr;
  CruiserPicture* cruiser = nullptr;
  SceneObject* waves = nullptr;      // in front of the cruiser
  ComparisonTable* table = nullptr;  // covers the slip during a comparison
  Template<LoadoutCard> card, hullCard, heckleCard;
  Template<ui::Rect> plan;                                         // card of a cruiser that the player doesn't own yet
  battle::ItemDetails *details = nullptr, *hullDetails = nullptr;  // of an item that is shown alone
  SceneObject* compared = nullptr;                                 // the details of two items
  battle::ItemDetails *selectedDetails = nullptr, *pinnedDetails = nullptr;
  ui::CanvasGroupButton* compareButton = nullptr;
  SceneObject* heckleDetails = nullptr;
  ui::Text* heckleText = nullptr;
  SceneObject *browser = nullptr, *leftNav = nullptr, *rightNav = nullptr;
  ui::Text *optionName = nullptr, *optionDescription = nullptr;
  // What can be done with the selected item.
  SceneObject *hullActions = nullptr, *selectHullButton = nullptr;
  SceneObject *actions = nullptr, *selectButton = nullptr, *deselectButton = nullptr;
  SceneObject* noPlaceText = nullptr;  // shown instead of a button if the list is full
  ui::Text* limitText = nullptr;
  SceneObject* places = nullptr;  // a tick box for each item that may be aboard

  std::unique_ptr<battle::PrefabFactory> _prefabFactory;
  std::vector<Item> _items;
  std::vector<SceneObject*> _plans;
  float _usualTop = 0, _usualBottom = 0, _usualRight = 0;  // margins of the area for the list and the slip
  Vector2 _arrangedFor;                                    // size of the screen at the last Arrange
  size_t _selected = 0;
  std::optional<Key> _compared;
  std::vector<int> _options{PlainItem};  // variants or bodykits of the selected item, after the plain item
  size_t _shownOption = 0;
};

}  // namespace warfleet::screens
