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

Task<> BattleSceneGod::Open() {
  try {
    co_await SetUp();
  } catch (const std::exception& exception) {
    ISceneNavigator::Current().SceneFailed(exception);
  }
}

// Loads all templates before the first battle, a few per frame so that the loading screen keeps moving.
Task<> BattleSceneGod::ReadTemplates() {
  static bool s_areRead = false;
  constexpr int templatesPerFrame = 40;
  if (!ISceneNavigator::IsThere() || s_areRead) co_return;
  s_areRead = true;

  int numOfRead = 0;
  for (const auto& key : data::StaticPrefabKeys::AllBattleKeys()) {
    Templates::Load(PrefabFetcher::AddressOf(*key));
    ++numOfRead;
    if (numOfRead % templatesPerFrame == 0) co_await GetScene().NextFrame(*this);
  }
}

// The menus have already chosen a level or a side quest, unless the scene was opened directly.
void BattleSceneGod::ChooseBattle(data::ApplicationModel& application) {
  if (!ISceneNavigator::IsThere()) {
    if (defaultLevel < 1) {
      application.Mode = GameMode::SideQuest;
      application.SetSelectedSideQuestID(defaultSideQuest);
    } else {
      application.SetSelectedLevel(defaultLevel);
    }
  }
  if (isTutorial) {
    application.Mode = GameMode::Tutorial;
    application.SetSelectedLevel(1);
  }
  isTutorial = application.IsTutorial();
}

static void ResetStatistics(DestructionStatistics& statistics, const BattleSetup& setup) {
  const SideSetup& enemy = setup.rules.Of(Opposite(setup.localSide));
  statistics.Reset(setup.rules.difficulty, setup.localSide);
  statistics.enemyHull = enemy.hull.PrefabName();
  statistics.enemyBodykit = enemy.bodykit;
}

Task<> BattleSceneGod::SetUp() {
  Scene& scene = GetScene();
  ISceneNavigator& navigator = ISceneNavigator::Current();
  data::ApplicationModel& application = data::ApplicationModelProvider::ApplicationModel();
  data::DataProvider& data = application.GetDataProvider();
  data::PrioritisedSoundKeys::SetSoundKeys(data.GetSettingsManager().AltDroneSounds());
  ChooseBattle(application);

  co_await ReadTemplates();
  const ILocTable& storyStrings = *co_await LocTableFactory::Instance().LoadStoryTableAsync();
  const std::unique_ptr<BattleSceneHelper> helper =
      CreateHelper(application, scene.Make<PrefabFetcher>(), storyStrings);
  const BattlePlace place = helper->GetPlace();

  DestructionStatistics& statistics = DestructionStatistics::Last();
  BattleSetup setup{.rules = helper->Rules(),
                    .seed = static_cast<uint64_t>(Random::Shared().Below(1 << 30)),
                    .preloadsAssets = true,
                    .score = &statistics};
  ResetStatistics(statistics, setup);
  _view->Prepare(setup, data.GetSettingsManager());
  _battle = std::make_unique<Battle>(scene, setup);
  // The music and the display read the boss's full health below, so it must be final by then.
  Cruiser& enemy = _battle->Theirs();
  if (!enemy.IsCruiser()) enemy.AdjustStatsByDifficulty(data.GetSettingsManager().AIDifficulty());

  auto& completion = scene.Make<BattleCompletionHandler>(application, navigator, scene.Make<TimeWF>(scene.GetClock()));
  _view->Show(*_battle, {place, data, completion, helper->CreateAI(*_battle), statistics, helper->ShowInGameHints()});
  if (Cheater* const cheater = GameObject().FindBelow<Cheater>()) cheater->Initialise(*_battle);

  application.CoinBattleLevelNum = -1;  // the coin battle has begun, so the menus no longer offer it
  navigator.SceneLoaded("BattleScene");
  _begun.Raise();
  if (isTutorial) _tutorialBegins.Raise(_view->PartsForTutorial());
}

void BattleSceneGod::OnQuit() { data::ApplicationModelProvider::ApplicationModel().GetDataProvider().SaveAndReport(); }

}  // namespace warfleet::battle
