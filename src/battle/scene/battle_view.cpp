#include "battle/scene/battle_view.h"

#include "battle/combat/user_target.h"
#include "battle/factories.h"
#include "battle/hulls/cruiser_deaths.h"
#include "battle/hulls/slots.h"
#include "battle/scene/battle_audio.h"
#include "battle/scene/battle_menu.h"
#include "battle/scene/battle_scene_helpers.h"
#include "battle/scene/camera.h"
#include "battle/scene/click_handlers.h"
#include "battle/scene/game_end.h"
#include "battle/scene/game_speed.h"
#include "battle/scene/hotkeys.h"
#include "battle/scene/hud_panels.h"
#include "battle/scene/navigation_buttons.h"
#include "battle/scene/sky.h"
#include "core/audio_source.h"
#include "core/deferrers.h"
#include "core/fetchers.h"
#include "core/input.h"
#include "core/time.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "data/model/loadout.h"
#include "data/model/settings.h"
#include "engine/drawing/camera.h"
#include "engine/files/preferences.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "ui/figure.h"

namespace warfleet::battle {

static const RegisterComponents<BattleView> registered;

void BattleView::AddFields(Fields& fields) {
  fields.Add("hud", _hud);
  fields.Add("menu", _menu);
  fields.Add("camera", _cameraInitialiser);
  fields.Add("navigationButtons", _navigationButtons);
  fields.Add("sky", _sky);
  fields.Add("music", _music);
  fields.Add("wind", _wind);
  fields.Add("targetIndicator", _targetIndicator);
}

void BattleView::Prepare(BattleSetup& setup, ISettingsManager& settingsManager) {
  Scene& scene = GetScene();
  if (setup.rules.mode == GameMode::Tutorial) {
    _uiManager = &scene.Make<LimitableUIManager>(_uiManagerPermissions);
    _slotPermitter = &scene.Make<SpecificSlotsFilter>();
  } else {
    _uiManager = &scene.Make<UIManager>();
  }
  setup.uiManager = _uiManager;
  setup.highlightableFilter = _slotPermitter;
  setup.targetIndicator = _targetIndicator;
  setup.settingsManager = &settingsManager;
  setup.makeCamera = [this, &settingsManager](ICruiser& mine, ICruiser& theirs,
                                              IFactoryProvider& factories) -> ICameraFocuser& {
    _camera.emplace(
        _cameraInitialiser->Initialise(settingsManager, mine, theirs, _navigation, factories.UpdaterProvider()));
    return _camera->CameraFocuser;
  };
}

void BattleView::Show(Battle& battle, const Args& args) {
  _battle = &battle;
  Scene& scene = GetScene();
  Cruiser& player = battle.Mine();
  Cruiser& enemy = battle.Theirs();
  ISettingsManager& settings = args.data.GetSettingsManager();
  const data::GameModel& game = args.data.GetGameModel();
  const bool isTutorial = battle.Context().rules.mode == GameMode::Tutorial;
  const bool isMatch = battle.Context().rules.IsMatch();
  ISoundFactoryProvider& sound = battle.Factories().Sound();
  ITime& time = scene.Make<TimeWF>(scene.GetClock());
  IDeferrer& deferrer = GameObject().Get<TimeScaleDeferrer>();

  if (player.GetFaction() == Faction::Reds) {
    _hud->SwapSides(_menu->OpenButton());
    _navigationButtons->SwapSides();
  }
  for (NavigationButtonsPanel* buttons : {_navigationButtons, &_hud->Captains()}) {
    buttons->Initialise(_navigation.NavigationButtonsFilter, _camera->CameraFocuser, sound.UISoundPlayer());
  }
  NavigationPermitterManager& navigationManager = scene.Make<NavigationPermitterManager>(_navigation);
  IPlayerCruiserFocusHelper& focusHelper =
      scene.Make<PlayerCruiserFocusHelper>(_camera->MainCamera, _camera->CameraFocuser, player, isTutorial);
  _hud->Initialise(
      {.battle = battle,
       .uiManager = *_uiManager,
       .mine = {data::DisplayName(game.PlayerName), ui::PortraitOf(game.PlayerLoadout->CaptainName()), isMatch},
       .theirs = {args.place.enemyName, ui::PortraitOf(args.place.captain.PrefabName())},
       .staticData = args.data.GetStaticData(),
       .playerCruiserFocusHelper = focusHelper,
       .navigationPermitterManager = navigationManager,
       .time = time});
  ShowSky(args.place);
  IPauseGameManager& pause = scene.Make<PauseGameManager>(time, !isMatch);
  scene.Make<PausableAudioListener>(pause);
  _menu->Initialise({navigationManager, pause, args.completion, settings, isTutorial, isMatch,
                     !isMatch && battle.Context().rules.mode != GameMode::Skirmish});
  _music->Initialise(args.place.music);
  scene.Make<AudioInitialiser>(
      BattleAudioArgs{*_music, player, enemy, deferrer, time, args.completion, sound.PrioritisedSoundPlayer(),
                      isTutorial ? sound.DummySoundPlayer() : sound.PrioritisedSoundPlayer(), _hud->DroneMonitor(),
                      _hud->PopLimitReachedFeedback(), [this] { _hud->ShowUltraWarning(); }});
  auto& endHandler = scene.Make<GameEndHandler>(GameEndArgs{
      player, enemy, args.ai, args.completion, deferrer, _camera->CruiserDeathCameraFocuser, navigationManager,
      *_uiManager, *_targetIndicator, StartWind(), _hud->Filters().Categories(), _hud->Speeds().SpeedButtonGroup()});
  auto& end = scene.Make<GameEndMonitor>(scene.Make<CruiserDestroyedMonitor>(player, enemy), args.completion,
                                         endHandler, args.statistics);
  if (args.givesHints) _hud->GiveHints(*_uiManager, end.GameEnded(), &Preferences::Current());

  if (SystemInfoWF::Instance().IsHandheld()) return;
  scene.Make<BattleHotkeys>(BattleHotkeys::Args{.hotkeys = *args.data.GetGameModel().Hotkeys,
                                                .input = InputWF::Instance(),
                                                .updater = battle.Factories().UpdaterProvider().SwitchableUpdater(),
                                                .hotkeyFilter = _navigation.HotkeyFilter,
                                                .cameraFocuser = _camera->CameraFocuser,
                                                .dragTracker = _camera->DragTracker,
                                                .speeds = _hud->Speeds(),
                                                .buildMenu = _hud->GetBuildMenu(),
                                                .navigationButtons = *_navigationButtons,
                                                .explanation = _hud->Explanation(),
                                                .details = _hud->ItemDetails(),
                                                .uiManager = *_uiManager,
                                                .commands = battle.CommandsOf(player.GetFaction()),
                                                .playerCruiserFocusHelper = focusHelper,
                                                .playerCruiser = player,
                                                .enemyCruiser = enemy,
                                                .canChangeSpeed = !isMatch});
}

void BattleView::ShowSky(const BattlePlace& place) {
  const SceneObject& background =
      place.isSideQuestBackground ? PrefabFetcher().GetPrefab(data::SideQuestBackgroundImageStatsKey(place.background))
                                  : PrefabFetcher().GetPrefab(data::LevelBackgroundImageStatsKey(place.background));
  // Both players of a match see the same clouds, because their devices derive the same seed.
  const BattleRules& rules = _battle->Context().rules;
  Random sharedRandom(
      std::hash<std::string>()(place.sky + rules.sides[0].hull.PrefabName() + rules.sides[1].hull.PrefabName()));
  _sky->Initialise(*Camera::Main(GetScene()), place.sky, background.Get<BackgroundImageStats>(),
                   _battle->Factories().UpdaterProvider().PerFrameUpdater(),
                   rules.IsMatch() ? sharedRandom : Random::Shared());
}

IWindManager& BattleView::StartWind() {
  IWindManager& wind =
      GetScene().Make<WindManager>(GetScene().Make<AudioSourceWF>(*_wind), _camera->MainCamera, _camera->Settings);
  wind.Play();
  return wind;
}

TutorialParts BattleView::PartsForTutorial() {
  return {*_battle,       *_hud, *_menu, *_camera, _navigation, *_navigationButtons, *_uiManager, _uiManagerPermissions,
          *_slotPermitter};
}

}  // namespace warfleet::battle
