/*
 * Builds the lists of content keys that other code asks for by family, and turns indices into
 * names. Shop items come from fixed counts, while captains, body kits and variants are counted by
 * probing for templates from index 0 upwards. The lists found that way are kept in static
 * variables, so the templates must be available before the first call, whose result stays in use
 * until the program ends. For battles, these lists and the catalogues of the header are gathered
 * into one list of shared pointers.
 */
#include "data/content/static_prefab_keys.h"

#include <fmt/format.h>

#include "core/fetchers.h"
#include "engine/objects/templates.h"

namespace warfleet::data {

// Pads to at least three digits: 7 gives "007", while 1000 gives "1000".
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

std::vector<HullKey> Hulls::AllKeysExplicit() {
  std::vector<HullKey> keys;
  for (const Row& row : Rows()) {
    // Bosses are the sole rows to be skipped. FortressPrime stays in, although it has neither a
    // level nor a side quest.
    if (!row.unlock.isBoss) keys.push_back(row.key);
  }
  return keys;
}

std::vector<RankData> Ranks::AllRanks() {
  static constexpr const char* images[] = {
      "Rank00BoatThief",       "Rank01Wrecker",          "Rank02Saboteur",         "Rank03Pirate",
      "Rank04Recruit",         "Rank05Apprentice",       "Rank06Seabot",           "Rank07Private",
      "Rank08LanceCorporal",   "Rank09Corporal",         "Rank10Sergeant",         "Rank11StaffSergeant",
      "Rank12GunnerySergeant", "Rank13FirstSergeant",    "Rank14MasterSergeant",   "Rank15SergeantMajor",
      "Rank16WarrantOfficer",  "Rank17ChiefOfficer",     "Rank18SeniorChief",      "Rank19MasterChief",
      "Rank20Colonel",         "Rank21Lieutennant",      "Rank22ExecutiveOfficer", "Rank23Commander",
      "Rank24Captain",         "Rank25RearAdmiral",      "Rank26ViceAdmiral",      "Rank27Admiral",
      "Rank28FleetAdmiral",    "Rank29MajorAdmiral",     "Rank30Admiral3Star",     "Rank31Admiral4Star",
      "Rank32Admiral5Star",    "Rank33SupremeCommander",
  };
  std::vector<RankData> ranks;
  // The index is the rank, so the images must stay in order. Rank 7 gets "Rank07Private", "07" and
  // "Rank7", the last without a leading zero.
  for (size_t rank = 0; rank < std::size(images); ++rank)
    ranks.push_back({images[rank], fmt::format("{:02}", rank), "Rank" + std::to_string(rank)});
  ranks[2].RankNumber = "002";  // this rank has always had an additional digit
  return ranks;
}

// Returns a key for each template that exists. Two devices with the same content therefore get the same list, no matter
// what their players own.
template <class Key>
static std::vector<Key> FindKeys(const char* family) {
  std::vector<Key> keys;
  // The size of the list is also the next index to try, so the first gap ends the search: without
  // template 005, template 006 isn't found either.
  while (true) {
    const Key next(IndexedName(family, static_cast<int>(keys.size())));
    if (!Templates::Exists(PrefabFetcher::AddressOf(next))) return keys;
    keys.push_back(next);
  }
}

std::vector<CaptainExoKey> CaptainExo::AllKeys() {
  std::vector<CaptainExoKey> keys = CaptainExos::AllKeys();
  // This changes a copy, so the cached list stays whole. The result has exactly 41 keys: a longer
  // list loses its tail, and a shorter one is filled up with default-constructed keys.
  keys.resize(CaptainItems().size());
  return keys;
}

CaptainExoKey CaptainExos::GetCaptainExoKey(int index) { return CaptainExoKey(IndexedName("CaptainExo", index)); }
int CaptainExos::CaptainExoCount() { return static_cast<int>(AllKeys().size()); }
std::vector<CaptainExoKey> CaptainExos::AllKeys() {
  static const std::vector<CaptainExoKey> keys = FindKeys<CaptainExoKey>("CaptainExo");
  return keys;
}

BodykitKey BodyKits::GetBodykitKey(int index) { return BodykitKey(IndexedName("Bodykit", index)); }
std::vector<BodykitKey> BodyKits::AllKeys() {
  static const std::vector<BodykitKey> keys = FindKeys<BodykitKey>("Bodykit");
  return keys;
}

VariantKey Variants::GetVariantKey(int index) { return VariantKey(IndexedName("Variant", index)); }
std::vector<VariantKey> Variants::AllKeys() {
  static const std::vector<VariantKey> keys = FindKeys<VariantKey>("Variant");
  return keys;
}

std::vector<std::shared_ptr<const IPrefabKey>> AllBattleKeys() {
  std::vector<std::shared_ptr<const IPrefabKey>> keys;
  const auto add = [&keys](const auto& family) {
    // Copies each key into a shared object of its concrete type, so the pointers outlive the
    // temporary lists that are passed in.
    for (const auto& key : family) keys.push_back(std::make_shared<std::decay_t<decltype(key)>>(key));
  };
  add(Variants::AllKeys());
  add(Buildings::AllKeys());
  add(CaptainExos::AllKeys());
  // Includes the bosses, unlike `AllKeysExplicit`, because opponents bring them into battle.
  add(Hulls::AllKeys());
  add(BodyKits::AllKeys());
  add(ShipDeaths::AllKeys());
  add(Units::AllKeys());
  add(Projectiles::AllKeys());
  add(Explosions::AllKeys());
  add(std::vector{Effects::BuilderDrone, Effects::Splash, Effects::SmallSplash, Effects::LargeSplash});
  add(std::vector{AudioSource});
  return keys;
}

}  // namespace StaticPrefabKeys

}  // namespace warfleet::data
