// Prints the cost, health and damage of everything that can be built, as its template says. Helps to balance the game.
#include <cstdio>

#include "battle/buildables/i_buildable.h"
#include "battle/buildables/turrets/i_turrets.h"
#include "battle/hulls/cruiser.h"
#include "core/prefab.h"
#include "core/string_tables.h"
#include "data/content/static_prefab_keys.h"
#include "engine/objects/templates.h"

using namespace warfleet;
using namespace warfleet::battle;

// Drops the first eight characters of the path, because templates are named relative to
// "Prefabs/": "Prefabs/BattleScene/Hulls/X" becomes "BattleScene/Hulls/X". Only the length counts
// here; the path isn't compared with that text.
static std::string TemplateOf(const IPrefabKey& key) { return key.PrefabPath().substr(std::strlen("Prefabs/")); }

static void ShowBuildable(const IPrefabKey& key) {
  SceneObject& object = Templates::Load(TemplateOf(key));
  IBuildable* const buildable = object.FindBelow<IBuildable>();
  // A key whose template holds no buildable gets no row.
  if (!buildable) return;
  object.Get<IPrefab>().StaticInitialise(LocTableFactory::Instance().LoadTable(LocTableFactory::TableName::COMMON));
  // Work is measured in drone-seconds, so 4 drones busy for 20 s make 80. The last two columns
  // divide by it, which lets small and large crews be compared. With 400 health and 10 damage/s,
  // that buildable shows 5.00 and 12.50.
  const float work = buildable->BuildTimeInS() * static_cast<float>(buildable->NumOfDronesRequired());
  float damagePerS = 0;
  for (const IDamageCapability* damage : buildable->DamageCapabilities()) damagePerS += damage->DamagePerS();
  std::printf("%-24s %6d %6.0f %6.0f %7.0f %8.1f %9.2f %9.2f\n", key.PrefabName().c_str(),
              buildable->NumOfDronesRequired(), buildable->BuildTimeInS(), work, buildable->MaxHealth(), damagePerS,
              buildable->MaxHealth() / work, 100 * damagePerS / work);
}

int main() {
  std::printf("%-24s %6s %6s %6s %7s %8s %9s %9s\n", "", "drones", "time", "work", "health", "damage/s", "hlth/work",
              "dmg/work%");
  for (const data::BuildingKey& key : data::StaticPrefabKeys::Buildings::AllKeys()) ShowBuildable(key);
  std::printf("\n");
  for (const data::UnitKey& key : data::StaticPrefabKeys::Units::AllKeys()) ShowBuildable(key);
  // The column widths must match those of the rows printed below.
  std::printf("\n%-24s %6s %7s\n", "", "drones", "health");
  for (const data::HullKey& key : data::StaticPrefabKeys::Hulls::AllKeys()) {
    // Hulls have no build time, so they get a shorter table.
    if (const Cruiser* const cruiser = Templates::Load(TemplateOf(key)).Find<Cruiser>()) {
      std::printf("%-24s %6d %7.0f\n", key.PrefabName().c_str(), cruiser->NumOfDrones(), cruiser->MaxHealth());
    }
  }
}
