#include "battle/scene/battle_scene_god.h"

#include "battle/combat/user_target.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser_deaths.h"
#include "battle/hulls/slots.h"
#include "battle/scene/battle_audio.h"
#include "battle/scene/battle_menu.h"
#include "battle/scene/battle_scene_helpers.h"
#include "battle/scene/camera.h"
#include "battle/scene/destruction_statistics.h"
#include "battle/scene/click_handlers.h"
#include "battle/scene/game_end.h"
#include "battle/scene/game_speed.h"
#include "battle/scene/hotkeys.h"
#include "battle/scene/hud_panels.h"
#include "battle/scene/navigation_buttons.h"
#include "battle/scene/sky.h"
#include "battle/scene/ui_manager.h"
#include "core/audio_source.h"
#include "core/deferrers.h"
#include "core/fetchers.h"
#include "core/i_scene_navigator.h"
#include "core/input.h"
#include "core/string_tables.h"
#include "core/time.h"
#include "data/content/prioritised_sound_keys.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "data/model/settings.h"
#include "engine/camera.h"
#include "engine/fields.h"
#include "engine/log.h"
#include "engine/random.h"
#include "engine/scene.h"

namespace warfleet::battle {

static const RegisterComponents<BattleSceneGod> registered;

void BattleSceneGod::AddFields(Fields& fields) {
  fields.Add("defaultLevel", defaultLevel);
  fields.Add("defaultSideQuest", defaultSideQuest);
  fields.Add("isTutorial", isTutorial);
  fields.Add("hud", _hud);
  fields.Add("menu", _menu);
  fields.Add("camera", _camera);
  fields.Add("navigationButtons", _navigationButtons);
  fields.Add("sky", _sky);
  fields.Add("music", _music);
  fields.Add("wind", _wind);
  fields.Add("targetIndicator", _targetIndicator);
}

Task<> BattleSceneGod::SetUp() {
  Scene& scene = GetScene();
  ISceneNavigator& navigator = ISceneNavigator::Current();
  data::ApplicationModel& application = data::ApplicationModelProvider::ApplicationModel();
  data::DataProvider& data = application.GetDataProvider();
  data::PrioritisedSoundKeys::SetSoundKeys(data.GetSettingsManager().AltDroneSounds());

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

  const ILocTable& storyStrings = *co_await LocTableFactory::Instance().LoadStoryTableAsync();
  _helper = CreateHelper(application, scene.Make<PrefabFetcher>(), storyStrings);
  const BattlePlace place = _helper->GetPlace();
  const BattleRules rules = _helper->Rules();
  DestructionStatistics& statistics = DestructionStatistics::Last();
  statistics.Reset(rules.difficulty);

  UIManager& uiManager = rules.mode == GameMode::Tutorial ? scene.Make<LimitableUIManager>(_uiManagerPermissions) : scene.Make<UIManager>();
  NavigationPermitters& navigation = scene.Make<NavigationPermitters>();
  std::optional<CameraComponents> camera;
  const auto makeCamera = [&](ICruiser& player, ICruiser& opponent, IFactoryProvider& factories) -> ICameraFocuser& {
    camera.emplace(_camera->Initialise(data.GetSettingsManager(), player, opponent, navigation, factories.UpdaterProvider()));
    return camera->CameraFocuser;
  };
  SpecificSlotsFilter* const slotPermitter = isTutorial ? &scene.Make<SpecificSlotsFilter>() : nullptr;
  const data::HullKey playerHull = _helper->PlayerCruiser(), opponentHull = _helper->GetAiCruiserKey();
  statistics.enemyHull = opponentHull.PrefabName();
  _battle = std::make_unique<Battle>(scene, BattleSetup{.rules = rules, .playerHull = playerHull, .opponentHull = opponentHull,
                                                        .seed = static_cast<uint64_t>(Random::Shared().Below(1 << 30)), .readsAllBefore = true,
                                                        .uiManager = &uiManager, .makeCamera = makeCamera, .score = &statistics, .highlightableFilter = slotPermitter,
                                                        .settingsManager = &data.GetSettingsManager(), .targetIndicator = _targetIndicator});
  Cruiser& player = _battle->Player();
  Cruiser& opponent = _battle->Opponent();

  ITime& time = scene.Make<TimeWF>(scene.GetClock());
  auto& completion = scene.Make<BattleCompletionHandler>(application, navigator, time);
  _ai = &_helper->CreateAI(*_battle);
  ISoundFactoryProvider& sound = _battle->Factories().Sound();
  _navigationButtons->Initialise(navigation.NavigationButtonsFilter, camera->CameraFocuser, sound.UISoundPlayer());
  NavigationPermitterManager& navigationManager = scene.Make<NavigationPermitterManager>(navigation);
  _hud->Initialise({.battle = *_battle,
                    .uiManager = uiManager,
                    .enemyName = place.enemyName,
                    .staticData = data.GetStaticData(),
                    .playerCruiserFocusHelper = scene.Make<PlayerCruiserFocusHelper>(camera->MainCamera, camera->CameraFocuser, player, isTutorial),
                    .navigationPermitterManager = navigationManager,
                    .time = time});
  ShowSky(place);
  IPauseGameManager& pause = scene.Make<PauseGameManager>(time);
  scene.Make<PausableAudioListener>(pause);
  _menu->Initialise({navigationManager, pause, completion, data.GetSettingsManager(), isTutorial});
  _music->Initialise(place.music);
  scene.Make<AudioInitialiser>(BattleAudioArgs{*_music, player, opponent, GameObject().Get<TimeScaleDeferrer>(), time, completion, sound.PrioritisedSoundPlayer(),
                                               isTutorial ? sound.DummySoundPlayer() : sound.PrioritisedSoundPlayer(), _hud->DroneMonitor(), _hud->PopLimitReachedFeedback()});
  IWindManager& wind = StartWind(*camera);
  auto& handler = scene.Make<GameEndHandler>(GameEndArgs{player, opponent, *_ai, completion, GameObject().Get<TimeScaleDeferrer>(), camera->CruiserDeathCameraFocuser,
                                                         navigation.NavigationFilter, uiManager, *_targetIndicator, wind, _hud->Filters().Categories(),
                                                         _hud->Speeds().SpeedButtonGroup()});
  _gameEndMonitor = &scene.Make<GameEndMonitor>(scene.Make<CruiserDestroyedMonitor>(player, opponent), completion, handler, statistics);
  if (_helper->ShowInGameHints()) _hud->GiveHints(uiManager, _gameEndMonitor->GameEnded());

  if (!SystemInfoWF::Instance().IsHandheld()) {
    scene.Make<BattleHotkeys>(BattleHotkeys::Args{*data.GetGameModel().Hotkeys, InputWF::Instance(), _battle->Factories().UpdaterProvider().PerFrameUpdater(),
                                                  navigation.HotkeyFilter, camera->CameraFocuser, _hud->Speeds(), _hud->GetBuildMenu()});
  }
  if (!opponent.IsCruiser()) opponent.AdjustStatsByDifficulty(data.GetSettingsManager().AIDifficulty());
  navigator.SceneLoaded("BattleScene");
  if (isTutorial) {
    _tutorialBegins.Raise({*_battle, *_hud, *_menu, scene.Make<CameraComponents>(*camera), navigation, *_navigationButtons, uiManager, _uiManagerPermissions, *slotPermitter});
  }
}

void BattleSceneGod::ShowSky(const BattlePlace& place) {
  const SceneObject& background = place.isSideQuestBackground ? PrefabFetcher().GetPrefab(data::SideQuestBackgroundImageStatsKey(place.background))
                                                              : PrefabFetcher().GetPrefab(data::LevelBackgroundImageStatsKey(place.background));
  _sky->Initialise(*Camera::Main(GetScene()), place.sky, background.Get<BackgroundImageStats>(), _battle->Factories().UpdaterProvider().VerySlowUpdater());
}

IWindManager& BattleSceneGod::StartWind(const CameraComponents& camera) {
  IWindManager& wind = GetScene().Make<WindManager>(GetScene().Make<AudioSourceWF>(*_wind), camera.MainCamera, camera.Settings);
  wind.Play();
  return wind;
}

void BattleSceneGod::ToggleEnemyGodMode(bool isGodMode) {
  if (isGodMode) {
    _battle->Opponent().MakeInvincible();
  } else {
    _battle->Opponent().MakeDamagable();
  }
}

void BattleSceneGod::OnQuit() {
  data::DataProvider& data = data::ApplicationModelProvider::ApplicationModel().GetDataProvider();
  data.SaveGame();
  data.SyncCoinsToCloud();
  data.SyncCreditsToCloud();
  data.CloudSave();
}

}  // namespace warfleet::battle
