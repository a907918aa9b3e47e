/*
 * Sells captains, heckles, paint and variants in four tabs that share one list, one side panel and
 * one set of buttons. Choosing a tab leads to ShowItems, which works out the offers, fills _items
 * with cards and selects one. SelectItem then shows its details, and ShowButtons decides between
 * buying, equipping and a status text. An index identifies goods in a catalogue of the game model,
 * whereas a place is a position in _items. An index means nothing without _tab, which says which
 * catalogue it belongs to. Purchases, new prices and changes to the wallet update the existing
 * cards instead of rebuilding the list.
 */
#include "screens/shop_screen.h"

#include <fmt/format.h>

#include "battle/buildables/variants.h"
#include "battle/hulls/bodykits.h"
#include "battle/prefab_factory.h"
#include "battle/scene/item_facts.h"
#include "core/i_loc_table.h"
#include "core/i_prefab_key.h"
#include "core/i_sound_players.h"
#include "data/content/static_sound_keys.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/online_start.h"
#include "engine/base/enums.h"
#include "engine/base/utf8.h"
#include "engine/files/picture.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/lists.h"
#include "engine/ui/texts.h"
#include "engine/ui/widgets.h"
#include "screens/card_draw.h"
#include "screens/edition.h"
#include "ui/figure.h"
#include "ui/player_info.h"

namespace warfleet::screens {

static const RegisterComponents<ShopItem, ShopPanelScreenController> registered;

using data::Sale;
using data::Shop;

static std::string Words(const char* name) { return texts::Find(std::string("ScreensScene/") + name); }

static const Picture* IconOf(data::Currency currency) {
  // The values of Currency serve as positions here, so the icons must stay in the order of that
  // enum.
  static constexpr const char* icons[] = {"i-Coin", "i-Credit", "i-Coupon"};
  return pictures::Find(icons[static_cast<int>(currency)]);
}

void ShopItem::AddFields(Fields& fields) {
  CanvasGroupButton::AddFields(fields);
  fields.Add("object", object).Child("Window/Object");
  fields.Add("portrait", portrait).Child("Window/Portrait");
  fields.Add("variantIcon", variantIcon).Child("Variant");
  fields.Add("words", words).Child("Words");
  fields.Add("price", price).Child("Price/Number");
  fields.Add("currency", currency).Child("Price/Icon");
  fields.Add("itemName", itemName).Child("Name");
  fields.Add("ownerName", ownerName).Child("Owner");
  fields.Add("ownedItemMark", ownedItemMark).Child("Owned");
  fields.Add("lockedItemMark", lockedItemMark).Child("Locked");
}

ShopPanelScreenController::ShopPanelScreenController() = default;
// Destroying the factory held by _prefabFactory needs the complete type battle::PrefabFactory,
// which is known here.
ShopPanelScreenController::~ShopPanelScreenController() = default;

void ShopPanelScreenController::AddFields(Fields& fields) {
  fields.Add("tabs", tabs).Child("Tabs");
  fields.Add("list", list).Child("List/Content");
  fields.Add("commonPrice", commonPrice).Child("CommonPrice");
  fields.Add("itemPrefabs", itemPrefabs);
  fields.Add("details", details).Child("Side/Details");
  fields.Add("detailsName", detailsName).Child("Side/Details/Name");
  fields.Add("detailsDescription", detailsDescription).Child("Side/Details/Description");
  fields.Add("portraitDetails", portraitDetails).Child("Side/Portrait");
  fields.Add("portrait", portrait).Child("Side/Portrait/Window/Image");
  fields.Add("portraitName", portraitName).Child("Side/Portrait/Name");
  fields.Add("portraitDescription", portraitDescription).Child("Side/Portrait/Description");
  fields.Add("heckleBubble", heckleBubble).Child("Side/Portrait/Bubble");
  fields.Add("heckleText", heckleText).Child("Side/Portrait/Bubble/Text");
  fields.Add("characterOfShop", characterOfShop).Child("Side/Keeper/Figure");
  fields.Add("shine", shine).Child("Side/Keeper/Shine");
  fields.Add("shopkeeperBubble", shopkeeperBubble).Child("Side/Keeper/Bubble");
  fields.Add("shopkeeperText", shopkeeperText).Child("Side/Keeper/Bubble/Text");
  fields.Add("btnBuy", btnBuy).Child("Side/Buy");
  fields.Add("buyText", buyText).Child("Side/Buy/Label");
  fields.Add("freeText", freeText).Child("Side/Buy/Free");
  fields.Add("priceText", priceText).Child("Side/Buy/Price/Number");
  fields.Add("priceIcon", priceIcon).Child("Side/Buy/Price/Icon");
  fields.Add("equipBtn", equipBtn).Child("Side/Equip");
  fields.Add("equipText", equipText).Child("Side/Equip/Label");
  fields.Add("ownFeedback", ownFeedback).Child("Side/Own");
  fields.Add("ownText", ownText).Child("Side/Own/Text");
  fields.Add("ownIcon", ownIcon).Child("Side/Own/Icon");
  fields.Operation("Cancel", [this] { Cancel(); });
  fields.Operation("Purchase", [this] { Purchase(); });
  fields.Operation("LumoEquipBody", [this] { LumoEquipBody(); });
  fields.Operation("ShowInfo", [] { ui::PlayerInfoPanelController::ExplainMoney(); });
}

void ShopPanelScreenController::OnInitialise() {
  _prefabFactory = std::make_unique<battle::PrefabFactory>(GetScene(), Services().prefabs, Services().commonStrings);
  Listen(tabs->Changed(), [this](int tab) {
    // The position of the tab button is cast directly, so the buttons must be in the order of the
    // Tab enum. While the screen is hidden, the tab is noted but no cards are built.
    _tab = static_cast<Tab>(tab);
    if (GameObject().IsActive()) ShowItems();
  });
  Listen(Services().application.Online().Refreshed(), [this] { ShowNewPrices(); });
  Listen(Services().data.GetWallet().Changed(), [this] {
    // UpdateItems ends in ShowButtons, which reads the selected item, so the list must not be
    // empty.
    if (GameObject().IsActive() && !_items.empty()) UpdateItems();  // other paint may now be too expensive
  });
}

// Forgets the hull from the shipyard and starts with the captains. OpenFromShipyard therefore has
// to be called after this, or its hull and its tab would be lost.
void ShopPanelScreenController::OnPresenting() {
  _hullInShipyard.reset();
  Open(Tab::Captains);
}

// The remembered hull also tells where the player came from, and so where to return.
void ShopPanelScreenController::Cancel() {
  if (_hullInShipyard) return God().GoToLoadoutScreen();
  God().GotoHubScreen();
}

void ShopPanelScreenController::OpenFromShipyard(const data::HullKey& hull) {
  _hullInShipyard = hull;
  Open(Tab::Bodykits);
}

// Raising the number makes a FillList that is still waiting for a frame stop before it adds
// another card.
void ShopPanelScreenController::OnDismissing() { ++_listNumber; }

void ShopPanelScreenController::Open(Tab tab) {
  // Has to be worked out before Select changes the selection. If the tab was open already, the
  // list is rebuilt here, since selecting it again is no change; otherwise the listener on the
  // tabs does it.
  const bool isOpen = _tab == tab && tabs->Selected() == static_cast<int>(tab);
  tabs->Select(static_cast<int>(tab));
  if (isOpen) ShowItems();
}

// ---------------------------------------------------------------- what is on offer

// Texts of the shopkeeper for the goods of one tab.
struct Remarks {
  const char *help, *thanks;
};
static Remarks RemarksOn(ShopPanelScreenController::Tab goods) {
  static constexpr Remarks remarks[] = {{.help = "CaptainsShopHelp", .thanks = "CaptainExoPurchased"},
                                        {.help = "HecklesShopHelp", .thanks = "HecklePurchased"},
                                        {.help = "BodykitsShopHelp", .thanks = "BodykitPurchased"},
                                        {.help = "VariantsShopHelp", .thanks = "PurchasedVariant"}};
  return remarks[static_cast<int>(goods)];  // in the order of the tabs
}

// Passes the description of the current tab's goods to call, which lets one lambda serve all four
// catalogues. The return type is deduced, so call has to return the same type for each of them.
template <class Call>
auto ShopPanelScreenController::WithGoods(Call call) const {
  switch (_tab) {
    case Tab::Captains: return call(Shop::Captains());
    case Tab::Heckles: return call(Shop::Heckles());
    case Tab::Bodykits: return call(Shop::Bodykits());
    default: return call(Shop::Variants());
  }
}

// Picks the day's offers by arithmetic alone, so the same date and catalogue size give the same
// list again. Take 14 elements, a maxValue of 50, a dailyShift of 1 and a startValue of 1 on 3
// May: shift is 5 + 3 = 8, step is 50 / 14 = 3, and position starts at 8 + 3 = 11. The values are
// 12, 15, 18 and so on up to 48, and the last wraps round to 1.
std::vector<int> ShopPanelScreenController::GeneratePseudoRandomList(int elements, int maxValue, int dailyShift,
                                                                     int startValue,
                                                                     std::chrono::year_month_day today) {
  const int day = static_cast<int>(static_cast<unsigned>(today.day()));
  const int month = static_cast<int>(static_cast<unsigned>(today.month()));
  const int shift = month + dailyShift * day;  // changes the offers every day
  // Rounds down, so that all steps together stay within one round of the catalogue. With a
  // startValue of 0 or 1, no offer then appears twice, provided that maxValue is at least
  // elements; below that the step would be 0.
  const int step = maxValue / elements;        // spreads the day's offers evenly over the whole catalogue
  const int numOfValues = maxValue - startValue + 1;

  std::vector<int> values;
  int position = shift + step * startValue;
  for (int i = 0; i < elements; ++i) {
    // The remainder wraps positions past the end, and adding startValue keeps out the values below
    // it.
    values.push_back(startValue + position % numOfValues);
    position += step;
  }
  return values;
}

// Collects the variants of unlocked buildings and units, including those that the player has
// bought already. Sorting puts them in the order of their numbers instead of the order in which
// the buildings and units are stored.
std::vector<int> ShopPanelScreenController::VariantsForOwnedItems() const {
  const data::GameModel& game = Services().data.GetGameModel();
  std::vector<int> variants;
  const auto addAllOf = [&](const auto& keys) {
    for (const auto& key : keys) {
      const std::vector<int> fitting = battle::FindVariantsOf(key.PrefabName());
      variants.insert(variants.end(), fitting.begin(), fitting.end());
    }
  };
  addAllOf(game.UnlockedBuildings());
  addAllOf(game.UnlockedUnits());
  std::sort(variants.begin(), variants.end());
  return variants;
}

std::vector<int> ShopPanelScreenController::Offers(Tab tab) const {
  const data::GameModel& game = Services().data.GetGameModel();
  // The system clock counts in UTC, so the offers change at midnight UTC and not at the player's
  // own midnight.
  const std::chrono::year_month_day today(std::chrono::floor<std::chrono::days>(std::chrono::system_clock::now()));
  switch (tab) {
    case Tab::Captains: {
      constexpr int captainsADay = 14, dailyShift = 1, firstCaptain = 1;  // every player already has captain 0
      const int lastCaptain = static_cast<int>(game.Captains.size()) - 1;
      return GeneratePseudoRandomList(captainsADay, lastCaptain, dailyShift, firstCaptain, today);
    }
    case Tab::Heckles: {
      constexpr int hecklesADay = 15, dailyShift = 10, firstHeckle = 0;
      const int lastHeckle = static_cast<int>(game.Heckles.size()) - 1;
      return GeneratePseudoRandomList(hecklesADay, lastHeckle, dailyShift, firstHeckle, today);
    }
    case Tab::Bodykits: {
      // Lists all paint, even what the player can't buy. IsForSale and StatusTextOf sort that out
      // for each item.
      std::vector<int> all(game.Bodykits.size());
      std::iota(all.begin(), all.end(), 0);
      return all;
    }
    case Tab::Variants: return VariantsForOwnedItems();
  }
  return {};
}

bool ShopPanelScreenController::IsOwned(int index) const {
  // goods.catalogue is a pointer to a member of GameModel, so .* picks the list of captains,
  // heckles, paint or variants that the index refers to.
  return WithGoods(
      [&](const auto& goods) { return (Services().data.GetGameModel().*goods.catalogue).at(index)->isOwned; });
}

data::Price ShopPanelScreenController::PriceOf(int index) const {
  return WithGoods([&](const auto& goods) {
    return Shop::PriceOf(goods, *(Services().data.GetGameModel().*goods.catalogue).at(index));
  });
}

static data::HullKey HullKeyOf(int bodykit) { return data::HullKey(battle::FindBodykit(bodykit)->cruiserType); }

// Returns the hull that the paint is for, or null if the player doesn't own that hull.
static const data::HullKey* HullOf(const data::GameModel& game, int bodykit) {
  const auto& hulls = game.UnlockedHulls();
  const auto found = std::find(hulls.begin(), hulls.end(), HullKeyOf(bodykit));
  return found == hulls.end() ? nullptr : &*found;
}

// Paint alone can be locked, namely while the player lacks its hull. In the other tabs this is
// false.
bool ShopPanelScreenController::IsLocked(int index) const {
  return _tab == Tab::Bodykits && !HullOf(Services().data.GetGameModel(), index);
}

bool ShopPanelScreenController::IsForSale(int index) const {
  // Paint has to pass two more tests than other goods: the player needs its hull, and the shop
  // must sell it at all.
  return !IsOwned(index) && !IsLocked(index) && (_tab != Tab::Bodykits || Shop::IsPaintSold(index));
}

std::string ShopPanelScreenController::NameOfItem(int index) const {
  const data::GameModel& game = Services().data.GetGameModel();
  switch (_tab) {
    case Tab::Captains: return Services().commonStrings.GetString(game.Captains.at(index)->nameStringKeyBase);
    case Tab::Heckles: return texts::Find("Heckles/" + game.Heckles.at(index)->stringKeyBase);
    case Tab::Bodykits: return Services().commonStrings.GetString(game.Bodykits.at(index)->nameStringKeyBase);
    case Tab::Variants: return Services().commonStrings.GetString(game.Variants.at(index)->variantNameStringKeyBase);
  }
  return {};
}

std::string ShopPanelScreenController::HullNameOf(int bodykit) const {
  return _prefabFactory->GetCruiserPrefab(HullKeyOf(bodykit)).Name();
}

std::string ShopPanelScreenController::DescriptionOf(int index) const {
  const data::GameModel& game = Services().data.GetGameModel();
  const ILocTable& strings = Services().commonStrings;
  switch (_tab) {
    case Tab::Captains: return strings.GetString(game.Captains.at(index)->descriptionKeyBase);
    // A heckle consists of nothing but its words, which NameOfItem returns.
    case Tab::Heckles: return {};
    case Tab::Bodykits: {
      const std::string description = strings.GetString(game.Bodykits.at(index)->descriptionKeyBase);
      return texts::Fill(Words("UI/ShopScreen/PaintFor"), {HullNameOf(index), description});
    }
    case Tab::Variants: return strings.GetString(game.Variants.at(index)->variantDescriptionStringKeyBase);
  }
  return {};
}

// ---------------------------------------------------------------- the list

void ShopPanelScreenController::ShowItems() {
  // The cards belong to the scene, and _items merely points to them, so they are removed before
  // the pointers are cleared.
  for (const Item& item : _items) item.button->GameObject().Remove();
  _items.clear();
  _selected = 0;
  const std::vector<int> offers = Offers(_tab);
  // Comes before the cards are made, because each card leaves out its price while the common price
  // is visible.
  ShowCommonPrice(offers);
  const size_t selected = FirstToSelect(offers);
  // Doesn't pause before the card at the selected place exists, so that SelectItem can use it
  // below. The other cards may follow in later frames.
  FillList(offers, selected);
  if (!_items.empty()) {
    SelectItem(selected);
    ScrollTo(selected);
  }
  // Needs the filled list, because it looks at the price of the first card to see whether heckles
  // are free.
  SayWhatIsSold();
}

// Scrolls from the start of the list until this item is visible, together with some that follow it.
void ShopPanelScreenController::ScrollTo(size_t place) {
  constexpr size_t itemsBelow = 6;  // two rows of paint
  // Later cards may not exist yet, hence the limit. If place is 28, FillList has made cards 0 to
  // 29 by now, so card 29 is used instead of 34.
  const Item& lastToShow = _items[std::min(place + itemsBelow, _items.size() - 1)];
  auto& view = list->Parent()->Get<ui::ScrollView>();
  view.SetPosition(0);
  view.Show(ui::Rect::Of(lastToShow.button->GameObject()));
}

// All captains cost the same, all variants do, and heckles may be free. One price above the list is then easier to read
// than one on each card.
void ShopPanelScreenController::ShowCommonPrice(const std::vector<int>& offers) {
  const auto costsAsMuchAsFirst = [&](int index) { return PriceOf(index).amount == PriceOf(offers.front()).amount; };
  // The test for an empty list comes first, because the comparison reads the first offer.
  const bool isCommon = !offers.empty() && std::ranges::all_of(offers, costsAsMuchAsFirst);
  commonPrice->SetActive(isCommon);
  // Reads whether the price is visible, so it follows SetActive. It also precedes the return, so
  // that the list moves back up when there is no common price.
  MakeRoomForCommonPrice();
  if (!isCommon) return;

  const data::Price price = PriceOf(offers.front());
  const bool isFree = price.amount == 0;
  commonPrice->Child("Text").Get<ui::Text>().SetText(Words(isFree ? "UI/ShopScreen/AllFree" : "UI/ShopScreen/Each"));
  for (const char* const part : {"Icon", "Number"}) commonPrice->Child(part).SetActive(!isFree);
  commonPrice->Child("Icon").Get<ui::Image>().SetSprite(IconOf(price.currency));
  commonPrice->Child("Number").Get<ui::Text>().SetText(texts::GroupDigits(price.amount));
}

void ShopPanelScreenController::MakeRoomForCommonPrice() {
  constexpr float gap = 6;
  const ui::Rect& priceArea = ui::Rect::Of(*commonPrice);
  ui::Rect& listArea = ui::Rect::Of(*list->Parent());
  // If the price area starts at 100 and is 40 high, the list starts at 146 below it. Without a
  // common price, it starts at 100 in its place.
  listArea.top = priceArea.top + (commonPrice->IsActive() ? priceArea.height + gap : 0);
  listArea.Changed();
}

void ShopPanelScreenController::SayWhatIsSold() {
  const bool isFree = _tab == Tab::Heckles && !_items.empty() && PriceOf(_items.front().index).amount == 0;
  Say(Words(isFree ? "HecklesShopHelpFree" : RemarksOn(_tab).help));
}

// New prices may arrive from the online service while the player is looking at the old ones.
void ShopPanelScreenController::ShowNewPrices() {
  if (!GameObject().IsActive() || _items.empty()) return;
  // The common price is settled first, because UpdateItems uses its visibility to decide whether
  // the cards show prices of their own.
  ShowCommonPrice(Offers(_tab));
  UpdateItems();
  if (_tab == Tab::Heckles) SayWhatIsSold();  // heckles may no longer be free
}

// Returns the position of the offer to select first. In the tab for paint, this is the first paint that the player can
// buy for the hull shown in the shipyard, or for their own hull if they don't come from the shipyard.
size_t ShopPanelScreenController::FirstToSelect(const std::vector<int>& offers) const {
  if (_tab != Tab::Bodykits) return 0;
  const data::HullKey wanted = _hullInShipyard.value_or(Services().data.GetGameModel().PlayerLoadout->Hull);
  const auto found = std::find_if(offers.begin(), offers.end(),
                                  [&](int paint) { return IsForSale(paint) && HullKeyOf(paint) == wanted; });
  // Falls back to the first offer if the player can buy no paint for that hull.
  return found == offers.end() ? 0 : found - offers.begin();
}

// Adds a few items per frame to avoid a hitch, but adds everything up to the selected item immediately.
Task<> ShopPanelScreenController::FillList(std::vector<int> offers, size_t selected) {
  constexpr size_t itemsPerFrame = 15;
  // Identifies this run. Opening another list or dismissing the screen raises _listNumber, which
  // tells this run that its offers are out of date. The offers are passed by value because the run
  // can outlast the list that ShowItems made.
  const int number = ++_listNumber;
  for (size_t i = 0; i < offers.size(); ++i) {
    // With place 0 selected, the first pause comes before item 15. With place 20 selected, it
    // comes before item 30, as item 15 is still needed at once.
    if (i > selected && i % itemsPerFrame == 0) co_await GetScene().NextFrame(*this);
    // Checked after the pause and before the next card, or cards of the old tab would be mixed
    // with those of the new one.
    if (number != _listNumber) co_return;
    AddItem(offers[i]);
  }
}

static const SceneObject& ParentOf(const battle::VariantPrefab& variant, battle::PrefabFactory& factory) {
  const std::shared_ptr<const IPrefabKey> key = variant.GetPrefabKey();
  return variant.IsUnit() ? factory.GetUnitWrapperPrefab(*key).GameObject()
                          : factory.GetBuildingWrapperPrefab(*key).GameObject();
}

static const battle::VariantPrefab& VariantNumber(int index) {
  // Numbers are padded to three digits, so index 7 loads "Variants/Variant007".
  return Templates::Load(fmt::format("Variants/Variant{:03}", index)).Get<battle::VariantPrefab>();
}

void ShopPanelScreenController::AddItem(int index) {
  // There is one card template for each tab, in the order of the Tab enum.
  auto& button = Templates::Clone(*itemPrefabs.at(static_cast<size_t>(_tab)).root, *list).Get<ShopItem>();
  const size_t place = _items.size();
  // Captures the place and not the index, because SelectItem expects a position in _items. The
  // place stays right because cards are added at the end and removed all together.
  button.Initialise(Services().soundPlayer, [this, place] { SelectItem(place); });
  // For example "Captain003", which scripted input can press.
  button.GameObject().name = WithGoods([&](const auto& goods) { return fmt::format("{}{:03}", goods.noun, index); });
  if (_tab != Tab::Heckles) button.itemName->SetText(NameOfItem(index));  // heckles only show their words

  switch (_tab) {
    case Tab::Captains: DressAsCaptain(button, index); break;
    case Tab::Heckles: DressAsHeckle(button, index); break;
    case Tab::Bodykits: DressAsPaint(button, index); break;
    case Tab::Variants: DressAsVariant(button, index); break;
  }
  _items.push_back({index, &button});
  UpdateItem(_items.back());
}

void ShopPanelScreenController::DressAsCaptain(ShopItem& button, int index) const {
  button.portrait->SetSprite(ui::PortraitOf(Services().data.GetGameModel().Captains.at(index)->nameStringKeyBase));
}

void ShopPanelScreenController::DressAsHeckle(ShopItem& button, int index) const {
  const float listWidth = ui::Rect::Of(*list).Size().x;  // a phone's list is wider
  ui::Rect& card = ui::Rect::Of(button.GameObject());
  card.SetSize({std::max(card.width, listWidth), card.height});
  button.words->SetText(NameOfItem(index));
}

void ShopPanelScreenController::DressAsPaint(ShopItem& button, int index) const {
  const battle::Bodykit& paint = *battle::FindBodykit(index);
  const std::string hull = HullNameOf(index);
  button.ownerName->SetText(IsLocked(index) ? texts::Fill(Words("UI/ShopScreen/NeedsHull"), {hull}) : hull);
  button.object->shows = &Templates::Load("BattleScene/Hulls/" + paint.cruiserType);
  button.object->look = paint.look;
}

void ShopPanelScreenController::DressAsVariant(ShopItem& button, int index) const {
  const battle::VariantPrefab& variant = VariantNumber(index);
  button.ownerName->SetText(variant.GetParentName(*_prefabFactory));
  button.object->shows = &ParentOf(variant, *_prefabFactory);
  // Without an icon of its own, the variant leaves the one in the card template.
  if (variant.variant.icon) button.variantIcon->SetSprite(variant.variant.icon);
}

// Ends a heckle's text before the price or the tick.
static void MakeRoomForMark(const ShopItem& button, bool isPriced, bool isOwned) {
  constexpr float usualMargin = 28, besideTick = 92, gap = 14;
  auto& price = ui::Rect::Of(*button.price->GameObject().Parent());
  auto& words = ui::Rect::Of(button.words->GameObject());
  // A price that ends 20 from the edge and is 50 wide gives a margin of 20 + 50 + 14 = 84. An
  // owned heckle gets 92 and an unmarked one 28. Price and tick never meet, as ShowsPrice is false
  // for owned items.
  words.right = isOwned ? besideTick : usualMargin;
  if (isPriced) words.right = price.right + price.NaturalWidth() + gap;
  words.Changed();
}

// Differs from IsForSale in that paint for a missing hull still shows its price, which
// ShowPriceTag then fades. Free items show none.
bool ShopPanelScreenController::ShowsPrice(int index) const {
  if (commonPrice->IsActive() || IsOwned(index) || PriceOf(index).amount <= 0) return false;
  return _tab != Tab::Bodykits || Shop::IsPaintSold(index);
}

// Must not be called while the list is empty, because ShowButtons reads the selected item.
void ShopPanelScreenController::UpdateItems() {
  for (const Item& item : _items) UpdateItem(item);
  ShowButtons();
}

constexpr float Faded = 0.6f;  // alpha of what belongs to a locked item

// Marks a card with a tick if the player owns the item. Otherwise shows its price, and a lock if it isn't for sale.
void ShopPanelScreenController::UpdateItem(const Item& item) const {
  const bool isOwned = IsOwned(item.index);
  // Wider than IsLocked: it also covers paint that the shop doesn't sell. The paint for inviting
  // friends is left out, since the player can get it here.
  const bool isLocked = !isOwned && !IsForSale(item.index) && !IsForSharing(item.index);
  const bool isPriced = ShowsPrice(item.index);
  item.button->ownedItemMark->SetActive(isOwned);
  item.button->lockedItemMark->SetActive(isLocked);
  // The number and its icon share this parent, so both appear and disappear together.
  item.button->price->GameObject().Parent()->SetActive(isPriced);

  // Full strength is set explicitly as well, because the same card is updated again after a
  // purchase and must lose its faded look.
  item.button->object->SetAlpha(isLocked ? Faded : 1);
  item.button->itemName->SetAlpha(isLocked ? Faded : 1);
  item.button->ownerName->SetColour(isLocked ? ui::Cream.WithAlpha(Faded) : ui::Brass);

  // Sets the text of the price before MakeRoomForMark measures how wide it is.
  if (isPriced) ShowPriceTag(item);
  if (_tab == Tab::Heckles) MakeRoomForMark(*item.button, isPriced, isOwned);
}

// The price is red if the player can't afford it, and faded like everything else if the item is locked.
void ShopPanelScreenController::ShowPriceTag(const Item& item) const {
  const ShopItem& button = *item.button;
  const data::Price price = PriceOf(item.index);
  const Colour inkForSale = Services().data.GetWallet().Covers(price) ? ui::Cream : ui::Bad;
  const Colour ink = IsForSale(item.index) ? inkForSale : ui::Cream.WithAlpha(Faded);
  button.price->SetText(texts::GroupDigits(price.amount));
  button.price->SetColour(ink);
  button.currency->SetSprite(IconOf(price.currency));
  button.currency->SetColour(ink);
  button.currency->asSilhouette = true;  // in the same colour as the number
}

// ---------------------------------------------------------------- the selected item

void ShopPanelScreenController::Say(const std::string& words) {
  shopkeeperText->SetText(words);
  shopkeeperBubble->SetActive(false);  // off and on again, to replay its appearance
  shopkeeperBubble->SetActive(true);
}

void ShopPanelScreenController::SelectItem(size_t place) {
  // The figure reacts when the place changes. ShowItems sets _selected to 0 beforehand, so a tab
  // that opens on its first item causes no reaction, and neither does selecting the same card
  // twice.
  const size_t before = std::exchange(_selected, place);
  for (size_t i = 0; i < _items.size(); ++i) _items[i].button->SetIsSelected(i == place);
  if (place != before) characterOfShop->React(ui::Figure::Reaction::Select);

  const int index = _items[place].index;
  // Captains and heckles use the portrait, while paint and variants use the details. ShowCaptain
  // and ShowHeckle hide the details themselves.
  portraitDetails->SetActive(_tab == Tab::Captains || _tab == Tab::Heckles);
  switch (_tab) {
    case Tab::Captains: ShowCaptain(index); break;
    case Tab::Heckles: ShowHeckle(index); break;
    case Tab::Bodykits: ShowPaint(index); break;
    case Tab::Variants: ShowVariant(index); break;
  }
  ShowButtons();
}

void ShopPanelScreenController::ShowCaptain(int index) {
  details->Hide();
  portrait->SetSprite(ui::PortraitOf(Services().data.GetGameModel().Captains.at(index)->nameStringKeyBase));
  portraitName->SetText(NameOfItem(index));
  portraitDescription->SetText(DescriptionOf(index));
  heckleBubble->SetActive(false);
}

// Lets the player's captain shout the heckle.
void ShopPanelScreenController::ShowHeckle(int index) {
  details->Hide();
  portrait->SetSprite(PlayersCaptain());
  portraitName->SetText("");
  portraitDescription->SetText("");
  heckleBubble->SetActive(false);  // off and on again, to replay its appearance
  heckleBubble->SetActive(true);
  heckleText->SetText(NameOfItem(index));
}

// Paint changes no stats, so its picture takes their place.
void ShopPanelScreenController::DivideDetails(bool arePaint) {
  details->GameObject().Child("Facts").SetActive(!arePaint);
  ui::Rect& window = ui::Rect::Of(details->GameObject().Child("Window"));
  // With the facts hidden, the window gets the same margin on the right as on the left.
  window.right = arePaint ? window.left : ui::None;
  window.Changed();
}

void ShopPanelScreenController::ShowPaint(int index) {
  DivideDetails(/*arePaint=*/true);
  const battle::Bodykit& paint = *battle::FindBodykit(index);
  details->ShowItemDetails(_prefabFactory->GetCruiserPrefab(data::HullKey(paint.cruiserType)), paint.look.c_str());
  detailsName->SetText(NameOfItem(index));
  detailsDescription->SetText(DescriptionOf(index));
}

void ShopPanelScreenController::ShowVariant(int index) {
  DivideDetails(/*arePaint=*/false);
  const battle::VariantPrefab& variant = VariantNumber(index);
  std::string changes;
  // Being generic, it serves units and buildings alike. It shows the original with the variant
  // applied and returns the text of what differs between the two.
  const auto showAndCompare = [&](const auto& buildable) {
    details->ShowItemDetails(buildable, &variant.variant);
    return battle::ChangesOf(buildable, variant.variant);
  };
  if (variant.IsUnit()) {
    changes = showAndCompare(*variant.GetUnit(*_prefabFactory));
  } else {
    changes = showAndCompare(*variant.GetBuilding(*_prefabFactory));
  }

  const std::string parentName = variant.GetParentName(*_prefabFactory);
  detailsName->SetText(texts::Fill(Words("UI/ShopScreen/VariantOf"), {NameOfItem(index), parentName}));
  // What the variant changes is put before its description.
  detailsDescription->SetText(changes + " " + DescriptionOf(index));
}

// Returns whether this is the paint that the player's cruiser has now.
bool ShopPanelScreenController::IsWorn(int index) const {
  const data::Loadout& loadout = *Services().data.GetGameModel().PlayerLoadout;
  // The loadout stores the hull and the paint separately, so both have to match. If the player has
  // changed to another hull, the paint no longer counts as worn, even if its number is still in
  // the loadout.
  return _tab == Tab::Bodykits && IsOwned(index) && !IsLocked(index) && HullKeyOf(index) == loadout.Hull &&
         loadout.SelectedBodykit == index;
}

// Returns whether the player gets this paint for inviting friends.
bool ShopPanelScreenController::IsForSharing(int index) const {
  return _tab == Tab::Bodykits && index == Shop::paintForSharing && !IsOwned(index);
}

std::string ShopPanelScreenController::PaintButtonTextOf(int paint) const {
  if (IsForSharing(paint)) return Words("UI/ShopScreen/Share");
  // Equipping paint for another hull also changes the hull, so the button names that hull as a
  // warning of the change.
  const bool isForOwnHull = HullKeyOf(paint) == Services().data.GetGameModel().PlayerLoadout->Hull;
  if (isForOwnHull) return Words("UI/ShopScreen/Equip");
  return texts::Fill(Words("UI/ShopScreen/EquipHull"), {HullNameOf(paint)});
}

// Returns the text that is shown if the player can neither buy nor equip the item.
std::string ShopPanelScreenController::StatusTextOf(int index) const {
  // Has to be tested before ownership, because worn paint is owned too and would otherwise be
  // described as merely owned.
  if (IsWorn(index)) return Words("UI/ShopScreen/Equipped");
  if (IsOwned(index)) return Words(_tab == Tab::Captains ? "UI/ShopScreen/Aboard" : "UI/ShopScreen/Owned");
  if (_tab != Tab::Bodykits) return {};  // everything but paint is always for sale
  if (index == Shop::shopkeepersPaint) return Words("UI/ShopScreen/NotForSale");

  const std::string placeToWin = WhereToWin(HullKeyOf(index));
  const char* const missing = placeToWin.empty() ? "UI/ShopScreen/HullMissing" : "UI/ShopScreen/HullToBeWon";
  return texts::Fill(Words(missing), {HullNameOf(index), placeToWin});
}

// Paint has a button of its own, which equips it or invites friends in order to get it.
bool ShopPanelScreenController::HasPaintButton(int index) const {
  // Owned paint whose hull is missing gets no button, since Equip needs the hull.
  const bool canEquip = _tab == Tab::Bodykits && IsOwned(index) && !IsLocked(index) && !IsWorn(index);
  return canEquip || IsForSharing(index);
}

// While the player can't afford the price, it is red, and the button isn't highlighted. It can still be pressed,
// because the shopkeeper then says what the player is short of.
void ShopPanelScreenController::ShowPrice(const data::Price& price) {
  // An amount of 0 counts as free: one label then replaces both the usual label and the price.
  const bool isFree = price.amount == 0;
  buyText->SetActive(!isFree);
  freeText->SetActive(isFree);
  priceText->GameObject().Parent()->SetActive(!isFree);
  priceText->SetText(texts::GroupDigits(price.amount));
  priceIcon->SetSprite(IconOf(price.currency));

  const bool isAffordable = Services().data.GetWallet().Covers(price);
  priceText->SetColour(isAffordable ? ui::Cream : ui::Bad);
  const SceneObject& lookalike = Templates::Load(isAffordable ? "Ui/GoButton" : "Ui/WideButton");
  btnBuy->GameObject().Get<ui::ButtonLook>().LookLike(lookalike.Get<ui::ButtonLook>());
}

// Shows the button for buying the selected item or for equipping it, or why the player can do neither.
void ShopPanelScreenController::ShowButtons() {
  // Relies on _selected being a place in the list, so callers have to make sure that there is at
  // least one card.
  const int index = _items[_selected].index;
  const bool isForSale = IsForSale(index);
  btnBuy->GameObject().SetActive(isForSale);
  ShowPrice(PriceOf(index));

  const bool hasPaintButton = HasPaintButton(index);
  equipBtn->GameObject().SetActive(hasPaintButton);
  // PaintButtonTextOf treats the index as a number of paint, which would be wrong in the other
  // tabs. Their button is hidden anyway.
  if (_tab == Tab::Bodykits) equipText->SetText(PaintButtonTextOf(index));

  // The status text fills the gap when neither button is visible, so the side panel isn't left
  // without an explanation.
  const bool hasNoButton = !isForSale && !hasPaintButton;
  ownFeedback->SetActive(hasNoButton);
  ownText->SetText(StatusTextOf(index));
  ownIcon->SetSprite(pictures::Find(IsOwned(index) ? "mark-done" : "i-Lock"));
}

// ---------------------------------------------------------------- buying

// Returns the beginning of a heckle in quotation marks.
static std::string Quoted(const std::string& heckle) {
  constexpr int maxLetters = 10;
  size_t end = 0;
  // Steps over whole UTF-8 characters, so the cut can't split one in the middle. "Abandon ship"
  // becomes "Abandon sh...", while a heckle of ten letters or fewer gets no dots.
  for (int letters = 0; letters < maxLetters; ++letters) end = utf8::Next(heckle, end);
  return "\"" + heckle.substr(0, end) + (end < heckle.size() ? "..." : "") + "\"";
}

void ShopPanelScreenController::Purchase() {
  // The list can be empty, for example if the player has unlocked nothing that has variants.
  if (_selected >= _items.size()) return;
  const Item& item = _items[_selected];
  const data::Price price = PriceOf(item.index);
  const Sale sale = WithGoods([&](const auto& goods) { return Services().data.GetShop().Buy(goods, item.index); });
  if (sale == Sale::TooDear) RefuseToSell(price);
  // Thanks and celebration are for completed sales. Of the other outcomes, TooDear alone gets an
  // answer from the shopkeeper.
  if (sale != Sale::Bought) return;

  const std::string name = NameOfItem(item.index);
  Say(Words(RemarksOn(_tab).thanks) + " " + (_tab == Tab::Heckles ? Quoted(name) : name));
  Celebrate();
  // Updated here in any case, because a free item costs nothing and so needn't cause a change in
  // the wallet that would redraw the card.
  UpdateItem(item);
  ShowButtons();
}

// Tells the player what they are short of. For coupons, also opens the lucky cards.
void ShopPanelScreenController::RefuseToSell(const data::Price& price) {
  if (price.currency == data::Currency::Coins) return Say(Words("InsufficientCoins"));
  if (price.currency == data::Currency::Credits) return Say(Words("InsufficientCredits"));

  Say(Words(LumoGachaStoreManager::HasCards() ? "InsufficientCoupons" : "InsufficientCouponsYet"));
  // With a price of 30 coupons and a balance of 12, the player is 18 short. This line is reached
  // when the wallet doesn't cover the price.
  const int64_t missingCoupons = price.amount - Services().data.GetWallet().Balance(price.currency);
  LumoGachaStoreManager::OpenLumoShop(missingCoupons);  // opens on top of the shopkeeper's answer
}

void ShopPanelScreenController::Celebrate() {
  characterOfShop->React(ui::Figure::Reaction::Buy);
  shine->Flare();
  Services().soundPlayer.PlaySound(data::SoundKeys::UI::Purchase);
}

void ShopPanelScreenController::LumoEquipBody() {
  // The tab is checked too, because the index of a captain or a variant would otherwise be taken
  // for paint.
  if (_selected >= _items.size() || _tab != Tab::Bodykits) return;
  const Item& item = _items[_selected];
  if (IsForSharing(item.index)) {
    const std::string answer = InviteFriends(Services().data);  // also gives the player the paint
    Say(answer);
    Celebrate();
  } else if (IsOwned(item.index)) {
    Equip(item.index);
  }
  // Updating this one card is enough, because cards show ownership and not which paint is worn.
  // After an invitation, the player owns the paint, so ShowButtons can now offer to equip it if
  // they have the hull.
  UpdateItem(item);
  ShowButtons();
}

void ShopPanelScreenController::Equip(int paint) {
  data::GameModel& game = Services().data.GetGameModel();
  const data::HullKey* const hull = HullOf(game, paint);
  // Paint can be owned without its hull. The loadout then stays as it is, and nothing is saved.
  if (!hull) return;
  // The hull and the paint change together, because IsWorn requires both to match and the paint
  // belongs to this hull. The game is saved once both are set.
  game.PlayerLoadout->Hull = *hull;
  game.PlayerLoadout->SelectedBodykit = paint;
  Services().data.SaveGame();
  characterOfShop->React(ui::Figure::Reaction::Select);
}

}  // namespace warfleet::screens
