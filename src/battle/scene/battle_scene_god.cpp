/*
 * Takes the scene from a chosen level to a running battle. Open starts SetUp, which settles which
 * battle to play, loads the templates, and gets the rules and the place from a helper.
 * CreateBattle then builds _battle from the rules, ShowBattle connects it to the view, and
 * AnnounceBegin tells the rest of the program. The order matters, because ShowBattle and the
 * cheats use _battle.
 */
#include "battle/scene/battle_scene_god.h"

#include "battle/scene/battle_scene_helpers.h"
#include "battle/scene/cheats.h"
#include "battle/scene/destruction_statistics.h"
#include "battle/scene/game_end.h"
#include "core/fetchers.h"
#include "core/i_scene_navigator.h"
#include "core/string_tables.h"
#include "core/time.h"
#include "data/content/prioritised_sound_keys.h"
#include "data/content/static_prefab_keys.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/settings.h"
#include "engine/base/random.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/objects/templates.h"

namespace warfleet::battle {

static const RegisterComponents<BattleSceneGod> registered;

void BattleSceneGod::AddFields(Fields& fields) {
  fields.Add("defaultLevel", defaultLevel);
  fields.Add("defaultSideQuest", defaultSideQuest);
  fields.Add("isTutorial", isTutorial);
  fields.Add("view", _view).Child(".");
}

// An exception from any step of SetUp, even one after a pause for the next frame, comes out of the
// co_await and is reported to the navigator.
Task<> BattleSceneGod::Open() {
  try {
    co_await SetUp();
  } catch (const std::exception& exception) {
    ISceneNavigator::Current().SceneFailed(exception);
  }
}

// Loads all templates before the first battle, a few per frame so that the loading screen keeps moving. A scene that
// was opened directly has no loading screen.
Task<> BattleSceneGod::ReadTemplates() {
  // Static, so that it outlives this scene and later battles skip the loading.
  static bool s_areRead = false;
  constexpr int templatesPerFrame = 40;
  const bool hasLoadingScreen = ISceneNavigator::IsThere();
  if (!hasLoadingScreen || s_areRead) co_return;
  s_areRead = true;

  int numOfRead = 0;
  for (const auto& key : data::StaticPrefabKeys::AllBattleKeys()) {
    Templates::Load(PrefabFetcher::AddressOf(*key));
    ++numOfRead;
    // With 100 keys this waits after 40 and after 80, and the last 20 are followed by no wait.
    if (numOfRead % templatesPerFrame == 0) co_await GetScene().NextFrame(*this);
  }
}

// The menus have already chosen a level or a side quest, unless the scene was opened directly.
void BattleSceneGod::ChooseBattle(data::ApplicationModel& application) {
  const bool wasOpenedDirectly = !ISceneNavigator::IsThere();
  if (wasOpenedDirectly) {
    // Levels count from 1, so a default level of 0 selects defaultSideQuest, while 3 selects level
    // 3.
    const bool opensSideQuest = defaultLevel < 1;
    if (opensSideQuest) {
      application.Mode = GameMode::SideQuest;
      application.SetSelectedSideQuestID(defaultSideQuest);
    } else {
      application.SetSelectedLevel(defaultLevel);
    }
  }
  // Comes last, so that a tutorial scene overrides both the choice from the menus and the defaults
  // above.
  if (isTutorial) {
    application.Mode = GameMode::Tutorial;
    application.SetSelectedLevel(1);
  }
}

// The enemy is the side opposite the local player, whichever side that is. Reset comes before the
// hull and bodykit are stored, so that it can't clear them.
static void ResetStatistics(DestructionStatistics& statistics, const BattleSetup& setup) {
  const SideSetup& enemy = setup.rules.Of(Opposite(setup.localSide));
  statistics.Reset(setup.rules.difficulty, setup.localSide);
  statistics.enemyHull = enemy.hull.PrefabName();
  statistics.enemyBodykit = enemy.bodykit;
}

Task<> BattleSceneGod::SetUp() {
  data::ApplicationModel& application = data::ApplicationModelProvider::ApplicationModel();
  ISettingsManager& settings = application.GetDataProvider().GetSettingsManager();
  data::PrioritisedSoundKeys::SetSoundKeys(settings.AltDroneSounds());
  ChooseBattle(application);

  // SetUp may continue several frames later from here, so nothing below can count on running in
  // the frame in which the scene opened.
  co_await ReadTemplates();
  const ILocTable& storyStrings = LocTableFactory::Instance().LoadTable(LocTableFactory::TableName::STORY);
  const std::unique_ptr<BattleSceneHelper> helper =
      CreateHelper(application, GetScene().Make<PrefabFetcher>(), storyStrings);
  const BattlePlace place = helper->GetPlace();

  CreateBattle(helper->Rules(), settings);
  ShowBattle(application, *helper, place);
  // The cheats are optional: a scene without a Cheater below this object simply has none.
  if (Cheater* const cheater = GameObject().FindBelow<Cheater>()) cheater->Initialise(*_battle);
  AnnounceBegin(application);
}

// Runs once the battle exists and is shown, so listeners to these events can already use both. In
// the tutorial, the general event comes before the tutorial's own.
void BattleSceneGod::AnnounceBegin(data::ApplicationModel& application) {
  application.CoinBattleLevelNum = -1;  // the coin battle has begun, so the menus no longer offer it
  ISceneNavigator::Current().SceneLoaded("BattleScene");
  _begun.Raise();
  if (application.IsTutorial()) _tutorialBegins.Raise(_view->PartsForTutorial());
}

void BattleSceneGod::CreateBattle(const BattleRules& rules, ISettingsManager& settings) {
  // Seeds range from 0 to 1,073,741,823. The limit is the highest power of two that fits in a
  // 32-bit int.
  constexpr int numOfSeeds = 1 << 30;
  DestructionStatistics& statistics = DestructionStatistics::Last();
  BattleSetup setup{.rules = rules,
                    .seed = static_cast<uint64_t>(Random::Shared().Below(numOfSeeds)),
                    .preloadsAssets = true,
                    .score = &statistics};
  // The statistics are one shared object that setup.score also points to. They are reset before
  // the Battle is constructed, so nothing that the new battle counts is lost, and nothing remains
  // from the last one.
  ResetStatistics(statistics, setup);
  _view->Prepare(setup, settings);
  _battle = std::make_unique<Battle>(GetScene(), setup);

  // A boss's full health must be final before the music and the display read it.
  Cruiser& enemy = _battle->Theirs();
  const bool isBoss = !enemy.IsCruiser();
  if (isBoss) enemy.AdjustStatsByDifficulty(settings.AIDifficulty());
}

void BattleSceneGod::ShowBattle(data::ApplicationModel& application, const BattleSceneHelper& helper,
                                const BattlePlace& place) {
  Scene& scene = GetScene();
  // The clock and the completion handler are made by the scene and not as local variables, because
  // the handler refers to the clock and both are needed after this function returns.
  auto& time = scene.Make<TimeWF>(scene.GetClock());
  _view->Show(*_battle,
              {.place = place,
               .data = application.GetDataProvider(),
               .completion = scene.Make<BattleCompletionHandler>(application, ISceneNavigator::Current(), time),
               .ai = helper.CreateAI(*_battle),
               .statistics = DestructionStatistics::Last(),
               .givesHints = helper.ShowInGameHints()});
}

// Goes through the application model and not through _battle, so it also works when the player
// quits before SetUp has created a battle.
void BattleSceneGod::OnQuit() { data::ApplicationModelProvider::ApplicationModel().GetDataProvider().SaveAndReport(); }

}  // namespace warfleet::battle
