#include "scenes/story_scenes.h"

#include "battle/scene/music.h"
#include "core/helper.h"
#include "core/i_scene_navigator.h"
#include "core/input.h"
#include "data/model/application_model.h"
#include "engine/base/random.h"
#include "engine/files/picture.h"
#include "engine/input/input.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/sound/audio.h"
#include "engine/ui/graphics.h"
#include "engine/ui/rect.h"

namespace warfleet::scenes {

static const RegisterComponents<InterstitialSceneGod, CutsceneSceneGod, CreakingWreck, CreditsSceneGod> registered;

void StoryScene::AddFields(Fields& fields) {
  fields.Operation("Exit", [this] { Exit(); });
}

void StoryScene::ShowFrame(float) {
  const IInput& input = InputWF::Instance();
  if (input.GetKeyUp(keys::Escape) || input.GetKeyUp(keys::Space) || input.GetKeyUp(keys::Return)) Exit();
}

bool StoryScene::OnPointer(const PointerEvent& event) {
  if (event.kind != PointerEvent::Kind::Click) return false;
  Exit();
  return true;
}

void StoryScene::Leave(const char* sceneName) { ISceneNavigator::Current().GoToScene(sceneName, true); }

// ---------------------------------------------------------------- before a stage

void InterstitialSceneGod::AddFields(Fields& fields) {
  StoryScene::AddFields(fields);
  fields.Add("picture", picture).Child("Picture");
  fields.Add("chapter", chapter).Child("Plate/Chapter");
  fields.Add("title", title).Child("Plate/Title");
  fields.Add("text", text).Child("Plate/Text");
  fields.Add("plate", plate).Child("Plate");
  fields.Add("wordsAbove", wordsAbove);
  fields.Add("TestingScreen", TestingScreen).Within(1, 8);
}

void InterstitialSceneGod::OnStart() {
  int stage = TestingScreen;
  if (ISceneNavigator::IsThere()) {
    battle::MusicPlayer::Current().PlayCutsceneMusic();
    const int level = data::ApplicationModelProvider::ApplicationModel().SelectedLevel();
    const auto& starts = LevelStages::STAGE_STARTS;
    // Finds the stage that contains the level. The menus open this scene with the first level of a stage.
    stage = static_cast<int>(std::upper_bound(starts.begin(), starts.end(), std::max(0, level - 1)) - starts.begin());
  }
  ShowStage(stage);
  ISceneNavigator::Current().SceneLoaded("StageInterstitialScene");
}

void InterstitialSceneGod::ShowStage(int stage) {
  const std::string number = std::to_string(stage);
  picture->SetSprite(pictures::Find("ui-Stage" + number));
  chapter->SetKey("ScreensScene/UI/Stage" + number + "/Chapter");
  title->SetKey("ScreensScene/UI/Stage" + number + "/Title");
  text->SetKey("ScreensScene/UI/Stage" + number + "/Text");
  if (std::ranges::find(wordsAbove, stage) == wordsAbove.end()) return;
  std::swap(plate->top, plate->bottom);
  plate->Changed();
}

// ---------------------------------------------------------------- after the last battle

void CutsceneSceneGod::OnStart() {
  battle::MusicPlayer::Current().PlayCutsceneMusic();
  ISceneNavigator::Current().SceneLoaded("HuntressCutscene");
}

Task<> CreakingWreck::Creak() {
  const std::vector<AudioSource*> sounds = GameObject().FindAllBelow<AudioSource>();
  for (size_t last = 0; !sounds.empty();) {
    last = (last + 1 + static_cast<size_t>(Random::Shared().Below(std::max(1, static_cast<int>(sounds.size()) - 1)))) %
           sounds.size();
    sounds[last]->Play();
    co_await GetScene().RealSeconds(*this, Random::Shared().Uniform(4.0f, 9.0f));
  }
}

void CreditsSceneGod::AddFields(Fields& fields) {
  StoryScene::AddFields(fields);
  fields.Add("roll", roll).Child("Roll");
  fields.Add("speed", speed);
}

void CreditsSceneGod::OnStart() {
  battle::MusicPlayer::Current().PlayCreditsMusic();
  ISceneNavigator::Current().SceneLoaded("LonelyCreditsScene");
}

// Scrolls the credits up through the window, again and again.
void CreditsSceneGod::ShowLate(float deltaTime) {
  const float distance = ui::Rect::Of(GameObject()).Size().y + roll->Size().y;
  _rolled = distance > 0 ? std::fmod(_rolled + speed * deltaTime, distance) : 0;
  roll->SetOffset({0, _rolled});
}

}  // namespace warfleet::scenes
