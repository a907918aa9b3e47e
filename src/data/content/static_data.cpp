#include "data/content/static_data.h"

#include "data/content/static_prefab_keys.h"
#include "data/model/game_model.h"

namespace warfleet::data {

// All that there is, and when it is first available: in which level, and for winning which side quest.
template <class TKey>
struct Unlock {
  const TKey& key;
  int level;
  int sideQuest = -1;
};
template <class TKey>
using UnlockTable = std::vector<Unlock<TKey>>;

static constexpr int none = -1;   // not in that table at all
static constexpr int never = 95;  // there is no such level

static const UnlockTable<BuildingKey>& BuildingUnlocks() {
  using K = StaticPrefabKeys::Buildings;
  static const UnlockTable<BuildingKey> table{
      {K::AirFactory, 1},
      {K::NavalFactory, 1},
      {K::DroneStation, 1},
      {K::DroneStation4, 27},
      {K::DroneStation6, never, 22},
      {K::DroneStation8, 31},
      {K::ShieldGenerator, 2},
      {K::StealthGenerator, 17},
      {K::SpySatelliteLauncher, 18},
      {K::LocalBooster, 9},
      {K::ControlTower, 24},
      {K::GrapheneBarrier, never, 11},
      {K::AntiShipTurret, 1},
      {K::AntiAirTurret, 1},
      {K::Mortar, 3},
      {K::SamSite, 5},
      {K::TeslaCoil, 21},
      {K::Coastguard, 39, 6},
      {K::FlakTurret, never, 14},
      {K::CIWS, never, 10},
      {K::Artillery, 1},
      {K::RocketLauncher, 20},
      {K::Railgun, 6},
      {K::MLRS, 29},
      {K::GatlingMortar, 32},
      {K::MissilePod, 36, 3},
      {K::IonCannon, 38, 5},
      {K::VuravedivLauncher, 7},
      {K::NukeLauncher, 10},
      {K::Ultralisk, 14},
      {K::KamikazeSignal, 22},
      {K::Broadsides, 25},
      {K::NovaArtillery, 33, 0},
      {K::UltraCIWS, never, 18},
      {K::GlobeShield, never, 23},
  };
  return table;
}

static const UnlockTable<UnitKey>& UnitUnlocks() {
  using K = StaticPrefabKeys::Units;
  static const UnlockTable<UnitKey> table{
      {K::Bomber, 1},
      {K::Fighter, 12},
      {K::Gunship, 5},
      {K::SteamCopter, 28},
      {K::Zedovavudo, 41, 8},
      {K::StratBomber, never, 9},
      {K::TestAircraft, none},  // only for developers
      {K::AttackBoat, 1},
      {K::AttackRIB, 30},
      {K::Frigate, 3},
      {K::Destroyer, 13},
      {K::SiegeDestroyer, never, 17},
      {K::ArchonBattleship, 16},
      {K::GlassCannoneer, never, 16},
      {K::GunBoat, never, 20},
      {K::RocketTurtle, never, 19},
      {K::FlakTurtle, never, 21},
  };
  return table;
}

static const UnlockTable<HullKey>& HullUnlocks() {
  using K = StaticPrefabKeys::Hulls;
  static const UnlockTable<HullKey> table{
      {K::Trident, 1},           {K::Raptor, 4},          {K::Bullshark, 8},
      {K::Rockjaw, 11},          {K::Eagle, 15},          {K::Hammerhead, 19},
      {K::Longbow, 23},          {K::Megalodon, 26},      {K::Rickshaw, 34, 1},
      {K::TasDevil, 35, 2},      {K::BlackRig, 37, 4},    {K::Yeti, 40, 7},
      {K::Microlodon, none, 12}, {K::Flea, none, 13},     {K::Shepherd, none, 15},
      {K::Pistol, none, 45},     {K::Goatherd, none, 45},
  };
  return table;
}

template <class TKey>
static int Lookup(const UnlockTable<TKey>& table, int Unlock<TKey>::* number, const TKey& key) {
  for (const Unlock<TKey>& unlock : table) {
    if (unlock.key == key && unlock.*number != none) return unlock.*number;
  }
  throw std::out_of_range("nothing unlocks " + key.ToString());
}

template <class TKey>
static std::vector<TKey> UnlockedBy(const UnlockTable<TKey>& table, int Unlock<TKey>::* number, int wanted) {
  std::vector<TKey> keys;
  for (const Unlock<TKey>& unlock : table) {
    if (unlock.*number == wanted && wanted != none) keys.push_back(unlock.key);
  }
  return keys;
}

int StaticData::BuildingUnlockLevel(const BuildingKey& key) const {
  return Lookup(BuildingUnlocks(), &Unlock<BuildingKey>::level, key);
}
int StaticData::UnitUnlockLevel(const UnitKey& key) const {
  return Lookup(UnitUnlocks(), &Unlock<UnitKey>::level, key);
}
int StaticData::BuildingSideQuest(const BuildingKey& key) const {
  return Lookup(BuildingUnlocks(), &Unlock<BuildingKey>::sideQuest, key);
}
int StaticData::UnitUnlockSideQuest(const UnitKey& key) const {
  return Lookup(UnitUnlocks(), &Unlock<UnitKey>::sideQuest, key);
}

std::vector<BuildingKey> StaticData::GetBuildingsUnlockedInLevel(int level) const {
  return UnlockedBy(BuildingUnlocks(), &Unlock<BuildingKey>::level, level);
}
std::vector<UnitKey> StaticData::GetUnitsUnlockedInLevel(int level) const {
  return UnlockedBy(UnitUnlocks(), &Unlock<UnitKey>::level, level);
}
std::vector<HullKey> StaticData::GetHullsUnlockedInLevel(int level) const {
  return UnlockedBy(HullUnlocks(), &Unlock<HullKey>::level, level);
}
std::vector<BuildingKey> StaticData::GetBuildingsUnlockedInSideQuest(int sideQuest) const {
  return UnlockedBy(BuildingUnlocks(), &Unlock<BuildingKey>::sideQuest, sideQuest);
}
std::vector<UnitKey> StaticData::GetUnitsUnlockedInSideQuest(int sideQuest) const {
  return UnlockedBy(UnitUnlocks(), &Unlock<UnitKey>::sideQuest, sideQuest);
}
std::vector<HullKey> StaticData::GetHullsUnlockedInSideQuest(int sideQuest) const {
  return UnlockedBy(HullUnlocks(), &Unlock<HullKey>::sideQuest, sideQuest);
}

Loot StaticData::GetLevelLoot(int levelCompleted) const {
  const int level = levelCompleted + 1;
  return Loot(GetHullsUnlockedInLevel(level), GetUnitsUnlockedInLevel(level), GetBuildingsUnlockedInLevel(level));
}

Loot StaticData::GetSideQuestLoot(int sideQuestID) const {
  return Loot(GetHullsUnlockedInSideQuest(sideQuestID), GetUnitsUnlockedInSideQuest(sideQuestID),
              GetBuildingsUnlockedInSideQuest(sideQuestID));
}

static std::vector<HullKey> AllHullKeys() {
  using K = StaticPrefabKeys::Hulls;
  return {K::Trident,  K::Bullshark,  K::Raptor,   K::Rockjaw,   K::Eagle,      K::Flea,
          K::Goatherd, K::Hammerhead, K::Longbow,  K::Megalodon, K::Microlodon, K::BlackRig,
          K::Pistol,   K::Rickshaw,   K::Shepherd, K::TasDevil,  K::Yeti,       K::FortressPrime};
}

template <class TKey>
static std::vector<TKey> KeysOf(const UnlockTable<TKey>& table) {
  std::vector<TKey> keys;
  for (const Unlock<TKey>& row : table) keys.push_back(row.key);
  return keys;
}

std::vector<BuildingKey> StaticPrefabKeys::Buildings::AllKeys() { return KeysOf(BuildingUnlocks()); }
std::vector<UnitKey> StaticPrefabKeys::Units::AllKeys() { return KeysOf(UnitUnlocks()); }

static std::vector<UnitKey> AllUnitKeys() {
  std::vector<UnitKey> keys = StaticPrefabKeys::Units::AllKeys();
  std::erase(keys, StaticPrefabKeys::Units::TestAircraft);
  return keys;
}

StaticData::StaticData()
    : _hullKeys(AllHullKeys()),
      _buildingKeys(StaticPrefabKeys::Buildings::AllKeys()),
      _unitKeys(AllUnitKeys()),
      _aiBannedUltraKeys{StaticPrefabKeys::Buildings::KamikazeSignal, StaticPrefabKeys::Buildings::Ultralisk},
      _levels(CreateLevels()),
      _sideQuests(CreateSideQuests()),
      _pvpLevels(CreatePvPLevels()),
      _initialGameModel(CreateInitialGameModel()) {}

// A Trident with what level 1 offers, all of it in the build menu, and the three heckles that chance has dealt.
std::shared_ptr<GameModel> StaticData::CreateInitialGameModel() const {
  const HullKey& hull = StaticPrefabKeys::Hulls::Trident;
  const std::vector<BuildingKey> buildings = GetBuildingsUnlockedInLevel(1);
  const std::vector<UnitKey> units = GetUnitsUnlockedInLevel(1);
  const auto loadout = std::make_shared<Loadout>(hull, buildings, units, Loadout::BuildLimits(), Loadout::UnitLimits());
  loadout->Create_buildsAnd_units();

  const auto gameModel =
      std::make_shared<GameModel>(false, false, 0, 0, loadout, std::nullopt, std::vector{hull}, buildings, units);
  for (const int heckle : *loadout->CurrentHeckles) {
    gameModel->Heckles[heckle]->isOwned = true;
    gameModel->AddHeckle(heckle);
  }
  return gameModel;
}

}  // namespace warfleet::data
