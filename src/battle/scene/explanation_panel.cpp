#include "battle/scene/explanation_panel.h"

#include "battle/scene/build_menu.h"
#include "engine/component_type.h"
#include "engine/fields.h"
#include "engine/input.h"
#include "engine/scene.h"
#include "engine/ui/graphics.h"

namespace warfleet::battle {

static const RegisterComponents<ExplanationPanel, ExplanationDismissButton> registered;

void ExplanationPanel::AddFields(Fields& fields) {
  fields.Add("text", text).Child("Text");
  fields.Add("okButton", okButton).Child("Ok");
  fields.Add("doneButton", doneButton).Child("Done");
  fields.Add("buildMenu", buildMenu);
}

void ExplanationPanel::Initialise(ISingleSoundPlayer& soundPlayer) {
  for (ExplanationDismissButton* button : {okButton, doneButton}) {
    button->Initialise(soundPlayer);
    button->SetEnabled(false);
  }
  SetIsVisible(false);
}

void ExplanationPanel::DisplayText(const std::string& shown) {
  if (!IsVisible()) GameObject().Get<ui::Rect>().SetOffset(WayDown());
  SetIsVisible(true);
  text->SetText(shown);
  _textChanged.Raise();
}

// From on top of the cards to beside the categories, if there is room before the details of what is selected.
Vector2 ExplanationPanel::WayDown() const {
  constexpr float gap = 6, details = 502, heightOfLabel = 130;
  if (_makesRoomForLabel) return {0, heightOfLabel};
  const ui::Rect& rect = GameObject().Get<ui::Rect>();
  const Vector2 place = buildMenu->EndOfCategories() + Vector2{gap, 0};
  const float room = buildMenu->GameObject().Get<ui::Rect>().Size().x - details;
  return buildMenu->IsOpen() || place.x + rect.width > room ? Vector2{}
                                                            : Vector2{place.x - rect.left, place.y - rect.bottom};
}

// While the battle goes on: in a pause they belong to the menu. What has just appeared is yet to be read.
void ExplanationPanel::ShowFrame(float) {
  ExplanationDismissButton* const shown = okButton->GameObject().IsActiveInScene()     ? okButton
                                          : doneButton->GameObject().IsActiveInScene() ? doneButton
                                                                                       : nullptr;
  const bool isNew = std::exchange(_button, shown) != shown;
  const Input& input = Input::Current();
  const bool isPressed = input.WasReleased(keys::Return) || input.WasReleased(keys::Space);
  if (shown && !isNew && isPressed && GetScene().GetClock().TimeScale() > 0) shown->TriggerClick();
}

void ExplanationPanel::ShowLate(float) {
  constexpr float perSecond = 12;
  ui::Rect& rect = GameObject().Get<ui::Rect>();
  const float step = std::min(1.0f, perSecond * GetScene().GetClock().UnscaledDeltaTime());
  rect.SetOffset(Lerp(rect.Offset(), WayDown(), step));
}

const std::string& ExplanationPanel::Text() const { return text->GetText(); }

}  // namespace warfleet::battle
