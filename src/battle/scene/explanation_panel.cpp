#include "battle/scene/explanation_panel.h"

#include "battle/scene/build_menu.h"
#include "engine/input/input.h"
#include "engine/objects/fields.h"
#include "engine/objects/scene.h"
#include "engine/ui/graphics.h"
#include "engine/ui/keys.h"

namespace warfleet::battle {

static const RegisterComponents<ExplanationPanel, ExplanationDismissButton> registered;

void ExplanationPanel::AddFields(Fields& fields) {
  fields.Add("text", text).Child("Text");
  fields.Add("okButton", okButton).Child("Ok");
  fields.Add("doneButton", doneButton).Child("Done");
  fields.Add("buildMenu", buildMenu);
  fields.Add("details", details);
}

void ExplanationPanel::Initialise(ISingleSoundPlayer& soundPlayer) {
  for (ExplanationDismissButton* button : {okButton, doneButton}) {
    button->Initialise(soundPlayer);
    button->SetEnabled(false);
  }
  SetIsVisible(false);
}

void ExplanationPanel::DisplayText(const std::string& shown) {
  const bool wasVisible = IsVisible();
  SetIsVisible(true);
  GameObject().FindAbove<ui::Canvas>()->Layout();  // so that the text is measured at the size in which it is shown
  text->SetText(shown);
  FitText();
  if (!wasVisible) GameObject().Get<ui::Rect>().SetOffset(FindOffset());
  _textChanged.Raise();
}

// Makes the panel only as wide as its words need, with lines of about the same length.
void ExplanationPanel::FitText() {
  constexpr float widest = 640, spare = 10;  // in display units; spare: because layouts round to pixels
  ui::Rect& rect = ui::Rect::Of(text->GameObject());
  rect.SetWidth(rect.FindNarrowestWidth(widest) + spare);
}

// Returns the panel's offset from the middle of the display, above the cards. The panel moves down beside the build
// menu if there is room, and it moves up while a help label needs its place. It is centred between what is on its
// left and the corner of the details, even if they are closed, because they open whenever the pointer is over a card.
Vector2 ExplanationPanel::FindOffset() const {
  constexpr float gap = 8, viewButtonsEnd = 372, heightOfLabel = 140;  // in display units
  ui::Rect& rect = GameObject().Get<ui::Rect>();
  const Vector2 menu = buildMenu->LowerRightCorner();
  const float down = menu.y - rect.bottom;
  if (buildMenu->IsInvisible()) return {0, down};

  const float widthOfDisplay = buildMenu->GameObject().Get<ui::Rect>().Size().x;
  const float rightEnd = widthOfDisplay - details->right - details->width;
  const auto findMiddle = [=](float leftEnd) { return (leftEnd + rightEnd - widthOfDisplay) / 2; };
  const bool hasRoomBelow = rect.NaturalWidth() + 2 * gap <= rightEnd - menu.x;
  if (hasRoomBelow) return {findMiddle(menu.x), down};
  return {findMiddle(viewButtonsEnd), _makesRoomForLabel ? heightOfLabel : 0};
}

ExplanationDismissButton* ExplanationPanel::ShownButton() const {
  for (ExplanationDismissButton* button : {okButton, doneButton}) {
    if (button->GameObject().IsActiveInScene()) return button;
  }
  return nullptr;
}

// Shows players who use the keyboard that Return presses this button.
static void MarkForReturn(SceneObject& button) {
  if (Input::Current().LastInputDevice() == InputDevice::Keys)
    ui::keys::MarkReturnTarget(ui::Rect::Of(button).ScreenBox());
}

void ExplanationPanel::ShowFrame(float) {
  ExplanationDismissButton* const shown = ShownButton();
  const bool hasJustAppeared = shown != _lastShownButton;
  _lastShownButton = shown;
  const bool areKeysForMenu = ui::keys::WereUsedLast();
  if (!shown || areKeysForMenu) return;
  if (!_ignoresReturn) MarkForReturn(shown->GameObject());
  if (hasJustAppeared) return;  // a key released now was meant for what was there before

  Input& input = Input::Current();
  const bool isPressed = input.WasReleased(keys::Space) || (!_ignoresReturn && input.WasReleased(keys::Return));
  if (!isPressed) return;
  input.Consume(keys::Return);  // Return must not also act on the battlefield
  shown->TriggerClick();
}

void ExplanationPanel::ShowLate(float) {
  constexpr float perSecond = 12;
  ui::Rect& rect = GameObject().Get<ui::Rect>();
  const float step = std::min(1.0f, perSecond * GetScene().GetClock().UnscaledDeltaTime());
  rect.SetOffset(Lerp(rect.Offset(), FindOffset(), step));
}

const std::string& ExplanationPanel::Text() const { return text->GetText(); }

}  // namespace warfleet::battle
