/*
 * Fills in the loading screen once, as it is created, and makes it the curtain that covers the
 * scene. Its hint comes from the landing scene, so that must have been chosen before this screen
 * is created. Two independent components handle the animations: one picks a random starting point,
 * the other switches animators off while there is no input.
 */
#include "scenes/loading_screen.h"

#include "core/services.h"
#include "core/string_tables.h"
#include "data/model/application_model.h"
#include "data/model/data_provider.h"
#include "engine/base/device.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/drawing/animation.h"
#include "engine/input/input.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/graphics.h"
#include "engine/ui/texts.h"
#include "scenes/landing_scene.h"

namespace warfleet::scenes {

static const RegisterComponents<LoadingScreenController, RandomAnimationStart, StandsStill> registered;
static LoadingScreenController* s_instance = nullptr;

static Ref<SceneObject> s_curtain;
const Ref<SceneObject>& Curtain() { return s_curtain; }
void SetCurtain(SceneObject& object) { s_curtain = object; }

LoadingScreenController* LoadingScreenController::Instance() { return s_instance; }

void LoadingScreenController::AddFields(Fields& fields) {
  fields.Add("loadingText", loadingText).Child("Panel/Advice");
  fields.Add("SubTitle", SubTitle).Child("Panel/Head/SubTitle");
  fields.Add("idButton", idButton).Child("Id");
  fields.Add("idText", idText).Child("Id/Label");
  fields.Add("idHighlight", idHighlight).Child("Id/Copied");
  fields.Operation("CopyID", [this] { CopyID(); });
}

void LoadingScreenController::OnCreated() {
  s_instance = this;
  SetCurtain(GameObject());
  const ILocTable& strings = LocTableFactory::Instance().LoadTable(LocTableFactory::TableName::COMMON);
  SubTitle->SetText(texts::Capitals(strings.GetString("GameNameSubtitle")));

  const LandingSceneGod* const landing = LandingSceneGod::Instance();
  const std::string hint = landing ? landing->LoadingScreenHint() : "";
  // Without a landing scene, or when it has no hint, the general starting text is shown.
  loadingText->SetText(hint.empty() ? strings.GetString("UI/LoadingScreen/StartingText") : hint);

  const std::string id = Services::Current().authentication->PlayerId();
  // Without a player ID there is nothing to copy, so the button is hidden along with its label.
  idButton->SetActive(!id.empty());
  idText->SetText("ID: " + id);
}

void LoadingScreenController::OnRemoved() {
  // Another instance may have registered itself by now, and its pointer must survive the removal
  // of this one.
  if (s_instance == this) s_instance = nullptr;
}

void LoadingScreenController::OnQuit() {
  data::ApplicationModelProvider::ApplicationModel().GetDataProvider().SaveAndReport();
}

void LoadingScreenController::CopyID() {
  Device::CopyText(Services::Current().authentication->PlayerId());
  // Not awaited, so CopyID returns while the highlight is still showing.
  ShowCopied();
}

Task<> LoadingScreenController::ShowCopied() {
  constexpr float seconds = 0.8f;
  idHighlight->SetActive(true);
  co_await GetScene().RealSeconds(*this, seconds);
  idHighlight->SetActive(false);
}

void RandomAnimationStart::AddFields(Fields& fields) {
  fields.Add("animationName", animationName);
  fields.Add("earliestAnimationStartTime", earliestAnimationStartTime);
  fields.Add("latestAnimationStartTime", latestAnimationStartTime);
}

void RandomAnimationStart::OnStart() {
  Animator* const animator = GameObject().Find<Animator>();
  if (!animator) return log::Error("Animator component not found.");
  latestAnimationStartTime = std::min(latestAnimationStartTime, 1.0f);
  // Capped after the latest time, which is its upper bound. With 0.7 as earliest and 0.4 as
  // latest, both become 0.4 and the start is no longer random.
  earliestAnimationStartTime = std::clamp(earliestAnimationStartTime, 0.0f, latestAnimationStartTime);
  animator->Play(animationName, Random::Shared().Uniform(earliestAnimationStartTime, latestAnimationStartTime));
}

void StandsStill::AddFields(Fields& fields) { fields.Add("after", _after).Main().Within(0, 1000); }

void StandsStill::ShowLate(float) {
  _untouchedFor = Input::Current().IsUsed() ? 0 : _untouchedFor + GetScene().GetClock().UnscaledDeltaTime();
  // If _after is 0, this is false even during input, as 0 < 0 fails. If it is 5, input after a
  // stop resets the count to 0 and animations resume.
  const bool moves = _untouchedFor < _after;
  // Animators are touched only when the state changes, not on each call.
  if (moves == _moves) return;
  _moves = moves;
  for (Animator* animator : GameObject().FindAllBelow<Animator>()) animator->SetEnabled(moves);
}

}  // namespace warfleet::scenes
