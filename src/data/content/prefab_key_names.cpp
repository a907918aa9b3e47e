/*
 * Turns the numbers of PrefabKeyName into the key objects of the static catalogue. A table, built
 * once and shared by all callers, pairs each enumerator with the address of its key, and the
 * lookup returns a reference to that very object or throws if the number has no entry. The typed
 * overload in the header calls this lookup first and then checks the class of the key, so an
 * unknown number fails here for both of them. A new enumerator needs an entry in the table before
 * it can be looked up.
 */
#include "data/content/prefab_key_names.h"

#include <stdexcept>

namespace warfleet::data {

// Searches a map instead of indexing an array, because the enumerators have gaps: hulls end at 16
// and buildings begin at 100. The result refers to the catalogue's own key, so the call neither
// creates nor copies one.
const PrefabKey& StaticPrefabKeyHelper::GetPrefabKey(PrefabKeyName prefabKeyName) {
  using namespace StaticPrefabKeys;
  // Filled on the first call and only read afterwards. It holds pointers to the base class because
  // PrefabKey is abstract and the entries belong to different classes, such as HullKey and
  // UnitKey. Each entry names its enumerator, so the order of entries doesn't matter, but a second
  // entry for the same enumerator would be ignored, because std::map keeps the first.
  static const std::map<PrefabKeyName, const PrefabKey*> keys{
      {PrefabKeyName::Hull_Trident, &Hulls::Trident},
      {PrefabKeyName::Hull_Raptor, &Hulls::Raptor},
      {PrefabKeyName::Hull_Rockjaw, &Hulls::Rockjaw},
      {PrefabKeyName::Hull_Hammerhead, &Hulls::Hammerhead},
      {PrefabKeyName::Hull_Longbow, &Hulls::Longbow},
      {PrefabKeyName::Hull_Megalodon, &Hulls::Megalodon},
      {PrefabKeyName::Hull_Eagle, &Hulls::Eagle},
      {PrefabKeyName::Hull_Bullshark, &Hulls::Bullshark},
      {PrefabKeyName::Hull_TasDevil, &Hulls::TasDevil},
      {PrefabKeyName::Hull_Yeti, &Hulls::Yeti},
      {PrefabKeyName::Hull_Rickshaw, &Hulls::Rickshaw},
      {PrefabKeyName::Hull_BlackRig, &Hulls::BlackRig},
      {PrefabKeyName::Hull_Flea, &Hulls::Flea},
      {PrefabKeyName::Hull_Shepherd, &Hulls::Shepherd},
      {PrefabKeyName::Hull_Microlodon, &Hulls::Microlodon},
      {PrefabKeyName::Hull_Pistol, &Hulls::Pistol},
      {PrefabKeyName::Hull_Goatherd, &Hulls::Goatherd},
      {PrefabKeyName::Building_AirFactory, &Buildings::AirFactory},
      {PrefabKeyName::Building_NavalFactory, &Buildings::NavalFactory},
      {PrefabKeyName::Building_DroneStation, &Buildings::DroneStation},
      {PrefabKeyName::Building_DroneStation4, &Buildings::DroneStation4},
      {PrefabKeyName::Building_DroneStation8, &Buildings::DroneStation8},
      {PrefabKeyName::Building_DroneStation6, &Buildings::DroneStation6},
      {PrefabKeyName::Building_ShieldGenerator, &Buildings::ShieldGenerator},
      {PrefabKeyName::Building_StealthGenerator, &Buildings::StealthGenerator},
      {PrefabKeyName::Building_SpySatelliteLauncher, &Buildings::SpySatelliteLauncher},
      {PrefabKeyName::Building_LocalBooster, &Buildings::LocalBooster},
      {PrefabKeyName::Building_ControlTower, &Buildings::ControlTower},
      {PrefabKeyName::Building_GrapheneBarrier, &Buildings::GrapheneBarrier},
      {PrefabKeyName::Building_AntiShipTurret, &Buildings::AntiShipTurret},
      {PrefabKeyName::Building_AntiAirTurret, &Buildings::AntiAirTurret},
      {PrefabKeyName::Building_Mortar, &Buildings::Mortar},
      {PrefabKeyName::Building_SamSite, &Buildings::SamSite},
      {PrefabKeyName::Building_TeslaCoil, &Buildings::TeslaCoil},
      {PrefabKeyName::Building_Coastguard, &Buildings::Coastguard},
      {PrefabKeyName::Building_FlakTurret, &Buildings::FlakTurret},
      {PrefabKeyName::Building_CIWS, &Buildings::CIWS},
      {PrefabKeyName::Building_Artillery, &Buildings::Artillery},
      {PrefabKeyName::Building_RocketLauncher, &Buildings::RocketLauncher},
      {PrefabKeyName::Building_Railgun, &Buildings::Railgun},
      {PrefabKeyName::Building_MLRS, &Buildings::MLRS},
      {PrefabKeyName::Building_GatlingMortar, &Buildings::GatlingMortar},
      {PrefabKeyName::Building_MissilePod, &Buildings::MissilePod},
      {PrefabKeyName::Building_IonCannon, &Buildings::IonCannon},
      {PrefabKeyName::Building_VuravedivLauncher, &Buildings::VuravedivLauncher},
      {PrefabKeyName::Building_NukeLauncher, &Buildings::NukeLauncher},
      {PrefabKeyName::Building_Ultralisk, &Buildings::Ultralisk},
      {PrefabKeyName::Building_KamikazeSignal, &Buildings::KamikazeSignal},
      {PrefabKeyName::Building_Broadsides, &Buildings::Broadsides},
      {PrefabKeyName::Building_NovaArtillery, &Buildings::NovaArtillery},
      {PrefabKeyName::Building_UltraCIWS, &Buildings::UltraCIWS},
      {PrefabKeyName::Building_GlobeShield, &Buildings::GlobeShield},
      {PrefabKeyName::Unit_Bomber, &Units::Bomber},
      {PrefabKeyName::Unit_Fighter, &Units::Fighter},
      {PrefabKeyName::Unit_Gunship, &Units::Gunship},
      {PrefabKeyName::Unit_SteamCopter, &Units::SteamCopter},
      {PrefabKeyName::Unit_Broadsword, &Units::Zedovavudo},
      {PrefabKeyName::Unit_StratBomber, &Units::StratBomber},
      {PrefabKeyName::Unit_AttackBoat, &Units::AttackBoat},
      {PrefabKeyName::Unit_Frigate, &Units::Frigate},
      {PrefabKeyName::Unit_Destroyer, &Units::Destroyer},
      {PrefabKeyName::Unit_SiegeDestroyer, &Units::SiegeDestroyer},
      {PrefabKeyName::Unit_ArchonBattleship, &Units::ArchonBattleship},
      {PrefabKeyName::Unit_AttackRIB, &Units::AttackRIB},
      {PrefabKeyName::Unit_GlassCannoneer, &Units::GlassCannoneer},
      {PrefabKeyName::Unit_GunBoat, &Units::GunBoat},
      {PrefabKeyName::Unit_RocketTurtle, &Units::RocketTurtle},
      {PrefabKeyName::Unit_FlakTurtle, &Units::FlakTurtle},
  };
  const auto found = keys.find(prefabKeyName);
  // Every declared enumerator has an entry, so only a number cast to the enumeration gets here,
  // such as 17, which lies between Hull_Goatherd (16) and Building_AirFactory (100).
  if (found == keys.end()) throw std::invalid_argument("");
  return *found->second;
}

}  // namespace warfleet::data
