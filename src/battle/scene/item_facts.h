// What is known of a building, a unit or a cruiser: name, picture, description, and figures as numbers and stars. The
// battle, the loot after it and the shipyard all show the same.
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

// A figure that is a number, or up to five stars: the children of Stars.
class StatsValue final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void ShowNumber(float value);
  void ShowStars(int stars);  // at least one: whatever is shown has some of it
  void Hide();

 private:
  std::string unit;  // the key of a text around the number, which is then a whole one
  ui::Text* rowValue = nullptr;
  SceneObject* diceStars = nullptr;
};

// Damage a second of all its weapons against each kind of target; 0 for none.
struct ItemStats {
  int drones = 0;
  float buildTime = 0;  // seconds with the usual drones, at the player's speed
  float maxHealth = 0, cruiserDamage = 0, shipDamage = 0, airDamage = 0, speed = 0;
  float reach = 0;  // metres; none: it has no gun, or one that reaches everything
};
// Templates are as drawn, so a variant's changes are reckoned in; what lives in a battle has them already.
ItemStats StatsOf(const IBuildable& item, const Variant* variant);
// What a variant makes better or worse than in the template, in words: "Damage to ships +20%."
std::string ChangesOf(const IBuildable& item, const Variant& variant);

class ItemDetails final : public Component {
 public:
  void AddFields(Fields& fields) override;
  void ShowItemDetails(const IBuilding& building, const Variant* variant = nullptr, const char* look = nullptr);
  void ShowItemDetails(const IUnit& unit, const Variant* variant = nullptr, const char* look = nullptr);
  void ShowItemDetails(const ICruiser& cruiser, const char* look = nullptr);  // in other colours than its side's
  void Hide() { GameObject().SetActive(false); }
  // Exact figures in place of the description.
  void ShowFigures(bool areShown);
  bool AreFiguresShown() const;

 private:
  void ShowItem(const IComparableItem& item, const SceneObject& picture, const char* look, const Variant* variant);
  void ShowBuildable(const IBuildable& item, const SceneObject& picture, const Variant* variant, const char* look);
  void HideStats();

  ui::Text *itemName = nullptr, *itemDescription = nullptr, *figures = nullptr;
  ui::ObjectView* itemImage = nullptr;
  ui::Image *ground = nullptr, *variantIcon = nullptr;
  StatsValue *drones = nullptr, *buildTime = nullptr, *health = nullptr, *builders = nullptr, *cruiserDamage = nullptr,
             *shipDamage = nullptr, *airDamage = nullptr, *speed = nullptr, *reach = nullptr;
  StatsValue *platformSlots = nullptr, *deckSlots = nullptr, *utilitySlots = nullptr, *mastSlots = nullptr;
};

}  // namespace warfleet::battle
