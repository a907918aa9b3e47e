#include "battle/scene/item_details.h"

#include "battle/hulls/i_cruiser.h"
#include "battle/scene/buildable_sorters.h"
#include "core/fetchers.h"
#include "engine/component_type.h"
#include "engine/fields.h"
#include "engine/templates.h"
#include "engine/texts.h"
#include "engine/ui/graphics.h"

namespace warfleet::battle {

static const RegisterComponents<ItemDetailsPanel> registered;

void ItemDetailsPanel::AddFields(Fields& fields) {
  fields.Add("itemName", itemName).Child("Name");
  fields.Add("itemDescription", itemDescription).Child("Description");
  fields.Add("itemImage", itemImage).Child("Window/Item");
  fields.Add("health", health).Child("Facts/Health/Text");
  fields.Add("numOfDrones", numOfDrones).Child("Facts/Cost/Text");
  fields.Add("buildTime", buildTime).Child("Facts/Time/Text");
}

void ItemDetailsPanel::ShowDetails(IBuilding& building) { ShowBuildable(building, BuildableKeyFactory::CreateBuildingKey(building)); }
void ItemDetailsPanel::ShowDetails(IUnit& unit) { ShowBuildable(unit, BuildableKeyFactory::CreateUnitKey(unit)); }

// As it is when it is finished, if it has a template of its own.
void ItemDetailsPanel::ShowBuildable(IBuildable& buildable, const IPrefabKey& key) {
  const std::string address = PrefabFetcher::AddressOf(key);
  const SceneObject& look = Templates::Exists(address) ? Templates::Load(address) : buildable.GameObject();
  Show(buildable, look, buildable, buildable.NumOfDronesRequired(), buildable.BuildTimeInS());
}

void ItemDetailsPanel::ShowDetails(ICruiser& cruiser) { Show(cruiser, cruiser.GameObject(), cruiser, cruiser.NumOfDrones(), 0); }

void ItemDetailsPanel::Show(ITarget& item, const SceneObject& look, const IComparableItem& texts, int drones, float seconds) {
  itemName->SetText(texts.Name());
  itemDescription->SetText(texts.Description());
  itemImage->shows = &look;
  itemImage->look = LookOf(item.GetFaction());
  numOfDrones->SetText(texts::Number(static_cast<float>(drones)));
  buildTime->GameObject().Parent()->SetActive(seconds > 0);
  buildTime->SetText(texts::Number(seconds) + " s");
  GameObject().SetActive(true);
  _selectedItem.SetValue(&item);
  ShowFrame(0);
}

void ItemDetailsPanel::HideDetails() {
  GameObject().SetActive(false);
  _selectedItem.SetValue(nullptr);
}

// Templates have no health of their own yet.
void ItemDetailsPanel::ShowFrame(float) {
  const ITarget* const item = _selectedItem.Value();
  if (!item) return;
  const std::string most = texts::Number(std::round(item->MaxHealth()));
  const bool isWhole = !item->IsInScene() || item->Health() >= item->MaxHealth();
  health->SetText(isWhole ? most : texts::Number(std::round(item->Health())) + " / " + most);
}

}  // namespace warfleet::battle
