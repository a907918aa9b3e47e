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
}

void ExplanationPanel::Initialise(ISingleSoundPlayer& soundPlayer) {
  for (ExplanationDismissButton* button : {okButton, doneButton}) {
    button->Initialise(soundPlayer);
    button->SetEnabled(false);
  }
  SetIsVisible(false);
}

void ExplanationPanel::MakeRoomForLabel(bool isShown) {
  _makesRoomForLabel = isShown;
  UncoverDismissButton(IsVisible());
}

// Tells the build menu whether this panel or a help label covers the place above its cards.
void ExplanationPanel::UncoverDismissButton(bool isVisible) const {
  const bool isPlaceCovered = isVisible || _makesRoomForLabel;
  buildMenu->KeepDismissButtonBeyond(isPlaceCovered ? FindMiddle() + Width() / 2 : 0);
}

void ExplanationPanel::DisplayText(const std::string& shown) {
  if (!IsVisible()) GameObject().Get<ui::Rect>().SetOffset(FindOffset());
  SetIsVisible(true);
  text->SetText(shown);
  _textChanged.Raise();
}

// Returns the panel's offset from its default place above the cards. The panel moves down beside the categories if
// there is room, and it moves up while a help label needs its place.
Vector2 ExplanationPanel::FindOffset() const {
  constexpr float gap = 6, heightOfLabel = 130;  // in display units
  if (_makesRoomForLabel) return {0, heightOfLabel};
  if (buildMenu->IsOpen()) return {};

  const Vector2 categories = buildMenu->CategoryRowEnd();
  const bool isFree = buildMenu->IsInvisible() || categories.x + gap <= FindMiddle() - Width() / 2;
  return isFree ? Vector2{0, categories.y - GameObject().Get<ui::Rect>().bottom} : Vector2{};
}

float ExplanationPanel::FindMiddle() const {
  const ui::Rect* const display = buildMenu->GameObject().Find<ui::Rect>();  // null while the scene is loading
  return display ? display->Size().x / 2 : 0;
}

float ExplanationPanel::Width() const { return GameObject().Get<ui::Rect>().width; }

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
  UncoverDismissButton(true);  // the middle of the display moves when the window's shape changes

  constexpr float perSecond = 12;
  ui::Rect& rect = GameObject().Get<ui::Rect>();
  const float step = std::min(1.0f, perSecond * GetScene().GetClock().UnscaledDeltaTime());
  rect.SetOffset(Lerp(rect.Offset(), FindOffset(), step));
}

const std::string& ExplanationPanel::Text() const { return text->GetText(); }

}  // namespace warfleet::battle
