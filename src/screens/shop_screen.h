// The market, where a shopkeeper sells captains, heckles, paint and variants.
#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "data/model/shop.h"
#include "engine/objects/template.h"
#include "screens/screen_controller.h"
#include "ui/buttons.h"

namespace warfleet::battle {
class ItemDetails;
class PrefabFactory;
}  // namespace warfleet::battle
namespace warfleet::ui {
class Figure;
class Shine;
}  // namespace warfleet::ui

namespace warfleet::screens {

// A card in the list, for one item that the shop sells.
class ShopItem final : public ui::CanvasGroupButton {
 public:
  void AddFields(Fields& fields) override;
  ui::ObjectView* object = nullptr;
  ui::Image *portrait = nullptr, *variantIcon = nullptr;
  ui::Text *itemName = nullptr, *ownerName = nullptr;  // ownerName: what paint or a variant is for
  ui::Text* words = nullptr;                           // text of a heckle
  ui::Text* price = nullptr;
  ui::Image* currency = nullptr;
  SceneObject *ownedItemMark = nullptr, *lockedItemMark = nullptr;
};

class ShopPanelScreenController final : public ScreenController {
 public:
  enum class Tab { Captains, Heckles, Bodykits, Variants };

  ShopPanelScreenController();
  ~ShopPanelScreenController() override;
  void AddFields(Fields& fields) override;
  void OnPresenting() override;
  void OnDismissing() override;
  void Cancel() override;
  void Open(Tab tab);
  void OpenFromShipyard(const data::HullKey& hull);  // shows paint for this hull; Cancel returns to the shipyard

  void Purchase();
  // Equips the selected paint and the hull that it is for. If the paint is a reward for inviting friends, invites them.
  void LumoEquipBody();

  // Returns the offers of the day, which are the same on all devices.
  static std::vector<int> GeneratePseudoRandomList(int elements, int maxValue, int dailyShift, int startValue,
                                                   std::chrono::year_month_day today);
  // Returns all variants that exist for the player's buildings and units.
  std::vector<int> VariantsForOwnedItems() const;

 protected:
  void OnInitialise() override;

 private:
  struct Item {
    int index;  // in the shop's catalogue
    ShopItem* button;
  };
  template <class Call>
  auto WithGoods(Call call) const;  // passes the goods of the open tab to `call`
  std::vector<int> Offers(Tab tab) const;
  void ShowItems();
  void ScrollTo(size_t place);
  void ShowNewPrices();
  void SayWhatIsSold();
  void ShowCommonPrice(const std::vector<int>& offers);
  void MakeRoomForCommonPrice();
  size_t FirstToSelect(const std::vector<int>& offers) const;
  Task<> FillList(std::vector<int> offers, size_t selected);
  void AddItem(int index);
  void DressAsCaptain(ShopItem& button, int index) const;
  void DressAsHeckle(ShopItem& button, int index) const;
  void DressAsPaint(ShopItem& button, int index) const;
  void DressAsVariant(ShopItem& button, int index) const;
  void UpdateItem(const Item& item) const;
  void ShowPriceTag(const Item& item) const;
  void UpdateItems();
  void SelectItem(size_t place);
  void ShowCaptain(int index);
  void ShowHeckle(int index);
  void DivideDetails(bool arePaint);
  void ShowPaint(int index);
  void ShowVariant(int index);
  void ShowPrice(const data::Price& price);
  void ShowButtons();
  void Say(const std::string& words);
  void RefuseToSell(const data::Price& price);
  void Celebrate();
  void Equip(int paint);

  data::Price PriceOf(int index) const;
  bool IsOwned(int index) const;
  bool IsLocked(int index) const;  // for paint whose hull the player doesn't own
  bool IsForSale(int index) const;
  bool IsWorn(int index) const;
  bool IsForSharing(int index) const;
  bool ShowsPrice(int index) const;
  bool HasPaintButton(int index) const;
  std::string NameOfItem(int index) const;
  std::string DescriptionOf(int index) const;
  std::string HullNameOf(int bodykit) const;
  std::string PaintButtonTextOf(int paint) const;
  std::string StatusTextOf(int index) const;

  ui::Tabs* tabs = nullptr;
  SceneObject* list = nullptr;
  SceneObject* commonPrice = nullptr;           // of all items in the list
  std::vector<Template<ShopItem>> itemPrefabs;  // in the order of the tabs
  battle::ItemDetails* details = nullptr;
  ui::Text *detailsName = nullptr, *detailsDescription = nullptr;
  SceneObject* portraitDetails = nullptr;
  ui::Image* portrait = nullptr;
  ui::Text *portraitName = nullptr, *portraitDescription = nullptr;
  SceneObject* heckleBubble = nullptr;
  ui::Text* heckleText = nullptr;
  ui::Figure* characterOfShop = nullptr;
  ui::Shine* shine = nullptr;
  ui::Text* shopkeeperText = nullptr;
  SceneObject* shopkeeperBubble = nullptr;
  ui::CanvasGroupButton *btnBuy = nullptr, *equipBtn = nullptr;
  SceneObject *buyText = nullptr, *freeText = nullptr;  // freeText: takes the place of the price as well
  ui::Text *priceText = nullptr, *equipText = nullptr, *ownText = nullptr;
  ui::Image *priceIcon = nullptr, *ownIcon = nullptr;
  SceneObject* ownFeedback = nullptr;

  std::unique_ptr<battle::PrefabFactory> _prefabFactory;
  Tab _tab = Tab::Captains;
  std::optional<data::HullKey> _hullInShipyard;  // set when the player comes from the shipyard
  std::vector<Item> _items;
  size_t _selected = 0;
  int _listNumber = 0;  // incremented to stop filling an outdated list
};

}  // namespace warfleet::screens
