// The catalogue of all templates that have a fixed key. Its names are the words in which levels, unlocks, build orders,
// menus and battles speak of the game's content.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "data/content/prefab_keys.h"

namespace warfleet::data {

// A rank that the destruction score earns, from boat thief to supreme commander.
struct RankData {
  std::string RankImage;
  std::string RankNumber;
  std::string RankNameKeyBase;
};

namespace StaticPrefabKeys {

inline const GenericKey AudioSource{"AudioSource", "UI/Sound"};

// From the identifiers under which the shop sells items ("HECKLE007") to their index.
const std::map<std::string, int>& CaptainItems();
const std::map<std::string, int>& HeckleItems();
const std::map<std::string, int>& BodykitItems();

struct Buildings {
  static inline const BuildingKey AirFactory{BuildingCategory::Factory, "AirFactory"},
      NavalFactory{BuildingCategory::Factory, "NavalFactory"},
      DroneStation{BuildingCategory::Factory, "EngineeringBay"},
      DroneStation4{BuildingCategory::Factory, "EngineeringBay4"},
      DroneStation6{BuildingCategory::Factory, "EngineeringBay6"},
      DroneStation8{BuildingCategory::Factory, "EngineeringBay8"};

  static inline const BuildingKey ShieldGenerator{BuildingCategory::Tactical, "ShieldGenerator"},
      StealthGenerator{BuildingCategory::Tactical, "StealthGenerator"},
      SpySatelliteLauncher{BuildingCategory::Tactical, "SpySatelliteLauncher"},
      LocalBooster{BuildingCategory::Tactical, "LocalBooster"},
      ControlTower{BuildingCategory::Tactical, "ControlTower"},
      GrapheneBarrier{BuildingCategory::Tactical, "GrapheneBarrier"};

  static inline const BuildingKey AntiShipTurret{BuildingCategory::Defence, "AntiShipTurret"},
      AntiAirTurret{BuildingCategory::Defence, "AntiAirTurret"}, Mortar{BuildingCategory::Defence, "Mortar"},
      SamSite{BuildingCategory::Defence, "SamSite"}, TeslaCoil{BuildingCategory::Defence, "TeslaCoil"},
      Coastguard{BuildingCategory::Defence, "Coastguard"}, FlakTurret{BuildingCategory::Defence, "FlakTurret"},
      CIWS{BuildingCategory::Defence, "CIWS"};

  static inline const BuildingKey Artillery{BuildingCategory::Offence, "Artillery"},
      RocketLauncher{BuildingCategory::Offence, "RocketLauncher"}, Railgun{BuildingCategory::Offence, "Railgun"},
      MLRS{BuildingCategory::Offence, "MLRS"}, GatlingMortar{BuildingCategory::Offence, "GatlingMortar"},
      IonCannon{BuildingCategory::Offence, "IonCannon"}, MissilePod{BuildingCategory::Offence, "MissilePod"};

  static inline const BuildingKey VuravedivLauncher{BuildingCategory::Ultra, "VuravedivLauncher"},
      NukeLauncher{BuildingCategory::Ultra, "NukeLauncher"}, Ultralisk{BuildingCategory::Ultra, "Ultralisk"},
      KamikazeSignal{BuildingCategory::Ultra, "KamikazeSignal"}, Broadsides{BuildingCategory::Ultra, "Broadsides"},
      NovaArtillery{BuildingCategory::Ultra, "NovaArtillery"}, UltraCIWS{BuildingCategory::Ultra, "UltraCIWS"},
      GlobeShield{BuildingCategory::Ultra, "GlobeShield"};

  static std::vector<BuildingKey> AllKeys();
};

struct Units {
  static inline const UnitKey Bomber{UnitCategory::Aircraft, "Bomber"}, Fighter{UnitCategory::Aircraft, "Fighter"},
      Gunship{UnitCategory::Aircraft, "Gunship"}, SteamCopter{UnitCategory::Aircraft, "SteamCopter"},
      Zedovavudo{UnitCategory::Aircraft, "Zedovavudo"}, StratBomber{UnitCategory::Aircraft, "StratBomber"},
      TestAircraft{UnitCategory::Aircraft, "TestAircraft"};

  static inline const UnitKey AttackBoat{UnitCategory::Naval, "AttackBoat"},
      AttackRIB{UnitCategory::Naval, "AttackRIB"}, Frigate{UnitCategory::Naval, "Frigate"},
      Destroyer{UnitCategory::Naval, "Destroyer"}, SiegeDestroyer{UnitCategory::Naval, "SiegeDestroyer"},
      ArchonBattleship{UnitCategory::Naval, "ArchonBattleship"}, GlassCannoneer{UnitCategory::Naval, "GlassCannoneer"},
      GunBoat{UnitCategory::Naval, "GunBoat"}, RocketTurtle{UnitCategory::Naval, "RocketTurtle"},
      FlakTurtle{UnitCategory::Naval, "FlakTurtle"};

  static std::vector<UnitKey> AllKeys();
};

struct Hulls {
  static inline const HullKey Bullshark{"Bullshark"}, Eagle{"Eagle"}, Hammerhead{"Hammerhead"}, Longbow{"Longbow"},
      Megalodon{"Megalodon"}, Raptor{"Raptor"}, Rockjaw{"Rockjaw"}, Trident{"Trident"}, ManOfWarBoss{"ManOfWarBoss"},
      HuntressBoss{"HuntressBoss"}, TasDevil{"TasDevil"}, Yeti{"Yeti"}, Rickshaw{"Rickshaw"}, BlackRig{"BlackRig"},
      Flea{"Flea"}, Shepherd{"Shepherd"}, Microlodon{"Microlodon"}, Pistol{"Pistol"}, Goatherd{"Goatherd"},
      FortressPrime{"FortressPrime"};

  static std::vector<HullKey> AllKeys();
  static std::vector<HullKey> AllKeysExplicit();  // those that a player can own: no bosses
};

struct Effects {
  static inline const EffectKey BuilderDrone{"BuilderDrone"}, Splash{"Splash"};
};

struct Explosions {
  static inline const ExplosionKey BulletImpact{"BulletImpact"}, HighCalibreBulletImpact{"HighCalibreBulletImpact"},
      TinyBulletImpact{"TinyBulletImpact"}, NovaShellImpact{"NovaShellImpact"}, RocketShellImpact{"RocketShellImpact"},
      BombExplosion{"ExplosionBomb"}, FlakExplosion{"ExplosionSAM"}, Explosion75{"Explosion0.75"},
      Explosion100{"Explosion1.0"}, Explosion150{"Explosion1.5"}, Explosion500{"Explosion5.0"};

  static std::vector<ExplosionKey> AllKeys();
};

struct Projectiles {
  static inline const ProjectileKey Bullet{"Bullet"}, HighCalibreBullet{"HighCalibreBullet"}, TinyBullet{"TinyBullet"},
      FlakBullet{"FlakBullet"}, ShellSmall{"ShellSmall"}, ShellLarge{"ShellLarge"}, NovaShell{"NovaShell"},
      RocketShell{"RocketShell"}, MissileSmall{"MissileSmall"}, MissileMedium{"MissileMedium"},
      MissileLarge{"MissileLarge"}, MissileSmart{"MissileSmart"}, Bomb{"Bomb"}, StratBomb{"StratBomb"}, Nuke{"Nuke"},
      Rocket{"Rocket"}, RocketSmall{"RocketSmall"};

  static std::vector<ProjectileKey> AllKeys();
};

// How ships sink.
struct ShipDeaths {
  static inline const ShipDeathKey AttackBoat{"AttackBoat"}, AttackRIB{"AttackRIB"}, Frigate{"Frigate"},
      Destroyer{"Destroyer"}, SiegeDestroyer{"SiegeDestroyer"}, Ruvori{"Ruvori"}, GlassCannoneer{"GlassCannoneer"},
      GunBoat{"GunBoat"}, Turtle{"Turtle"};

  static std::vector<ShipDeathKey> AllKeys();
};

struct Ranks {
  static std::vector<RankData> AllRanks();
};

// The captains that the player and the opponents of the campaign can have.
struct CaptainExo {
  static inline const CaptainExoKey CaptainExo000{"CaptainExo000"}, CaptainExo001{"CaptainExo001"},
      CaptainExo002{"CaptainExo002"}, CaptainExo003{"CaptainExo003"}, CaptainExo004{"CaptainExo004"},
      CaptainExo005{"CaptainExo005"}, CaptainExo006{"CaptainExo006"}, CaptainExo007{"CaptainExo007"},
      CaptainExo008{"CaptainExo008"}, CaptainExo009{"CaptainExo009"}, CaptainExo010{"CaptainExo010"},
      CaptainExo011{"CaptainExo011"}, CaptainExo012{"CaptainExo012"}, CaptainExo013{"CaptainExo013"},
      CaptainExo014{"CaptainExo014"}, CaptainExo015{"CaptainExo015"}, CaptainExo016{"CaptainExo016"},
      CaptainExo017{"CaptainExo017"}, CaptainExo018{"CaptainExo018"}, CaptainExo019{"CaptainExo019"},
      CaptainExo020{"CaptainExo020"}, CaptainExo021{"CaptainExo021"}, CaptainExo022{"CaptainExo022"},
      CaptainExo023{"CaptainExo023"}, CaptainExo024{"CaptainExo024"}, CaptainExo025{"CaptainExo025"},
      CaptainExo026{"CaptainExo026"}, CaptainExo027{"CaptainExo027"}, CaptainExo028{"CaptainExo028"},
      CaptainExo029{"CaptainExo029"}, CaptainExo030{"CaptainExo030"}, CaptainExo031{"CaptainExo031"},
      CaptainExo032{"CaptainExo032"}, CaptainExo033{"CaptainExo033"}, CaptainExo034{"CaptainExo034"},
      CaptainExo035{"CaptainExo035"}, CaptainExo036{"CaptainExo036"}, CaptainExo037{"CaptainExo037"},
      CaptainExo038{"CaptainExo038"}, CaptainExo039{"CaptainExo039"}, CaptainExo040{"CaptainExo040"};

  static std::vector<CaptainExoKey> AllKeys();
};

// The families that are sold.
struct CaptainExos {
  static CaptainExoKey GetCaptainExoKey(int index);
  static int CaptainExoCount();
  static std::vector<CaptainExoKey> AllKeys();
};

struct BodyKits {
  static BodykitKey GetBodykitKey(int index);
  static std::vector<BodykitKey> AllKeys();
};

struct Variants {
  static VariantKey GetVariantKey(int index);
  static std::vector<VariantKey> AllKeys();
};

// Every template that battles and menus read before they begin, family by family.
std::vector<std::shared_ptr<const IPrefabKey>> AllBattleKeys();

}  // namespace StaticPrefabKeys

// "Variant007": the name of item n of a family that is sold.
std::string IndexedName(const char* family, int index);

}  // namespace warfleet::data
