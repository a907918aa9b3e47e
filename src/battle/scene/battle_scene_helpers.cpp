/*
 * Turns the application model's current selection into what a battle needs: rules for both sides,
 * a place, and a computer opponent. CreateHelper picks a subclass by mode. Rules then assembles
 * the sides through virtual getters, so a mode can replace a hull, difficulty or build speed
 * without repeating the assembly. CreateAI comes later, because it takes its scene and factories
 * from the finished battle. The helpers hold references to the model, the prefab fetcher and the
 * story strings, which must therefore outlive them.
 */
#include "battle/scene/battle_scene_helpers.h"

#include "battle/ai/ai_manager.h"
#include "battle/battle.h"
#include "battle/buildables/build_speed.h"
#include "battle/factories.h"
#include "core/fetchers.h"
#include "data/content/static_prefab_keys.h"
#include "data/content/tempos.h"
#include "data/content/trash_talk.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "data/model/loadout.h"
#include "data/model/settings.h"
#include "engine/objects/scene.h"

namespace warfleet::battle {

// Both conditions must hold, and the cutoff is inclusive: level 3 still shows hints, level 4 does
// not. Side quests and coin battles inherit this check, so BattleLevel decides for them as well.
bool BattleSceneHelper::ShowInGameHints() const {
  constexpr int inGameHintsCutoff = 3;
  return _appModel.GetDataProvider().GetSettingsManager().ShowInGameHints() &&
         _appModel.BattleLevel() <= inGameHintsCutoff;
}

data::HullKey BattleSceneHelper::PlayerCruiser() const {
  return _appModel.GetDataProvider().GetGameModel().PlayerLoadout->Hull;
}

data::HullKey BattleSceneHelper::EnemyCruiser() const {
  return _appModel.GetDataProvider().GetLevel(_appModel.BattleLevel()).Hull;
}

// The level's number serves twice, as the number of the place and as its background. Coin battles
// and the tutorial inherit this, so they take place at the current battle level.
BattlePlace BattleSceneHelper::GetPlace() const {
  const data::Level& level = _appModel.GetDataProvider().GetLevel(_appModel.BattleLevel());
  return {.number = level.Num,
          .music = level.MusicKeys,
          .sky = level.SkyMaterialName,
          .captain = level.Captains,
          .enemyName = EnemyName(level.Num, /*isSideQuest=*/false),
          .background = level.Num};
}

// This is a reference to the game model's own loadout, so a change made through it reaches the
// model.
data::Loadout& BattleSceneHelper::GetPlayerLoadout() const {
  return *_appModel.GetDataProvider().GetGameModel().PlayerLoadout;
}

Difficulty BattleSceneHelper::FindDifficulty() const {
  return _appModel.GetDataProvider().GetSettingsManager().AIDifficulty();
}

// The final false marks the number as a campaign level. SideQuestHelper passes its quest ID with
// true instead.
float BattleSceneHelper::EnemyBuildSpeed() const {
  return BuildSpeedCalculator::FindIncrementalAICruiserBuildSpeed(FindDifficulty(), _appModel.BattleLevel(), false);
}

std::string BattleSceneHelper::EnemyName(int number, bool isSideQuest) const {
  // Calling await_resume directly keeps this an ordinary function that GetPlace can use in an
  // initialiser. It does not wait, so the task must already be finished when GetTrashTalkAsync
  // returns it.
  return data::TrashTalkProvider(_prefabFetcher, _storyStrings)
      .GetTrashTalkAsync(number, isSideQuest)
      .await_resume()
      ->EnemyName;
}

SideSetup SetupOf(const data::Loadout& loadout, IPrefabFetcher& prefabFetcher) {
  SideSetup side{.isPerson = true,
                 .hull = loadout.Hull,
                 .bodykit = loadout.SelectedBodykit,
                 .buildSpeedMultiplier = BuildSpeedCalculator::PlayerBuildSpeed};

  // Generic, because building keys and unit keys have different types. Of 7 keys in a category,
  // min(7, 5) keeps the first 5; of 3 keys it keeps all 3, and an empty category adds nothing. The
  // order within a category is preserved.
  const auto addWhatFitsIntoMenu = [](auto& buildables, const auto& keysByCategory) {
    for (const auto& [category, keys] : keysByCategory) {
      const size_t count = std::min<size_t>(keys.size(), MaxPerCategory);
      buildables.insert(buildables.end(), keys.begin(), keys.begin() + count);
    }
  };
  addWhatFitsIntoMenu(side.buildings, loadout.GetBuildLimits());
  addWhatFitsIntoMenu(side.units, loadout.GetUnitLimits());

  // Variants are stored for all static keys, not just for those that fitted into the menu.
  // Buildings and units share one map by prefab name, so a name used by both would end up with the
  // unit's variant.
  for (const data::BuildingKey& key : data::StaticPrefabKeys::Buildings::AllKeys()) {
    side.variants[key.PrefabName()] = loadout.GetSelectedBuildingVariantIndex(prefabFetcher, key.PrefabName());
  }
  for (const data::UnitKey& key : data::StaticPrefabKeys::Units::AllKeys()) {
    side.variants[key.PrefabName()] = loadout.GetSelectedUnitVariantIndex(prefabFetcher, key.PrefabName());
  }
  return side;
}

SideSetup BattleSceneHelper::PlayerSide() const {
  SideSetup side = SetupOf(GetPlayerLoadout(), _prefabFetcher);
  // This can differ from the loadout's hull, because both getters are virtual. SkirmishHelper
  // replaces the hull but not the loadout; TutorialHelper replaces the loadout but not the hull.
  // The comparison must come before side.hull is overwritten, or the mismatch would go unnoticed
  // and the bodykit would stay.
  const data::HullKey hull = PlayerCruiser();
  if (hull != side.hull) side.bodykit = -1;  // a bodykit only fits the hull that it was chosen for
  side.hull = hull;
  return side;
}

SideSetup BattleSceneHelper::EnemySide() const {
  const bool isCoinBattle = _appModel.Mode == GameMode::CoinBattle;
  // Coin battles give the opponent the bodykit stored in the game model; elsewhere -1 stands for
  // no bodykit. The menu contents and variants keep their defaults, since SetupOf fills them for
  // the player alone.
  const int bodykit = isCoinBattle ? _appModel.GetDataProvider().GetGameModel().ID_Bodykit_AIbot : -1;
  return {.hull = EnemyCruiser(), .bodykit = bodykit, .buildSpeedMultiplier = EnemyBuildSpeed()};
}

// Makes the sides faster, slower, weaker or stronger, as the mode and the level require.
static void Balance(BattleRules& rules) {
  constexpr float healthInTutorial = 0.4f;  // low enough for one gun to sink the cruiser while the player only watches
  SideSetup& player = rules.Of(Faction::Blues);
  SideSetup& enemy = rules.Of(Faction::Reds);
  // Skirmish and coin battle reach the default case and keep the tempo and health that their sides
  // already have.
  switch (rules.mode) {
    case GameMode::Campaign: {
      // The head start depends on level and difficulty and affects both sides: the player's tempo
      // and the enemy's health. The enemy's tempo comes from the level alone.
      const data::HeadStart headStart = data::HeadStartIn(rules.level, rules.difficulty);
      player.tempo = headStart.playersTempo;
      enemy.tempo = data::TempoOf(rules.level, /*isSideQuest=*/false);
      enemy.healthMultiplier = headStart.opponentsHealth;
      break;
    }
    case GameMode::SideQuest: enemy.tempo = data::TempoOf(rules.sideQuest, /*isSideQuest=*/true); break;
    case GameMode::Tutorial: enemy.healthMultiplier = healthInTutorial; break;
    default: break;
  }
}

BattleRules BattleSceneHelper::Rules() const {
  const ISettingsManager& settings = _appModel.GetDataProvider().GetSettingsManager();
  BattleRules rules;
  rules.mode = _appModel.Mode;
  rules.level = _appModel.BattleLevel();
  // The quest ID is read in side quests only; -1 means that there is none. The level, in contrast,
  // is filled in for all modes.
  rules.sideQuest = _appModel.Mode == GameMode::SideQuest ? _appModel.SelectedSideQuestID() : -1;
  rules.difficulty = FindDifficulty();
  rules.isRich = settings.RichMode();
  rules.isTurbo = settings.TurboMode();
  rules.Of(Faction::Blues) = PlayerSide();
  rules.Of(Faction::Reds) = EnemySide();
  // Must stay last. It reads the mode, level, quest and difficulty set above, and it writes into
  // the sides. If the sides were assigned afterwards, the tutorial's health multiplier of 0.4, for
  // example, would be lost.
  Balance(rules);
  return rules;
}

IArtificialIntelligence& BattleSceneHelper::CreateAI(Battle& battle) const {
  const data::DataProvider& data = _appModel.GetDataProvider();
  IFactoryProvider& factories = battle.Factories();
  // The computer's own cruiser comes first and the player's second, so the level is described from
  // the opponent's point of view.
  const auto& levelInfo = battle.Context().scene.Make<LevelInfo>(battle.Theirs(), battle.Mine(), data.GetGameModel(),
                                                                 factories.PrefabFactory());
  // The manager and the strategy factory are temporaries that end with this statement, so the
  // returned opponent must not refer to either. Both FindDifficulty and CreateStrategyFactory are
  // virtual, which lets a mode change the opponent without overriding CreateAI.
  return AIManager(factories, data.GetStaticData(), *CreateStrategyFactory()).CreateAI(levelInfo, FindDifficulty());
}

std::unique_ptr<data::IStrategyFactory> BattleSceneHelper::CreateStrategyFactory() const {
  const data::StaticData& content = _appModel.GetDataProvider().GetStaticData();
  return std::make_unique<data::DefaultStrategyFactory>(content.Strategies(), content.SideQuestStrategies(),
                                                        _appModel.BattleLevel(), false);
}

// ---------------------------------------------------------------- skirmish

static const data::SkirmishModel& Skirmish(const data::ApplicationModel& appModel) {
  const std::optional<data::SkirmishModel>& skirmish = appModel.GetDataProvider().GetGameModel().Skirmish;
  // Dereferencing an empty optional would be undefined behaviour, so entering a skirmish without a
  // model stops here with an exception.
  if (!skirmish) throw std::runtime_error("No skirmish was set up");
  return *skirmish;
}

data::HullKey SkirmishHelper::PlayerCruiser() const { return Skirmish(_appModel).PlayerCruiser; }
data::HullKey SkirmishHelper::EnemyCruiser() const { return Skirmish(_appModel).AICruiser; }
// Replaces the difficulty from the settings. Rules and the inherited CreateAI both ask this
// getter, so they agree.
Difficulty SkirmishHelper::FindDifficulty() const { return Skirmish(_appModel).Difficulty; }
// Unlike in the campaign, the level has no influence, just the chosen difficulty.
float SkirmishHelper::EnemyBuildSpeed() const { return BuildSpeedCalculator::FindAIBuildSpeed(FindDifficulty()); }

std::unique_ptr<data::IStrategyFactory> SkirmishHelper::CreateStrategyFactory() const {
  // The computer may use ultras as soon as the player has unlocked at least one ultra building.
  const bool canUseUltras =
      !_appModel.GetDataProvider().GetGameModel().GetUnlockedBuildings(BuildingCategory::Ultra).empty();
  return std::make_unique<data::SkirmishStrategyFactory>(Skirmish(_appModel).AIStrategy, canUseUltras);
}

BattlePlace SkirmishHelper::GetPlace() const {
  constexpr int simulatron = 21;  // the number of the captain with this name
  const data::Level& level = _appModel.GetDataProvider().GetLevel(Skirmish(_appModel).BackgroundLevelNum);
  // No number is given, so it stays at the default of 1. The chosen level supplies just the music,
  // sky and background, and the fixed name needs no lookup in the story strings.
  return {.music = level.MusicKeys,
          .sky = level.SkyMaterialName,
          .captain = data::StaticPrefabKeys::CaptainExos::GetCaptainExoKey(simulatron),
          .enemyName = "SIMULATRON",
          .background = level.Num};
}

// ---------------------------------------------------------------- side quests and tutorial

data::HullKey SideQuestHelper::EnemyCruiser() const {
  return _appModel.GetDataProvider().GetSideQuest(_appModel.SelectedSideQuestID()).Hull;
}

BattlePlace SideQuestHelper::GetPlace() const {
  const int id = _appModel.SelectedSideQuestID();
  const data::SideQuestData& quest = _appModel.GetDataProvider().GetSideQuest(id);
  // The selected ID finds the quest and its background, but the enemy's name is looked up by the
  // quest's SideLevelNum. The flag at the end makes BattleView load the background by a side quest
  // key instead of a level key.
  return {.number = id,
          .music = quest.MusicBackgroundKey,
          .sky = quest.SkyMaterial,
          .captain = quest.EnemyCaptainExo,
          .enemyName = EnemyName(quest.SideLevelNum, /*isSideQuest=*/true),
          .background = id,
          .isSideQuestBackground = true};
}

float SideQuestHelper::EnemyBuildSpeed() const {
  return BuildSpeedCalculator::FindIncrementalAICruiserBuildSpeed(FindDifficulty(), _appModel.SelectedSideQuestID(),
                                                                  true);
}

std::unique_ptr<data::IStrategyFactory> SideQuestHelper::CreateStrategyFactory() const {
  const data::StaticData& content = _appModel.GetDataProvider().GetStaticData();
  // With true, the number counts as a side quest ID; the base class passes the battle level with
  // false.
  return std::make_unique<data::DefaultStrategyFactory>(content.Strategies(), content.SideQuestStrategies(),
                                                        _appModel.SelectedSideQuestID(), true);
}

IArtificialIntelligence& TutorialHelper::CreateAI(Battle& battle) const {
  // Callers still receive a real object owned by the battle's scene, so the view can pass it on
  // like any other opponent. No strategy factory is created.
  return battle.Context().scene.Make<DummyArtificialIntelligence>();
}

data::Loadout& TutorialHelper::GetPlayerLoadout() const {
  // Takes the loadout of the initial game model, so the tutorial's menu does not depend on what
  // the player has selected since.
  return *_appModel.GetDataProvider().GetStaticData().InitialGameModel()->PlayerLoadout;
}

std::unique_ptr<BattleSceneHelper> CreateHelper(data::ApplicationModel& appModel, IPrefabFetcher& prefabFetcher,
                                                const ILocTable& storyStrings) {
  switch (appModel.Mode) {
    case GameMode::Campaign: return std::make_unique<NormalHelper>(appModel, prefabFetcher, storyStrings);
    case GameMode::Tutorial: return std::make_unique<TutorialHelper>(appModel, prefabFetcher, storyStrings);
    case GameMode::Skirmish: return std::make_unique<SkirmishHelper>(appModel, prefabFetcher, storyStrings);
    case GameMode::CoinBattle: return std::make_unique<CoinBattleHelper>(appModel, prefabFetcher, storyStrings);
    case GameMode::SideQuest: return std::make_unique<SideQuestHelper>(appModel, prefabFetcher, storyStrings);
    // A mode without a case ends here, so a new mode needs both a helper and a case.
    default: throw std::invalid_argument("Unknow enum value: " + std::to_string(static_cast<int>(appModel.Mode)));
  }
}

}  // namespace warfleet::battle
