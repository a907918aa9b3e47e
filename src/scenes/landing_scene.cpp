#include "scenes/landing_scene.h"

#include "core/input.h"
#include "core/services.h"
#include "core/sound_players.h"
#include "core/string_tables.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "data/model/game_model.h"
#include "engine/app.h"
#include "engine/base/log.h"
#include "engine/drawing/screen.h"
#include "engine/files/preferences.h"
#include "engine/objects/fields.h"
#include "engine/objects/scenes.h"
#include "engine/ui/texts.h"
#include "scenes/loading_screen.h"
#include "ui/buttons.h"

namespace warfleet::scenes {

static const RegisterComponents<LandingSceneGod> registered;
static LandingSceneGod* s_instance = nullptr;

LandingSceneGod* LandingSceneGod::Instance() { return s_instance; }

void LandingSceneGod::AddFields(Fields& fields) { fields.Add("notice", notice).Child("Notice/Plate"); }

void LandingSceneGod::OnStart() {
  if (s_instance) return;
  s_instance = this;
  Application::Failed() = [this](const std::exception& reason) { SceneFailed(reason); };
  Open();
}

void LandingSceneGod::OnRemoved() {
  if (s_instance != this) return;
  s_instance = nullptr;
  Application::Failed() = nullptr;
  ISceneNavigator::SetCurrent(nullptr);
  battle::MusicPlayer::SetCurrent(nullptr);
  ui::ElementWithClickSound::SharedSoundPlayer() = nullptr;
  Services::Current().authentication->SignOut();
}

Task<> LandingSceneGod::Open() {
  try {
    co_await Start();
  } catch (const std::exception& exception) {
    Application::FailAsDamaged(exception);
  }
}

Task<> LandingSceneGod::Start() {
  LocTableFactory& tables = LocTableFactory::Instance();
  _commonStrings = co_await tables.LoadCommonTableAsync();
  _hecklesStrings = &tables.LoadTable(LocTableFactory::TableName::HECKLES);
  _screensSceneStrings = co_await tables.LoadScreensSceneTableAsync();

  _musicSource = std::make_unique<AudioSourceWF>(GameObject().Get<AudioSource>());
  _musicSoundPlayer = std::make_unique<SingleSoundPlayer>(_soundFetcher, *_musicSource);
  _music = std::make_unique<battle::MusicPlayer>(*_musicSoundPlayer);
  battle::MusicPlayer::SetCurrent(_music.get());
  _clickSource = std::make_unique<AudioSourceWF>(GameObject().Child("Clicks").Get<AudioSource>());
  _clickSoundPlayer = std::make_unique<SingleSoundPlayer>(_soundFetcher, *_clickSource);
  ui::ElementWithClickSound::SharedSoundPlayer() = _clickSoundPlayer.get();
  Scenes::Current().Keep(GameObject());
  ISceneNavigator::SetCurrent(this);
  _hintProviders = std::make_unique<HintProviders>(_random, *_commonStrings, SystemInfoWF::Instance().IsHandheld());
  _hintProvider = std::make_unique<CompositeHintProvider>(
      _hintProviders->BasicHints, _hintProviders->AdvancedHints,
      data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel(), _random);

  data::OnlineStart& online = data::ApplicationModelProvider::ApplicationModel().Online();
  if (online.PayStake()) Tell(_commonStrings->GetString("LeftMatch"));
  online.Begin();
  GoToScene("ScreensScene", true);
}

void LandingSceneGod::GoToScene(const std::string& sceneName, bool stopMusic) {
  if (_isLeaving || sceneName == _target) return;
  const bool isTutorial = data::ApplicationModelProvider::ApplicationModel().IsTutorial();
  const bool leadsToBattle = sceneName == "BattleScene" || sceneName == "PvPBootScene";
  if (_nextHint.empty() && leadsToBattle && !isTutorial) NewHint();
  _loadingScreenHint = leadsToBattle && !isTutorial ? _nextHint : "";
  if (leadsToBattle) _nextHint.clear();
  if (stopMusic) _music->Stop();
  if (_target.empty()) {
    ChangeScene(sceneName);
  } else {
    _next = sceneName;
  }
}

const std::string& LandingSceneGod::NewHint() {
  constexpr size_t remembered = 3;
  constexpr int tries = 100;
  const data::GameModel& game = data::ApplicationModelProvider::ApplicationModel().GetDataProvider().GetGameModel();
  const std::string ofCruisers =
      game.UnlockedHulls().size() > 1 ? "" : _commonStrings->GetString("Hints/HowToChangeCruiser");
  const auto isUseless = [&] {  // heard lately, or of cruisers that nobody has won yet
    return _nextHint == ofCruisers || std::ranges::find(_lastHints, _nextHint) != _lastHints.end();
  };
  _nextHint = _hintProvider->GetHint();
  for (int i = 0; i < tries && isUseless(); ++i) _nextHint = _hintProvider->GetHint();
  _lastHints.push_back(_nextHint);
  if (_lastHints.size() > remembered) _lastHints.erase(_lastHints.begin());
  return _nextHint;
}

Task<> LandingSceneGod::ChangeScene(std::string sceneName) {
  _target = sceneName;
  _isLeaving = true;
  try {
    co_await Scenes::Current().Load(sceneName == "PvPBootScene" ? "PvPInitializeScene" : "LoadingScene");
    co_await GetScene().NextFrame(*this);  // the old scene's last frame may have failed, which is told at its end
    _isLeaving = false;
    _lastSceneLoaded.clear();
    co_await Scenes::Current().LoadBeside(sceneName);
  } catch (const std::exception& exception) {
    _isLeaving = false;
    SceneFailed(exception);
  }
  while (_lastSceneLoaded != sceneName && _next.empty()) co_await GetScene().NextFrame(*this);
  // What the curtain hides is drawn behind it, and it falls when no picture is missing there.
  for (int frame = 0; frame < 2 || (frame < 60 && Screen::Current().lacksPictures && _next.empty()); ++frame)
    co_await GetScene().NextFrame(*this);
  if (SceneObject* const curtain = Curtain().Get()) curtain->Remove();
  _target.clear();
  if (!_next.empty()) GoToScene(std::exchange(_next, ""), false);
}

// ---------------------------------------------------------------- when something fails

void LandingSceneGod::SceneLoaded(const std::string& sceneName) {
  log::Message(sceneName + " is ready.");
  _lastSceneLoaded = sceneName;
  _loadedAt = GetScene().GetClock().UnscaledTime();
}

void LandingSceneGod::SceneFailed(const std::exception& reason) {
  constexpr char menus[] = "ScreensScene";
  log::Exception(reason, _target.empty() ? "Something failed" : _target + " cannot be set up");
  if (_isLeaving) return;  // what fails is gone in a moment
  const bool isInMenus = (_target.empty() ? _lastSceneLoaded : _target) == menus;
  const bool didTheyStand = _target.empty() && GetScene().GetClock().UnscaledTime() > _loadedAt + 1;
  if (isInMenus && !didTheyStand && _isRecovering)
    return Application::Fail("The game cannot show its menus. It may be damaged: please install it again.");
  _isRecovering = true;
  Tell(_commonStrings->GetString("UI/SomethingFailed"));
  Scenes::Current().GetClock().SetTimeScale(1);
  data::ApplicationModel& application = data::ApplicationModelProvider::ApplicationModel();
  application.Mode = GameMode::Campaign;
  application.ShowPostBattleScreen = false;
  if (_target.empty()) {
    ChangeScene(menus);
  } else {
    _next = menus;
  }
}

// What the player must hear of his saved game and his coupons; each is told once.
std::string LandingSceneGod::TakeTroubleWithFiles() const {
  data::DataProvider& data = data::ApplicationModelProvider::ApplicationModel().GetDataProvider();
  const auto about = [&](const char* text, const std::string& file) {
    return texts::Fill(_commonStrings->GetString(text), {file});
  };
  if (const std::string file = data.TakeKeptFile(); !file.empty()) return about("UI/SaveUnreadable", file);
  if (const std::string file = data.TakeDamagedFile(); !file.empty()) return about("UI/SaveDamaged", file);
  if (const std::string file = Preferences::Current().TakeDamagedFile(); !file.empty())
    return about("UI/CouponsDamaged", file);
  return data.TakeSaveTrouble() ? _commonStrings->GetString("UI/NotSaved") : "";
}

// In front of every scene, once it stands.
void LandingSceneGod::ShowFrame(float) {
  if (!_commonStrings || !_target.empty()) return;
  if (_message.empty()) _message = TakeTroubleWithFiles();
  if (!_message.empty() && notice->ShowMessage(_message)) _message.clear();
}

}  // namespace warfleet::scenes
