#include "data/content/static_prefab_keys.h"

#include <fmt/format.h>

#include "data/model/application_model.h"
#include "data/model/data_provider.h"

namespace warfleet::data {

std::string IndexedName(const char* family, int index) { return fmt::format("{}{:03}", family, index); }

namespace StaticPrefabKeys {

static std::map<std::string, int> ItemsOf(const char* family, int count) {
  std::map<std::string, int> items;
  for (int i = 0; i < count; ++i) items[IndexedName(family, i)] = i;
  return items;
}

const std::map<std::string, int>& CaptainItems() {
  static const std::map<std::string, int> items = ItemsOf("CAPTAINEXO", 41);
  return items;
}
const std::map<std::string, int>& HeckleItems() {
  static const std::map<std::string, int> items = ItemsOf("HECKLE", 280);
  return items;
}
const std::map<std::string, int>& BodykitItems() {
  static const std::map<std::string, int> items = ItemsOf("BODYKIT", 46);
  return items;
}

std::vector<BuildingKey> Buildings::AllKeys() {
  return {AirFactory, NavalFactory, DroneStation, DroneStation4, DroneStation6, DroneStation8, ShieldGenerator,
          StealthGenerator, SpySatelliteLauncher, LocalBooster, ControlTower, GrapheneBarrier, AntiShipTurret,
          AntiAirTurret, Mortar, SamSite, TeslaCoil, Coastguard, FlakTurret, CIWS, Artillery, RocketLauncher,
          Railgun, MLRS, GatlingMortar, MissilePod, IonCannon, VuravedivLauncher, NukeLauncher, Ultralisk,
          KamikazeSignal, Broadsides, NovaArtillery, UltraCIWS, GlobeShield};
}

std::vector<UnitKey> Units::AllKeys() {
  return {Bomber, Fighter, Gunship, SteamCopter, Zedovavudo, StratBomber, TestAircraft, AttackBoat, AttackRIB,
          Frigate, Destroyer, SiegeDestroyer, ArchonBattleship, GlassCannoneer, GunBoat, RocketTurtle, FlakTurtle};
}

std::vector<HullKey> Hulls::AllKeys() {
  return {Bullshark, Eagle, Hammerhead, Longbow, Megalodon, Raptor, Rockjaw, Trident, ManOfWarBoss, HuntressBoss,
          BlackRig, Yeti, Rickshaw, TasDevil, Flea, Shepherd, Microlodon, Pistol, Goatherd, FortressPrime};
}

std::vector<HullKey> Hulls::AllKeysExplicit() {
  return {Bullshark, Eagle, Hammerhead, Longbow, Megalodon, Raptor, Rockjaw, Trident, BlackRig, Yeti, Rickshaw,
          TasDevil, Flea, Shepherd, Microlodon, Pistol, Goatherd, FortressPrime};
}

std::vector<ExplosionKey> Explosions::AllKeys() {
  return {BulletImpact, HighCalibreBulletImpact, TinyBulletImpact, NovaShellImpact, RocketShellImpact, BombExplosion,
          FlakExplosion, Explosion75, Explosion100, Explosion150, Explosion500};
}

std::vector<ProjectileKey> Projectiles::AllKeys() {
  return {Bullet, HighCalibreBullet, TinyBullet, FlakBullet, ShellSmall, ShellLarge, NovaShell, RocketShell,
          MissileSmall, MissileMedium, MissileLarge, MissileSmart, Bomb, StratBomb, Nuke, Rocket, RocketSmall};
}

std::vector<ShipDeathKey> ShipDeaths::AllKeys() {
  return {AttackBoat, Frigate, Destroyer, SiegeDestroyer, Ruvori, AttackRIB, GlassCannoneer, GunBoat, Turtle};
}

std::vector<RankData> Ranks::AllRanks() {
  static constexpr const char* images[] = {
      "Rank00BoatThief", "Rank01Wrecker", "Rank02Saboteur", "Rank03Pirate", "Rank04Recruit", "Rank05Apprentice",
      "Rank06Seabot", "Rank07Private", "Rank08LanceCorporal", "Rank09Corporal", "Rank10Sergeant",
      "Rank11StaffSergeant", "Rank12GunnerySergeant", "Rank13FirstSergeant", "Rank14MasterSergeant",
      "Rank15SergeantMajor", "Rank16WarrantOfficer", "Rank17ChiefOfficer", "Rank18SeniorChief", "Rank19MasterChief",
      "Rank20Colonel", "Rank21Lieutennant", "Rank22ExecutiveOfficer", "Rank23Commander", "Rank24Captain",
      "Rank25RearAdmiral", "Rank26ViceAdmiral", "Rank27Admiral", "Rank28FleetAdmiral", "Rank29MajorAdmiral",
      "Rank30Admiral3Star", "Rank31Admiral4Star", "Rank32Admiral5Star", "Rank33SupremeCommander",
  };
  std::vector<RankData> ranks;
  for (const std::string image : images) {
    const std::string number = image.substr(4, 2);
    ranks.push_back({image, number == "02" ? "002" : number, "Rank" + std::to_string(ranks.size())});
  }
  return ranks;
}

template <class Key>
static std::vector<Key> IndexedKeys(const char* family, int count) {
  std::vector<Key> keys;
  for (int i = 0; i < count; ++i) keys.emplace_back(IndexedName(family, i));
  return keys;
}

std::vector<CaptainExoKey> CaptainExo::AllKeys() { return IndexedKeys<CaptainExoKey>("CaptainExo", 41); }

// As many as the player's shop has records; tools have no player, and look at a new one's shop.
template <class TRecord>
static int CountRecords(std::vector<std::shared_ptr<TRecord>> GameModel::*records, std::vector<std::shared_ptr<TRecord>> (*newOnes)()) {
  if (!ApplicationModelProvider::Exists()) return static_cast<int>(newOnes().size());
  return static_cast<int>((ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel().*records).size());
}

CaptainExoKey CaptainExos::GetCaptainExoKey(int index) { return CaptainExoKey(IndexedName("CaptainExo", index)); }
int CaptainExos::CaptainExoCount() { return CountRecords(&GameModel::Captains, &ShopCatalogue::Captains); }
std::vector<CaptainExoKey> CaptainExos::AllKeys() { return IndexedKeys<CaptainExoKey>("CaptainExo", CaptainExoCount()); }

BodykitKey BodyKits::GetBodykitKey(int index) { return BodykitKey(IndexedName("Bodykit", index)); }
std::vector<BodykitKey> BodyKits::AllKeys() {
  return IndexedKeys<BodykitKey>("Bodykit", CountRecords(&GameModel::Bodykits, &ShopCatalogue::Bodykits));
}

VariantKey Variants::GetVariantKey(int index) { return VariantKey(IndexedName("Variant", index)); }
std::vector<VariantKey> Variants::AllKeys() {
  return IndexedKeys<VariantKey>("Variant", CountRecords(&GameModel::Variants, &ShopCatalogue::Variants));
}

std::vector<std::shared_ptr<const IPrefabKey>> AllBattleKeys() {
  std::vector<std::shared_ptr<const IPrefabKey>> keys;
  const auto add = [&keys](const auto& family) {
    for (const auto& key : family) keys.push_back(std::make_shared<std::decay_t<decltype(key)>>(key));
  };
  add(Variants::AllKeys());
  add(Buildings::AllKeys());
  add(CaptainExos::AllKeys());
  add(Hulls::AllKeys());
  add(BodyKits::AllKeys());
  add(ShipDeaths::AllKeys());
  add(Units::AllKeys());
  add(Projectiles::AllKeys());
  add(Explosions::AllKeys());
  add(std::vector{Effects::BuilderDrone});
  add(std::vector{AudioSource});
  return keys;
}

}  // namespace StaticPrefabKeys

}  // namespace warfleet::data
