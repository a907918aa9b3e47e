#include "data/model/save_file.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "core/collections.h"
#include "data/content/static_data.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/game_model.h"
#include "data/model/nrbf.h"
#include "data/model/shop.h"
#include "engine/files/document.h"
#include "engine/files/files.h"
#include "engine/objects/fields.h"

namespace warfleet::data {

ModelFilePathProvider::ModelFilePathProvider()
    : _path(files::SavedData() + "/" + GAME_MODEL_FILE_NAME + "." + GAME_MODEL_FILE_EXTENSION) {}

bool Serializer::DoesSavedGameExist() const { return files::Exists(_path); }

static bool HasContent(const std::string& path, const std::string& content) {
  std::error_code error;
  if (std::filesystem::file_size(path, error) != content.size()) return false;  // also if the file doesn't exist

  std::ifstream file(path, std::ios::binary);
  std::string found(content.size(), '\0');
  file.read(found.data(), static_cast<std::streamsize>(found.size()));
  return !file.fail() && found == content;
}

// Skips writing if the file already has the same content: a single click may cause several saves, and writing is slow.
void Serializer::SaveGame(const GameModel& game) const {
  const std::string content = nrbf::Write(game);
  if (!HasContent(_path, content)) files::WriteAtomically(_path, content);
}

void Serializer::DeleteSavedGame() const { std::filesystem::remove(_path); }

// Drops saved items that only a newer version of the game has, and adds items that an older saved game lacks. Throws if
// a list has a gap, which means that the file is damaged.
template <class TRecord>
static void FitToCatalogue(GameModel& game, const Goods<TRecord>& goods,
                           const std::vector<std::shared_ptr<TRecord>>& known) {
  std::vector<std::shared_ptr<TRecord>>& saved = game.*goods.catalogue;
  std::vector<std::shared_ptr<TRecord>>& outstanding = game.*goods.outstanding;
  const auto hasGap = [](const auto& records) { return Contains(records, {nullptr}); };
  if (hasGap(saved) || hasGap(outstanding)) throw std::runtime_error("a list in the saved game has a gap");

  if (saved.size() > known.size()) saved.resize(known.size());
  for (size_t i = 0; i < saved.size(); ++i) saved[i]->index = static_cast<int>(i);
  for (size_t i = saved.size(); i < known.size(); ++i) saved.push_back(known[i]);
  std::erase_if(outstanding, [&](const auto& record) { return !goods.Exists(game, record->index); });
}

static std::string ReadSavedGame(const std::string& path) {
  try {
    return ReadWholeFile(path);
  } catch (const std::exception& exception) {
    throw UnreadableFile(exception.what());
  }
}

std::shared_ptr<GameModel> Serializer::LoadGame(const Loadout& initialLoadout) const {
  const auto game = std::make_shared<GameModel>(Blank{});
  nrbf::Read(ReadSavedGame(_path), *game);
  const bool isCompatible = IsCompatible(*game);  // must be checked before the lists get their new sizes

  FitToCatalogue(*game, Shop::Captains(), ShopCatalogue::Captains());
  FitToCatalogue(*game, Shop::Heckles(), ShopCatalogue::Heckles());
  FitToCatalogue(*game, Shop::Bodykits(), ShopCatalogue::Bodykits());
  FitToCatalogue(*game, Shop::Variants(), ShopCatalogue::Variants());
  game->DropUnknownItems();
  return isCompatible ? game : MakeCompatible(*game, initialLoadout);
}

bool Serializer::IsCompatible(const GameModel& game) {
  return game.PlayerLoadout && game.PlayerLoadout->CurrentCaptain && !game.Bodykits.empty() &&
         game.PlayerLoadout->SelectedVariants && game.Variants.size() >= NUM_OF_VARIANTS &&
         game.NumOfLevelsCompleted() <= StaticData::NUM_OF_LEVELS && game.Captains.size() >= NUM_OF_CAPTAINS;
}

static void AddMissingSelections(Loadout& loadout) {
  if (!loadout.CurrentCaptain) {
    loadout.PurchaseExo("CaptainExo000");
    loadout.CurrentCaptain = CaptainExoKey("CaptainExo000");
  }
  if (!loadout.CurrentHeckles) loadout.CurrentHeckles = {0, 1, 2};
  if (!loadout.SelectedVariants) loadout.SelectedVariants.emplace();
}

// Marks the side quests whose loot the player owns as completed, because only a victory unlocks that loot.
static void AddWonSideQuests(GameModel& game) {
  using namespace StaticPrefabKeys;
  // In the order of the side quests.
  const bool hasWon[] = {
      game.IsBuildingUnlocked(Buildings::NovaArtillery),
      game.IsHullUnlocked(Hulls::Rickshaw),
      game.IsHullUnlocked(Hulls::TasDevil),
      game.IsBuildingUnlocked(Buildings::MissilePod),
      game.IsHullUnlocked(Hulls::BlackRig),
      game.IsBuildingUnlocked(Buildings::IonCannon),
      game.IsBuildingUnlocked(Buildings::Coastguard),
      game.IsHullUnlocked(Hulls::Yeti),
      game.IsUnitUnlocked(Units::Zedovavudo),
  };
  constexpr Difficulty assumedDifficulty = Difficulty::Hard;  // the loot doesn't show at which difficulty they were won
  for (int sideQuest = 0; sideQuest < static_cast<int>(std::size(hasWon)); ++sideQuest) {
    if (hasWon[sideQuest]) game.AddCompletedSideQuest({sideQuest, assumedDifficulty});
  }
}

// Marks the items that were owned in the old game as owned in the new one. Copies nothing else, such as prices.
static void CarryOverPurchases(const GameModel& oldGame, GameModel& game) {
  Shop::ForEachKind([&](const auto& goods) {
    for (const auto& record : oldGame.*goods.catalogue) {
      if (record->isOwned) goods.GiveToPlayer(game, record->index);
    }
  });
}

static void CarryOverScoresAndMoney(const GameModel& oldGame, GameModel& game) {
  game.LifetimeDestructionScore = oldGame.LifetimeDestructionScore;
  game.BestDestructionScore = oldGame.BestDestructionScore;
  game.SetBattleWinScore(oldGame.BattleWinScore());
  game.Coins = oldGame.Coins;
  game.Credits = oldGame.Credits;
  game.CoinsChange = oldGame.CoinsChange;
  game.CreditsChange = oldGame.CreditsChange;
}

static void CarryOverVictories(const GameModel& oldGame, GameModel& game) {
  game.LastBattleResult = oldGame.LastBattleResult;
  const int levels = std::min(oldGame.NumOfLevelsCompleted(), StaticData::NUM_OF_LEVELS);
  for (int i = 0; i < levels; ++i) game.AddCompletedLevel(oldGame.CompletedLevels()[i]);
  game.HasAttemptedTutorial = oldGame.HasAttemptedTutorial || levels > 0;
  AddWonSideQuests(game);
}

// Carries over what all formats have in common. Settings, hotkeys and most side quests are reset.
std::shared_ptr<GameModel> Serializer::MakeCompatible(const GameModel& oldGame, const Loadout& initialLoadout) {
  std::shared_ptr<Loadout> loadout = oldGame.PlayerLoadout;
  if (!loadout) loadout = std::make_shared<Loadout>(initialLoadout);
  AddMissingSelections(*loadout);

  const auto game = std::make_shared<GameModel>(loadout, oldGame.UnlockedHulls(), oldGame.UnlockedBuildings(),
                                                oldGame.UnlockedUnits());
  if (!oldGame.PlayerName.empty()) game->PlayerName = oldGame.PlayerName;
  CarryOverPurchases(oldGame, *game);
  CarryOverScoresAndMoney(oldGame, *game);
  CarryOverVictories(oldGame, *game);
  return game;
}

}  // namespace warfleet::data
