// The shipyard: which hull sails, what can be built in battle, in which variants and colours, and what is shouted.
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
namespace warfleet::ui {
class Image;
class ObjectView;
class Rect;
class Slider;
class Tabs;
class Text;
}  // namespace warfleet::ui

namespace warfleet::screens {

// The tabs, in their order.
enum class ItemType { Hull, Factory, Defence, Offence, Tactical, Ultra, Ship, Aircraft, Heckle };

// One thing that the player owns.
class LoadoutCard final : public ui::CanvasGroupButton {
 public:
  void AddFields(Fields& fields) override;
  ui::ObjectView* picture = nullptr;
  ui::Text *itemName = nullptr, *words = nullptr;  // words: of a heckle
  Vector2 sizeOfWords;                             // of a card that has nothing but words
  ui::Image* variantIcon = nullptr;
  ui::CanvasGroupButton* chosen = nullptr;  // takes it along, or leaves it
  SceneObject* newItemMark = nullptr;
};

class CruiserPicture;

class InfiniteLoadoutScreenController final : public ScreenController {
 public:
  static constexpr int BuildableLimit = 5, HeckleLimit = 3;  // of a category

  InfiniteLoadoutScreenController();
  ~InfiniteLoadoutScreenController() override;
  void AddFields(Fields& fields) override;
  void OnPresenting() override;
  void Cancel() override;
  void ShowFrame(float deltaTime) override;

  // Into the loadout, or out of it. Some unit of each kind and some heckle always stay, and lists have an end.
  void ToggleSelected();
  // Through the variants or colours that the player owns; the first is the plain thing.
  void Browse(int steps);
  // Keeps the selected thing on view beside whatever is looked at next, a cruiser first beside the one that sails; once
  // more ends it.
  void Compare();

 protected:
  void OnInitialise() override;

 private:
  using Heckle = int;  // its index in the shop
  using Key = std::variant<data::HullKey, data::BuildingKey, data::UnitKey, Heckle>;
  struct Item {
    Key key;
    LoadoutCard* card;
  };

  data::Loadout& Loadout() const;
  std::vector<Key> Owned(ItemType type) const;
  void ShowCategories();
  void ShowItems(ItemType type,
                 const std::optional<Key>& wanted = std::nullopt);  // none: his own hull, or the first new thing
  // The slip above the cruisers and as wide as the screen, or below other things where they leave room for it.
  void Arrange();
  void ArrangeSlip(bool isWide);
  void AddPlans(size_t most);  // of cruisers that are still to be won, until there are so many cards
  void ShowDetails(size_t item);
  void ShowItemDetails();
  void ShowIn(battle::ItemDetails& view, const Key& key, int option) const;
  void ShowComparison();
  void ShowChoice();
  void UpdateCard(const Item& item);
  void MakeOld(const Key& key);
  bool IsNew(const Key& key) const;
  bool IsChosen(const Key& key) const;
  int NumOfChosen(const Key& key) const;  // of its category
  bool CanToggle(const Key& key) const;
  std::vector<int> FindOptions(const Key& key) const;
  int ChosenOption(const Key& key) const;
  std::string NameOfItem(const Key& key) const;
  const SceneObject* PictureOf(const Key& key) const;

  ui::Tabs* categories = nullptr;
  ui::Slider* changeCategorySlider = nullptr;
  SceneObject* list = nullptr;
  SceneObject* slip = nullptr;  // where the cruiser lies that is looked at, or sails
  ui::Rect *ground = nullptr, *quay = nullptr, *yard = nullptr, *berth = nullptr;  // below the slip, and in it
  CruiserPicture* cruiser = nullptr;
  ui::Text* categoryName = nullptr;
  Template<LoadoutCard> card, hullCard;
  Template<ui::Rect> plan;  // of a cruiser that he doesn't own yet
  battle::ItemDetails *details = nullptr, *hullDetails = nullptr, *comparedDetails = nullptr;
  ui::CanvasGroupButton* compareButton = nullptr;
  SceneObject* heckleDetails = nullptr;
  ui::Text* heckleText = nullptr;
  SceneObject *browser = nullptr, *leftNav = nullptr, *rightNav = nullptr;
  ui::Text *optionName = nullptr, *optionDescription = nullptr;
  SceneObject *selectButton = nullptr, *deselectButton = nullptr, *coloursButton = nullptr;
  ui::Text *selectText = nullptr, *limitText = nullptr;

  std::unique_ptr<battle::PrefabFactory> _prefabFactory;
  std::vector<Item> _items;
  std::vector<SceneObject*> _plans;
  float _top = 0, _bottom = 0, _right = 0;  // of what the list and the slip share
  Vector2 _arrangedFor;                     // size of the whole screen
  size_t _selected = 0;
  std::optional<Key> _compared;
  std::vector<int> _options{-1};  // the plain thing is the first
  size_t _option = 0;
};

}  // namespace warfleet::screens
