// The catalogue of all templates that have a fixed key. Levels, unlocks, build orders, menus and battles refer to the
// game's content by these names.
#pragma once

#include <algorithm>
#include <limits>
#include <map>
#include <memory>
#include <string_view>
#include <vector>

#include "data/content/prefab_keys.h"

namespace warfleet::data {

// A rank that players reach with their destruction score, from boat thief to supreme commander.
struct RankData {
  // `AllRanks` fills the three strings. They write the same rank in different ways, so one can't
  // be derived from another by simple copying: rank 7 has "07" in the image and the number, but
  // "7" in the name key.
  std::string RankImage;
  std::string RankNumber;
  std::string RankNameKeyBase;
};

// What a player must do to unlock an item.
struct Unlock {
  static constexpr int never = 95;  // there is no such level

  // The first campaign level in which the item is available. The victory in the level before unlocks it.
  int level = never;
  // A quest can have the number 0, so 0 can't stand for none. An item may have both a level and a
  // side quest, and one with just a side quest keeps `never` as its level.
  int sideQuest = -1;                           // the side quest that unlocks the item; -1: none
  // This is the largest int, so adding to it would overflow. Bosses and all items other than hulls
  // keep it.
  int place = std::numeric_limits<int>::max();  // position in lists of hulls; by default at the end
  // `AllKeysExplicit` filters by this flag, but `AllKeys` and `Find` ignore it.
  bool isBoss = false;                          // only opponents have it
  // No method of the catalogue filters by this flag, so code that offers items to players has to
  // check it.
  bool isForDevelopers = false;                 // neither players nor opponents have it
};

// All keys of one kind, in the order in which they were added.
template <class TKey>
class Catalogue {
 public:
  // A key together with its unlock rule. Code that needs levels, quests or places must go through
  // the rows, because the key itself doesn't lead back to them.
  struct Row {
    TKey key;
    Unlock unlock;
  };
  // Gives read access without a copy. Take the reference again rather than keeping iterators while
  // keys are still being added, because growth can move the rows.
  static const std::vector<Row>& Rows() { return All(); }
  // Returns a new list with the keys of all rows, including bosses and developers' items.
  static std::vector<TKey> AllKeys() {
    std::vector<TKey> keys;
    for (const Row& row : All()) keys.push_back(row.key);
    return keys;
  }
  // Searches from the front and compares the whole name, including its case, with `PrefabName()`,
  // not with the C++ identifier. An unknown name gives null. The pointer leads into the list, so
  // it stays valid as long as nothing more is added.
  static const TKey* Find(std::string_view prefabName) {
    const auto row = std::ranges::find(All(), prefabName, [](const Row& each) { return each.key.PrefabName(); });
    return row == All().end() ? nullptr : &row->key;
  }

 protected:
  // Registers a key and returns it, so that one line both defines a constant and lists it. The
  // constants of a catalogue are initialised from top to bottom, which makes the order of the
  // lines the order of the rows. Duplicates aren't detected: both rows would stay, and `Find`
  // would return the first.
  static TKey Add(TKey key, const Unlock& unlock = {}) {
    All().push_back({key, unlock});
    return key;
  }
  // For kinds whose key needs just a name. A key with a category is written in braces, such as
  // {Factory, "AirFactory"}, which can't become a `const char*` and so selects the other overload.
  static TKey Add(const char* prefabName, const Unlock& unlock = {}) { return Add(TKey(prefabName), unlock); }

 private:
  // The list is a local static, so it is created by the first `Add`, however early in the
  // program's start that runs. A static data member might not be initialised yet at that point.
  // There is one list per key type, so two catalogues with the same key type would share their
  // rows.
  static std::vector<Row>& All() {
    static std::vector<Row> all;
    return all;
  }
};

namespace StaticPrefabKeys {

// Belongs to no catalogue, so `AllBattleKeys` has to add it by name.
inline const GenericKey AudioSource{"AudioSource", "UI/Sound"};

// Map the identifiers of the shop's items, such as "HECKLE007", to indices.
const std::map<std::string, int>& CaptainItems();
// The keys of these maps are in upper case, while the templates have names such as "Bodykit007".
// The index connects the two: "BODYKIT007" gives 7, and `GetBodykitKey(7)` gives the template's
// key.
const std::map<std::string, int>& HeckleItems();
// The counts behind these maps are fixed numbers and don't follow the templates. A new shop item
// needs a higher count, or its identifier won't be found here.
const std::map<std::string, int>& BodykitItems();

// Each line in these catalogues defines one item of the game: its template, and how players unlock it. The shop, the
// menus, loot, saved games and online matches all rely on these definitions.
struct Buildings : Catalogue<BuildingKey> {
  using enum BuildingCategory;
  // The fields in the second pair of braces must appear in the order in which `Unlock` declares
  // them, or the code won't compile. Level 1 has no level before it, so these items are there from
  // the start.
  static inline const BuildingKey AirFactory = Add({Factory, "AirFactory"}, {.level = 1});
  static inline const BuildingKey NavalFactory = Add({Factory, "NavalFactory"}, {.level = 1});
  // The identifier and the template's name may differ, as in the drone stations. Code uses the
  // identifier, while lookups by name need "EngineeringBay".
  static inline const BuildingKey DroneStation = Add({Factory, "EngineeringBay"}, {.level = 1});
  static inline const BuildingKey DroneStation4 = Add({Factory, "EngineeringBay4"}, {.level = 27});
  // With no level given, this one keeps level 95, which leaves the side quest as the way to get
  // it.
  static inline const BuildingKey DroneStation6 = Add({Factory, "EngineeringBay6"}, {.sideQuest = 22});
  static inline const BuildingKey DroneStation8 = Add({Factory, "EngineeringBay8"}, {.level = 31});

  static inline const BuildingKey ShieldGenerator = Add({Tactical, "ShieldGenerator"}, {.level = 2});
  static inline const BuildingKey StealthGenerator = Add({Tactical, "StealthGenerator"}, {.level = 17});
  static inline const BuildingKey SpySatelliteLauncher = Add({Tactical, "SpySatelliteLauncher"}, {.level = 18});
  static inline const BuildingKey LocalBooster = Add({Tactical, "LocalBooster"}, {.level = 9});
  static inline const BuildingKey ControlTower = Add({Tactical, "ControlTower"}, {.level = 24});
  static inline const BuildingKey GrapheneBarrier = Add({Tactical, "GrapheneBarrier"}, {.sideQuest = 11});

  static inline const BuildingKey AntiShipTurret = Add({Defence, "AntiShipTurret"}, {.level = 1});
  static inline const BuildingKey AntiAirTurret = Add({Defence, "AntiAirTurret"}, {.level = 1});
  static inline const BuildingKey Mortar = Add({Defence, "Mortar"}, {.level = 3});
  static inline const BuildingKey SamSite = Add({Defence, "SamSite"}, {.level = 5});
  static inline const BuildingKey TeslaCoil = Add({Defence, "TeslaCoil"}, {.level = 21});
  // Has two ways to be unlocked. Items with both values follow level = sideQuest + 33, here 6 + 33
  // = 39. Winning level 38 opens level 39, and level 38 has the same strategies as side quest 6 in
  // strategies.cpp. Change both values together to keep this relation.
  static inline const BuildingKey Coastguard = Add({Defence, "Coastguard"}, {.level = 39, .sideQuest = 6});
  static inline const BuildingKey FlakTurret = Add({Defence, "FlakTurret"}, {.sideQuest = 14});
  static inline const BuildingKey CIWS = Add({Defence, "CIWS"}, {.sideQuest = 10});

  static inline const BuildingKey Artillery = Add({Offence, "Artillery"}, {.level = 1});
  static inline const BuildingKey RocketLauncher = Add({Offence, "RocketLauncher"}, {.level = 20});
  static inline const BuildingKey Railgun = Add({Offence, "Railgun"}, {.level = 6});
  static inline const BuildingKey MLRS = Add({Offence, "MLRS"}, {.level = 29});
  static inline const BuildingKey GatlingMortar = Add({Offence, "GatlingMortar"}, {.level = 32});
  static inline const BuildingKey MissilePod = Add({Offence, "MissilePod"}, {.level = 36, .sideQuest = 3});
  static inline const BuildingKey IonCannon = Add({Offence, "IonCannon"}, {.level = 38, .sideQuest = 5});

  static inline const BuildingKey VuravedivLauncher = Add({Ultra, "VuravedivLauncher"}, {.level = 7});
  static inline const BuildingKey NukeLauncher = Add({Ultra, "NukeLauncher"}, {.level = 10});
  static inline const BuildingKey Ultralisk = Add({Ultra, "Ultralisk"}, {.level = 14});
  static inline const BuildingKey KamikazeSignal = Add({Ultra, "KamikazeSignal"}, {.level = 22});
  static inline const BuildingKey Broadsides = Add({Ultra, "Broadsides"}, {.level = 25});
  // Side quest 0 is the first quest and not a missing value; the matching level is 0 + 33 = 33.
  static inline const BuildingKey NovaArtillery = Add({Ultra, "NovaArtillery"}, {.level = 33, .sideQuest = 0});
  static inline const BuildingKey UltraCIWS = Add({Ultra, "UltraCIWS"}, {.sideQuest = 18});
  static inline const BuildingKey GlobeShield = Add({Ultra, "GlobeShield"}, {.sideQuest = 23});
};

struct Units : Catalogue<UnitKey> {
  using enum UnitCategory;
  static inline const UnitKey Bomber = Add({Aircraft, "Bomber"}, {.level = 1});
  static inline const UnitKey Fighter = Add({Aircraft, "Fighter"}, {.level = 12});
  static inline const UnitKey Gunship = Add({Aircraft, "Gunship"}, {.level = 5});
  static inline const UnitKey SteamCopter = Add({Aircraft, "SteamCopter"}, {.level = 28});
  // Level 41 lies one beyond the 40 levels that have strategies, so the victory in level 40
  // unlocks this unit.
  static inline const UnitKey Zedovavudo = Add({Aircraft, "Zedovavudo"}, {.level = 41, .sideQuest = 8});
  static inline const UnitKey StratBomber = Add({Aircraft, "StratBomber"}, {.sideQuest = 9});
  // Stays in `Rows()` and `AllKeys()`, and therefore also among the keys that are loaded for a
  // battle.
  static inline const UnitKey TestAircraft = Add({Aircraft, "TestAircraft"}, {.isForDevelopers = true});

  static inline const UnitKey AttackBoat = Add({Naval, "AttackBoat"}, {.level = 1});
  static inline const UnitKey AttackRIB = Add({Naval, "AttackRIB"}, {.level = 30});
  static inline const UnitKey Frigate = Add({Naval, "Frigate"}, {.level = 3});
  static inline const UnitKey Destroyer = Add({Naval, "Destroyer"}, {.level = 13});
  static inline const UnitKey SiegeDestroyer = Add({Naval, "SiegeDestroyer"}, {.sideQuest = 17});
  static inline const UnitKey ArchonBattleship = Add({Naval, "ArchonBattleship"}, {.level = 16});
  static inline const UnitKey GlassCannoneer = Add({Naval, "GlassCannoneer"}, {.sideQuest = 16});
  static inline const UnitKey GunBoat = Add({Naval, "GunBoat"}, {.sideQuest = 20});
  static inline const UnitKey RocketTurtle = Add({Naval, "RocketTurtle"}, {.sideQuest = 19});
  static inline const UnitKey FlakTurtle = Add({Naval, "FlakTurtle"}, {.sideQuest = 21});
};

// The lines are in no order that players should see. Lists of hulls are sorted by `place`, which
// runs from 1 to 18 without gaps or repeats among the hulls that aren't bosses. A new hull needs a
// free number, or the later ones must move.
struct Hulls : Catalogue<HullKey> {
  static inline const HullKey Bullshark = Add("Bullshark", {.level = 8, .place = 2});
  static inline const HullKey Eagle = Add("Eagle", {.level = 15, .place = 5});
  static inline const HullKey Hammerhead = Add("Hammerhead", {.level = 19, .place = 8});
  static inline const HullKey Longbow = Add("Longbow", {.level = 23, .place = 9});
  static inline const HullKey Megalodon = Add("Megalodon", {.level = 26, .place = 10});
  static inline const HullKey Raptor = Add("Raptor", {.level = 4, .place = 3});
  static inline const HullKey Rockjaw = Add("Rockjaw", {.level = 11, .place = 4});
  static inline const HullKey Trident = Add("Trident", {.level = 1, .place = 1});
  // Bosses have no place, so they would sort behind the other hulls in a list that includes them.
  static inline const HullKey ManOfWarBoss = Add("ManOfWarBoss", {.isBoss = true});
  static inline const HullKey HuntressBoss = Add("HuntressBoss", {.isBoss = true});
  static inline const HullKey BlackRig = Add("BlackRig", {.level = 37, .sideQuest = 4, .place = 12});
  static inline const HullKey Yeti = Add("Yeti", {.level = 40, .sideQuest = 7, .place = 17});
  static inline const HullKey Rickshaw = Add("Rickshaw", {.level = 34, .sideQuest = 1, .place = 14});
  static inline const HullKey TasDevil = Add("TasDevil", {.level = 35, .sideQuest = 2, .place = 16});
  static inline const HullKey Flea = Add("Flea", {.sideQuest = 13, .place = 6});
  static inline const HullKey Shepherd = Add("Shepherd", {.sideQuest = 15, .place = 15});
  static inline const HullKey Microlodon = Add("Microlodon", {.sideQuest = 12, .place = 11});
  static inline const HullKey Pistol = Add("Pistol", {.sideQuest = 45, .place = 13});
  static inline const HullKey Goatherd = Add("Goatherd", {.sideQuest = 45, .place = 7});
  // Without a level or a side quest, neither campaign progress nor a quest unlocks this hull. It
  // still has a place, because `AllKeysExplicit` returns it.
  static inline const HullKey FortressPrime = Add("FortressPrime", {.place = 18});

  // The keys come in the order of the lines above, not by `place`. Sorting by place needs
  // `Rows()`.
  static std::vector<HullKey> AllKeysExplicit();  // without bosses, which players can't own
};

struct Effects {
  // Not a catalogue, so there is no `AllKeys` or `Find` here. `AllBattleKeys` names the four
  // effects one by one, and a new effect must be added there too if battles need it.
  static inline const EffectKey BuilderDrone{"BuilderDrone"}, Splash{"Splash"}, SmallSplash{"SmallSplash"},
      LargeSplash{"LargeSplash"};
};

struct Explosions : Catalogue<ExplosionKey> {
  // Explosions, projectiles and ship deaths are added without an unlock rule. Their rows hold the
  // defaults, so level 95 says nothing about whether they occur in battles.
  static inline const ExplosionKey BulletImpact = Add("BulletImpact");
  static inline const ExplosionKey HighCalibreBulletImpact = Add("HighCalibreBulletImpact");
  static inline const ExplosionKey TinyBulletImpact = Add("TinyBulletImpact");
  static inline const ExplosionKey NovaShellImpact = Add("NovaShellImpact");
  static inline const ExplosionKey RocketShellImpact = Add("RocketShellImpact");
  static inline const ExplosionKey BombExplosion = Add("ExplosionBomb");
  static inline const ExplosionKey FlakExplosion = Add("ExplosionSAM");
  // The number in the identifier is a hundred times the one in the template's name, since an
  // identifier can't contain a point: 75 stands for 0.75 and 500 for 5.0.
  static inline const ExplosionKey Explosion75 = Add("Explosion0.75");
  static inline const ExplosionKey Explosion100 = Add("Explosion1.0");
  static inline const ExplosionKey Explosion150 = Add("Explosion1.5");
  static inline const ExplosionKey Explosion500 = Add("Explosion5.0");
};

struct Projectiles : Catalogue<ProjectileKey> {
  static inline const ProjectileKey Bullet = Add("Bullet");
  static inline const ProjectileKey HighCalibreBullet = Add("HighCalibreBullet");
  static inline const ProjectileKey TinyBullet = Add("TinyBullet");
  static inline const ProjectileKey FlakBullet = Add("FlakBullet");
  static inline const ProjectileKey ShellSmall = Add("ShellSmall");
  static inline const ProjectileKey ShellLarge = Add("ShellLarge");
  static inline const ProjectileKey NovaShell = Add("NovaShell");
  static inline const ProjectileKey RocketShell = Add("RocketShell");
  static inline const ProjectileKey MissileSmall = Add("MissileSmall");
  static inline const ProjectileKey MissileMedium = Add("MissileMedium");
  static inline const ProjectileKey MissileLarge = Add("MissileLarge");
  static inline const ProjectileKey MissileSmart = Add("MissileSmart");
  static inline const ProjectileKey Bomb = Add("Bomb");
  static inline const ProjectileKey StratBomb = Add("StratBomb");
  static inline const ProjectileKey Nuke = Add("Nuke");
  static inline const ProjectileKey Rocket = Add("Rocket");
  static inline const ProjectileKey RocketSmall = Add("RocketSmall");
};

// Templates that show how ships sink.
struct ShipDeaths : Catalogue<ShipDeathKey> {
  // Several names also occur in `Units`, but the key type and the list are different, so they
  // don't clash. The names needn't match a unit: `Ruvori` and `Turtle` have no namesake there.
  static inline const ShipDeathKey AttackBoat = Add("AttackBoat");
  static inline const ShipDeathKey Frigate = Add("Frigate");
  static inline const ShipDeathKey Destroyer = Add("Destroyer");
  static inline const ShipDeathKey SiegeDestroyer = Add("SiegeDestroyer");
  static inline const ShipDeathKey Ruvori = Add("Ruvori");
  static inline const ShipDeathKey AttackRIB = Add("AttackRIB");
  static inline const ShipDeathKey GlassCannoneer = Add("GlassCannoneer");
  static inline const ShipDeathKey GunBoat = Add("GunBoat");
  static inline const ShipDeathKey Turtle = Add("Turtle");
};

struct Ranks {
  // Builds a new list on each call, in which the index is the rank: 0 is the lowest and 33 the
  // highest.
  static std::vector<RankData> AllRanks();
};

// The captains of the player and of the campaign's opponents.
struct CaptainExo {
  // The numbers run from 000 to 040 and match the 41 entries of `CaptainItems`. A further captain
  // needs a constant here and a higher count there.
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

  // Starts from the captains whose templates exist and brings the list to the size of
  // `CaptainItems`, so its length can differ from `CaptainExos::CaptainExoCount()`.
  static std::vector<CaptainExoKey> AllKeys();
};

// Families of items that the shop sells.
struct CaptainExos {
  // Builds the key from the number alone. Neither the range nor the template is checked here, nor
  // in the two similar methods below.
  static CaptainExoKey GetCaptainExoKey(int index);
  // Counts the templates that were found without a gap from 000 on, not the shop's identifiers.
  static int CaptainExoCount();
  static std::vector<CaptainExoKey> AllKeys();
};

struct BodyKits {
  static BodykitKey GetBodykitKey(int index);
  // The search runs once, on the first call; later calls copy its result. Templates that appear
  // afterwards aren't noticed.
  static std::vector<BodykitKey> AllKeys();
};

struct Variants {
  static VariantKey GetVariantKey(int index);
  static std::vector<VariantKey> AllKeys();
};

// Returns the keys of the templates that are loaded before a battle begins.
std::vector<std::shared_ptr<const IPrefabKey>> AllBattleKeys();

}  // namespace StaticPrefabKeys

// Returns the name of an item that the shop sells, such as "Variant007".
std::string IndexedName(const char* family, int index);

}  // namespace warfleet::data
