/*
 * Checks the string tables against the catalogue of prefab keys, so that a new item without its
 * texts, or with a name already taken, fails here. NameKeys turns catalogue keys into table keys,
 * which the tests then look up. Names must be distinct in each available language, but
 * completeness is asked of English alone.
 */
#include <gtest/gtest.h>

#include "core/string_tables.h"
#include "data/content/static_prefab_keys.h"

namespace warfleet {
namespace {

using namespace data::StaticPrefabKeys;

// A key with the prefab name Trident, the folder "Cruisers/" and the end "Name" give
// "Cruisers/TridentName".
template <class Key>
std::vector<std::string> NameKeys(const std::string& folder, const std::vector<Key>& keys, const std::string& end) {
  std::vector<std::string> names;
  for (const Key& key : keys) names.push_back(folder + key.PrefabName() + end);
  return names;
}

// Menus look items up by their displayed names, so no two of a kind may share a name in any language.
TEST(TextsTest, ThingsOfAKindHaveNamesOfTheirOwn) {
  for (const Locale& locale : Locales::Available()) {
    const LocTable common(locale, "Common");
    for (const std::vector<std::string>& kind :
         {NameKeys("Cruisers/", Hulls::AllKeys(), "Name"),
          NameKeys("Buildables/Buildings/", Buildings::AllKeys(), "Name"),
          NameKeys("Buildables/Units/", Units::AllKeys(), "Name"), NameKeys("", CaptainExos::AllKeys(), "")}) {
      std::map<std::string, std::string> taken;
      for (const std::string& key : kind) {
        // On a duplicate, emplace keeps the earlier entry, so other still holds the first key for
        // the message.
        const auto [other, isNew] = taken.emplace(common.GetString(key), key);
        EXPECT_TRUE(isNew) << locale.name << ": " << key << " and " << other->second << " are both \"" << other->first
                           << '"';
      }
    }
  }
}

TEST(TextsTest, TheFirstStartIsInTheDevicesLanguage) {
  // A region after the language makes no difference, and a language without a locale, such as tlh,
  // gets English.
  for (const auto& [device, name] :
       {std::pair{"ar", "Arabic"}, {"ar_EG", "Arabic"}, {"en-GB", "English"}, {"tlh", "English"}})
    EXPECT_EQ(name, Locales::ForDevice(device).name) << device;
}

TEST(TextsTest, EnglishNamesAndDescribesAllThatCanBeOwned) {
  const Locale& english = Locales::Available().front();
  const LocTable common(english, "Common");
  const LocTable heckles(english, "Heckles");
  const auto expect = [](const LocTable& table, const std::vector<std::string>& keys) {
    // Looks at the entries themselves, since GetString answers a missing key with a text too.
    for (const std::string& key : keys) EXPECT_TRUE(table.Entries().contains(key)) << key;
  };
  for (const char* end : {"Name", "Description"}) {
    expect(common, NameKeys("Cruisers/", Hulls::AllKeys(), end));
    expect(common, NameKeys("Buildables/Buildings/", Buildings::AllKeys(), end));
    expect(common, NameKeys("Buildables/Units/", Units::AllKeys(), end));
  }
  std::vector<std::string> keys;
  for (int i = 0; i < CaptainExos::CaptainExoCount(); ++i) {
    keys.insert(keys.end(), {data::IndexedName("CaptainExo", i), data::IndexedName("CaptainDescription", i)});
  }
  for (const auto& kit : BodyKits::AllKeys()) {
    // substr(7) drops as many letters as "Bodykit" has: Bodykit012 would give
    // BodykitDescription012.
    keys.insert(keys.end(), {kit.PrefabName(), "BodykitDescription" + kit.PrefabName().substr(7)});
  }
  for (const data::RankData& rank : Ranks::AllRanks()) keys.push_back(rank.RankNameKeyBase);
  expect(common, keys);
  keys.clear();
  for (const auto& [name, index] : HeckleItems()) keys.push_back(data::IndexedName("Heckle", index));
  expect(heckles, keys);
}

}  // namespace
}  // namespace warfleet
