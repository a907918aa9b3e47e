#include "scenes/screens_scene.h"

#include "battle/hulls/bodykits.h"
#include "core/helper.h"
#include "core/input.h"
#include "core/string_tables.h"
#include "data/content/static_sound_keys.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/base/enums.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/sound/audio.h"
#include "engine/ui/texts.h"
#include "scenes/landing_scene.h"
#include "screens/edition.h"
#include "screens/hub_screen.h"
#include "screens/levels_screen.h"
#include "screens/loot.h"
#include "screens/shop_screen.h"
#include "ui/buttons.h"
#include "ui/message_box.h"

namespace warfleet::scenes {

static const RegisterComponents<ScreensSceneGod> registered;

static constexpr int NoBodykit = -1;

// The level whose chapter picture is being shown; 0: none. Static, because the menus are unloaded meanwhile.
static int s_levelToShowCutscene = 0;
static bool s_wasAtHome = false, s_wasOnCharts = false;  // where the player was before the picture opened
static bool s_haveOpened = false;                        // the menus have been opened since the game started
static bool s_isInvitationDue = false;  // opens with the harbour, where it isn't in the way of players who continue
static int s_lastStoryLevel = 0;        // level whose chapter picture was shown last; it isn't shown twice in a row

static void LeaveFor(const char* scene) { ISceneNavigator::Current().GoToScene(scene, /*stopMusic=*/true); }

void ScreensSceneGod::AddFields(Fields& fields) {
  const auto screen = [&](const char* name, screens::ScreenController*& field, const char* child) {
    fields.Add(name, field).Child(child).Optional();
  };
  screen("homeScreen", homeScreen, "HomeScreen");
  screen("levelsScreen", levelsScreen, "LevelsScreen");
  screen("postBattleScreen", postBattleScreen, "PostBattleScreen");
  screen("loadoutScreen", loadoutScreen, "LoadoutScreen");
  screen("settingsScreen", settingsScreen, "SettingsScreen");
  screen("hubScreen", hubScreen, "HubScreen");
  screen("trashScreen", trashScreen, "TrashScreen");
  screen("chooseDifficultyScreen", chooseDifficultyScreen, "ChooseDifficultyScreen");
  screen("skirmishScreen", skirmishScreen, "SkirmishScreen");
  screen("shopPanelScreen", shopPanelScreen, "ShopPanelScreen");
}

void ScreensSceneGod::OnStart() {
  try {
    Open();
  } catch (const std::exception& exception) {
    ISceneNavigator::Current().SceneFailed(exception);
  }
}

void ScreensSceneGod::CreateServices() {
  const LandingSceneGod* const landing = LandingSceneGod::Instance();
  data::ApplicationModel& application = data::ApplicationModelProvider::ApplicationModel();
  using Table = LocTableFactory::TableName;
  LocTableFactory& tables = LocTableFactory::Instance();
  _services.reset(new screens::ScreenServices{
      .god = *this,
      .soundPlayer = *_soundPlayer,
      .music = landing ? landing->Music() : *_ownMusic,
      .application = application,
      .data = application.GetDataProvider(),
      .prefabs = _prefabFetcher,
      .commonStrings = tables.LoadTable(Table::COMMON),
      .screensStrings = tables.LoadTable(Table::SCREENS_SCENE),
      .storyStrings = tables.LoadTable(Table::STORY),
  });
}

void ScreensSceneGod::Open() {
  SetUpSound();
  CreateServices();
  _services->data.GetGameModel().ID_Bodykit_AIbot = NoBodykit;  // the last opponent's bodykit is no longer needed
  for (screens::ScreenController* screen :
       {homeScreen, levelsScreen, postBattleScreen, loadoutScreen, settingsScreen, hubScreen, trashScreen,
        chooseDifficultyScreen, skirmishScreen, shopPanelScreen}) {
    if (screen) screen->Initialise(*_services);
  }
  Begin();
  ISceneNavigator::Current().SceneLoaded("ScreensScene");
}

void ScreensSceneGod::SetUpSound() {
  _audioSource = std::make_unique<AudioSourceWF>(GameObject().Get<AudioSource>());
  _soundPlayer = std::make_unique<SingleSoundPlayer>(_soundFetcher, *_audioSource);
  if (LandingSceneGod::Instance()) return;  // it provides the music and the sound of clicks

  ui::ElementWithClickSound::SharedSoundPlayer() = _soundPlayer.get();
  AudioSource& music = GetScene().AddObject("Music").Add<AudioSource>();
  music.kind = SoundKind::Music;
  _ownMusicSource = std::make_unique<AudioSourceWF>(music);
  _ownMusicPlayer = std::make_unique<SingleSoundPlayer>(_soundFetcher, *_ownMusicSource);
  _ownMusic = std::make_unique<battle::MusicPlayer>(*_ownMusicPlayer);
}

void ScreensSceneGod::Begin() {
  data::ApplicationModel& application = _services->application;
  if (!application.ShowPostBattleScreen) screens::LootManager(_services->data).HandOverForgottenLoot();
  _services->data.SaveGame();
  const bool isFirstTime = !std::exchange(s_haveOpened, true);
  if (isFirstTime) s_isInvitationDue = screens::IsInvitationDue();
  OpenFirstScreen();
  StartOnline();
}

// Connects to the online service, and tells the player if matches need a newer version of the game.
void ScreensSceneGod::StartOnline() {
  data::OnlineStart& online = _services->application.Online();
  Listen(online.Matches().ValueChanged(), [&online] {
    if (online.Matches().Value() == data::MatchService::UpdateNeeded)
      ui::MessageBox::Tell(texts::Find("ScreensScene/UpdateForMatches"));
  });
  online.Begin();
}

void ScreensSceneGod::OpenFirstScreen() {
  data::ApplicationModel& application = _services->application;
  const bool isAfterBattle = std::exchange(application.ShowPostBattleScreen, false);
  if (application.Mode == GameMode::PvP_1VS1) return GotoHubScreen();
  if (isAfterBattle && postBattleScreen) return GoToScreen(postBattleScreen, /*playDefaultMusic=*/false);
  if (application.Mode == GameMode::CoinBattle) return ReturnFromCoinBattle();
  ContinueOrGoHome();
}

void ScreensSceneGod::ReturnFromCoinBattle() {
  const data::ApplicationModel& application = _services->application;
  if (application.CoinBattleLevelNum > 0) return GoToTrashScreen(application.CoinBattleLevelNum);
  GotoHubScreen();
  if (!application.UserWonSkirmish && hubScreen)
    hubScreen->GameObject().Get<screens::BattleHubScreensController>().ShowCoinBattleDefeat();
}

void ScreensSceneGod::ContinueOrGoHome() {
  if (s_levelToShowCutscene == 0) return GoToHomeScreen();
  GoToTrashScreen(s_levelToShowCutscene);
  _rootScreen = s_wasAtHome ? homeScreen : hubScreen;
  _previousScreen = s_wasOnCharts ? levelsScreen : _rootScreen;
}

void ScreensSceneGod::GoToScreen(screens::ScreenController* destination, bool playDefaultMusic) {
  if (!destination || destination == _currentScreen) return;
  if (_currentScreen) {
    _currentScreen->OnDismissing();
    _currentScreen->GameObject().SetActive(false);
    _soundPlayer->PlaySound(data::SoundKeys::UI::ScreenChange);
  }

  _previousScreen = std::exchange(_currentScreen, destination);
  if (destination == homeScreen || destination == hubScreen) _rootScreen = destination;
  destination->GameObject().SetActive(true);
  destination->OnPresenting();
  if (playDefaultMusic) _services->music.PlayScreensSceneMusic();
  // Asks again whether it's due, because the player may have invited friends from the market in the meantime.
  const bool mustInvite = destination == hubScreen && std::exchange(s_isInvitationDue, false);
  if (mustInvite && screens::IsInvitationDue()) screens::OpenInvitation();
}

// Returns to the home screen or the harbour. If the trash screen was opened from somewhere else, it leads back to the
// charts.
void ScreensSceneGod::GoBack() {
  const data::ApplicationModel& application = _services->application;
  const bool cameFromRoot = _previousScreen == homeScreen || _previousScreen == hubScreen;
  if (_currentScreen != trashScreen || cameFromRoot) return GoToScreen(_rootScreen ? _rootScreen : hubScreen);

  GoToLevelsScreen();
  if (levelsScreen && application.Mode == GameMode::SideQuest)
    levelsScreen->GameObject().Get<screens::LevelsScreenController>().ShowSideQuest(application.SelectedSideQuestID());
}

void ScreensSceneGod::SelectLevel(int levelNum) {
  data::ApplicationModel& application = _services->application;
  if (application.Mode == GameMode::CoinBattle) {
    application.CoinBattleLevel = levelNum;
  } else {
    application.SetSelectedLevel(levelNum);
  }
}

// Returns whether a chapter of the campaign begins with this level, and its picture hasn't just been shown.
bool ScreensSceneGod::MustShowChapter(int levelNum) const {
  return _services->application.Mode == GameMode::Campaign && LevelStages::IsFirstOfStage(levelNum) &&
         levelNum != s_lastStoryLevel && Templates::SceneExists("StageInterstitialScene");
}

bool ScreensSceneGod::HasTrashTalk() const {
  const GameMode mode = _services->application.Mode;
  return trashScreen && (mode == GameMode::Campaign || mode == GameMode::CoinBattle);
}

// Shows the captains' trash talk before a battle. The first level of a chapter begins with the chapter's picture, and
// battles without trash talk begin immediately.
void ScreensSceneGod::GoToTrashScreen(int levelNum) {
  SelectLevel(levelNum);
  if (MustShowChapter(levelNum)) return ShowChapter(levelNum);

  s_levelToShowCutscene = 0;
  _services->data.GetGameModel().ID_Bodykit_AIbot = ChooseBodykitForAI(levelNum);
  _services->data.SaveGame();
  if (!HasTrashTalk()) return LoadBattleScene();
  GoToScreen(trashScreen, /*playDefaultMusic=*/false);
}

// Opens the picture of the chapter that begins with this level. The menus go on to the level afterwards.
void ScreensSceneGod::ShowChapter(int firstLevel) {
  s_levelToShowCutscene = s_lastStoryLevel = firstLevel;
  s_wasAtHome = _rootScreen == homeScreen;
  s_wasOnCharts = _currentScreen != homeScreen && _currentScreen != hubScreen;
  _services->data.GetGameModel().ID_Bodykit_AIbot = NoBodykit;
  _services->data.SaveGame();
  LeaveFor("StageInterstitialScene");
}

void ScreensSceneGod::GoStraightToTrashScreen(int levelNum) {
  SelectLevel(levelNum);
  if (!HasTrashTalk()) return LoadBattleScene();
  s_levelToShowCutscene = 0;
  GoToScreen(trashScreen, /*playDefaultMusic=*/false);
}

static void SelectSideQuest(data::ApplicationModel& application, int sideQuestID) {
  application.Mode = GameMode::SideQuest;
  application.SetSelectedSideQuestID(sideQuestID);
}

void ScreensSceneGod::GoToSideQuestTrashScreen(int sideQuestID, int firstLevelOfStage) {
  const bool entersOtherStage = firstLevelOfStage != SameStage;
  if (entersOtherStage) _services->application.SetSelectedLevel(firstLevelOfStage + 1);  // levels count from 1
  SelectSideQuest(_services->application, sideQuestID);
  s_levelToShowCutscene = 0;
  _services->data.GetGameModel().ID_Bodykit_AIbot = NoBodykit;
  _services->data.SaveGame();
  if (!trashScreen) return LoadBattleScene();
  GoToScreen(trashScreen, /*playDefaultMusic=*/false);
}

// Returns the bodykit of this level's opponent, or NoBodykit. Opponents have one in a fifth of the coin battles.
int ScreensSceneGod::ChooseBodykitForAI(int levelNum) const {
  const bool isCoinBattle = _services->application.Mode == GameMode::CoinBattle;
  const bool hasBodykit = isCoinBattle && Random::Shared().Below(5) == 2;
  return hasBodykit ? FindRandomBodykitForAI(levelNum) : NoBodykit;
}

// Returns a random bodykit that fits the hull of this level's opponent, or NoBodykit if there is none.
int ScreensSceneGod::FindRandomBodykitForAI(int levelNum) const {
  const std::string hull = _services->data.GetLevel(levelNum).Hull.PrefabName();
  std::vector<int> fitting;
  for (int i = 0; i < static_cast<int>(_services->data.GetGameModel().Bodykits.size()); ++i) {
    const battle::Bodykit* const bodykit = battle::FindBodykit(i);
    if (bodykit && bodykit->cruiserType == hull) fitting.push_back(i);
  }
  return fitting.empty() ? NoBodykit : Random::Shared().Item(fitting);
}

void ScreensSceneGod::GoToBodykitsShop(const data::HullKey& hull) {
  GotoShopScreen();
  if (shopPanelScreen) shopPanelScreen->GameObject().Get<screens::ShopPanelScreenController>().OpenFromShipyard(hull);
}

void ScreensSceneGod::LoadBattleScene() { LeaveFor("BattleScene"); }

void ScreensSceneGod::LoadBattleSceneSideQuest(int sideQuestID) {
  _services->application.SetSelectedSideQuestID(sideQuestID);
  _services->application.Mode = GameMode::SideQuest;
  LoadBattleScene();
}

void ScreensSceneGod::LoadCreditsScene() { LeaveFor("LonelyCreditsScene"); }
void ScreensSceneGod::LoadCutsceneScene() { LeaveFor("HuntressCutscene"); }
void ScreensSceneGod::LoadPvPBattleScene() { LeaveFor("PvPBootScene"); }

std::string ScreensSceneGod::Advice() {
  LandingSceneGod* const landing = LandingSceneGod::Instance();
  return landing ? landing->NewHint() : "";
}

void ScreensSceneGod::ShowFrame(float) {
  if (_currentScreen && InputWF::Instance().GetKeyUp(keys::Escape)) _currentScreen->Cancel();
}

void ScreensSceneGod::OnRemoved() {
  if (ui::ElementWithClickSound::SharedSoundPlayer() == _soundPlayer.get())
    ui::ElementWithClickSound::SharedSoundPlayer() = nullptr;
}

void ScreensSceneGod::OnQuit() {
  if (_services) _services->data.SaveAndReport();
}

}  // namespace warfleet::scenes
