/*
 * Builds what the local player sees, hears and operates around a battle. Prepare creates the UI
 * manager and puts it into the setup, together with a callback that fills _camera while the battle
 * is being created. Show then connects navigation, display, sky, menu, audio, wind, the end of the
 * game and hotkeys. These steps dereference _battle, _camera and _uiManager unchecked, so the
 * order must be Prepare, creation of the battle, Show. Many parts share _navigation, through which
 * input can be permitted or blocked.
 */
#include "battle/scene/battle_view.h"

#include <fmt/format.h>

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
#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/drawing/camera.h"
#include "engine/files/preferences.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "ui/figure.h"

namespace warfleet::battle {

// Nothing here reads this object; what counts is that its constructor runs during static
// initialisation.
static const RegisterComponents<BattleView> registered;

// Prepare, Show and their helpers dereference these pointers without checking for null, so all of
// them must be set before Prepare is called.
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

// Logs what developers need to play the same battle.
static void LogBattle(const BattleRules& rules) {
  // The hulls appear as Blues against Reds, whichever side the local player is on.
  log::Message(fmt::format("Battle: {}, level {}, side quest {}, {}, {} against {}", NameOf(rules.mode), rules.level,
                           rules.sideQuest, NameOf(rules.difficulty), rules.Of(Faction::Blues).hull.PrefabName(),
                           rules.Of(Faction::Reds).hull.PrefabName()));
}

// Reads the mode from setup.rules, so the rules must be complete before this call. IsTutorial
// cannot be used yet, because it asks _battle, which Show sets.
void BattleView::Prepare(BattleSetup& setup, ISettingsManager& settings) {
  LogBattle(setup.rules);
  Scene& scene = GetScene();
  if (setup.rules.mode == GameMode::Tutorial) {
    // The manager works with the view's own permissions object. PartsForTutorial hands out the
    // same object, so the tutorial can change what the manager allows while the battle runs.
    _uiManager = &scene.Make<LimitableUIManager>(_uiManagerPermissions);
    _slotPermitter = &scene.Make<SpecificSlotsFilter>();
  } else {
    _uiManager = &scene.Make<UIManager>();
  }
  setup.uiManager = _uiManager;
  setup.highlightableFilter = _slotPermitter;  // null outside the tutorial: any free slot may be highlighted
  setup.targetIndicator = _targetIndicator;
  setup.settingsManager = &settings;
  // The battle calls this as soon as it has created both cruisers.
  setup.makeCamera = [this, &settings](ICruiser& mine, ICruiser& theirs, auto& factories) -> ICameraFocuser& {
    // The factories arrive as a parameter because _battle is still null at this point. The
    // settings are captured by reference and must live until the battle has made this call.
    IUpdaterProvider& updaters = factories.UpdaterProvider();
    // The components are kept in the view, not just returned, because Show and its helpers need
    // further parts of them, such as the main camera and the drag tracker.
    _camera.emplace(_cameraInitialiser->Initialise(settings, mine, theirs, _navigation, updaters));
    return _camera->CameraFocuser;
  };
}

void BattleView::Show(Battle& battle, const Args& args) {
  // Must come first: IsTutorial, IsMatch and the helpers below read the battle through this
  // pointer.
  _battle = &battle;
  Scene& scene = GetScene();
  // Display, pause and audio share this one time object, so they all refer to the same clock of
  // the scene.
  ITime& time = scene.Make<TimeWF>(scene.GetClock());

  // The layout is made for Blues. If the local player commands Reds, the display, the navigation
  // buttons and, further down, the sky are mirrored.
  const bool isOnRight = battle.Mine().GetFaction() == Faction::Reds;
  if (isOnRight) {
    _hud->SwapSides(_menu->OpenButton());
    _navigationButtons->SwapSides();
  }
  ConnectNavigationButtons();

  auto& navigationManager = scene.Make<NavigationPermitterManager>(_navigation);
  auto& focusHelper =
      scene.Make<PlayerCruiserFocusHelper>(_camera->MainCamera, _camera->CameraFocuser, battle.Mine(), IsTutorial());
  ShowHud(args, focusHelper, navigationManager, time);
  ShowSky(args.place);
  // Comes after ShowSky, so that it is the initialised sky that gets mirrored.
  if (isOnRight) _sky->SwapSides();
  ShowMenu(args, navigationManager, time);
  StartAudio(args, time);

  // The wind must exist before WatchForEnd, whose handler receives it. The monitor in turn must
  // exist before the hints, which need its GameEnded event.
  IWindManager& wind = StartWind();
  const GameEndMonitor& end = WatchForEnd(args, navigationManager, wind);
  if (args.givesHints) _hud->GiveHints(*_uiManager, end.GameEnded(), &Preferences::Current());
  // Handheld devices get no hotkeys at all.
  if (!SystemInfoWF::Instance().IsHandheld()) ListenToKeys(args, focusHelper);
}

// Both questions are answered from the battle's own rules, so they may be asked only after Show
// has stored the battle.
bool BattleView::IsTutorial() const { return _battle->Context().rules.mode == GameMode::Tutorial; }
bool BattleView::IsMatch() const { return _battle->Context().rules.IsMatch(); }

// The captains' portraits are navigation buttons, too.
void BattleView::ConnectNavigationButtons() {
  ISingleSoundPlayer& soundPlayer = _battle->Factories().Sound().UISoundPlayer();
  // Both panels get the same filter, so blocking navigation buttons also blocks the portraits.
  for (NavigationButtonsPanel* buttons : {_navigationButtons, &_hud->Captains()}) {
    buttons->Initialise(_navigation.NavigationButtonsFilter, _camera->CameraFocuser, soundPlayer);
  }
  // Whichever cruiser sinks first, the navigation buttons disappear. The portraits are not hidden
  // here.
  for (const ICruiser* cruiser : {&_battle->Mine(), &_battle->Theirs()}) {
    Listen(cruiser->Destroyed(), [this] { _navigationButtons->GameObject().SetActive(false); });
  }
}

void BattleView::ShowHud(const Args& args, IPlayerCruiserFocusHelper& focusHelper,
                         NavigationPermitterManager& navigationManager, ITime& time) {
  const data::GameModel& game = args.data.GetGameModel();
  // Two people may have picked the same captain, so in a match the local player's portrait is
  // marked to tell the two apart.
  const bool mayMeetSameCaptain = IsMatch();
  const Commander player{.name = data::DisplayName(game.PlayerName),
                         .portrait = ui::PortraitOf(game.PlayerLoadout->CaptainName()),
                         .isMarked = mayMeetSameCaptain};
  const Commander enemy{.name = args.place.enemyName, .portrait = ui::PortraitOf(args.place.captain.PrefabName())};
  _hud->Initialise({.battle = *_battle,
                    .uiManager = *_uiManager,
                    .mine = player,
                    .theirs = enemy,
                    .staticData = args.data.GetStaticData(),
                    .playerCruiserFocusHelper = focusHelper,
                    .cameraFocuser = _camera->CameraFocuser,
                    .navigationPermitterManager = navigationManager,
                    .time = time});
}

void BattleView::ShowMenu(const Args& args, NavigationPermitterManager& navigationManager, ITime& time) {
  // A match is also being played on another device, so one player cannot pause it.
  const bool canPause = !IsMatch();
  // The audio listener and the menu share this manager, so a pause from the menu reaches the sound
  // as well.
  IPauseGameManager& pause = GetScene().Make<PauseGameManager>(time, canPause);
  GetScene().Make<PausableAudioListener>(pause);
  _menu->Initialise({.navigationPermitterManager = navigationManager,
                     .pauseGameManager = pause,
                     .battleCompletionHandler = args.completion,
                     .settingsManager = args.data.GetSettingsManager(),
                     .isTutorial = IsTutorial(),
                     .isMatch = IsMatch()});
}

void BattleView::StartAudio(const Args& args, ITime& time) {
  ISoundFactoryProvider& sound = _battle->Factories().Sound();
  _music->Initialise(args.place.music);
  // Needs the drone monitor and the population limit feedback of the display, which ShowHud has
  // initialised by now. In the tutorial a dummy player takes the drone announcements, while the
  // other announcements keep the real one. The warning callback captures this view, which must
  // therefore outlive it.
  GetScene().Make<AudioInitialiser>(
      BattleAudioArgs{.musicPlayer = *_music,
                      .playerCruiser = _battle->Mine(),
                      .enemyCruiser = _battle->Theirs(),
                      .deferrer = GameObject().Get<TimeScaleDeferrer>(),
                      .time = time,
                      .battleCompletionHandler = args.completion,
                      .announcer = sound.PrioritisedSoundPlayer(),
                      .droneAnnouncer = IsTutorial() ? sound.DummySoundPlayer() : sound.PrioritisedSoundPlayer(),
                      .droneMonitor = _hud->DroneMonitor(),
                      .popLimitReachedFeedback = _hud->PopLimitReachedFeedback(),
                      .showUltraWarning = [this] { _hud->ShowUltraWarning(); }});
}

GameEndMonitor& BattleView::WatchForEnd(const Args& args, NavigationPermitterManager& navigationManager,
                                        IWindManager& wind) {
  Scene& scene = GetScene();
  // The handler holds what has to react to the end of the battle: the opponent, navigation, wind,
  // build categories and speed buttons. It uses the camera focuser for cruiser deaths, not the
  // regular one that the buttons use.
  auto& handler = scene.Make<GameEndHandler>(GameEndArgs{.playerCruiser = _battle->Mine(),
                                                         .enemyCruiser = _battle->Theirs(),
                                                         .ai = args.ai,
                                                         .battleCompletionHandler = args.completion,
                                                         .deferrer = GameObject().Get<TimeScaleDeferrer>(),
                                                         .cameraFocuser = _camera->CruiserDeathCameraFocuser,
                                                         .navigation = navigationManager,
                                                         .uiManager = *_uiManager,
                                                         .targetIndicator = *_targetIndicator,
                                                         .windManager = wind,
                                                         .buildingCategoryPermitter = _hud->Filters().Categories(),
                                                         .speedButtonGroup = _hud->Speeds().SpeedButtonGroup()});
  // This monitor covers the sinking of either cruiser. GameEndMonitor combines it with the
  // completion handler and the end handler, and is returned so that Show can tie the hints to its
  // event.
  auto& sinkingMonitor = scene.Make<CruiserDestroyedMonitor>(_battle->Mine(), _battle->Theirs());
  return scene.Make<GameEndMonitor>(sinkingMonitor, args.completion, handler, args.statistics);
}

void BattleView::ListenToKeys(const Args& args, IPlayerCruiserFocusHelper& focusHelper) {
  Cruiser& player = _battle->Mine();
  // The commands belong to the local player's faction, so the keys also work for a player on the
  // Reds' side. The filter comes from _navigation, which lets the tutorial restrict hotkeys.
  // Changing the speed is ruled out in a match, just like pausing.
  GetScene().Make<BattleHotkeys>(
      BattleHotkeys::Args{.hotkeys = *args.data.GetGameModel().Hotkeys,
                          .input = InputWF::Instance(),
                          .updater = _battle->Factories().UpdaterProvider().SwitchableUpdater(),
                          .hotkeyFilter = _navigation.HotkeyFilter,
                          .cameraFocuser = _camera->CameraFocuser,
                          .dragTracker = _camera->DragTracker,
                          .speeds = _hud->Speeds(),
                          .buildMenu = _hud->GetBuildMenu(),
                          .navigationButtons = *_navigationButtons,
                          .explanation = _hud->Explanation(),
                          .details = _hud->ItemDetails(),
                          .uiManager = *_uiManager,
                          .commands = _battle->CommandsOf(player.GetFaction()),
                          .playerCruiserFocusHelper = focusHelper,
                          .playerCruiser = player,
                          .enemyCruiser = _battle->Theirs(),
                          .canChangeSpeed = !IsMatch()});
}

// Both players of a match see the same clouds, because their devices derive the same seed. All builds of the game use
// the same standard library, and so the same std::hash.
static uint64_t SeedOfWeather(const BattlePlace& place, const BattleRules& rules) {
  // The hulls are joined in the fixed order of the sides, not as mine and theirs. With sky S and
  // hulls A and B, both devices hash SAB; starting with one's own hull, one device would hash SAB
  // and the other SBA, and their clouds would differ.
  const std::string names = place.sky + rules.sides[0].hull.PrefabName() + rules.sides[1].hull.PrefabName();
  return std::hash<std::string>()(names);
}

void BattleView::ShowSky(const BattlePlace& place) {
  // Levels and side quests are numbered separately, so number 4 can mean two different
  // backgrounds. The flag decides which kind of key is built.
  const SceneObject& background =
      place.isSideQuestBackground ? PrefabFetcher().GetPrefab(data::SideQuestBackgroundImageStatsKey(place.background))
                                  : PrefabFetcher().GetPrefab(data::LevelBackgroundImageStatsKey(place.background));

  // This generator ends with the function, so the sky has to draw its numbers during Initialise
  // and must not keep the reference.
  Random randomOfMatch(SeedOfWeather(place, _battle->Context().rules));  // the same on both devices
  // Outside a match nobody else has to see the same clouds, so the shared generator is used and
  // the seed has no effect.
  Random& randomOfWeather = IsMatch() ? randomOfMatch : Random::Shared();
  _sky->Initialise(*Camera::Main(GetScene()), place.sky, background.Get<BackgroundImageStats>(),
                   _battle->Factories().UpdaterProvider().PerFrameUpdater(), randomOfWeather);
  // Follows Initialise, which receives the same camera, so the display gets the camera's sky as
  // Initialise left it. The sea colour is looked up by the same sky name.
  _hud->SetPlace(*Camera::Main(GetScene())->sky, _sky->FindSky(place.sky).seaColour);
}

IWindManager& BattleView::StartWind() {
  // Wraps the audio source from the scene and ties the wind to the main camera and its settings,
  // so _camera must be filled. Playing starts at once.
  IWindManager& wind =
      GetScene().Make<WindManager>(GetScene().Make<AudioSourceWF>(*_wind), _camera->MainCamera, _camera->Settings);
  wind.Play();
  return wind;
}

TutorialParts BattleView::PartsForTutorial() {
  // Valid in the tutorial only, and after Show: elsewhere _slotPermitter is null and must not be
  // dereferenced. The values are matched to the members of TutorialParts by position, so both
  // orders must change together. The references point into this view and its scene, and must not
  // be used after these are gone.
  return {*_battle,       *_hud, *_menu, *_camera, _navigation, *_navigationButtons, *_uiManager, _uiManagerPermissions,
          *_slotPermitter};
}

}  // namespace warfleet::battle
