// Shows what is known of one building, unit or cruiser in the lower right corner.
#pragma once

#include "battle/buildables/i_unit.h"
#include "battle/scene/i_battle_scene.h"
#include "engine/scene_object.h"

namespace warfleet {
class IPrefabKey;
}
namespace warfleet::ui {
class ObjectView;
class Text;
}  // namespace warfleet::ui

namespace warfleet::battle {

class ItemDetailsPanel final : public Component, public virtual IItemDetailsManager {
 public:
  void AddFields(Fields& fields) override;
  void ShowFrame(float deltaTime) override;

  const ObservableValue<ITarget*>& SelectedItem() const override { return _selectedItem; }
  void ShowDetails(IBuilding& building) override;
  void ShowDetails(IUnit& unit) override;
  void ShowDetails(ICruiser& cruiser) override;
  void HideDetails() override;

 private:
  void ShowBuildable(IBuildable& buildable, const IPrefabKey& key);
  void Show(ITarget& item, const SceneObject& look, const IComparableItem& texts, int drones, float seconds);

  ui::Text *itemName = nullptr, *itemDescription = nullptr;
  ui::ObjectView* itemImage = nullptr;
  ui::Text *health = nullptr, *numOfDrones = nullptr, *buildTime = nullptr;
  ObservableValue<ITarget*> _selectedItem;
};

}  // namespace warfleet::battle
