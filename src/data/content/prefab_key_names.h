// Numbers by which scenes and templates name keys of the catalogue.
#pragma once

#include "data/content/static_prefab_keys.h"

namespace warfleet::data {

// Each group starts at a fixed number and counts up, which leaves room to append to one group
// without moving the next. Inserting or reordering names inside a group would shift the numbers
// after them, and stored numbers would then name other keys. A new name also has to be added to
// NamesOf and to the table in GetPrefabKey.
enum class PrefabKeyName {
  Hull_Trident = 0, Hull_Raptor, Hull_Rockjaw, Hull_Hammerhead, Hull_Longbow, Hull_Megalodon, Hull_Eagle,
  Hull_Bullshark, Hull_TasDevil, Hull_Yeti, Hull_Rickshaw, Hull_BlackRig, Hull_Flea, Hull_Shepherd, Hull_Microlodon,
  Hull_Pistol, Hull_Goatherd,
  // Counting from 100 gives Building_DroneStation4 103, Building_DroneStation8 104 and
  // Building_DroneStation6 105, so the digit in a name says nothing about the order.
  Building_AirFactory = 100, Building_NavalFactory, Building_DroneStation, Building_DroneStation4,
  Building_DroneStation8, Building_DroneStation6,
  Building_ShieldGenerator = 200, Building_StealthGenerator, Building_SpySatelliteLauncher, Building_LocalBooster,
  Building_ControlTower, Building_GrapheneBarrier,
  Building_AntiShipTurret = 300, Building_AntiAirTurret, Building_Mortar, Building_SamSite, Building_TeslaCoil,
  Building_Coastguard, Building_FlakTurret, Building_CIWS,
  Building_Artillery = 400, Building_RocketLauncher, Building_Railgun, Building_MLRS, Building_GatlingMortar,
  Building_MissilePod, Building_IonCannon,
  Building_VuravedivLauncher = 500, Building_NukeLauncher, Building_Ultralisk, Building_KamikazeSignal,
  Building_Broadsides, Building_NovaArtillery, Building_UltraCIWS, Building_GlobeShield,
  Unit_Bomber = 600, Unit_Fighter, Unit_Gunship, Unit_SteamCopter, Unit_Broadsword, Unit_StratBomber,
  Unit_AttackBoat = 700, Unit_Frigate, Unit_Destroyer, Unit_SiegeDestroyer, Unit_ArchonBattleship, Unit_AttackRIB,
  Unit_GlassCannoneer, Unit_GunBoat, Unit_RocketTurtle, Unit_FlakTurtle,
};
// The parameter's value is not used; its type alone says which enumeration is meant. A name
// without a number is one more than the name before it, as in the enumeration, so both lists must
// keep the same order.
inline const char* NamesOf(PrefabKeyName) {
  // The compiler joins these literals, so each but the last ends with a space to keep two names
  // apart.
  return
      "Hull_Trident=0 Hull_Raptor Hull_Rockjaw Hull_Hammerhead Hull_Longbow Hull_Megalodon Hull_Eagle "
      "Hull_Bullshark Hull_TasDevil Hull_Yeti Hull_Rickshaw Hull_BlackRig Hull_Flea Hull_Shepherd Hull_Microlodon "
      "Hull_Pistol Hull_Goatherd "
      "Building_AirFactory=100 Building_NavalFactory Building_DroneStation Building_DroneStation4 "
      "Building_DroneStation8 Building_DroneStation6 "
      "Building_ShieldGenerator=200 Building_StealthGenerator Building_SpySatelliteLauncher Building_LocalBooster "
      "Building_ControlTower Building_GrapheneBarrier "
      "Building_AntiShipTurret=300 Building_AntiAirTurret Building_Mortar Building_SamSite Building_TeslaCoil "
      "Building_Coastguard Building_FlakTurret Building_CIWS "
      "Building_Artillery=400 Building_RocketLauncher Building_Railgun Building_MLRS Building_GatlingMortar "
      "Building_MissilePod Building_IonCannon "
      "Building_VuravedivLauncher=500 Building_NukeLauncher Building_Ultralisk Building_KamikazeSignal "
      "Building_Broadsides Building_NovaArtillery Building_UltraCIWS Building_GlobeShield "
      "Unit_Bomber=600 Unit_Fighter Unit_Gunship Unit_SteamCopter Unit_Broadsword Unit_StratBomber "
      "Unit_AttackBoat=700 Unit_Frigate Unit_Destroyer Unit_SiegeDestroyer Unit_ArchonBattleship Unit_AttackRIB "
      "Unit_GlassCannoneer Unit_GunBoat Unit_RocketTurtle Unit_FlakTurtle";
}

namespace StaticPrefabKeyHelper {
const PrefabKey& GetPrefabKey(PrefabKeyName prefabKeyName);
// Throws when the name is of a key of another kind.
template <class TKey>
const TKey& GetPrefabKey(PrefabKeyName prefabKeyName) {
  // The inner call has no template argument and so picks the plain overload. The cast throws
  // std::bad_cast if the class differs, for example when a BuildingKey is requested with
  // Hull_Trident, which is a HullKey.
  return dynamic_cast<const TKey&>(GetPrefabKey(prefabKeyName));
}
}  // namespace StaticPrefabKeyHelper

}  // namespace warfleet::data
