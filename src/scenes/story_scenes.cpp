#include "scenes/story_scenes.h"

#include "battle/scene/music.h"
#include "core/collections.h"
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

void StoryScene::Leave(const char* sceneName) { ISceneNavigator::Current().GoToScene(sceneName, /*stopMusic=*/true); }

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

// Returns the stage that contains a level, or 1 if no level has been chosen yet. Stages and levels count from 1.
static int StageOf(int level) {
  const int index = std::max(0, level - 1);
  return static_cast<int>(std::ranges::count_if(LevelStages::STAGE_STARTS, [&](int start) { return start <= index; }));
}

void InterstitialSceneGod::OnStart() {
  int stage = TestingScreen;
  if (ISceneNavigator::IsThere()) {
    battle::MusicPlayer::Current().PlayCutsceneMusic();
    stage = StageOf(data::ApplicationModelProvider::ApplicationModel().SelectedLevel());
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
  if (Contains(wordsAbove, stage)) MovePlateToTop();
}

// Turns the plate's distance from the lower edge into one from the upper edge.
void InterstitialSceneGod::MovePlateToTop() {
  std::swap(plate->top, plate->bottom);
  plate->Changed();
}

void CutsceneSceneGod::OnStart() {
  battle::MusicPlayer::Current().PlayCutsceneMusic();
  ISceneNavigator::Current().SceneLoaded("HuntressCutscene");
}

// Returns a random index other than the current one, by moving on 1 to size - 1 places and wrapping around.
static size_t PickOther(size_t current, size_t size) {
  const int numOfOthers = std::max(1, static_cast<int>(size) - 1);
  const auto steps = 1 + static_cast<size_t>(Random::Shared().Below(numOfOthers));
  return (current + steps) % size;
}

Task<> CreakingWreck::Creak() {
  constexpr float minPauseInS = 4, maxPauseInS = 9;
  const std::vector<AudioSource*> sounds = GameObject().FindAllBelow<AudioSource>();
  if (sounds.empty()) co_return;

  size_t current = 0;
  while (true) {
    current = PickOther(current, sounds.size());
    sounds[current]->Play();
    co_await GetScene().RealSeconds(*this, Random::Shared().Uniform(minPauseInS, maxPauseInS));
  }
}

void CreditsSceneGod::AddFields(Fields& fields) {
  StoryScene::AddFields(fields);
  fields.Add("roll", roll).Child("Column/Roll");
  fields.Add("speed", speed);
}

void CreditsSceneGod::OnStart() {
  battle::MusicPlayer::Current().PlayCreditsMusic();
  ISceneNavigator::Current().SceneLoaded("LonelyCreditsScene");
}

// Scrolls the credits up through the window, again and again.
void CreditsSceneGod::ShowLate(float deltaTime) {
  const float windowHeight = ui::Rect::Of(GameObject()).Size().y;
  const float distance = windowHeight + roll->Size().y;
  _rolled = distance > 0 ? std::fmod(_rolled + speed * deltaTime, distance) : 0;
  roll->SetOffset({0, _rolled - windowHeight});
  FadeAtEdges();
}

// Fades out what comes close to the upper or lower edge of the window, so that no line is cut off there.
void CreditsSceneGod::FadeAtEdges() const {
  constexpr float distance = 90;  // in units, over which a credit fades
  const Bounds window = ui::Rect::Of(GameObject()).ScreenBox();
  for (ui::Rect* credit : roll->Children()) {
    const Bounds box = credit->ScreenBox();
    const float room = std::min(box.min.y - window.min.y, window.max.y - box.max.y) / credit->PixelsPerUnit();
    credit->GameObject().Get<ui::CanvasGroup>().alpha = std::clamp(room / distance, 0.0f, 1.0f);
  }
}

}  // namespace warfleet::scenes
