// Shows a building, a unit or a cruiser: name, picture, description, and stats as numbers and stars. Used in battles,
// on the screen after a battle, in the shipyard and in the shop.
#pragma once

#include <vector>

#include "engine/objects/scene_object.h"

namespace warfleet::ui {
class Image;
class ObjectView;
class Text;
}  // namespace warfleet::ui

namespace warfleet::battle {

class IBuildable;
class IBuilding;
class IComparableItem;
class ICruiser;
class IUnit;
struct Variant;

// One stat, shown as a number or as up to five stars, which are the children of the object "Stars".
class StatsValue final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void ShowNumber(float value);
  void ShowStars(int stars);  // shows at least one star, since stats of 0 aren't shown
  void Hide() { GameObject().SetActive(false); }

 private:
  std::string unit;  // text key of the unit; the number is then rounded. Empty: no unit, and at most one decimal
  ui::Text* rowValue = nullptr;
  SceneObject* diceStars = nullptr;
};

// The stats of a building or unit. Damage is per second, for all weapons together and one kind of target; 0: none.
struct ItemStats {
  int drones = 0;
  float buildTime = 0;  // seconds that a single drone needs at the player's build speed
  float maxHealth = 0, cruiserDamage = 0, shipDamage = 0, airDamage = 0, speed = 0;
  float reach = 0;  // metres; 0: no guns, or unlimited range
};
// The variant is only applied to templates. An item in a battle already includes its variant's changes.
ItemStats StatsOf(const IBuildable& item, const Variant* variant);

// A figure in a comparison of two items. The lists of two items of the same kind have the same order.
struct ComparedFigure {
  std::string name, icon;  // name: text key below "Common/Stats"
  float value = 0;         // 0: the item has none
  std::string unit;        // text key; empty: no unit
  bool isLessBetter = false;
};
std::vector<ComparedFigure> FiguresToCompare(const IBuildable& item, const Variant* variant);
std::vector<ComparedFigure> FiguresToCompare(const ICruiser& cruiser);

// Describes how a variant differs from the template: "Damage to ships +20%."
std::string ChangesOf(const IBuildable& item, const Variant& variant);

// Returns the item's template, which looks finished, or the item itself if it has no template, like a boss.
const SceneObject& TemplateOf(const IBuildable& item);

class ItemDetails final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void ShowItemDetails(const IBuilding& building, const Variant* variant = nullptr, const char* look = nullptr);
  void ShowItemDetails(const IUnit& unit, const Variant* variant = nullptr, const char* look = nullptr);
  // Without a look, the cruiser keeps its own paint or its side's colours.
  void ShowItemDetails(const ICruiser& cruiser, const char* look = nullptr);
  void Hide() { GameObject().SetActive(false); }

  Colour sea = Colour::Bytes(47, 134, 143);  // below ships

 private:
  void ShowItem(const IComparableItem& item, const SceneObject& picture, const char* look, const Variant* variant);
  void ShowBuildable(const IBuildable& item, const Variant* variant, const char* look);
  void HideStats();
  void ShowStats(const ItemStats& stats);

  ui::Text *itemName = nullptr, *itemDescription = nullptr, *figures = nullptr;
  ui::ObjectView* itemImage = nullptr;
  ui::Image *ground = nullptr, *variantIcon = nullptr;
  StatsValue *drones = nullptr, *buildTime = nullptr, *health = nullptr, *builders = nullptr, *cruiserDamage = nullptr,
             *shipDamage = nullptr, *airDamage = nullptr, *speed = nullptr, *reach = nullptr;
  StatsValue *platformSlots = nullptr, *deckSlots = nullptr, *utilitySlots = nullptr, *mastSlots = nullptr;
};

}  // namespace warfleet::battle
