/*
 * Converts the player's progress between the live game, a flat record of names and numbers, and
 * JSON text. Saving builds the record from the game and then serialises it; loading parses the
 * text into a record and then applies that to an existing game. Both JSON directions walk one
 * shared field list, so they use the same key for a field. Fields absent from the text keep the
 * record's defaults, and purchases unknown to this game are skipped.
 */
#include "data/model/cloud_save.h"

#include <nlohmann/json.hpp>

#include "core/collections.h"
#include "data/model/game_model.h"
#include "data/model/shop.h"
#include "engine/base/enums.h"

namespace warfleet::data {

using Names = SaveGameModel::Names;

// Stored with each record built from a game. Loading copies the number but doesn't branch on it,
// so compatibility rests on field names staying the same and on defaults for absent fields.
static constexpr int saveVersion = 4;

// The two overloads let NamesOfKeys handle both kinds of key without knowing which one it has.
static std::string CategoryOf(const BuildingKey& key) { return NameOf(key.GetBuildingCategory()); }
static std::string CategoryOf(const UnitKey& key) { return NameOf(key.GetUnitCategory()); }

// The map sorts by name, so the order of the keys isn't kept. A repeated name throws, because the
// map could hold only one of the two entries.
template <class TKey>
static Names NamesOfKeys(const std::vector<TKey>& keys) {
  Names names;
  for (const TKey& key : keys) {
    const bool isNew = names.emplace(key.PrefabName(), CategoryOf(key)).second;
    if (!isNew) throw std::invalid_argument(key.PrefabName() + " appears twice");
  }
  return names;
}

// A category with an empty list still gets an entry. Duplicates are checked within one category
// only, so the same item may appear under two categories.
template <class TCategory, class TKey>
static std::map<std::string, Names> NamesOfLimits(const std::map<TCategory, std::vector<TKey>>& limits) {
  std::map<std::string, Names> names;
  for (const auto& [category, keys] : limits) names[NameOf(category)] = NamesOfKeys(keys);
  return names;
}

// Stores the difficulty as its enum number. A repeated level throws, so that no choice between two
// difficulties is made silently.
static std::map<int, int> Completed(const std::vector<CompletedLevel>& levels) {
  std::map<int, int> completed;
  for (const CompletedLevel& level : levels) {
    const bool isNew = completed.emplace(level.LevelNum, static_cast<int>(level.HardestDifficulty)).second;
    if (!isNew) {
      throw std::invalid_argument("level " + std::to_string(level.LevelNum) +
                                  " appears twice among the completed levels");
    }
  }
  return completed;
}

// Keeps the first occurrence of each index in its original order: {4, 2, 4} becomes {4, 2}.
// Repeated purchases are thus tolerated, whereas repeated unlocks or levels throw.
static std::vector<int> Distinct(const std::vector<int>& indices) {
  std::vector<int> distinct;
  for (const int index : indices) {
    if (!Contains(distinct, index)) distinct.push_back(index);
  }
  return distinct;
}

// Takes a snapshot, so later changes to the game don't reach the record. The game must already
// have a loadout, because the body dereferences it.
SaveGameModel::SaveGameModel(const GameModel& game)
    : _saveVersion(saveVersion),
      _lifetimeDestructionScore(game.LifetimeDestructionScore),
      _battleWinScore(game.BattleWinScore()),
      _playerName(game.PlayerName),
      _levelsCompleted(Completed(game.CompletedLevels())),
      _sideQuestsCompleted(Completed(game.CompletedSideQuests())),
      _unlockedBuildings(NamesOfKeys(game.UnlockedBuildings())),
      _unlockedUnits(NamesOfKeys(game.UnlockedUnits())),
      _purchasedExos(Distinct(game.GetExos())),
      _purchasedHeckles(Distinct(game.GetHeckles())),
      _purchasedBodykits(Distinct(game.GetBodykits())),
      _purchasedVariants(Distinct(game.GetVariants())),
      _hasAttemptedTutorial(game.HasAttemptedTutorial),
      _isDoneMigration(game.IsDoneMigration) {
  for (const HullKey& hull : game.UnlockedHulls()) _unlockedHulls.push_back(hull.PrefabName());

  const Loadout& loadout = *game.PlayerLoadout;
  _currentHullKey = loadout.Hull.PrefabName();
  _currentBuildings = NamesOfKeys(loadout.GetAllBuildings());
  _currentUnits = NamesOfKeys(loadout.GetAllUnits());
  _currentHeckles = loadout.CurrentHeckles;
  // Without a captain the name stays empty, and CreateLoadout later replaces an empty name with
  // the default captain.
  if (loadout.CurrentCaptain) _currentCaptain = loadout.CurrentCaptain->PrefabName();
  _buildLimits = NamesOfLimits(loadout.GetBuildLimits());
  _unitLimits = NamesOfLimits(loadout.GetUnitLimits());
  _currentBodykit = loadout.SelectedBodykit;
  // No selection and an empty selection are stored alike, so after loading the loadout holds an
  // empty list in both cases.
  _selectedVariants = loadout.SelectedVariants.value_or(std::vector<int>());
}

// Returns the first category if this version of the game doesn't know the name.
template <class TCategory>
static TCategory ParseCategory(const std::string& name) {
  int64_t number = 0;
  EnumNumber(NamesOf(TCategory{}), name, number);
  return static_cast<TCategory>(number);
}

// TCategory appears in no parameter, so callers must name it. The keys come back sorted by name.
template <class TKey, class TCategory>
static std::vector<TKey> KeysOf(const Names& names) {
  std::vector<TKey> keys;
  for (const auto& [name, category] : names) keys.emplace_back(ParseCategory<TCategory>(category), name);
  return keys;
}

template <class TKey, class TCategory>
static std::map<TCategory, std::vector<TKey>> LimitsOf(const std::map<std::string, Names>& names) {
  std::map<TCategory, std::vector<TKey>> limits;
  for (const auto& [category, items] : names)
    limits[ParseCategory<TCategory>(category)] = KeysOf<TKey, TCategory>(items);
  return limits;
}

// Makes the player own exactly the wanted items, except those that only a newer version knows. Does nothing if `wanted`
// is missing. `owned` must be a copy, because the game's own list changes meanwhile.
template <class TRecord>
static void SetPurchases(GameModel& game, const Goods<TRecord>& goods, std::vector<int> owned,
                         const std::optional<std::vector<int>>& wanted) {
  if (!wanted) return;
  // With owned {1, 2} and wanted {2, 5}, this loop gives 5, the next one takes 1 away, and 2 is
  // left untouched. An empty wanted list takes everything away, unlike a missing one.
  for (const int index : *wanted) {
    if (goods.Exists(game, index) && !Contains(owned, index)) goods.GiveToPlayer(game, index);
  }
  for (const int index : owned) {
    if (!Contains(*wanted, index)) goods.TakeFromPlayer(game, index);
  }
}

static void SetAllPurchases(GameModel& game, const SaveGameModel& save) {
  SetPurchases(game, Shop::Captains(), game.GetExos(), save._purchasedExos);
  SetPurchases(game, Shop::Heckles(), game.GetHeckles(), save._purchasedHeckles);
  SetPurchases(game, Shop::Bodykits(), game.GetBodykits(), save._purchasedBodykits);
  SetPurchases(game, Shop::Variants(), game.GetVariants(), save._purchasedVariants);
}

// Only adds: levels and unlocks that the game already has are not removed, even if the save lacks
// them. Purchases, by contrast, are also taken away.
static void AddProgress(GameModel& game, const SaveGameModel& save) {
  for (const auto& [level, difficulty] : save._levelsCompleted)
    game.AddCompletedLevel({level, static_cast<Difficulty>(difficulty)});
  for (const auto& [id, difficulty] : save._sideQuestsCompleted)
    game.AddCompletedSideQuest({id, static_cast<Difficulty>(difficulty)});

  for (const std::string& hull : save._unlockedHulls) game.AddUnlockedHull(HullKey(hull));
  for (const BuildingKey& key : KeysOf<BuildingKey, BuildingCategory>(save._unlockedBuildings))
    game.AddUnlockedBuilding(key);
  for (const UnitKey& key : KeysOf<UnitKey, UnitCategory>(save._unlockedUnits)) game.AddUnlockedUnit(key);
}

// Builds a new loadout without changing the game, which is read only to check the bodykit.
static std::shared_ptr<Loadout> CreateLoadout(const GameModel& game, const SaveGameModel& save) {
  const auto loadout = std::make_shared<Loadout>(
      HullKey(save._currentHullKey), KeysOf<BuildingKey, BuildingCategory>(save._currentBuildings),
      KeysOf<UnitKey, UnitCategory>(save._currentUnits), LimitsOf<BuildingKey, BuildingCategory>(save._buildLimits),
      LimitsOf<UnitKey, UnitCategory>(save._unitLimits));
  loadout->OnDeserializedMethod();  // adds lists for the categories that the save leaves out

  loadout->SelectedVariants = save._selectedVariants;
  const int bodykit = save._currentBodykit;
  // Must be tested before the lookup below. With 12 bodykits, -1 (the default for none) and 12 are
  // rejected, while 11 goes on to the ownership check.
  const bool isKnown = bodykit >= 0 && bodykit < static_cast<int>(game.Bodykits.size());
  const bool isOwned = isKnown && game.Bodykits[bodykit]->isOwned;
  if (isOwned) loadout->SelectedBodykit = bodykit;
  // A save without heckles leaves the loadout's own choice in place.
  if (save._currentHeckles) loadout->CurrentHeckles = save._currentHeckles;
  loadout->CurrentCaptain = CaptainExoKey(save._currentCaptain.empty() ? "CaptainExo000" : save._currentCaptain);
  return loadout;
}

// If the save has no selected heckles, the loadout has picked some at random, which the player may not own yet.
static void GiveSelectedHeckles(GameModel& game, const Loadout& loadout) {
  // Runs before the loadout is put into the game, so an index outside the catalogue throws while
  // the old loadout is still in place.
  for (const int heckle : *loadout.CurrentHeckles) game.Heckles.at(heckle)->isOwned = true;
}

void SaveGameModel::AssignSaveToGameModel(GameModel& game) const {
  game.LifetimeDestructionScore = _lifetimeDestructionScore;
  game.SetBattleWinScore(_battleWinScore);
  if (game.PlayerName == DefaultPlayerName) game.PlayerName = _playerName;  // keeps a name chosen on this device
  game.IsDoneMigration = _isDoneMigration;

  // Purchases come first because CreateLoadout accepts the saved bodykit only if the player owns
  // it.
  SetAllPurchases(game, *this);
  AddProgress(game, *this);
  const std::shared_ptr<Loadout> loadout = CreateLoadout(game, *this);
  GiveSelectedHeckles(game, *loadout);
  game.PlayerLoadout = loadout;
  // A win in level 1 counts as having attempted the tutorial, even if the save's flag is absent or
  // false.
  const bool hasWonFirstLevel = _levelsCompleted.contains(1);
  game.HasAttemptedTutorial = hasWonFirstLevel || _hasAttemptedTutorial;
}

// Calls `call` with the name and value of each field of the model.
template <class TModel, class Call>
static void WalkFields(TModel& model, Call call) {
  // The model is const when writing and mutable when reading. A new field must be added here to be
  // stored at all, and changing one of these strings makes existing saves look as if they lacked
  // that field.
  call("_saveVersion", model._saveVersion);
  call("_lifetimeDestructionScore", model._lifetimeDestructionScore);
  call("_battleWinScore", model._battleWinScore);
  call("_playerName", model._playerName);
  call("_currentHullKey", model._currentHullKey);
  call("_currentBuildings", model._currentBuildings);
  call("_currentUnits", model._currentUnits);
  call("_currentHeckles", model._currentHeckles);
  call("_currentCaptain", model._currentCaptain);
  call("_buildLimits", model._buildLimits);
  call("_unitLimits", model._unitLimits);
  call("_currentBodykit", model._currentBodykit);
  call("_selectedVariants", model._selectedVariants);
  call("_levelsCompleted", model._levelsCompleted);
  call("_sideQuestsCompleted", model._sideQuestsCompleted);
  call("_unlockedHulls", model._unlockedHulls);
  call("_unlockedBuildings", model._unlockedBuildings);
  call("_unlockedUnits", model._unlockedUnits);
  call("_purchasedExos", model._purchasedExos);
  call("_purchasedHeckles", model._purchasedHeckles);
  call("_purchasedBodykits", model._purchasedBodykits);
  call("_purchasedVariants", model._purchasedVariants);
  call("_hasAttemptedTutorial", model._hasAttemptedTutorial);
  call("_isDoneMigration", model._isDoneMigration);
}

// JSON objects only have strings as keys, so integer keys are converted.
template <class T>
static nlohmann::json ToJson(const T& value) {
  return value;
}
// A missing list becomes null, which loading skips, so it stays distinct from an empty list.
// SetPurchases depends on that difference.
static nlohmann::json ToJson(const std::optional<std::vector<int>>& value) {
  return value ? nlohmann::json(*value) : nlohmann::json();
}
// {3: 2} becomes {"3": 2}. Starting from an explicit object makes an empty map {} instead of null.
static nlohmann::json ToJson(const std::map<int, int>& value) {
  nlohmann::json object = nlohmann::json::object();
  for (const auto& [key, number] : value) object[std::to_string(key)] = number;
  return object;
}

// Throws if the JSON value has an incompatible type, such as text where a number is expected.
template <class T>
static void FromJson(const nlohmann::json& json, T& value) {
  value = json.get<T>();
}
static void FromJson(const nlohmann::json& json, std::optional<std::vector<int>>& value) {
  value = json.get<std::vector<int>>();
}
// Reverses the conversion of keys to text. A key that doesn't start with a number makes std::stoi
// throw.
static void FromJson(const nlohmann::json& json, std::map<int, int>& value) {
  for (const auto& [key, number] : json.items()) value[std::stoi(key)] = number.get<int>();
}

std::string SerializeGameModel(const SaveGameModel& gameModel) {
  nlohmann::json json;
  // The static type of each field selects the ToJson overload. The later dump throws if a string,
  // such as the player's name, isn't valid UTF-8.
  WalkFields(gameModel, [&](const char* name, const auto& value) { json[name] = ToJson(value); });
  return json.dump();
}

// Throws if the text isn't valid JSON. Names that WalkFields doesn't list are ignored, so a save
// with additional fields still loads.
SaveGameModel DeserializeGameModel(std::string_view gameModelJSON) {
  const nlohmann::json json = nlohmann::json::parse(gameModelJSON);
  SaveGameModel gameModel;
  WalkFields(gameModel, [&](const char* name, auto& value) {
    const auto found = json.find(name);
    // Null is treated like an absent field, so the default stays.
    if (found != json.end() && !found->is_null()) FromJson(*found, value);
  });
  return gameModel;
}

}  // namespace warfleet::data
